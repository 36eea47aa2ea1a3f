// Thresholds: elements beyond a limit are replaced, by the limit itself or by another value. Every result is one of
// these or the element, bit for bit.
#pragma once
#include <bit>

#include "core/arithmetic.h"
#include "correlation/elementwise/apply.h"

namespace tessel::VARIANT {
namespace correlation {

// Without vectors, elements are moved as integers, since the x87 unit would quiet signalling NaNs. They are numbers
// only to be compared.
template <class T>
using Stored = std::conditional_t<hasVectors, T, BitsOf<T>>;

template <class T, class V>
inline auto number(V stored) {
  return std::bit_cast<LanesLike<T, V>>(stored);
}

// One value for images of one channel, else an array with one for each channel.
template <class T, class Pixel>
using PerChannel = std::conditional_t<Pixel::samples == 1, T, const T*>;

template <class T, class Pixel>
using Constants = ChannelVectors<T, Pixel, Stored<T>>;

// dst = rule(i, src) for every vector, which is the i-th of its block.
template <class Pixel, class T, class Rule>
inline void applyRule(Image<const T> src, Rows<T> dst, Rule rule) {
  changeVectors<Pixel>(src.template as<const Stored<T>>(), dst.template as<Stored<T>>(),
                       [rule]<class V>(int i, V x, V) { return V(rule(i, x)); });
}

// ---- The kernels ----

// Where the two are equal or one is a NaN, the result is the threshold.
template <class T, class Pixel>
void clamp(const T* src, int32_t srcStep, T* dst, int32_t dstStep, int32_t width, int32_t height,
           PerChannel<T, Pixel> threshold, int32_t isGreater) {
  const DefaultArithmetic arithmetic;
  const Constants<T, Pixel> limits(threshold);
  const Image<const T> from(src, srcStep, {width, height});
  const auto lower = [=](int i, auto x) {
    if constexpr (hasVectors) return lesser(x, limits[i]);
    else return number<T>(x) < number<T>(limits[i]) ? x : limits[i];
  };
  const auto raise = [=](int i, auto x) {
    if constexpr (hasVectors) return greater(x, limits[i]);
    else return number<T>(x) > number<T>(limits[i]) ? x : limits[i];
  };
  if (isGreater) applyRule<Pixel, T>(from, {dst, dstStep}, lower);
  else applyRule<Pixel, T>(from, {dst, dstStep}, raise);
}

// A NaN is below every threshold, and every element is below a NaN.
template <class T, class Pixel, bool isGreater>
void toValueOneWay(const T* src, int32_t srcStep, T* dst, int32_t dstStep, int32_t width, int32_t height,
                   PerChannel<T, Pixel> threshold, PerChannel<T, Pixel> value) {
  const DefaultArithmetic arithmetic;
  const Constants<T, Pixel> limits(threshold), values(value);
  applyRule<Pixel, T>({src, srcStep, {width, height}}, {dst, dstStep}, [=](int i, auto x) {
    if constexpr (isGreater) return number<T>(limits[i]) < number<T>(x) ? values[i] : x;
    else return number<T>(limits[i]) <= number<T>(x) ? x : values[i];
  });
}

template <class T, class Pixel>
void toValue(const T* src, int32_t srcStep, T* dst, int32_t dstStep, int32_t width, int32_t height,
             PerChannel<T, Pixel> threshold, PerChannel<T, Pixel> value, int32_t isGreater) {
  const auto kernel = isGreater ? toValueOneWay<T, Pixel, true> : toValueOneWay<T, Pixel, false>;
  kernel(src, srcStep, dst, dstStep, width, height, threshold, value);
}

// An element that is beyond both thresholds, because the lower lies above the upper, becomes the bitwise OR of both
// values.
template <class T, class Pixel>
void twoSided(const T* src, int32_t srcStep, T* dst, int32_t dstStep, int32_t width, int32_t height,
              PerChannel<T, Pixel> upperThreshold, PerChannel<T, Pixel> upperValue, PerChannel<T, Pixel> lowerThreshold,
              PerChannel<T, Pixel> lowerValue) {
  const DefaultArithmetic arithmetic;
  const Constants<T, Pixel> upper(upperThreshold), high(upperValue), lower(lowerThreshold), low(lowerValue);
  applyRule<Pixel, T>({src, srcStep, {width, height}}, {dst, dstStep}, [=]<class V>(int i, V x) {
    using Bits = LanesLike<BitsOf<T>, V>;
    const auto isAbove = number<T>(upper[i]) < number<T>(x), isNotBelow = number<T>(lower[i]) <= number<T>(x);
    const V unlessBelow = isAbove ? V{} : x;
    return V(Bits(isNotBelow ? unlessBelow : low[i]) | Bits(isAbove ? high[i] : V{}));
  });
}

// Compares the bits as sign and magnitude: -0 is below +0 and a NaN lies beyond all numbers of its sign.
inline void toValueByBits(Image<const float> src, Rows<float> dst, float threshold, float value, bool isGreater) {
  const auto rank = [](auto bits) { return bits ^ (bits >> 31 & INT32_MAX); };
  const int32_t limit = rank(std::bit_cast<int32_t>(threshold)), replacement = std::bit_cast<int32_t>(value);
  applyRule<C1>(src.as<const int32_t>(), dst.as<int32_t>(), [=]<class V>(int, V bits) {
    const auto x = number<int32_t>(bits);
    return (isGreater ? rank(x) > limit : rank(x) < limit) ? replacement : x;
  });
}

}  // namespace correlation

// ---- By name ----

constexpr auto ThresholdClampKernel_8u_C1 = correlation::clamp<uint8_t, C1>;
constexpr auto ThresholdClampKernel_8u_C3 = correlation::clamp<uint8_t, C3>;
constexpr auto ThresholdClampKernel_8u_AC4 = correlation::clamp<uint8_t, AC4>;
constexpr auto ThresholdClampKernel_16s_C1 = correlation::clamp<int16_t, C1>;
constexpr auto ThresholdClampKernel_16s_C3 = correlation::clamp<int16_t, C3>;
constexpr auto ThresholdClampKernel_16s_AC4 = correlation::clamp<int16_t, AC4>;
constexpr auto ThresholdClampKernel_32f_C1 = correlation::clamp<float, C1>;
constexpr auto ThresholdClampKernel_32f_C3 = correlation::clamp<float, C3>;
constexpr auto ThresholdClampKernel_32f_AC4 = correlation::clamp<float, AC4>;
constexpr auto ThresholdClampKernel_32f_AC4Store3 = ThresholdClampKernel_32f_AC4;

constexpr auto ThresholdToValueKernel_8u_C1 = correlation::toValue<uint8_t, C1>;
constexpr auto ThresholdToValueKernel_8u_C3 = correlation::toValue<uint8_t, C3>;
constexpr auto ThresholdToValueKernel_8u_AC4 = correlation::toValue<uint8_t, AC4>;
constexpr auto ThresholdToValueKernel_16s_C1 = correlation::toValue<int16_t, C1>;
constexpr auto ThresholdToValueKernel_16s_C3 = correlation::toValue<int16_t, C3>;
constexpr auto ThresholdToValueKernel_16s_AC4 = correlation::toValue<int16_t, AC4>;
constexpr auto ThresholdToValueKernel_32f_C1 = correlation::toValue<float, C1>;
constexpr auto ThresholdToValueKernel_32f_C3 = correlation::toValue<float, C3>;
constexpr auto ThresholdToValueKernel_32f_AC4 = correlation::toValue<float, AC4>;

constexpr auto ThresholdToValueGreaterKernel_8u_C4 = correlation::toValueOneWay<uint8_t, C4, true>;
constexpr auto ThresholdToValueGreaterKernel_16s_C4 = correlation::toValueOneWay<int16_t, C4, true>;
constexpr auto ThresholdToValueGreaterKernel_32f_C4 = correlation::toValueOneWay<float, C4, true>;
constexpr auto ThresholdToValueLessKernel_8u_C4 = correlation::toValueOneWay<uint8_t, C4, false>;
constexpr auto ThresholdToValueLessKernel_16s_C4 = correlation::toValueOneWay<int16_t, C4, false>;
constexpr auto ThresholdToValueLessKernel_32f_C4 = correlation::toValueOneWay<float, C4, false>;

constexpr auto ThresholdTwoSidedKernel_8u_C1 = correlation::twoSided<uint8_t, C1>;
constexpr auto ThresholdTwoSidedKernel_8u_C3 = correlation::twoSided<uint8_t, C3>;
constexpr auto ThresholdTwoSidedKernel_8u_AC4 = correlation::twoSided<uint8_t, AC4>;
constexpr auto ThresholdTwoSidedKernel_16s_C1 = correlation::twoSided<int16_t, C1>;
constexpr auto ThresholdTwoSidedKernel_16s_C3 = correlation::twoSided<int16_t, C3>;
constexpr auto ThresholdTwoSidedKernel_16s_AC4 = correlation::twoSided<int16_t, AC4>;
constexpr auto ThresholdTwoSidedKernel_32f_C1 = correlation::twoSided<float, C1>;
constexpr auto ThresholdTwoSidedKernel_32f_C3 = correlation::twoSided<float, C3>;
constexpr auto ThresholdTwoSidedKernel_32f_AC4 = correlation::twoSided<float, AC4>;

enum CompareOperation : int32_t { CompareOperationLess = 0, CompareOperationGreater = 4 };

inline Status ThresholdValue32f(const float* src, int32_t srcStep, float* dst, int32_t dstStep, int32_t width,
                                int32_t height, float threshold, float value, int32_t compareOperation) {
  const bool isGreater = compareOperation == CompareOperationGreater;
  if (!isGreater && compareOperation != CompareOperationLess) return StatusUnsupportedMode;
  if (const Status status = checkArguments(src && dst, {width, height}, srcStep > 0 && dstStep > 0)) return status;
  if constexpr (ordersFloatsByBits)
    correlation::toValueByBits({src, srcStep, {width, height}}, {dst, dstStep}, threshold, value, isGreater);
  else ThresholdToValueKernel_32f_C1(src, srcStep, dst, dstStep, width, height, threshold, value, isGreater);
  return StatusOk;
}

}  // namespace tessel::VARIANT
