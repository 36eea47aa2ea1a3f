// The three exported filters: their checks, and where their windows begin.
#include "filter/linear/filter.h"

#include "core/arithmetic.h"
#include "core/memory.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace linear;

// The exported functions wrap their raw arguments in a kernel, rows and an image and hand them to
// checkAndFilter(). It returns the first status that is not StatusOk before any pixel is touched;
// otherwise it moves the source pointer to the first window and calls the filter() overload for
// the element type.
template <class Tap>
Status checkKernel(const Kernel<Tap>& kernel, int32_t divisor) {
  if (const Status status = checkArguments(kernel.taps, kernel.size)) return status;
  return divisor ? StatusOk : StatusZeroDivisor;
}

template <class T, class Tap>
Status check(Rows<const T> src, Image<T> dst, const Kernel<Tap>& kernel, int32_t divisor = 1) {
  if (const Status status = checkArguments(src.first && dst.first && kernel.taps, dst.size())) return status;
  if (const Status status = checkKernel(kernel, divisor)) return status;
  // Windows overlap, so a row of them covers more pixels than it yields: 640 with a kernel 5 wide
  // need 644. The sum of two large widths may not fit into 32 bits.
  const int64_t srcWidth = int64_t(dst.width) + kernel.size.width - 1;
  if (!holdsRow<T>(src.step, srcWidth) || !holdsRow<T>(dst.step, dst.width)) return StatusBadStep;
  return (SafeSize(areaOf(kernel.size)) * sizeof(Tap)).fits() ? StatusOk : StatusBadSize;
}

// Rows lie whole elements apart. The anchor may be anywhere: addresses wrap around where it is far off.
template <class T>
Region<T> regionOf(Rows<const T> src, Image<T> dst, ImageSize kernelSize, AnchorPoint anchor) {
  // Rounds down, so a step of 1283 bytes becomes 1280 for floats. A row takes whole elements and
  // still fits.
  src.step -= src.step % sizeof(T);
  dst.step -= dst.step % sizeof(T);
  // The last tap meets a window's first pixel, so the anchor counts from the far end. A 3 x 3
  // kernel with anchor (1, 1) gives -1 and -1: the first window begins one row above and one pixel
  // left of src, and the caller's memory must reach that far.
  const size_t x = size_t(anchor.x) + 1 - kernelSize.width, y = size_t(anchor.y) + 1 - kernelSize.height;
  return {{advanced(src.first, ptrdiff_t(y * src.step + x * sizeof(T))), src.step}, dst};
}

// Floats have no divisor.
template <class T, class Tap, class... Divisor>
Status checkAndFilter(Rows<const T> src, Image<T> dst, Kernel<Tap> kernel, AnchorPoint anchor, Divisor... divisor) {
  // Without a divisor, check() falls back on 1, which passes.
  if (const Status status = check(src, dst, kernel, divisor...)) return status;
  const DefaultArithmetic arithmetic;
  filter(regionOf(src, dst, kernel.size, anchor), kernel, divisor...);
  return StatusOk;
}

}  // namespace

Status Filter_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst, int32_t dstStep, ImageSize dstRoiSize,
                      const int32_t* pKernel, ImageSize kernelSize, AnchorPoint anchor, int32_t divisor) {
  const Kernel<int32_t> kernel{pKernel, kernelSize};
  return checkAndFilter<int16_t>({pSrc, srcStep}, {pDst, dstStep, dstRoiSize}, kernel, anchor, divisor);
}

Status Filter_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst, int32_t dstStep, ImageSize dstRoiSize,
                      const int32_t* pKernel, ImageSize kernelSize, AnchorPoint anchor, int32_t divisor) {
  const Kernel<int32_t> kernel{pKernel, kernelSize};
  if (const Status status = checkKernel(kernel, divisor)) return status;  // only here it comes before the images
  return checkAndFilter<uint16_t>({pSrc, srcStep}, {pDst, dstStep, dstRoiSize}, kernel, anchor, divisor);
}

Status Filter_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst, int32_t dstStep, ImageSize dstRoiSize,
                      const float* pKernel, ImageSize kernelSize, AnchorPoint anchor) {
  const Kernel<float> kernel{pKernel, kernelSize};
  return checkAndFilter<float>({pSrc, srcStep}, {pDst, dstStep, dstRoiSize}, kernel, anchor);
}

}  // namespace tessel::VARIANT
