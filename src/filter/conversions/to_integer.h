// Rows of numbers become narrower integers: x * 2^-scale, rounded and saturated, whatever the caller's thread has set.
#pragma once
#include "core/arithmetic.h"
#include "core/image.h"
#include "filter/conversions/rounding.h"
#include "filter/conversions/row.h"

namespace tessel::VARIANT {
namespace conversions {

// Each number is widened, scaled, clamped and rounded by a Rounder, while convertRow walks the
// row. The kernels are instances of this that differ in types, rounding and what a NaN becomes;
// 64-bit integers have a loop in whole numbers instead. Only ConvertRounded_32f16u checks its
// arguments, before it picks a kernel.
template <ConversionRoundMode mode, NaNBecomes nanBecomes, class S, class T>
void roundRow(const S* src, T* dst, int count, int scale) {
  // Must outlive the loop: nearest() follows the thread's mode, so halves go to the even number
  // only while this is in force.
  const DefaultArithmetic arithmetic;
  const Rounder<S, T, mode, nanBecomes> round(scale);
  using Number = typename decltype(round)::Number;
  constexpr int width = std::min(lanes<S>, lanes<int32_t>);
  convertRow<width>(dst, count, [=]<int n>(int i) { return round(widened<Number, n>(src + i)); });
}

// Toward zero or, with the flag, to the nearest and halves to the even one. A NaN becomes 0.
template <class S, class T>
void convertScaled(const S* src, T* dst, int32_t count, int32_t roundFlag, int32_t scale) {
  if (roundFlag) roundRow<RoundNearestEven, NaNBecomes::Zero>(src, dst, count, scale);
  else roundRow<RoundTowardZero, NaNBecomes::Zero>(src, dst, count, scale);
}

template <class S, class T, NaNBecomes nanBecomes = NaNBecomes::Highest>
constexpr auto convertHalfAway = roundRow<RoundHalfAwayFromZero, nanBecomes, S, T>;

}  // namespace conversions

constexpr auto ConvertScaledKernel_32f8s = conversions::convertScaled<float, int8_t>;
constexpr auto ConvertScaledKernel_32f8u = conversions::convertScaled<float, uint8_t>;
constexpr auto ConvertScaledKernel_32f16s = conversions::convertScaled<float, int16_t>;
constexpr auto ConvertScaledKernel_32f16u = conversions::convertScaled<float, uint16_t>;
constexpr auto ConvertScaledKernel_32f32s = conversions::convertScaled<float, int32_t>;
constexpr auto ConvertScaledKernel_64f32s = conversions::convertScaled<double, int32_t>;

constexpr auto ConvertHalfAwayKernel_32f8s = conversions::convertHalfAway<float, int8_t>;
constexpr auto ConvertHalfAwayKernel_32f8u = conversions::convertHalfAway<float, uint8_t>;
constexpr auto ConvertHalfAwayKernel_32f16s = conversions::convertHalfAway<float, int16_t>;
// A NaN becomes 0 here as in convertScaled, so ConvertRounded_32f16u treats it alike in every
// mode.
constexpr auto ConvertHalfAwayKernel_32f16u =
    conversions::convertHalfAway<float, uint16_t, conversions::NaNBecomes::Zero>;
constexpr auto ConvertHalfAwayKernel_32f32s =
    conversions::convertHalfAway<float, int32_t, conversions::NaNBecomes::LimitOfItsSign>;
constexpr auto ConvertHalfAwayKernel_64f32s = conversions::convertHalfAway<double, int32_t>;

// The shift is 1 to 32.
inline void ConvertHalfAwayKernel_64s32s(const int64_t* src, int32_t* dst, int32_t count, int32_t shift) {
  const int64_t half = int64_t(1) << (shift - 1);
  for (int i = 0; i < count; ++i) {
    const int64_t x = load(src + i), floor = x >> shift, rest = x & (2 * half - 1);
    // An exact half moves up only if x is not negative, since floor has already taken a negative
    // one away from zero. With a shift of 2, 6 has floor 1 and rest 2, and 2 + 1 > 2 makes it 2;
    // -6 has floor -2 and rest 2, and 2 > 2 fails, which leaves -2.
    const bool roundsUp = rest + (x >= 0) > half;
    store(dst + i, saturated<int32_t>(floor + roundsUp));
  }
}

// Any mode that has no name is RoundHalfAwayFromZero.
inline Status ConvertRounded_32f16u(const float* src, uint16_t* dst, int32_t count, int32_t mode, int32_t scale) {
  if (const Status status = checkArguments(src && dst, count)) return status;
  // These two modes are 0 and 1, so the mode itself serves as the round flag.
  if (mode == RoundTowardZero || mode == RoundNearestEven) ConvertScaledKernel_32f16u(src, dst, count, mode, scale);
  else ConvertHalfAwayKernel_32f16u(src, dst, count, scale);
  return StatusOk;
}

}  // namespace tessel::VARIANT
