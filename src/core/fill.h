// Arrays and regions that repeat one element. It is written as bits, at any address. A count or size that is not
// positive fills nothing.
#pragma once
#include <array>

#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT {

// ---- For the operations ----

// Every row repeats the element, which has 1, 2, 3, 4, 6, 8, 12 or 16 bytes; the last one may be cut short.
template <size_t size>
void fillByteRows(const void* element, Rows<std::byte> to, size_t bytes, int height);

// The width counts elements.
template <class T>
inline void fillRegion(const std::type_identity_t<T>& value, Rows<T> to, ImageSize size) {
  if (isEmpty(size)) return;
  fillByteRows<sizeof(T)>(&value, to.template as<std::byte>(), size_t(size.width) * sizeof(T), size.height);
}

template <class T>
inline void fill(std::type_identity_t<T> value, T* to, int count) {
  fillRegion<T>(value, {to, 0}, {count, 1});
}

template <class T>
inline void zero(T* to, int count) {
  fill(T{}, to, count);
}

// ---- By name ----

template <class T>
Status checkedFill(T value, T* to, int32_t count) {
  if (const Status status = checkArguments(to, count)) return status;
  fill(value, to, count);
  return StatusOk;
}

template <class T>
Status checkedZero(T* to, int32_t count) {
  return checkedFill(T{}, to, count);
}

// The pattern begins with the element; the length counts bytes.
template <size_t size>
void fillPattern(const void* pattern, void* to, int32_t length) {
  if (length > 0) fillByteRows<size>(pattern, {static_cast<std::byte*>(to), 0}, length, 1);
}

constexpr auto ZeroVector_8u = checkedZero<uint8_t>;
constexpr auto ZeroFill_32f = checkedZero<float>;
constexpr auto ZeroKernel_8u = zero<uint8_t>;

constexpr auto FillVector_32s = checkedFill<int32_t>;
constexpr auto FillVector_64s = checkedFill<int64_t>;
constexpr auto FillKernel_8u = fill<uint8_t>;
constexpr auto FillKernel_16u = fill<uint16_t>;
constexpr auto FillKernel_32s = fill<int32_t>;
constexpr auto FillKernel_64s = fill<int64_t>;
constexpr auto FillKernel_32s_C4 = fill<std::array<int32_t, 4>>;

constexpr auto FillPatternKernel_8u_C1 = fillPattern<1>;
constexpr auto FillPatternKernel_16u_C1 = fillPattern<2>;
constexpr auto FillPatternKernel_8u_C3 = fillPattern<3>;
constexpr auto FillPatternKernel_8u = fillPattern<4>;
constexpr auto FillPatternKernel_16u_C3 = fillPattern<6>;
constexpr auto FillPatternKernel_16u_C4 = fillPattern<8>;
constexpr auto FillPatternKernel_32s_C3 = fillPattern<12>;
constexpr auto FillPatternKernel_32s_C4 = fillPattern<16>;

inline void RoiFillStreaming_32f_C1R(const float* value, float* dst, int32_t dstStep, int32_t width, int32_t height) {
  fillRegion(load<uint32_t>(value), Rows<float>{dst, dstStep}.as<uint32_t>(), {width, height});
}

}  // namespace tessel::VARIANT
