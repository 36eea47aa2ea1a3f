// The larger of each two elements of two arrays.
#pragma once
#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT {

// An element of the second array is taken unless that of the first is greater: against a NaN, or the other zero, it
// always is.
template <class T>
struct ElementwiseMaximum {
  // The destination may be either source.
  Status operator()(const T* src1, const T* src2, T* dst, int32_t count) const {
    if (const Status status = checkArguments(src1 && src2 && dst, count)) return status;
    using V = Vector<T>;
    int i = 0;
    for (; i <= count - lanes<T>; i += lanes<T>) store(dst + i, greater(load<V>(src1 + i), load<V>(src2 + i)));
    for (; i < count; ++i) store(dst + i, greater(load(src1 + i), load(src2 + i)));
    return StatusOk;
  }

  Status operator()(const T* src, T* srcDst, int32_t count) const { return (*this)(src, srcDst, srcDst, count); }
};

constexpr ElementwiseMaximum<uint8_t> MaxInPlace_8u;
constexpr ElementwiseMaximum<float> MaxInPlace_32f;

}  // namespace tessel::VARIANT
