// Antialiasing: where an axis shrinks, the filter of a kind is stretched by as much, so that every source pixel counts.
// Source line j lies at position j here, not at j + 0.5.
#pragma once
#include "resize/antialias/horizontal_by_tiles.h"
#include "resize/antialias/vertical_first.h"
#include "resize/cubic/cubic.h"
#include "resize/engine/resample.h"
#include "resize/lanczos/lanczos.h"

namespace tessel::VARIANT::resize {

inline double stretchOf(const Mapping& mapping) { return greater(mapping.inverse, 1.0); }

template <class Weight>
Axis<Weight> weighAntialiased(Axis<Weight> axis, const Mapping& mapping, InterpolationKind kind) {
  const double stretch = stretchOf(mapping), scale = 1 / stretch;
  return weighByDistance(axis, mapping, 0, reachOf(kind) * stretch, [=](double distance) {
    const double t = distance * scale;
    return kind == Linear ? greater(1 - t, 0.0) : kind == Lanczos ? lanczosWindow<Weight>(t) : cubicCurve(kind)(t);
  });
}

constexpr Rounding AntialiasRounding = antialiasingRoundsToEven ? Rounding::HalfEven : Rounding::HalfAway;

template <class T, class Pixel>
constexpr auto antialiasPasses = realPasses<T, Pixel, AnyTaps, AntialiasRounding, AntialiasRounding>(weighAntialiased);

// The first pass works on the whole source, the second on what is left of it. So the axis that shrinks more goes first.
// The vertical pass is the cheaper one to begin with, but only where the height shrinks.
inline bool isFasterHorizontalFirst(const Job& job) {
  const auto workIfFirst = [](const Mapping& axis) { return 1 + 1 / axis.inverse; };
  return job.down.inverse <= 1 || workIfFirst(job.across) * verticalResizeAdvantage < workIfFirst(job.down);
}

template <class T, class Pixel>
Status antialias(const Job& job) {
  const auto lengthOf = [&](const Mapping& mapping) {
    return SafeSize(std::ceil(2 * reachOf(job.kind) * stretchOf(mapping)));
  };
  // The tables must fit, and so must the line numbers of windows that reach beyond the image.
  const SafeSize width = lengthOf(job.across), height = lengthOf(job.down);
  const SafeSize weightBytes = (width * job.across.count + height * job.down.count) * sizeof(float);
  if (!weightBytes.fits() || !(width + job.across.size + 1).fits() || !(height + job.down.size + 1).fits())
    return StatusBadSize;

  // Clamped, a window holds no more lines than the image.
  const ImageSize taps{std::min(width.value(), job.across.size), std::min(height.value(), job.down.size)};
  constexpr auto& passes = antialiasPasses<T, Pixel>;
  if (isFasterHorizontalFirst(job)) {
    // The fastest way, but its scratch memory grows with the windows, and is not worth an allocation.
    const MemoryPlan plan = planMemory<HorizontalFirst>(job, passes, taps);
    if (plan.scratchOnStack || plan.areaBytes <= job.bufferSize) return resample<HorizontalFirst>(job, passes, taps);

    // Where the height shrinks by more than half, to filter all rows costs more than the vertical pass saves.
    using ByTiles = HorizontalByTiles<T, Pixel, AntialiasRounding>;
    if (job.down.inverse <= 2 && ByTiles::hasRoomFor(taps.height)) return resample<ByTiles>(job, passes, taps);
  }
  return resample<VerticalFirst<T, Pixel, AntialiasRounding>>(job, passes, taps);
}

}  // namespace tessel::VARIANT::resize
