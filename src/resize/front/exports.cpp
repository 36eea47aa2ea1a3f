// The exports: a request is checked, becomes a job for one kernel, and may end with a pass over the edges.
#include "core/arithmetic.h"
#include "resize/engine/engine.h"
#include "resize/front/buffer_size.h"
#include "resize/front/edge_passes.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace resize;

// All resizing exports end here; they differ only in Pixel and T. The first step that fails
// decides the status, and nothing is written before the kernel runs.
template <class Pixel, class T>
Status ResizeSqrPixelFront(Rows<const T> source, Rows<T> destination, const Request& request, uint8_t* buffer) {
  if (!source.first || !destination.first || !buffer) return StatusNullPointer;
  // Lives until the return, so geometry, kernel and edge passes all run under it.
  const DefaultArithmetic arithmetic;
  ResizeGeometry geometry;
  if (const Status status = ResizeGeometryBuilder(request, geometry)) return status;

  const Interpolation interpolation = request.interpolation;
  // The caller passes no buffer size, so it is worked out again as ResizeGetBufSize does. The
  // buffer must therefore be as large as that function tells for the same regions and
  // interpolation, and for no fewer channels than Pixel::channels. A size of 0 makes the kernel's
  // work area an allocation.
  const Job job{
      .source = source.template as<const std::byte>(),
      .destination = destination.template as<std::byte>(),
      .across = geometry.across,
      .down = geometry.down,
      .kind = geometry.kind,
      .superSampleArea = request.xFactor * request.yFactor,
      .buffer = buffer,
      .bufferSize = ResizeBufferSize(request.srcRoi, request.dstRoi, Pixel::channels, interpolation),
      .layout = {Pixel::samples, Pixel::channels},
  };
  // Sample type and pixel pick the row of kernels, the kind and the antialiasing flag the one
  // within it. The kind is the one in the geometry, whereas the buffer size follows the kind in
  // the request.
  const Kernel kernel = exportedRow<T, Pixel>()[familyOf(job.kind, interpolation.has(AntialiasFlag))];
  if (const Status status = kernel(job)) return status;

  // The edges take their colour from pixels that the kernel has written, so they must come after
  // it, and only if it succeeded.
  if (interpolation.has(EdgeBlendFlag)) EdgeBlendPass<Pixel>(job.target<T>(Pixel::samples), geometry);
  if (interpolation.has(EdgeScaleFlag)) EdgeScalePass<Pixel>(job.target<T>(Pixel::samples), geometry);
  return interpolation.success();
}

}  // namespace

// The first check that fails decides the status, and then *pSize keeps its old value. Only a size
// that does not fit an int is reported both ways: 0 is stored and StatusBadSize returned.
Status ResizeGetBufSize(ImageRect srcRoi, ImageRect dstRoi, int32_t nChannel, uint32_t interpolation, int32_t* pSize) {
  const Interpolation wanted{interpolation};
  if (!pSize) return StatusNullPointer;
  if (!isRegion(srcRoi) || !isRegion(dstRoi)) return StatusBadSize;
  if (nChannel != 1 && nChannel != 3 && nChannel != 4) return StatusBadChannelCount;
  if (!wanted.isValid()) return StatusBadInterpolation;
  // Set up before the size is computed, as in ResizeSqrPixelFront: both must arrive at the same
  // number, or the kernel would count on more buffer than the caller has.
  const DefaultArithmetic arithmetic;
  const int32_t size = ResizeBufferSize(srcRoi, dstRoi, nChannel, wanted);
  store(pSize, size);
  return size ? wanted.success() : StatusBadSize;
}

Status ResizeSqrPixel_8u_C1R(const uint8_t* pSrc, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, uint8_t* pDst,
                             int32_t dstStep, ImageRect dstRoi, double xFactor, double yFactor, double xShift,
                             double yShift, uint32_t interpolation, uint8_t* pBuffer) {
  // The order is that of the fields: four factors and shifts of the same type follow each other,
  // so a swap would compile unnoticed.
  const Request request{srcSize, srcRoi, dstRoi, xFactor, yFactor, xShift, yShift, {interpolation}};
  return ResizeSqrPixelFront<C1, uint8_t>({pSrc, srcStep}, {pDst, dstStep}, request, pBuffer);
}

// AC4 instead of C1 changes the layout, the row of kernels, the buffer size and the stride of the
// edge passes.
Status ResizeSqrPixel_8u_AC4R(const uint8_t* pSrc, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, uint8_t* pDst,
                              int32_t dstStep, ImageRect dstRoi, double xFactor, double yFactor, double xShift,
                              double yShift, uint32_t interpolation, uint8_t* pBuffer) {
  const Request request{srcSize, srcRoi, dstRoi, xFactor, yFactor, xShift, yShift, {interpolation}};
  return ResizeSqrPixelFront<AC4, uint8_t>({pSrc, srcStep}, {pDst, dstStep}, request, pBuffer);
}

// The buffer is still counted in bytes, and its size does not depend on the sample type.
Status ResizeSqrPixel_16u_C1R(const uint16_t* pSrc, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi,
                              uint16_t* pDst, int32_t dstStep, ImageRect dstRoi, double xFactor, double yFactor,
                              double xShift, double yShift, uint32_t interpolation, uint8_t* pBuffer) {
  const Request request{srcSize, srcRoi, dstRoi, xFactor, yFactor, xShift, yShift, {interpolation}};
  return ResizeSqrPixelFront<C1, uint16_t>({pSrc, srcStep}, {pDst, dstStep}, request, pBuffer);
}

Status ResizeSqrPixel_16u_AC4R(const uint16_t* pSrc, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi,
                               uint16_t* pDst, int32_t dstStep, ImageRect dstRoi, double xFactor, double yFactor,
                               double xShift, double yShift, uint32_t interpolation, uint8_t* pBuffer) {
  const Request request{srcSize, srcRoi, dstRoi, xFactor, yFactor, xShift, yShift, {interpolation}};
  return ResizeSqrPixelFront<AC4, uint16_t>({pSrc, srcStep}, {pDst, dstStep}, request, pBuffer);
}

Status ResizeSqrPixel_16s_C1R(const int16_t* pSrc, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, int16_t* pDst,
                              int32_t dstStep, ImageRect dstRoi, double xFactor, double yFactor, double xShift,
                              double yShift, uint32_t interpolation, uint8_t* pBuffer) {
  const Request request{srcSize, srcRoi, dstRoi, xFactor, yFactor, xShift, yShift, {interpolation}};
  return ResizeSqrPixelFront<C1, int16_t>({pSrc, srcStep}, {pDst, dstStep}, request, pBuffer);
}

// For float the edge passes neither round nor saturate: a quarter of 1.0 over black is stored as
// 0.25.
Status ResizeSqrPixel_32f_C1R(const float* pSrc, ImageSize srcSize, int32_t srcStep, ImageRect srcRoi, float* pDst,
                              int32_t dstStep, ImageRect dstRoi, double xFactor, double yFactor, double xShift,
                              double yShift, uint32_t interpolation, uint8_t* pBuffer) {
  const Request request{srcSize, srcRoi, dstRoi, xFactor, yFactor, xShift, yShift, {interpolation}};
  return ResizeSqrPixelFront<C1, float>({pSrc, srcStep}, {pDst, dstStep}, request, pBuffer);
}

}  // namespace tessel::VARIANT
