// The size of the work buffer, as callers are told it. They may have stored these numbers, so the formulas are fixed,
// though the kernels need less. Only antialiasing, whose tables follow the factors and not the regions, can need more.
#pragma once
#include "core/vector.h"
#include "resize/front/geometry.h"

namespace tessel::VARIANT::resize {

inline SafeSize antialiasBufferBytes(ImageRect srcRoi, ImageRect dstRoi, int channels, InterpolationKind kind) {
  const auto taps = [=](int from, int to) {
    const SafeSize radius(std::ceil(reachOf(kind) * greater(double(from) / to, 1.0)));
    return (2 * radius + 2) * to;
  };
  const SafeSize rowSamples = SafeSize(dstRoi.width) * channels;
  return 4 * rowSamples.roundedUp(16) + 8 * (rowSamples * srcRoi.height).roundedUp(16) +
         8 * taps(srcRoi.width, dstRoi.width).roundedUp(16) + 8 * taps(srcRoi.height, dstRoi.height).roundedUp(16);
}

// Four bytes for each index, fraction, weight and sample of a filtered row, and much room for alignment.
inline SafeSize interpolationBufferBytes(SafeSize width, SafeSize height, int channels, InterpolationKind kind) {
  const auto oneForEachLine = [=](int multiple) { return width.roundedUp(multiple) + height.roundedUp(multiple); };
  const auto padded = [](SafeSize count, int multiple, int spare) { return count.roundedUp(multiple) + spare; };

  SafeSize words = oneForEachLine(16);
  if (kind == Linear) {
    words = words + oneForEachLine(64) + channels * padded(2 * width, 64, 64);
  } else if (isCubic(kind)) {
    words = words + oneForEachLine(32) + padded(4 * width, 32, 96) + padded(4 * height, 32, 96) +
            channels * padded(4 * width, 64, 192);
  } else if (kind == Lanczos) {
    words = words + oneForEachLine(32) + (1 + channels) * padded(6 * width, 32, 160) + padded(6 * height, 32, 160);
  }
  return 4 * words;
}

inline SafeSize bufferBytes(ImageRect srcRoi, ImageRect dstRoi, int channels, Interpolation interpolation) {
  const InterpolationKind kind = interpolation.kind();
  if (kind == SuperSampling) return resizeBufferSlack + 8 * channels * SafeSize(srcRoi.width).roundedUp(16);
  if (hasWeights(kind) && interpolation.has(AntialiasFlag))
    return resizeBufferSlack + antialiasBufferBytes(srcRoi, dstRoi, channels, kind);
  return resizeBufferSlack + interpolationBufferBytes(dstRoi.width, dstRoi.height, channels, kind);
}

// For valid arguments. It is 0 where no size can be told: a caller who was refused one has no buffer of it.
inline int32_t ResizeBufferSize(ImageRect srcRoi, ImageRect dstRoi, int channels, Interpolation interpolation) {
  const SafeSize bytes = bufferBytes(srcRoi, dstRoi, channels, interpolation);
  return bytes.fits() ? bytes.value() : 0;
}

}  // namespace tessel::VARIANT::resize
