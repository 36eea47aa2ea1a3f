// The four cubic kinds. They weigh four source lines, and differ only in two polynomials of the distance.
#pragma once
#include "resize/engine/passes.h"

namespace tessel::VARIANT::resize {

struct CubicCurve {
  double inner[4], outer[4];  // the coefficients of 1, t, t^2 and t^3, for t up to 1 and up to 2

  // At 1 both agree, but only the inner coefficients of CubicLagrange are exact: it must weigh a neighbour with 0.
  double operator()(double t) const {
    const double* const c = t <= 1 ? inner : outer;
    return t < 2 ? c[0] + t * (c[1] + t * (c[2] + t * c[3])) : 0;
  }
};

inline const CubicCurve& cubicCurve(InterpolationKind kind) {
  static constexpr CubicCurve curves[] = {
      {{1, -1 / 2.0, -1, 1 / 2.0}, {1, -11 / 6.0, 1, -1 / 6.0}},                    // CubicLagrange
      {{2 / 3.0, 0, -1, 1 / 2.0}, {4 / 3.0, -2, 1, -1 / 6.0}},                      // CubicBSpline
      {{1, 0, -5 / 2.0, 3 / 2.0}, {2, -4, 5 / 2.0, -1 / 2.0}},                      // CubicCatmullRom
      {{5 / 6.0, 0, -17 / 10.0, 19 / 20.0}, {28 / 15.0, -17 / 5.0, 2, -23 / 60.0}}  // CubicBC
  };
  return curves[kind - CubicLagrange];
}

template <class Weight>
Axis<Weight> weighCubic(Axis<Weight> axis, const Mapping& mapping, InterpolationKind kind) {
  return weighInterpolation(axis, mapping, cubicCurve(kind));
}

constexpr Rounding CubicRounding = cubicResizeRoundsToEven ? Rounding::HalfEven : Rounding::HalfAway;

template <class T, class Pixel, Rounding inner = CubicRounding>
constexpr auto cubicPasses = realPasses<T, Pixel, 4, inner>(weighCubic);

}  // namespace tessel::VARIANT::resize
