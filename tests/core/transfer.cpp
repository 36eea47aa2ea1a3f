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
    for (int width = 1; width < 200; ++width) check(width, 1 + width % 3, Placement{width % 5, width * 7 % 64});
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
    const Picture<float> dst(bytes / 4 + 1, height, where);
    RoiFillStreaming_32f_C1R(&value, dst.data(), dst.step(), dst.width(), height);
    ASSERT_TRUE(matches(dst, [=](int, int) { return asStored(value); })) << bytes;
  });
}

TEST_F(Transfer, RepeatsPatternsOfEverySize) {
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

TEST_F(Transfer, MovesOverItself) {
  const auto before = random.picture<uint8_t>(400);
  for (const int from : {0, 49, 50, 51, 100}) {
    const auto row = before.copy();
    MoveKernel_8u(row.data(from), row.data(50), 300);
    EXPECT_TRUE(matches(row, [&](int x, int) { return before(x >= 50 && x < 350 ? x - 50 + from : x); })) << from;
  }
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

  EXPECT_EQ(FillVector_64s(int64_t(3) << 40, longWords.data(), 3), StatusOk);
  EXPECT_TRUE(matches(longWords, [](int, int) { return int64_t(3) << 40; }));
  EXPECT_EQ(ZeroVector_8u(words.row(0), 12), StatusOk);
  EXPECT_TRUE(matches(words, [](int, int) { return 0; }));
}

TEST(MaxInPlace, ReplacesOnlyByWhatIsGreater) {
  Random random;
  const float values[] = {NAN, 0.0f, -0.0f, 1, -2, INFINITY};
  for (int count = 1; count < 70; ++count) {
    const auto pick = [&](int, int) { return random.oneOf(values); };
    const Picture<float> src(count, 1, odd, pick), old(count, 1, tight, pick), floats = old.copy(placement(count));
    ASSERT_EQ(MaxInPlace_32f(src.data(), floats.data(), count), StatusOk);
    ASSERT_TRUE(matchesBits(floats, [&](int x, int) { return src(x) > old(x) ? src(x) : old(x); }));

    const auto a = random.picture<uint8_t>(count), b = random.picture<uint8_t>(count), bytes = b.copy();
    ASSERT_EQ(MaxInPlace_8u(a.data(), bytes.data(), count), StatusOk);
    ASSERT_TRUE(matches(bytes, [&](int x, int) { return std::max(a(x), b(x)); }));
  }
}

}  // namespace
}  // namespace tessel::VARIANT
