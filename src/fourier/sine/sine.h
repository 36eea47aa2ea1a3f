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

// ---- Flavours: pi in parts whose multiples are exact, and the series of the sine, the last term first ----

struct DoubleFlavour {  // errs by 0.501 units in the last place at most
  using Number = double;
  static constexpr Number Pi[] = {0x1.921fb5444p1, 0x1.68c234c4c6629p-38}, RestOfPi = 0;
  static constexpr Number Series[] = {-2.3886643168753525e-8, 2.7525258681216233e-6, -1.9840865820436471e-4,
                                      8.3333310908403656e-3, -0.16666666625742491};
  static constexpr Number Slope = 1;
};

struct QuickFlavour {  // by 2.4 units
  using Number = float;
  static constexpr Number Pi[] = {0x1.92p1f, 0x1.fb4p-11f, 0x1.444p-23f}, RestOfPi = 0x1.68c234p-38f;
  static constexpr Number Series[] = {2.6047805e-6f, -1.9809163e-4f, 8.3330628e-3f, -0.1666666f};
  static constexpr Number Slope = 1;
};

struct RoughFlavour {  // by 0.00015 of the result
  using Number = float;
  static constexpr Number Pi[] = {0x1.92p1f, 0x1.fb4p-11f, 0x1.444p-23f}, RestOfPi = 0x1.68c234p-38f;
  static constexpr Number Series[] = {7.5586014e-3f, -0.16587f};
  static constexpr Number Slope = 0.9998703f;
};

using SingleFlavour = std::conditional_t<hasCoarseSines, QuickFlavour, DoubleFlavour>;
using ShortFlavour = std::conditional_t<hasCoarseSines, RoughFlavour, DoubleFlavour>;

// ---- One angle. It travels as bits, which neither the x87 unit changes nor a NaN confuses. ----

constexpr uint32_t SignBit = 0x80000000, InfinityBits = 0x7f800000, QuietBit = 0x00400000;

constexpr bool isNearAngle(uint32_t angle) { return int32_t(angle & ~SignBit) <= std::bit_cast<int32_t>(10000.0f); }
constexpr bool isInfinite(uint32_t angle) { return (angle & ~SignBit) == InfinityBits; }

// The angle loses the nearest zero of the wave; every half turn on the way there changes the sign.
template <Wave wave, class Flavour>
inline uint32_t computeNear(typename Flavour::Number angle, uint32_t sign) {
  using Number = typename Flavour::Number;
  constexpr Number Lead = wave == Cosine ? 0.5 : 0;  // in half turns
  const int halfTurns = int(multiplyAdd(angle, std::numbers::inv_pi_v<Number>, Lead + Number(0.5)));
  const Number multiple = Lead - Number(halfTurns);
  Number x = angle;
  for (const Number part : Flavour::Pi) x = multiplyAdd(multiple, part, x);

  constexpr int Terms = std::size(Flavour::Series);
  const Number square = x * x;
  Number sum = Flavour::Series[0];
#pragma GCC unroll 4
  for (int i = 1; i < Terms; ++i) sum = multiplyAdd(sum, square, Flavour::Series[i]);
  // The rest of pi is too small to matter to the series. Joining it here spares x a rounding.
  const Number tail = multiplyAdd(square * sum, x, multiple * Flavour::RestOfPi);
  const float result = float(multiplyAdd(Flavour::Slope, x, tail));
  return std::bit_cast<uint32_t>(result) ^ uint32_t(halfTurns) << 31 ^ (wave == Sine ? sign : 0);
}

// What the magnitude of an angle above 1 is beyond whole turns, from -pi to pi. Its 24 digits are multiplied by those
// digits of 1 / (2 pi) that yield the 64 after the point: whole turns are above them.
inline double withoutWholeTurns(uint32_t angle) {
  static constexpr uint32_t TurnsPerRadian[] = {0,          0x28be60db, 0x9391054a, 0x7f09d5f4,
                                                0x7d4d3770, 0x36d8a566, 0x4f10e410, 0x7f9458ea};
  constexpr int FractionBits = 23, ExponentBias = 127, LeadingZeros = 32;
  const uint64_t digits = angle % (1 << FractionBits) + (1 << FractionBits);
  const uint32_t skipped = ((angle & ~SignBit) >> FractionBits) - ExponentBias - FractionBits + LeadingZeros;
  const auto word = [=](int i) {
    const uint32_t* at = TurnsPerRadian + skipped / 32 + i;
    return uint32_t((uint64_t(at[0]) << 32 | at[1]) << skipped % 32 >> 32);
  };
  const uint64_t turn = (digits * word(0) << 32) + digits * word(1) + (digits * word(2) >> 32);
  return double(int64_t(turn)) * (std::numbers::pi * 0x1p-63);
}

template <Wave wave>
inline uint32_t computeFar(uint32_t angle) {
  if (isInfinite(angle)) return SignBit | InfinityBits | QuietBit;
  if ((angle & ~SignBit) > InfinityBits) return angle | QuietBit;
  const double rest = withoutWholeTurns(angle);
  return computeNear<wave, DoubleFlavour>(std::abs(rest), (angle & SignBit) ^ (rest < 0 ? SignBit : 0));
}

// ---- Many angles ----

// Returns whether any is far; those are taken for 0. The loop is vector code only as long as it has no branch.
template <Wave wave, class Flavour>
inline bool computeNearOnes(const uint32_t* __restrict angles, uint32_t* __restrict results, int count) {
  uint32_t anyFar = 0;
  for (int i = 0; i < count; ++i) {
    const uint32_t nearMask = -uint32_t(isNearAngle(angles[i]));
    results[i] = computeNear<wave, Flavour>(std::bit_cast<float>(angles[i] & ~SignBit & nearMask), angles[i] & SignBit);
    anyFar |= ~nearMask;
  }
  return anyFar;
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
    const bool anyFar = computeNearOnes<wave, Flavour>(angles, results, size);
    copyBytes(results, dst + first, size * sizeof(float));
    for (int i = 0; anyFar && i < size; ++i) {
      if (!isNearAngle(angles[i])) storeAs<uint32_t>(dst + first + i, computeFar<wave>(angles[i]));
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
