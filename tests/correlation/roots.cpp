/*
 * Compares square roots of real, integer and complex numbers with values known beforehand or
 * computed another way. Each template takes a kernel as a function pointer, fills a Picture, runs
 * the kernel in place and then judges element by element. For scaled integers the expected result
 * comes from leastWithRoot, which uses whole numbers only, so no floating-point rounding enters:
 * besideHalfwayPoints picks inputs with it and checkScaledRoots judges outputs by it.
 */
#include "correlation/elementwise/roots.h"

#include <array>
#include <complex>
#include <vector>

#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

template <class T>
void checkRealRoots(int32_t (*kernel)(const T*, T*, int32_t), int32_t warning) {
  using Limits = std::numeric_limits<T>;
  // The NaN that x86 arithmetic itself produces has its sign bit set, hence the minus; matchesBits
  // tells it from quiet_NaN.
  const T defaultNan = -Limits::quiet_NaN();
  const struct {
    T x, root;
    bool warns;
  } cases[] = {
      {T(2), std::numbers::sqrt2_v<T>, false},
      {T(-0.0), T(-0.0), false},
      {Limits::infinity(), Limits::infinity(), false},
      {Limits::min() / 4, std::sqrt(Limits::min()) / 2, false},
      {-Limits::denorm_min(), defaultNan, true},
      {-Limits::infinity(), defaultNan, true},
      {Limits::quiet_NaN(), variant == VariantGeneric ? defaultNan : Limits::quiet_NaN(), variant == VariantGeneric},
      {defaultNan, defaultNan, variant == VariantGeneric}};
  Random random;
  for (int n = 1; n < 20; ++n)
    for (const auto& special : cases) {
      // One element is special, at a random place. The others are i * i with the exact root i, so
      // damage to its neighbours shows too.
      const int at = random.between(0, n - 1);
      const Picture<T> row(n, 1, placement(n), [&](int i, int) { return i == at ? special.x : i * i; });
      ASSERT_EQ(inHostileHost([&] { return kernel(row.data(), row.data(), n); }), special.warns ? warning : 0);
      ASSERT_TRUE(matchesBits(row, [&](int i, int) { return i == at ? special.root : i; })) << special.x;
    }
}

TEST(Roots, OfRealNumbersAreExact) {
  checkRealRoots(VectorSqrt_32f, WarningNegativeSqrtInput);
  checkRealRoots(VectorSqrtKernel_32f, 1);
  checkRealRoots(VectorSqrtKernel_64f, 1);
}

TEST(Roots, OfImagesGoOnAfterANegativeNumber) {
  // Only the corner is negative; all later elements must still get their roots, x * y.
  const Picture<float> src(11, 3, odd, [](int x, int y) { return x + y ? x * x * y * y : -1; }), dst(11, 3, atFront);
  EXPECT_EQ(Sqrt32f(nullptr, 0, dst.data(), dst.step(), 0, 3), StatusNullPointer);
  EXPECT_EQ(Sqrt32f(src.data(), 0, dst.data(), dst.step(), 11, 0), StatusBadSize);
  EXPECT_EQ(Sqrt32f(src.data(), src.step(), dst.data(), 0, 11, 3), StatusBadStep);
  EXPECT_EQ(VectorSqrt_32f(src.data(), nullptr, 0), StatusNullPointer);
  EXPECT_EQ(VectorSqrt_32f(src.data(), dst.data(), 0), StatusBadSize);
  // Has to come before the valid call below, which fills dst.
  EXPECT_TRUE(isUntouched(dst));
  EXPECT_EQ(Sqrt32f(src.data(), src.step(), dst.data(), dst.step(), 11, 3), WarningNegativeSqrtInput);
  EXPECT_TRUE(matches(dst, [](int x, int y) { return x + y ? x * y : NAN; }));
}

// The least integer whose scaled root rounds to r or more: (r - 1/2)^2 * 4^scaleFactor, which itself rounds to r if
// that is even. UINT64_MAX if it has more than 64 bits.
uint64_t leastWithRoot(int r, int scaleFactor) {
  // The square of 2r - 1 is four times (r - 1/2)^2, hence the - 2 in the shift. For r = 3 and
  // factor 0, 25 >> 2 is 6, plus 1 is 7: the root of 7 is 2.65 and rounds to 3, that of 6 is 2.45
  // and rounds to 2.
  const uint64_t square = uint64_t(2 * r - 1) * (2 * r - 1);
  // Clamping first keeps the doubling from overflowing at INT32_MIN and INT32_MAX, and a right
  // shift below 64 bits.
  const int shift = 2 * std::clamp(scaleFactor, -30, 40) - 2;
  if (shift < 0) return (square >> -shift) + 1;
  // Here the halfway point is a whole number, and a tie goes to the even root. By factor 1, the
  // root of 1 scales to 0.5 and gives 0, so r = 1 needs 2; that of 9 scales to 1.5 and gives 2, so
  // r = 2 needs just 9.
  return shift > std::countl_zero(square) ? UINT64_MAX : (square << shift) + r % 2;
}

// The numbers ascend. The roots are taken in place.
template <class T, class To>
void checkScaledRoots(int32_t (*kernel)(const T*, To*, int32_t, int32_t), const std::vector<int64_t>& numbers,
                      int scaleFactor) {
  const int n = numbers.size();
  const Picture<T> row(n, 1, placement(n), [&](int i, int) { return numbers[i]; });
  To* const roots = reinterpret_cast<To*>(row.data());
  // As the numbers ascend, the first one tells whether any is negative, which is when a nonzero
  // return is expected.
  ASSERT_EQ(inHostileHost([&] { return kernel(row.data(), roots, n, scaleFactor); }) != 0, numbers[0] < 0);
  // The root is carried from one number to the next, which is why they must ascend. It stays 0 for
  // negative numbers and stops at the largest To, where results saturate.
  for (int i = 0, root = 0; i < n; ++i) {
    while (root < std::numeric_limits<To>::max() && numbers[i] > 0 &&
           leastWithRoot(root + 1, scaleFactor) <= uint64_t(numbers[i]))
      ++root;
    if (load(roots + i) != root)
      FAIL() << numbers[i] << " by factor " << scaleFactor << " gives " << load(roots + i) << ", not " << root;
  }
}

std::vector<int64_t> range(int first, int last) {
  std::vector<int64_t> numbers(last - first + 1);
  std::iota(numbers.begin(), numbers.end(), first);
  return numbers;
}

TEST(Roots, OfAll16BitIntegersAreTheNearest) {
  for (const int factor : {INT32_MIN, -15, -9, -8, -7, -4, -3, -2, 0, 1, 2, 8, 9, INT32_MAX}) {
    checkScaledRoots(VectorSqrtScaledKernel_16s, range(-3, INT16_MAX), factor);
    checkScaledRoots(VectorSqrtScaledKernel_16u, range(0, UINT16_MAX), factor);
  }
  // Each range has exactly n numbers, starting at 0 for odd n and at -1 for even n, so short rows
  // come with and without a negative.
  for (int n = 1; n < 20; ++n) checkScaledRoots(VectorSqrtScaledKernel_16s, range(n % 2 - 1, n + n % 2 - 2), -n % 5);
}

// Both neighbours of some of the points where the result changes, and the ends of the type.
std::vector<int64_t> besideHalfwayPoints(int scaleFactor, int64_t lowest, int64_t highest) {
  // Odd factors add a negative number and even ones do not, so both kinds of return value are
  // seen.
  std::vector<int64_t> numbers{scaleFactor % 2 ? lowest : 0, 0, highest};
  // Goes past 32767 to reach the points where saturation sets in. Requiring least < highest keeps
  // least + 1 within the type.
  for (int r = 1; r <= 32769; r += r < 20 || r > 32600 ? 1 : 101)
    if (const uint64_t least = leastWithRoot(r, scaleFactor); least < uint64_t(highest))
      numbers.insert(numbers.end(), {int64_t(least - 1), int64_t(least), int64_t(least + 1)});
  std::sort(numbers.begin(), numbers.end());
  return numbers;
}

TEST(Roots, OfWideIntegersAreTheNearest) {
  // At -17 even the root of 1 saturates; from 33 on even that of INT64_MAX rounds to 0.
  for (int factor = -17; factor < 35; ++factor) {
    checkScaledRoots(VectorSqrtScaledKernel_32s16s, besideHalfwayPoints(factor, INT32_MIN, INT32_MAX), factor);
    checkScaledRoots(VectorSqrtScaledKernel_64s16s, besideHalfwayPoints(factor, INT64_MIN, INT64_MAX), factor);
  }
}

TEST(Roots, OfComplexIntegersAreRoundedAndSaturated) {
  using Pair = std::array<int16_t, 2>;
  // The root of 16 + 30i is 5 + 3i; halved, 2.5 and 1.5 both go to the even 2. That of 3 - 4i is 2
  // - i, whose parts saturate at opposite ends by factor -24.
  const struct {
    Pair z;
    int scaleFactor;
    Pair root;
  } cases[] = {{{0, 0}, 0, {0, 0}},
               {{16, 0}, 0, {4, 0}},
               {{-16, 0}, 0, {0, 4}},
               {{0, -8}, 0, {2, -2}},
               {{3, 4}, 0, {2, 1}},
               {{-32768, -32768}, 0, {82, -199}},
               {{1, 1}, 0, {1, 0}},
               {{16, 0}, -8, {1024, 0}},
               {{32767, 0}, -8, {32767, 0}},
               {{16, 30}, 1, {2, 2}},
               {{3, -4}, -24, {32767, -32768}},
               {{3, -4}, INT32_MAX, {0, 0}}};
  int n = 0;
  for (const auto& each : cases) {
    // n numbers the case and is also the length: case 5 is a row of five equal pairs.
    const Picture<int16_t> src(2 * ++n, 1, odd, [&](int i, int) { return each.z[i % 2]; });
    for (const auto kernel : {VectorSqrtScaledKernel_16sc, VectorSqrtScaledDivKernel_16sc}) {
      const Picture<int16_t> dst(2 * n);
      inHostileHost([&] { kernel(src.data(), dst.data(), n, each.scaleFactor); });
      EXPECT_TRUE(matches(dst, [&](int i, int) { return each.root[i % 2]; })) << "case " << n;
    }
    // Overwrites src, so it must follow the scaled kernels. It takes no factor, and its result is
    // compared only where the factor is 0.
    VectorSqrtKernel_16sc(src.data(), src.data(), n);
    EXPECT_TRUE(each.scaleFactor != 0 || matches(src, [&](int i, int) { return each.root[i % 2]; })) << "case " << n;
  }
}

// Either part is of any size that the type has, and so may be far smaller than the other.
template <class T>
void checkComplexRoots(void (*kernel)(const T*, T*, int32_t)) {
  using Limits = std::numeric_limits<T>;
  Random random;
  for (int n = 1; n < 40; ++n) {
    const Picture<T> src(2 * n, 1, placement(n), [&](int, int) {
      return std::ldexp(random.real(-1, 1), random.between(Limits::min_exponent - 20, Limits::max_exponent));
    });
    const Picture<T> dst = src.copy(odd);
    inHostileHost([&] { kernel(dst.data(), dst.data(), n); });
    for (int i = 0; i < 2 * n; ++i) {
      const auto root = std::sqrt(std::complex<long double>(src(i & ~1), src(i | 1)));
      const double expected = double(i % 2 ? root.imag() : root.real());
      // The tolerance is relative to this part alone, so a small part cannot hide its error behind
      // a large one; denorm_min allows for results near zero.
      ASSERT_NEAR(dst(i), expected, 3 * Limits::epsilon() * std::abs(expected) + Limits::denorm_min())
          << src(i & ~1) << ", " << src(i | 1);
    }
  }
}

TEST(Roots, OfComplexNumbersAreRightOverTheWholeRange) {
  checkComplexRoots(VectorSqrtKernel_32fc);
  checkComplexRoots(VectorSqrtKernel_64fc);
}

}  // namespace
}  // namespace tessel::VARIANT
