// Every sample is replaced by the entry for its value in its channel's table.
#pragma once
#include "core/image.h"
#include "core/vector.h"
#include "pointops/shuffled_table.h"
#include "pointops/values.h"

namespace tessel::VARIANT {
namespace pointops {

// A sample is loaded before its entry is stored, so from and to may be the same row. For a Pixel
// with fewer channels than samples, as AC4, the remaining sample of the destination keeps its
// value.
template <class T, class Pixel>
inline void lookUpRow(const T* from, T* to, int width, const T* tables) {
#pragma GCC unroll 8
  for (int x = 0; x < width; ++x, from += Pixel::samples, to += Pixel::samples)
    for (int c = 0; c < Pixel::channels; ++c) store(to + c, tableOfChannel<T>(tables, c)[load(from + c)]);
}

// Source and destination are the same or do not overlap.
template <class T, class Pixel>
void lookUp(const T* src, int32_t srcStep, T* dst, int32_t dstStep, int32_t width, int32_t height, const T* tables) {
  const Rows<const T> from{src, srcStep};
  const Rows<T> to{dst, dstStep};
  // The shuffle serves one table of 256 bytes. Interleaved channels would need a different table
  // from byte to byte, and 16-bit values have too many entries.
  if constexpr (shufflesByteTables && sizeof(T) == 1 && Pixel::samples == 1) {
    // Built once for all rows, since splitting the table into pages reads all its 256 entries.
    const ShuffledTable<Vector<T>> shuffled(tables);
    // The shuffle takes whole vectors only. With 32 lanes, a row of 100 pixels has 96 shuffled and
    // 4 looked up singly; a row below 32 has none shuffled.
    const int whole = width - width % lanes<T>;
    for (int y = 0; y < height; ++y) {
      shuffled.lookUp(from[y], to[y], whole);
      lookUpRow<T, Pixel>(from[y] + whole, to[y] + whole, width - whole, tables);
    }
  } else {
    for (int y = 0; y < height; ++y) lookUpRow<T, Pixel>(from[y], to[y], width, tables);
  }
}

template <class T, class Pixel>
void lookUpInPlace(T* pixels, int32_t step, int32_t width, int32_t height, const T* tables) {
  lookUp<T, Pixel>(pixels, step, pixels, step, width, height, tables);
}

}  // namespace pointops

// Tables hold 256 entries per channel, one after the other: C3 and AC4 read 768, C4 reads 1024.
constexpr auto LutApplyKernel_8u_C1R = pointops::lookUp<uint8_t, C1>;
constexpr auto LutApplyKernel_8u_C3R = pointops::lookUp<uint8_t, C3>;
constexpr auto LutApplyKernel_8u_AC4R = pointops::lookUp<uint8_t, AC4>;
constexpr auto LutApplyKernel_8u_C4R = pointops::lookUp<uint8_t, C4>;
constexpr auto LutApplyKernel_8u_C1IR = pointops::lookUpInPlace<uint8_t, C1>;
constexpr auto LutApplyKernel_8u_C3IR = pointops::lookUpInPlace<uint8_t, C3>;
constexpr auto LutApplyKernel_8u_C4IR = pointops::lookUpInPlace<uint8_t, C4>;

// Here each channel's table has 65536 entries, so that of channel 1 starts at entry 65536.
constexpr auto LutApplyKernel_16u_C1R = pointops::lookUp<uint16_t, C1>;
constexpr auto LutApplyKernel_16u_C3R = pointops::lookUp<uint16_t, C3>;
constexpr auto LutApplyKernel_16u_AC4R = pointops::lookUp<uint16_t, AC4>;
constexpr auto LutApplyKernel_16u_C4R = pointops::lookUp<uint16_t, C4>;
constexpr auto LutApplyKernel_16u_C1IR = pointops::lookUpInPlace<uint16_t, C1>;
constexpr auto LutApplyKernel_16u_C3IR = pointops::lookUpInPlace<uint16_t, C3>;
constexpr auto LutApplyKernel_16u_C4IR = pointops::lookUpInPlace<uint16_t, C4>;

// Tables start with the entry for -32768, so a sample of 0 finds entry 32768 of its channel's
// table.
constexpr auto LutApplyKernel_16s_C1R = pointops::lookUp<int16_t, C1>;
constexpr auto LutApplyKernel_16s_C3R = pointops::lookUp<int16_t, C3>;
constexpr auto LutApplyKernel_16s_AC4R = pointops::lookUp<int16_t, AC4>;
constexpr auto LutApplyKernel_16s_C4R = pointops::lookUp<int16_t, C4>;
constexpr auto LutApplyKernel_16s_C1IR = pointops::lookUpInPlace<int16_t, C1>;
constexpr auto LutApplyKernel_16s_C3IR = pointops::lookUpInPlace<int16_t, C3>;
constexpr auto LutApplyKernel_16s_C4IR = pointops::lookUpInPlace<int16_t, C4>;

}  // namespace tessel::VARIANT
