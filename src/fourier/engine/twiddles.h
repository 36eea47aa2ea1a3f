// Twiddle factors: the roots of unity by which a transform multiplies its values between butterflies.
#pragma once
#include <array>
#include <bit>
#include <numbers>

#include "fourier/engine/complex.h"

namespace tessel::VARIANT::fourier {

constexpr int orderOf(int length) { return std::countr_zero(unsigned(length)); }

// A root of unity as floats, so that 1, -i, -1 and i are exact. The limit lies between the errors of a computed root
// and the least part that a true one has: 1e-8 for the longest signals.
constexpr Complex<float> roundedRoot(Complex<double> root) {
  const auto rounded = [](double part) { return __builtin_fabs(part) < 1e-10 ? 0 : float(part); };
  return {rounded(root.re), rounded(root.im)};
}

// Entry k is exp(-2 pi i k / n). The compiler computes them.
template <int n>
inline constexpr auto RootsOfUnity = [] {
  std::array<Complex<float>, n> roots{};
  for (int k = 0; k < n; ++k) {
    const double angle = 2 * std::numbers::pi * k / n;
    roots[k] = roundedRoot({__builtin_cos(angle), -__builtin_sin(angle)});
  }
  return roots;
}();

// The powers of exp(-2 pi i fraction), from the 0th on. In double precision, 2^27 of them stay right as floats.
class Powers {
 public:
  explicit Powers(double fraction) {
    const double halfChord = std::sin(std::numbers::pi * fraction);
    base_ = {1 - 2 * halfChord * halfChord, -std::sin(2 * std::numbers::pi * fraction)};
  }

  Complex<double> next() { return std::exchange(power_, power_ * base_); }

 private:
  Complex<double> base_, power_{1, 0};
};

// The successor of a number in the bit-reversed order of those below `end`, which is a power of two.
constexpr int nextReversed(int number, int end) {
  int bit = end / 2;
  for (; number & bit; bit /= 2) number ^= bit;
  return number | bit;
}

// Entry k of a table.
template <class Factor>
struct TwiddleOf {
  Factor w1, w2, w3;  // exp(-2 pi i k / length), its square and its cube
  int reversed;       // k bit-reversed, as an index below the length
};

// A view of the twiddle factors of the first quadrant. They serve signals of this length and all shorter ones.
template <class Factor>
struct TwiddlesOf {
  const TwiddleOf<Factor>* table;
  int length;

  // The shortest transforms look up four bit-reversed indices, whatever their length.
  static constexpr int countFor(int length) { return std::max(length / 4 + 1, 4); }

  // The table has room for countFor(length) entries.
  static TwiddlesOf computedIn(TwiddleOf<Factor>* table, int length) {
    Powers powers(1.0 / length);
    for (int k = 0, reversed = 0; k < countFor(length); ++k, reversed = nextReversed(reversed, length)) {
      const Complex<double> w = powers.next();
      table[k] = {Factor(roundedRoot(w)), Factor(roundedRoot(w * w)), Factor(roundedRoot(w * w * w)), reversed};
    }
    return {table, length};
  }
};

using Twiddle = TwiddleOf<Complex<float>>;
using Twiddles = TwiddlesOf<Complex<float>>;

}  // namespace tessel::VARIANT::fourier
