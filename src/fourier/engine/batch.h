// To a transform, a signal is whatever can be called: from(i) reads value i, to(i, value) writes it. Here is the batch
// of signals in the library's own, aligned memory: one in each lane of a vector.
#pragma once
#include "fourier/engine/complex.h"

namespace tessel::VARIANT::fourier {

// As many signals as there are lanes. Values move part by part: whole ones would take a detour over the stack.
template <class V>
struct Signals {
  Complex<V>* values;

  Complex<V> operator()(int i) const { return {values[i].re, values[i].im}; }
  void operator()(int i, Complex<V> value) const {
    values[i].re = value.re;
    values[i].im = value.im;
  }
};

// The signal in one of the lanes.
template <class V>
struct OneOf {
  Complex<V>* values;
  int lane = 0;

  Complex<float> operator()(int i) const { return {*realPart(i), realPart(i)[lanesOf<V>]}; }
  void operator()(int i, Complex<float> value) const {
    *realPart(i) = value.re;
    realPart(i)[lanesOf<V>] = value.im;
  }

 private:
  float* realPart(int i) const { return reinterpret_cast<float*>(values + i) + lane; }
};

}  // namespace tessel::VARIANT::fourier
