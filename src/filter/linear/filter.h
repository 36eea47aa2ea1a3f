// Which sums and which quotient serve an element type and a kernel. Every choice that shows in a pixel's value follows
// from the kernel and the divisor alone, but for multipliesByReciprocal().
#pragma once
#include "filter/linear/pair_sums.h"
#include "filter/linear/passes.h"
#include "filter/linear/quotients.h"

namespace tessel::VARIANT::linear {

// The sum of the taps' magnitudes: no sum is larger than that times the largest pixel.
inline int64_t weightOf(const Kernel<int32_t>& kernel) {
  int64_t weight = 0;
  for (const int32_t tap : kernel) weight += tap < 0 ? -int64_t(tap) : tap;
  return weight;
}

// Up to this weight, no sum of pixels has a magnitude above 2^bits.
template <class T>
constexpr int64_t heaviestWithin(int bits) {
  return int64_t(1) << (bits - std::numeric_limits<T>::digits);
}
constexpr int FloatBits = std::numeric_limits<float>::digits, DoubleBits = std::numeric_limits<double>::digits;

// Whether it is a SmallKernel for pixels of this type.
template <class T>
bool isSmall(const Kernel<int32_t>& kernel) {
  for (const int32_t tap : kernel)
    if (tap < -32767 || tap > (std::is_signed_v<T> ? 32766 : 32767)) return false;
  return weightOf(kernel) <= (std::is_signed_v<T> ? 65534 : 32767);
}

template <class S, class T, class Pixel, class AnyKernel, class Finish>
void filterWithSumsOf(const Region<T, Pixel>& region, const AnyKernel& kernel, const Finish& finish) {
  const Factors factors(kernel);
  if (!factors) return filterInOnePass<Sums<S>>(region, kernel, finish);

  AnyKernel row = kernel;  // a ScaledKernel hands its scale on
  row.taps = factors.row().taps;
  row.size = factors.row().size;
  filterInTwoPasses<Sums<S>, S>(region, factors.column(), row, finish);
}

// All sums are exact, provided that S, which a second pass computes with, holds them.
template <class S, class T, class Pixel, class Finish>
void filterWithSmallTaps(const Region<T, Pixel>& region, const Kernel<int32_t>& kernel, const Finish& finish) {
  if (const Factors factors(kernel); factors)
    filterInTwoPasses<PairSums<T>, S>(region, SmallKernel(factors.column()), factors.row(), finish);
  else if (Pixel::samples == 1 && kernel.size.width > 1)
    filterInOnePass<NeighbourSums<T>>(region, SmallKernel(kernel), finish);
  else filterInOnePass<PairSums<T>>(region, SmallKernel(kernel), finish);
}

template <class T, class Pixel>
void filterTimesReciprocal(const Region<T, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  const TimesReciprocal quotient(divisor);
  if (weightOf(kernel) <= heaviestWithin<T>(FloatBits)) filterWithSmallTaps<float>(region, kernel, quotient);
  else filterWithSmallTaps<int32_t>(region, kernel, quotient);
}

// ---- The three filters. They need DefaultArithmetic. ----

template <class Pixel>
void filter(const Region<float, Pixel>& region, const Kernel<float>& kernel) {
  filterWithSumsOf<Real>(region, kernel, Unchanged{});
}

template <class Pixel>
void filter(const Region<uint16_t, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  if constexpr (!hasVectors) filterWithSumsOf<double>(region, kernel, FloatQuotient<uint16_t>{double(divisor)});
  else if (isSmall<uint16_t>(kernel)) filterTimesReciprocal(region, kernel, divisor);
  else filterWithSumsOf<float>(region, ScaledKernel{kernel, 1 / float(divisor)}, Nearest<uint16_t>{});
}

// In the narrowest numbers that are exact for this kernel.
template <class T, class Pixel>
void filterExactly(const Region<T, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  const int64_t weight = weightOf(kernel);
  if constexpr (hasVectors)
    if (weight <= heaviestWithin<T>(FloatBits - 1))
      return filterWithSumsOf<float>(region, kernel, ExactQuotient<T, float>{float(divisor)});

  const ExactQuotient<T, double> quotient{double(divisor)};
  if (weight <= heaviestWithin<T>(DoubleBits)) return filterWithSumsOf<double>(region, kernel, quotient);
  filterInOnePass<Sums<uint64_t, 1, 1>>(region, kernel, [&](uint64_t sum) { return quotient(int64_t(sum)); });
}

template <class Pixel>
void filter(const Region<int16_t, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  if constexpr (hasVectors) {
    const bool isPowerOfTwo = divisor > 0 && (divisor & (divisor - 1)) == 0;
    if (isSmall<int16_t>(kernel) && (isPowerOfTwo || multipliesByReciprocal(kernel.size.width, region.dst.width))) {
      // The reciprocal of a power of two is exact unless a sum is too large for a float and still does not saturate.
      if (isPowerOfTwo && std::min<int64_t>(weightOf(kernel), divisor) > heaviestWithin<int16_t>(FloatBits))
        return filterWithSmallTaps<int32_t>(region, kernel, RoundingShift{__builtin_ctz(divisor)});
      return filterTimesReciprocal(region, kernel, divisor);
    }
  }
  filterExactly(region, kernel, divisor);
}

}  // namespace tessel::VARIANT::linear
