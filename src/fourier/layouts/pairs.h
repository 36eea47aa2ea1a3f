// Interleaved complex numbers in a register: one vector holds real and imaginary parts in turn. They need no shuffling
// on their way in and out, and a butterfly of them leaves registers to spare. They compute like any other Complex.
#pragma once
#include "fourier/engine/batch.h"

namespace tessel::VARIANT::fourier {

// Stands in place of the type of the parts, for n numbers.
template <int n>
struct Paired {};

template <int n>
struct Complex<Paired<n>> {
  Vector<float, 2 * n> parts;
};

template <int n>
using Pairs = Complex<Paired<n>>;

template <int n>
struct Signals<Paired<n>> {
  Pairs<n>* values;

  Pairs<n> operator()(int i) const { return {values[i].parts}; }
  void operator()(int i, Pairs<n> value) const { values[i].parts = value.parts; }
};

// The vector of laneAt(0), laneAt(1) and so on.
template <int count, class LaneAt>
constexpr Vector<float, count> vectorOf(LaneAt laneAt) {
  return withIndices<count>([&]<int... j>() { return Vector<float, count>{laneAt(j)...}; });
}

// ---- Sums and rotations ----

template <int n>
inline Pairs<n> operator+(Pairs<n> a, Pairs<n> b) {
  return {a.parts + b.parts};
}

template <int n>
inline Pairs<n> operator-(Pairs<n> a, Pairs<n> b) {
  return {a.parts - b.parts};
}

template <int n>
inline Pairs<n> scaled(Pairs<n> a, float factor) {
  return {a.parts * factor};
}

template <int n>
inline constexpr auto ConjugateSigns = vectorOf<2 * n>([](int j) { return j % 2 ? -1.0f : 1.0f; });

template <int n>
inline Pairs<n> conjugate(Pairs<n> a) {
  return {a.parts * ConjugateSigns<n>};
}

template <int n>
inline Pairs<n> swapped(Pairs<n> a) {
  return {shuffle(a.parts, a.parts, [](int j) { return j ^ 1; })};
}

template <int n>
inline Pairs<n> rotated(Pairs<n> a) {
  return conjugate(swapped(a));
}

template <int sign, int n>
inline Pairs<n> plusRotated(Pairs<n> a, Pairs<n> b) {
  if constexpr (!fusesMultiplyAdd) return sign > 0 ? a + rotated(b) : a - rotated(b);
  else return {multiplyAdd(sign > 0 ? swapped(b).parts : -swapped(b).parts, ConjugateSigns<n>, a.parts)};
}

// ---- Products ----

// n factors, ready to multiply by: each real part twice, each imaginary part negated and as it is.
template <int n>
struct PairFactors {
  Vector<float, 2 * n> re, im;

  PairFactors() = default;

  template <std::invocable<int> FactorAt>
  constexpr explicit PairFactors(FactorAt at)
      : re(vectorOf<2 * n>([=](int j) { return at(j / 2).re; })),
        im(vectorOf<2 * n>([=](int j) { return j % 2 ? at(j / 2).im : -at(j / 2).im; })) {}

  explicit PairFactors(Complex<float> all) : PairFactors([=](int) { return all; }) {}

  explicit PairFactors(Pairs<n> each)
      : re(shuffle(each.parts, each.parts, [](int j) { return j & ~1; })),
        im(shuffle(each.parts, each.parts, [](int j) { return j | 1; }) * -ConjugateSigns<n>) {}
};

template <int n>
struct FactorType<Paired<n>> {
  using type = PairFactors<n>;
};

template <int n>
inline Pairs<n> operator*(Pairs<n> a, const PairFactors<n>& b) {
  a.parts = inRegister(a.parts);
  return {multiplyAdd(a.parts, b.re, swapped(a).parts * b.im)};
}

template <int n>
inline Pairs<n> operator*(Pairs<n> a, Complex<float> b) {
  return a * PairFactors<n>(b);
}

template <int n>
inline Pairs<n> operator*(Pairs<n> a, Pairs<n> b) {
  return a * PairFactors<n>(b);
}

}  // namespace tessel::VARIANT::fourier
