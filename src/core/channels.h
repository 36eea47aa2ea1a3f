// Copies of some of the four channels of a row.
#pragma once
#include "core/copy.h"
#include "core/vector.h"

namespace tessel::VARIANT {

// The count is that of the samples. A sample that is no channel is not written: it may be another thread's.
template <bool keepsFourth, class T>
inline void copyChannels(const T* from, T* to, int count) {
  if constexpr (keepsFourth) {
    for (int i = 0; i < count; i += AC4::samples) std::memcpy(to + i, from + i, AC4::channels * sizeof(T));
  } else {
    copy(from, to, count);
  }
}

// Faster, where the fourth sample may be read and written back as it is.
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
