// Exact sums of 16-bit pixels and a SmallKernel, two taps at a time: one instruction multiplies a pair of pixels with a
// pair of taps and adds the products. The two kinds differ in how they come by their pairs of pixels.
#pragma once
#include "filter/linear/sums.h"

namespace tessel::VARIANT::linear {

using Integers = Vector<int32_t>;

// The instruction takes signed numbers: unsigned pixels are counted from the middle of their range. The sums start
// with what that leaves out.
template <class T>
constexpr T Origin = std::is_signed_v<T> ? 0 : 32768;

template <class T>
inline Vector<T> loadFromOrigin(const T* pixels) {
  return load<Vector<T>>(pixels) ^ Origin<T>;
}

// The taps of a line's first two pixels, as the halves of every lane: of the four halves in memory, 2 and 0.
template <class T>
inline Integers firstPair(const Line<T, int32_t>& line) {
  const int32_t* const taps = line.tapsEnd - 2;
  if constexpr (sizeof(Vector<T>) == 32) {
    const auto halves = Vector<T>(spread<Vector<int64_t, lanes<T> / 4>>(load<int64_t>(taps)));
    return Integers(shuffle(halves, halves, [](int j) { return j / 8 * 8 + (j % 2 ? 0 : 2); }));
  } else {
    const __m128i pair = _mm_shufflelo_epi16(loadLowest<8>(taps), _MM_SHUFFLE(0, 0, 0, 2));
    return spread<Integers>(_mm_cvtsi128_si32(pair));
  }
}

// A zero and the tap of its first pixel.
template <class T>
inline Integers zeroAndFirst(const Line<T, int32_t>& line) {
  return Integers(spread<Vector<uint32_t>>(line.tap()) << 16);
}

// For regions that are narrower than a vector of pixels.
using SingleSums = Sums<int32_t, 1>;

// For any line: the vectors of two of its pixels are interleaved.
template <class T, int vectors = 2>
class PairSums {
 public:
  using Sum = int32_t;
  static constexpr int windows = vectors * lanes<T>;
  using Narrower = std::conditional_t<(vectors > 1), PairSums<T, 1>, SingleSums>;

  void startFor(const SmallKernel& kernel) {
    for (int i = 0; i < vectors; ++i) low_[i] = high_[i] = spread<Integers>(Origin<T> * kernel.total);
  }

  void add(Line<T, int32_t> line, const SmallKernel&) {
    for (; line.length >= 2; line.skip(2)) addPairs(line.pixels, advanced(line.pixels, line.distance), firstPair(line));
    if (line.length > 0) addPairs(line.pixels, line.pixels, zeroAndFirst(line));
  }

  template <class To, class Finish>
  void storeTo(To* to, const Finish& finish) const {
    for (int i = 0; i < vectors; ++i) storeInOrder(to + i * lanes<T>, finish(low_[i]), finish(high_[i]));
  }

 private:
  void addPairs(const T* first, const T* second, Integers taps) {
    for (int i = 0; i < vectors; ++i) {
      const auto a = loadFromOrigin(first + i * lanes<T>), b = loadFromOrigin(second + i * lanes<T>);
      low_[i] += multiplyPairs(interleaved<0>(a, b), taps);
      high_[i] += multiplyPairs(interleaved<1>(a, b), taps);
    }
  }

  Integers low_[vectors], high_[vectors];
};

// For lines of two or more pixels that are neighbours in memory. A vector holds the pairs of the even windows as it is,
// and the one a pixel further on those of the odd windows.
template <class T, int vectors = 2>
class NeighbourSums {
 public:
  static constexpr int windows = vectors * lanes<T>;
  using Narrower = std::conditional_t<(vectors > 1), NeighbourSums<T, 1>, SingleSums>;

  void startFor(const SmallKernel& kernel) {
    for (int i = 0; i < vectors; ++i) even_[i] = odd_[i] = spread<Integers>(Origin<T> * kernel.total);
  }

  void add(Line<T, int32_t> line, const SmallKernel&) {
    line.distance = sizeof(T);  // as it is, but now the compiler knows
    do {
      addPairs(line.pixels, firstPair(line));
      line.skip(2);
    } while (line.length >= 2);
    if (line.length > 0) addPairs(line.pixels - 1, zeroAndFirst(line));  // nothing beyond the line is read
  }

  template <class To, class Finish>
  void storeTo(To* to, const Finish& finish) const {
    for (int i = 0; i < vectors; ++i) {
      const auto even = finish(even_[i]), odd = finish(odd_[i]);
      storeInOrder(to + i * lanes<T>, interleaved<0>(even, odd), interleaved<1>(even, odd));
    }
  }

 private:
  void addPairs(const T* pixels, Integers taps) {
    for (int i = 0; i < vectors; ++i) {
      even_[i] += multiplyPairs(loadFromOrigin(pixels + i * lanes<T>), taps);
      odd_[i] += multiplyPairs(loadFromOrigin(pixels + i * lanes<T> + 1), taps);
    }
  }

  Integers even_[vectors], odd_[vectors];
};

}  // namespace tessel::VARIANT::linear
