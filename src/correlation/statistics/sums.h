// Sums, means and norms of images. Integers are summed up exactly, floats in double precision.
#pragma once
#include <climits>

#include "core/arithmetic.h"
#include "core/image.h"
#include "core/packing.h"

namespace tessel::VARIANT {
namespace correlation {

template <class V>
inline ElementOf<V> laneOf(V v, int i) {
  if constexpr (SeveralLanes<V>) return v[i];
  else return v;
}

// ---- Accumulators: add() takes `count` neighbours, each into a sum of its own, `rounds` times without overflow ----

// Two neighbours are loaded as one lane of twice their width, and shifts take them apart.
template <class T>
class IntegerSums {
  using Pairs = Vector<std::conditional_t<sizeof(T) == 1, uint16_t, int32_t>>;
  static constexpr int bits = 8 * sizeof(T);

 public:
  using Total = int64_t;
  static constexpr int count = 2 * lanesOf<Pairs>, rounds = 1 << bits;

  void add(const T* from) {
    const Pairs pairs = load<Pairs>(from);
    even_ += Pairs(pairs << bits) >> bits;
    odd_ += pairs >> bits;
  }
  Total operator[](int i) const { return laneOf(i % 2 ? odd_ : even_, i / 2); }

 private:
  Pairs even_{}, odd_{};
};

// Of floats (power 1) or their squares (power 2).
template <int power>
class FloatSums {
  using Doubles = Vector<double>;
  static constexpr int half = lanes<double>;

 public:
  using Total = double;
  static constexpr int count = 2 * half, rounds = INT_MAX;

  void add(const float* from) {
    low_ = plus(low_, widened<double>(from));
    high_ = plus(high_, widened<double>(from + half));
  }
  Total operator[](int i) const { return laneOf(i < half ? low_ : high_, i % half); }

 private:
  static Doubles plus(Doubles sums, Doubles x) { return power == 2 ? multiplyAdd(x, x, sums) : sums + x; }

  Doubles low_{}, high_{};
};

// ---- Images ----

// Accumulators for a block of whole pixels. There are several, so that an addition need not wait for the one before.
template <class Pixel, class Sums>
class BlockSums {
  static constexpr int parts = Pixel::samples == 3 ? 3 : 2;

 public:
  static constexpr int count = parts * Sums::count;

  template <class T>
  void add(const T* from) {
    for (int part = 0; part < parts; ++part) parts_[part].add(from + part * Sums::count);
  }

  void flushInto(typename Sums::Total* totals) {
#pragma GCC unroll 96
    for (int i = 0; i < count; ++i) totals[i % Pixel::samples] += parts_[i / Sums::count][i % Sums::count];
    for (Sums& part : parts_) part = {};
  }

 private:
  Sums parts_[parts];
};

// One sum for each channel. The accumulators are flushed into the totals before they overflow.
template <class Pixel, class Sums, class T>
[[gnu::flatten]] void sumUp(Image<const T> image, double* sums) {
  constexpr int block = BlockSums<Pixel, Sums>::count;
  BlockSums<Pixel, Sums> accumulators;
  typename Sums::Total totals[Pixel::samples] = {};
  int roundsLeft = Sums::rounds;
  const auto add = [&](const T* from, int blocks) {
    while (blocks > 0) {
      const int run = std::min(blocks, roundsLeft);
      for (const T* const end = from + size_t(run) * block; from != end; from += block) accumulators.add(from);
      blocks -= run;
      if ((roundsLeft -= run) > 0) continue;
      accumulators.flushInto(totals);
      roundsLeft = Sums::rounds;
    }
  };

  const size_t count = size_t(image.width) * Pixel::samples, rest = count % block;
  for (int y = 0; y < image.height; ++y) {
    add(image[y], count / block);
    if (rest == 0) continue;
    T last[block] = {};
    std::memcpy(last, image[y] + count - rest, rest * sizeof(T));
    add(last, 1);
  }
  accumulators.flushInto(totals);
  for (int i = 0; i < Pixel::channels; ++i) store(sums + i, double(totals[i]));
}

template <int power>
inline double sumOfPowers(Image<const float> image) {
  double sum;
  sumUp<C1, FloatSums<power>>(image, &sum);
  return sum;
}

template <class T, class Pixel>
void sumsOf(const T* src, int32_t srcStep, int32_t width, int32_t height, double* sums) {
  const DefaultArithmetic arithmetic;
  using Sums = std::conditional_t<std::is_integral_v<T>, IntegerSums<T>, FloatSums<1>>;
  sumUp<Pixel, Sums, T>({src, srcStep, {width, height}}, sums);
}

}  // namespace correlation

// ---- By name ----

constexpr auto ImageSumKernel_8u_C1 = correlation::sumsOf<uint8_t, C1>;
constexpr auto ImageSumKernel_8u_C3 = correlation::sumsOf<uint8_t, C3>;
constexpr auto ImageSumKernel_8u_C4 = correlation::sumsOf<uint8_t, C4>;
constexpr auto ImageSumKernel_8u_AC4 = correlation::sumsOf<uint8_t, AC4>;
constexpr auto ImageSumKernel_16s_C1 = correlation::sumsOf<int16_t, C1>;
constexpr auto ImageSumKernel_16s_C3 = correlation::sumsOf<int16_t, C3>;
constexpr auto ImageSumKernel_16s_C4 = correlation::sumsOf<int16_t, C4>;
constexpr auto ImageSumKernel_16s_AC4 = correlation::sumsOf<int16_t, AC4>;
constexpr auto ImageSumKernel_32f_C1 = correlation::sumsOf<float, C1>;
constexpr auto ImageSumKernel_32f_C3 = correlation::sumsOf<float, C3>;
constexpr auto ImageSumKernel_32f_C4 = correlation::sumsOf<float, C4>;
constexpr auto ImageSumKernel_32f_AC4 = correlation::sumsOf<float, AC4>;

// The hints say how exact to be. They change nothing: sums in single precision would wait for memory just as long.

inline Status ImageSum32f(const float* src, int32_t srcStep, int32_t width, int32_t height, double* sum,
                          int32_t /* hint */) {
  if (const Status status = checkArguments(src && sum, {width, height})) return status;
  ImageSumKernel_32f_C1(src, srcStep, width, height, sum);
  return StatusOk;
}

inline Status ImageMean32f(const float* src, int32_t srcStep, int32_t width, int32_t height, double* mean,
                           int32_t /* hint */) {
  if (const Status status = checkArguments(src && mean, {width, height})) return status;
  const DefaultArithmetic arithmetic;
  store(mean, correlation::sumOfPowers<1>({src, srcStep, {width, height}}) / (double(width) * height));
  return StatusOk;
}

inline Status ImageL2Norm32f(const float* src, int32_t srcStep, int32_t width, int32_t height, double* norm,
                             int32_t /* hint */) {
  if (const Status status = checkArguments(src && norm, {width, height}, srcStep > 0)) return status;
  const DefaultArithmetic arithmetic;
  store(norm, std::sqrt(correlation::sumOfPowers<2>({src, srcStep, {width, height}})));
  return StatusOk;
}

}  // namespace tessel::VARIANT
