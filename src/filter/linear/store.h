// From finished vectors to memory. Integers saturate where they are stored as 8 or 16 bits.
#pragma once
#include "core/image.h"
#include "core/packing.h"

namespace tessel::VARIANT::linear {

// Four or eight 32-bit integers in the lowest lanes of type T.
template <class T, class V>
inline auto packedLanes(V v) {
  constexpr int n = lanesOf<V>;
  const Vector<int32_t, 4> low = __builtin_shufflevector(v, v, 0, 1, 2, 3);
  const Vector<int32_t, 4> high = __builtin_shufflevector(v, v, n - 4, n - 3, n - 2, n - 1);
  if constexpr (sizeof(T) == 2) return packed<T>(low, high);
  else return narrowed(low, high, low, high);
}

// An element for each lane.
template <class T, class V>
inline void storeLanes(T* to, V v) {
  constexpr int n = lanesOf<V>;
  if constexpr (sizeof(T) >= sizeof(int32_t)) {
    store(to, converted<T>(v));
  } else if constexpr (n == 1) {
    store(to, saturated<T>(v));
  } else if constexpr (n == 2) {
    store(to, saturated<T>(v[0]));
    store(to + 1, saturated<T>(v[1]));
  } else {
    const auto elements = packedLanes<T>(v);
    std::memcpy(to, &elements, n * sizeof(T));
  }
}

// Every 16 bytes of `low` hold four elements, those of `high` the next four.
template <class To, class V>
inline void storeInOrder(To* to, V low, V high) {
  constexpr int n = lanesOf<V>;
  if constexpr (sizeof(To) < sizeof(int32_t)) {
    store(to, packed<To>(low, high));
  } else {
    storeLanes(to, shuffle(low, high, [](int j) { return j < 4 ? j : j - 4 + n; }));
    storeLanes(to + n, shuffle(low, high, [](int j) { return j < n - 4 ? j + 4 : j + n; }));
  }
}

}  // namespace tessel::VARIANT::linear
