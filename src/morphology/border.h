// Images that go on beyond their edges with the pixels there.
#pragma once
#include "core/copy.h"
#include "core/vector.h"

namespace tessel::VARIANT {
namespace morphology {

// Margins are a few pixels wide, as a rule: not worth a call.
template <size_t pixelBytes>
inline void repeatPixel(const std::byte* pixel, std::byte* to, int count) {
  std::byte value[pixelBytes];
  std::memcpy(value, pixel, pixelBytes);
  for (int i = 0; i < count; ++i) std::memcpy(to + i * pixelBytes, value, pixelBytes);
}

// `to` receives the row between so many copies of its first and of its last pixel. The row may lie there already.
template <size_t pixelBytes>
void extendRow(const std::byte* row, int width, std::byte* to, int before, int after) {
  std::byte* const middle = to + before * pixelBytes;
  const size_t bytes = width * pixelBytes;
  repeatPixel<pixelBytes>(row, to, before);
  if (middle != row) copyBytes(row, middle, bytes);
  repeatPixel<pixelBytes>(row + bytes - pixelBytes, middle + bytes, after);
}

// The frame receives the image, `top` rows and `left` columns from its corner, and the nearest pixel everywhere else.
// The image may lie there already.
template <size_t pixelBytes>
void extendImage(Image<const std::byte> image, Image<std::byte> frame, int top, int left) {
  const int right = frame.width - left - image.width, last = top + image.height - 1;
  for (int y = 0; y < image.height; ++y) extendRow<pixelBytes>(image[y], image.width, frame[top + y], left, right);
  for (int y = 0; y < top; ++y) copyBytes(frame[top], frame[y], frame.width * pixelBytes);
  for (int y = last + 1; y < frame.height; ++y) copyBytes(frame[last], frame[y], frame.width * pixelBytes);
}

inline Status checkedExtendImage(Image<const uint8_t> image, Image<uint8_t> frame, int top, int left) {
  if (image.step <= 0 || frame.step <= 0) return StatusBadStep;
  if (isEmpty(image.size()) || isEmpty(frame.size()) || top < 0 || left < 0) return StatusBadSize;
  if (left > frame.width - image.width || top > frame.height - image.height) return StatusBadSize;
  extendImage<1>(image.as<const std::byte>(), frame.as<std::byte>(), top, left);
  return StatusOk;
}

}  // namespace morphology

// The image lies inside the larger one already; pSrcDst is its own first pixel.
inline Status CopyReplicateBorderInPlace_8u_C1R(uint8_t* pSrcDst, int32_t step, ImageSize srcSize, ImageSize dstSize,
                                                int32_t top, int32_t left) {
  if (!pSrcDst) return StatusNullPointer;
  uint8_t* const corner = advanced(pSrcDst, ptrdiff_t(-(int64_t(top) * step + left)));
  return morphology::checkedExtendImage({pSrcDst, step, srcSize}, {corner, step, dstSize}, top, left);
}

// Equal pointers ask for the form in place.
inline Status CopyReplicateBorder_8u_C1R(const uint8_t* pSrc, int32_t srcStep, ImageSize srcSize, uint8_t* pDst,
                                         int32_t dstStep, ImageSize dstSize, int32_t top, int32_t left) {
  if (pSrc == pDst) return CopyReplicateBorderInPlace_8u_C1R(pDst, dstStep, srcSize, dstSize, top, left);
  if (!pSrc || !pDst) return StatusNullPointer;
  return morphology::checkedExtendImage({pSrc, srcStep, srcSize}, {pDst, dstStep, dstSize}, top, left);
}

}  // namespace tessel::VARIANT
