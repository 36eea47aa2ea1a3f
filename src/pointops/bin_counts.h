// How many samples lie between each level and the next, where their values are too many to be counted one by one.
#pragma once
#include <cmath>

#include "core/arithmetic.h"
#include "pointops/levels.h"

namespace tessel::VARIANT {
namespace pointops {

constexpr int BlockSize = 1024;

// Integers are widened. Floats go as bits, which is faster than through the x87 unit.
template <class T, class Sample>
inline void copySample(const T* from, Sample* to) {
  if constexpr (std::is_integral_v<T>) *to = load(from);
  else storeAs<BitsOf<T>>(to, load<BitsOf<T>>(from));
}

// Gathers the first channel of the pixels, across the ends of rows: use(samples, count) may write to all the block.
template <class Sample, class Pixel, class T, class Use>
void forEachBlock(Image<const T> image, Use use) {
  alignas(32) Sample block[BlockSize];
  int filled = 0;
  for (int y = 0; y < image.height; ++y) {
    const T* pixel = image[y];
    for (int left = image.width; left > 0;) {
      const int taken = std::min(left, BlockSize - filled);
      for (int i = 0; i < taken; ++i, pixel += Pixel::samples) copySample(pixel, &block[filled + i]);
      left -= taken;
      filled += taken;
      if (filled == BlockSize) use(block, std::exchange(filled, 0));
    }
  }
  if (filled) use(block, filled);
}

// For sorted levels.
template <class Pixel, class T, class Level>
void countBySearch(Image<const T> image, int32_t* hist, const Level* levels, int count) {
  forEachBlock<Level, Pixel>(image, [=](const Level* samples, int sampleCount) {
    int32_t ranks[BlockSize];
    searchRanks(levels, count, samples, sampleCount, ranks);
    for (int i = 0; i < sampleCount; ++i) {
      const uint32_t bin = ranks[i] - 1;
      if (bin < uint32_t(count - 1)) ++hist[bin];
    }
  });
}

constexpr int ComparedAtOnce = 4 * lanes<int32_t>;

// The count is a multiple of ComparedAtOnce.
inline int countBelow(float level, const float* samples, int count) {
  int sum = 0;
  if constexpr (hasVectors) {
    constexpr int n = lanes<int32_t>;
    const auto isBelow = [=](int i) { return load<Vector<float, n>>(samples + i) < level; };  // true is -1
    Vector<int32_t> truths{};
    for (int i = 0; i < count; i += ComparedAtOnce)
      truths += isBelow(i) + isBelow(i + n) + isBelow(i + 2 * n) + isBelow(i + 3 * n);
    int32_t parts[n];
    store(parts, truths);
    for (const int32_t part : parts) sum -= part;
  } else {
#pragma GCC unroll 4
    for (int i = 0; i < count; ++i) sum += samples[i] < level;
  }
  return sum;
}

// For any levels: a bin holds what is below its upper level, but not below its lower one.
template <class Pixel>
void countByComparison(Image<const float> image, int32_t* hist, const float* levels, int count) {
  forEachBlock<float, Pixel>(image, [=](float* samples, int sampleCount) {
    while (sampleCount % ComparedAtOnce) samples[sampleCount++] = INFINITY;  // below no level
    int belowLower = countBelow(levels[0], samples, sampleCount);
    for (int k = 0; k + 1 < count; ++k) {
      const int belowUpper = countBelow(levels[k + 1], samples, sampleCount);
      if (levels[k] < levels[k + 1]) hist[k] += belowUpper - belowLower;
      belowLower = belowUpper;
    }
  });
}

// Adds one for each sample to every bin that holds it. Each channel has its own bins and levels.
template <class Pixel>
void countBetweenLevels(const float* src, int32_t step, int32_t width, int32_t height, int32_t* const* hist,
                        const float* const* levels, const int32_t* levelCounts) {
  const DefaultArithmetic arithmetic;
  for (int c = 0; c < Pixel::channels; ++c) {
    const Image<const float> channel(src + c, step, {width, height});
    const int count = levelCounts[c];
    const bool searched = count > mostHistogramLevelsCompared && areSorted(levels[c], count);
    if (searched) countBySearch<Pixel>(channel, hist[c], levels[c], count);
    else countByComparison<Pixel>(channel, hist[c], levels[c], count);
  }
}

}  // namespace pointops

// Whichever is asked for, the faster method runs.
constexpr auto HistogramBinarySearchKernel_32f_C3 = pointops::countBetweenLevels<C3>;
constexpr auto HistogramBinarySearchKernel_32f_AC4 = pointops::countBetweenLevels<AC4>;
constexpr auto HistogramBinarySearchKernel_32f_C4 = pointops::countBetweenLevels<C4>;
constexpr auto HistogramLinearSearchKernel_32f_C3 = pointops::countBetweenLevels<C3>;
constexpr auto HistogramLinearSearchKernel_32f_AC4 = pointops::countBetweenLevels<AC4>;
constexpr auto HistogramLinearSearchKernel_32f_C4 = pointops::countBetweenLevels<C4>;

}  // namespace tessel::VARIANT
