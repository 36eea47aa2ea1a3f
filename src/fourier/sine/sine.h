// The sines and cosines of an array of angles in radians: (src, dst, count). dst may be src, and no result depends on
// its place in the array. A NaN stays one, quiet. An infinite angle gives the default NaN.
//
// StatusBadSize, StatusNullPointer; WarningInfiniteArgument after all results are written.
#pragma once
#include <bit>
#include <numbers>

#include "core/arithmetic.h"
#include "core/copy.h"
#include "core/vector.h"

namespace tessel::VARIANT {

// Is told of every infinite angle, once its NaN is in dst. What it leaves there stands.
inline void MathErrorHook(Status, int32_t /*index*/, const float* /*src*/, float* /*dst*/) {}

namespace fourier {

enum Wave { Sine, Cosine };

// ---- Flavours. Each yields sin(angle - k pi), for a k that leaves about pi / 2 at most. ----

// angle - k pi. Pi comes in parts, the largest first, whose products with k must be exact or fused, but for the last.
template <class Number, class... Parts>
inline Number reduced(Number angle, Number k, Parts... partsOfPi) {
  ((angle = multiplyAdd(-k, partsOfPi, angle)), ...);
  return angle;
}

// c0 + c1 x + c2 x^2 + ..., by Horner's rule.
template <class Number, class... Higher>
inline Number polynomial(Number x, Number c0, Higher... higher) {
  if constexpr (sizeof...(higher) == 0) return c0;
  else return multiplyAdd(polynomial(x, higher...), x, c0);
}

struct DoubleFlavour {  // errs by 0.501 units in the last place at most
  using Number = double;

  static double sine(double angle, double k) {
    const double x = reduced(angle, k, 0x1.921fb5444p1, 0x1.68c234c4c6629p-38), square = x * x;
    const double sum = polynomial(square, -0.16666666625742491, 8.3333310908403656e-3, -1.9840865820436471e-4,
                                  2.7525258681216233e-6, -2.3886643168753525e-8);
    return multiplyAdd(square * sum, x, x);
  }
};

struct QuickFlavour {  // by 2.4 units
  using Number = float;

  static float sine(float angle, float k) {
    const float x = reduced(angle, k, 0x1.92p1f, 0x1.fb4p-11f, 0x1.444p-23f), square = x * x;
    const float sum = polynomial(square, -0.1666666f, 8.3330628e-3f, -1.9809163e-4f, 2.6047805e-6f);
    // The fourth part of pi is too small to matter to the polynomial. Taking it off here spares x a rounding.
    return x + multiplyAdd(square * sum, x, -k * 0x1.68c234p-38f);
  }
};

struct RoughFlavour {  // by 0.000181 of the result
  using Number = float;

  static float sine(float angle, float k) {
    const float x = fusesMultiplyAdd ? reduced(angle, k, 0x1.921fb6p1f, -0x1.777a5cp-24f)
                                     : reduced(angle, k, 0x1.92p1f, 0x1.fb4p-11f, 0x1.4442d2p-23f);
    const float square = x * x;
    return multiplyAdd(square * polynomial(square, -0.1659205f, 0.0075766016f), x, 0.9998853f * x);
  }
};

using SingleFlavour = std::conditional_t<hasCoarseSines, QuickFlavour, DoubleFlavour>;
using ShortFlavour = std::conditional_t<hasCoarseSines, RoughFlavour, DoubleFlavour>;

// ---- One angle. It travels as bits, which neither the x87 unit changes nor a NaN confuses. ----

constexpr uint32_t SignBit = 0x80000000, InfinityBits = 0x7f800000, QuietBit = 0x00400000;

constexpr bool isSmallAngle(uint32_t angle) { return int32_t(angle & ~SignBit) <= std::bit_cast<int32_t>(10000.0f); }
constexpr bool isInfinite(uint32_t angle) { return (angle & ~SignBit) == InfinityBits; }

// The sine is odd: it is computed of the magnitude and takes the sign afterwards, which keeps that of -0.
template <Wave wave>
constexpr uint32_t oddSign(uint32_t angle) {
  return wave == Sine ? angle & SignBit : 0;
}

// With k the integer nearest to x / pi, sin x is (-1)^k sin(x - k pi). The cosine is the sine of x + pi / 2.
template <Wave wave, class Flavour>
inline uint32_t computeSmall(typename Flavour::Number x) {
  using Number = typename Flavour::Number;
  // Adding it rounds to an integer. That relies on DefaultArithmetic, under which the x87 unit has no extra digits.
  constexpr Number Rounder = std::is_same_v<Number, float> ? 0x1.8p23 : 0x1.8p52;
  const Number phase = wave == Sine ? x : x + std::numbers::pi_v<Number> / 2;
  const Number k = multiplyAdd(phase, std::numbers::inv_pi_v<Number>, Rounder) - Rounder;
  const float result = float(Flavour::sine(x, wave == Sine ? k : k - Number(0.5)));
  return std::bit_cast<uint32_t>(result) ^ uint32_t(int(k)) << 31;
}

// The magnitude of an angle above 1, in turns of 2^64. Its 24-bit significand is multiplied by just those bits of
// 1 / (2 pi) that yield the 64 after the point: the bits before them would only add whole turns.
inline uint64_t turnOf(uint32_t angle) {
  static constexpr uint32_t TurnsPerRadian[] = {0,          0x28be60db, 0x9391054a, 0x7f09d5f4,
                                                0x7d4d3770, 0x36d8a566, 0x4f10e410, 0x7f9458ea};
  constexpr int FractionBits = 23, ExponentBias = 127, LeadingZeros = 32;
  const uint64_t significand = angle % (1 << FractionBits) + (1 << FractionBits);
  const uint32_t skipped = ((angle & ~SignBit) >> FractionBits) - ExponentBias - FractionBits + LeadingZeros;
  const auto word = [=](int i) {
    const uint32_t* at = TurnsPerRadian + skipped / 32 + i;
    return uint32_t((uint64_t(at[0]) << 32 | at[1]) << skipped % 32 >> 32);
  };
  return (significand * word(0) << 32) + significand * word(1) + (significand * word(2) >> 32);
}

template <Wave wave>
inline uint32_t computeLarge(uint32_t angle) {
  if (isInfinite(angle)) return SignBit | InfinityBits | QuietBit;
  if ((angle & ~SignBit) > InfinityBits) return angle | QuietBit;

  // Half turns are taken off the integer: next to a zero of the wave, a double would lose the last digits that count.
  constexpr uint64_t QuarterTurn = uint64_t(1) << 62;
  const uint64_t turn = turnOf(angle) + (wave == Cosine ? QuarterTurn : 0);
  const double fromZero = double(int64_t(2 * turn)) * (std::numbers::pi * 0x1p-64);
  const uint32_t sign = uint32_t((turn + QuarterTurn) >> 63) << 31;
  return std::bit_cast<uint32_t>(float(DoubleFlavour::sine(fromZero, 0))) ^ sign ^ oddSign<wave>(angle);
}

// ---- Many angles ----

// Returns whether any is large; those are taken for 0. The loop is vector code only as long as it has no branch.
template <Wave wave, class Flavour>
inline bool computeSmallOnes(const uint32_t* __restrict angles, uint32_t* __restrict results, int count) {
  uint32_t anyLarge = 0;
  for (int i = 0; i < count; ++i) {
    const uint32_t smallMask = -uint32_t(isSmallAngle(angles[i]));
    const uint32_t sign = oddSign<wave>(angles[i]);
    results[i] = computeSmall<wave, Flavour>(std::bit_cast<float>((angles[i] ^ sign) & smallMask)) ^ sign;
    anyLarge |= ~smallMask;
  }
  return anyLarge;
}

template <Wave wave, class Flavour, auto hook = MathErrorHook>
Status computeAll(const float* src, float* dst, int32_t count) {
  if (count < 1) return StatusBadSize;
  if (!src || !dst) return StatusNullPointer;

  const DefaultArithmetic arithmetic;
  constexpr int BlockSize = 256;
  alignas(Vector<float>) uint32_t angles[BlockSize], results[BlockSize];
  Status status = StatusOk;
  for (int first = 0, size; first < count; first += size) {
    size = std::min(BlockSize, count - first);
    copyBytes(src + first, angles, size * sizeof(float));
    const bool anyLarge = computeSmallOnes<wave, Flavour>(angles, results, size);
    copyBytes(results, dst + first, size * sizeof(float));
    for (int i = 0; anyLarge && i < size; ++i) {
      if (!isSmallAngle(angles[i])) storeAs<uint32_t>(dst + first + i, computeLarge<wave>(angles[i]));
      if (!isInfinite(angles[i])) continue;
      status = WarningInfiniteArgument;
      hook(status, first + i, src, dst);
    }
  }
  return status;
}

}  // namespace fourier

constexpr auto VectorSinDouble_32f = fourier::computeAll<fourier::Sine, fourier::DoubleFlavour>;
constexpr auto VectorCosDouble_32f = fourier::computeAll<fourier::Cosine, fourier::DoubleFlavour>;
constexpr auto VectorSinSingle_32f = fourier::computeAll<fourier::Sine, fourier::SingleFlavour>;
constexpr auto VectorCosSingle_32f = fourier::computeAll<fourier::Cosine, fourier::SingleFlavour>;
constexpr auto VectorSinShort_32f = fourier::computeAll<fourier::Sine, fourier::ShortFlavour>;
constexpr auto VectorCosShort_32f = fourier::computeAll<fourier::Cosine, fourier::ShortFlavour>;

constexpr auto VectorSin_32f = VectorSinDouble_32f;
constexpr auto VectorCos_32f = VectorCosDouble_32f;

}  // namespace tessel::VARIANT
