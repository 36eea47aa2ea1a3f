// From pixels to the wider numbers that are computed with, and back. The compiler finds few of these instructions by
// itself.
#pragma once
#include <limits>

#include "core/vector.h"

namespace tessel::VARIANT {

// ---- Widening ----

// Four or eight elements of 8 or 16 bits, which fill the lowest lanes.
template <class T, int n>
inline Vector<int32_t, n> extended(__m128i narrow) {
  using Wide = Vector<int32_t, n>;
  constexpr bool isSigned = std::is_signed_v<T>;
  if constexpr (n == 8) {
    if constexpr (sizeof(T) == 1) return Wide(isSigned ? _mm256_cvtepi8_epi32(narrow) : _mm256_cvtepu8_epi32(narrow));
    else return Wide(isSigned ? _mm256_cvtepi16_epi32(narrow) : _mm256_cvtepu16_epi32(narrow));
  } else if constexpr (variant >= VariantSse41) {
    if constexpr (sizeof(T) == 1) return Wide(isSigned ? _mm_cvtepi8_epi32(narrow) : _mm_cvtepu8_epi32(narrow));
    else return Wide(isSigned ? _mm_cvtepi16_epi32(narrow) : _mm_cvtepu16_epi32(narrow));
  } else {
    if constexpr (sizeof(T) == 1) narrow = _mm_unpacklo_epi8(narrow, isSigned ? narrow : __m128i{});
    const auto wide = Wide(_mm_unpacklo_epi16(narrow, isSigned ? narrow : __m128i{}));
    return isSigned ? wide >> (32 - 8 * int(sizeof(T))) : wide;
  }
}

// 4, 8 or 16 bytes in the lowest lanes of a register; nothing beyond them is read.
template <int bytes>
inline __m128i loadLowest(const void* from) {
  if constexpr (bytes == 4) return _mm_cvtsi32_si128(load<int32_t>(from));
  else if constexpr (bytes == 8) return _mm_loadl_epi64(static_cast<const __m128i_u*>(from));
  else return _mm_loadu_si128(static_cast<const __m128i_u*>(from));
}

// n elements as numbers of type S.
template <class S, int n = lanes<S>, class T>
inline Vector<S, n> widened(const T* from) {
  if constexpr (n == 1 || std::is_same_v<S, T>) {
    return converted<S>(load<Vector<T, n>>(from));
  } else if constexpr (std::is_same_v<T, float> && std::is_same_v<S, double>) {
    const auto floats = __m128(loadLowest<n * sizeof(T)>(from));
    if constexpr (n == 4) return _mm256_cvtps_pd(floats);
    else return _mm_cvtps_pd(floats);
  } else if constexpr (sizeof(T) > 2 || n < 4) {
    return converted<S>(converted<int32_t>(load<Vector<T, n>>(from)));
  } else if constexpr (n > lanes<int32_t>) {
    const auto low = widened<int32_t, 4>(from), high = widened<int32_t, 4>(from + 4);
    return converted<S>(Vector<int32_t, n>(_mm256_setr_m128i(__m128i(low), __m128i(high))));
  } else {
    return converted<S>(extended<T, n>(loadLowest<n * sizeof(T)>(from)));
  }
}

// ---- Narrowing ----

// For lrint() the compiler would call the runtime.
inline int32_t nearestOnX87(long double x) {
  int32_t integer;
  asm volatile("fistpl %0" : "=m"(integer) : "t"(x) : "st");
  return integer;
}

// The integers that a vector of floats or doubles becomes. Two doubles fill the lower half of four lanes.
template <class V>
using IntegersFor = Vector<int32_t, SeveralLanes<V> ? std::max(lanesOf<V>, 4) : 1>;

// As the thread rounds: under DefaultArithmetic to the nearest, halves to the even one.
template <class V>
inline IntegersFor<V> nearest(V v) {
  using Integers = IntegersFor<V>;
  constexpr bool single = std::is_same_v<ElementOf<V>, float>;
  if constexpr (!hasVectors) return nearestOnX87(v);
  else if constexpr (!SeveralLanes<V>) return int32_t(std::lrint(v));
  else if constexpr (sizeof(V) == 32 && single) return Integers(_mm256_cvtps_epi32(v));
  else if constexpr (sizeof(V) == 32) return Integers(_mm256_cvtpd_epi32(v));
  else if constexpr (single) return Integers(_mm_cvtps_epi32(v));
  else return Integers(_mm_cvtpd_epi32(v));
}

template <class V>
inline IntegersFor<V> truncated(V v) {
  if constexpr (lanesOf<V> == 2) return IntegersFor<V>(_mm_cvttpd_epi32(v));
  else return converted<int32_t>(v);
}

template <class T, class Integer>
constexpr T saturated(Integer value) {
  using Limits = std::numeric_limits<T>;
  return T(std::clamp<Integer>(value, Limits::min(), Limits::max()));
}

// Two vectors of signed integers as one of half as wide a type, saturated: every 16 bytes hold some of a, then some of
// b. It undoes interleaved<0> and <1>. Before SSE4.1, numbers that become uint16_t must lie above INT32_MIN + 32768.
template <class T, SeveralLanes V>
inline Vector<T, 2 * lanesOf<V>> packed(V a, V b) {
  using Narrow = Vector<T, 2 * lanesOf<V>>;
  static_assert(sizeof(Narrow) == sizeof(V) && !std::is_same_v<T, int8_t>);
  if constexpr (sizeof(V) == 32) {
    if constexpr (sizeof(T) == 1) return Narrow(_mm256_packus_epi16(__m256i(a), __m256i(b)));
    else if constexpr (std::is_signed_v<T>) return Narrow(_mm256_packs_epi32(__m256i(a), __m256i(b)));
    else return Narrow(_mm256_packus_epi32(__m256i(a), __m256i(b)));
  } else {
    if constexpr (sizeof(T) == 1) return Narrow(_mm_packus_epi16(__m128i(a), __m128i(b)));
    else if constexpr (std::is_signed_v<T>) return Narrow(_mm_packs_epi32(__m128i(a), __m128i(b)));
    else if constexpr (variant >= VariantSse41) return Narrow(_mm_packus_epi32(__m128i(a), __m128i(b)));
    else return Narrow(packed<int16_t>(a - 32768, b - 32768)) ^ 32768;
  }
}

// The same with all of a before all of b.
template <class T, SeveralLanes V>
inline Vector<T, 2 * lanesOf<V>> narrowed(V a, V b) {
  const auto narrow = packed<T>(a, b);
  if constexpr (sizeof(V) == 32) return decltype(narrow)(_mm256_permute4x64_epi64(__m256i(narrow), 0b11011000));
  else return narrow;
}

// Four vectors of 32-bit integers as one of bytes, saturated.
template <SeveralLanes V>
inline Vector<uint8_t, sizeof(V)> narrowed(V a, V b, V c, V d) {
  const auto quads = V(packed<uint8_t>(packed<int16_t>(a, b), packed<int16_t>(c, d)));
  constexpr int groups = sizeof(V) / 16;
  return Vector<uint8_t, sizeof(V)>(shuffle(quads, quads, [](int j) { return j / groups + j % groups * 4; }));
}

// ---- Products that widen ----

// Both are taken as signed 16-bit lanes; each 32-bit lane of the result is the sum of the two products in its place.
template <SeveralLanes A, SeveralLanes B>
inline Vector<int32_t, sizeof(A) / 4> multiplyPairs(A a, B b) {
  using Sums = Vector<int32_t, sizeof(A) / 4>;
  if constexpr (sizeof(A) == 32) return Sums(_mm256_madd_epi16(__m256i(a), __m256i(b)));
  else return Sums(_mm_madd_epi16(__m128i(a), __m128i(b)));
}

}  // namespace tessel::VARIANT
