// The loop of all operations in which an element of the result follows from the element in its place. Source and
// destination may be the same.
#pragma once
#include <numeric>

#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT::correlation {

// ---- Arrays ----

// Less than a block is filled up with ones, which no operation objects to.
template <int block, class From, class To, class Change>
inline void changeFew(const From* src, To* dst, size_t count, Change change) {
  From from[block];
  To to[block] = {};
  for (From& element : from) element = 1;
  std::memcpy(from, src, count * sizeof(From));
  std::memcpy(to, dst, count * sizeof(To));
  change(from, to, to);
  std::memcpy(dst, to, count * sizeof(To));
}

// change(from, old, to) turns a block of source elements, and what the destination held there, into results. The last
// block overlaps the one before it, so it is computed before anything is written.
template <int block, class From, class To, class Change>
inline void forEachBlock(const From* src, To* dst, size_t count, Change change) {
  if (count < block) return changeFew<block>(src, dst, count, change);
  const size_t last = count - block;
  To end[block];
  change(src + last, dst + last, end);
#pragma GCC unroll 2
  for (size_t x = 0; x < last; x += block) change(src + x, dst + x, dst + x);
  std::memcpy(dst + last, end, sizeof end);
}

// ---- Images ----

// How a row falls into vectors. A block is the fewest of them that end with a pixel.
template <class T, class Pixel>
struct Blocks {
  // The fourth float of a pixel may be in use by others. Narrower fourth elements are written back as they were read.
  static constexpr bool skipsFourth = Pixel::keepsFourth && (sizeof(T) == 4 || !hasVectors);
  static constexpr int lanesUsed = skipsFourth ? std::min(lanes<T>, 4) : lanes<T>;
  static constexpr int elements = std::lcm(lanesUsed, Pixel::samples), vectors = elements / lanesUsed;
  using V = Vector<T, lanesUsed>;
};

template <class T, class Pixel, class Change>
inline void changePixel(const T* from, T* to, Change change) {
  using V = typename Blocks<T, Pixel>::V;
  if constexpr (SeveralLanes<V>) {
    const V changed = change(0, load<V>(from), V{});
    std::memcpy(to, &changed, Pixel::channels * sizeof(T));
  } else {
    for (int i = 0; i < Pixel::channels; ++i) store(to + i, change(i, load(from + i), load(to + i)));
  }
}

template <class T, class Pixel, class Change>
inline void changeBlock(const T* from, const T* old, T* to, Change change) {
  using V = typename Blocks<T, Pixel>::V;
  for (int i = 0; i < Blocks<T, Pixel>::vectors; ++i) {
    const int x = i * lanesOf<V>;
    const V before = load<V>(old + x), changed = change(i, load<V>(from + x), before);
    if constexpr (Pixel::keepsFourth) {
      using Pixels = Vector<std::conditional_t<sizeof(T) == 1, uint32_t, uint64_t>, lanesOf<V> / 4>;
      const V isChannel = V(~Pixels{} >> 8 * sizeof(T));
      store(to + x, (changed & isChannel) | (before & ~isChannel));
    } else {
      store(to + x, changed);
    }
  }
}

// dst = change(i, src, dst) for every vector, which is the i-th of its block.
template <class Pixel, class T, class Change>
[[gnu::flatten]] inline void changeVectors(Image<const T> src, Rows<T> dst, Change change) {
  constexpr int block = Blocks<T, Pixel>::elements;
  const size_t count = size_t(std::max(src.width, 0)) * Pixel::samples;
  for (int y = 0; y < src.height; ++y) {
    if constexpr (!hasVectors || Blocks<T, Pixel>::skipsFourth) {
      for (size_t x = 0; x < count; x += block) changePixel<T, Pixel>(src[y] + x, dst[y] + x, change);
    } else {
      forEachBlock<block>(src[y], dst[y], count,
                          [=](const T* from, const T* old, T* to) { changeBlock<T, Pixel>(from, old, to, change); });
    }
  }
}

}  // namespace tessel::VARIANT::correlation
