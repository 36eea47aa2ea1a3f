// Matrices as callers hand them over: at any address, with any number of bytes between rows and between columns.
#pragma once
#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT::matrix {

// A double at any address. Templates forget the difference, so those of the standard library must not get hold of one.
using Number = Unaligned<double>::type;

constexpr bool isValidStride(ptrdiff_t bytes) { return bytes > 0 && bytes % sizeof(double) == 0; }

// One row or one column.
template <class T>
struct Line {
  using Element = typename Unaligned<T>::type;

  T* first;
  ptrdiff_t stride;  // in bytes

  T* address(int i) const { return Rows<T>{first, stride}[i]; }
  Element& operator[](int i) const { return *static_cast<Element*>(address(i)); }

  operator Line<const T>() const { return {first, stride}; }
};

template <class T>
struct Matrix {
  T* first;
  ptrdiff_t down, across = sizeof(T);  // in bytes

  Line<T> operator[](int i) const { return {Rows<T>{first, down}[i], across}; }
  Matrix transposed() const { return {first, across, down}; }

  bool hasValidStrides() const { return isValidStride(down) && isValidStride(across); }
};

// Calls body.operator()<V>(j) for vectors V that cover the elements from j to end - 1, each of them once. The narrow
// ones come first: as a row shrinks from the left, no load then straddles two stores of the pass before.
template <int width = 1, class Body>
[[gnu::always_inline]] inline void inVectors(int j, int end, Body body) {
  if constexpr (width == lanes<double>) {
    for (; j < end; j += width) body.template operator()<Vector<double>>(j);
  } else {
    const int taken = (end - j) & width;
    if (taken) body.template operator()<Vector<double, width>>(j);
    inVectors<2 * width>(j + taken, end, body);
  }
}

inline void copy(Line<const double> from, Number* to, int count) {
  if (from.stride == sizeof(double))
    inVectors(0, count, [=]<class V>(int j) { storeAs<V>(to + j, load<V>(from.first + j)); });
  else
    for (int j = 0; j < count; ++j) to[j] = from[j];
}

inline void exchange(Number* a, Number* b, int count) {
  inVectors(0, count, [=]<class V>(int j) {
    const V former = load<V>(a + j);
    storeAs<V>(a + j, load<V>(b + j));
    storeAs<V>(b + j, former);
  });
}

}  // namespace tessel::VARIANT::matrix
