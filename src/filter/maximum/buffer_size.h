// The size of the buffer that callers bring to a separable maximum: two rows of pixels for each row of the mask.
#pragma once
#include "core/image.h"
#include "core/memory.h"

namespace tessel::VARIANT {
namespace maximum {

inline Status reportSize(SafeSize bytes, int32_t* pBufferSize) {
  if (!bytes.fits()) return StatusBadSize;
  *pBufferSize = bytes.value();
  return StatusOk;
}

// Callers may have the formula built in, so it stays, though the filter needs less.
template <int pixelBytes, int times = 1>
Status separableMaxBufferSize(int32_t roiWidth, ImageSize maskSize, int32_t* pBufferSize) {
  constexpr int slackPerRow = 80, slack = 32;
  if (const Status status = checkArguments(pBufferSize, roiWidth)) return status;
  if (isEmpty(maskSize)) return StatusBadMaskSize;
  const SafeSize perMaskRow = SafeSize(roiWidth) * pixelBytes * 2 + slackPerRow;
  return reportSize((perMaskRow * maskSize.height + slack) * times, pBufferSize);
}

}  // namespace maximum

constexpr auto SeparableMaxBufferSize_8u_C1 = maximum::separableMaxBufferSize<1>;
constexpr auto SeparableMaxBufferSize_8u_C3 = maximum::separableMaxBufferSize<3>;
constexpr auto SeparableMaxBufferSize_16_C1 = maximum::separableMaxBufferSize<2, 2>;
constexpr auto SeparableMaxBufferSize_32f_C3 = maximum::separableMaxBufferSize<12>;
constexpr auto SeparableMaxBufferSize_32f_C4 = maximum::separableMaxBufferSize<16>;
constexpr auto FilterMaxBufferSize_32f = maximum::separableMaxBufferSize<4>;

}  // namespace tessel::VARIANT
