// The last step of a filter that works row by row: its whole sums become pixels. Nothing is checked.
#pragma once
#include "core/arithmetic.h"
#include "core/channels.h"
#include "filter/linear/quotients.h"
#include "filter/linear/store.h"

namespace tessel::VARIANT {
namespace linear {

// Any factor, in single precision. A NaN gives 0.
template <class T>
struct TimesFactor {
  float factor;

  template <class V>
  auto operator()(V sums) const {
    const auto products = asFloats(asFloats(sums) * factor);
    return nearestPixels<T>(products == products ? products : 0);
  }
};

template <class T, class Finish>
void packRow(const int32_t* sums, int count, T* dst, Finish finish) {
  forEachVector<int32_t>(count, [=]<class V>(int x) { storeLanes(dst + x, finish(load<V>(sums + x))); });
}

// Divides by 2^shift, with halves to the even integer. With a shift of 0 it multiplies by the scale instead, and rounds
// as the caller's thread does. Both saturate.
template <class T>
void scalePack(const int32_t* sums, int count, T* dst, float scale, int shift) {
  if (shift) return packRow(sums, count, dst, RoundingShift{shift});
  const ArithmeticWithCallersRounding arithmetic;
  packRow(sums, count, dst, TimesFactor<T>{scale});
}

// What becomes of the samples after the last whole pixel.
enum class LastPart { Left, Written };

// Like scalePack(), for pixels of four samples, of which the fourth keeps its value.
template <class T, LastPart lastPart>
void scalePackColours(const int32_t* sums, int count, T* dst, float scale, int shift) {
  const int rest = count % AC4::samples, whole = count - rest;
  T all[1024];
  for (int x = 0, length; x < whole; x += length) {
    length = std::min<int>(std::size(all), whole - x);
    scalePack(sums + x, length, all, scale, shift);
    copyColours(all, dst + x, length);
  }
  if (lastPart == LastPart::Written) scalePack(sums + whole, rest, dst + whole, scale, shift);
}

}  // namespace linear

constexpr auto FilterScalePackKernel_8u = linear::scalePack<uint8_t>;
constexpr auto FilterScalePackKernel_8u_AC4 = linear::scalePackColours<uint8_t, linear::LastPart::Left>;
constexpr auto FilterScalePackKernel_16s_AC4 = linear::scalePackColours<int16_t, linear::LastPart::Written>;

}  // namespace tessel::VARIANT
