// The first and the last step of every average: from source rows to their sums, and from sums to means. The loops that
// sum are plain enough for the compiler to make vector code of them.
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

// sums * scale + halves in double precision, cut off.
template <SeveralLanes V>
inline LanesLike<int32_t, V> scaledInDouble(V sums, double scale, V halves) {
  using Integers = LanesLike<int32_t, V>;
  if constexpr (sizeof(V) == 32) {
    const auto part = [=](__m128 s, __m128 h) {
      return _mm256_cvttpd_epi32(_mm256_cvtps_pd(s) * scale + _mm256_cvtps_pd(h));
    };
    return Integers(_mm256_setr_m128i(part(_mm256_castps256_ps128(sums), _mm256_castps256_ps128(halves)),
                                      part(_mm256_extractf128_ps(sums, 1), _mm256_extractf128_ps(halves, 1))));
  } else {
    const auto part = [=](__m128 s, __m128 h) { return _mm_cvttpd_epi32(_mm_cvtps_pd(s) * scale + _mm_cvtps_pd(h)); };
    return Integers(
        _mm_unpacklo_epi64(part(sums, halves), part(_mm_movehl_ps(sums, sums), _mm_movehl_ps(halves, halves))));
  }
}

// n means, ready to be stored. Those of integers are taken in double precision, and halves go away from zero.
template <class T, int n, class Sum>
inline auto meansOf(const Sum* sums, double scale) {
  if constexpr (std::is_floating_point_v<T>) {
    return load<Vector<Sum, n>>(sums) * Sum(scale);
  } else if constexpr (n == 1) {
    const double mean = *sums * scale;
    return int32_t(mean + signedLike<T>(mean, 0.5));
  } else {
    const auto totals = widened<float, n>(sums);
    return scaledInDouble(totals, scale, signedLike<T>(totals, 0.5f));
  }
}

// A few sums are read along with those behind them, in an array of a chunk. If they are integers, a Real holds them.
template <bool keepsFourth, class T, class Sum>
[[gnu::noinline]] void storeMeans(const Sum* sums, int count, double scale, T* to) {
  constexpr int n = std::is_same_v<Sum, double> ? 1 : lanes<int32_t>;
  using Means = decltype(meansOf<T, n>(sums, scale));
  storeRow<keepsFourth, Means>(to, 0, count, [=](int x, Means* means) {
    for (int i = 0; i < 4; ++i) means[i] = meansOf<T, n>(sums + x + i * n, scale);
  });
}

}  // namespace tessel::VARIANT::resize
