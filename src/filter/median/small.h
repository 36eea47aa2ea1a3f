// Takes a small mask over an image of any element type and layout: band by band, and in each band strip by strip.
// The source begins with the corner of the first window.
#pragma once
#include "core/copy.h"
#include "filter/median/masks.h"

namespace tessel::VARIANT::medians {

// The processor fetches ahead by itself, but not in many rows at once.
constexpr int MostRowsForeseen = 8, BytesAhead = 128;

// The vector begins with a pixel.
template <class Pixel, class T>
inline void storeChannels(T* to, Vector<T> values) {
  if constexpr (Pixel::keepsFourth && hasVectors) {
    // By a mask, because SSE2 would shuffle bytes one by one.
    const auto fourth = shuffle(Vector<T>{}, ~Vector<T>{}, [](int j) { return j % 4 == 3 ? lanes<T> : 0; });
    values = (values & ~fourth) | (load<Vector<T>>(to) & fourth);
  }
  store(to, values);
}

// The width counts elements and fills one vector at least. Where the last strip does not fit, it begins earlier.
template <class Mask, class T, class Pixel>
[[gnu::flatten, gnu::noinline]] void filterStrips(Rows<const T> src, Rows<T> dst, int width, int height) {
  for (; height > 0; height -= Mask::band) {
    for (int next = 0; next < width; next += lanes<T>) {
      const int x = std::min(next, width - lanes<T>);
      if (Pixel::keepsFourth && !hasVectors && x % 4 == 3) continue;  // a fourth value by itself
      const auto put = [=](int y, Vector<T> medians) {
        storeChannels<Pixel>(dst[y] + x, medians);
        if constexpr (hasVectors && Mask::band > MostRowsForeseen) {
          __builtin_prefetch(advanced(src[y + Mask::height - 1] + x, BytesAhead));
          __builtin_prefetch(advanced(dst[y] + x, BytesAhead));
        }
      };
      Mask::filter(src.from(x, 0), Pixel::samples * sizeof(T), std::min(height, Mask::band), put);
    }
    src = src.from(0, Mask::band);
    dst = dst.from(0, Mask::band);
  }
}

// Rows that are shorter than a vector are filtered in copies that are long enough.
template <class Mask, class T, class Pixel>
void filterShortRows(Rows<const T> src, Rows<T> dst, int width, int height) {
  constexpr int mostRows = 24, reach = (Mask::width - 1) * Pixel::samples;
  T pixels[mostRows + Mask::height - 1][lanes<T> + reach] = {};
  T medians[mostRows][lanes<T>];
  const Rows<T> in{pixels[0], sizeof pixels[0]}, out{medians[0], sizeof medians[0]};

  for (; height > 0; height -= mostRows) {
    const int rows = std::min(height, mostRows);
    for (int y = 0; y < rows + Mask::height - 1; ++y) {
      const bool notched = y < Mask::notch || y >= rows + Mask::height - 1 - Mask::notch;
      const int indent = notched ? Mask::notch * Pixel::samples : 0;
      copy(src[y] + indent, in[y] + indent, width + reach - 2 * indent);
    }
    if constexpr (Pixel::keepsFourth) copyRegion<T>(dst, out, {width, rows});
    filterStrips<Mask, T, Pixel>(in, out, lanes<T>, rows);
    copyRegion<T>(out, dst, {width, rows});
    src = src.from(0, mostRows);
    dst = dst.from(0, mostRows);
  }
}

template <class Mask, class T, class Pixel>
void filterBySmallMask(Rows<const T> src, Image<T> dst) {
  const int width = dst.width * Pixel::samples;
  if (hasVectors && width < lanes<T>) filterShortRows<Mask, T, Pixel>(src, dst, width, dst.height);
  else filterStrips<Mask, T, Pixel>(src, dst, width, dst.height);
}

}  // namespace tessel::VARIANT::medians
