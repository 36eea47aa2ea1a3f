// The loop of all operations in which an element of the result follows from the element in its place. Source and
// destination may be the same.
#pragma once
#include <numeric>

#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT::correlation {

// ---- Arrays ----

// Fewer elements than a block are padded with ones, for which no operation reports a warning.
template <int block, class From, class To, class Change>
inline void changePartialBlock(const From* src, To* dst, size_t count, Change change) {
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
  if (count < block) return changePartialBlock<block>(src, dst, count, change);
  const size_t last = count - block;
  To end[block];
  change(src + last, dst + last, end);
#pragma GCC unroll 2
  for (size_t x = 0; x < last; x += block) change(src + x, dst + x, dst + x);
  std::memcpy(dst + last, end, sizeof end);
}

// ---- Images ----

// A block is the fewest whole vectors that hold whole pixels, so a lane has the same channel in every block.
template <class T, class Pixel>
struct BlockShape {
  // The fourth float of a pixel may be another thread's. Narrower fourth elements are written back as they were read.
  static constexpr bool skipsFourth = Pixel::keepsFourth && (sizeof(T) == 4 || !hasVectors);
  static constexpr int lanesUsed = skipsFourth ? std::min(lanes<T>, 4) : lanes<T>;
  static constexpr int elements = std::lcm(lanesUsed, Pixel::samples), vectors = elements / lanesUsed;
  using V = Vector<T, lanesUsed>;
};

// One value for each channel, repeated to line up with the vectors of a block. Other samples get 0.
template <class T, class Pixel, class Lane = T>
class ChannelVectors {
  using Block = BlockShape<Lane, Pixel>;

 public:
  explicit ChannelVectors(T value) : ChannelVectors(&value) {}
  explicit ChannelVectors(const T* values) {
    Lane elements[Block::elements] = {};
    for (int i = 0; i < Block::elements; i += Pixel::samples)
      std::memcpy(elements + i, values, Pixel::channels * sizeof(T));
    std::memcpy(vectors_, elements, sizeof elements);
  }

  auto operator[](int i) const { return vectors_[i]; }

 private:
  typename Block::V vectors_[Block::vectors];
};

template <class T, class Pixel, class Change>
inline void changePixel(const T* from, T* to, Change change) {
  using V = typename BlockShape<T, Pixel>::V;
  if constexpr (SeveralLanes<V>) {
    const V changed = change(0, load<V>(from), load<V>(to));
    std::memcpy(to, &changed, Pixel::channels * sizeof(T));
  } else {
    for (int i = 0; i < Pixel::channels; ++i) store(to + i, change(i, load(from + i), load(to + i)));
  }
}

template <class T, class Pixel, class Change>
inline void changeBlock(const T* from, const T* old, T* to, Change change) {
  using V = typename BlockShape<T, Pixel>::V;
  for (int i = 0; i < BlockShape<T, Pixel>::vectors; ++i) {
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
  constexpr int block = BlockShape<T, Pixel>::elements;
  const size_t count = size_t(std::max(src.width, 0)) * Pixel::samples;
  for (int y = 0; y < src.height; ++y) {
    if constexpr (!hasVectors || BlockShape<T, Pixel>::skipsFourth) {
      for (size_t x = 0; x < count; x += block) changePixel<T, Pixel>(src[y] + x, dst[y] + x, change);
    } else {
      forEachBlock<block>(src[y], dst[y], count,
                          [=](const T* from, const T* old, T* to) { changeBlock<T, Pixel>(from, old, to, change); });
    }
  }
}

}  // namespace tessel::VARIANT::correlation
