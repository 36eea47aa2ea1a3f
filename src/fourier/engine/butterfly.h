// Transforms whose length the compiler knows: straight-line code, with constants in place of tables.
#pragma once
#include "fourier/engine/batch.h"
#include "fourier/engine/twiddles.h"

namespace tessel::VARIANT::fourier {

// Radix 4: the transform of four values. Its coefficients go to(first), to(first + stride) and so on.
template <class V, class To>
inline void butterfly(Complex<V> a, Complex<V> b, Complex<V> c, Complex<V> d, To to, int first, int stride) {
  const Complex<V> oddSum = b + d, oddDifference = b - d;
  const Complex<V> evenSum = a + c, evenDifference = a - c;
  to(first, evenSum + oddSum);
  to(first + 2 * stride, evenSum - oddSum);
  to(first + stride, plusRotated<1>(evenDifference, oddDifference));
  to(first + 3 * stride, plusRotated<-1>(evenDifference, oddDifference));
}

// Times exp(-2 pi i k / n). The eighth roots of unity take less work than a product.
template <int n, class V>
inline Complex<V> twiddled(int k, Complex<V> value) {
  constexpr float Diagonal = std::numbers::sqrt2_v<float> / 2;
  if (k == 0) return value;
  if (8 * k == n) return scaled(plusRotated<1>(value, value), Diagonal);
  if (4 * k == n) return rotated(value);
  if (8 * k == 3 * n) return scaled(plusRotated<-1>(value, value), -Diagonal);
  return value * RootsOfUnity<n>[k];
}

// Of the values from(first), from(first + stride) and so on. All are read before the first coefficient is written.
template <int n, class V, class From, class To>
inline void transformFixed(From from, To to, int first = 0, int stride = 1) {
  if constexpr (n == 1) {
    to(0, from(first));
  } else if constexpr (n == 2) {
    const Complex<V> a = from(first), b = from(first + stride);
    to(0, a + b);
    to(1, a - b);
  } else {
    constexpr int Quarter = n / 4;
    Complex<V> scratch[n];
    const Signals<V> quarters{scratch};
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i)
      transformFixed<Quarter, V>(from, Signals<V>{scratch + i * Quarter}, first + i * stride, 4 * stride);
#pragma GCC unroll 16
    for (int k = 0; k < Quarter; ++k) {
      const auto term = [=](int i) { return twiddled<n>(i * k, quarters(i * Quarter + k)); };
      butterfly(term(0), term(1), term(2), term(3), to, k, Quarter);
    }
  }
}

}  // namespace tessel::VARIANT::fourier
