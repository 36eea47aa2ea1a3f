// The Fourier transform of as many signals as a vector has lanes, by radix-4 decimation in time. Their length is a
// power of two. The first stage does short straight-line transforms and stores them in bit-reversed order; each later
// stage combines four spectra into one, in place. Scaling, packing and layouts are readers and writers around this.
#pragma once
#include "fourier/engine/butterfly.h"

namespace tessel::VARIANT::fourier {

enum Direction { Forward, Inverse };

template <class Value>
concept InOneRegister = requires(Value value) {
  value.parts;
};

template <class V>
struct Transform {
  TwiddlesOf<FactorFor<V>> twiddles;
  Signals<V> x, y;  // each holds the longest signals: x is the user's, y the transform's scratch

  // Transforms the values from(0) to from(n - 1) of every lane. All are read before the first coefficient is written:
  // both may have the same place. The coefficients may also stay in y.
  template <class From, class To>
  void forward(int n, From from, To to) const {
    if (n == 1) return transformFixed<1, V>(from, to);
    if (n == 2) return transformFixed<2, V>(from, to);
    for (int length = firstStage(n, from); length < n / 4; length *= 4) stageInPlace(n, length);
    butterflies(n / 4, y, to);
  }

  // The same with the opposite sign in the exponent. Neither of them divides by n.
  template <class From, class To>
  void inverse(int n, From from, To to) const {
    forward(
        n, [=](int i) { return swapped(from(i)); }, [=](int i, Complex<V> value) { to(i, swapped(value)); });
  }

 private:
  // Fills y with spectra whose length is n over a power of four, and returns that length.
  template <class From>
  int firstStage(int n, From from) const {
    if (n == 4) return firstStageOf<1>(n, from);
    if (n == 8) return firstStageOf<2>(n, from);
    if (n == 16) return firstStageOf<4>(n, from);
    // Radix 16 pays only where each value takes a single register.
    constexpr int EvenLength = InOneRegister<Complex<V>> ? 16 : 4;
    return orderOf(n) % 2 ? firstStageOf<8>(n, from) : firstStageOf<EvenLength>(n, from);
  }

  // The spectrum of the values i, i + count, i + 2 count and so on goes to the bit-reversed place of i.
  template <int length, class From>
  [[gnu::flatten]] int firstStageOf(int n, From from) const {
    const int count = n / length, surplusBits = orderOf(twiddles.length) - orderOf(n);
    const auto* const table = twiddles.table;
    Complex<V>* const spectra = y.values;
    for (int i = 0; i < count; ++i)
      transformFixed<length, V>(from, Signals<V>{spectra + (table[i].reversed >> surplusBits)}, i, count);
    return length;
  }

  [[gnu::noinline]] void stageInPlace(int n, int length) const {
    for (Signals<V> four = y; four.values != y.values + n; four.values += 4 * length) butterflies(length, four, four);
  }

  // Combines four spectra of this length into one. They lie in bit-reversed order: first that of the values 4 i, then
  // those of 4 i + 2, 4 i + 1 and 4 i + 3.
  template <class To>
  [[gnu::flatten]] void butterflies(int length, Signals<V> from, To to) const {
    const int stride = twiddles.length >> orderOf(4 * length);
    const auto* w = twiddles.table;
    for (int k = 0; k < length; ++k, w += stride) {
      const Complex<V> b = from(k + 2 * length) * w->w1, d = from(k + 3 * length) * w->w3;
      const Complex<V> c = from(k + length) * w->w2;
      butterfly(from(k), b, c, d, to, k, length);
    }
  }
};

}  // namespace tessel::VARIANT::fourier
