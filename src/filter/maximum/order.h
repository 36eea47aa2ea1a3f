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

// A float as its bits. The x87 unit would quiet a signalling NaN, and functions return their numbers through it.
using Pixel = BitsOf<float>;

// Compared as a number, but chosen as bits.
struct NumberInBits {
  Pixel bits;

  bool operator>(NumberInBits other) const { return std::bit_cast<float>(bits) > std::bit_cast<float>(other.bits); }
};

// Of pixels, or of vectors of them.
template <class Extreme = Max, class V>
inline V larger(V a, V b) {
  using Numbers = std::conditional_t<hasVectors, LanesLike<float, V>, NumberInBits>;
  return std::bit_cast<V>(Extreme::of(std::bit_cast<Numbers>(a), std::bit_cast<Numbers>(b)));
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

// The order repeats along a row. So the row is cut into pieces of whole periods, and these lie side by side: the lanes
// of a vector hold a pixel of each.
using Pixels = Vector<Pixel, lanes<float>>;

// Each of so many pixels from row[1] on becomes the maximum of the window that begins there. Some behind them may
// change, too.
using WindowMaxima = void(Pixels* row, int size, int count);

// ---- The order of trees ----

constexpr int TreePeriod = 8;

// Splits off the largest power of two, and so on down to single pixels. Of twelve, the eight begin at a multiple of 8.
template <int first, int size>
inline Pixels treeMaximum(const Pixels* row) {
  constexpr int head = size == 12 && first % 8 == 4 ? 4 : std::bit_floor(size - 1u);
  if constexpr (size == 1) return row[first];
  else return larger(treeMaximum<first, head>(row), treeMaximum<first + head, size - head>(row));
}

// The maximum of the window that begins at `first`. A tree covers its core: an even number of pixels from an even
// position on. What is left at the window's edges comes last.
template <int first, int size>
inline Pixels windowByTree(const Pixels* row) {
  constexpr int last = first + size - 1, core = first + first % 2;
  constexpr bool beginsWithCore = first == core;
  if constexpr (size <= 2 || (size % 2 == 0 && beginsWithCore)) {
    return treeMaximum<first, size>(row);
  } else if constexpr (size % 2 == 0) {
    return larger(row[last], larger(row[first], treeMaximum<core, size - 2>(row)));
  } else {
    // A long core is a pair at one end, and a rest that begins at a multiple of 4.
    constexpr int coreSize = size - 1, head = coreSize == 2 ? 1 : core % 4 ? 2 : coreSize - 2;
    const Pixels ofCore = larger(treeMaximum<core, head>(row), treeMaximum<core + head, coreSize - head>(row));
    if (!beginsWithCore) return larger(row[first], ofCore);
    return size == 3 ? larger<MaxKeepingFirst>(row[last], ofCore) : larger(row[last], ofCore);
  }
}

// The compiler sees the trees of a whole period together, and computes once what they share.
template <int size>
[[gnu::flatten]] void windowsByTrees(Pixels* row, int, int count) {
  for (; count > 0; count -= TreePeriod, row += TreePeriod)
    withIndices<TreePeriod>([row]<int... i>() {
      const Pixels maxima[] = {windowByTree<i + 1, size>(row)...};
      ((row[i + 1] = maxima[i]), ...);
    });
}

// There are trees for all sizes up to the first of these, and for the odd ones up to the second.
constexpr int WidestEvenTree = 6, WidestTree = 15;

inline WindowMaxima* windowsByTreesOf(int size) {
  constexpr WindowMaxima* trees[] = {windowsByTrees<2>,  windowsByTrees<3>, windowsByTrees<4>, windowsByTrees<5>,
                                     windowsByTrees<6>,  windowsByTrees<7>, windowsByTrees<9>, windowsByTrees<11>,
                                     windowsByTrees<13>, windowsByTrees<15>};
  return trees[size <= WidestEvenTree ? size - 2 : size / 2 + 2];
}

// ---- The order of blocks ----

constexpr int WidestBlock = 63;

// A block is up to size + 1 windows. Each is a suffix of the first `size` pixels and a prefix of the next, so all share
// two running maxima: the method of van Herk, Gil and Werman.
inline void windowsByBlocks(Pixels* row, int size, int count) {
  for (++row; count > 0; count -= size + 1, row += size + 1) {
    for (int x = size - 2; x >= 0; --x) row[x] = larger(row[x + 1], row[x]);
    Pixels prefix = row[size];
    for (int x = 1; x < std::min(size + 1, count); ++x) {
      prefix = larger(prefix, row[x + size - 1]);
      row[x] = x < size ? larger(row[x], prefix) : prefix;
    }
  }
}

}  // namespace tessel::VARIANT::maximum
