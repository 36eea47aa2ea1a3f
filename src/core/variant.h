// The processor variant that this translation unit is compiled for. The build names it: VARIANT is the namespace of all
// that exists once per variant. Whatever differs between variants follows from the traits here.
#pragma once
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "core/runtime/dispatch.h"
#include "tessel.h"

namespace tessel::VARIANT {

constexpr CodeVariant variant = CodeVariant(VARIANT_INDEX);

// ---- What the processor can do ----

constexpr bool hasVectors = variant >= VariantSse2;
constexpr int floatVectorBytes = variant >= VariantAvx ? 32 : hasVectors ? 16 : 0;
constexpr int integerVectorBytes = variant >= VariantAvx2 ? 32 : hasVectors ? 16 : 0;
constexpr bool fusesMultiplyAdd = variant >= VariantAvx2;

// The type in which pixels are computed with. The x87 unit is no faster with floats.
using Real = std::conditional_t<hasVectors, float, double>;

// ---- What a caller can see of the variant ----

// Resizing
constexpr int resizeBufferSlack = variant >= VariantAvx ? 32 : 16;
constexpr bool linearResizeCutsOff16u = variant >= VariantSse41;  // where all taps lie inside the image
constexpr bool cubicResizeRoundsToEven = variant >= VariantSse2;  // there too
constexpr bool antialiasingRoundsToEven = variant >= VariantSsse3;

// Linear filters
// Whether the 16s filter, with small taps, multiplies by a divisor's reciprocal in place of dividing exactly.
constexpr bool multipliesByReciprocal(int kernelWidth, int width) {
  return hasVectors && kernelWidth >= 3 && width >= 16;
}

// The maximum filter and the Gaussian buffer size
constexpr bool undecidedMaximumIsFirst = !hasVectors;  // of two values that are equal, or of which one is a NaN
constexpr int gaussBytesPerTap = variant >= VariantAvx ? 88 : variant == VariantSse41 ? 56 : 72;

// Thresholds and roots
constexpr bool ordersFloatsByBits = !hasVectors;   // in ThresholdValue32f: -0 is below +0, and NaNs have a place
constexpr bool takesNanForNegative = !hasVectors;  // its root is the default NaN, with a warning

// Fourier transforms
constexpr int longestComplexFftOrder = hasVectors ? 28 : 27;  // real signals may be twice as long
constexpr bool hasCoarseSines = hasVectors;                   // the x87 unit gains nothing from fewer digits

// ---- Where one method overtakes another ----

// Histograms and look-up tables
constexpr bool shufflesByteTables = variant >= VariantSse41;
constexpr int mostHistogramLevelsCompared = variant >= VariantAvx2 ? 96 : hasVectors ? 56 : 7;  // more are searched

// Resizing with antialiasing begins with the vertical pass, unless that makes so many times the work.
constexpr double verticalResizeAdvantage = variant >= VariantAvx2 ? 1.35 : 1.05;

// The median filter merges sorted rows for masks below these limits, and counts values from there on.
constexpr int medianMergeWidthLimit = variant >= VariantAvx2 ? 64 : hasVectors ? 32 : 8;
constexpr int medianMergeAreaLimit = variant >= VariantAvx2 ? 1536 : hasVectors ? 1024 : 64;

}  // namespace tessel::VARIANT
