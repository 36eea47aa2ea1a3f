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

// The integers nearest to compute(doubles), for 32-bit integers. Their doubles fill two registers.
template <class V, class Compute>
inline V nearestOfDoubles(V integers, Compute compute) {
  if constexpr (sizeof(V) == 32) {
    const auto ofFour = [&](__m128i four) { return __m128i(nearest(compute(_mm256_cvtepi32_pd(four)))); };
    const auto all = __m256i(integers);
    return V(_mm256_setr_m128i(ofFour(_mm256_castsi256_si128(all)), ofFour(_mm256_extractf128_si256(all, 1))));
  } else if constexpr (sizeof(V) == 16) {
    const auto ofLowerTwo = [&](__m128i four) { return __m128i(nearest(compute(_mm_cvtepi32_pd(four)))); };
    const auto all = __m128i(integers);
    return V(_mm_unpacklo_epi64(ofLowerTwo(all), ofLowerTwo(_mm_unpackhi_epi64(all, all))));
  } else {
    return nearest(compute(double(integers)));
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

// The same for 32-bit sums whose quotients have 32 bits, without a division. Unless it saturates, the product with the
// reciprocal errs by less than 2^-34, and a quotient that is no tie lies at least 2^-32 from one. Rounded to a multiple
// of 2^-32, the product is therefore a tie just where the quotient is.
struct ExactQuotientOf32Bits {
  double reciprocal;

  explicit ExactQuotientOf32Bits(int32_t divisor) : reciprocal(1.0 / divisor) {}

  template <class V>
  V operator()(V sums) const {
    return nearestOfDoubles(sums, [this]<class Doubles>(Doubles some) {
      constexpr double Offset = 0x1.8p20;  // a number as large is a multiple of 2^-32
      return multiplyAdd(some, spread<Doubles>(reciprocal), spread<Doubles>(Offset)) - Offset;
    });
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
