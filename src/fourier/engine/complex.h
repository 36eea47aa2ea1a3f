// Complex numbers whose parts are plain numbers or vectors: then every lane holds a number of its own.
#pragma once
#include "core/vector.h"

namespace tessel::VARIANT::fourier {

using Floats = Vector<float>;

template <class V>
struct Complex {
  V re, im;
};

template <class V>
inline Complex<V> operator+(Complex<V> a, Complex<V> b) {
  return {a.re + b.re, a.im + b.im};
}

template <class V>
inline Complex<V> operator-(Complex<V> a, Complex<V> b) {
  return {a.re - b.re, a.im - b.im};
}

template <class V>
inline Complex<V> operator*(Complex<V> a, Complex<V> b) {
  return {multiplyAdd(a.re, b.re, -(a.im * b.im)), multiplyAdd(a.re, b.im, a.im * b.re)};
}

// All lanes times the same number.
template <SeveralLanes V>
inline Complex<V> operator*(Complex<V> a, Complex<float> b) {
  return Complex<V>{inRegister(a.re), inRegister(a.im)} * Complex<V>{spread<V>(b.re), spread<V>(b.im)};
}

template <class V>
inline Complex<V> scaled(Complex<V> a, float factor) {
  return {a.re * factor, a.im * factor};
}

template <class V>
inline Complex<V> conjugate(Complex<V> a) {
  return {a.re, -a.im};
}

// Times -i.
template <class V>
inline Complex<V> rotated(Complex<V> a) {
  return {a.im, -a.re};
}

// a + rotated(b) or, with a negative sign, a - rotated(b).
template <int sign, class V>
inline Complex<V> plusRotated(Complex<V> a, Complex<V> b) {
  return sign > 0 ? a + rotated(b) : a - rotated(b);
}

template <class V>
inline Complex<V> swapped(Complex<V> a) {
  return {a.im, a.re};
}

// The form in which tables keep what a Complex<V> is multiplied by.
template <class V>
struct FactorType {
  using type = Complex<float>;
};

template <class V>
using FactorFor = typename FactorType<V>::type;

}  // namespace tessel::VARIANT::fourier
