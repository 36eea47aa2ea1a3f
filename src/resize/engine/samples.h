// From sums to the samples of a destination row: rounded, saturated, and stored around the fourth sample of a pixel
// where that is kept. It may be another thread's, so it is not even written back.
#pragma once
#include "core/channels.h"
#include "core/packing.h"

namespace tessel::VARIANT::resize {

// ---- Rounding ----

enum class Rounding { HalfAway, HalfEven, TowardZero };

// In HalfAway, a fraction that falls short of a half by so little is rounded like one.
constexpr double HalfTolerance = 1e-7;

// The magnitude with the sign of v. An unsigned T can do without that: negative results saturate to 0 anyway.
template <class T, class V>
inline V signedLike(V v, ElementOf<V> magnitude) {
  return std::is_unsigned_v<T> ? spread<V>(magnitude) : withSignOf(v, spread<V>(magnitude));
}

// Integers for samples of type T, not yet saturated. Floating-point samples need no rounding.
template <Rounding rounding, class T, class V>
inline auto rounded(V v) {
  if constexpr (std::is_floating_point_v<T>) return v;
  else if constexpr (rounding == Rounding::TowardZero) return converted<int32_t>(v);
  else if constexpr (rounding == Rounding::HalfEven) return nearest(v);
  else if constexpr (SeveralLanes<V>) return converted<int32_t>(v + signedLike<T>(v, float(0.5 + HalfTolerance)));
  else return nearest(v + signedLike<T>(v, HalfTolerance));  // the x87 unit is slow to truncate
}

// ---- Storing ----

template <class T, class Number>
inline void storeSample(T* to, Number value) {
  if constexpr (std::is_integral_v<T>) store(to, saturated<T>(value));
  else store(to, T(value));
}

template <bool keepsFourth, class T, SeveralLanes V>
inline void storeSamples(T* to, V samples) {
  if constexpr (keepsFourth) {
    using Pair = BitsOf<T[2]>;
    const auto pairs = Vector<Pair, lanesOf<V> / 2>(samples);
#pragma GCC unroll 8
    for (int i = 0; i < lanesOf<V>; i += 4) {
      storeAs<Pair>(to + i, pairs[i / 2]);
      store(to + i + 2, samples[i + 2]);
    }
  } else {
    store(to, samples);
  }
}

// Four vectors of what rounded() yields, one after the other.
template <bool keepsFourth, class T, class V>
inline void storeBlock(T* to, const V (&v)[4]) {
  constexpr int n = lanesOf<V>;
  if constexpr (n == 1) {
    for (int i = 0; i < (keepsFourth ? 3 : 4); ++i) storeSample(to + i, v[i]);
  } else if constexpr (sizeof(T) == 1) {
    storeSamples<keepsFourth>(to, narrowed(v[0], v[1], v[2], v[3]));
  } else if constexpr (sizeof(T) == 2) {
    for (int i = 0; i < 4; i += 2) storeSamples<keepsFourth>(to + i * n, narrowed<T>(v[i], v[i + 1]));
  } else {
    for (int i = 0; i < 4; ++i) storeSamples<keepsFourth>(to + i * n, v[i]);
  }
}

// Writes samples `begin` up to `end` of a row. makeBlock(x, values) yields the four vectors from sample x on; where the
// samples fill no block, that reaches beyond their end.
template <bool keepsFourth, class V, class T, class MakeBlock>
[[gnu::always_inline]] inline void storeRow(T* row, int begin, int end, MakeBlock makeBlock) {
  constexpr int block = 4 * lanesOf<V>;
  T few[block];
  const bool isShort = end - begin < block;
  T* const to = isShort ? few : row + begin;
  const int last = isShort ? 0 : end - begin - block;
  for (int next = 0; next < last + block; next += block) {
    const int x = std::min(next, last);  // the last block may overlap the one before
    V values[4];
    makeBlock(begin + x, values);
    storeBlock<keepsFourth>(to + x, values);
  }
  if (isShort) copyChannels<keepsFourth>(few, row + begin, end - begin);
}

}  // namespace tessel::VARIANT::resize
