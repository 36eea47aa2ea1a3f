// The Fourier transforms of real images whose sides are powers of two.
//
// The spectrum F is a PackedRealSpectrum2d, as large as the image. Columns 2 i - 1 and 2 i of row k hold the real and
// the imaginary part of F(i, k). The first column holds F(0, k) and the last one F(width / 2, k), each downwards as a
// PackedRealSpectrum. The rest follows from F(-i, -k) being the conjugate of F(i, k).
#pragma once
#include "fourier/front/kinds_and_scales.h"

namespace tessel::VARIANT {

// Transforms only read it, so threads may share it.
struct Fft2dSpec {
  FftKindTag kind;
  ImageSize size;
  int32_t workBytes;
  fourier::Scales scales;
  fourier::Twiddles twiddles;  // for the longer side; they follow the record in the same block
};

// The flag is an FftScaleFlag, the hint is ignored. StatusNullPointer, StatusBadFftOrder outside 0 to 30,
// StatusBadFftFlag, StatusBadFftOrder above the limits for real (x) and complex (y) signals, StatusOutOfMemory.
Status Fft2dSpecCreate(Fft2dSpec** spec, int32_t xOrder, int32_t yOrder, int32_t flag, int32_t hint);

// StatusNullPointer, StatusWrongSpec.
Status Fft2dWorkSize(const Fft2dSpec* spec, int32_t* bytes);
Status Fft2dSpecFree(Fft2dSpec* spec);

// dst may be src, with the same step. The work buffer may lie anywhere, or be null. StatusNullPointer and
// StatusWrongSpec for the record, StatusNullPointer for the images, StatusBadStep, StatusOutOfMemory.
Status Fft2dForward_32f(const float* src, int32_t srcStep, float* dst, int32_t dstStep, const Fft2dSpec* spec,
                        void* buffer);
Status Fft2dInverse_32f(const float* src, int32_t srcStep, float* dst, int32_t dstStep, const Fft2dSpec* spec,
                        void* buffer);

// b = a * b, coefficient by coefficient. The sides may be any: an odd one has no real coefficient at its end.
// StatusNullPointer, StatusBadStep, StatusBadSize.
Status SpectrumProduct_32f(const float* a, int32_t aStep, float* b, int32_t bStep, int32_t width, int32_t height);

}  // namespace tessel::VARIANT
