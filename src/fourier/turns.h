// The points on the unit circle by which a transform turns its values.
#pragma once
#include <numbers>

#include "fourier/complex.h"

namespace tessel::VARIANT::fourier {

// The powers of exp(-2 pi i part), from the 0th on. In double precision, 2^27 of them stay right as floats.
class Powers {
 public:
  explicit Powers(double part) {
    const double halfChord = std::sin(std::numbers::pi * part);
    base_ = {1 - 2 * halfChord * halfChord, -std::sin(2 * std::numbers::pi * part)};
  }

  Complex<double> next() { return std::exchange(power_, power_ * base_); }

 private:
  Complex<double> base_, power_{1, 0};
};

// exp(-2 pi i k / length), its square and its cube.
struct Turn {
  Complex<float> once, twice, thrice;
};

// A view of the turns for the first quarter of the circle. They serve signals of this length and all shorter ones.
struct Turns {
  const Turn* table;
  int length;

  static constexpr int countFor(int length) { return length / 4 + 1; }

  // The table has room for countFor(length) turns.
  static Turns computedIn(Turn* table, int length) {
    Powers powers(1.0 / length);
    for (int k = 0; k < countFor(length); ++k) {
      const Complex<double> w = powers.next();
      table[k] = {rounded(w), rounded(w * w), rounded(w * w * w)};
    }
    return {table, length};
  }
};

}  // namespace tessel::VARIANT::fourier
