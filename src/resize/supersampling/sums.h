// The first and the last step of every average: from source rows to their sums, and from sums to means. The loops are
// plain enough for the compiler to make vector code of them.
#pragma once
#include "resize/engine/samples.h"

namespace tessel::VARIANT::resize {

// The samples of a row that are worked at together, to stay in the cache. They make whole pixels in every layout.
constexpr int Chunk = 480;

template <class Sum, class... T>
inline void addRows(int count, Sum* __restrict sums, const T*... rows) {
  for (int i = 0; i < count; ++i) sums[i] += Sum((load(rows + i) + ...));
}

// Adds `count` samples of each row from `begin` up to `end`.
template <class T, class Sum>
inline void addRows(Rows<const T> rows, int begin, int end, int count, Sum* sums) {
  int y = begin;
  for (; y <= end - 3; y += 3) addRows(count, sums, rows[y], rows[y + 1], rows[y + 2]);
  for (; y < end; ++y) addRows(count, sums, rows[y]);
}

// Means of integers are taken in double precision, and halves go away from zero.
template <class T, class Sum>
inline T meanOf(Sum sum, double scale) {
  if constexpr (std::is_floating_point_v<T>) {
    return T(sum * Sum(scale));
  } else {
    const double mean = sum * scale;
    return saturated<T>(int32_t(mean + signedLike<T>(mean, 0.5)));
  }
}

// Writes mean(sum) for up to a chunk of sums.
template <bool keepsFourth, class T, class Sum, class Mean>
inline void storeEach(const Sum* __restrict sums, int count, T* to, Mean mean) {
  T means[Chunk + 4];  // the pixel at the edge may begin beyond the image
  T* const place = keepsFourth ? means : to;
  for (int i = 0; i < count; ++i) store(place + i, mean(sums[i]));
  if constexpr (keepsFourth) copySamples<keepsFourth>(means, to, count);
}

template <bool keepsFourth, class T, class Sum>
[[gnu::noinline]] void storeMeans(const Sum* sums, int count, double scale, T* to) {
  storeEach<keepsFourth>(sums, count, to, [=](Sum sum) { return meanOf<T>(sum, scale); });
}

}  // namespace tessel::VARIANT::resize
