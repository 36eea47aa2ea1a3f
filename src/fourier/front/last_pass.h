// The last radix-4 stage of a transform, by itself. It combines the spectra of the values 4 i, 4 i + 1, 4 i + 2 and
// 4 i + 3, as the transforms of two column pairs leave them: one after the other, in FftSplit4Layout.
//
// Each spectrum has `quarter` coefficients, and the first `count` of them are combined: both are multiples of 4. For
// each four indices k, the caller's table holds four w^k, four w^2k and four w^3k, in FftSplit4Layout too. In either
// direction w is exp(-2 pi i / (4 quarter)). These are kernels: they check nothing, and compute in the arithmetic that
// they find.
#pragma once
#include "fourier/layouts/layouts.h"

namespace tessel::VARIANT {
namespace fourier {

// Four indices at a time, all read before any is written: they take the same bytes interleaved as in FftSplit4Layout.
template <class Source, class Destination>
inline void combineQuarters(Source source, Destination destination, int quarter, int count, const float* twiddles) {
  constexpr int Runs = 4 / LongestRun;
  const auto to = [=](int i, Run<LongestRun> run) { destination.template write<LongestRun>(i, run); };
  for (int first = 0; first < count; first += 4) {
    const auto w = split4(twiddles, 3 * first);
    Run<LongestRun> terms[Runs][4];
    for (int r = 0, j = 0; r < Runs; ++r, j += LongestRun) {
      const auto from = [=](int q) { return source.template read<LongestRun>(q * quarter + first + j); };
      terms[r][0] = from(0);
      for (int q = 1; q < 4; ++q) terms[r][q] = from(q) * w.template read<LongestRun>(4 * (q - 1) + j);
    }
    for (int r = 0; r < Runs; ++r)
      butterfly(terms[r][0], terms[r][1], terms[r][2], terms[r][3], to, first + r * LongestRun, quarter);
  }
}

// The result is interleaved. dst may be src.
template <Direction direction>
void lastPass(const float* src, float* dst, int32_t quarter, int32_t count, const float* twiddles) {
  combineQuarters(directed<direction>(split4(src)), directed<direction>(Interleaved{dst}), quarter, count, twiddles);
}

template <Direction direction>
void lastPassPlanar(const float* src, float* dstRe, float* dstIm, int32_t quarter, int32_t count,
                    const float* twiddles) {
  combineQuarters(directed<direction>(split4(src)), directed<direction>(planar(dstRe, dstIm)), quarter, count,
                  twiddles);
}

}  // namespace fourier

constexpr auto FftLastRadix4PassForward_32fc = fourier::lastPass<fourier::Forward>;
constexpr auto FftLastRadix4PassInverse_32fc = fourier::lastPass<fourier::Inverse>;
constexpr auto FftLastRadix4PassForwardPlanar_32f = fourier::lastPassPlanar<fourier::Forward>;
constexpr auto FftLastRadix4PassInversePlanar_32f = fourier::lastPassPlanar<fourier::Inverse>;

}  // namespace tessel::VARIANT
