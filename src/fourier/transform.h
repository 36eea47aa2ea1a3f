// The Fourier transform of as many signals as a vector has lanes. Their length is a power of two. Passes of four values
// at a time go to and fro between two rooms and sort the coefficients on their way. Everything else, be it scaling,
// packing or another layout, is a reader or a writer around this.
#pragma once
#include "fourier/signals.h"
#include "fourier/turns.h"

namespace tessel::VARIANT::fourier {

enum Direction { ToSpectrum, FromSpectrum };

template <class V>
struct Four {
  Complex<V> a, b, c, d;
};

template <class V>
inline Four<V> transformFour(Complex<V> a, Complex<V> b, Complex<V> c, Complex<V> d) {
  const Complex<V> evenSum = a + c, evenDifference = a - c;
  const Complex<V> oddSum = b + d, oddDifference = turned(b - d);
  return {evenSum + oddSum, evenDifference + oddDifference, evenSum - oddSum, evenDifference - oddDifference};
}

template <class V>
struct Transform {
  Turns turns;
  Signals<V> x, y;  // room for the longest signals

  // Turns the values from(0) to from(n - 1) of every lane into coefficients. All are read before the first is written:
  // both may have the same place, and it may be x.
  template <class From, class To>
  void forward(int n, From from, To to) const {
    if (n <= 4) return finish(n, 1, from, to);
    Signals<V> full = y, empty = x;
    pass(n, 1, from, full);
    int step = 4;
    for (; 4 * step < n; step *= 4) {
      pass(n, step, full, empty);
      std::swap(full, empty);
    }
    finish(n, step, full, to);
  }

  // The same with the opposite sign in the exponent. Neither of them divides by n.
  template <class From, class To>
  void inverse(int n, From from, To to) const {
    forward(
        n, [=](int i) { return swapped(from(i)); }, [=](int i, Complex<V> value) { to(i, swapped(value)); });
  }

 private:
  template <class From>
  static Four<V> transformFourOf(From from, int i, int apart) {
    return transformFour<V>(from(i), from(i + apart), from(i + 2 * apart), from(i + 3 * apart));
  }

  // Makes `step` interleaved signals four times as many, each a quarter as long.
  template <class From, class To>
  void pass(int n, int step, From from, To to) const {
    const int stride = turns.length / n;
    for (int p = 0; p < n / 4; p += step) {
      const Turn w = turns.table[p * stride];
      for (int q = 0; q < step; ++q) {
        const Four<V> k = transformFourOf(from, p + q, n / 4);
        to(4 * p + q, k.a);
        to(4 * p + q + step, k.b * w.once);
        to(4 * p + q + 2 * step, k.c * w.twice);
        to(4 * p + q + 3 * step, k.d * w.thrice);
      }
    }
  }

  // The last pass turns nothing and leaves its values where they were.
  template <class From, class To>
  static void finish(int n, int step, From from, To to) {
    if (n == 4 * step) {
      for (int q = 0; q < step; ++q) {
        const Four<V> k = transformFourOf(from, q, step);
        to(q, k.a);
        to(q + step, k.b);
        to(q + 2 * step, k.c);
        to(q + 3 * step, k.d);
      }
    } else if (n == 2 * step) {
      for (int q = 0; q < step; ++q) {
        const Complex<V> a = from(q), b = from(q + step);
        to(q, a + b);
        to(q + step, a - b);
      }
    } else {
      to(0, from(0));
    }
  }
};

// A real signal of 2 n values is transformed as n complex ones, each an even value + i times the odd one after it. This
// turns their coefficients into those of the real signal, or back into twice theirs. Coefficient 0 stands for 0 and n,
// which are real. turn(k) is exp(-pi i k / n).
template <Direction direction, class TurnAt, class From, class To>
inline void recombine(int n, TurnAt turn, From from, To to) {
  constexpr float half = direction == ToSpectrum ? 0.5f : 1;
  const auto ends = from(0);
  to(0, decltype(ends){ends.re + ends.im, ends.re - ends.im});
  for (int k = 1; 2 * k <= n; ++k) {
    const Complex<float> w = scaled(turned(turn(k)), half);
    const auto a = from(k), b = conjugate(from(n - k));
    const auto even = scaled(a + b, half), odd = (a - b) * (direction == ToSpectrum ? w : conjugate(w));
    to(k, even + odd);
    to(n - k, conjugate(even - odd));
  }
}

}  // namespace tessel::VARIANT::fourier
