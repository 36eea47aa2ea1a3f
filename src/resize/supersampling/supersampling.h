// Super-sampling, or the box filter: every destination pixel becomes the mean of the source area that it covers. The
// shape of the areas decides the method, and their size the type of the sums. No work buffer is needed.
#pragma once
#include "resize/supersampling/areas.h"
#include "resize/supersampling/blocks.h"

namespace tessel::VARIANT::resize {

// Whether a Sum has the digits to add so many samples. Sums of integers must be exact. Of a float, the leading half of
// its digits must still count when it is added last: so a sum in single precision takes 4096 of them.
template <class Sum, class T>
constexpr bool holdsSumOf(double count) {
  constexpr int sampleBits = std::numeric_limits<T>::digits / (std::is_integral_v<T> ? 1 : 2);
  return count <= double(uint64_t(1) << (std::numeric_limits<Sum>::digits - sampleBits));
}

template <class T, class Pixel>
Status superSample(const Job& job) {
  const Rows<const T> source = job.sourceImage<T>();
  const Image<T> target = job.target<T>(Pixel::samples);
  const Footprints across(job.across), down(job.down);
  const double area = across.length() * down.length(), scale = job.superSampleArea;

  // Blocks are read without a look at the image's edges; footprints are clamped to them.
  const bool areBlocks = across.areWhole() && down.areWhole() && across.areInside() && down.areInside();
  if (areBlocks && across.length() <= WidestBlock && holdsSumOf<BlockSum<T>, T>(area) && holdsSumOf<Real, T>(area)) {
    const Rows<const T> blocks = source.from(int(across.start()) * Pixel::samples, int(down.start()));
    if (area == 1) {
      for (int y = 0; y < target.height; ++y)
        copyChannels<Pixel::keepsFourth>(blocks[y], target[y], target.width * Pixel::samples);
    } else {
      averageBlocks<Pixel>(blocks, target, {int(across.length()), int(down.length())}, scale);
    }
  } else if (holdsSumOf<Real, T>(area)) {
    averageAreas<Real, Pixel>(source, target, across, down, scale);
  } else {
    averageAreas<double, Pixel>(source, target, across, down, scale);
  }
  return StatusOk;
}

}  // namespace tessel::VARIANT::resize
