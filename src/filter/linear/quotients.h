// How sums become whole pixels: divided and rounded to the nearest integer, of two equally near to the even one. Each
// rule takes vectors of any width, and leaves the saturation to the store.
#pragma once
#include "core/packing.h"

namespace tessel::VARIANT::linear {

// Rounded to single precision. In a register, the x87 unit would keep all digits.
template <class V>
inline LanesLike<float, V> asFloats(V v) {
  const std::conditional_t<hasVectors, LanesLike<float, V>, volatile float> floats = converted<float>(v);
  return floats;
}

// Within the range of T, however large the numbers are.
template <class T, class V>
inline LanesLike<int32_t, V> nearestPixels(V v) {
  v = clamped(v, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
  if constexpr (SeveralLanes<V> && std::is_same_v<ElementOf<V>, double>) {
    constexpr double NoFraction = 0x1.8p52;  // a sum as large has no room for one
    return converted<int32_t>(v + NoFraction - NoFraction);
  } else {
    return nearest(v);
  }
}

// For sums that were divided tap by tap.
template <class T>
struct Nearest {
  template <class V>
  auto operator()(V sums) const {
    return nearestPixels<T>(sums);
  }
};

// A quotient that is no tie lies at least 1 / (2 * divisor) from one. While the sum is below 2^23 for floats, or 2^52
// for doubles, the division errs by less than that. Larger sums saturate whatever they are divided by, in doubles.
template <class T, class S>
struct ExactQuotient {
  S divisor;

  template <class V>
  auto operator()(V sums) const {
    return nearestPixels<T>(converted<S>(sums) / divisor);
  }
};

// The quotient of doubles, rounded to a float first.
template <class T>
struct FloatQuotient {
  double divisor;

  int32_t operator()(double sum) const { return nearestPixels<T>(asFloats(sum / divisor)); }
};

// In single precision, for sums that fit into 32 bits. Next to a tie it may be off by one.
struct TimesReciprocal {
  float reciprocal;

  explicit TimesReciprocal(int32_t divisor) : reciprocal(1 / float(divisor)) {}

  template <class V>
  auto operator()(V sums) const {
    return nearest(converted<float>(sums) * reciprocal);
  }
};

// Exact for every 32-bit sum. The divisor is 2^shift, with a shift from 1 to 31.
struct RoundingShift {
  int shift;
  int32_t half = 1 << (shift - 1), fraction = half - 1 + half;

  template <class V>
  auto operator()(V sums) const {
    const V floor = sums >> shift;
    return floor - ((half - (floor & 1) - (sums & fraction)) >> 31);  // one more where the difference is negative
  }
};

}  // namespace tessel::VARIANT::linear
