/*
 * Tests the byte kernels that find minima and maxima, and the function that copies an image into a
 * larger frame and repeats its edge pixels outwards. The extremes are checked against a plain
 * scan, firstExtreme, on images from imageWithOutliers, whose row gaps are filled with 0 and 255
 * to expose reads past a row. The border tests compute each expected pixel by clamping its
 * coordinates, for separate images and for one that is extended where it lies.
 */
#include "morphology/border.h"
#include "morphology/minmax.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Middling values with a few that stand out. The bytes between the rows would win every comparison.
Picture<uint8_t> imageWithOutliers(Random& random, int bytes, int height, Placement where) {
  // The common values lie between 100 and 150, so an outlier usually decides the result.
  Picture<uint8_t> image(bytes, height, where, [&](int, int) { return random.between(100, 150); });
  // The first and last bytes of a row each get an outlier in some row, because those are the
  // places a vector loop is most likely to miss. Values stay within 1 to 254, which leaves 0 and
  // 255 to the gaps.
  for (const int x : {0, bytes - 1, random.between(0, bytes - 1), random.between(0, bytes - 1)})
    image.set(x, random.between(0, height - 1), random.between(1, 254));
  // Gaps are filled after the image is made, and between rows only. Alternating 255 and 0 upsets a
  // maximum as well as a minimum.
  for (int y = 0; y < height - 1; ++y)
    for (int i = 0; i < where.gap; ++i) image.row(y)[bytes + i] = i % 2 ? 0 : 255;
  return image;
}

// The byte of the image at which the extreme of a channel comes first.
AnchorPoint firstExtreme(const Picture<uint8_t>& image, int rows, int samples, int channel, bool largest) {
  // Starts from the channel's own first byte and moves on strict comparison only, so among equal
  // values the first in row order stays. The x returned counts bytes, not pixels.
  AnchorPoint at{channel, 0};
  for (int y = 0; y < rows; ++y)
    for (int x = channel; x < image.width(); x += samples)
      if (largest ? image(x, y) > image(at.x, at.y) : image(x, y) < image(at.x, at.y)) at = {x, y};
  return at;
}

TEST(ImageExtremes, AreFoundForEachChannel) {
  // The pairs are indexed by the flag largest: the minimum comes first, the maximum second. The
  // one-channel layout has no vector kernels, so its pointers are null.
  const struct {
    int samples, channels;
    decltype(ImageMinKernel_8u_C1) image[2];
    decltype(ImageMinMaxKernel_8u_C1) both;
    decltype(VectorMinKernel_8u_C3) vector[2];
  } layouts[] = {
      {1, 1, {ImageMinKernel_8u_C1, ImageMaxKernel_8u_C1}, ImageMinMaxKernel_8u_C1, {}},
      {3,
       3,
       {ImageMinKernel_8u_C3, ImageMaxKernel_8u_C3},
       ImageMinMaxKernel_8u_C3,  //
       {VectorMinKernel_8u_C3, VectorMaxKernel_8u_C3}},
      {4,
       4,
       {ImageMinKernel_8u_C4, ImageMaxKernel_8u_C4},
       ImageMinMaxKernel_8u_C4,  //
       {VectorMinKernel_8u_C4, VectorMaxKernel_8u_C4}},
      {4,
       3,
       {ImageMinKernel_8u_AC4, ImageMaxKernel_8u_AC4},
       ImageMinMaxKernel_8u_AC4,  //
       {VectorMinKernel_8u_AC4, VectorMaxKernel_8u_AC4}},
  };
  Random random;
  for (const auto& layout : layouts)
    for (int width = 1; width < 1000; width += width < 200 ? 1 : 191) {
      const int height = 1 + width % 4;
      const auto src = imageWithOutliers(random, width * layout.samples, height, placement(width));
      // rows is a parameter because the vector kernels see the first row only, whatever the height
      // of the image.
      const auto holdsExtremes = [&](const Picture<uint8_t>& result, int rows, bool largest) {
        return matches(result, [&](int channel, int) {
          const auto [x, y] = firstExtreme(src, rows, layout.samples, channel, largest);
          return src(x, y);
        });
      };
      // The results have one byte per channel that is searched, so an AC4 kernel has 3 bytes to
      // fill, not 4.
      const Picture<uint8_t> ofBoth[] = {Picture<uint8_t>(layout.channels), Picture<uint8_t>(layout.channels)};
      layout.both(src.data(), src.step(), width, height, ofBoth[0].data(), ofBoth[1].data());
      for (const bool largest : {false, true}) {
        const Picture<uint8_t> result(layout.channels);
        ASSERT_TRUE(holdsExtremes(ofBoth[largest], height, largest)) << width;
        layout.image[largest](src.data(), src.step(), width, height, result.data());
        ASSERT_TRUE(holdsExtremes(result, height, largest)) << width;
        // This skip has to follow the image checks, which apply to the one-channel layout too.
        if (!layout.vector[largest]) continue;
        // Takes neither step nor height, hence the single row in the check below.
        layout.vector[largest](src.data(), width, result.data());
        ASSERT_TRUE(holdsExtremes(result, 1, largest)) << width;
      }
    }
}

TEST(ImageExtremes, AreLocatedWhereTheyComeFirst) {
  Random random;
  for (int width = 1; width < 200; ++width)
    for (const bool largest : {false, true}) {
      const auto src = imageWithOutliers(random, width, 3, placement(width));
      uint8_t value;
      int32_t x, y;
      (largest ? ImageMaxIndexKernel_8u_C1 : ImageMinIndexKernel_8u_C1)(src.data(), src.step(), width, 3, &value, &x,
                                                                        &y);
      // With one sample per pixel, the byte position is also the pixel's x.
      const AnchorPoint at = firstExtreme(src, 3, 1, 0, largest);
      ASSERT_TRUE(x == at.x && y == at.y && value == src(x, y)) << width;
    }
}

TEST(FindChannelValue, LooksAtFirstChannelsOnly) {
  // In threes the first channels are 1, 2, 7 and 7, so 7 is found at pixel 2, and 9, which occurs
  // in other channels only, gives the count of 4. In fours they are 1, 9 and 7; among the first
  // two pixels there is no 7, so the answer is 2.
  const uint8_t bytes[] = {1, 7, 7, 2, 9, 7, 7, 0, 7, 7, 9, 9};
  EXPECT_EQ(FindChannelValueKernel_8u_C3(bytes, 4, 7), 2);
  EXPECT_EQ(FindChannelValueKernel_8u_C3(bytes, 4, 9), 4);
  EXPECT_EQ(FindChannelValueKernel_8u_C4(bytes, 3, 9), 1);
  EXPECT_EQ(FindChannelValueKernel_8u_C4(bytes, 2, 7), 2);
}

TEST(NeighbourExtremes, JoinEachValueWithTheNext) {
  Random random;
  for (int count = 0; count < 100; ++count) {
    // The last result needs one more source byte than there are results. A count of 0 has to write
    // nothing.
    const auto src = random.picture<uint8_t>(count + 1, 1, placement(count));
    const Picture<uint8_t> dst(count, 1, placement(count + 1));
    NeighbourMinKernel_8u(src.data(), dst.data(), count);
    ASSERT_TRUE(matches(dst, [&](int x, int) { return std::min(src(x), src(x + 1)); })) << count;
    NeighbourMaxKernel_8u(src.data(), dst.data(), count);
    ASSERT_TRUE(matches(dst, [&](int x, int) { return std::max(src(x), src(x + 1)); })) << count;
  }
}

TEST(CopyReplicateBorder, RepeatsTheNearestPixel) {
  Random random;
  for (int turn = 0; turn < 100; ++turn) {
    const ImageSize size{random.between(1, 70), random.between(1, 3)};
    // The borders go through cycles of 5, 4 and 7 turns, so their combinations don't repeat within
    // the 100 turns. A border of 0 occurs on each side.
    const int left = turn % 5 * 9, top = turn % 4;
    const ImageSize frame{left + size.width + turn % 7 * 6, top + size.height + random.between(0, 2)};
    const auto src = random.picture<uint8_t>(size.width, size.height, placement(turn));
    // Maps a frame position to the source: columns left of the image clamp to 0, those beyond it
    // to width - 1, and rows likewise.
    const auto nearest = [&](int x, int y) {
      return src(std::clamp(x - left, 0, size.width - 1), std::clamp(y - top, 0, size.height - 1));
    };
    const Picture<uint8_t> dst(frame.width, frame.height, placement(turn + 1));
    ASSERT_EQ(CopyReplicateBorder_8u_C1R(src.data(), src.step(), size, dst.data(), dst.step(), frame, top, left),
              StatusOk);
    ASSERT_TRUE(matches(dst, nearest)) << turn;

    // Holds the source pixels at their place in the frame and zeros around them, which the call
    // has to replace.
    const Picture<uint8_t> both(frame.width, frame.height, placement(turn), [&](int x, int y) {
      return isInside({x - left, y - top}, size) ? nearest(x, y) : 0;
    });
    uint8_t* const inner = both.data(left, top);
    // Both pointers are to the image inside the frame, not to the frame's corner, and the source
    // step is 0. With separate images a step of 0 is refused, as the next test shows.
    ASSERT_EQ(CopyReplicateBorder_8u_C1R(inner, 0, size, inner, both.step(), frame, top, left), StatusOk);
    ASSERT_TRUE(matches(both, nearest)) << turn;
  }
}

TEST(CopyReplicateBorder, ChecksInItsOrderAndWritesNothing) {
  const uint8_t src[4] = {};
  const Picture<uint8_t> dst(4, 4);
  // The step is checked before the sizes. A left border of 3 plus 2 columns exceeds the frame's 4,
  // and INT32_MAX plus 2 must be refused too, though the sum wraps in 32 bits.
  const struct {
    Status status;
    int32_t step;
    ImageSize size;
    int32_t top, left;
  } cases[] = {
      {StatusBadStep, 0, {0, 0}, 0, 0},         {StatusBadSize, 4, {2, 0}, 0, 0},
      {StatusBadSize, 4, {2, 2}, -1, 0},        {StatusBadSize, 4, {2, 2}, 0, 3},
      {StatusBadSize, 4, {2, 2}, 0, INT32_MAX}, {StatusBadSize, 4, {2, 2}, INT32_MAX, 0},
  };
  for (const auto& [status, step, size, top, left] : cases) {
    EXPECT_EQ(CopyReplicateBorder_8u_C1R(src, step, size, dst.data(), 4, dst.size(), top, left), status);
    EXPECT_EQ(CopyReplicateBorderInPlace_8u_C1R(dst.data(), step, size, dst.size(), top, left), status);
  }
  // The step and sizes are invalid here as well, so the null pointer must be noticed first.
  EXPECT_EQ(CopyReplicateBorder_8u_C1R(src, 0, {}, nullptr, 0, {}, 0, 0), StatusNullPointer);
  EXPECT_EQ(CopyReplicateBorder_8u_C1R(nullptr, 0, {}, nullptr, 0, {}, 0, 0), StatusNullPointer);
  EXPECT_TRUE(isUntouched(dst));
}

}  // namespace
}  // namespace tessel::VARIANT
