// Linear interpolation in integers, with weights of 14 fraction bits. It yields the same bits in every variant.
#pragma once
#include "core/packing.h"

namespace tessel::VARIANT::resize {

constexpr int FractionBits = 14, FixedPointOne = 1 << FractionBits;

// The processor multiplies 16 bits with a sign: samples that have none count from the middle of their range.
template <class T>
constexpr int FixedPointZero = std::is_same_v<T, uint16_t> ? 32768 : 0;

// a * (1 - weight) + b * weight, for numbers of 16 bits with a sign.
template <class V>
inline V mixed(V a, V b, int weight) {
  if constexpr (SeveralLanes<V>) {
    return multiplyPairs((a & 0xFFFF) | b << 16, spread<V>(weight << 16 | (FixedPointOne - weight)));
  } else {
    return a * (FixedPointOne - weight) + b * weight;
  }
}

// Halves go up.
template <int bits, class V>
inline V withoutBits(V v) {
  return (v + (1 << (bits - 1))) >> bits;
}

// The sample between two filtered rows. Each is rounded to what 16 bits can hold, then their mix is.
template <class T, class V>
inline V sampleBetween(V upper, V lower, int weight) {
  constexpr int keptBits = sizeof(T) == 1 ? 6 : 0, droppedBits = FractionBits - keptBits;
  const V mix = mixed(withoutBits<droppedBits>(upper), withoutBits<droppedBits>(lower), weight);
  return withoutBits<FractionBits + keptBits>(mix) + FixedPointZero<T>;
}

// The sample of a single filtered row, which is rounded only once.
template <class T, class V>
inline V sampleOf(V row) {
  return withoutBits<FractionBits>(row) + FixedPointZero<T>;
}

}  // namespace tessel::VARIANT::resize
