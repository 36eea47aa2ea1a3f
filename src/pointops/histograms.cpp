// Histograms. Integers are counted value by value, and a bin is the sum of its values' counts. Floats are placed among
// the levels, and so are 16-bit pixels that are too few to pay for 65536 counters.
#include <bit>

#include "core/fill.h"
#include "core/memory.h"
#include "pointops/bin_counts.h"
#include "pointops/value_counts.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace pointops;

struct EvenHistogram {
  int32_t* bins;
  int32_t* levels;
  int count;  // of levels
  int32_t lower, upper;
};

// As even as integers allow, the wider bins first. Levels that would fall by less than one a bin stay where they are.
void spaceEvenly(EvenHistogram histogram) {
  const uint32_t lower = histogram.lower, upper = histogram.upper, bins = histogram.count - 1;
  const bool falls = histogram.upper < histogram.lower;
  const uint32_t span = falls ? lower - upper : upper - lower;  // needs all 32 bits
  const uint32_t width = span / bins, widerBins = falls && width == 0 ? 0 : span % bins;
  for (uint32_t k = 0; k <= bins; ++k) {
    const uint32_t distance = k * width + std::min(k, widerBins);
    histogram.levels[k] = int32_t(falls ? lower - distance : lower + distance);
  }
}

template <class T>
void sumIntoBins(const int32_t* counts, int channel, EvenHistogram histogram) {
  const int32_t* const countOf = tableOfChannel<T>(counts, channel);
  for (int k = 0; k + 1 < histogram.count; ++k) {
    const int first = std::max(histogram.levels[k], lowestValue<T>);
    const int end = std::min(histogram.levels[k + 1], highestValue<T> + 1);
    int32_t sum = 0;
#pragma GCC unroll 4
    for (int value = first; value < end; ++value) sum += countOf[value];
    histogram.bins[k] = sum;
  }
}

// There is a histogram for each channel.
template <class T, class Pixel>
Status countByValue(Image<const T> image, const EvenHistogram* histograms) {
  constexpr int counters = Pixel::channels * valueCount<T>;
  const Buffer<int32_t, sizeof(T) == 1 ? counters : 0> counts(counters);
  if (!counts) return StatusOutOfMemory;
  zero(counts.data(), counters);
  countValues<T, Pixel>(image.first, image.step, image.width, image.height, counts.data());
  for (int c = 0; c < Pixel::channels; ++c) sumIntoBins<T>(counts.data(), c, histograms[c]);
  return StatusOk;
}

// A pixel costs a step for each bit of the number of levels, and some more to be counted.
bool isSearchedSooner(ImageSize size, int levelCount) {
  constexpr int mostSteps = 24000, stepsToCount = 2;
  return areaOf(size) <= mostSteps / (std::bit_width(uint32_t(levelCount)) + stepsToCount);
}

template <class T>
Status histogramEven(Image<const T> image, EvenHistogram histogram) {
  const auto [bins, levels, count, lower, upper] = histogram;
  if (const Status status = checkWithLevels(image, bins && levels, count, StatusBadHistLevels)) return status;
  spaceEvenly(histogram);
  if constexpr (sizeof(T) > 1) {
    zero(bins, count - 1);
    if (upper <= lower) return StatusOk;
    if (isSearchedSooner(image.size(), count)) {
      countBySearch<C1>(image, bins, levels, count);
      return StatusOk;
    }
  }
  return countByValue<T, C1>(image, &histogram);
}

}  // namespace

Status HistogramEven_8u_C1R(const uint8_t* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist, int32_t* pLevels,
                            int32_t nLevels, int32_t lowerLevel, int32_t upperLevel) {
  return histogramEven<uint8_t>({pSrc, srcStep, roiSize}, {pHist, pLevels, nLevels, lowerLevel, upperLevel});
}

Status HistogramEven_16u_C1R(const uint16_t* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist, int32_t* pLevels,
                             int32_t nLevels, int32_t lowerLevel, int32_t upperLevel) {
  return histogramEven<uint16_t>({pSrc, srcStep, roiSize}, {pHist, pLevels, nLevels, lowerLevel, upperLevel});
}

Status HistogramEven_16s_C1R(const int16_t* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist, int32_t* pLevels,
                             int32_t nLevels, int32_t lowerLevel, int32_t upperLevel) {
  return histogramEven<int16_t>({pSrc, srcStep, roiSize}, {pHist, pLevels, nLevels, lowerLevel, upperLevel});
}

Status HistogramEven_8u_AC4R(const uint8_t* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist[3],
                             int32_t* pLevels[3], int32_t nLevels[3], int32_t lowerLevel[3], int32_t upperLevel[3]) {
  if (!pSrc || !pHist || !pLevels || !nLevels || !lowerLevel || !upperLevel) return StatusNullPointer;
  EvenHistogram histograms[AC4::channels];
  for (int c = 0; c < AC4::channels; ++c) {
    if (!pHist[c] || !pLevels[c]) return StatusNullPointer;
    if (nLevels[c] < 2) return StatusBadHistLevels;
    histograms[c] = {pHist[c], pLevels[c], nLevels[c], lowerLevel[c], upperLevel[c]};
  }
  if (const Status status = checkArguments(true, roiSize, srcStep > 0)) return status;
  for (const EvenHistogram& histogram : histograms) spaceEvenly(histogram);
  return countByValue<uint8_t, AC4>({pSrc, srcStep, roiSize}, histograms);
}

Status HistogramRange_32f_C1R(const float* pSrc, int32_t srcStep, ImageSize roiSize, int32_t* pHist,
                              const float* pLevels, int32_t nLevels) {
  const Image<const float> image(pSrc, srcStep, roiSize);
  if (const Status status = checkWithLevels(image, pHist && pLevels, nLevels, StatusBadHistLevels)) return status;
  zero(pHist, nLevels - 1);
  countBetweenLevels<C1>(pSrc, srcStep, roiSize.width, roiSize.height, &pHist, &pLevels, &nLevels);
  return StatusOk;
}

}  // namespace tessel::VARIANT
