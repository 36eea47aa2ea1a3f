// The order in which the pixels of a row's windows are compared.
//
// A maximum is one of the pixels. Which one, where a NaN lies in the window or zeros of both signs are the largest,
// follows from the order of comparisons and of their operands. Callers can see it: do not tidy it.
#pragma once
#include <bit>

#include "morphology/extremes.h"

namespace tessel::VARIANT::maximum {

using morphology::Max;

// Of two values that are equal, or of which one is a NaN, this yields the first in every variant, and Max only in some.
struct MaxKeepingFirst {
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

// Takes in one pixel after the other, in either direction. Both ends are included.
inline Pixel runningMaximum(PixelRow row, int from, int to) {
  const int direction = from < to ? 1 : -1;
  Pixel largest = row[from];
  for (int x = from; x != to; x += direction) largest = larger(largest, row[x + direction]);
  return largest;
}

// ---- The order of trees ----

// There are trees for all sizes up to the first of these, and for the odd ones up to the second.
constexpr int WidestEvenTree = 6, WidestTree = 15;

// Splits off the largest power of two, and so on down to single pixels. Of twelve, the eight begin at a multiple of 8.
inline Pixel treeMaximum(PixelRow row, int first, int size) {
  if (size == 1) return row[first];
  const int head = size == 12 && first % 8 == 4 ? 4 : 1 << (31 - __builtin_clz(size - 1));
  return larger(treeMaximum(row, first, head), treeMaximum(row, first + head, size - head));
}

// The maximum of the window that begins at `first`. A tree covers its core: an even number of pixels from an even
// position on. What is left at the window's edges comes last.
inline Pixel windowByTree(PixelRow row, int first, int size) {
  const int last = first + size - 1, core = first + first % 2;
  const bool beginsWithCore = first == core;
  if (size <= 2 || (size % 2 == 0 && beginsWithCore)) return treeMaximum(row, first, size);
  if (size % 2 == 0) return larger(row[last], larger(row[first], treeMaximum(row, core, size - 2)));

  // A long core is a pair at one end, and a rest that begins at a multiple of 4.
  const int coreSize = size - 1, head = coreSize == 2 ? 1 : core % 4 ? 2 : coreSize - 2;
  const Pixel ofCore = larger(treeMaximum(row, core, head), treeMaximum(row, core + head, coreSize - head));
  if (!beginsWithCore) return larger(row[first], ofCore);
  return size == 3 ? larger<MaxKeepingFirst>(row[last], ofCore) : larger(row[last], ofCore);
}

// ---- The order of blocks ----

constexpr int WidestBlock = 63;

// to[x] is for the window that begins at row[x], for up to size + 1 of them. Each is a suffix of the first `size`
// pixels and a prefix of the next, so all share two running maxima: the method of van Herk, Gil and Werman.
inline void windowsByBlock(PixelRow row, int size, float* to, int count) {
  Pixel suffixes[WidestBlock];
  Pixel suffix = row[size - 1];
  for (int x = size - 1; x > 0; --x) {
    suffixes[x] = suffix;
    suffix = larger(suffix, row[x - 1]);
  }
  storeAs<Pixel>(to, suffix);
  if (count == 1) return;

  Pixel prefix = row[size];
  for (int x = 1; x < count; ++x) {
    prefix = larger(prefix, row[x + size - 1]);
    storeAs<Pixel>(to + x, x < size ? larger(suffixes[x], prefix) : prefix);
  }
}

}  // namespace tessel::VARIANT::maximum
