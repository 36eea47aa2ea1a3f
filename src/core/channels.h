// Copies of some of the four channels of a row.
#pragma once
#include "core/vector.h"

namespace tessel::VARIANT {

// The count is that of the samples, four to a pixel. The fourth is read and written back as it is.
template <class T>
void copyColours(const T* src, T* dst, int32_t count) {
  using Pixel = std::conditional_t<sizeof(T) == 1, uint32_t, uint64_t>;
  constexpr Pixel colours = ~Pixel() >> 8 * sizeof(T);
  for (int i = 0; i < count / 4; ++i) {
    const Pixel from = load<Pixel>(src + 4 * i), before = load<Pixel>(dst + 4 * i);
    storeAs<Pixel>(dst + 4 * i, (from & colours) | (before & ~colours));
  }
}

constexpr auto CopyKernel_8u_AC4 = copyColours<uint8_t>;
constexpr auto CopyKernel_16u_AC4 = copyColours<uint16_t>;

// The row of four channels is given by the chosen channel of its first pixel.
inline void InsertChannelKernel_8u_C1C4(const uint8_t* src, uint8_t* dst, int32_t count) {
  for (size_t i = 0; i < size_t(count); ++i) dst[4 * i] = src[i];
}

inline void ExtractChannelKernel_8u_C4C1(const uint8_t* src, uint8_t* dst, int32_t count) {
  for (size_t i = 0; i < size_t(count); ++i) dst[i] = src[4 * i];
}

}  // namespace tessel::VARIANT
