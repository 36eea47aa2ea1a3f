// A run is n neighbouring values of one signal in one register: pairs, or a plain complex number if n is 1.
#pragma once
#include "fourier/layouts/pairs.h"

namespace tessel::VARIANT::fourier {

constexpr int LongestRun = hasVectors ? lanes<float> / 2 : 1;

template <int n>
using PartsOfRun = std::conditional_t<n == 1, float, Paired<n>>;

template <int n>
using Run = Complex<PartsOfRun<n>>;

template <int n>
using RunFactors = FactorFor<PartsOfRun<n>>;

// What multiplies value j of a run by factorAt(j).
template <int n, class FactorAt>
constexpr RunFactors<n> runFactors(FactorAt factorAt) {
  if constexpr (n == 1) return factorAt(0);
  else return PairFactors<n>(factorAt);
}

template <int n>
inline Run<n> reversed(Run<n> run) {
  if constexpr (n == 1) return run;
  else return {shuffle(run.parts, run.parts, [](int j) { return j ^ (2 * n - 2); })};
}

// ---- Memory, at any address ----

// Real and imaginary parts in turn.
template <int n>
inline Run<n> loadRun(const float* parts) {
  if constexpr (n == 1) return {load(parts), load(parts + 1)};
  else return {inRegister(load<Vector<float, 2 * n>>(parts))};
}

template <int n>
inline void storeRun(float* parts, Run<n> run) {
  if constexpr (n == 1) {
    store(parts, run.re);
    store(parts + 1, run.im);
  } else {
    store(parts, run.parts);
  }
}

// n real parts in one place, n imaginary parts in another.
template <int n>
inline Run<n> loadRun(const float* re, const float* im) {
  if constexpr (n == 1) {
    return {load(re), load(im)};
  } else if constexpr (n == 2) {
    return {_mm_unpacklo_ps(__m128(_mm_loadu_si64(re)), __m128(_mm_loadu_si64(im)))};
  } else {
    const Vector<float, 8> parts = _mm256_loadu2_m128(im, re);
    return {shuffle(parts, parts, [](int j) { return j / 2 + j % 2 * n; })};
  }
}

template <int n>
inline void storeRun(float* re, float* im, Run<n> run) {
  if constexpr (n == 1) {
    store(re, run.re);
    store(im, run.im);
  } else {
    const auto parts = shuffle(run.parts, run.parts, [](int j) { return j % n * 2 + j / n; });
    if constexpr (n == 2) {
      _mm_storeu_si64(re, __m128i(parts));
      _mm_storeu_si64(im, __m128i(_mm_movehl_ps(parts, parts)));
    } else {
      _mm256_storeu2_m128(im, re, parts);
    }
  }
}

// Value c of each of the n runs of a tile. Reading takes the halves of long runs where they belong, for free.
template <int n>
inline Run<n> columnOf(const Run<n>* tile, int c) {
  if constexpr (n == 1) {
    return *tile;
  } else {
    const auto twoValuesOf = [=](int row) {
      const double* values = reinterpret_cast<const double*>(tile + row) + c / 2 * 2;
      if constexpr (n == 2) return load<Vector<double, 2>>(values);
      else return Vector<double, 4>(_mm256_loadu2_m128d(values + 2 * n, values));
    };
    const auto even = twoValuesOf(0), odd = twoValuesOf(1);
    return {Vector<float, 2 * n>(c % 2 ? interleaved<1>(even, odd) : interleaved<0>(even, odd))};
  }
}

}  // namespace tessel::VARIANT::fourier
