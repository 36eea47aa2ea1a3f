// The Lanczos window of three lobes, sinc(t) sinc(t / 3), which weighs six source lines.
#pragma once
#include <numbers>

#include "resize/engine/passes.h"

namespace tessel::VARIANT::resize {

// With u = pi t / 3 it is (sin u / u)^2 (1 - 4/3 sin^2 u). The series of that one sine is exact to the last digits of a
// Weight.
template <class Weight>
constexpr double lanczosWindow(double t) {
  constexpr int highestPower = sizeof(Weight) == sizeof(double) ? 26 : 18;
  if (t >= reachOf(Lanczos)) return 0;
  const double uSquared = t * t * (std::numbers::pi * std::numbers::pi / 9);
  double sinc = 1;
#pragma GCC unroll 16
  for (int n = highestPower; n > 0; n -= 2) sinc = 1 - sinc * (uSquared * (1.0 / (n * (n + 1))));
  const double sincSquared = sinc * sinc;
  return sincSquared * (1 - 4 / 3.0 * sincSquared * uSquared);
}

// Without antialiasing, weights run straight between samples of the window.
class LanczosSampleTable {
 public:
  constexpr LanczosSampleTable() {
    for (int i = 0; i < Count; ++i) {
      const bool crossesZero = i > 0 && i % PerPixel == 0;
      samples_[i] = crossesZero ? 0 : float(lanczosWindow<double>(double(i) / PerPixel));
    }
  }

  double at(double t) const {
    const double place = t * PerPixel;
    const int i = int(place);
    return samples_[i] + (place - i) * (double(samples_[i + 1]) - samples_[i]);
  }

 private:
  static constexpr int PerPixel = 100, Count = reachOf(Lanczos) * PerPixel + 2;

  float samples_[Count] = {};
};

inline constexpr LanczosSampleTable lanczosSamples;

template <class Weight>
Axis<Weight> weighLanczos(Axis<Weight> axis, const Mapping& mapping, InterpolationKind) {
  return weighInterpolation(axis, mapping, [](double t) { return lanczosSamples.at(t); });
}

template <class T, class Pixel>
constexpr auto lanczosPasses = realPasses<T, Pixel, 6, Rounding::HalfAway>(weighLanczos);

}  // namespace tessel::VARIANT::resize
