/*
 * Runs the 16-bit median filters on random pictures and compares each result with a median picked
 * directly from the window's values. The fixture's selectsMedians makes the pictures, calls
 * whichever filter it is given and checks the output, so the public function and the separate
 * merging algorithms go through the same test. wholeFilter adapts the public function to that
 * shape by choosing an anchor. The remaining tests call the filters directly, for channels, huge
 * counts, scarce memory and the order of argument checks.
 */
#include "filter/median/medians.h"
#include "reference.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

class MedianFilter : public testing::Test {
 protected:
  // Its state advances with each draw, so adding or moving a draw changes the pictures of what
  // follows in the same test.
  Random random;

  // The source is just what the windows cover.
  template <class Filter>
  testing::AssertionResult selectsMedians(Filter filter, ImageSize mask, ImageSize size) {
    // A 19x12 result under a 45x141 mask needs 19 + 44 = 63 columns and 12 + 140 = 152 rows; a
    // larger source would hide reads outside the windows.
    const auto src = trickyPicture<int16_t>(random, size.width + mask.width - 1, size.height + mask.height - 1);
    const Picture<int16_t> dst(size.width, size.height, random.oneOf(placements));
    // A wrong status is recorded without returning, so the output is compared as well.
    EXPECT_EQ(filter({src.data(), src.step()}, {dst.data(), dst.step(), size}, mask), StatusOk);
    return matches(dst, [&](int x, int y) { return plainMedian(src, x, y, mask); })
           << " with mask " << mask.width << "x" << mask.height << " in " << size.width << "x" << size.height;
  }

  // The whole filter, with any anchor.
  auto wholeFilter() {
    return [this](Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask) {
      // The source pointer moves by the same anchor that the filter is given. The windows
      // therefore still begin at the picture's corner, and the expected medians don't depend on
      // the anchor drawn.
      const AnchorPoint anchor{random.between(0, mask.width - 1), random.between(0, mask.height - 1)};
      return FilterMedian_16s_C1R(src[anchor.y] + anchor.x, src.step, dst.first, dst.step, dst.size(), mask, anchor);
    };
  }
};

TEST_F(MedianFilter, TakesEveryShapeAndAnchor) {
  const LimitedHeap heap;
  for (int width = 1; width <= 19; width += 2)
    for (int height = 1; height <= 19; height += 2) {
      // A single output pixel makes the source exactly as large as the mask.
      ASSERT_TRUE(selectsMedians(wholeFilter(), {width, height}, {1, 1}));
      ASSERT_TRUE(selectsMedians(wholeFilter(), {width, height}, {random.between(2, 50), random.between(2, 20)}));
    }
  for (const ImageSize mask : {ImageSize{31, 31}, {45, 141}, {301, 1}, {1, 301}})
    ASSERT_TRUE(selectsMedians(wholeFilter(), mask, {19, 12}));
}

// Several strips, of every width; more rows than the rings hold; lists that take several passes.
TEST_F(MedianFilter, Merges) {
  const ImageSize cases[][2] = {{{7, 3}, {1011, 9}}, {{3, 7}, {512, 21}},  {{9, 13}, {70, 45}}, {{31, 31}, {17, 70}},
                                {{69, 3}, {33, 7}},  {{3, 101}, {9, 200}}, {{45, 45}, {3, 19}}};
  // Each turn draws a new source, which may be of another kind: small values with many ties,
  // extremes, or arbitrary values.
  for (const auto& [mask, size] : cases)
    for (int turn = 0; turn < 2; ++turn) ASSERT_TRUE(selectsMedians(medians::filterByMerging, mask, size));
}

// Several pieces across and down; last pieces that are too thin for the vectors' squares, and some that are not.
TEST_F(MedianFilter, MergesTransposed) {
  const ImageSize cases[][2] = {{{21, 1}, {1027, 9}}, {{23, 3}, {13, 131}}, {{3, 1}, {1035, 139}}, {{101, 5}, {1, 17}}};
  for (const auto& [mask, size] : cases) ASSERT_TRUE(selectsMedians(medians::filterByMergingTransposed, mask, size));
}

TEST_F(MedianFilter, CountsEachChannelAndMayLeaveTheLastAlone) {
  for (const ImageSize mask : {ImageSize{1, 3}, {9, 1}, {3, 5}, {7, 11}})
    for (int height = 1; height <= 10; ++height) {
      // skipsLast takes the values 0, 1 and 2 as the height grows, so both 1 and 2 must count as
      // true.
      const int width = random.between(1, 30), channels = random.between(1, 5), skipsLast = height % 3;
      // A last sample that is skipped does not exist.
      const int samples = (width + mask.width - 1) * channels - (skipsLast != 0);
      // With one channel, one column and a mask one wide, skipping the last sample leaves 0
      // samples, but the picture still needs one.
      const auto src = trickyPicture<int16_t>(random, std::max(samples, 1), height + mask.height - 1);
      const Picture<int16_t> dst(width * channels, height, random.oneOf(placements));
      ASSERT_EQ(TwoLevelHistogramMedian(src.data(), src.step(), dst.data(), dst.step(), width, height, mask.width,
                                        mask.height, channels, skipsLast),
                StatusOk);
      ASSERT_TRUE(matches(dst,
                          [&](int x, int y) {
                            // The skipped channel must keep the fill of a new picture. With a
                            // single channel that is the whole output.
                            return skipsLast && x % channels == channels - 1 ? dst.untouched()
                                                                             : plainMedian(src, x, y, mask, channels);
                          }))
          << channels << " channels, mask " << mask.width << "x" << mask.height;
    }
}

TEST_F(MedianFilter, CountsMoreEqualValuesThan16BitsHold) {
  // Column 0 holds 257 values of -5, and the other 256 columns hold 65792 of 1234. A 16-bit count
  // would wrap to 65792 - 65536 = 256, one fewer than the -5s, and the median would come out as
  // -5.
  const Picture<int16_t> src(257, 257, tight, [](int x, int) { return x ? 1234 : -5; }), dst(1);
  ASSERT_EQ(FilterMedian_16s_C1R(src.data(), src.step(), dst.data(), 2, {1, 1}, {257, 257}, {0, 0}), StatusOk);
  EXPECT_EQ(dst(0), 1234);
}

// Rows that overlap make such masks readable.
TEST_F(MedianFilter, RefusesMasksWhoseSizesWrap) {
  // 23171 is the first side whose square times 4 exceeds INT32_MAX: 2147580964 against 2147483647.
  // The square of 65537 is 2^32 + 131073, which looks like a small area in 32 bits.
  for (const int side : {23171, 65537}) {
    // With a step of 2 bytes each row begins one sample after the row above, so the last of them
    // ends within 2 * side samples.
    const Picture<int16_t> src(2 * side), dst(1);
    EXPECT_EQ(FilterMedian_16s_C1R(src.data(), 2, dst.data(), 2, {1, 1}, {side, side}, {0, 0}), StatusOutOfMemory);
    EXPECT_TRUE(isUntouched(dst));
  }
}

TEST_F(MedianFilter, NeedsMemoryOnlyForLargeMasks) {
  // plainMedian fills a vector while this limit holds, so the limit must not reach the test's own
  // allocations.
  const LimitedHeap none(0);
  for (const int width : {1, 3, 5})
    for (const int height : {1, 3, 5}) EXPECT_TRUE(selectsMedians(wholeFilter(), {width, height}, {77, 37}));
  for (const int length : {7, 9})
    for (const ImageSize mask : {ImageSize{length, 1}, {1, length}})
      EXPECT_TRUE(selectsMedians(wholeFilter(), mask, {77, 37}));

  const Picture<int16_t> src(100, 100), dst(2, 2);
  // A 99x99 mask over a 2x2 result reads 100x100 samples, just what the source has.
  for (const ImageSize mask : {ImageSize{11, 1}, {99, 99}}) {
    EXPECT_EQ(FilterMedian_16s_C1R(src.data(), src.step(), dst.data(), 4, {2, 2}, mask, {0, 0}), StatusOutOfMemory);
    EXPECT_TRUE(isUntouched(dst));
  }
}

// With a flat mask this image goes in two pieces, one below the other.
TEST_F(MedianFilter, FindsAllMemoryBeforeItWrites) {
  const auto src = random.picture<int16_t>(64, 130);
  const Picture<int16_t> dst(2, 130);
  // Allows one more block each time until the call succeeds, so that each allocation in turn is
  // the one that fails. If no count up to 9 is enough, the comparison after the loop fails on the
  // untouched picture.
  for (int blocks = 0; blocks < 10; ++blocks) {
    const LimitedHeap heap(blocks);
    const Status status = FilterMedian_16s_C1R(src.data(), src.step(), dst.data(), 4, dst.size(), {63, 1}, {0, 0});
    if (status == StatusOk) break;
    EXPECT_EQ(status, StatusOutOfMemory);
    ASSERT_TRUE(isUntouched(dst)) << blocks;
  }
  EXPECT_TRUE(matches(dst, [&](int x, int y) { return plainMedian(src, x, y, {63, 1}); }));
}

TEST_F(MedianFilter, ChecksInOrder) {
  const auto src = random.picture<int16_t>(3, 3);
  const Picture<int16_t> dst(1);
  const auto call = [&](ImageSize size, int srcStep, int dstStep, ImageSize mask, AnchorPoint anchor) {
    return FilterMedian_16s_C1R(src.data(), srcStep, dst.data(), dstStep, size, mask, anchor);
  };
  // In most calls the arguments checked later are wrong too, so the status shows which check comes
  // first: pointers, size, steps, mask, anchor.
  EXPECT_EQ(FilterMedian_16s_C1R(nullptr, 0, dst.data(), 0, {}, {}, {}), StatusNullPointer);
  EXPECT_EQ(FilterMedian_16s_C1R(src.data(), 0, nullptr, 0, {}, {}, {}), StatusNullPointer);
  EXPECT_EQ(call({0, 1}, 0, 0, {}, {}), StatusBadSize);
  EXPECT_EQ(call({1, -1}, 0, 0, {}, {}), StatusBadSize);
  EXPECT_EQ(call({1, 1}, 0, 2, {}, {}), StatusBadStep);
  EXPECT_EQ(call({1, 1}, 6, -2, {}, {}), StatusBadStep);
  // The anchor is outside the mask as well, yet the even, zero or negative side has to be
  // reported.
  for (const ImageSize mask : {ImageSize{4, 3}, {3, 4}, {0, 3}, {3, -1}})
    EXPECT_EQ(call({1, 1}, 6, 2, mask, {-1, -1}), StatusBadMaskSize);
  for (const AnchorPoint anchor : {AnchorPoint{3, 1}, {-1, 1}, {1, 3}, {1, -1}})
    EXPECT_EQ(call({1, 1}, 6, 2, {3, 3}, anchor), StatusBadAnchor);
  EXPECT_TRUE(isUntouched(dst));
}

}  // namespace
}  // namespace tessel::VARIANT
