// Reductions by whole ratios: averages over narrow blocks of whole pixels inside the image. They need no weights, so
// integers are summed as integers. A block's rows are added first, then its columns.
#pragma once
#include "core/memory.h"
#include "resize/supersampling/sums.h"

namespace tessel::VARIANT::resize {

constexpr int WidestBlock = 4;

template <class T>
using BlockSum = std::conditional_t<sizeof(T) == 1, uint16_t, std::conditional_t<sizeof(T) == 2, int32_t, Real>>;

// The sums of `count` columns of samples over the first `height` rows.
template <class T, class Sum>
[[gnu::noinline]] void sumRows(Rows<const T> rows, int height, int count, Sum* __restrict sums) {
  const T *const first = rows[0], *const second = rows[1];
  if (height == 1) {
    for (int i = 0; i < count; ++i) sums[i] = load(first + i);
  } else {
    for (int i = 0; i < count; ++i) sums[i] = sumOf<Sum>(load(first + i), load(second + i));
    addRows(rows, 2, height, count, sums);
  }
}

// The sums of `count` groups of `width` neighbouring pixels, channel by channel.
template <int width, int samples, class Sum>
[[gnu::noinline]] void sumColumns(const Sum* columns, int count, Sum* __restrict pixels) {
  for (int x = 0; x < count; ++x)
    for (int s = 0; s < samples; ++s) {
      Sum sum = columns[x * width * samples + s];
      for (int c = 1; c < width; ++c) sum += columns[(x * width + c) * samples + s];
      pixels[x * samples + s] = sum;
    }
}

// What storeMeans() writes for a scale of 2^-shift. A shift rounds down, so negative sums get just under a half added.
template <bool keepsFourth, int shift, class T, class Sum>
[[gnu::noinline]] void storeShifted(const Sum* __restrict sums, int count, double, T* to) {
  T means[Chunk];
  T* const place = keepsFourth ? means : to;
  for (int i = 0; i < count; ++i) {
    const Sum half = (1 << (shift - 1)) - (std::is_signed_v<T> && sums[i] < 0);
    store(place + i, T(Sum(sums[i] + half) >> shift));
  }
  if constexpr (keepsFourth) copyChannels<keepsFourth>(means, to, count);
}

// The scale is the reciprocal of a block's area: 1/4 for 2 x 2 pixels and 1/16 for 4 x 4, the commonest reductions.
// These, and other blocks of their areas, need no floating point.
template <bool keepsFourth, class T, class Sum>
auto meansFor(double scale) {
  if constexpr (std::is_integral_v<T>) {
    if (scale == 0x1p-2) return storeShifted<keepsFourth, 2, T, Sum>;
    if (scale == 0x1p-4) return storeShifted<keepsFourth, 4, T, Sum>;
  }
  return storeMeans<keepsFourth, T, Sum>;
}

// Blocks of 2 x 2 bytes in one pass: two neighbours are the low and the high byte of a 16-bit lane. A row of the target
// must be at least one vector long.
template <class V>
void halveBytes(Rows<const uint8_t> source, Image<uint8_t> target) {
  using Pairs = Vector<uint16_t, lanesOf<V> / 2>;
  for (int y = 0; y < target.height; ++y) {
    const uint8_t *const upper = source[2 * y], *const lower = source[2 * y + 1];
    uint8_t* const to = target[y];
    const auto means = [=](int x) {
      const Pairs a = load<Pairs>(upper + 2 * x), b = load<Pairs>(lower + 2 * x);
      return ((a & 0xFF) + (a >> 8) + (b & 0xFF) + (b >> 8) + 2) >> 2;
    };
    forEachPart(target.width, lanesOf<V>,
                [=](int x) { store(to + x, narrowed<uint8_t>(means(x), means(x + lanesOf<Pairs>))); });
  }
}

// The source begins with the first block. Blocks are at most WidestBlock wide, and a BlockSum holds their sums.
template <class Pixel, class T>
void averageBlocks(Rows<const T> source, Image<T> target, ImageSize block, double scale) {
  using Sum = BlockSum<T>;
  constexpr int samples = Pixel::samples;
  if constexpr (std::is_same_v<T, uint8_t> && samples == 1 && hasVectors) {
    // A scale of 1/4 means four pixels, so a block that is two wide is 2 x 2.
    if (block.width == 2 && scale == 0x1p-2 && target.width >= lanes<T>) return halveBytes<Vector<T>>(source, target);
  }
  static constexpr decltype(&sumColumns<1, samples, Sum>) sumsByWidth[WidestBlock] = {
      sumColumns<1, samples>, sumColumns<2, samples>, sumColumns<3, samples>, sumColumns<4, samples>};
  const auto means = meansFor<Pixel::keepsFourth, T, Sum>(scale);

  alignas(BlockAlignment) Sum columns[Chunk * WidestBlock], pixels[Chunk] = {};
  for (int y = 0; y < target.height; ++y)
    for (int x = 0, count; x < target.width; x += count) {
      count = std::min(Chunk / samples, target.width - x);
      sumRows(source.from(x * block.width * samples, y * block.height), block.height, count * block.width * samples,
              columns);
      sumsByWidth[block.width - 1](columns, count, pixels);
      means(pixels, count * samples, scale, target[y] + x * samples);
    }
}

}  // namespace tessel::VARIANT::resize
