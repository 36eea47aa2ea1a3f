/*
 * Checks the histogram routines and their counting kernels against plainHistogram, which tests
 * each pixel against each bin on its own. Integer pictures come from integersAround and float
 * pictures from pixelsAround; both place many pixels on or beside a level, where a wrong
 * comparison would show. The tests for whole routines also cover the levels written, the order of
 * the argument checks and the use of the heap. The kernel tests call the inner loops directly and
 * expect them to add to counters that already hold something.
 */
#include <algorithm>
#include <vector>

#include "pointops/bin_counts.h"
#include "pointops/histograms.h"
#include "pointops/value_counts.h"
#include "routines.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;
using Integers = std::vector<int32_t>;

// Copies the first row, which is the whole array for the pictures of height 1 used here.
Integers elementsOf(const Picture<int32_t>& array) { return {array.data(), array.data(array.width())}; }

// Of every so many elements of the picture, from the channel's on.
template <class T, class Level>
Integers plainHistogram(const Picture<T>& src, const std::vector<Level>& levels, int channel = 0, int samples = 1) {
  // A bin holds levels[k] <= pixel < levels[k + 1], and bins are judged independently. Falling or
  // equal levels thus give an empty bin, and unsorted ones can count a pixel twice: with {0, 10,
  // 5, 15} a pixel of 7 lands in bins 0 and 2. A NaN fails the comparisons and is counted nowhere.
  Integers bins(levels.size() - 1);
  for (int y = 0; y < src.height(); ++y)
    for (int x = channel; x < src.width(); x += samples)
      for (size_t k = 0; k < bins.size(); ++k) bins[k] += levels[k] <= src(x, y) && src(x, y) < levels[k + 1];
  return bins;
}

// Each list is the full set of levels expected when a routine is given its first value, its last
// value and its length. Whatever the division leaves over goes to the first steps: 0 to 10 in
// three steps is 4, 3, 3, and 0 to 2 in four steps is 1, 1, 0, 0, which leaves two empty bins. The
// spans between INT32_MIN and INT32_MAX exceed a signed 32-bit difference.
const Integers EvenLevels[] = {
    {0, 4, 7, 10},
    {10, 6, 3, 0},
    {5, 5, 5, 5},
    {0, 1, 2, 2, 2},
    {0, 255},
    {-10, 145, 300},
    {-32768, 0, 32768},
    {-32768, 32767},
    {0, 13107, 26214, 39321, 52428, 65535},
    {-16711684, 65536},
    {INT32_MIN, 0, INT32_MAX},
    {INT32_MAX, 715827882, -715827883, INT32_MIN},
    {INT32_MIN, INT32_MAX},
};

// Half of the pixels lie on a level or next to one.
template <class T>
Picture<T> integersAround(Random& random, const Integers& levels, ImageSize size) {
  // The sum is unsigned, so going one past INT32_MAX or below INT32_MIN wraps instead of
  // overflowing. Levels outside the range of T lose their upper bits: 256 becomes 0 in an 8-bit
  // picture.
  return {size.width, size.height, placement(size.width + size.height),
          [&](int x, int) { return x % 2 ? random.bits() : uint32_t(random.oneOf(levels)) + random.between(-1, 1); }};
}

// The routine sees only the ends and the length of expected, so it has to work out the inner
// levels itself before counting by them.
template <class T, class Routine>
void checkEvenHistogram(Routine routine) {
  Random random;
  for (const Integers& expected : EvenLevels)
    for (const ImageSize size : {ImageSize{1, 1}, {7, 3}, {301, 7}, {131, 90}}) {
      const auto src = integersAround<T>(random, expected, size);
      const int count = int(expected.size());
      const Picture<int32_t> bins(count - 1), levels(count);
      // Counting 8-bit pixels has to do without the heap, while 16-bit pixels are granted a single
      // block.
      const LimitedHeap heap(sizeof(T) == 1 ? 0 : 1);
      ASSERT_EQ(routine(src.data(), src.step(), size, bins.data(), levels.data(), count, expected[0], expected.back()),
                StatusOk);
      ASSERT_EQ(elementsOf(levels), expected);
      ASSERT_EQ(elementsOf(bins), plainHistogram(src, expected)) << size.width << " up to " << expected.back();
    }
}

TEST(HistogramEven, CountsBetweenEvenLevelsOfAnySpan) {
  checkEvenHistogram<uint8_t>(HistogramEven_8u_C1R);
  checkEvenHistogram<uint16_t>(HistogramEven_16u_C1R);
  checkEvenHistogram<int16_t>(HistogramEven_16s_C1R);
}

TEST(HistogramEven, GivesEachChannelItsOwnLevels) {
  const auto src = Random().picture<uint8_t>(4 * 67, 20, odd);
  // The third channel asks for five levels from 5 down to 3, and the result wanted is five levels
  // of 5, which makes four empty bins.
  const Integers expected[] = {{0, 86, 171, 256}, {100, 200}, {5, 5, 5, 5, 5}};
  const Picture<int32_t> bins[] = {Picture<int32_t>(3), Picture<int32_t>(1), Picture<int32_t>(4)};
  Integers levels[] = {Integers(4), Integers(2), Integers(5)};
  int32_t* pHist[] = {bins[0].data(), bins[1].data(), bins[2].data()};
  int32_t* pLevels[] = {levels[0].data(), levels[1].data(), levels[2].data()};
  int32_t counts[] = {4, 2, 5}, lower[] = {0, 100, 5}, upper[] = {256, 200, 3};
  const auto call = [&](ImageSize size, int step) {
    return HistogramEven_8u_AC4R(src.data(), step, size, pHist, pLevels, counts, lower, upper);
  };

  EXPECT_EQ(call({0, 1}, 0), StatusBadSize);
  EXPECT_EQ(call({1, 1}, 0), StatusBadStep);
  // Both the bins and the levels must be as they were, since the refusals come before any output.
  EXPECT_TRUE(isUntouched(bins[0]) && levels[0] == Integers(4));

  ASSERT_EQ(call({67, 20}, src.step()), StatusOk);
  for (int c = 0; c < 3; ++c) {
    EXPECT_EQ(levels[c], expected[c]);
    // Pixels have four samples, of which the first three have histograms. Channel 1, for example,
    // is read from elements 1, 5, 9 and so on.
    EXPECT_EQ(elementsOf(bins[c]), plainHistogram(src, expected[c], c, 4));
  }

  pHist[1] = nullptr;
  EXPECT_EQ(call({0, 0}, 0), StatusNullPointer);
  // The null moves from the histogram pointers to the level pointers, so both arrays are shown to
  // have their entries checked.
  std::swap(pHist[1], pLevels[1]);
  EXPECT_EQ(call({0, 0}, 0), StatusNullPointer);
  // A count below 2 leaves no bin. It is reported although pLevels[1] is still null, so the counts
  // are checked before the entries, while a null array, as in the last call, comes before the
  // counts.
  counts[0] = 1;
  EXPECT_EQ(call({0, 0}, 0), StatusBadHistLevels);
  EXPECT_EQ(HistogramEven_8u_AC4R(src.data(), 4, {1, 1}, pHist, pLevels, counts, lower, nullptr), StatusNullPointer);
}

TEST(HistogramEven, ChecksInOrderAndLeavesEmptyBinsWithoutMemory) {
  const Picture<uint16_t> src(300, 300);
  const Picture<int32_t> bins(2), levels(3);
  const auto call = [&](int32_t* hist, int height, int step, int count) {
    // Three levels from 0 to 65536 are 0, 32768 and 65536, with two bins between them.
    return HistogramEven_16u_C1R(src.data(), step, {300, height}, hist, levels.data(), count, 0, 65536);
  };
  EXPECT_EQ(call(nullptr, 0, 0, 1), StatusNullPointer);
  EXPECT_EQ(call(bins.data(), 0, 0, 1), StatusBadSize);
  EXPECT_EQ(call(bins.data(), 1, 0, 1), StatusBadStep);
  EXPECT_EQ(call(bins.data(), 1, 1, 1), StatusBadHistLevels);
  EXPECT_TRUE(isUntouched(bins) && isUntouched(levels));

  const LimitedHeap heap(0);
  // A step of 1 is accepted although a row has 600 bytes; the check asks only for a positive step.
  // These 600 pixels must be counted without the heap.
  EXPECT_EQ(call(bins.data(), 2, 1, 3), StatusOk);
  EXPECT_EQ(elementsOf(bins), Integers({0, 600}));
  // The full 90000 pixels do need memory. When it is refused, the levels have been written all the
  // same and the bins are cleared, so no earlier counts remain.
  EXPECT_EQ(call(bins.data(), 300, src.step(), 3), StatusOutOfMemory);
  EXPECT_EQ(elementsOf(bins), Integers({0, 0}));
  EXPECT_EQ(elementsOf(levels), Integers({0, 32768, 65536}));
}

// The lists hold repeated levels, falling ones and ones beyond the range of 8 and 16 bits, so bins
// may be empty or overlap.
const Integers GivenLevels[] = {
    {-7, 0, 5, 5, 10, 255, 32767}, {0, 10, 5, 15}, {INT32_MAX, -40000, 70000, 100, INT32_MIN, 256}};

// In an image whose 16-bit pixels are searched for among sorted levels, and in one too large for that.
template <class T, class Routine>
void checkHistogramOverLevels(Routine routine) {
  Random random;
  for (const Integers& levels : GivenLevels)
    for (const ImageSize size : {ImageSize{37, 3}, {131, 50}}) {
      const auto src = integersAround<T>(random, levels, size);
      const int count = int(levels.size());
      const Picture<int32_t> bins(count - 1);
      // The empty size, the zero step and the count of 1 are wrong as well, but the null levels
      // have to be reported first.
      EXPECT_EQ(routine(src.data(), 0, 0, 1, bins.data(), nullptr, 1), StatusNullPointer);
      EXPECT_EQ(routine(src.data(), 1, 1, 1, bins.data(), levels.data(), 1), StatusBadHistLevels);
      EXPECT_TRUE(isUntouched(bins));
      ASSERT_EQ(routine(src.data(), src.step(), size.width, size.height, bins.data(), levels.data(), count), StatusOk);
      EXPECT_EQ(elementsOf(bins), plainHistogram(src, levels)) << size.width << " up to " << levels.back();
    }
}

TEST(HistogramOverLevels, CountsInEveryBinThatHoldsAPixel) {
  checkHistogramOverLevels<uint8_t>(HistogramOverLevels_8u_C1);
  checkHistogramOverLevels<uint16_t>(HistogramOverLevels_16u_C1);
  checkHistogramOverLevels<int16_t>(HistogramOverLevels_16s_C1);
}

TEST(HistogramOverLevels, GivesEachChannelItsOwnLevels) {
  const auto src = Random().picture<uint8_t>(4 * 67, 5, odd);
  Integers bins[3];
  int32_t *hist[3], counts[3];
  const int32_t* levels[3];
  for (int c = 0; c < 3; ++c) {
    levels[c] = GivenLevels[c].data();
    counts[c] = int(GivenLevels[c].size());
    // The bins start at -1, so a routine that added to them instead of setting them would come out
    // one short.
    hist[c] = (bins[c] = Integers(counts[c] - 1, -1)).data();
  }
  EXPECT_EQ(HistogramOverLevels_8u_AC4(src.data(), 0, 0, 5, hist, levels, nullptr), StatusNullPointer);
  ASSERT_EQ(HistogramOverLevels_8u_AC4(src.data(), src.step(), 67, 5, hist, levels, counts), StatusOk);
  for (int c = 0; c < 3; ++c) EXPECT_EQ(bins[c], plainHistogram(src, GivenLevels[c], c, 4)) << c;
}

using Floats = std::vector<float>;

Floats risingLevels(int count) {
  Floats levels(count);
  // The gaps widen as k grows: -100, -99, -96, -91 and so on, with 0 at k = 10. Bins of unequal
  // width rule out finding the bin by one division.
  for (int k = 0; k < count; ++k) levels[k] = float(k * k - 100);
  return levels;
}

Picture<float> pixelsAround(const Floats& levels, int width, int height) {
  const float special[] = {NAN, std::numeric_limits<float>::signaling_NaN(), INFINITY, -INFINITY, -0.0f, 1e-42f};
  Random random;
  Picture<float> pixels(width, height, odd, [&](int, int) { return random.oneOf(levels) + random.between(-1, 1); });
  // The first six pixels of the last row are replaced, so the width must be at least 6. Copying
  // bytes keeps the signaling NaN as it is, where passing it as a float could turn it into a quiet
  // one on some platforms.
  for (size_t i = 0; i < std::size(special); ++i) std::memcpy(pixels.data(i, height - 1), special + i, sizeof(float));
  return pixels;
}

TEST(HistogramRange, CountsInEveryBinThatHoldsAPixelWhateverTheHostHasSet) {
  Floats manyThatFall = risingLevels(200);
  // Level 100 would be 9900. As 0 it makes the bin from 9701 empty and lets the next one, from 0
  // to 10101, overlap many of those before it.
  manyThatFall[100] = 0;
  Floats manyEqual = risingLevels(120);
  // Rounding down makes long runs of equal levels: the first ten become -1 and the next eight 0,
  // so most bins in between are empty.
  for (float& level : manyEqual) level = std::floor(level / 200);
  // A NaN among the levels empties the bins on both sides of it. Between the infinities a pixel of
  // -INFINITY counts and one of INFINITY does not, as the upper end is excluded. The levels of
  // 1e-43 and 1e-41 are denormals with the pixel 1e-42 between them, which would be lost if they
  // were flushed to zero.
  const Floats lists[] = {
      {0, 1, 2},           {0, 1, 1, 2},     {0, 10, 5, 15},    {0, NAN, 2, 3}, {-INFINITY, INFINITY},
      {0, 1e-43f, 1e-41f}, risingLevels(17), risingLevels(257), manyThatFall,   manyEqual};
  for (const Floats& levels : lists) {
    const int count = int(levels.size());
    const auto src = pixelsAround(levels, count > 20 ? 53 : 701, count > 20 ? 21 : 3);
    const Picture<int32_t> bins(count - 1);
    const LimitedHeap heap(0);
    ASSERT_EQ(inHostileHost([&] {
                return HistogramRange_32f_C1R(src.data(), src.step(), src.size(), bins.data(), levels.data(), count);
              }),
              StatusOk);
    EXPECT_EQ(elementsOf(bins), plainHistogram(src, levels)) << count << " levels up to " << levels.back();
  }
}

TEST(HistogramRange, ChecksInOrder) {
  const float numbers[] = {0, 1};
  const Picture<int32_t> bins(1);
  // All of these calls have a count of 1 as a further fault, and it is reported only once
  // pointers, size and step are in order.
  EXPECT_EQ(HistogramRange_32f_C1R(numbers, 0, {0, 1}, bins.data(), nullptr, 1), StatusNullPointer);
  EXPECT_EQ(HistogramRange_32f_C1R(numbers, 0, {0, 1}, bins.data(), numbers, 1), StatusBadSize);
  EXPECT_EQ(HistogramRange_32f_C1R(numbers, -4, {1, 1}, bins.data(), numbers, 1), StatusBadStep);
  EXPECT_EQ(HistogramRange_32f_C1R(numbers, 4, {1, 1}, bins.data(), numbers, 1), StatusBadHistLevels);
  EXPECT_TRUE(isUntouched(bins));
}

// Of the elements in a pixel, the first so many channels are counted. With 4 and 3 the fourth
// element is skipped.
struct Shape {
  int samples, channels;
};
// checkValueCounts walks this list in step with its kernels, so they must be passed in this order:
// C1, C3, AC4, C4.
constexpr Shape Shapes[] = {{1, 1}, {3, 3}, {4, 3}, {4, 4}};

template <class T>
void checkValueCounts(std::initializer_list<void (*)(const T*, int32_t, int32_t, int32_t, int32_t*)> kernels) {
  constexpr int values = 1 << 8 * sizeof(T), width = 61;
  const Shape* shape = Shapes;
  for (const auto kernel : kernels) {
    const auto [samples, channels] = *shape++;
    // One block of counters for each channel, placed one after another, with a counter for each
    // value of T: 256 or 65536.
    Integers counts(channels * values), expected = counts;
    // The counters are not cleared between the two heights, so the comparison holds only if the
    // kernel adds to them.
    for (const int height : {2, 40}) {
      const auto src = Random(height).picture<T>(width * samples, height, odd);
      kernel(src.data(), src.step(), width, height, counts.data());
      // The smallest value of T has index 0. For int16_t, a value of -1 in channel 2 belongs to 2
      // * 65536 - 1 + 32768 = 163839.
      for (int y = 0; y < height; ++y)
        for (int x = 0; x < src.width(); ++x)
          if (x % samples < channels) ++expected[x % samples * values + src(x, y) - std::numeric_limits<T>::min()];
    }
    EXPECT_TRUE(counts == expected) << channels << " of " << samples;
  }
}

TEST(HistogramKernels, AddToTheCounterOfEachValueAndChannel) {
  checkValueCounts<uint8_t>({HistogramValueCountKernel_8u_C1, HistogramValueCountKernel_8u_C3,
                             HistogramValueCountKernel_8u_AC4, HistogramValueCountKernel_8u_C4});
  checkValueCounts<uint16_t>({HistogramValueCountKernel_16u_C1, HistogramValueCountKernel_16u_C3,
                              HistogramValueCountKernel_16u_AC4, HistogramValueCountKernel_16u_C4});
  checkValueCounts<int16_t>({HistogramValueCountKernel_16s_C1, HistogramValueCountKernel_16s_C3,
                             HistogramValueCountKernel_16s_AC4, HistogramValueCountKernel_16s_C4});
}

TEST(HistogramKernels, AddToTheBinsOfEachChannel) {
  const struct {
    decltype(HistogramBinarySearchKernel_32f_C3) binary, linear;
    Shape shape;
  } kernels[] = {
      {HistogramBinarySearchKernel_32f_C3, HistogramLinearSearchKernel_32f_C3, {3, 3}},
      {HistogramBinarySearchKernel_32f_AC4, HistogramLinearSearchKernel_32f_AC4, {4, 3}},
      {HistogramBinarySearchKernel_32f_C4, HistogramLinearSearchKernel_32f_C4, {4, 4}},
  };
  // The level counts differ widely between channels, so mixing up two channels would show. Shapes
  // with three channels leave the fourth pointers null.
  const int32_t counts[] = {2, 200, 9, 30};
  for (const auto& [binary, linear, shape] : kernels) {
    const auto src = pixelsAround(risingLevels(40), 23 * shape.samples, 3);
    Floats levels[4];
    Integers bins[4];
    const float* pLevels[4] = {};
    int32_t* pHist[4] = {};
    for (int c = 0; c < shape.channels; ++c) {
      pLevels[c] = (levels[c] = risingLevels(counts[c])).data();
      pHist[c] = (bins[c] = Integers(counts[c] - 1)).data();
    }
    // Both kernels add to the same bins, so the result must be twice the plain histogram. A kernel
    // that cleared the bins first would leave it once.
    for (const auto kernel : {binary, linear}) kernel(src.data(), src.step(), 23, 3, pHist, pLevels, counts);
    for (int c = 0; c < shape.channels; ++c) {
      Integers twice = plainHistogram(src, levels[c], c, shape.samples);
      for (int32_t& bin : twice) bin *= 2;
      EXPECT_EQ(bins[c], twice) << "channel " << c << " of " << shape.samples;
    }
  }
}

}  // namespace
}  // namespace tessel::VARIANT
