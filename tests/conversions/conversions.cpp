/*
 * Compares the conversion kernels among integers, floats and half floats with plain references
 * that compute in double precision. A helper lays out the source row, resultOf runs the kernel on
 * it while the host rounds upward, and matches holds the result against a function of x. Kernels
 * that follow the caller's rounding are also called directly, in the test's own arithmetic, which
 * rounds to nearest. The references depend on that arithmetic too, so they are evaluated after
 * resultOf has returned.
 */
#include <algorithm>
#include <bit>
#include <vector>

#include "filter/conversions/half.h"
#include "filter/conversions/to_float.h"
#include "filter/conversions/to_integer.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Repeats the values until the row is full. The vector must not be empty, as its size is a
// divisor.
template <class S>
Picture<S> rowOf(const std::vector<S>& values, int count, Placement where = odd) {
  return {count, 1, where, [&](int x, int) { return values[x % values.size()]; }};
}

// The result of kernel(src, dst, count, more...) under hostile arithmetic.
template <class S, class T, class... More>
Picture<T> resultOf(void (*kernel)(const S*, T*, int32_t, More...), const Picture<S>& src, More... more) {
  Picture<T> dst(src.width(), 1, placement(src.width()));
  inHostileHost([&] { kernel(src.data(), dst.data(), src.width(), more...); });
  return dst;
}

// The source is its own reference, since no digit can be lost: 16 bits fit the 24 digits of a
// float, and 32 bits the 53 of a double.
template <class S, class T>
void checkExact(void (*kernel)(const S*, T*, int32_t)) {
  for (int count = 1; count <= 70; ++count) {
    const auto src = Random(count).picture<S>(count, 1, placement(count + 1));
    ASSERT_TRUE(matches(resultOf(kernel, src), src)) << count;
  }
}

TEST(ToFloat, IsExact) {
  checkExact(ConvertKernel_8s32f);
  checkExact(ConvertKernel_8u32f);
  checkExact(ConvertKernel_16s32f);
  checkExact(ConvertKernel_16u32f);
  checkExact(ConvertKernel_32s64f);
}

TEST(ToFloat, RoundsLongIntegersAsTheCallerDoes) {
  // 2^24 + 1 lies midway between two floats: nearest takes the even 2^24, upward takes 2^24 + 2.
  // For -2^24 - 3 they give -2^24 - 4 and -2^24 - 2, which tells upward from away from zero.
  constexpr int big = 1 << 24;
  const auto src = rowOf<int32_t>({big + 1, big + 3, -big - 3, INT32_MAX}, 23);
  const double nearest[] = {big, big + 4, -big - 4, 0x1p31}, upward[] = {big + 2, big + 4, -big - 2, 0x1p31};
  const Picture<float> dst(23);
  ConvertKernel_32s32f(src.data(), dst.data(), 23);
  EXPECT_TRUE(matches(dst, [&](int x, int) { return nearest[x % 4]; }));
  EXPECT_TRUE(matches(resultOf(ConvertKernel_32s32f, src), [&](int x, int) { return upward[x % 4]; }));
}

// Ties and limits with their neighbours, what is not finite, and random bits.
template <class S>
std::vector<S> difficultNumbers() {
  std::vector<S> numbers = {S(INFINITY), S(NAN), std::numeric_limits<S>::max(), 0, S(1e38), 8388609};
  // The values beside 2^31 are exact in a double; as floats they become 2^31 itself. A step in the
  // bits leads to the next number on either side.
  for (const double x : {0.5, 1.5, 2.5, 5.0, 126.5, 127.5, 128.5, 254.5, 255.5, 2560.0, 32767.5, 32768.5, 65534.5,
                         65535.5, 0x1p31 - 1.5, 0x1p31 - 0.5, 0x1p31 + 0.5})
    for (const int step : {-1, 0, 1}) numbers.push_back(std::bit_cast<S>(std::bit_cast<BitsOf<S>>(S(x)) + step));
  // Counts down from the old end, so what is appended is not negated again. This also yields -0
  // and a NaN of the other sign.
  for (size_t i = numbers.size(); i-- > 0;) numbers.push_back(-numbers[i]);
  Random random;
  while (numbers.size() < 151) numbers.push_back(std::bit_cast<S>(BitsOf<S>(random.bits() * 0x9e3779b97f4a7c15)));
  return numbers;
}

// Divides by 2^scale, rounds, then clamps: 5 with scale 1 is 2.5 and becomes 2, 2 or 3 in the
// three modes. A NaN would pass through the clamp, so callers must deal with it first.
double plainInteger(double x, int scale, ConversionRoundMode mode, double lowest, double highest) {
  const double y = std::ldexp(x, -scale);
  const double whole = mode == RoundTowardZero    ? std::trunc(y)
                       : mode == RoundNearestEven ? std::rint(y)
                                                  : std::round(y);
  return std::clamp(whole, lowest, highest);
}

// Both kernels must bring their own rounding, as the reference knows nothing of the host's. For
// NaN the scaled one gives 0, the other a value that depends on the type and perhaps the sign,
// hence the last two parameters.
template <class S, class T>
void checkRounding(void (*scaled)(const S*, T*, int32_t, int32_t, int32_t),
                   void (*halfAway)(const S*, T*, int32_t, int32_t), double ofNaN, double ofNegativeNaN) {
  auto numbers = difficultNumbers<S>();
  const auto check = [&](int count, int scale) {
    const auto src = rowOf(numbers, count, placement(count + 1));
    for (const auto mode : {RoundTowardZero, RoundNearestEven, RoundHalfAwayFromZero}) {
      const bool away = mode == RoundHalfAwayFromZero;
      // Multiplied by seven, the mode is never 1, so the kernel has to take it as a flag that is
      // zero or not.
      const auto dst = away ? resultOf(halfAway, src, scale) : resultOf(scaled, src, 7 * mode, scale);
      ASSERT_TRUE(matches(dst,
                          [&](int x, int) {
                            if (std::isnan(src(x))) return !away ? 0 : std::signbit(src(x)) ? ofNegativeNaN : ofNaN;
                            return plainInteger(src(x), scale, mode, std::numeric_limits<T>::min(),
                                                std::numeric_limits<T>::max());
                          }))
          << count << " numbers, scale " << scale << ", mode " << mode;
    }
  };
  // 192 exceeds the 151 numbers, so the row holds them all. As a float, 2^-127 is denormal and
  // 2^-200 is zero, so factors of that kind are tried too.
  for (const int scale : {0, 1, -1, 10, -20, 126, 127, 200, 5000}) check(192, scale);
  for (int count = 1; count <= 70; ++count) {
    // A short row shows just the first numbers. 17 and 151 have no common divisor, so each turn
    // brings another one to the front.
    std::rotate(numbers.begin(), numbers.begin() + 17, numbers.end());
    check(count, 0);
  }
}

TEST(ToInteger, ScalesRoundsAndSaturatesWhateverTheHostHasSet) {
  checkRounding(ConvertScaledKernel_32f8s, ConvertHalfAwayKernel_32f8s, 127, 127);
  checkRounding(ConvertScaledKernel_32f8u, ConvertHalfAwayKernel_32f8u, 255, 255);
  checkRounding(ConvertScaledKernel_32f16s, ConvertHalfAwayKernel_32f16s, 32767, 32767);
  checkRounding(ConvertScaledKernel_32f16u, ConvertHalfAwayKernel_32f16u, 0, 0);
  checkRounding(ConvertScaledKernel_32f32s, ConvertHalfAwayKernel_32f32s, INT32_MAX, INT32_MIN);
  checkRounding(ConvertScaledKernel_64f32s, ConvertHalfAwayKernel_64f32s, INT32_MAX, INT32_MAX);
}

TEST(ToInteger, LeavesZeroAtZeroUnderAnyFactor) {
  // This scale cannot be negated in 32 bits, and its factor exceeds every float. As infinity it
  // would turn zero into NaN; zero must stay, while -1e-30 runs to the lower limit.
  const auto dst = resultOf(ConvertHalfAwayKernel_32f16s, rowOf<float>({0, -1e-30f}, 21), INT32_MIN);
  EXPECT_TRUE(matches(dst, [](int x, int) { return x % 2 ? -32768 : 0; }));
}

TEST(ToInteger, GivesTheCallerBackDenormalsAsZero) {
  // Bit 0x40 is set only where it is supported, since writing a reserved bit of MXCSR faults.
  const uint32_t callers = MxcsrDefault | MxcsrRounding | (DenormalsAreZeroSupported() ? 0x40 : 0);
  const auto src = rowOf<float>({NAN, 2.5f, 1e10f}, 21);
  const Picture<int16_t> dst(21);
  const uint32_t before = SetMxcsr(callers, ~0u);
  ConvertScaledKernel_32f16s(src.data(), dst.data(), 21, 1, 0);
  // Puts the test's own word back and compares the whole word that the kernel left. That includes
  // the sticky exception flags, which the NaN, the inexact 2.5 and the too large 1e10 can raise.
  EXPECT_EQ(SetMxcsr(before, ~0u), callers);
}

TEST(ToInteger, ChoosesByModeAfterItsChecks) {
  const float src[] = {2.5f, 3.5f};
  const Picture<uint16_t> dst(2);
  EXPECT_EQ(ConvertRounded_32f16u(nullptr, dst.data(), 0, 0, 0), StatusNullPointer);
  EXPECT_EQ(ConvertRounded_32f16u(src, dst.data(), 0, 0, 0), StatusBadSize);
  EXPECT_TRUE(isUntouched(dst));
  // Mode, scale and both results. Mode -1 rounds halves away from zero as 2 does. Scale -1
  // doubles, so 2.5 gives 5; scale 1 halves, so 3.5 becomes 1.75 and then 2.
  const int cases[][4] = {{0, 0, 2, 3}, {1, 0, 2, 4}, {2, 0, 3, 4}, {-1, 0, 3, 4}, {1, -1, 5, 7}, {7, 1, 1, 2}};
  for (const auto& [mode, scale, first, second] : cases) {
    EXPECT_EQ(ConvertRounded_32f16u(src, dst.data(), 2, mode, scale), StatusOk);
    EXPECT_TRUE(dst(0) == first && dst(1) == second) << mode;
  }
}

TEST(ToInteger, ShiftsLongIntegersWithHalvesAwayFromZero) {
  // Value, shift and result: 5 / 4 is 1.25 and gives 1, 6 / 4 is 1.5 and gives 2. Adding half the
  // divisor to INT64_MAX would overflow, and 0x17fffffff lies just below 1.5 * 2^32.
  const int64_t cases[][3] = {
      {5, 2, 1},
      {6, 2, 2},
      {-5, 2, -1},
      {-6, 2, -2},
      {-1, 2, 0},
      {4294967295, 1, INT32_MAX},
      {-4294967297, 1, INT32_MIN},
      {INT64_MAX, 1, INT32_MAX},
      {INT64_MIN, 32, INT32_MIN},
      {-0x180000000, 32, -2},
      {0x17fffffff, 32, 1},
  };
  for (const auto& [x, shift, expected] : cases) {
    const auto dst = resultOf(ConvertHalfAwayKernel_64s32s, rowOf<int64_t>({x}, 9), int32_t(shift));
    EXPECT_TRUE(matches(dst, [result = expected](int, int) { return result; })) << x;
  }
}

// Infinity counts as 2^16 here.
double magnitudeOfHalf(int half) {
  // Counts in units of 2^-24: 0x3c00 has exponent 15, so 1024 << 14 units make 1. Exponent 0 lacks
  // the implicit 1024. The shift reaches 30 and needs 64 bits.
  const int exponent = half >> 10 & 31, fraction = half & 1023;
  return (exponent ? int64_t(1024 + fraction) << (exponent - 1) : fraction) * 0x1p-24;
}

double valueOfHalf(int half) {
  const int bits = half & 0x7fff;
  const double magnitude = bits > 0x7c00 ? NAN : bits == 0x7c00 ? INFINITY : magnitudeOfHalf(half);
  return half & 0x8000 ? -magnitude : magnitude;
}

template <class T>
Picture<T> allWords(int step = 1) {
  // Step 1 makes 65536 words, step 32 makes 2048. In a signed T the upper half of them wraps to
  // negative numbers.
  return {65535 / step + 1, 1, odd, [=](int x, int) { return x * step; }};
}

TEST(Halves, AllBecomeExactFloats) {
  const auto dst = resultOf(ConvertKernel_16f32f, allWords<uint16_t>());
  EXPECT_TRUE(matches(dst, [](int half, int) { return valueOfHalf(half); }));
  // -0 equals 0 by value, so its sign is checked in the bits. The signalling NaN 0xfc01 turns
  // quiet, and its payload moves up by 13 bits.
  EXPECT_EQ(load<uint32_t>(dst.data(0x8000)), 0x80000000);
  EXPECT_EQ(load<uint32_t>(dst.data(0xfc01)), 0xffc02000);
}

TEST(Halves, BecomeIntegersAsTheCallerRounds) {
  const auto src = allWords<uint16_t>(32);
  const Picture<int16_t> nearest(src.width());
  for (const int scale : {0, 1, -15, -24, 16, 17, -300, 300}) {
    const auto rounding = [&](double (*round)(double)) {
      return [=, &src](int x, int) {
        const double y = std::ldexp(valueOfHalf(src(x)), -scale);
        // Beyond scale 16 even 65504 falls below one half, and finite numbers must give 0 although
        // the host rounds upward. Infinity still saturates.
        return std::isnan(y) ? 0 : std::clamp(scale > 16 ? std::trunc(y) : round(y), -32768.0, 32767.0);
      };
    };
    ConvertScaledKernel_16f16s(src.data(), nearest.data(), src.width(), 1, scale);
    EXPECT_TRUE(matches(nearest, rounding(std::rint))) << scale;
    EXPECT_TRUE(matches(resultOf(ConvertScaledKernel_16f16s, src, 1, scale), rounding(std::ceil))) << scale;
    EXPECT_TRUE(matches(resultOf(ConvertScaledKernel_16f16s, src, 0, scale), rounding(std::trunc))) << scale;
  }
}

TEST(Halves, ComeFromAllShortIntegers) {
  const auto src = allWords<int16_t>();
  const auto cut = resultOf(ConvertKernel_16s16f, src, 0), rounded = resultOf(ConvertKernel_16s16f, src, 1);
  for (int x = 0; x < src.width(); ++x) {
    const double magnitude = std::abs(src(x)), below = magnitudeOfHalf(cut(x)), above = magnitudeOfHalf(cut(x) + 1);
    ASSERT_TRUE(below <= magnitude && magnitude < above && cut(x) >> 15 == (src(x) < 0)) << src(x);
    const double middle = (below + above) / 2;
    // The next code is the next half away from zero. 2049 is midway between 2048 and 2050 and
    // stays at 2048, whose code is even; 2051 is cut to 2050, whose code is odd, and moves on to
    // 2052.
    ASSERT_EQ(rounded(x), cut(x) + (magnitude == middle ? cut(x) & 1 : magnitude > middle)) << src(x);
  }
}

TEST(Halves, ComeFromFloatsWhateverTheHostHasSet) {
  const auto bits = [](float x) { return std::bit_cast<uint32_t>(x); };
  // The float's bits, then the results of cutting and of rounding. 65520 is midway between 65504
  // and 65536 and rounds to infinity, while cutting stops at 0x7bff. A NaN that is cut turns quiet
  // and keeps the top of its payload; a rounded one becomes 0x7fff.
  const uint32_t cases[][3] = {
      {bits(0), 0, 0},
      {bits(1.00048828125f), 0x3c00, 0x3c00},
      {bits(1.00146484375f), 0x3c01, 0x3c02},
      {bits(65519), 0x7bff, 0x7bff},
      {bits(65520), 0x7bff, 0x7c00},
      {bits(1e30f), 0x7bff, 0x7c00},
      {bits(INFINITY), 0x7c00, 0x7c00},
      {bits(0x1p-14f - 0x1p-26f), 0x03ff, 0x0400},
      {bits(0x1p-25f), 0, 0},
      {bits(0x1p-25f + 0x1p-45f), 0, 0},
      {bits(0x3p-25f), 1, 2},
      {bits(0x1p-24f - 0x1p-40f), 1, 1},
      {0x7fc00000, 0x7e00, 0x7fff},
      {0x7fa00000, 0x7f00, 0x7fff},
      {0x7f800001, 0x7e00, 0x7fff},
  };
  for (const auto& example : cases)
    for (const int flag : {0, 1}) {
      const Picture<float> src(19, 1, odd);
      // Odd places get the sign bit. Storing an integer lets a signalling NaN arrive as it is.
      for (int x = 0; x < 19; ++x) storeAs<uint32_t>(src.data(x), example[0] | uint32_t(x) << 31);
      EXPECT_TRUE(matches(resultOf(ConvertKernel_32f16f, src, flag),
                          [&](int x, int) { return example[1 + flag] | x % 2 << 15; }))
          << std::hex << example[0];
    }
}

}  // namespace
}  // namespace tessel::VARIANT
