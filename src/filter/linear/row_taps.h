// Pieces for filters that work row by row: a row of sums takes in one line of taps at a time. These taps are applied in
// their order, the first to the first pixel. Nothing is checked, and no product is fused.
#pragma once
#include "core/arithmetic.h"
#include "filter/linear/passes.h"

namespace tessel::VARIANT {
namespace linear {

// Sum i becomes, or grows by, the sum over k of taps[k] times the sample that lies k distances after sample i.
template <class T, class Tap>
struct RowTaps {
  const T* samples;
  ptrdiff_t distance;  // in bytes
  const Tap* taps;
  int tapCount;

  // Among float sums, signed pixels count as the upper halves of 32 bits.
  static constexpr int Unit = std::is_same_v<T, int16_t> ? 65536 : 1;
};

// Sums that grow must not be done twice: what a kind of block leaves of the row goes to narrower ones.
template <class Block, class T, class Tap, class Sum>
void sumBlocks(RowTaps<T, Tap> row, Sum* sums, int count, bool grow) {
  for (; count >= Block::windows; count -= Block::windows, row.samples += Block::windows, sums += Block::windows) {
    Block block;
    if (grow) block.startFrom(sums);
    for (int k = 0; k < row.tapCount; ++k)
      block.add(advanced(row.samples, k * row.distance), load(row.taps + k) * row.Unit);
    block.storeTo(sums, Unchanged{});
  }
  if constexpr (Block::windows > 1) sumBlocks<typename Block::Narrower>(row, sums, count, grow);
}

// Whole sums wrap around.
inline void sumTaps(RowTaps<uint8_t, int16_t> row, int32_t* sums, int count, bool grow) {
  sumBlocks<Sums<uint32_t>>(row, sums, count, grow);
}

template <class T>
void sumTaps(RowTaps<T, float> row, float* sums, int count, bool grow) {
  const DefaultArithmetic arithmetic;
  sumBlocks<Sums<Real>::Unfused>(row, sums, count, grow);
}

template <class Pixel>
void macRow(const uint8_t* src, int32_t* sums, int pixels, const int16_t* taps, int tapCount, int accumulate) {
  sumTaps({src, Pixel::samples, taps, tapCount}, sums, pixels * Pixel::samples, accumulate);
}

// The count is of samples. The first row of a kernel starts the sums, later ones add to them.
template <class T, class Pixel>
void rowTaps(const T* src, float* sums, int count, const float* taps, int tapCount, int kernelRow) {
  sumTaps<T>({src, Pixel::samples * sizeof(T), taps, tapCount}, sums, count, kernelRow != 0);
}

// The same samples in the windows of two rows. Those of the lower one begin with row 1 of the upper one's kernel.
template <class T, class Pixel>
void rowTapsDual(const T* src, float* upperSums, float* lowerSums, int count, const float* upperTaps,
                 const float* lowerTaps, int tapCount, int kernelRow) {
  rowTaps<T, Pixel>(src, upperSums, count, upperTaps, tapCount, 1);
  rowTaps<T, Pixel>(src, lowerSums, count, lowerTaps, tapCount, kernelRow != 1);
}

// A whole image in one pass, with all rows of a kernel that is applied back to front. `src` begins the first window.
template <class Pixel>
void filterImage(const float* src, int srcStep, float* dst, int dstStep, int width, int height, const float* lastTap,
                 int kernelWidth, int kernelHeight) {
  const DefaultArithmetic arithmetic;
  const Region<float, Pixel> region{{src, srcStep}, {dst, dstStep, {width, height}}};
  const Kernel<float> kernel{lastTap + 1 - kernelWidth * kernelHeight, {kernelWidth, kernelHeight}};
  filterInOnePass<Sums<Real>::Unfused>(region, kernel, Unchanged{});
}

}  // namespace linear

constexpr auto FilterMacKernel_8u_C1 = linear::macRow<C1>;
constexpr auto FilterMacKernel_8u_C3 = linear::macRow<C3>;
constexpr auto FilterMacKernel_8u_C4 = linear::macRow<C4>;

// Down the columns of so many samples.
inline void FilterColumnMacKernel_8u(const uint8_t* src, int32_t* sums, int count, const int16_t* taps, int tapCount,
                                     int srcStep) {
  linear::sumTaps({src, srcStep, taps, tapCount}, sums, count, false);
}

// The same, and again from one row further down.
inline void FilterColumnMacDualKernel_8u(const uint8_t* src, int32_t* sums, int count, const int16_t* taps,
                                         int tapCount, int srcStep, int sumsStep) {
  FilterColumnMacKernel_8u(src, sums, count, taps, tapCount, srcStep);
  FilterColumnMacKernel_8u(src + srcStep, advanced(sums, sumsStep), count, taps, tapCount, srcStep);
}

constexpr auto FilterRowTaps_8u32f = linear::rowTaps<uint8_t, C1>;
constexpr auto FilterRowTaps_8u32f_C3 = linear::rowTaps<uint8_t, C3>;
constexpr auto FilterRowTaps_8u32f_C4 = linear::rowTaps<uint8_t, C4>;
constexpr auto FilterRowTaps_16s32f = linear::rowTaps<int16_t, C1>;
constexpr auto FilterRowTaps_16s32f_C3 = linear::rowTaps<int16_t, C3>;
constexpr auto FilterRowTaps_16s32f_C4 = linear::rowTaps<int16_t, C4>;
constexpr auto FilterRowTaps_16u32f = linear::rowTaps<uint16_t, C1>;
constexpr auto FilterRowTaps_16u32f_C3 = linear::rowTaps<uint16_t, C3>;
constexpr auto FilterRowTaps_16u32f_C4 = linear::rowTaps<uint16_t, C4>;

constexpr auto FilterRowTapsDual_8u32f = linear::rowTapsDual<uint8_t, C1>;
constexpr auto FilterRowTapsDual_8u32f_C3 = linear::rowTapsDual<uint8_t, C3>;
constexpr auto FilterRowTapsDual_8u32f_C4 = linear::rowTapsDual<uint8_t, C4>;
constexpr auto FilterRowTapsDual_16s32f = linear::rowTapsDual<int16_t, C1>;
constexpr auto FilterRowTapsDual_16s32f_C3 = linear::rowTapsDual<int16_t, C3>;
constexpr auto FilterRowTapsDual_16s32f_C4 = linear::rowTapsDual<int16_t, C4>;
constexpr auto FilterRowTapsDual_16u32f = linear::rowTapsDual<uint16_t, C1>;
constexpr auto FilterRowTapsDual_16u32f_C3 = linear::rowTapsDual<uint16_t, C3>;
constexpr auto FilterRowTapsDual_16u32f_C4 = linear::rowTapsDual<uint16_t, C4>;

constexpr auto FilterFloatTapsMac_32f_C3R = linear::filterImage<C3>;
constexpr auto FilterFloatTapsMac_32f_C4R = linear::filterImage<C4>;
constexpr auto FilterFloatTapsMacAc4_32f = linear::filterImage<AC4>;

}  // namespace tessel::VARIANT
