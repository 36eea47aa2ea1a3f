// The two methods for masks of any size. The source begins with the corner of the first window. Both return StatusOk,
// or StatusOutOfMemory before they have written anything.
#pragma once
#include "core/image.h"

namespace tessel::VARIANT::medians {

// Fast, but its work and its memory grow with the mask's area. For a few thousand cells at most.
Status filterByMerging(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask);

// Its work grows with the mask's height only, and its memory not at all. For fewer than 2^32 cells.
Status filterByCounting(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask);

}  // namespace tessel::VARIANT::medians
