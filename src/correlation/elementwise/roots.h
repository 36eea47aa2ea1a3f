// Square roots of real and complex numbers, and of integers rounded to integers. All come from the processor's exact
// instruction, in a precision that leaves no doubt about the rounding.
#pragma once
#include <bit>

#include "core/arithmetic.h"
#include "core/packing.h"
#include "core/scale.h"
#include "correlation/elementwise/apply.h"

namespace tessel::VARIANT {
namespace correlation {

// ---- Real numbers ----

// Whether there was a number below 0: its root is the default NaN.
template <class T>
bool roots(Image<const T> src, Rows<T> dst) {
  using V = Vector<T>;
  const DefaultArithmetic arithmetic;
  Truths<V> negatives{};
  changeVectors<C1>(src, dst, [&negatives](int, V x, V) {
    if constexpr (takesNanForNegative) x = x >= 0 ? x : -1;
    negatives |= x < 0;
    return squareRoot(x);
  });
  return any(negatives);
}

template <class T>
int32_t vectorRoots(const T* src, T* dst, int32_t n) {
  return roots<T>({src, 0, {n, 1}}, {dst, 0});
}

// ---- From and to other types ----

// To a 16-bit type, the nearest value that fits; of two that are equally near, the even one.
template <class T, class V>
inline void storeRounded(T* to, V v) {
  using Limits = std::numeric_limits<T>;
  if constexpr (std::is_floating_point_v<T>) {
    storeAs<LanesLike<T, V>>(to, converted<T>(v));
  } else if constexpr (!SeveralLanes<V>) {
    store(to, T(nearest(clamped(v, Limits::min(), Limits::max()))));
  } else if constexpr (std::is_same_v<ElementOf<V>, float>) {
    storeAs<LanesLike<T, V>>(to, converted<T>(nearest(v)));  // only small results are computed in floats
  } else {
    const auto integers = nearest(clamped(v, hidden<double>(Limits::min()), hidden<double>(Limits::max())));
    const auto narrow = packed<T>(integers, integers);
    std::memcpy(to, &narrow, lanesOf<V> * sizeof(T));
  }
}

// ---- Integers ----

// 64-bit integers have more digits than doubles. But where a root is halfway between two results, the integer is a
// multiple of 4^(scaleFactor - 1): of the bits below that, it only matters whether any is set. The highest of them
// becomes the sticky bit that says so, and the mask covers the others.
inline uint64_t stickyMaskFor(int32_t scaleFactor) {
  return ((uint64_t(1) << 2 * (std::clamp(scaleFactor, 1, 32) - 1)) - 1) / 2;
}

inline Vector<double> widenedInt64(const int64_t* from, uint64_t stickyMask) {
  using Bits = Vector<uint64_t, lanes<double>>;
  const Bits given = load<Bits>(from), x = (given | ((given & stickyMask) + stickyMask)) & ~stickyMask;

  // No instruction converts 64-bit lanes. Each half is made the mantissa of a power of two, which is then subtracted.
  // The upper half is offset by 2^63 first, which takes its sign away.
  const auto upper = std::bit_cast<Vector<double>>(x >> 32 ^ std::bit_cast<uint64_t>(0x1p84 + 0x1p63));
  const auto lower = std::bit_cast<Vector<double>>((x & UINT32_MAX) | std::bit_cast<uint64_t>(0x1p52));
  return upper - (0x1p84 + 0x1p63 + 0x1p52) + lower;
}

template <class S, class T, class To>
[[gnu::flatten]] bool scaledRootsIn(const T* src, To* dst, int32_t n, int32_t scaleFactor) {
  using V = Vector<S>;
  const S scale = multiplierFor<S>(scaleFactor);
  const uint64_t stickyMask = stickyMaskFor(scaleFactor);
  Truths<V> negatives{};
  forEachBlock<lanes<S>>(src, dst, n, [&](const T* from, const To*, To* to) {
    V x;
    if constexpr (sizeof(T) == 8) x = widenedInt64(from, stickyMask);
    else x = widened<S>(from);
    negatives |= x < 0;
    storeRounded(to, squareRoot(greater(x, V{})) * scale);
  });
  return any(negatives);
}

// The roots times 2^-scaleFactor, and whether there was a number below 0: its root is 0.
template <class T, class To>
int32_t scaledRoots(const T* src, To* dst, int32_t n, int32_t scaleFactor) {
  const DefaultArithmetic arithmetic;
  // The root of an integer keeps 1 / (8 r) away from r + 1/2, which floats can tell for results up to 1024.
  if constexpr (hasVectors && sizeof(T) == 2)
    if (scaleFactor >= -2) return scaledRootsIn<float>(src, dst, n, scaleFactor);
  return scaledRootsIn<double>(src, dst, n, scaleFactor);
}

// ---- Complex numbers ----

// The real part, which is the larger, of the root of a + bi where neither is negative. Doubles whose squares would
// overflow or underflow are scaled first.
template <class T, class V>
inline V largerPartOfRoot(V a, V b) {
  const V one = spread<V>(1);
  V unscale = one;
  if constexpr (std::is_same_v<T, double>) {
    const auto isHuge = greater(a, b) > 0x1p500, isTiny = greater(a, b) < 0x1p-400;
    const V scale = isHuge ? 0x1p-600 : isTiny ? 0x1p600 : one;
    unscale = isHuge ? 0x1p300 : isTiny ? 0x1p-300 : one;
    a *= scale;
    b *= scale;
  }
  return squareRoot((squareRoot(a * a + b * b) + a) / 2) * unscale;
}

// Turns interleaved real and imaginary parts into a vector of each. It is its own inverse.
template <class V>
inline void regroup(V& first, V& second) {
  if constexpr (SeveralLanes<V>) second = interleaved<1>(std::exchange(first, interleaved<0>(first, second)), second);
}

// The roots whose real parts are not negative, times 2^-scaleFactor. Imaginary parts keep their signs.
template <class T>
[[gnu::flatten]] void complexRoots(const T* src, T* dst, int32_t n, int32_t scaleFactor) {
  using V = Vector<double>;
  const DefaultArithmetic arithmetic;
  const double scale = multiplierFor<double>(scaleFactor);
  forEachBlock<2 * lanesOf<V>>(src, dst, 2 * size_t(n), [scale](const T* from, const T*, T* to) {
    V a = widened<double>(from), b = widened<double>(from + lanesOf<V>);
    regroup(a, b);
    const V larger = largerPartOfRoot<T>(withoutSign(a), withoutSign(b));
    const V smaller = withoutSign(b) / (larger == 0 ? 1 : 2 * larger);
    V re = (a < 0 ? smaller : larger) * scale, im = withSignOf(b, a < 0 ? larger : smaller) * scale;
    regroup(re, im);
    storeRounded(to, re);
    storeRounded(to + lanesOf<V>, im);
  });
}

template <class T>
void unscaledComplexRoots(const T* src, T* dst, int32_t n) {
  complexRoots(src, dst, n, 0);
}

}  // namespace correlation

// ---- By name. The kernels check nothing, and the destination may begin where the source does. ----

inline Status Sqrt32f(const float* src, int32_t srcStep, float* dst, int32_t dstStep, int32_t width, int32_t height) {
  if (const Status status = checkArguments(src && dst, {width, height}, srcStep > 0 && dstStep > 0)) return status;
  const bool sawNegative = correlation::roots<float>({src, srcStep, {width, height}}, {dst, dstStep});
  return sawNegative ? WarningNegativeSqrtInput : StatusOk;
}

inline Status VectorSqrt_32f(const float* src, float* dst, int32_t n) {
  return Sqrt32f(src, sizeof(float), dst, sizeof(float), n, 1);
}

constexpr auto VectorSqrtKernel_32f = correlation::vectorRoots<float>;
constexpr auto VectorSqrtKernel_64f = correlation::vectorRoots<double>;

constexpr auto VectorSqrtScaledKernel_16s = correlation::scaledRoots<int16_t, int16_t>;
constexpr auto VectorSqrtScaledKernel_16u = correlation::scaledRoots<uint16_t, uint16_t>;
constexpr auto VectorSqrtScaledKernel_32s16s = correlation::scaledRoots<int32_t, int16_t>;
constexpr auto VectorSqrtScaledKernel_64s16s = correlation::scaledRoots<int64_t, int16_t>;

// n counts complex numbers: a real and an imaginary part each.
constexpr auto VectorSqrtKernel_16sc = correlation::unscaledComplexRoots<int16_t>;
constexpr auto VectorSqrtKernel_32fc = correlation::unscaledComplexRoots<float>;
constexpr auto VectorSqrtKernel_64fc = correlation::unscaledComplexRoots<double>;
constexpr auto VectorSqrtScaledKernel_16sc = correlation::complexRoots<int16_t>;
constexpr auto VectorSqrtScaledDivKernel_16sc = VectorSqrtScaledKernel_16sc;

}  // namespace tessel::VARIANT
