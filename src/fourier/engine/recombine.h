// A real signal of 2 n values is transformed as n complex ones, each an even value + i times the odd one after it.
// Recombination turns their coefficients into those of the real signal, or back into twice theirs.
#pragma once
#include "fourier/engine/transform.h"

namespace tessel::VARIANT::fourier {

// Coefficients 0 and n of the real signal are real, and share place 0.
template <class V>
inline Complex<V> recombinedEnds(Complex<V> ends) {
  return {ends.re + ends.im, ends.re - ends.im};
}

// Coefficients k and n - k.
template <class V>
struct Mirrored {
  Complex<V> front, back;
};

// The twiddle factor is exp(-pi i k / n).
template <Direction direction, class V, class W>
inline Mirrored<V> recombined(Complex<V> front, Complex<V> back, Complex<W> twiddle) {
  constexpr float Weight = direction == Forward ? 0.5f : 1;
  const Complex<W> w = scaled(rotated(twiddle), Weight);
  const Complex<V> even = scaled(front + conjugate(back), Weight);
  const Complex<V> odd = (front - conjugate(back)) * (direction == Forward ? w : conjugate(w));
  return {even + odd, conjugate(even - odd)};
}

// A signal in every lane. Both may have the same place.
template <Direction direction, class TwiddleAt, class From, class To>
inline void recombine(int n, TwiddleAt twiddleAt, From from, To to) {
  to(0, recombinedEnds(from(0)));
  for (int k = 1; k <= n / 2; ++k) {
    const auto [front, back] = recombined<direction>(from(k), from(n - k), twiddleAt(k));
    to(k, front);
    to(n - k, back);
  }
}

}  // namespace tessel::VARIANT::fourier
