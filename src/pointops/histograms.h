// Histograms of integers over the caller's levels, which may come in any order: a pixel counts in every bin that holds
// it. The checks and their order are those of the histograms over even levels.
#pragma once
#include "core/variant.h"

namespace tessel::VARIANT {

Status HistogramOverLevels_8u_C1(const uint8_t* src, int32_t step, int32_t width, int32_t height, int32_t* hist,
                                 const int32_t* levels, int32_t levelCount);

// Each of the three channels has its own bins and levels.
Status HistogramOverLevels_8u_AC4(const uint8_t* src, int32_t step, int32_t width, int32_t height,
                                  int32_t* const hist[3], const int32_t* const levels[3], const int32_t levelCounts[3]);

// These two may return StatusOutOfMemory, with all bins 0.
Status HistogramOverLevels_16u_C1(const uint16_t* src, int32_t step, int32_t width, int32_t height, int32_t* hist,
                                  const int32_t* levels, int32_t levelCount);
Status HistogramOverLevels_16s_C1(const int16_t* src, int32_t step, int32_t width, int32_t height, int32_t* hist,
                                  const int32_t* levels, int32_t levelCount);

}  // namespace tessel::VARIANT
