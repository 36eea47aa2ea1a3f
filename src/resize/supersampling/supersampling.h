// Super-sampling: every destination pixel becomes the mean of the source area that it covers. The areas decide how, and
// in what numbers, they are summed up. No work buffer is needed.
#pragma once
#include "resize/supersampling/areas.h"
#include "resize/supersampling/blocks.h"

namespace tessel::VARIANT::resize {

// Whether sums of so many samples are exact, if these are integers, and keep enough digits if not.
template <class Sum, class T>
constexpr bool holdsSumOf(double count) {
  constexpr int sampleBits = std::is_integral_v<T> ? std::numeric_limits<T>::digits : 0;
  return count <= double(uint64_t(1) << (std::numeric_limits<Sum>::digits - sampleBits));
}

template <class T, class Pixel>
Status superSample(const Job& job) {
  const Rows<const T> source = job.sourceImage<T>();
  const Image<T> target = job.target<T>(Pixel::samples);
  const Footprints across(job.across), down(job.down);
  const double area = across.length() * down.length(), scale = job.superSampleArea;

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
