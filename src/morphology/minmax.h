// The smallest and the largest value of an image, for each channel, and where it comes first. Nothing is checked.
#pragma once
#include "core/image.h"
#include "morphology/extremes.h"

namespace tessel::VARIANT {
namespace morphology {

// The extreme of all rows that were added. It is kept for a group of pixels that fills whole vectors, so that every
// lane stays with its channel.
template <class Extreme, class T, class Pixel>
class RunningExtreme {
 public:
  // Starting from a pixel of the image needs no neutral value: lanes that no row ever reaches
  // still hold a value that occurs there, and joining that pixel again changes nothing. Lane i
  // gets channel i % samples.
  explicit RunningExtreme(const T* anyPixel) {
    for (int i = 0; i < GroupSize; ++i) group_[i] = load(anyPixel + i % Pixel::samples);
  }

  // Rows may differ in width, but each must begin at the first channel of a pixel.
  void add(const T* row, int width) {
    const int count = width * Pixel::samples;
    // A row shorter than the group joins only the first lanes, and the others keep what they had.
    // No element past the end of the row is needed.
    if (count < GroupSize) return join<Extreme>(group_, count, group_, row);
    V extremes[Vectors];
    for (int i = 0; i < Vectors; ++i) extremes[i] = load<V>(group_ + i * lanes<T>);
    // Both count and GroupSize are multiples of the samples in a pixel. So a part begins with a
    // first channel whether it starts at a multiple of GroupSize or is set back to end exactly at
    // count, and elements joined twice do no harm.
    forEachPart(count, GroupSize, [&](int x) {
      for (int i = 0; i < Vectors; ++i) extremes[i] = Extreme::of(extremes[i], load<V>(row + x + i * lanes<T>));
    });
    for (int i = 0; i < Vectors; ++i) store(group_ + i * lanes<T>, extremes[i]);
  }

  // Folds the lanes of each channel into one value. With three samples and 16 lanes the group has
  // 48 elements, and channel 1 is joined from lanes 1, 4, 7 and so on up to 46.
  void writeTo(T* channels) const {
    for (int c = 0; c < Pixel::channels; ++c) {
      T extreme = group_[c];
      for (int i = c; i < GroupSize; i += Pixel::samples) extreme = Extreme::of(extreme, group_[i]);
      store(channels + c, extreme);
    }
  }

 private:
  using V = Vector<T>;
  // Three vectors are the fewest that hold whole pixels of three samples: 16 lanes give 48
  // elements, or 16 pixels. For one or four samples any number would do.
  static constexpr int Vectors = Pixel::samples == 3 ? 3 : 4;
  static constexpr int GroupSize = Vectors * lanes<T>;

  T group_[GroupSize];
};

// The image needs at least one pixel, as the first is read before any row is counted.
template <class Extreme, class T, class Pixel>
void imageExtreme(const T* pSrc, int32_t srcStep, int32_t width, int32_t height, T* pResult) {
  const Rows<const T> src{pSrc, srcStep};
  RunningExtreme<Extreme, T, Pixel> extreme(pSrc);
  for (int y = 0; y < height; ++y) extreme.add(src[y], width);
  extreme.writeTo(pResult);
}

// Each row goes through both extremes before the next, so the second finds it in the cache.
template <class T, class Pixel>
void imageMinMax(const T* pSrc, int32_t srcStep, int32_t width, int32_t height, T* pMin, T* pMax) {
  const Rows<const T> src{pSrc, srcStep};
  RunningExtreme<Min, T, Pixel> smallest(pSrc);
  RunningExtreme<Max, T, Pixel> largest(pSrc);
  for (int y = 0; y < height; ++y) {
    smallest.add(src[y], width);
    largest.add(src[y], width);
  }
  smallest.writeTo(pMin);
  largest.writeTo(pMax);
}

// The step of 0 is never used to move on, because there is just one row.
template <class Extreme, class T, class Pixel>
void vectorExtreme(const T* pSrc, int32_t count, T* pResult) {
  imageExtreme<Extreme, T, Pixel>(pSrc, 0, count, 1, pResult);
}

// The first pixel whose first channel has the value, or the count.
template <class T, class Pixel>
int32_t find(const T* pSrc, int32_t count, T value) {
  int i = 0;
  // Skips whole vectors without a match and stops in front of the first that has one, so that the
  // loop below finds the exact place. With 16 lanes, 40 elements and a match at 21, i stops at 16
  // and then counts up to 21. Only with one sample are elements and pixels counted alike.
  if constexpr (Pixel::samples == 1)
    while (i <= count - lanes<T> && !any(load<Vector<T>>(pSrc + i) == value)) i += lanes<T>;
  while (i < count && load(pSrc + i * Pixel::samples) != value) ++i;
  return i;
}

// With the column and row where the extreme comes first, row by row.
template <class Extreme, class T>
void imageExtremeIndex(const T* pSrc, int32_t srcStep, int32_t width, int32_t height, T* pValue, int32_t* pIndexX,
                       int32_t* pIndexY) {
  const Rows<const T> src{pSrc, srcStep};
  imageExtreme<Extreme, T, C1>(pSrc, srcStep, width, height, pValue);
  // No bound on the rows is needed: the extreme is itself a pixel of the image, so some row holds
  // it. A row without it makes find return width.
  for (*pIndexY = 0;; ++*pIndexY) {
    *pIndexX = find<T, C1>(src[*pIndexY], width, *pValue);
    if (*pIndexX < width) return;
  }
}

// Of each value and the next one.
template <class Extreme, class T>
void neighbourExtremes(const T* pSrc, T* pDst, int32_t count) {
  // Reads count + 1 elements. The maxima of 5, 2, 7 with a count of 2 are 5 and 7.
  join<Extreme>(pDst, count, pSrc, pSrc + 1);
}

}  // namespace morphology

constexpr auto ImageMinKernel_8u_C1 = morphology::imageExtreme<morphology::Min, uint8_t, C1>;
constexpr auto ImageMinKernel_8u_C3 = morphology::imageExtreme<morphology::Min, uint8_t, C3>;
constexpr auto ImageMinKernel_8u_C4 = morphology::imageExtreme<morphology::Min, uint8_t, C4>;
constexpr auto ImageMinKernel_8u_AC4 = morphology::imageExtreme<morphology::Min, uint8_t, AC4>;
constexpr auto ImageMaxKernel_8u_C1 = morphology::imageExtreme<morphology::Max, uint8_t, C1>;
constexpr auto ImageMaxKernel_8u_C3 = morphology::imageExtreme<morphology::Max, uint8_t, C3>;
constexpr auto ImageMaxKernel_8u_C4 = morphology::imageExtreme<morphology::Max, uint8_t, C4>;
constexpr auto ImageMaxKernel_8u_AC4 = morphology::imageExtreme<morphology::Max, uint8_t, AC4>;

constexpr auto ImageMinMaxKernel_8u_C1 = morphology::imageMinMax<uint8_t, C1>;
constexpr auto ImageMinMaxKernel_8u_C3 = morphology::imageMinMax<uint8_t, C3>;
constexpr auto ImageMinMaxKernel_8u_C4 = morphology::imageMinMax<uint8_t, C4>;
constexpr auto ImageMinMaxKernel_8u_AC4 = morphology::imageMinMax<uint8_t, AC4>;

constexpr auto ImageMinIndexKernel_8u_C1 = morphology::imageExtremeIndex<morphology::Min, uint8_t>;
constexpr auto ImageMaxIndexKernel_8u_C1 = morphology::imageExtremeIndex<morphology::Max, uint8_t>;

constexpr auto VectorMinKernel_8u_C3 = morphology::vectorExtreme<morphology::Min, uint8_t, C3>;
constexpr auto VectorMinKernel_8u_C4 = morphology::vectorExtreme<morphology::Min, uint8_t, C4>;
constexpr auto VectorMinKernel_8u_AC4 = morphology::vectorExtreme<morphology::Min, uint8_t, AC4>;
constexpr auto VectorMaxKernel_8u_C3 = morphology::vectorExtreme<morphology::Max, uint8_t, C3>;
constexpr auto VectorMaxKernel_8u_C4 = morphology::vectorExtreme<morphology::Max, uint8_t, C4>;
constexpr auto VectorMaxKernel_8u_AC4 = morphology::vectorExtreme<morphology::Max, uint8_t, AC4>;

// Just one element of each pixel is compared, so a pointer moved on by c elements searches channel
// c.
constexpr auto FindChannelValueKernel_8u_C3 = morphology::find<uint8_t, C3>;
constexpr auto FindChannelValueKernel_8u_C4 = morphology::find<uint8_t, C4>;

constexpr auto NeighbourMinKernel_8u = morphology::neighbourExtremes<morphology::Min, uint8_t>;
constexpr auto NeighbourMaxKernel_8u = morphology::neighbourExtremes<morphology::Max, uint8_t>;

}  // namespace tessel::VARIANT
