// Which sums and which quotient serve an element type and a kernel. Every choice that shows in a pixel's value follows
// from the kernel and the divisor alone, but for multipliesByReciprocal().
#pragma once
#include "filter/linear/pair_sums.h"
#include "filter/linear/passes.h"
#include "filter/linear/quotients.h"

namespace tessel::VARIANT::linear {

// ---- What the choice depends on ----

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

inline bool isPowerOfTwo(int32_t divisor) { return divisor > 0 && (divisor & (divisor - 1)) == 0; }
inline int32_t oddPartOf(int32_t divisor) { return std::abs(divisor >> __builtin_ctz(divisor)); }

// Whether it is a SmallKernel for pixels of this type, and 32 bits hold its quotients too: -2^31, but not 2^31.
template <class T>
bool fitsInto32Bits(const Kernel<int32_t>& kernel, int32_t divisor) {
  bool changesSigns = divisor < 0;
  for (const int32_t tap : kernel) {
    if (tap != int16_t(tap)) return false;
    changesSigns |= tap < 0;
  }
  return weightOf(kernel) + changesSigns <= heaviestWithin<T>(31);
}

// Of how many taps 32 bits hold any sum of products with pixels of this type. None if a tap has more than 16 bits.
template <class T>
int tapsWithin32Bits(const Kernel<int32_t>& kernel) {
  int32_t largest = 1;
  for (const int32_t tap : kernel) {
    if (tap != int16_t(tap)) return 0;
    largest = std::max(largest, std::abs(tap));
  }
  return int(heaviestWithin<T>(31) - 1) / largest;
}

// The SmallKernels for which pixels of this type may be multiplied by a reciprocal. Callers can see these limits.
template <class T>
bool allowsReciprocal(const Kernel<int32_t>& kernel) {
  for (const int32_t tap : kernel)
    if (tap < -32767 || tap > (std::is_signed_v<T> ? 32766 : 32767)) return false;
  return weightOf(kernel) <= (std::is_signed_v<T> ? 65534 : 32767);
}

// Whether every tap over the divisor is a whole number over a power of two, as 500 / 1000 is.
inline bool givesBinaryFractions(const Kernel<int32_t>& kernel, int32_t divisor) {
  for (const int32_t tap : kernel)
    if (tap % oddPartOf(divisor) != 0) return false;
  return true;
}

// ---- The methods ----

// Floats are summed in parts of so many taps: kernels from five parts on, and columns, where the errors of two passes
// add up, from three.
constexpr int TapsInPart = 128;

// In two passes. False if the kernel has no factors.
template <class S, class T, class Pixel, class AnyKernel, class Finish>
bool filterWithFactors(const Region<T, Pixel>& region, const AnyKernel& kernel, const Finish& finish) {
  const Factors factors(kernel);
  if (!factors) return false;

  const auto column = factors.column();
  AnyKernel row = kernel;  // a ScaledKernel hands its scale on
  row.taps = factors.row().taps;
  row.size = factors.row().size;
  const auto scaled = [&finish, scale = S(factors.scale())](auto sums) { return finish(sums * scale); };
  if constexpr (std::is_same_v<S, float>)
    if (column.count() > 2 * TapsInPart) {
      filterInTwoPasses<SumsOfParts<Sums<S>>, S>(region, KernelInParts{column, TapsInPart}, row, scaled);
      return true;
    }
  filterInTwoPasses<Sums<S>, S>(region, column, row, scaled);
  return true;
}

template <class S, class T, class Pixel, class AnyKernel, class Finish>
void filterWithSumsOf(const Region<T, Pixel>& region, const AnyKernel& kernel, const Finish& finish) {
  if (filterWithFactors<S>(region, kernel, finish)) return;
  if constexpr (std::is_same_v<S, float>)
    if (kernel.count() > 4 * TapsInPart)
      return filterInOnePass<SumsOfParts<Sums<S>>>(region, KernelInParts{kernel, TapsInPart}, finish);
  filterInOnePass<Sums<S>>(region, kernel, finish);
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

template <class T, class Pixel>
void filterWithFloatTaps(const Region<T, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  filterWithSumsOf<float>(region, ScaledKernel{kernel, 1 / float(divisor)}, Nearest<T>{});
}

template <class T, class Pixel>
void filterExactlyIn32Bits(const Region<T, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  const int64_t weight = weightOf(kernel);
  if (isPowerOfTwo(divisor)) {
    // The reciprocal is exact unless a sum is too large for a float and still does not saturate.
    if (std::min<int64_t>(weight, divisor) <= heaviestWithin<T>(FloatBits))
      filterTimesReciprocal(region, kernel, divisor);
    else filterWithSmallTaps<int32_t>(region, kernel, RoundingShift{__builtin_ctz(divisor)});
  } else if (weight <= heaviestWithin<T>(FloatBits - 1)) {
    filterWithSmallTaps<float>(region, kernel, ExactQuotient<T, float>{float(divisor)});
  } else {
    filterWithSmallTaps<int32_t>(region, kernel, ExactQuotientOf32Bits(divisor));
  }
}

// In the narrowest numbers that are exact for this kernel.
template <class T, class Pixel>
void filterExactly(const Region<T, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  if constexpr (hasVectors)
    if (fitsInto32Bits<T>(kernel, divisor)) return filterExactlyIn32Bits(region, kernel, divisor);

  const ExactQuotient<T, double> quotient{double(divisor)};
  if (weightOf(kernel) > heaviestWithin<T>(DoubleBits))
    return filterInOnePass<Sums<uint64_t, 1, 1>>(region, kernel, [&](uint64_t sum) { return quotient(int64_t(sum)); });
  if (filterWithFactors<double>(region, kernel, quotient)) return;
  if constexpr (hasVectors && std::is_signed_v<T>)
    if (const int taps = tapsWithin32Bits<T>(kernel); taps > 1)
      return filterInOnePass<SumsOfParts<PairSums<T>>>(region, KernelInParts{SmallKernel(kernel), taps}, quotient);
  filterInOnePass<Sums<double>>(region, kernel, quotient);
}

// For kernels that give binary fractions. Once the divisor's odd part is cancelled, its reciprocal is exact. Those that
// are too large to be copied for that are divided exactly.
template <class T, class Pixel>
void filterWithBinaryFractions(const Region<T, Pixel>& region, Kernel<int32_t> kernel, int32_t divisor) {
  constexpr int MostTaps = 256;
  int32_t taps[MostTaps];
  if (const int32_t odd = oddPartOf(divisor); odd > 1) {
    if (kernel.count() > MostTaps) return filterExactly(region, kernel, divisor);
    for (int i = 0; i < kernel.count(); ++i) taps[i] = kernel.taps[i] / odd;
    kernel.taps = taps;
    divisor /= odd;
  }
  if (fitsInto32Bits<T>(kernel, divisor)) filterExactlyIn32Bits(region, kernel, divisor);
  else filterWithFloatTaps(region, kernel, divisor);
}

// ---- The three filters. They need DefaultArithmetic. ----

template <class Pixel>
void filter(const Region<float, Pixel>& region, const Kernel<float>& kernel) {
  filterWithSumsOf<Real>(region, kernel, Unchanged{});
}

template <class Pixel>
void filter(const Region<uint16_t, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  if constexpr (!hasVectors) filterWithSumsOf<double>(region, kernel, FloatQuotient<uint16_t>{double(divisor)});
  else if (givesBinaryFractions(kernel, divisor)) filterWithBinaryFractions(region, kernel, divisor);
  else if (allowsReciprocal<uint16_t>(kernel)) filterTimesReciprocal(region, kernel, divisor);
  else filterWithFloatTaps(region, kernel, divisor);
}

template <class Pixel>
void filter(const Region<int16_t, Pixel>& region, const Kernel<int32_t>& kernel, int32_t divisor) {
  if constexpr (hasVectors) {
    const bool isWide = multipliesByReciprocal(kernel.size.width, region.dst.width);
    if (isWide && !isPowerOfTwo(divisor) && allowsReciprocal<int16_t>(kernel))
      return filterTimesReciprocal(region, kernel, divisor);
  }
  filterExactly(region, kernel, divisor);
}

}  // namespace tessel::VARIANT::linear
