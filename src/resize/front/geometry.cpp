// The source region is mapped into the destination, clipped, and rounded to whole pixels. All that happens in double
// precision, where no sum overflows; only bounds that have passed become integers.
#include "resize/front/geometry.h"

#include "core/vector.h"

namespace tessel::VARIANT::resize {
namespace {

// A bound so close to a pixel's edge or centre lies on it.
constexpr double Hair = 1e-10;

// Below this, source positions and areas outgrow a double.
constexpr double SmallestFactor = 1e-100;

// One axis of a request.
struct AxisRequest {
  int size, from, length;
  int dstFrom, dstLength;
  double factor, shift;
};

// Lines are written if the region covers their centres or, with `wholeLines`, all of them. False if none is.
bool mapAxis(const AxisRequest& axis, bool wholeLines, Mapping& mapping, EdgeCoverage& coverage) {
  const int to = axis.from + std::min(axis.length, axis.size - axis.from);
  const int dstTo = axis.dstFrom + std::min(axis.dstLength, INT32_MAX - axis.dstFrom);
  const double start = greater<double>(axis.dstFrom, axis.shift + axis.factor * axis.from);
  const double end = lesser<double>(dstTo, axis.shift + axis.factor * to);
  const double first = wholeLines ? std::ceil(start - Hair) : std::trunc(start + (0.5 - Hair));
  const double last = wholeLines ? std::floor(end + Hair) : std::trunc(end + (0.5 + Hair));
  if (first >= last) return false;

  const auto beyondHair = [](double covered) { return covered > Hair ? covered : 0; };
  mapping = {axis.size, int(first), int(last - first), 1 / axis.factor, -(axis.shift / axis.factor)};
  coverage = {beyondHair(first - start), beyondHair(end - last)};
  return true;
}

bool isMapping(double factor, double shift) { return factor > 0 && std::isfinite(factor) && std::isfinite(shift); }

}  // namespace

Status ResizeGeometryBuilder(const Request& request, ResizeGeometry& geometry) {
  const auto& [size, from, to, xFactor, yFactor, xShift, yShift, interpolation] = request;
  if (isEmpty(size) || !isRegion(from) || !isRegion(to)) return StatusBadSize;
  if (!isMapping(xFactor, xShift) || !isMapping(yFactor, yShift)) return StatusBadResizeFactor;
  if (!interpolation.isValid()) return StatusBadInterpolation;
  if (interpolation.kind() == SuperSampling && (xFactor > 1 || yFactor > 1)) return StatusBadResizeFactor;
  if (from.x >= size.width || from.y >= size.height) return WarningNoIntersection;

  const AxisRequest columns{size.width, from.x, from.width, to.x, to.width, xFactor, xShift};
  const AxisRequest rows{size.height, from.y, from.height, to.y, to.height, yFactor, yShift};
  const bool wholeLines = interpolation.has(EdgeScaleFlag | EdgeBlendFlag);
  if (!mapAxis(columns, wholeLines, geometry.across, geometry.columnCoverage) ||
      !mapAxis(rows, wholeLines, geometry.down, geometry.rowCoverage))
    return WarningEmptyDestination;
  if (xFactor < SmallestFactor || yFactor < SmallestFactor) return StatusBadResizeFactor;

  geometry.kind = lowered(interpolation.kind(), size);
  return StatusOk;
}

}  // namespace tessel::VARIANT::resize
