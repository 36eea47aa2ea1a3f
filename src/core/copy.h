// Copies of arrays and regions. Elements move as bits, from any address to any other. A count or size that is not
// positive copies nothing.
#pragma once
#include "core/image.h"

namespace tessel::VARIANT {

// ---- For the operations ----

void copyBytes(const void* from, void* to, size_t bytes);
void moveBytes(const void* from, void* to, size_t bytes);
void copyByteRows(Rows<const std::byte> from, Rows<std::byte> to, size_t bytes, int height);

// Source and destination must not overlap.
template <class T>
inline void copy(const T* from, T* to, int count) {
  if (count > 0) copyBytes(from, to, size_t(count) * sizeof(T));
}

// They may overlap.
template <class T>
inline void move(const T* from, T* to, int count) {
  if (count > 0) moveBytes(from, to, size_t(count) * sizeof(T));
}

// The width counts elements.
template <class T>
inline void copyRegion(std::type_identity_t<Rows<const T>> from, Rows<T> to, ImageSize size) {
  if (isEmpty(size)) return;
  copyByteRows(from.template as<const std::byte>(), to.template as<std::byte>(), size_t(size.width) * sizeof(T),
               size.height);
}

// ---- By name ----

template <class T, void transfer(const T*, T*, int)>
Status checkedTransfer(const T* from, T* to, int32_t count) {
  if (const Status status = checkArguments(from && to, count)) return status;
  transfer(from, to, count);
  return StatusOk;
}

constexpr auto CopyVector_8u = checkedTransfer<uint8_t, copy>;
constexpr auto CopyVector_16s = checkedTransfer<int16_t, move>;
constexpr auto CopyVector_32s = checkedTransfer<int32_t, move>;
constexpr auto CopyKernel_8u = copy<uint8_t>;
constexpr auto CopyRowKernel_8u = copy<uint8_t>;
constexpr auto MoveKernel_8u = move<uint8_t>;

inline void CopyRoiKernel_8u(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, int32_t width,
                             int32_t height) {
  copyRegion<uint8_t>({src, srcStep}, {dst, dstStep}, {width, height});
}

}  // namespace tessel::VARIANT
