// Transforms whose length the compiler knows: straight-line code, with constants in place of tables.
#pragma once
#include "fourier/engine/batch.h"
#include "fourier/engine/twiddles.h"

namespace tessel::VARIANT::fourier {

// The transform of four values. Its coefficients go to(first), to(first + apart) and so on.
template <class V, class To>
inline void butterfly(Complex<V> a, Complex<V> b, Complex<V> c, Complex<V> d, To to, int first, int apart) {
  const Complex<V> oddSum = b + d, oddDifference = b - d;
  const Complex<V> evenSum = a + c, evenDifference = a - c;
  to(first, evenSum + oddSum);
  to(first + 2 * apart, evenSum - oddSum);
  to(first + apart, plusTurned<1>(evenDifference, oddDifference));
  to(first + 3 * apart, plusTurned<-1>(evenDifference, oddDifference));
}

// Times exp(-2 pi i k / n). Whole eighths of the circle take less work than a product.
template <int n, class V>
inline Complex<V> turnedBy(int k, Complex<V> value) {
  constexpr float Diagonal = std::numbers::sqrt2_v<float> / 2;
  if (k == 0) return value;
  if (8 * k == n) return scaled(plusTurned<1>(value, value), Diagonal);
  if (4 * k == n) return turned(value);
  if (8 * k == 3 * n) return scaled(plusTurned<-1>(value, value), -Diagonal);
  return value * Circle<n>[k];
}

// Of the values from(first), from(first + apart) and so on. All are read before the first coefficient is written.
template <int n, class V, class From, class To>
inline void transformFixed(From from, To to, int first = 0, int apart = 1) {
  if constexpr (n == 1) {
    to(0, from(first));
  } else if constexpr (n == 2) {
    const Complex<V> a = from(first), b = from(first + apart);
    to(0, a + b);
    to(1, a - b);
  } else {
    constexpr int Quarter = n / 4;
    Complex<V> room[n];
    const Signals<V> quarters{room};
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i)
      transformFixed<Quarter, V>(from, Signals<V>{room + i * Quarter}, first + i * apart, 4 * apart);
#pragma GCC unroll 16
    for (int k = 0; k < Quarter; ++k) {
      const auto term = [=](int i) { return turnedBy<n>(i * k, quarters(i * Quarter + k)); };
      butterfly(term(0), term(1), term(2), term(3), to, k, Quarter);
    }
  }
}

}  // namespace tessel::VARIANT::fourier
