// From the arguments of a resize to the destination pixels that it writes.
#pragma once
#include "resize/front/interpolation.h"

namespace tessel::VARIANT::resize {

constexpr bool isRegion(ImageRect rect) { return rect.x >= 0 && rect.y >= 0 && rect.width > 0 && rect.height > 0; }

struct Request {
  ImageSize srcSize;
  ImageRect srcRoi, dstRoi;
  double xFactor, yFactor, xShift, yShift;
  Interpolation interpolation;
};

// How much the source region covers of the lines next to those that are written, from 0 up to 1.
struct EdgeCoverage {
  double before, after;
};

struct ResizeGeometry {
  Mapping across, down;
  EdgeCoverage columnCoverage, rowCoverage;  // with an edge flag
  InterpolationKind kind;                    // lowered for a small source
};

// Checks all but the pointers. The geometry is filled for StatusOk only.
Status ResizeGeometryBuilder(const Request& request, ResizeGeometry& geometry);

}  // namespace tessel::VARIANT::resize
