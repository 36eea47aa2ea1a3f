// Floats on their way to and from the dense blocks in which they are transformed. What is only moved keeps its bits.
#pragma once
#include "core/arithmetic.h"
#include "core/copy.h"
#include "core/fill.h"
#include "fourier/layouts/layouts.h"

namespace tessel::VARIANT {

// ---- Regions. Steps count bytes, and are not checked. ----

// The value comes by reference: the compiler may copy a float argument through the x87 unit, which quiets a NaN.
inline Status RoiFill_32f_C1R(const float& value, float* dst, int32_t dstStep, int32_t width, int32_t height) {
  if (const Status status = checkArguments(dst, {width, height})) return status;
  fillRegion<float>(value, {dst, dstStep}, {width, height});
  return StatusOk;
}

inline Status RoiCopy_32f_C1R(const float* src, int32_t srcStep, float* dst, int32_t dstStep, int32_t width,
                              int32_t height) {
  if (const Status status = checkArguments(src && dst, {width, height})) return status;
  copyRegion<float>({src, srcStep}, {dst, dstStep}, {width, height});
  return StatusOk;
}

// The source becomes the top left corner of a dense block, which is at least as large. The rest is +0.
inline void ZeroPadCopy_32f_C1R(const float* src, int32_t srcStep, int32_t srcWidth, int32_t srcHeight, float* dst,
                                int32_t dstWidth, int32_t dstHeight) {
  const Rows<float> block{dst, ptrdiff_t(dstWidth * sizeof(float))};
  copyRegion<float>({src, srcStep}, block, {srcWidth, srcHeight});
  if (srcWidth < dstWidth) fillRegion<float>(0, block.from(srcWidth, 0), {dstWidth - srcWidth, srcHeight});
  if (srcHeight < dstHeight) fillRegion<float>(0, block.from(0, srcHeight), {dstWidth, dstHeight - srcHeight});
}

// A factor of 1 leaves every bit, and one of 0 writes +0 over NaNs too.
inline Status FftInPlaceScale(float factor, float* data, int32_t count) {
  if (const Status status = checkArguments(data, count)) return status;
  const DefaultArithmetic arithmetic;
  if (factor == 0) {
    zero(data, count);
  } else if (factor != 1) {
    int i = 0;
    for (; count - i >= lanes<float>; i += lanes<float>) store(data + i, load<Vector<float>>(data + i) * factor);
    for (; i < count; ++i) store(data + i, load(data + i) * factor);
  }
  return StatusOk;
}

// ---- Rows of complex values, `stride` values apart. Each moves whole eights, and takes as many in the block. ----

namespace fourier {

template <class Source, class Destination>
inline void copyValues(int count, Source source, Destination destination) {
  for (int i = 0; i < count; i += LongestRun) {
    if constexpr (hasVectors) destination.template write<LongestRun>(i, source.template read<LongestRun>(i));
    else copyValue(i, source, destination);
  }
}

constexpr int inEights(int length) { return roundedUp(length, 8); }

}  // namespace fourier

inline void FftStridedGather_32fc(const float* src, float* block, int32_t stride, int32_t rows, int32_t rowLength) {
  using namespace fourier;
  const int length = inEights(rowLength);
  for (ptrdiff_t y = 0; y < rows; ++y)
    copyValues(length, Interleaved{src + 2 * y * stride}, Interleaved{block + 2 * y * length});
}

// With a flag of 1, and no other, the block is in FftSplit4Layout.
inline void FftStridedScatter_32fc(float* dst, const float* block, int32_t stride, int32_t rows, int32_t rowLength,
                                   int32_t flag) {
  using namespace fourier;
  const int length = inEights(rowLength);
  for (ptrdiff_t y = 0; y < rows; ++y) {
    const Interleaved row{dst + 2 * y * stride};
    if (flag == 1) copyValues(length, split4(block + 2 * y * length), row);
    else copyValues(length, Interleaved{block + 2 * y * length}, row);
  }
}

// The block of these two is in FftSplit4Layout.
inline void FftStridedGatherPlanar_32f(const float* re, const float* im, float* block, int32_t stride, int32_t rows,
                                       int32_t rowLength) {
  using namespace fourier;
  const int length = inEights(rowLength);
  for (ptrdiff_t y = 0; y < rows; ++y)
    copyValues(length, planar(re + y * stride, im + y * stride), split4(block + 2 * y * length));
}

inline void FftStridedScatterPlanar_32f(float* re, float* im, const float* block, int32_t stride, int32_t rows,
                                        int32_t rowLength) {
  using namespace fourier;
  const int length = inEights(rowLength);
  for (ptrdiff_t y = 0; y < rows; ++y)
    copyValues(length, split4(block + 2 * y * length), planar(re + y * stride, im + y * stride));
}

}  // namespace tessel::VARIANT
