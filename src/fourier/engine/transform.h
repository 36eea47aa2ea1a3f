// The Fourier transform of as many signals as a vector has lanes. Their length is a power of two. Short transforms of
// values that lie far apart come first; then each pass joins four spectra into one, in place. Everything else, be it
// scaling, packing or another layout, is a reader or a writer around this.
#pragma once
#include "fourier/engine/butterfly.h"

namespace tessel::VARIANT::fourier {

enum Direction { ToSpectrum, FromSpectrum };

template <class Value>
concept InOneRegister = requires(Value value) {
  value.parts;
};

template <class V>
struct Transform {
  TwiddlesOf<FactorFor<V>> turns;
  Signals<V> x, y;  // room for the longest signals: x is the user's, the transform works in y

  // Turns the values from(0) to from(n - 1) of every lane into coefficients. All are read before the first is written:
  // both may have the same place. The coefficients may also stay in y.
  template <class From, class To>
  void forward(int n, From from, To to) const {
    if (n == 1) return transformFixed<1, V>(from, to);
    if (n == 2) return transformFixed<2, V>(from, to);
    for (int length = begin(n, from); length < n / 4; length *= 4) joinInPlace(n, length);
    join(n / 4, y, to);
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
  int begin(int n, From from) const {
    if (n == 4) return beginWith<1>(n, from);
    if (n == 8) return beginWith<2>(n, from);
    if (n == 16) return beginWith<4>(n, from);
    // Sixteen values at once pay only where each takes a single register.
    constexpr int EvenLength = InOneRegister<Complex<V>> ? 16 : 4;
    return orderOf(n) % 2 ? beginWith<8>(n, from) : beginWith<EvenLength>(n, from);
  }

  // The spectrum of the values i, i + count, i + 2 count and so on goes where the bits of i point, back to front.
  template <int length, class From>
  [[gnu::flatten]] int beginWith(int n, From from) const {
    const int count = n / length, surplusBits = orderOf(turns.length) - orderOf(n);
    const auto* const table = turns.table;
    Complex<V>* const spectra = y.values;
    for (int i = 0; i < count; ++i)
      transformFixed<length, V>(from, Signals<V>{spectra + (table[i].reversed >> surplusBits)}, i, count);
    return length;
  }

  [[gnu::noinline]] void joinInPlace(int n, int length) const {
    for (Signals<V> four = y; four.values != y.values + n; four.values += 4 * length) join(length, four, four);
  }

  // Makes one spectrum of four that have this length: those of the values 4 i, 4 i + 2, 4 i + 1 and 4 i + 3.
  template <class To>
  [[gnu::flatten]] void join(int length, Signals<V> from, To to) const {
    const int stride = turns.length >> orderOf(4 * length);
    const auto* w = turns.table;
    for (int k = 0; k < length; ++k, w += stride) {
      const Complex<V> b = from(k + 2 * length) * w->once, d = from(k + 3 * length) * w->thrice;
      const Complex<V> c = from(k + length) * w->twice;
      butterfly(from(k), b, c, d, to, k, length);
    }
  }
};

}  // namespace tessel::VARIANT::fourier
