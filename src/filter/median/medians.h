// The medians by name. Those of small masks take the source pixel under the middle of the first window and its step,
// the first destination pixel and its step, and the width and height in pixels. Nothing is checked: all that the
// windows cover must exist, and nothing else is read. Every channel is filtered by itself.
#pragma once
#include "filter/median/large.h"
#include "filter/median/small.h"

namespace tessel::VARIANT {
namespace medians {

template <class Mask, class T, class Pixel>
void median(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, int32_t width, int32_t height) {
  const Rows<const T> corner = Rows<const T>{pSrc, srcStep}.from(-Mask::width / 2 * Pixel::samples, -Mask::height / 2);
  filterBySmallMask<Mask, T, Pixel>(corner, {pDst, dstStep, {width, height}});
}

template <class T, int count>
void sortThree(T (&low)[count], T (&middle)[count], T (&high)[count]) {
  for (int i = 0; i < count; ++i) {
    order(low[i], middle[i]);
    order(low[i], high[i]);
    order(middle[i], high[i]);
  }
}

}  // namespace medians

// Any mask, over pixels of so many interleaved channels, of which the last may be neither read nor written. pWindow is
// the corner of the first window. Nothing is written unless the status is StatusOk; the other is StatusOutOfMemory.
inline Status TwoLevelHistogramMedian(const int16_t* pWindow, int32_t srcStep, int16_t* pDst, int32_t dstStep,
                                      int32_t width, int32_t height, int32_t maskWidth, int32_t maskHeight,
                                      int32_t channels, int32_t skipLastChannel) {
  return medians::filterByCounting({pWindow, srcStep}, {pDst, dstStep, {width, height}}, {maskWidth, maskHeight},
                                   channels, skipLastChannel ? channels - 1 : channels);
}

// 3x1 and 5x1 pixels.
constexpr auto MedianRow3_8u_C1R = medians::median<medians::Row<3>, uint8_t, C1>;
constexpr auto MedianRow3_8u_C3R = medians::median<medians::Row<3>, uint8_t, C3>;
constexpr auto MedianRow3_8u_C4R = medians::median<medians::Row<3>, uint8_t, C4>;
constexpr auto MedianRow3_8u_AC4R = medians::median<medians::Row<3>, uint8_t, AC4>;
constexpr auto MedianRow3_16s_C1R = medians::median<medians::Row<3>, int16_t, C1>;
constexpr auto MedianRow3_16s_C3R = medians::median<medians::Row<3>, int16_t, C3>;
constexpr auto MedianRow3_16s_C4R = medians::median<medians::Row<3>, int16_t, C4>;
constexpr auto MedianRow3_16s_AC4R = medians::median<medians::Row<3>, int16_t, AC4>;
constexpr auto MedianRow5_8u_C1R = medians::median<medians::Row<5>, uint8_t, C1>;
constexpr auto MedianRow5_8u_C3R = medians::median<medians::Row<5>, uint8_t, C3>;
constexpr auto MedianRow5_8u_C4R = medians::median<medians::Row<5>, uint8_t, C4>;
constexpr auto MedianRow5_8u_AC4R = medians::median<medians::Row<5>, uint8_t, AC4>;
constexpr auto MedianRow5_16s_C1R = medians::median<medians::Row<5>, int16_t, C1>;
constexpr auto MedianRow5_16s_C3R = medians::median<medians::Row<5>, int16_t, C3>;
constexpr auto MedianRow5_16s_C4R = medians::median<medians::Row<5>, int16_t, C4>;
constexpr auto MedianRow5_16s_AC4R = medians::median<medians::Row<5>, int16_t, AC4>;

// 1x3 and 1x5 pixels. With three or four times the width, those for C1 serve C3 and C4.
constexpr auto MedianColumn3_8u_C1R = medians::median<medians::Column<3>, uint8_t, C1>;
constexpr auto MedianColumn3_8u_AC4R = medians::median<medians::Column<3>, uint8_t, AC4>;
constexpr auto MedianColumn3_16s_C1R = medians::median<medians::Column<3>, int16_t, C1>;
constexpr auto MedianColumn3_16s_AC4R = medians::median<medians::Column<3>, int16_t, AC4>;
constexpr auto MedianColumn5_8u_C1R = medians::median<medians::Column<5>, uint8_t, C1>;
constexpr auto MedianColumn5_8u_AC4R = medians::median<medians::Column<5>, uint8_t, AC4>;
constexpr auto MedianColumn5_16s_C1R = medians::median<medians::Column<5>, int16_t, C1>;
constexpr auto MedianColumn5_16s_AC4R = medians::median<medians::Column<5>, int16_t, AC4>;

// 3x3 and 5x5 pixels.
constexpr auto MedianSquare3_8u_C1R = medians::median<medians::Square<3>, uint8_t, C1>;
constexpr auto MedianSquare3_8u_C3R = medians::median<medians::Square<3>, uint8_t, C3>;
constexpr auto MedianSquare3_8u_C4R = medians::median<medians::Square<3>, uint8_t, C4>;
constexpr auto MedianSquare3_8u_AC4R = medians::median<medians::Square<3>, uint8_t, AC4>;
constexpr auto MedianSquare3_16s_C1R = medians::median<medians::Square<3>, int16_t, C1>;
constexpr auto MedianSquare3_16s_C3R = medians::median<medians::Square<3>, int16_t, C3>;
constexpr auto MedianSquare3_16s_C4R = medians::median<medians::Square<3>, int16_t, C4>;
constexpr auto MedianSquare3_16s_AC4R = medians::median<medians::Square<3>, int16_t, AC4>;
constexpr auto MedianSquare5_8u_C1R = medians::median<medians::Square<5>, uint8_t, C1>;
constexpr auto MedianSquare5_8u_C3R = medians::median<medians::Square<5>, uint8_t, C3>;
constexpr auto MedianSquare5_8u_C4R = medians::median<medians::Square<5>, uint8_t, C4>;
constexpr auto MedianSquare5_8u_AC4R = medians::median<medians::Square<5>, uint8_t, AC4>;
constexpr auto MedianSquare5_16s_C1R = medians::median<medians::Square<5>, int16_t, C1>;
constexpr auto MedianSquare5_16s_C3R = medians::median<medians::Square<5>, int16_t, C3>;
constexpr auto MedianSquare5_16s_C4R = medians::median<medians::Square<5>, int16_t, C4>;
constexpr auto MedianSquare5_16s_AC4R = medians::median<medians::Square<5>, int16_t, AC4>;

// A row and a column of 3 or 5 pixels that cross: 5 or 9 pixels in all.
constexpr auto MedianCross3_8u_C1R = medians::median<medians::Cross<3>, uint8_t, C1>;
constexpr auto MedianCross3_8u_C3R = medians::median<medians::Cross<3>, uint8_t, C3>;
constexpr auto MedianCross3_8u_AC4R = medians::median<medians::Cross<3>, uint8_t, AC4>;
constexpr auto MedianCross3_16s_C1R = medians::median<medians::Cross<3>, int16_t, C1>;
constexpr auto MedianCross3_16s_C3R = medians::median<medians::Cross<3>, int16_t, C3>;
constexpr auto MedianCross3_16s_AC4R = medians::median<medians::Cross<3>, int16_t, AC4>;
constexpr auto MedianCross5_8u_C1R = medians::median<medians::Cross<5>, uint8_t, C1>;
constexpr auto MedianCross5_8u_C3R = medians::median<medians::Cross<5>, uint8_t, C3>;
constexpr auto MedianCross5_8u_AC4R = medians::median<medians::Cross<5>, uint8_t, AC4>;
constexpr auto MedianCross5_16s_C1R = medians::median<medians::Cross<5>, int16_t, C1>;
constexpr auto MedianCross5_16s_C3R = medians::median<medians::Cross<5>, int16_t, C3>;
constexpr auto MedianCross5_16s_AC4R = medians::median<medians::Cross<5>, int16_t, AC4>;

// Three vectors of eight bytes, sorted in place, lane by lane.
constexpr auto SortThree64_8u = medians::sortThree<uint8_t, 8>;
constexpr auto SortThree64_16s = medians::sortThree<int16_t, 4>;

}  // namespace tessel::VARIANT
