// The methods for masks of any size. The source begins with the corner of the first window. All return StatusOk, or
// StatusOutOfMemory before they have written anything.
#pragma once
#include "core/image.h"

namespace tessel::VARIANT::medians {

// Fast, but its work and its memory grow with the mask's area. For a few thousand cells at most.
Status filterByMerging(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask);

// The same on transposed copies of the pixels, where a flat mask is a tall one: merging shares work between rows only.
Status filterByMergingTransposed(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask);

constexpr ImageSize transposed(ImageSize size) { return {size.height, size.width}; }

// Its work grows with the mask's height only, and its memory not at all. Of a pixel's samples, the first `channels` are
// filtered, each by itself; the others are neither read nor written.
Status filterByCounting(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask, int samples, int channels);

}  // namespace tessel::VARIANT::medians
