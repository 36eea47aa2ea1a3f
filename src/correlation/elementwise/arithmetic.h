// Images of floats less a constant, times a constant, and divided by each other.
#pragma once
#include "core/arithmetic.h"
#include "correlation/elementwise/apply.h"

namespace tessel::VARIANT {

inline Status SubConst32f(float value, float* srcDst, int32_t srcDstStep, int32_t width, int32_t height) {
  if (const Status status = checkArguments(srcDst, {width, height})) return status;
  const DefaultArithmetic arithmetic;
  const Image<float> image(srcDst, srcDstStep, {width, height});
  // Working in place relies on the last block being computed before any is written. With 10
  // elements and 4 lanes, elements 6 and 7 lie in two blocks, and would otherwise lose the value
  // twice.
  correlation::changeVectors<C1, float>(image, image, [value](int, auto x, auto) { return x - value; });
  return StatusOk;
}

inline Status MulConst32f(const float* src, int32_t srcStep, float value, float* dst, int32_t dstStep, int32_t width,
                          int32_t height) {
  if (const Status status = checkArguments(src && dst, {width, height})) return status;
  const DefaultArithmetic arithmetic;
  correlation::changeVectors<C1, float>({src, srcStep, {width, height}}, {dst, dstStep},
                                        [value](int, auto x, auto) { return x * value; });
  return StatusOk;
}

// What is divided by zero becomes +0, with a warning. Nothing is checked.
inline Status SafeDivide32f(const float* den, int32_t denStep, float* srcDst, int32_t srcDstStep, int32_t width,
                            int32_t height) {
  using V = Vector<float>;
  const DefaultArithmetic arithmetic;
  // Gathers the lanes with a zero divisor over all rows. It is captured by reference, so copies of
  // the lambda still add to the same mask.
  Truths<V> zeros{};
  const auto divide = [&zeros](int, V divisor, V x) {
    zeros |= divisor == 0;
    // A divisor of -0 also equals 0, and 0 / 0 gives +0 rather than NaN. A NaN divisor does not,
    // so it is divided by and raises no warning.
    return divisor == 0 ? V{} : x / divisor;
  };
  // The divisors are the source, so the dividend arrives as the old content of the destination.
  correlation::changeVectors<C1, float>({den, denStep, {width, height}}, {srcDst, srcDstStep}, divide);
  return any(zeros) ? WarningZeroDenominator : StatusOk;
}

}  // namespace tessel::VARIANT
