// The first and the last step of every average: from source rows to their sums, and from sums to means. The loops that
// sum are plain enough for the compiler to make vector code of them.
#pragma once
#include "resize/engine/samples.h"

namespace tessel::VARIANT::resize {

// Rows are processed in chunks of so many samples, whose sums stay in the cache. It is a multiple of every pixel size.
constexpr int Chunk = 480;

// The sum of a few samples. Integers are added as such and converted once; floats are widened before they are added.
template <class Sum, class... T>
inline Sum sumOf(T... samples) {
  return Sum((std::conditional_t<std::is_integral_v<T>, int, Sum>(samples) + ...));
}

template <class Sum, class... T>
inline void addRows(int count, Sum* __restrict sums, const T*... rows) {
  for (int i = 0; i < count; ++i) sums[i] += sumOf<Sum>(load(rows + i)...);
}

// Adds `count` samples of each row from `begin` up to `end`. Three at a time load and store the sums less often.
template <class T, class Sum>
inline void addRows(Rows<const T> rows, int begin, int end, int count, Sum* sums) {
  int y = begin;
  for (; y <= end - 3; y += 3) addRows(count, sums, rows[y], rows[y + 1], rows[y + 2]);
  for (; y < end; ++y) addRows(count, sums, rows[y]);
}

// Four sums times the scale in double precision, rounded to floats.
template <std::same_as<float> Sum>
inline Vector<Sum, 4> scaledInDouble(const Sum* sums, double scale) {
  const auto products = [=](int i) { return widened<double>(sums + i) * scale; };
  if constexpr (lanes<double> == 4) return _mm256_cvtpd_ps(products(0));
  else return _mm_movelh_ps(_mm_cvtpd_ps(products(0)), _mm_cvtpd_ps(products(2)));
}

// sums * scale + halves in double precision, truncated.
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

// n means, ready to be stored; integers are rounded half away from zero. The scale stays a double: rounded to a float,
// it would not even turn the exact sum of a flat area back into its value.
template <class T, int n, class Sum>
inline auto meansOf(const Sum* sums, double scale) {
  if constexpr (std::is_floating_point_v<T> && n == 1) {
    return *sums * scale;
  } else if constexpr (std::is_floating_point_v<T>) {
    return scaledInDouble(sums, scale);
  } else if constexpr (n == 1) {
    const double mean = *sums * scale;
    return int32_t(mean + signedLike<T>(mean, 0.5));
  } else {
    const auto totals = widened<float, n>(sums);
    return scaledInDouble(totals, scale, signedLike<T>(totals, 0.5f));
  }
}

// Writes sums * scale. The sums are read in whole vectors, even if they are fewer, so their array has a chunk of
// initialised elements. Integer sums must be small enough for a Real to hold them exactly.
template <bool keepsFourth, class T, class Sum>
[[gnu::noinline]] void storeMeans(const Sum* sums, int count, double scale, T* to) {
  constexpr int n = std::is_same_v<Sum, double> ? 1 : std::is_floating_point_v<T> ? 4 : lanes<int32_t>;
  using Means = decltype(meansOf<T, n>(sums, scale));
  storeRow<keepsFourth, Means>(to, 0, count, [=](int x, Means* means) {
    for (int i = 0; i < 4; ++i) means[i] = meansOf<T, n>(sums + x + i * n, scale);
  });
}

}  // namespace tessel::VARIANT::resize
