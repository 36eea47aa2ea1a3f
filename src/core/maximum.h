// One array folded into another by the larger of each two elements.
#pragma once
#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT {

// An element of srcDst stays unless that of src is greater: against a NaN, or the other zero, it always does.
template <class T>
Status maxInPlace(const T* src, T* srcDst, int32_t count) {
  if (const Status status = checkArguments(src && srcDst, count)) return status;
  using V = Vector<T>;
  int i = 0;
  for (; i <= count - lanes<T>; i += lanes<T>) store(srcDst + i, greater(load<V>(src + i), load<V>(srcDst + i)));
  for (; i < count; ++i) store(srcDst + i, greater(load(src + i), load(srcDst + i)));
  return StatusOk;
}

constexpr auto MaxInPlace_8u = maxInPlace<uint8_t>;
constexpr auto MaxInPlace_32f = maxInPlace<float>;

}  // namespace tessel::VARIANT
