// The sums of a block of neighbouring windows, which stay in registers from the first tap to the last.
//
// Each kind of sums says how many windows it has and which kind is narrower, starts for a kernel, adds a line of its
// windows at a time, and stores itself through a function that finishes each vector. A narrower kind computes the same
// numbers, bit for bit.
#pragma once
#include "filter/linear/kernel.h"
#include "filter/linear/store.h"

namespace tessel::VARIANT::linear {

// A row of a window, or its only column: pixels at equal distances, and the taps that they meet.
template <class T, class Tap>
struct Line {
  const T* pixels;
  ptrdiff_t distance;  // in bytes
  const Tap* tapsEnd;
  int length;

  Tap tap() const { return tapsEnd[-1]; }  // of the first pixel

  void skip(int count) {
    pixels = advanced(pixels, count * distance);
    tapsEnd -= count;
    length -= count;
  }
};

// Whether a product may be added before it is rounded, in variants that can.
enum class Products { Fused, Rounded };

// Numbers of type S, a tap at a time. Six vectors leave two of the eight registers to the tap and the pixels.
template <class S, int vectors = 6, int n = lanes<S>, Products products = Products::Fused>
class Sums {
 public:
  using Sum = S;
  static constexpr int windows = vectors * n;
  using Narrower = std::conditional_t<(vectors > 1), Sums<S, vectors / 2, n, products>,
                                      Sums<S, 1, (n * sizeof(S) > 16 ? n / 2 : 1), products>>;
  using Unfused = Sums<S, vectors, n, Products::Rounded>;

  template <class AnyKernel>
  void startFor(const AnyKernel&) {}

  template <class From>
  void startFrom(const From* earlier) {
    for (int i = 0; i < vectors; ++i) sums_[i] = widened<S, n>(earlier + i * n);
  }

  // Whole taps for 8-bit pixels have 16 bits. A widened pixel is a pair with a zero, which multiplies fastest.
  template <class T>
  void add(const T* pixels, S tap) {
    const V taps = spread<V>(tap);
    for (int i = 0; i < vectors; ++i) {
      const V values = widened<S, n>(pixels + i * n);
      if constexpr (std::is_integral_v<S> && sizeof(T) == 1 && n > 1) sums_[i] += V(multiplyPairs(values, taps));
      else if constexpr (products == Products::Fused) sums_[i] = multiplyAdd(values, taps, sums_[i]);
      else sums_[i] += values * taps;
    }
  }

  template <class T, class Tap, class AnyKernel>
  void add(Line<T, Tap> line, const AnyKernel& kernel) {
    const Tap* const tapsBegin = line.tapsEnd - line.length;
    do {
      add(line.pixels, S(kernel.valueOf(line.tap())));
      line.skip(1);
    } while (line.tapsEnd != tapsBegin);
  }

  // A copy of `finish` is read once; the original would be read anew after every store.
  template <class To, class Finish>
  void storeTo(To* to, Finish finish) const {
    constexpr bool packsTwoIntoOne = sizeof(To) == 2 && 2 * n == lanes<To> && vectors % 2 == 0;
    if constexpr (packsTwoIntoOne) {
      for (int i = 0; i < vectors; i += 2) store(to + i * n, narrowed<To>(finish(sums_[i]), finish(sums_[i + 1])));
    } else {
      for (int i = 0; i < vectors; ++i) storeLanes(to + i * n, finish(sums_[i]));
    }
  }

 private:
  using V = Vector<S, n>;

  V sums_[vectors] = {};
};

// A kernel that is summed in parts of so many taps.
template <class AnyKernel>
struct KernelInParts : AnyKernel {
  int tapsInPart;
};

// For more products than one Part takes well: integers overflow in the end, and the roundings of floats pile up until
// even a flat image comes out darker or brighter. So each part is summed by itself, and the total has double precision.
template <class Part>
class SumsOfParts {
 public:
  static constexpr int windows = Part::windows;
  using Narrower = SumsOfParts<typename Part::Narrower>;

  template <class AnyKernel>
  void startFor(const KernelInParts<AnyKernel>& kernel) {
    part_ = {};
    part_.startFor(kernel);
    room_ = kernel.tapsInPart;
  }

  template <class T, class Tap, class AnyKernel>
  void add(Line<T, Tap> line, const KernelInParts<AnyKernel>& kernel) {
    while (line.length > 0) {
      Line<T, Tap> piece = line;
      piece.length = std::min(line.length, room_);
      part_.add(piece, kernel);
      line.skip(piece.length);
      room_ -= piece.length;
      if (room_ == 0) {
        addPart();
        startFor(kernel);
      }
    }
  }

  template <class To, class Finish>
  void storeTo(To* to, const Finish& finish) {
    addPart();
    for (int i = 0; i < vectors; ++i) storeLanes(to + i * n, finish(totals_[i]));
  }

 private:
  static constexpr int n = std::min(windows, lanes<double>), vectors = windows / n;

  void addPart() {
    typename Part::Sum sums[windows];
    part_.storeTo(sums, [](auto v) { return v; });
    for (int i = 0; i < vectors; ++i) totals_[i] += widened<double, n>(sums + i * n);
  }

  Part part_;
  int room_;  // for so many more taps
  Vector<double, n> totals_[vectors] = {};
};

}  // namespace tessel::VARIANT::linear
