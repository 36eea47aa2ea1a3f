// The full convolution of a row of interleaved channels with a row of taps of the same layout: each channel has taps of
// its own.
#pragma once
#include "core/arithmetic.h"
#include "correlation/elementwise/apply.h"

namespace tessel::VARIANT {
namespace correlation {

// Adds taps[k] * src[i] to dst[i + k], all counted in pixels, and returns 1. It returns 0 and writes nothing for fewer
// than four pixels, or for three samples to a pixel if the destination is not aligned as floats are.
template <class Pixel>
int32_t addRowConvolution(const float* src, int32_t srcLen, const float* taps, int32_t tapCount, float* dst) {
  constexpr int shortestRow = 4;
  if (srcLen < shortestRow || (Pixel::samples == 3 && reinterpret_cast<uintptr_t>(dst) % sizeof(float))) return 0;
  const DefaultArithmetic arithmetic;
  for (int k = 0; k < tapCount; ++k) {
    const ChannelVectors<float, Pixel> tap(taps + k * Pixel::samples);
    changeVectors<Pixel, float>({src, 0, {srcLen, 1}}, {dst + k * Pixel::samples, 0},
                                [tap](int i, auto x, auto sum) { return sum + tap[i] * x; });
  }
  return 1;
}

}  // namespace correlation

constexpr auto DirectConvolutionRow_32f_C3 = correlation::addRowConvolution<C3>;
constexpr auto DirectConvolutionRow_32f_AC4 = correlation::addRowConvolution<AC4>;
constexpr auto DirectConvolutionRow_32f_C4 = correlation::addRowConvolution<C4>;

}  // namespace tessel::VARIANT
