// Transforms of 2^order values, for orders 0 to 6, without record or memory: (src, dst), or (src, dst, scale) for a
// result that is times the scale. dst may be src. Real spectra are in FftSmallKernelRealOrder. These are kernels: they
// check nothing, and compute in the arithmetic that they find.
#pragma once
#include "fourier/signal/real_as_complex.h"

namespace tessel::VARIANT {
namespace fourier {

template <int order, Direction direction, class Scale>
void smallComplexScaled(const float* src, float* dst, Scale scale) {
  transformShort<order>(directed<direction>(Interleaved{src}), directed<direction>(Interleaved{dst}), scale);
}

template <int order, Direction direction, class Scale>
void smallRealScaled(const float* src, float* dst, Scale scale) {
  if constexpr (order == 0) {
    store(dst, load(src) * scale);
  } else {
    const auto transformPairs = [](auto... arguments) { smallComplexScaled<order - 1, direction>(arguments...); };
    transformRealAsComplex<direction>(1 << (order - 1), RootsOfUnity<1 << order>.data(), src, dst, scale,
                                      transformPairs);
  }
}

template <int order, Direction direction>
void smallComplex(const float* src, float* dst) {
  smallComplexScaled<order, direction>(src, dst, Unscaled{});
}

template <int order, Direction direction>
void smallReal(const float* src, float* dst) {
  if constexpr (order == 0) storeAs<uint32_t>(dst, load<uint32_t>(src));
  else smallRealScaled<order, direction>(src, dst, Unscaled{});
}

}  // namespace fourier

template <int order>
constexpr auto FftSmallForwardComplex_32fc = fourier::smallComplex<order, fourier::Forward>;
template <int order>
constexpr auto FftSmallInverseComplex_32fc = fourier::smallComplex<order, fourier::Inverse>;
template <int order>
constexpr auto FftSmallForwardComplexScaled_32fc = fourier::smallComplexScaled<order, fourier::Forward, float>;
template <int order>
constexpr auto FftSmallInverseComplexScaled_32fc = fourier::smallComplexScaled<order, fourier::Inverse, float>;

template <int order>
constexpr auto FftSmallForwardReal_32f = fourier::smallReal<order, fourier::Forward>;
template <int order>
constexpr auto FftSmallInverseReal_32f = fourier::smallReal<order, fourier::Inverse>;
template <int order>
constexpr auto FftSmallForwardRealScaled_32f = fourier::smallRealScaled<order, fourier::Forward, float>;
template <int order>
constexpr auto FftSmallInverseRealScaled_32f = fourier::smallRealScaled<order, fourier::Inverse, float>;

}  // namespace tessel::VARIANT
