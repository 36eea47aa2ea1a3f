// Rows of integers become floating-point numbers.
#pragma once
#include "core/arithmetic.h"
#include "core/vector.h"

namespace tessel::VARIANT {
namespace conversions {

template <class S, class T>
void convert(const S* src, T* dst, int32_t count) {
  for (int i = 0; i < count; ++i) store(dst + i, T(load(src + i)));
}

}  // namespace conversions

constexpr auto ConvertKernel_8s32f = conversions::convert<int8_t, float>;
constexpr auto ConvertKernel_8u32f = conversions::convert<uint8_t, float>;
constexpr auto ConvertKernel_16s32f = conversions::convert<int16_t, float>;
constexpr auto ConvertKernel_16u32f = conversions::convert<uint16_t, float>;
constexpr auto ConvertKernel_32s64f = conversions::convert<int32_t, double>;

// The only one that is not exact. It rounds as the caller's thread does.
inline void ConvertKernel_32s32f(const int32_t* src, float* dst, int32_t count) {
  const ArithmeticWithCallersRounding arithmetic;
  conversions::convert(src, dst, count);
}

}  // namespace tessel::VARIANT
