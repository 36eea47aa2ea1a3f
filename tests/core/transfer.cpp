/*
 * Checks fills, copies, moves and maxima, from empty rows to regions of more than a megabyte. The
 * fixture sets the cache size in the global processor record, so that the choice of method does
 * not hang on the machine, and forEachRegion supplies the shapes. Kernels take a count of zero or
 * less as nothing to do, whereas the vector routines report it, after a look at their pointers.
 */
#include <utility>

#include "core/copy.h"
#include "core/fill.h"
#include "core/maximum.h"
#include "core/runtime/processor.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Large blocks bypass the caches only where their size is known.
class Transfer : public testing::Test {
  // Is copied when the fixture is constructed, before SetUp changes the record. Without the way
  // back in TearDown, later tests would run with the false cache size.
  const Processor real_ = processor;

  void SetUp() override {
    processor.cacheSize = 512 << 10;
    processor.cacheStatus = StatusOk;
  }
  void TearDown() override { processor = real_; }

 protected:
  Random random;

  // Rows of every short length at changing addresses, and two regions that are streamed.
  template <class Check>
  void forEachRegion(Check check) {
    // 7 and 64 have no common divisor, so the second number of the placement takes all values from
    // 0 to 63 as the width grows.
    for (int width = 1; width < 200; ++width) check(width, 1 + width % 3, Placement{width % 5, width * 7 % 64});
    // Both regions have more than twice the 512 KiB set above: 1126400 bytes in a single row, and
    // 5001 * 220 = 1100220 bytes in many.
    check(1100 << 10, 1, odd);
    check(5001, 220, odd);
  }
};

TEST_F(Transfer, CopiesExactlyTheRegion) {
  forEachRegion([&](int width, int height, Placement where) {
    const auto src = random.picture<uint8_t>(width, height, placement(width));
    const Picture<uint8_t> region(width, height, where), row(width, 1, where);
    CopyRoiKernel_8u(src.data(), src.step(), region.data(), region.step(), width, height);
    ASSERT_TRUE(matches(region, src)) << width;
    ASSERT_EQ(CopyVector_8u(src.data(), row.data(), width), StatusOk);
    ASSERT_TRUE(matches(row, src)) << width;
  });
}

TEST_F(Transfer, FillsExactlyTheRegion) {
  forEachRegion([&](int bytes, int height, Placement where) {
    const float value = random.value<float>();
    // Turns bytes into whole floats and adds one, so that the shortest widths do not give an empty
    // picture.
    const Picture<float> dst(bytes / 4 + 1, height, where);
    RoiFillStreaming_32f_C1R(&value, dst.data(), dst.step(), dst.width(), height);
    ASSERT_TRUE(matches(dst, [=](int, int) { return asStored(value); })) << bytes;
  });
}

TEST_F(Transfer, RepeatsPatternsOfEverySize) {
  // The number is the size of the pattern in bytes, channels times sample size. The kernels count
  // in bytes as well: five patterns of 12 bytes are asked for as 60.
  const std::pair<decltype(FillPatternKernel_8u), int> kernels[] = {
      {FillPatternKernel_8u_C1, 1},   {FillPatternKernel_16u_C1, 2},  {FillPatternKernel_8u_C3, 3},
      {FillPatternKernel_8u, 4},      {FillPatternKernel_16u_C3, 6},  {FillPatternKernel_16u_C4, 8},
      {FillPatternKernel_32s_C3, 12}, {FillPatternKernel_32s_C4, 16},
  };
  for (const auto& [kernel, size] : kernels)
    for (int count = 0; count < 70; ++count) {
      const auto element = random.picture<uint8_t>(size);
      const Picture<uint8_t> dst(count * size, 1, {.distance = count});
      kernel(element.data(), dst.data(), dst.width());
      ASSERT_TRUE(matches(dst, [&](int x, int) { return element(x % size); })) << size << " x " << count;
    }
}

template <class T, class Value>
void expectFills(void (*kernel)(Value, T*, int), Value value) {
  // The row has one element more than the largest count, so a write beyond the end shows. For a
  // negative count the whole row must stay untouched.
  for (const int count : {INT_MIN, -1, 0, 1, 37}) {
    const Picture<T> row(38, 1, odd);
    kernel(value, row.data(), count);
    for (int x = 0; x < row.width(); ++x) ASSERT_EQ(row(x), x < count ? value : row.untouched()) << count;
  }
}

TEST(Kernels, FillAndCopyTheirCountOrNothing) {
  expectFills<uint8_t, uint8_t>(FillKernel_8u, 0x12);
  expectFills<uint16_t, uint16_t>(FillKernel_16u, 0x1234);
  expectFills(FillKernel_32s, 0x12345678);
  expectFills(FillKernel_64s, int64_t(0x123456789abcdef));
  expectFills(FillKernel_32s_C4, std::array<int32_t, 4>{1, -2, 3, -4});

  const Picture<uint8_t> src(8, 2, tight, [](int, int) { return 1; }), dst(8, 2);
  for (const int count : {INT_MIN, -1, 0}) {
    ZeroKernel_8u(dst.data(), count);
    FillPatternKernel_8u(src.data(), dst.data(), count);
    for (const auto kernel : {CopyKernel_8u, CopyRowKernel_8u, MoveKernel_8u}) kernel(src.data(), dst.data(), count);
    // One negative or zero side is enough to make the region empty, even if the other is valid.
    for (const ImageSize size : {ImageSize{count, 2}, {8, count}, {count, count}}) {
      CopyRoiKernel_8u(src.data(), src.step(), dst.data(), dst.step(), size.width, size.height);
      const float value = 1;
      // The fill counts floats, so a width of 8 bytes becomes 2, and -1 becomes 0.
      RoiFillStreaming_32f_C1R(&value, reinterpret_cast<float*>(dst.data()), dst.step(), size.width / 4, size.height);
    }
  }
  EXPECT_TRUE(isUntouched(dst));
}

template <class T, class Result>
void expectMovesOverItself(Result (*move)(const T*, T*, int)) {
  const auto before = Random().picture<T>(400);
  // The destination is 50 to 349. From 49, a plain forward copy would overwrite element 50 before
  // reading it; from 51, a backward one would do the same to element 349. From 50 the row is moved
  // onto itself.
  for (const int from : {0, 49, 50, 51, 100}) {
    const auto row = before.copy(odd);
    move(row.data(from), row.data(50), 300);
    EXPECT_TRUE(matches(row, [&](int x, int) { return before(x >= 50 && x < 350 ? x - 50 + from : x); })) << from;
  }
}

TEST_F(Transfer, MovesOverItself) {
  expectMovesOverItself(MoveKernel_8u);
  expectMovesOverItself(CopyVector_16s);
  expectMovesOverItself(CopyVector_32s);
}

TEST_F(Transfer, ChecksPointersAndThenCounts) {
  const Picture<int32_t> words(3);
  const Picture<int64_t> longWords(3, 1, odd);
  EXPECT_EQ(ZeroVector_8u(nullptr, 0), StatusNullPointer);
  EXPECT_EQ(FillVector_32s(7, words.data(), -3), StatusBadSize);
  EXPECT_EQ(FillVector_64s(7, longWords.data(), 0), StatusBadSize);
  EXPECT_EQ(CopyVector_32s(nullptr, words.data(), 0), StatusNullPointer);
  EXPECT_EQ(CopyVector_32s(words.data(), words.data(1), 0), StatusBadSize);
  EXPECT_TRUE(isUntouched(words) && isUntouched(longWords));

  // The lower 32 bits of this value are zero, so a fill that lost the upper half would leave
  // zeros.
  EXPECT_EQ(FillVector_64s(int64_t(3) << 40, longWords.data(), 3), StatusOk);
  EXPECT_TRUE(matches(longWords, [](int, int) { return int64_t(3) << 40; }));
  // Counts bytes: 12 of them are the three words.
  EXPECT_EQ(ZeroVector_8u(words.row(0), 12), StatusOk);
  EXPECT_TRUE(matches(words, [](int, int) { return 0; }));

  const Picture<float> floats(4, 1, odd);
  EXPECT_EQ(ZeroFill_32f(floats.data(), 3), StatusOk);
  EXPECT_TRUE(matchesBits(floats, [&](int x, int) { return x < 3 ? 0 : floats.untouched(); }));
}

// Each takes the two sources and the destination, or a source and what it is folded into.
template <class T, class Maximum>
void expectMaxima(Maximum maximum, const Picture<T>& a, const Picture<T>& b) {
  const int count = a.width();
  const Picture<T> third(count, 1, placement(count)), folded = b.copy(placement(count));
  // Comparisons with NaN are false, so the second operand wins: a NaN in a is ignored, one in b
  // remains. It also wins when 0 meets -0, which is why the bits are compared below.
  const auto expected = [&](int x, int) { return a(x) > b(x) ? a(x) : b(x); };
  EXPECT_EQ(maximum(a.data(), b.data(), static_cast<T*>(nullptr), 0), StatusNullPointer);
  EXPECT_EQ(maximum(a.data(), b.data(), third.data(), 0), StatusBadSize);
  EXPECT_EQ(maximum(a.data(), b.data(), third.data(), count), StatusOk);
  EXPECT_TRUE(matchesBits(third, expected));
  EXPECT_EQ(maximum(a.data(), folded.data(), count), StatusOk);
  EXPECT_TRUE(matchesBits(folded, expected));
}

TEST(MaxInPlace, ReplacesOnlyByWhatIsGreater) {
  Random random;
  const float values[] = {NAN, 0.0f, -0.0f, 1, -2, INFINITY};
  const auto pick = [&](int, int) { return random.oneOf(values); };
  for (int count = 1; count < 70; ++count) {
    expectMaxima<float>(MaxInPlace_32f, {count, 1, odd, pick}, {count, 1, tight, pick});
    expectMaxima(MaxInPlace_8u, random.picture<uint8_t>(count), random.picture<uint8_t>(count));
  }
}

}  // namespace
}  // namespace tessel::VARIANT
