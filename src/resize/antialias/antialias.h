// Antialiasing: where an axis shrinks, the curve of a kind is stretched by as much, so that every source pixel counts.
// Source line j lies at position j here, not at j + 0.5.
#pragma once
#include "resize/antialias/columns_first.h"
#include "resize/cubic/cubic.h"
#include "resize/engine/resample.h"
#include "resize/lanczos/lanczos.h"

namespace tessel::VARIANT::resize {

inline double stretchOf(const Mapping& mapping) { return greater(mapping.inverse, 1.0); }

template <class Weight>
void weighAntialiased(Axis<Weight>& axis, const Mapping& mapping, InterpolationKind kind) {
  const double stretch = stretchOf(mapping), scale = 1 / stretch;
  weighByDistance(axis, mapping, 0, reachOf(kind) * stretch, [=](double distance) {
    const double t = distance * scale;
    return kind == Linear ? greater(1 - t, 0.0) : kind == Lanczos ? lanczosWindow<Weight>(t) : cubicCurve(kind)(t);
  });
}

constexpr Rounding AntialiasRounding = antialiasingRoundsToEven ? Rounding::HalfEven : Rounding::HalfAway;

template <class T, class Pixel>
constexpr auto antialiasPasses = realPasses<T, Pixel, AnyTaps, AntialiasRounding, AntialiasRounding>(weighAntialiased);

template <class T, class Number>
Status resampleAntialiased(const Job& job, const Passes<T, Number>& passes) {
  const auto windowOf = [&](const Mapping& mapping) {
    return SafeSize(std::ceil(2 * reachOf(job.kind) * stretchOf(mapping)));
  };
  const SafeSize width = windowOf(job.across), height = windowOf(job.down);
  const SafeSize weightBytes = (width * job.across.count + height * job.down.count) * sizeof(float);
  if (!weightBytes.fits() || !(width + job.across.size + 1).fits() || !(height + job.down.size + 1).fits())
    return StatusBadSize;

  const ImageSize taps{std::min(width.value(), job.across.size), std::min(height.value(), job.down.size)};
  if constexpr (reducesColumnsFirst && SeveralLanes<Numbers<Number>>) {
    if (job.down.inverse > 1) return resample<ColumnsFirst>(job, passes, taps);
  }
  return resample<RowsFirst>(job, passes, taps);
}

template <class T, class Pixel>
Status antialias(const Job& job) {
  return resampleAntialiased(job, antialiasPasses<T, Pixel>);
}

}  // namespace tessel::VARIANT::resize
