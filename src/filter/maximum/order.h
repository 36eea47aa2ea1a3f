// The order in which the pixels of one window of a row are compared.
//
// A maximum is one of the pixels. Which one, where a NaN lies in the window or zeros of both signs are the largest,
// follows from the order of comparisons and of their operands. Callers can see it: do not tidy it.
#pragma once
#include <bit>

#include "morphology/extremes.h"

namespace tessel::VARIANT::maximum {

using morphology::Max;

// Yields a in every variant, unless b is larger.
struct SteadyMax {
  template <class V>
  static V of(V a, V b) {
    return greater(b, a);
  }
};

// A float as its bits. A function would return the number through the x87 unit, which quiets a signalling NaN.
using Pixel = BitsOf<float>;

template <class Extreme = Max>
inline Pixel larger(Pixel a, Pixel b) {
  return std::bit_cast<Pixel>(Extreme::of(std::bit_cast<float>(a), std::bit_cast<float>(b)));
}

// The pixels of a row, at any address.
struct PixelRow {
  const float* first;

  Pixel operator[](int x) const { return load<Pixel>(first + x); }
};

// From one pixel to another, in either direction.
inline Pixel oneByOne(PixelRow row, int from, int to) {
  const int direction = from < to ? 1 : -1;
  Pixel largest = row[from];
  for (int x = from; x != to; x += direction) largest = larger(largest, row[x + direction]);
  return largest;
}

// The row is cut before every multiple of size + 1, and the pixels of a window are taken from the cut outwards.
inline Pixel fromCut(PixelRow row, int first, int size) {
  const int last = first + size - 1, cut = (last + 1) / (size + 1) * (size + 1);
  if (cut > last) return oneByOne(row, last, first);
  if (cut == first) return oneByOne(row, first, last);
  return larger(oneByOne(row, cut - 1, first), oneByOne(row, cut, last));
}

// The largest power of two, then the rest. Of twelve pixels, the eight begin at a multiple of 8.
inline Pixel byHalves(PixelRow row, int first, int size) {
  if (size == 1) return row[first];
  const int head = size == 12 && first % 8 == 4 ? 4 : 1 << (31 - __builtin_clz(size - 1));
  return larger(byHalves(row, first, head), byHalves(row, first + head, size - head));
}

// First the core, which begins at an even pixel and is the same for two neighbouring windows; then the pixels beside
// it.
inline Pixel fromCore(PixelRow row, int first, int size) {
  const int last = first + size - 1, core = first + first % 2;
  const bool beginsWithCore = first == core;
  if (size <= 2 || (size % 2 == 0 && beginsWithCore)) return byHalves(row, first, size);
  if (size % 2 == 0) return larger(row[last], larger(row[first], byHalves(row, core, size - 2)));

  // A long core is a pair, and a rest that begins at a multiple of 4.
  const int coreSize = size - 1, head = coreSize <= 4 ? coreSize / 2 : core % 4 ? 2 : coreSize - 2;
  const Pixel ofCore = larger(byHalves(row, core, head), byHalves(row, core + head, coreSize - head));
  if (!beginsWithCore) return larger(row[first], ofCore);
  return size == 3 ? larger<SteadyMax>(row[last], ofCore) : larger(row[last], ofCore);
}

}  // namespace tessel::VARIANT::maximum
