// Every destination pixel becomes a copy of the source pixel under its centre, bit for bit.
#pragma once
#include "core/copy.h"
#include "core/vector.h"
#include "resize/engine/job.h"

namespace tessel::VARIANT::resize {

// A centre that falls on the border between two lines takes the first.
inline int nearestLine(const Mapping& mapping, int i) {
  constexpr double hair = 1e-10;
  return int(clamped(mapping.position(i, hair), 0, mapping.size - 1));
}

template <class Pixel, class Bits>
inline void pickPixels(const Bits* from, const int* offsets, int count, Bits* to) {
#pragma GCC unroll 8
  for (int x = 0; x < count; ++x)
    std::memcpy(to + x * Pixel::samples, from + offsets[x], Pixel::channels * sizeof(Bits));
}

template <class Bits, class Pixel>
Status copyNearest(const Job& job) {
  const Image<const Bits> source = job.sourceImage<Bits>();
  const Image<Bits> target = job.target<Bits>(Pixel::samples);
  const SafeSize bytes = WorkArea::Slack + WorkArea::bytesFor<int>(target.width);
  if (!bytes.fits()) return StatusBadSize;
  WorkArea area = job.workArea(bytes);
  if (!area) return StatusOutOfMemory;

  int* const offsets = area.take<int>(target.width);
  for (int x = 0; x < target.width; ++x) offsets[x] = nearestLine(job.across, x) * Pixel::samples;
  for (int y = 0, previous = -1; y < target.height; ++y) {
    const int line = nearestLine(job.down, y);
    if (line == previous && !Pixel::keepsFourth) copy<Bits>(target[y - 1], target[y], target.width * Pixel::samples);
    else pickPixels<Pixel>(source[line], offsets, target.width, target[y]);
    previous = line;
  }
  return StatusOk;
}

}  // namespace tessel::VARIANT::resize
