// The Fourier transforms of one signal, as its record says. Forward is the sum over x[j] exp(-2 pi i j k / n), inverse
// has the other sign. The destination may be the source. The work buffer may lie anywhere, or be null: then a transform
// allocates what it needs.
//
// StatusNullPointer and StatusWrongSpec for the record, StatusNullPointer for the signals, StatusOutOfMemory.
#pragma once
#include "core/copy.h"
#include "fourier/front/record_1d.h"
#include "fourier/layouts/bit_reversal.h"
#include "fourier/signal/real_as_complex.h"

namespace tessel::VARIANT {
namespace fourier {

// Calls use(transform) once the arguments are in order; transform(source, destination, scale) takes any layouts.
template <Direction direction, class Use>
inline Status withTransform(const FftSpec* spec, FftKindTag kind, bool signalsGiven, void* buffer, Use use) {
  if (const Status status = checkRecord(spec, kind)) return status;
  if (!signalsGiven) return StatusNullPointer;
  WorkArea work(buffer, spec->workBytes);
  if (!work && spec->workBytes) return StatusOutOfMemory;

  const DefaultArithmetic arithmetic;
  FourStepPlan::Value* const scratch = work.take<FourStepPlan::Value>(spec->plan.scratchValues());
  return use([=](auto source, auto destination, float scale) {
    spec->plan.transform(directed<direction>(source), directed<direction>(destination), scale, scratch);
  });
}

// Real and imaginary parts in turn.
template <Direction direction>
Status transformComplex(const float* src, float* dst, const FftSpec* spec, void* buffer) {
  return withTransform<direction>(spec, FftKindComplex, src && dst, buffer, [=](auto transform) {
    transform(Interleaved{src}, Interleaved{dst}, spec->scales[direction]);
    return StatusOk;
  });
}

// Two planes, with a complex record.
template <Direction direction>
Status transformPlanar(const float* srcRe, const float* srcIm, float* dstRe, float* dstIm, const FftSpec* spec,
                       void* buffer) {
  return withTransform<direction>(spec, FftKindComplex, srcRe && srcIm && dstRe && dstIm, buffer, [=](auto transform) {
    transform(planar(srcRe, srcIm), planar(dstRe, dstIm), spec->scales[direction]);
    return StatusOk;
  });
}

// The same in place, of planes in bit-reversed order. The result is in natural order.
template <Direction direction>
Status transformBitReversedPlanar(float* re, float* im, const FftSpec* spec, void* buffer) {
  return withTransform<direction>(spec, FftKindComplex, re && im, buffer, [=](auto transform) {
    for (float* plane : {re, im}) reverseBitsInPlace<float, 1>(plane, 1 << spec->order);
    transform(planar<const float>(re, im), planar(re, im), spec->scales[direction]);
    return StatusOk;
  });
}

// ---- Real signals ----

// A PackedRealSpectrum of n floats is FftSmallKernelRealOrder with the second float at the end: coefficient 0, the real
// and imaginary parts of those that follow, coefficient n / 2.
inline void packSpectrum(float* spectrum, int n) {
  const float last = load(spectrum + 1);
  move(spectrum + 2, spectrum + 1, n - 2);
  store(spectrum + n - 1, last);
}

inline void unpackSpectrum(const float* packed, float* spectrum, int n) {
  const Complex<float> ends{load(packed), load(packed + n - 1)};
  move(packed + 1, spectrum + 2, n - 2);
  storeRun<1>(spectrum, ends);
}

template <Direction direction>
Status transformReal(const float* src, float* dst, const FftSpec* spec, void* buffer) {
  return withTransform<direction>(spec, FftKindReal, src && dst, buffer, [=](auto transform) {
    const auto transformPairs = [=](const float* from, float* to, float scale) {
      transform(Interleaved{from}, Interleaved{to}, scale);
    };
    const int n = 1 << spec->order;
    const float scale = spec->scales[direction];
    if (n == 1) {
      storeAs<uint32_t>(dst, load<uint32_t>(src));
    } else if (direction == Forward) {
      transformRealAsComplex<direction>(n / 2, spec->recombinationTwiddles, src, dst, scale, transformPairs);
      packSpectrum(dst, n);
    } else {
      unpackSpectrum(src, dst, n);
      transformRealAsComplex<direction>(n / 2, spec->recombinationTwiddles, dst, dst, scale, transformPairs);
    }
    return StatusOk;
  });
}

// ---- Columns 0 and 1 of rows of four values, with a complex record. Their results follow each other, as split4. ----

// Neighbouring values lie `stride` floats apart. In place, the first result would overwrite the second column: that is
// copied to memory of the transform's own.
template <Direction direction>
Status transformColumns(const float* re, const float* im, int stride, float* dst, const FftSpec* spec, void* buffer) {
  return withTransform<direction>(spec, FftKindComplex, re && im && dst, buffer, [=](auto transform) -> Status {
    const int n = 1 << spec->order;
    const bool inPlace = dst == re || dst == im;
    const Buffer<float> saved(inPlace ? SafeSize(n) * 2 : 0);
    Column second{re + stride, im + stride, 4 * stride};
    if (inPlace) {
      if (!saved) return StatusOutOfMemory;
      for (int i = 0; i < n; ++i) copyValue(i, second, Interleaved{saved.data()});
      second = {&saved[0], &saved[1], 2};
    }
    transform(Column{re, im, 4 * stride}, split4(dst, 0), spec->scales[direction]);
    transform(second, split4(dst, n), spec->scales[direction]);
    return StatusOk;
  });
}

template <Direction direction>
Status transformInterleavedColumns(const float* src, float* dst, const FftSpec* spec, void* buffer) {
  return transformColumns<direction>(src, src ? src + 1 : nullptr, 2, dst, spec, buffer);
}

template <Direction direction>
Status transformPlanarColumns(const float* srcRe, const float* srcIm, float* dst, const FftSpec* spec, void* buffer) {
  return transformColumns<direction>(srcRe, srcIm, 1, dst, spec, buffer);
}

}  // namespace fourier

constexpr auto FftForwardComplex_32fc = fourier::transformComplex<fourier::Forward>;
constexpr auto FftInverseComplex_32fc = fourier::transformComplex<fourier::Inverse>;
constexpr auto FftForwardReal_32f = fourier::transformReal<fourier::Forward>;
constexpr auto FftInverseReal_32f = fourier::transformReal<fourier::Inverse>;
constexpr auto FftMediumForwardPlanar_32f = fourier::transformPlanar<fourier::Forward>;
constexpr auto FftMediumInversePlanar_32f = fourier::transformPlanar<fourier::Inverse>;
constexpr auto FftRadixPassesForwardPlanar_32f = fourier::transformBitReversedPlanar<fourier::Forward>;
constexpr auto FftRadixPassesInversePlanar_32f = fourier::transformBitReversedPlanar<fourier::Inverse>;
constexpr auto FftColumnPairForward_32fc = fourier::transformInterleavedColumns<fourier::Forward>;
constexpr auto FftColumnPairInverse_32fc = fourier::transformInterleavedColumns<fourier::Inverse>;
constexpr auto FftColumnPairForwardPlanar_32f = fourier::transformPlanarColumns<fourier::Forward>;
constexpr auto FftColumnPairInversePlanar_32f = fourier::transformPlanarColumns<fourier::Inverse>;

}  // namespace tessel::VARIANT
