// Images as callers hand them over: rows at any address, any number of bytes apart. Their elements need not be aligned,
// so they are read and written with load() and store().
#pragma once
#include "core/variant.h"

namespace tessel::VARIANT {

template <class T>
inline T* advanced(T* pointer, ptrdiff_t bytes) {
  return reinterpret_cast<T*>(reinterpret_cast<uintptr_t>(pointer) + bytes);
}

template <class T>
struct Rows {
  T* first;
  ptrdiff_t step;  // in bytes

  // Addresses wrap where an image reaches over more than half of the address space; signed products must not.
  T* operator[](int y) const { return advanced(first, ptrdiff_t(size_t(y) * size_t(step))); }

  // The same rows, from element x of row y on.
  Rows from(int x, int y) const { return {(*this)[y] + x, step}; }

  template <class Other>
  Rows<Other> as() const {
    return {reinterpret_cast<Other*>(first), step};
  }
  operator Rows<const T>() const { return {first, step}; }
};

template <class T>
struct Image : Rows<T> {
  int width, height;  // in pixels

  Image(Rows<T> rows, ImageSize size) : Rows<T>(rows), width(size.width), height(size.height) {}
  Image(T* first, ptrdiff_t step, ImageSize size) : Image({first, step}, size) {}

  ImageSize size() const { return {width, height}; }

  template <class Other>
  Image<Other> as() const {
    return {Rows<T>::template as<Other>(), size()};
  }
  operator Image<const T>() const { return as<const T>(); }
};

// A pixel of so many samples, of which the first ones are channels that an operation works on.
template <int Samples, int Channels = Samples>
struct Layout {
  static constexpr int samples = Samples, channels = Channels;
  static constexpr bool keepsFourth = Channels < Samples;
};
using C1 = Layout<1>;
using C3 = Layout<3>;
using C4 = Layout<4>;
using AC4 = Layout<4, 3>;

// ---- What checks are made of ----

constexpr bool isEmpty(ImageSize size) { return size.width < 1 || size.height < 1; }

constexpr int64_t areaOf(ImageSize size) { return int64_t(size.width) * size.height; }

constexpr bool isInside(AnchorPoint anchor, ImageSize mask) {
  return anchor.x >= 0 && anchor.x < mask.width && anchor.y >= 0 && anchor.y < mask.height;
}

// Whether a step leaves room for a row of so many elements.
template <class T>
constexpr bool holdsRow(int32_t step, int64_t elements) {
  return step >= elements * int64_t(sizeof(T));
}

// The usual order of checks: pointers, sizes, steps.
constexpr Status checkArguments(bool pointersGiven, ImageSize size, bool stepsFit = true) {
  if (!pointersGiven) return StatusNullPointer;
  if (isEmpty(size)) return StatusBadSize;
  return stepsFit ? StatusOk : StatusBadStep;
}

constexpr Status checkArguments(bool pointersGiven, int32_t count) { return checkArguments(pointersGiven, {count, 1}); }

}  // namespace tessel::VARIANT
