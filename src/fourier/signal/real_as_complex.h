// The transform of one real signal of 2 n values, by way of a complex one of n. Its spectrum is in
// FftSmallKernelRealOrder: coefficients 0 and n, which are real, then the real and imaginary parts of 1 to n - 1.
#pragma once
#include "fourier/engine/recombine.h"
#include "fourier/layouts/layouts.h"

namespace tessel::VARIANT::fourier {

// A run from the front and one from the back at a time, until they meet in coefficient n / 2.
template <Direction direction, int run = LongestRun>
inline void recombineRuns(int n, const Complex<float>* twiddles, const float* from, float* to) {
  if constexpr (run > 1)
    if (n / 2 < run) return recombineRuns<direction, run / 2>(n, twiddles, from, to);

  storeRun<1>(to, recombinedEnds(loadRun<1>(from)));
  for (int k = 1; k <= n / 2; k += run) {
    const int mirror = n - k - (run - 1);
    const auto [front, back] = recombined<direction>(
        loadRun<run>(from + 2 * k), reversed<run>(loadRun<run>(from + 2 * mirror)), loadRun<run>(&twiddles[k].re));
    storeRun<run>(to + 2 * k, front);
    storeRun<run>(to + 2 * mirror, reversed<run>(back));
  }
}

// twiddles[k] is exp(-pi i k / n), up to k = n / 2. dst may be src.
template <Direction direction, class TransformComplex>
inline void transformRealAsComplex(int n, const Complex<float>* twiddles, const float* src, float* dst,
                                   TransformComplex transformComplex) {
  if constexpr (direction == Forward) {
    transformComplex(src, dst);
    recombineRuns<direction>(n, twiddles, dst, dst);
  } else {
    recombineRuns<direction>(n, twiddles, src, dst);
    transformComplex(dst, dst);
  }
}

}  // namespace tessel::VARIANT::fourier
