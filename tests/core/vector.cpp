/*
 * Checks the tools that kernels are built from: widening, narrowing and transposing vectors, the
 * guard against the host's arithmetic, sizes that notice overflow, and memory from buffers and
 * work areas. Lanes are compared by storing the vectors in a picture, and a limited heap shows
 * when memory is requested.
 */
#include "core/arithmetic.h"
#include "core/memory.h"
#include "core/packing.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

template <class S, class T>
void expectWidening() {
  const auto src = Random().picture<T>(8 * lanes<S>);
  const Picture<S> dst(src.width(), 1, odd);
  // S holds each value of T exactly, so the source is the reference. The last step ends with the
  // picture, and a load of more than lanes<S> elements would run past it.
  for (int x = 0; x < src.width(); x += lanes<S>) store(dst.data(x), widened<S>(src.data(x)));
  EXPECT_TRUE(matches(dst, src));
}

TEST(Packing, WidensEveryElementWithoutReadingBeyond) {
  expectWidening<float, int8_t>();
  expectWidening<float, uint8_t>();
  expectWidening<float, int16_t>();
  expectWidening<int32_t, uint16_t>();
  expectWidening<double, int16_t>();
  expectWidening<double, float>();
}

template <class T, class V = Vector<int32_t>>
void expectNarrowing() {
  // V is a template parameter so that this branch is discarded, not compiled, where a vector has a
  // single lane.
  if constexpr (SeveralLanes<V>) {
    Random random;
    // Shifts by 0, 4 and 8 bits give ranges of about 70000, 4375 and 273 to either side, to mix
    // numbers that saturate with others that fit.
    const auto number = [&](int x, int) { return random.between(-70000, 70000) >> x % 3 * 4; };
    const Picture<int32_t> src(lanes<T>, 1, odd, number);
    const auto part = [&](int i) { return load<V>(src.data(i * lanesOf<V>)); };
    const Picture<T> dst(src.width(), 1, odd);
    if constexpr (sizeof(T) == 1) store(dst.data(), narrowed(part(0), part(1), part(2), part(3)));
    else store(dst.data(), narrowed<T>(part(0), part(1)));
    EXPECT_TRUE(matches(dst, [&](int x, int) { return saturated<T>(src(x)); }));
  }
}

TEST(Packing, NarrowsInOrderAndSaturates) {
  expectNarrowing<uint8_t>();
  expectNarrowing<int16_t>();
  expectNarrowing<uint16_t>();
}

TEST(Vector, Transposes) {
  constexpr int n = lanes<float>;
  const auto src = Random().picture<float>(n, n, odd);
  const Picture<float> dst(n, n, odd);
  Vector<float> rows[n];
  for (int y = 0; y < n; ++y) rows[y] = load<Vector<float>>(src.data(0, y));
  transpose(rows);
  for (int y = 0; y < n; ++y) store(dst.data(0, y), rows[y]);
  EXPECT_TRUE(matches(dst, [&](int x, int y) { return src(y, x); }));
}

TEST(DefaultArithmetic, ShieldsFromTheHostAndGivesItsWordsBack) {
  // Volatile keeps the compiler from computing the quotients itself. Rounded upward, the third
  // would end in 6 instead of 5.
  static volatile double zero = 0, three = 3, third, noNumber;
  inHostileHost([] {
    const DefaultArithmetic arithmetic;
    third = 1 / three;
    noNumber = zero / zero;
  });
  EXPECT_EQ(third, 0x1.5555555555555p-2);
  EXPECT_TRUE(std::isnan(noNumber));
}

TEST(SafeSize, NeverWrapsAround) {
  EXPECT_EQ((SafeSize(INT32_MAX - 8) + 8).value(), INT32_MAX);
  // The product is 2^64, which would wrap to 0, and with 1 added would look like a size that fits.
  // Nor may -1 become 0 by rounding up, or 2^32 by losing its upper half.
  for (const SafeSize size :
       {SafeSize(INT32_MAX) + 1, SafeSize(1 << 16) * (1 << 16) * (1 << 16) * (1 << 16) + 1,
        SafeSize(INT32_MAX).roundedUp(64), SafeSize(-1).roundedUp(64), SafeSize(1e300), SafeSize(int64_t(1) << 32)})
    EXPECT_FALSE(size.fits());
}

TEST(Memory, ComesFromTheHeapOnlyWhereNoneIsAtHand) {
  const LimitedHeap failing(0);
  EXPECT_TRUE((Buffer<float, 16>(16)));
  // These floats would take 2^32 bytes. They are refused without a request to the heap, as the
  // count below proves.
  EXPECT_FALSE(Buffer<float>(1 << 30));
  const SafeSize bytes = WorkArea::Slack + WorkArea::bytesFor<uint8_t>(3) + WorkArea::bytesFor<double>(8);
  const Picture<uint8_t> given(bytes.value(), 1, odd);
  WorkArea work(given.data(), bytes);
  work.take<uint8_t>(3);
  double* const last = work.take<double>(8);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(last) % BlockAlignment, 0u);
  EXPECT_LE(static_cast<void*>(last + 8), given.data(given.width()));
  EXPECT_EQ(failing.requests(), 0);

  // These two do need the heap, so they come after the count is checked.
  EXPECT_FALSE((Buffer<float, 16>(17)));
  EXPECT_FALSE(WorkArea(nullptr, bytes));
}

#ifdef __SANITIZE_ADDRESS__
TEST(Memory, IsForbiddenOutsideTheArraysOfAWorkArea) {
  const auto isForbidden = [](const void* byte) { return __asan_address_is_poisoned(byte); };
  const SafeSize bytes = WorkArea::Slack + 2 * WorkArea::bytesFor<float>(16);
  const Picture<uint8_t> given(bytes.value(), 1, odd);
  {
    WorkArea work(given.data(), bytes);
    const float *const first = work.take<float>(16), *const second = work.take<float>(16);
    EXPECT_TRUE(isForbidden(first + 16) && isForbidden(second - 1) && isForbidden(second + 16));
    EXPECT_FALSE(isForbidden(first) || isForbidden(first + 15) || isForbidden(second));
    // The area was sized for two arrays, so a third must end the program.
    EXPECT_DEATH(work.take<float>(16), "AddressSanitizer");
  }
  // The memory belongs to the caller, so the end of the work area has to lift the ban.
  EXPECT_EQ(__asan_region_is_poisoned(given.data(), given.width()), nullptr);
}
#endif

}  // namespace
}  // namespace tessel::VARIANT
