// Half precision, held in 16-bit words: a sign, 5 bits of exponent and 10 of fraction. Shifted left by 13 they lie
// where a float has them, and only the exponent's bias is wrong.
#pragma once
#include "core/arithmetic.h"
#include "filter/conversions/rounding.h"
#include "filter/conversions/row.h"

namespace tessel::VARIANT {
namespace conversions {

constexpr int32_t HalfSign = 0x8000, HalfMagnitude = 0x7fff, HalfInfinity = 0x7c00;
constexpr int32_t FloatInfinity = 0x7f800000;
constexpr int DroppedBits = 13;
constexpr float Rebias = 0x1p112f;

// Exact. NaNs keep their sign and fraction, and become quiet.
template <int n>
inline Vector<Real, n> fromHalves(const uint16_t* from) {
  const auto halves = widened<int32_t, n>(from), magnitude = halves & HalfMagnitude;
  const auto fullExponent = magnitude >= HalfInfinity ? FloatInfinity : 0;
  const auto bits = (halves & HalfSign) << 16 | fullExponent | magnitude << DroppedBits;
  return std::bit_cast<Vector<float, n>>(bits) * Rebias;
}

// Rounding may overflow to infinity, and fills a NaN with ones. Cutting keeps finite numbers finite, and what it can of
// a NaN's fraction.
template <bool rounds, class Integers>
inline Integers toHalves(Integers floatBits) {
  using Floats = LanesLike<float, Integers>;
  constexpr int32_t largest = std::bit_cast<int32_t>(0x1p16f) - 1;
  const Integers sign = (floatBits >> 16) & HalfSign, magnitude = floatBits & INT32_MAX;
  const Integers limit = magnitude < FloatInfinity ? largest : INT32_MAX;
  const Floats rebiased = std::bit_cast<Floats>(lesser(magnitude, limit)) / Rebias;
  const Integers unrounded = std::bit_cast<Integers>(rebiased) & (((HalfMagnitude + 1) << DroppedBits) - 1);
  if constexpr (rounds) {
    constexpr int32_t almostHalf = (1 << (DroppedBits - 1)) - 1;
    const Integers isOdd = (unrounded >> DroppedBits) & 1;
    return sign | (magnitude > FloatInfinity ? HalfMagnitude : (unrounded + almostHalf + isOdd) >> DroppedBits);
  } else {
    return sign | (unrounded >> DroppedBits);
  }
}

template <bool rounds, class S>
void rowToHalves(const S* src, uint16_t* dst, int count) {
  convertRow<lanes<int32_t>>(dst, count, [src]<int n>(int i) {
    using Integers = Vector<int32_t, n>;
    if constexpr (std::is_integral_v<S>) return toHalves<rounds>(std::bit_cast<Integers>(widened<float, n>(src + i)));
    else return toHalves<rounds>(load<Integers>(src + i));
  });
}

// Toward zero or, with the flag, to the nearest and halves to the even one.
template <class S>
void convertToHalves(const S* src, uint16_t* dst, int32_t count, int32_t roundFlag) {
  const DefaultArithmetic arithmetic;
  if (roundFlag) rowToHalves<true>(src, dst, count);
  else rowToHalves<false>(src, dst, count);
}

template <ConversionRoundMode mode>
void roundHalves(const uint16_t* src, int16_t* dst, int count, int scale) {
  const Rounder<float, int16_t, mode> round(scale);
  convertRow<lanes<int32_t>>(dst, count, [=]<int n>(int i) { return round(fromHalves<n>(src + i)); });
}

}  // namespace conversions

constexpr auto ConvertKernel_16s16f = conversions::convertToHalves<int16_t>;
constexpr auto ConvertKernel_32f16f = conversions::convertToHalves<float>;

inline void ConvertKernel_16f32f(const uint16_t* src, float* dst, int32_t count) {
  const DefaultArithmetic arithmetic;
  conversions::convertRow<lanes<int32_t>>(dst, count,
                                          [src]<int n>(int i) { return conversions::fromHalves<n>(src + i); });
}

// x * 2^-scale, saturated; a NaN becomes 0. With the flag it rounds as the caller's thread does, unless the scale
// leaves all finite halves below one half: then they become 0.
inline void ConvertScaledKernel_16f16s(const uint16_t* src, int16_t* dst, int32_t count, int32_t roundFlag,
                                       int32_t scale) {
  constexpr int largestUsefulScale = 16;
  const ArithmeticWithCallersRounding arithmetic;
  if (roundFlag && scale <= largestUsefulScale) conversions::roundHalves<RoundNearestEven>(src, dst, count, scale);
  else conversions::roundHalves<RoundTowardZero>(src, dst, count, scale);
}

}  // namespace tessel::VARIANT
