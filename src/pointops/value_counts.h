// How often each value occurs in each channel of an image of integers.
#pragma once
#include "core/image.h"
#include "core/vector.h"
#include "pointops/values.h"

namespace tessel::VARIANT {
namespace pointops {

// Neighbouring pixels count by turns in so many tallies, each of which has a table of counters for every channel.
template <class T, class Pixel, int tallies>
void tally(Image<const T> image, int32_t* counters) {
  constexpr int group = Pixel::channels == 1 ? 8 : 4;
  const auto count = [counters](const T* pixel, int turn) {
    for (int c = 0; c < Pixel::channels; ++c)
      ++tableOfChannel<T>(counters, turn * Pixel::channels + c)[load(pixel + c)];
  };
  for (int y = 0; y < image.height; ++y) {
    const T* pixel = image[y];
    for (int groups = image.width / group; groups > 0; --groups)
      for (int i = 0; i < group; ++i, pixel += Pixel::samples) count(pixel, i % tallies);
    for (int rest = image.width % group; rest > 0; --rest, pixel += Pixel::samples) count(pixel, 0);
  }
}

// Neighbours are often equal, and each would wait until the one before is counted. They get tallies of their own where
// those are small, and the pixels many enough to pay for adding them up.
template <class T, class Pixel>
void countInTallies(Image<const T> image, int32_t* counts) {
  constexpr int tallies = Pixel::channels == 1 ? 4 : 2, counters = Pixel::channels * valueCount<T>;
  int32_t own[tallies * counters] = {};
  tally<T, Pixel, tallies>(image, own);
  for (int i = 0; i < counters; ++i) {
    int32_t sum = load(counts + i);
    for (int turn = 0; turn < tallies; ++turn) sum += own[turn * counters + i];
    store(counts + i, sum);
  }
}

// Adds one for each sample to the counter of its value in its channel's table.
template <class T, class Pixel>
void countValues(const T* src, int32_t step, int32_t width, int32_t height, int32_t* counts) {
  constexpr int fewPixels = 1024;
  const Image<const T> image(src, step, {width, height});
  if constexpr (sizeof(T) == 1)
    if (areaOf(image.size()) > fewPixels) return countInTallies<T, Pixel>(image, counts);
  tally<T, Pixel, 1>(image, counts);
}

}  // namespace pointops

constexpr auto HistogramValueCountKernel_8u_C1 = pointops::countValues<uint8_t, C1>;
constexpr auto HistogramValueCountKernel_8u_C3 = pointops::countValues<uint8_t, C3>;
constexpr auto HistogramValueCountKernel_8u_AC4 = pointops::countValues<uint8_t, AC4>;
constexpr auto HistogramValueCountKernel_8u_C4 = pointops::countValues<uint8_t, C4>;

constexpr auto HistogramValueCountKernel_16u_C1 = pointops::countValues<uint16_t, C1>;
constexpr auto HistogramValueCountKernel_16u_C3 = pointops::countValues<uint16_t, C3>;
constexpr auto HistogramValueCountKernel_16u_AC4 = pointops::countValues<uint16_t, AC4>;
constexpr auto HistogramValueCountKernel_16u_C4 = pointops::countValues<uint16_t, C4>;

constexpr auto HistogramValueCountKernel_16s_C1 = pointops::countValues<int16_t, C1>;
constexpr auto HistogramValueCountKernel_16s_C3 = pointops::countValues<int16_t, C3>;
constexpr auto HistogramValueCountKernel_16s_AC4 = pointops::countValues<int16_t, AC4>;
constexpr auto HistogramValueCountKernel_16s_C4 = pointops::countValues<int16_t, C4>;

}  // namespace tessel::VARIANT
