// The points on the unit circle by which a transform turns its values.
#pragma once
#include <array>
#include <bit>
#include <numbers>

#include "fourier/engine/complex.h"

namespace tessel::VARIANT::fourier {

constexpr int orderOf(int length) { return std::countr_zero(unsigned(length)); }

// Entry k is exp(-2 pi i k / n). The compiler computes them.
template <int n>
inline constexpr auto Circle = [] {
  std::array<Complex<float>, n> turns{};
  for (int k = 0; k < n; ++k) {
    const double angle = 2 * std::numbers::pi * k / n;
    turns[k] = {float(__builtin_cos(angle)), float(-__builtin_sin(angle))};
  }
  return turns;
}();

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

// The number after `number` for one who counts with the bits of the numbers below `end` back to front.
constexpr int nextReversed(int number, int end) {
  int bit = end / 2;
  for (; number & bit; bit /= 2) number ^= bit;
  return number | bit;
}

// Entry k of a table.
template <class Factor>
struct TwiddleOf {
  Factor once, twice, thrice;  // exp(-2 pi i k / length), its square and its cube
  int reversed;                // k with its bits back to front, as a number below the length
};

// A view of the turns for the first quarter of the circle. They serve signals of this length and all shorter ones.
template <class Factor>
struct TwiddlesOf {
  const TwiddleOf<Factor>* table;
  int length;

  // The shortest transforms look up four reversed numbers, whatever their length.
  static constexpr int countFor(int length) { return std::max(length / 4 + 1, 4); }

  // The table has room for countFor(length) turns.
  static TwiddlesOf computedIn(TwiddleOf<Factor>* table, int length) {
    Powers powers(1.0 / length);
    for (int k = 0, reversed = 0; k < countFor(length); ++k, reversed = nextReversed(reversed, length)) {
      const Complex<double> w = powers.next();
      table[k] = {Factor(rounded(w)), Factor(rounded(w * w)), Factor(rounded(w * w * w)), reversed};
    }
    return {table, length};
  }
};

using Twiddle = TwiddleOf<Complex<float>>;
using Twiddles = TwiddlesOf<Complex<float>>;

}  // namespace tessel::VARIANT::fourier
