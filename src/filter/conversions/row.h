// The loop of the conversions that need their own vector code: whole vectors first, then single elements by the same
// formula. Nothing is converted twice, so a row may be converted in place where its elements keep their size.
#pragma once
#include "core/packing.h"

namespace tessel::VARIANT::conversions {

// Four vectors of integers that fit into T, as one.
template <class T, class V>
inline auto narrowedToBytes(V a, V b, V c, V d) {
  if constexpr (std::is_unsigned_v<T>) return narrowed(a, b, c, d);
  else return narrowed(a + 128, b + 128, c + 128, d + 128) ^ 128;
}

// resultsAt.operator()<n>(i) yields the results from element i on in its first n lanes: as they are stored, or as
// 32-bit integers that fit where T is narrower.
template <int n, class T, class Results>
inline void convertRow(T* to, int count, Results resultsAt) {
  constexpr int step = sizeof(T) < 4 ? n * 4 / sizeof(T) : n;
  int i = 0;
  if constexpr (n > 1) {
    const int whole = count - count % step;
#pragma GCC unroll 2
    for (; i < whole; i += step) {
      const auto part = [&](int k) { return resultsAt.template operator()<n>(i + k * n); };
      if constexpr (sizeof(T) == 1) {
        store(to + i, narrowedToBytes<T>(part(0), part(1), part(2), part(3)));
      } else if constexpr (sizeof(T) == 2) {
        store(to + i, narrowed<T>(part(0), part(1)));
      } else {
        const auto results = part(0);
        std::memcpy(to + i, &results, n * sizeof(T));
      }
    }
  }
  for (; i < count; ++i) store(to + i, T(resultsAt.template operator()<1>(i)));
}

}  // namespace tessel::VARIANT::conversions
