// The queries for the sizes of work buffers.
#include "filter/maximum/buffer_size.h"

#include "routines.h"

namespace tessel::VARIANT {

Status FilterMaxGetBufferSize_32f_C1R(int32_t roiWidth, ImageSize maskSize, int32_t* pBufferSize) {
  return FilterMaxBufferSize_32f(roiWidth, maskSize, pBufferSize);
}

// The filter that this buffer is for is not ours, but its callers ask us for the size.
Status FilterGaussGetBufferSize_32f_C1R(ImageSize roiSize, int32_t kernelSize, int32_t* pBufferSize) {
  constexpr int slack = 320;
  if (const Status status = checkArguments(pBufferSize, roiSize)) return status;
  if (kernelSize < 3 || kernelSize % 2 == 0) return StatusInvalidArgument;
  const SafeSize taps = kernelSize, row = taps + roiSize.width;
  const SafeSize floats = taps * (row.roundedUp(8) + 2 * row.roundedUp(4)) + taps.roundedUp(4);
  return maximum::reportSize(floats * sizeof(float) + taps * gaussBytesPerTap + slack, pBufferSize);
}

}  // namespace tessel::VARIANT
