// Transforms of 2^order values, for orders 0 to 6, without record or memory: (src, dst, factor). The result is times
// the factor, and dst may be src. Real spectra are in FftSmallKernelRealOrder. These are kernels: they check nothing,
// and compute in the arithmetic that they find.
#pragma once
#include "fourier/signal/real_as_complex.h"
#include "fourier/signal/straight_line.h"

namespace tessel::VARIANT {
namespace fourier {

template <int order, Direction direction>
void shortComplex(const float* src, float* dst, float factor) {
  transformShort<order>(directed<direction>(Interleaved<const float>{src}),
                        directed<direction>(Interleaved<float>{dst}), factor);
}

template <int order, Direction direction>
void shortReal(const float* src, float* dst, float factor) {
  if constexpr (order == 0) {
    store(dst, load(src) * factor);
  } else {
    transformRealAsComplex<direction>(
        1 << (order - 1), RootsOfUnity<1 << order>.data(), src, dst,
        [=](const float* from, float* to) { shortComplex<order - 1, direction>(from, to, factor); });
  }
}

}  // namespace fourier

template <int order>
constexpr auto FftSmallForwardComplex_32fc = fourier::shortComplex<order, fourier::Forward>;
template <int order>
constexpr auto FftSmallInverseComplex_32fc = fourier::shortComplex<order, fourier::Inverse>;
template <int order>
constexpr auto FftSmallForwardReal_32f = fourier::shortReal<order, fourier::Forward>;
template <int order>
constexpr auto FftSmallInverseReal_32f = fourier::shortReal<order, fourier::Inverse>;

}  // namespace tessel::VARIANT
