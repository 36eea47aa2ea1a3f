// The transform of one real signal of 2 n values, by way of a complex one of n. Its spectrum is in
// FftSmallKernelRealOrder: coefficients 0 and n, which are real, then the real and imaginary parts of 1 to n - 1.
#pragma once
#include "fourier/engine/recombine.h"
#include "fourier/signal/straight_line.h"

namespace tessel::VARIANT::fourier {

// A run from the front and one from the back at a time, until they meet in coefficient n / 2. They are scaled first.
template <Direction direction, int run = LongestRun, class Scale>
inline void recombineRuns(int n, const Complex<float>* twiddles, const float* from, float* to, Scale scale) {
  if constexpr (run > 1)
    if (n / 2 < run) return recombineRuns<direction, run / 2>(n, twiddles, from, to, scale);

  const auto runAt = [=](int k) { return scaled(loadRun<run>(from + 2 * k), scale); };
  storeRun<1>(to, recombinedEnds(scaled(loadRun<1>(from), scale)));
  for (int k = 1; k <= n / 2; k += run) {
    const int mirror = n - k - (run - 1);
    const auto [front, back] =
        recombined<direction>(runAt(k), reversed<run>(runAt(mirror)), loadRun<run>(&twiddles[k].re));
    storeRun<run>(to + 2 * k, front);
    storeRun<run>(to + 2 * mirror, reversed<run>(back));
  }
}

// twiddles[k] is exp(-pi i k / n), up to k = n / 2. transformComplex takes (src, dst, scale). dst may be src.
template <Direction direction, class Scale, class TransformComplex>
inline void transformRealAsComplex(int n, const Complex<float>* twiddles, const float* src, float* dst, Scale scale,
                                   TransformComplex transformComplex) {
  if constexpr (direction == Forward) {
    transformComplex(src, dst, scale);
    recombineRuns<direction>(n, twiddles, dst, dst, Unscaled{});
  } else if (n <= 1 << LongestShortOrder) {  // short signals are scaled before their first sum
    recombineRuns<direction>(n, twiddles, src, dst, scale);
    transformComplex(dst, dst, Unscaled{});
  } else {
    recombineRuns<direction>(n, twiddles, src, dst, Unscaled{});
    transformComplex(dst, dst, scale);
  }
}

}  // namespace tessel::VARIANT::fourier
