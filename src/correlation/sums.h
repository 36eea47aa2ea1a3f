// Sums, means and norms of images. Integers are summed up exactly, floats in double precision.
#pragma once
#include <array>
#include <climits>

#include "core/arithmetic.h"
#include "core/image.h"
#include "core/packing.h"

namespace tessel::VARIANT {
namespace correlation {

template <class V>
inline ElementOf<V> laneOf(V v, int i) {
  // A vector of one lane is a plain number, which has no subscript.
  if constexpr (SeveralLanes<V>) return v[i];
  else return v;
}

// ---- Running sums: add() takes `count` neighbours, each into a sum of its own, up to `rounds` times ----

// Two neighbours make a lane of twice their width.
template <class T>
class IntegerSums {
  using Pairs = Vector<std::conditional_t<sizeof(T) == 1, uint16_t, int32_t>>;
  static constexpr int bits = 8 * sizeof(T);

 public:
  // The sums just fit: 256 times 255 is 65280, below 2^16, and 65536 times -32768 is -2^31, the
  // least int32_t.
  static constexpr int count = 2 * lanesOf<Pairs>, rounds = 1 << bits;

  void add(const T* from) {
    const Pairs pairs = load<Pairs>(from);
    // The left shift pushes out the odd neighbour, and the right shift brings the even one back
    // with its sign: -2 and 3 load as 0x0003fffe and give -2 here, 3 below. A lone uint16_t is
    // shifted as an int, so without the cast the odd one would survive.
    even_ += Pairs(pairs << bits) >> bits;
    odd_ += pairs >> bits;
  }
  double operator[](int i) const { return laneOf(i % 2 ? odd_ : even_, i / 2); }

 private:
  Pairs even_{}, odd_{};
};

// Of floats (power 1) or their squares (power 2).
template <int power>
class FloatSums {
  using Doubles = Vector<double>;
  static constexpr int half = lanes<double>;

 public:
  // Doubles are far from overflow here, so this is just the most that room_ can count.
  static constexpr int count = 2 * half, rounds = INT_MAX;

  void add(const float* from) {
    low_ = plus(low_, widened<double>(from));
    high_ = plus(high_, widened<double>(from + half));
  }
  double operator[](int i) const { return laneOf(i < half ? low_ : high_, i % half); }

 private:
  // The square of a float fits into a double without rounding or overflow.
  static Doubles plus(Doubles sums, Doubles x) { return power == 2 ? multiplyAdd(x, x, sums) : sums + x; }

  Doubles low_{}, high_{};
};

// ---- Images ----

// Sums up rows in blocks of whole pixels, and empties the running sums before they overflow.
template <class L, class Sums>
class ChannelSums {
  // A block must hold whole pixels, so that a sample's place in it gives its channel. Three parts
  // make it divisible by 3, and two make it at least 4 samples long even with one lane to a
  // vector.
  static constexpr int parts = L::samples == 3 ? 3 : 2, block = parts * Sums::count;

 public:
  template <class T>
  void addRow(const T* row, size_t count) {
    addBlocks(row, count / block);
    // The rest is padded with zeros, which add nothing, so that no sample past the row's end is
    // read. With blocks of 32, a row of 70 samples gives two blocks, then 6 samples and 26 zeros.
    if (const size_t rest = count % block) {
      T last[block] = {};
      std::memcpy(last, row + count - rest, rest * sizeof(T));
      addBlocks(last, 1);
    }
  }

  void report(double* sums) {
    collect();
    // If L has fewer channels than samples, the totals of the others are left out.
    for (int i = 0; i < L::channels; ++i) store(sums + i, totals_[i]);
  }

 private:
  template <class T>
  void addBlocks(const T* from, int blocks) {
    while (blocks > 0) {
      // The room left carries over from row to row, as the running sums do. Starting from empty
      // sums, 600 blocks of bytes run as 256, 256 and 88, and leave room for 168.
      const int run = std::min(blocks, room_);
      auto inRegisters = running_;
      for (int i = 0; i < run; ++i, from += block)
        for (int part = 0; part < parts; ++part) inRegisters[part].add(from + part * Sums::count);
      // The local copy can stay in registers during the loop, but collect reads the member, so it
      // must be written back first.
      running_ = inRegisters;
      blocks -= run;
      room_ -= run;
      if (room_ == 0) collect();
    }
  }

  void collect() {
#pragma GCC unroll 96
    // With 16 sums to a part and 3 samples to a pixel, i = 17 is sum 1 of part 1 and belongs to
    // channel 17 % 3 = 2. Totals of integers are exact up to 2^53.
    for (int i = 0; i < block; ++i) totals_[i % L::samples] += running_[i / Sums::count][i % Sums::count];
    running_ = {};
    room_ = Sums::rounds;
  }

  std::array<Sums, parts> running_{};
  int room_ = Sums::rounds;
  double totals_[L::samples] = {};
};

// One sum for each channel.
template <class L, class Sums, class T>
void sumUp(Image<const T> image, double* sums) {
  ChannelSums<L, Sums> channels;
  for (int y = 0; y < image.height; ++y) channels.addRow(image[y], size_t(image.width) * L::samples);
  channels.report(sums);
}

template <int power>
inline double sumOfPowers(Image<const float> image) {
  double sum;
  sumUp<C1, FloatSums<power>>(image, &sum);
  return sum;
}

template <class T, class L>
void sumsOf(const T* src, int32_t srcStep, int32_t width, int32_t height, double* sums) {
  // Named, so that it lives until the sums are stored.
  const DefaultArithmetic arithmetic;
  using Sums = std::conditional_t<std::is_integral_v<T>, IntegerSums<T>, FloatSums<1>>;
  sumUp<L, Sums, T>({src, srcStep, {width, height}}, sums);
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
  // The area is computed in double, as width * height may exceed an int32_t.
  store(mean, correlation::sumOfPowers<1>({src, srcStep, {width, height}}) / (double(width) * height));
  return StatusOk;
}

inline Status ImageL2Norm32f(const float* src, int32_t srcStep, int32_t width, int32_t height, double* norm,
                             int32_t /* hint */) {
  if (const Status status = checkArguments(src && norm, {width, height}, srcStep > 0)) return status;
  const DefaultArithmetic arithmetic;
  // Pixels 3 and 4 give the root of 9 + 16, which is 5.
  store(norm, std::sqrt(correlation::sumOfPowers<2>({src, srcStep, {width, height}})));
  return StatusOk;
}

}  // namespace tessel::VARIANT
