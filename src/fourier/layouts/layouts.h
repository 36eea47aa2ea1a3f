// A layout says where the values of a caller's complex signal lie. read<n>(i) and write<n>(i, run) move the run of n
// values from value i on, which is a multiple of n. exchanged() is the same signal with its real and imaginary parts
// exchanged: the forward transform between two such signals is the inverse one.
#pragma once
#include "fourier/engine/transform.h"
#include "fourier/layouts/runs.h"

namespace tessel::VARIANT::fourier {

// Real and imaginary parts in turn.
template <class T, bool imaginaryFirst = false>
struct Interleaved {
  T* parts;

  T* re(int i) const { return parts + 2 * i + imaginaryFirst; }
  T* im(int i) const { return parts + 2 * i + !imaginaryFirst; }

  template <int n>
  Run<n> read(int i) const {
    const Run<n> run = loadRun<n>(parts + 2 * i);
    return imaginaryFirst ? swapped(run) : run;
  }
  template <int n>
  void write(int i, Run<n> run) const {
    storeRun<n>(parts + 2 * i, imaginaryFirst ? swapped(run) : run);
  }

  Interleaved<T, !imaginaryFirst> exchanged() const { return {parts}; }
};

// Real and imaginary parts lie apart, each at place(i) of its array. Those of a run are neighbours.
template <class T, class Place>
struct Split {
  T *realParts, *imaginaryParts;
  Place place;

  T* re(int i) const { return realParts + place(i); }
  T* im(int i) const { return imaginaryParts + place(i); }

  template <int n>
  Run<n> read(int i) const {
    return loadRun<n>(re(i), im(i));
  }
  template <int n>
  void write(int i, Run<n> run) const {
    storeRun<n>(re(i), im(i), run);
  }

  Split exchanged() const { return {imaginaryParts, realParts, place}; }
};

template <class T>
inline auto planar(T* re, T* im) {
  return Split{re, im, [](int i) { return i; }};
}

// FftSplit4Layout: four real parts, then their imaginary parts. The signal begins with value `first` of the array.
template <class T>
inline auto split4(T* parts, int first = 0) {
  return Split{parts, parts + 4, [first](int i) { return (first + i) + ((first + i) & ~3); }};
}

// A column of an image, whose rows are so many floats apart. It is only read.
struct Column {
  const float *realParts, *imaginaryParts;
  int stride;

  const float* re(int i) const { return realParts + i * stride; }
  const float* im(int i) const { return imaginaryParts + i * stride; }

  template <int n>
  Run<n> read(int i) const {
    const auto partAt = [*this, i](int j) { return load(j % 2 ? im(i + j / 2) : re(i + j / 2)); };
    if constexpr (n == 1) return {partAt(0), partAt(1)};
    else return {vectorOf<2 * n>(partAt)};
  }

  Column exchanged() const { return {imaginaryParts, realParts, stride}; }
};

// Value i, as bits: the x87 unit would quiet signalling NaNs.
template <class Source, class Destination>
inline void copyValue(int i, Source source, Destination destination) {
  storeAs<uint32_t>(destination.re(i), load<uint32_t>(source.re(i)));
  storeAs<uint32_t>(destination.im(i), load<uint32_t>(source.im(i)));
}

// What a forward transform must read or write to go in this direction.
template <Direction direction, class Signal>
inline auto directed(Signal signal) {
  if constexpr (direction == Forward) return signal;
  else return signal.exchanged();
}

}  // namespace tessel::VARIANT::fourier
