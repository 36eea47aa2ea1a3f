// Histograms. Integers are counted value by value, and a bin is the sum of its values' counts. Floats are placed among
// the levels, and so are 16-bit pixels that are too few to pay for 65536 counters.
#include "pointops/histograms.h"

#include <bit>

#include "core/fill.h"
#include "core/memory.h"
#include "pointops/bin_counts.h"
#include "pointops/value_counts.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace pointops;

// Borrows the caller's arrays. There is one bin fewer than levels, and bin k takes the values v
// with levels[k] <= v < levels[k + 1].
struct Histogram {
  int32_t* bins;
  const int32_t* levels;
  int count;  // of levels
};

// ---- Over given levels ----

template <class T>
void sumIntoBins(const int32_t* counts, int channel, Histogram histogram) {
  // Indexed by the value itself, so for a signed T the index may be negative.
  const int32_t* const countOf = tableOfChannel<T>(counts, channel);
  for (int k = 0; k + 1 < histogram.count; ++k) {
    // Levels may be any int32_t, and the clamps keep the index within the table. With uint8_t,
    // levels 250 and 300 sum the values 250 to 255. Levels 300 and 400 give first = 300 and end =
    // 256, so the loop does not run and the bin is 0, as it is for equal or falling levels.
    const int first = std::max(histogram.levels[k], lowestValue<T>);
    const int end = std::min(histogram.levels[k + 1], highestValue<T> + 1);
    int32_t sum = 0;
#pragma GCC unroll 4
    for (int value = first; value < end; ++value) sum += countOf[value];
    // Assigned, not added, so the bins need no clearing beforehand.
    histogram.bins[k] = sum;
  }
}

// There is a histogram for each channel.
template <class T, class Pixel>
Status countByValue(Image<const T> image, const Histogram* histograms) {
  constexpr int counters = Pixel::channels * valueCount<T>;
  // One-byte pixels need few enough counters to keep them in the buffer object. Wider ones take
  // them from the heap, which may fail.
  const Buffer<int32_t, sizeof(T) == 1 ? counters : 0> counts(counters);
  if (!counts) return StatusOutOfMemory;
  zero(counts.data(), counters);
  countValues<T, Pixel>(image.first, image.step, image.width, image.height, counts.data());
  // One pass over the image has served all channels; only now do the levels matter.
  for (int c = 0; c < Pixel::channels; ++c) sumIntoBins<T>(counts.data(), c, histograms[c]);
  return StatusOk;
}

// A pixel costs a step for each bit of the number of levels, and some more to be counted.
bool isSearchedSooner(ImageSize size, int levelCount) {
  // For 5 levels, bit_width is 3, so images of up to 24000 / (3 + 2) = 4800 pixels are searched.
  // For 256 levels the limit drops to 24000 / 11 = 2181.
  constexpr int mostSteps = 24000, stepsToCount = 2;
  return areaOf(size) <= mostSteps / (std::bit_width(uint32_t(levelCount)) + stepsToCount);
}

template <class T>
Status histogramOverLevels(Image<const T> image, Histogram histogram) {
  const auto [bins, levels, count] = histogram;
  if (const Status status = checkWithLevels(image, bins && levels, count, StatusBadHistLevels)) return status;
  if constexpr (sizeof(T) > 1) {
    // countBySearch only increments, so it must start from zeros. If countByValue then finds no
    // memory, the bins are left at zero.
    zero(bins, count - 1);
    // The size is tested first, so that large images skip the walk over the levels. Unsorted
    // levels must be counted by value, where each bin is summed independently of the others.
    if (isSearchedSooner(image.size(), count) && areSorted(levels, count)) {
      countBySearch<C1>(image, bins, levels, count);
      return StatusOk;
    }
  }
  // With a single channel, the address of one histogram serves as the array.
  return countByValue<T, C1>(image, &histogram);
}

// Must pass before a channel's pointers are used or its levels are spaced, since spaceEvenly
// divides by the number of levels less one.
Status checkChannels(Image<const uint8_t> image, int32_t* const* bins, const int32_t* const* levels,
                     const int32_t* counts) {
  if (!image.first || !bins || !levels || !counts) return StatusNullPointer;
  for (int c = 0; c < AC4::channels; ++c) {
    if (!bins[c] || !levels[c]) return StatusNullPointer;
    if (counts[c] < 2) return StatusBadHistLevels;
  }
  return checkArguments(true, image.size(), image.step > 0);
}

// ---- Over even levels ----

// As even as integers allow, the wider bins first. Levels that would fall by less than one a bin stay where they are.
void spaceEvenly(int32_t* levels, int count, int32_t lowerLevel, int32_t upperLevel) {
  // Unsigned, because the distance between two int32_t may exceed INT32_MAX, and wrapping is well
  // defined.
  const uint32_t lower = lowerLevel, upper = upperLevel, bins = count - 1;
  const bool falls = upperLevel < lowerLevel;
  const uint32_t span = falls ? lower - upper : upper - lower;  // needs all 32 bits
  // From 0 to 10 in 4 bins, width is 2 and widerBins is 2, which gives the levels 0, 3, 6, 8, 10.
  // From 3 down to 0 in 5 bins, width is 0 and all levels stay at 3.
  const uint32_t width = span / bins, widerBins = falls && width == 0 ? 0 : span % bins;
  for (uint32_t k = 0; k <= bins; ++k) {
    // Never more than span, so the product cannot overflow. Unless the levels stay put, the last
    // distance is span itself and the last level is exactly upperLevel.
    const uint32_t distance = k * width + std::min(k, widerBins);
    levels[k] = int32_t(falls ? lower - distance : lower + distance);
  }
}

template <class T>
Status histogramEven(Image<const T> image, int32_t* bins, int32_t* levels, int count, int32_t lower, int32_t upper) {
  // Comes before spaceEvenly, so that arguments it rejects leave the levels unwritten.
  if (const Status status = checkWithLevels(image, bins && levels, count, StatusBadHistLevels)) return status;
  spaceEvenly(levels, count, lower, upper);
  if (lower < upper) return histogramOverLevels(image, {bins, levels, count});
  // Equal or falling bounds make neighbouring levels equal or falling, too.
  zero(bins, count - 1);  // no bin has room for a value, so no counters are needed
  return StatusOk;
}

}  // namespace

Status HistogramOverLevels_8u_C1(const uint8_t* src, int32_t step, int32_t width, int32_t height, int32_t* hist,
                                 const int32_t* levels, int32_t levelCount) {
  return histogramOverLevels<uint8_t>({src, step, {width, height}}, {hist, levels, levelCount});
}

Status HistogramOverLevels_16u_C1(const uint16_t* src, int32_t step, int32_t width, int32_t height, int32_t* hist,
                                  const int32_t* levels, int32_t levelCount) {
  return histogramOverLevels<uint16_t>({src, step, {width, height}}, {hist, levels, levelCount});
}

// Levels are wider than the pixels so that the last one can lie beyond them: 32767 is counted only
// if an upper level is at least 32768.
Status HistogramOverLevels_16s_C1(const int16_t* src, int32_t step, int32_t width, int32_t height, int32_t* hist,
                                  const int32_t* levels, int32_t levelCount) {
  return histogramOverLevels<int16_t>({src, step, {width, height}}, {hist, levels, levelCount});
}

Status HistogramOverLevels_8u_AC4(const uint8_t* src, int32_t step, int32_t width, int32_t height,
                                  int32_t* const hist[3], const int32_t* const levels[3],
                                  const int32_t levelCounts[3]) {
  const Image<const uint8_t> image(src, step, {width, height});
  if (const Status status = checkChannels(image, hist, levels, levelCounts)) return status;
  Histogram histograms[AC4::channels];
  for (int c = 0; c < AC4::channels; ++c) histograms[c] = {hist[c], levels[c], levelCounts[c]};
  // Pixels of one byte are counted by value whatever the image size, and sumIntoBins overwrites
  // the old bins.
  return countByValue<uint8_t, AC4>(image, histograms);
}

Status HistogramEven_8u_C1R(const uint8_t* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist, int32_t* pLevels,
                            int32_t nLevels, int32_t lowerLevel, int32_t upperLevel) {
  return histogramEven<uint8_t>({pSrc, srcStep, roiSize}, pHist, pLevels, nLevels, lowerLevel, upperLevel);
}

Status HistogramEven_16u_C1R(const uint16_t* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist, int32_t* pLevels,
                             int32_t nLevels, int32_t lowerLevel, int32_t upperLevel) {
  return histogramEven<uint16_t>({pSrc, srcStep, roiSize}, pHist, pLevels, nLevels, lowerLevel, upperLevel);
}

Status HistogramEven_16s_C1R(const int16_t* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist, int32_t* pLevels,
                             int32_t nLevels, int32_t lowerLevel, int32_t upperLevel) {
  return histogramEven<int16_t>({pSrc, srcStep, roiSize}, pHist, pLevels, nLevels, lowerLevel, upperLevel);
}

Status HistogramEven_8u_AC4R(const uint8_t* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist[3],
                             int32_t* pLevels[3], int32_t nLevels[3], int32_t lowerLevel[3], int32_t upperLevel[3]) {
  if (!lowerLevel || !upperLevel) return StatusNullPointer;
  // All channels are checked before the first level is written, so an error in the last one leaves
  // the levels of the others as they were.
  if (const Status status = checkChannels({pSrc, srcStep, roiSize}, pHist, pLevels, nLevels)) return status;
  // Falling bounds need no case of their own here: sumIntoBins finds the ranges empty and writes
  // zeros.
  for (int c = 0; c < AC4::channels; ++c) spaceEvenly(pLevels[c], nLevels[c], lowerLevel[c], upperLevel[c]);
  return HistogramOverLevels_8u_AC4(pSrc, srcStep, roiSize.width, roiSize.height, pHist, pLevels, nLevels);
}

Status HistogramRange_32f_C1R(const float* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist,
                              const float* pLevels, int32_t nLevels) {
  const Image<const float> image(pSrc, srcStep, roiSize);
  if (const Status status = checkWithLevels(image, pHist && pLevels, nLevels, StatusBadHistLevels)) return status;
  // countBetweenLevels adds to what the bins hold.
  zero(pHist, nLevels - 1);
  // The addresses of the parameters stand for arrays of one channel. Many sorted levels are
  // searched; few or unsorted ones are compared with the samples one level at a time.
  countBetweenLevels<C1>(pSrc, srcStep, roiSize.width, roiSize.height, &pHist, &pLevels, &nLevels);
  return StatusOk;
}

}  // namespace tessel::VARIANT
