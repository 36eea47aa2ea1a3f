// The median filter: its checks, and which method takes which mask. A median is selected, never computed, so there is
// one result whatever selects it.
#include "core/copy.h"
#include "filter/median/large.h"
#include "filter/median/small.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace medians;

struct SmallMask {
  ImageSize size;
  void (*filter)(Rows<const int16_t> src, Image<int16_t> dst);
};

template <class Mask>
constexpr SmallMask smallMask{{Mask::width, Mask::height}, filterBySmallMask<Mask, int16_t, C1>};

void copyPixels(Rows<const int16_t> src, Image<int16_t> dst) { copyRegion<int16_t>(src, dst, dst.size()); }

constexpr SmallMask SmallMasks[] = {
    {{1, 1}, copyPixels},       smallMask<Row<3>>,    smallMask<Row<5>>,    smallMask<Row<7>>,
    smallMask<Row<9>>,          smallMask<Column<3>>, smallMask<Column<5>>, smallMask<Column<7>>,
    smallMask<Column<9>>,       smallMask<Square<3>>, smallMask<Square<5>>, smallMask<Rectangle<3, 5>>,
    smallMask<Rectangle<5, 3>>,
};

constexpr bool isPositiveAndOdd(int side) { return side % 2 == 1; }

// Merging sorts every row of a mask anew for each column. Flat masks leave it little else to do.
constexpr bool mergingIsFaster(ImageSize mask) {
  const bool flat = mask.height <= 3;
  return mask.width < (flat ? 2 : 1) * medianMergeWidthLimit && areaOf(mask) < medianMergeAreaLimit;
}

// The copies pay for a long mask that is about one and a half times as wide as high, or more. The rows of the image
// become the lanes of vectors, and must fill one.
constexpr bool transposingIsFaster(ImageSize mask, ImageSize image) {
  const bool wide = mask.width > 20 && mask.width / 3 > mask.height / 2;
  return wide && image.height >= lanes<int16_t> && mergingIsFaster(transposed(mask));
}

Status filterMedian(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask) {
  for (const auto& [size, filter] : SmallMasks)
    if (mask.width == size.width && mask.height == size.height) {
      filter(src, dst);
      return StatusOk;
    }
  if (transposingIsFaster(mask, dst.size())) return filterByMergingTransposed(src, dst, mask);
  return mergingIsFaster(mask) ? filterByMerging(src, dst, mask) : filterByCounting(src, dst, mask, 1, 1);
}

}  // namespace

Status FilterMedian_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst, int32_t dstStep, ImageSize dstRoiSize,
                            ImageSize maskSize, AnchorPoint anchor) {
  if (const Status status = checkArguments(pSrc && pDst, dstRoiSize, srcStep > 0 && dstStep > 0)) return status;
  if (!isPositiveAndOdd(maskSize.width) || !isPositiveAndOdd(maskSize.height)) return StatusBadMaskSize;
  if (!isInside(anchor, maskSize)) return StatusBadAnchor;
  const Rows<const int16_t> src{pSrc, srcStep};
  return filterMedian(src.from(-anchor.x, -anchor.y), {pDst, dstStep, dstRoiSize}, maskSize);
}

}  // namespace tessel::VARIANT
