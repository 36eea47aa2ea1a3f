/* tessel: image-processing and small-matrix primitives for 32-bit x86 processes.
 *
 * What holds for every function:
 * - It returns a Status: StatusOk, or one of those listed with it. They are looked for in that order. The first error
 *   found is returned, and nothing is written unless the description says so.
 * - An image is a pointer to its first pixel and a step: the number of bytes, not of pixels, from one row to the next.
 *   Not every function notices a step that is too short. Images may lie at any address. The bytes between rows are
 *   never written.
 * - The end of its name says what it works on. Elements: 1u bits, 8u and 16u unsigned integers, 16s signed ones, 32f
 *   float, 64f double. Pixels: C1 one element, AC4 four, of which the fourth is never written, so the opacity of a new
 *   image is yours to fill in. R: from one region to another, which must not overlap unless the description allows it.
 *   IR: in place.
 * - All memory stays the caller's. A work buffer may lie at any address and hold anything.
 * - It may run on several threads at once, each with its own destination and work buffer.
 * - It sets aside the thread's rounding mode, flush-to-zero and denormals-are-zero modes, precision and exception
 *   masks, and leaves them as it found them: results round to the nearest, denormals count, and nothing traps. The
 *   determinant is the one exception.
 */
#ifndef TESSEL_H
#define TESSEL_H

#include <stdint.h>

#if !defined _WIN32
#define TESSEL_API __attribute__((visibility("default")))
#elif defined TESSEL_BUILDING
#define TESSEL_API
#else
#define TESSEL_API __declspec(dllimport)
#endif

/* The C calling convention, whichever the program is compiled with. */
#ifdef _WIN32
#define TESSEL_CALL __cdecl
#else
#define TESSEL_CALL
#endif

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Records ----------------------------------------------------------------------------------------------------- */

typedef struct ImageSize {
  int32_t width, height;
} ImageSize;

typedef struct ImageRect {
  int32_t x, y, width, height;
} ImageRect;

/* The cell of a mask or kernel that lies over the pixel being computed. */
typedef struct AnchorPoint {
  int32_t x, y;
} AnchorPoint;

/* ---- Statuses ---------------------------------------------------------------------------------------------------- */

/* 0 is success, an error is negative, a warning is positive. Those marked "internal" never reach a caller. */
typedef int32_t Status;

enum {
  StatusOk = 0,

  WarningEmptyDestination = 1,          /* no destination pixel is left to write */
  WarningNegativeSqrtInput = 3,         /* internal: the root of a negative number became a NaN */
  WarningZeroDenominator = 6,           /* internal: a division by zero gave 0 */
  WarningInfiniteArgument = 19,         /* internal: the sine or cosine of an infinite angle became a NaN */
  WarningProcessorNotRecognised = 20,   /* the library knows nothing of this processor's caches; all works */
  WarningNoIntersection = 29,           /* the source region lies outside the source image */
  WarningProcessorInfoUnavailable = 36, /* internal: the processor does not describe itself */
  WarningCacheSizeNotFound = 37,        /* internal: the processor reports no data cache */
  WarningAntialiasIgnored = 46,         /* this kind of interpolation has no antialiased form */

  StatusInvalidArgument = -5,   /* an argument is none of its few allowed values */
  StatusBadSize = -6,           /* a size is not positive or too large, or an offset is negative */
  StatusNullPointer = -8,       /* a pointer is null */
  StatusOutOfMemory = -9,       /* the library could not allocate what it needs */
  StatusBadStep = -14,          /* a step is not positive or, where that is checked, shorter than its row */
  StatusBadFftOrder = -15,      /* internal: a Fourier transform is too long */
  StatusBadFftFlag = -16,       /* internal: a Fourier transform has no such scaling */
  StatusWrongSpec = -17,        /* internal: the record is that of another kind of Fourier transform */
  StatusBadInterpolation = -22, /* no such kind of interpolation, or more than one flag */
  StatusBadResizeFactor = -23,  /* a factor is not positive, not finite, or too large for the kind */
  StatusBadMaskSize = -33,      /* a side of a mask is not positive or, for a median, even */
  StatusBadAnchor = -34,        /* the anchor lies outside the mask */
  StatusStepTooSmall = -37,     /* a step is too short for the region and the mask */
  StatusZeroDivisor = -51,      /* a filter's divisor is 0 */
  StatusBadChannelCount = -53,  /* the number of channels is not 1, 3 or 4 */
  StatusZeroMask = -59,         /* every cell of a mask is 0 */
  StatusBadLutLevels = -106,    /* a look-up table has fewer than two levels */
  StatusBadHistLevels = -107,   /* a histogram has fewer than two levels */
  StatusMisalignedStep = -108,  /* a step is no multiple of the element's size */
  StatusBadMatrixStride = -182, /* a stride is not positive or no multiple of 8 */
  StatusSingularMatrix = -195,  /* an eigenvalue is 0, or next to it: the results may be valid */
  StatusNoConvergence = -205,   /* an iteration did not converge */
  StatusUnsupportedMode = -9999 /* internal: a threshold has no such comparison */
};

/* ---- Initialisation ---------------------------------------------------------------------------------------------- */

/* Each chooses the fastest code that the processor and the operating system can run, for the functions of one module.
 * The first call of a module's function does that by itself; these may be called at any time, or never.
 * Statuses: WarningProcessorNotRecognised, with which the choice is made all the same. */
TESSEL_API Status TESSEL_CALL tessel41qovcvInit(void); /* morphology states, maximum filter, Gaussian buffer size */
TESSEL_API Status TESSEL_CALL tessel41qoviInit(void);  /* all other functions on images */
TESSEL_API Status TESSEL_CALL tessel41qovmInit(void);  /* matrices */

/* ---- Resizing ---------------------------------------------------------------------------------------------------- */

/* The interpolation argument is one of these kinds, with at most one of the flags below. */
typedef enum InterpolationKind {
  Nearest = 1,         /* the pixel under the centre, bit for bit; on the border between two, the left or upper one */
  Linear = 2,          /* 2 x 2 pixels */
  CubicLagrange = 4,   /* 4 x 4 pixels: the polynomial through them */
  CubicBSpline = 5,    /* 4 x 4 pixels: B = 1, C = 0, which blurs */
  CubicCatmullRom = 6, /* 4 x 4 pixels: B = 0, C = 0.5 */
  CubicBC = 7,         /* 4 x 4 pixels: B = 0.5, C = 0.3 */
  SuperSampling = 8,   /* the mean of the area that a destination pixel covers; for factors up to 1 */
  Lanczos = 16         /* 6 x 6 pixels: three lobes */
} InterpolationKind;

/* Where an axis shrinks, the filter widens by as much, so that every source pixel counts.
 * The flag also moves the picture by half a source pixel to the left and up: source pixel j then lies at coordinate j,
 * not at j + 0.5. Adding factor / 2 to both shifts takes that back, but leaves the first pixels of an enlarged axis
 * unwritten. Nearest and SuperSampling ignore the flag, with WarningAntialiasIgnored, and need no such shift. */
#define AntialiasFlag 0x20000000u

/* With either of these, only destination pixels that the source region covers whole are interpolated. Those around
 * them that it covers in part take that share of their nearest interpolated pixel: over black (scale), or over what
 * they held (blend). The blended pixels may differ by one between processors, for every kind. */
#define EdgeScaleFlag 0x40000000u
#define EdgeBlendFlag 0x80000000u

/* The bytes of work buffer for resizing srcRoi into dstRoi, whatever the factors and shifts. nChannel is 1 for C1, and
 * 3 or 4 for AC4. The size depends a little on the processor.
 * Statuses: StatusNullPointer; StatusBadSize for a region with a negative offset or no pixels; StatusBadChannelCount;
 * StatusBadInterpolation; StatusBadSize, with *pSize set to 0, for 2^31 bytes or more; WarningAntialiasIgnored, with
 * the size. */
TESSEL_API Status TESSEL_CALL tessel41qoviResizeGetBufSize(ImageRect srcRoi, ImageRect dstRoi, int32_t nChannel,
                                                           uint32_t interpolation, int32_t* pSize);

/* Resizes a region: the source point (u, v) goes to (xShift + xFactor * u, yShift + yFactor * v). Pixel x covers the
 * coordinates from x to x + 1.
 *
 * pSrc and pDst point to pixel (0, 0) of their whole images, not to the regions, and all coordinates count from there:
 * for a crop from column x on to fill the destination from column 0 on, xShift is -xFactor * x. With a shift of 0 the
 * crop may lie outside dstRoi, which gives WarningEmptyDestination.
 *
 * Written are the pixels of dstRoi whose centres lie on the picture of srcRoi, as far as that is inside srcSize; no
 * others, but for the edge flags. Filters read beyond srcRoi, anywhere inside srcSize, and beyond that they repeat the
 * edge. The steps are not checked.
 * pBuffer has the size that tessel41qoviResizeGetBufSize tells for the same regions and interpolation. Only
 * antialiasing may allocate more, but not for a whole image that fills a dstRoi of 8 x 8 or more. A call takes up to
 * 100 KB of stack.
 *
 * A source image under 6 pixels wide or high is resized with CubicLagrange in place of Lanczos, one under 4 with Linear
 * in place of any cubic kind.
 *
 * Integers are rounded to the nearest, halves away from zero, and saturated. Away from the image's edges, 16u Linear is
 * truncated from SSE4.1 on, and the cubic kinds round halves to even from SSE2 on; antialiasing rounds them so
 * everywhere from SSSE3 on. Nearest and 8u Linear, whose weights have 14 bits, are the same on every processor; other
 * results may differ in their last place. Antialiasing sums in single precision from SSE2 on, so windows of many
 * thousand pixels in a line drift further, for integers too: 100,000 columns of 40001 may give 39998.
 *
 * A NaN or an infinity spoils the pixels whose filter window holds it, usually even with the weight 0, and no others.
 * A window is as long as the filter, rounded up to whole pixels, and ends at the image's edge.
 *
 * 32f results may overflow where neighbours differ by more than FLT_MAX, where pixels next to it meet negative weights,
 * and, with SuperSampling, where the pixels of an area add up to more. So -FLT_MAX, a common mark for missing data, may
 * become a NaN, an infinity or, beside data, any number.
 *
 * Statuses: StatusNullPointer; StatusBadSize for an empty srcSize, or a region with a negative offset or no pixels;
 * StatusBadResizeFactor for a factor that is not positive, or a factor or shift that is not finite;
 * StatusBadInterpolation; StatusBadResizeFactor for SuperSampling with a factor above 1; WarningNoIntersection and
 * WarningEmptyDestination, which write nothing; StatusBadResizeFactor for a factor below 1e-100; StatusBadSize if the
 * filters' weights would take 2^31 bytes or more, or a window could reach source row or column 2^31 - 1;
 * StatusOutOfMemory; WarningAntialiasIgnored, with the full result. */
TESSEL_API Status TESSEL_CALL tessel41qoviResizeSqrPixel_8u_C1R(const uint8_t* pSrc, ImageSize srcSize, int32_t srcStep,
                                                                ImageRect srcRoi, uint8_t* pDst, int32_t dstStep,
                                                                ImageRect dstRoi, double xFactor, double yFactor,
                                                                double xShift, double yShift, uint32_t interpolation,
                                                                uint8_t* pBuffer);
TESSEL_API Status TESSEL_CALL tessel41qoviResizeSqrPixel_8u_AC4R(const uint8_t* pSrc, ImageSize srcSize,
                                                                 int32_t srcStep, ImageRect srcRoi, uint8_t* pDst,
                                                                 int32_t dstStep, ImageRect dstRoi, double xFactor,
                                                                 double yFactor, double xShift, double yShift,
                                                                 uint32_t interpolation, uint8_t* pBuffer);
TESSEL_API Status TESSEL_CALL tessel41qoviResizeSqrPixel_16u_C1R(const uint16_t* pSrc, ImageSize srcSize,
                                                                 int32_t srcStep, ImageRect srcRoi, uint16_t* pDst,
                                                                 int32_t dstStep, ImageRect dstRoi, double xFactor,
                                                                 double yFactor, double xShift, double yShift,
                                                                 uint32_t interpolation, uint8_t* pBuffer);
TESSEL_API Status TESSEL_CALL tessel41qoviResizeSqrPixel_16u_AC4R(const uint16_t* pSrc, ImageSize srcSize,
                                                                  int32_t srcStep, ImageRect srcRoi, uint16_t* pDst,
                                                                  int32_t dstStep, ImageRect dstRoi, double xFactor,
                                                                  double yFactor, double xShift, double yShift,
                                                                  uint32_t interpolation, uint8_t* pBuffer);
TESSEL_API Status TESSEL_CALL tessel41qoviResizeSqrPixel_16s_C1R(const int16_t* pSrc, ImageSize srcSize,
                                                                 int32_t srcStep, ImageRect srcRoi, int16_t* pDst,
                                                                 int32_t dstStep, ImageRect dstRoi, double xFactor,
                                                                 double yFactor, double xShift, double yShift,
                                                                 uint32_t interpolation, uint8_t* pBuffer);
TESSEL_API Status TESSEL_CALL tessel41qoviResizeSqrPixel_32f_C1R(const float* pSrc, ImageSize srcSize, int32_t srcStep,
                                                                 ImageRect srcRoi, float* pDst, int32_t dstStep,
                                                                 ImageRect dstRoi, double xFactor, double yFactor,
                                                                 double xShift, double yShift, uint32_t interpolation,
                                                                 uint8_t* pBuffer);

/* ---- Histograms, look-up tables and packed bits ------------------------------------------------------------------ */

/* The functions of this section ask of a step only that it be positive: rows that are only read may overlap.
 *
 * A histogram has nLevels levels and nLevels - 1 bins. pHist[k] receives the number of pixels v with
 * pLevels[k] <= v < pLevels[k + 1]; so a pixel that equals the last level is not in the last bin. */

/* A histogram over levels that the function spaces evenly from lowerLevel to upperLevel and writes to pLevels. Where
 * the span is no multiple of the number of bins, the first bins are one wider: 4 levels from 0 to 10 are 0, 4, 7, 10.
 * The bounds may be any numbers; 257 levels from 0 to 256 count each value of 8 bits. If upperLevel is below
 * lowerLevel, all bins are 0 and the levels fall, unless the span is shorter than nLevels - 1: then all are lowerLevel.
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadStep, StatusBadHistLevels. For 16 bits also StatusOutOfMemory,
 * with the levels written and the bins 0. */
TESSEL_API Status TESSEL_CALL tessel41qoviHistogramEven_8u_C1R(const uint8_t* pSrc, int32_t srcStep, ImageSize roiSize,
                                                               int32_t* pHist, int32_t* pLevels, int32_t nLevels,
                                                               int32_t lowerLevel, int32_t upperLevel);
TESSEL_API Status TESSEL_CALL tessel41qoviHistogramEven_16u_C1R(const uint16_t* pSrc, int32_t srcStep,
                                                                ImageSize roiSize, int32_t* pHist, int32_t* pLevels,
                                                                int32_t nLevels, int32_t lowerLevel,
                                                                int32_t upperLevel);
TESSEL_API Status TESSEL_CALL tessel41qoviHistogramEven_16s_C1R(const int16_t* pSrc, int32_t srcStep, ImageSize roiSize,
                                                                int32_t* pHist, int32_t* pLevels, int32_t nLevels,
                                                                int32_t lowerLevel, int32_t upperLevel);

/* The same for each of three channels, with its own entry in each of the five arrays. The last three are only read.
 * Statuses: StatusNullPointer for an argument; channel by channel StatusNullPointer and StatusBadHistLevels;
 * StatusBadSize, StatusBadStep. */
TESSEL_API Status TESSEL_CALL tessel41qoviHistogramEven_8u_AC4R(const uint8_t* pSrc, int32_t srcStep, ImageSize roiSize,
                                                                int32_t* pHist[3], int32_t* pLevels[3],
                                                                int32_t nLevels[3], int32_t lowerLevel[3],
                                                                int32_t upperLevel[3]);

/* A histogram over the caller's levels. They need not rise: a pixel counts in every bin that holds it. A NaN is in no
 * bin, and a bin with a NaN for a level is empty.
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadStep, StatusBadHistLevels. */
TESSEL_API Status TESSEL_CALL tessel41qoviHistogramRange_32f_C1R(const float* pSrc, int32_t srcStep, ImageSize roiSize,
                                                                 int32_t* pHist, const float* pLevels, int32_t nLevels);

/* Maps pixels along straight lines. pValues and pLevels have nLevels entries each, which may be any numbers. A pixel v
 * with pLevels[k] <= v < pLevels[k + 1] becomes
 *   pValues[k] + (v - pLevels[k]) * (pValues[k + 1] - pValues[k]) / (pLevels[k + 1] - pLevels[k]),
 * plus 0.5, cut toward zero and saturated. So negative results come out one above the nearest integer: -10 gives -9.
 * Results at or next to a tie may be off by one.
 * - Pixels in no range, and all from the last level on, stay as they are. To map 255, end with 256.
 * - Where ranges overlap, the last one counts.
 * - A range that holds a single value of the pixels' type maps it to pValues[k], saturated. A range that lies above
 *   the type's highest value maps that one, too: leave it out.
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadStep, StatusBadLutLevels; for 16 bits StatusOutOfMemory. */
TESSEL_API Status TESSEL_CALL tessel41qoviLUT_Linear_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, ImageSize roiSize,
                                                             const int32_t* pValues, const int32_t* pLevels,
                                                             int32_t nLevels);
TESSEL_API Status TESSEL_CALL tessel41qoviLUT_Linear_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep, ImageSize roiSize,
                                                              const int32_t* pValues, const int32_t* pLevels,
                                                              int32_t nLevels);
TESSEL_API Status TESSEL_CALL tessel41qoviLUT_Linear_16s_C1IR(int16_t* pSrcDst, int32_t srcDstStep, ImageSize roiSize,
                                                              const int32_t* pValues, const int32_t* pLevels,
                                                              int32_t nLevels);

/* The same formula, with nothing added; its last bits may differ between processors. Where ranges overlap, the first
 * one counts. Pixels in no range, NaNs among them, keep their bits.
 *
 * To leave a range open at one end, make the level there -INFINITY or INFINITY. Its finite pixels take the value of the
 * other level; -INFINITY takes that of its own, and INFINITY is in no range.
 *
 * From SSE2 on, slopes and a pixel's distance from its level have single precision: a range that begins at -1e9 costs
 * digits, so does a slope below FLT_MIN, and results next to FLT_MAX may become infinite.
 *
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadStep, StatusBadLutLevels, StatusOutOfMemory. */
TESSEL_API Status TESSEL_CALL tessel41qoviLUT_Linear_32f_C1IR(float* pSrcDst, int32_t srcDstStep, ImageSize roiSize,
                                                              const float* pValues, const float* pLevels,
                                                              int32_t nLevels);

/* Turns set bits into pixels of 255 and clear ones into 0. Each source row begins in its first byte, after
 * srcBitOffset % 8 bits, counted from the highest. To skip whole bytes, move pSrc. Only bytes that hold a pixel are
 * read.
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadStep; StatusBadSize for a negative offset. */
TESSEL_API Status TESSEL_CALL tessel41qoviConvert_1u8u_C1R(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset,
                                                           uint8_t* pDst, int32_t dstStep, ImageSize roiSize);

/* ---- Linear filters ---------------------------------------------------------------------------------------------- */

/* Convolves a region with a kernel of kw x kh taps, which lie row after row. The kernel is applied flipped:
 *
 *   sum(x, y) = the sum over r < kh and c < kw of pKernel[r * kw + c] * src(x + anchor.x - c, y + anchor.y - r)
 *
 * pSrc is the source pixel that lines up with the first of the destination. There is no border: the source is read from
 * kw - 1 - anchor.x columns before the region to anchor.x after it, and from kh - 1 - anchor.y rows above it to
 * anchor.y below, and all that must exist. The anchor may lie outside the kernel. A step that is no multiple of the
 * element's size is rounded down to such a multiple. Nothing is allocated; a call takes about 34 KiB of stack.
 *
 * A pixel's value depends on its window and the kernel, not on its place, on addresses, on the size of the region (but
 * see the 16s filter) or on the thread's rounding mode. A kernel that is a column times a row takes two passes, one
 * with each, and is much faster; kernels above 512 a side always take one pass over all their taps.
 *
 * Statuses: StatusNullPointer; StatusBadSize for the region or the kernel; StatusZeroDivisor; StatusBadStep unless
 * srcStep holds dstRoiSize.width + kw - 1 pixels and dstStep dstRoiSize.width; StatusBadSize for a kernel of 2 GiB or
 * more. */

/* Stores the sum, computed in single precision: with fused multiply-add on processors with AVX2, in double precision
 * on those without SSE2.
 *
 * With SSE2, a kernel also takes two passes if it is a column times a row but for roundings, as a normalised Gaussian
 * is. Its taps must fill their 24 bits. They may be off by up to four millionths of themselves, those below 2^-32 of
 * the largest by up to twelve, and those below FLT_MIN by a rounding, or be 0 instead. A kernel with a single tap that
 * is not zero takes one pass.
 *
 * One pass overflows where a part of the sum does, two passes only where the result does: they compute weighted means
 * of the pixels, which are scaled at the end and, as all floats, have fewer digits below FLT_MIN. */
TESSEL_API Status TESSEL_CALL tessel41qoviFilter_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst,
                                                         int32_t dstStep, ImageSize dstRoiSize, const float* pKernel,
                                                         ImageSize kernelSize, AnchorPoint anchor);

/* Stores the exact sum over the divisor, rounded to the nearest integer, halves to the even one, and saturated.
 * Processors with SSE2 multiply by the divisor's reciprocal in single precision, which may be off by one at or next to
 * a half, if all this holds: the divisor is not 1 or a positive power of two; the kernel is at least 3 wide and the
 * region 16; every tap lies from -32767 to 32766, and their magnitudes add up to at most 65534. Sums have 64 bits,
 * which only 131072 taps or more can overflow. */
TESSEL_API Status TESSEL_CALL tessel41qoviFilter_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                         int32_t dstStep, ImageSize dstRoiSize, const int32_t* pKernel,
                                                         ImageSize kernelSize, AnchorPoint anchor, int32_t divisor);

/* Stores the sum over the divisor, rounded to the nearest integer, halves to the even one, and saturated. The quotient
 * has single precision, so at or next to a half the result may be off by one. With SSE2:
 * - if the taps' magnitudes add up to at most 32767, the sum is exact, and so is the result if every tap over the
 *   divisor is a whole number over a power of two, as 500 / 1000 is;
 * - larger taps may be divided first and then summed in single precision, as by the 32f filter.
 * Unlike the others it reports a null kernel, an empty kernel and a zero divisor before any other error. */
TESSEL_API Status TESSEL_CALL tessel41qoviFilter_16u_C1R(const uint16_t* pSrc, int32_t srcStep, uint16_t* pDst,
                                                         int32_t dstStep, ImageSize dstRoiSize, const int32_t* pKernel,
                                                         ImageSize kernelSize, AnchorPoint anchor, int32_t divisor);

/* ---- Median filter ----------------------------------------------------------------------------------------------- */

/* Replaces every pixel by the median of a window of maskSize around it: destination pixel (x, y) is the value in the
 * middle of the sorted source pixels (x - anchor.x + i, y - anchor.y + j), for all cells (i, j) of the mask. The result
 * is the same on every processor.
 *
 * There is no border handling. The windows cover dstRoiSize.width + maskSize.width - 1 columns and dstRoiSize.height +
 * maskSize.height - 1 rows from source pixel (-anchor.x, -anchor.y) on: all of these must exist, and no others are
 * read. Steps need not be even.
 *
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadStep (not positive), StatusBadMaskSize (a side is not positive,
 * or even), StatusBadAnchor, StatusOutOfMemory (also for a mask of 2^28 cells or more; never for masks up to 5x5, nor
 * for lines of up to 9 cells). */
TESSEL_API Status TESSEL_CALL tessel41qoviFilterMedian_16s_C1R(const int16_t* pSrc, int32_t srcStep, int16_t* pDst,
                                                               int32_t dstStep, ImageSize dstRoiSize,
                                                               ImageSize maskSize, AnchorPoint anchor);

/* ---- Maximum filter ---------------------------------------------------------------------------------------------- */

/* Each pixel becomes the largest of those under a rectangle of maskSize whose anchor lies on it. Where the rectangle
 * leaves the region, the nearest pixel of the region stands in: nothing outside is read. Nothing is allocated; pBuffer
 * has the size that the next function reports.
 *
 * Every result is one of the pixels under the mask. Where a NaN lies there, it may be any of them; where zeros of both
 * signs are the largest, either. The same call gives the same result on all processors with SSE2. On those without,
 * these cases may go another way, and a signalling NaN may come out quiet.
 *
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadMaskSize, StatusBadAnchor; then for srcStep, and after it for
 * dstStep: StatusBadStep (below 4 * roiSize.width), StatusMisalignedStep. */
TESSEL_API Status TESSEL_CALL tessel41qoviFilterMaxBorderReplicate_32f_C1R(const float* pSrc, int32_t srcStep,
                                                                           float* pDst, int32_t dstStep,
                                                                           ImageSize roiSize, ImageSize maskSize,
                                                                           AnchorPoint anchor, uint8_t* pBuffer);

/* The bytes of a work buffer that serves all regions up to this width and all masks up to this height:
 * (8 * roiWidth + 80) * maskSize.height + 32.
 * Statuses: StatusNullPointer, StatusBadSize (roiWidth), StatusBadMaskSize, StatusBadSize (2 GiB or more). */
TESSEL_API Status TESSEL_CALL tessel41qoviFilterMaxGetBufferSize_32f_C1R(int32_t roiWidth, ImageSize maskSize,
                                                                         int32_t* pBufferSize);

/* The bytes of a work buffer for a Gaussian filter of kernelSize by kernelSize taps; the filter itself is not in this
 * library. The size depends on the processor, and not on the region's height.
 * Statuses: StatusNullPointer, StatusBadSize (roiSize), StatusInvalidArgument (kernelSize is even or below 3),
 * StatusBadSize (2 GiB or more). */
TESSEL_API Status TESSEL_CALL tessel41qoviFilterGaussGetBufferSize_32f_C1R(ImageSize roiSize, int32_t kernelSize,
                                                                           int32_t* pBufferSize);

/* ---- Morphology -------------------------------------------------------------------------------------------------- */

/* A mask is maskSize.width by maskSize.height bytes, row after row; every byte but 0 is a set cell. Dilation writes the
 * largest and erosion the smallest of the source pixels (x - anchor.x + column, y - anchor.y + row) over all set cells.
 * The mask is not mirrored: for the second step of a closing or an opening, turn it by 180 degrees, and the anchor with
 * it. The results are the same on every processor.
 *
 * A call or a state takes at most 32 MB plus 16 bytes for each cell of the mask. In place, a call may also copy as many
 * rows of the region as the mask is high, each padded to 64 bytes. To keep to that, large masks take more time. */

/* These two read the pixels around the source region: all that the mask's rectangle can cover must exist. Beyond a
 * picture's edge, 0 is neutral for a dilation, and 255 for an erosion. They work in place if pSrc equals pDst and the
 * steps are equal. Out of place, a mask of at most 32 bytes allocates nothing.
 *
 * Statuses: StatusNullPointer, StatusBadStep (not positive), StatusBadSize, StatusBadMaskSize, StatusZeroMask,
 * StatusBadAnchor, StatusStepTooSmall (srcStep is below roiSize.width + maskSize.width - 1, or dstStep below
 * roiSize.width), StatusOutOfMemory. */
TESSEL_API Status TESSEL_CALL tessel41qoviDilate_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                        int32_t dstStep, ImageSize roiSize, const uint8_t* pMask,
                                                        ImageSize maskSize, AnchorPoint anchor);
TESSEL_API Status TESSEL_CALL tessel41qoviErode_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst,
                                                       int32_t dstStep, ImageSize roiSize, const uint8_t* pMask,
                                                       ImageSize maskSize, AnchorPoint anchor);

/* A mask made ready for many dilations, with their work memory. It serves one call at a time. */
typedef struct MorphologyState MorphologyState;

enum { BorderKindReplicate = 1 /* a pixel outside the region has the value of the nearest one inside */ };

/* Allocates a state for regions up to roiWidth wide, of any height. The mask is not needed afterwards. It may have no
 * set cell: then the dilation is a copy.
 * Statuses: StatusNullPointer (pMask), StatusBadSize (roiWidth or maskSize), StatusBadAnchor, StatusNullPointer
 * (ppState), StatusOutOfMemory (also if roiWidth + maskSize.width exceeds 2^31 - 1). */
TESSEL_API Status TESSEL_CALL tessel41qoviMorphologyInitAlloc_8u_C1R(int32_t roiWidth, const uint8_t* pMask,
                                                                     ImageSize maskSize, AnchorPoint anchor,
                                                                     MorphologyState** ppState);

/* Releases a state.
 * Statuses: StatusNullPointer. */
TESSEL_API Status TESSEL_CALL tessel41qoviMorphologyFree(MorphologyState* pState);

/* Dilates with the state's mask. Nothing outside the source region is read, and nothing is allocated.
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadStep, StatusInvalidArgument (borderType is not
 * BorderKindReplicate), StatusBadSize (the region is wider than the state allows). */
TESSEL_API Status TESSEL_CALL tessel41qoviDilateBorderReplicate_8u_C1R(const uint8_t* pSrc, int32_t srcStep,
                                                                       uint8_t* pDst, int32_t dstStep,
                                                                       ImageSize roiSize, int32_t borderType,
                                                                       MorphologyState* pState);

/* ---- Convolution and correlation --------------------------------------------------------------------------------- */

/* The full convolution of two images: dst(x, y) is the sum of all src2(i, j) * src1(x - i, y - j), where src1 is 0
 * outside its size. The destination is src1Size.width + src2Size.width - 1 pixels wide and as many high by the heights.
 * Either source may be the larger one, and their steps may be shorter than their rows.
 *
 * If a source has at most 120 pixels, or the destination at most 2960, the products themselves are summed up: results
 * of whole numbers are exact while all sums stay below 2^24, and nothing is allocated. Else Fourier transforms may be
 * used; their rounding errors, of single precision, are relative to the largest results nearby. An infinity or a NaN
 * may spoil more results than it has a share in, and so may products from about 1e34 on, which overflow on the way.
 *
 * Statuses: StatusNullPointer, StatusBadSize, StatusBadStep (not positive), StatusOutOfMemory. */
TESSEL_API Status TESSEL_CALL tessel41qoviConvFull_32f_C1R(const float* pSrc1, int32_t src1Step, ImageSize src1Size,
                                                           const float* pSrc2, int32_t src2Step, ImageSize src2Size,
                                                           float* pDst, int32_t dstStep);

/* How much a template resembles the image around each pixel, from -1 to 1 but for rounding errors. The destination has
 * the size of the source. For dst(x, y), the template's cell (width / 2, height / 2) lies over src(x, y); the window is
 * the pixels under the template, which are 0 outside the source. The steps of both may be shorter than rows.
 *
 * Near the edges, those zeros can make the best match. To search whole windows only, take x from tplSize.width / 2 to
 * srcSize.width - (tplSize.width + 1) / 2, and y likewise.
 *
 * Norm:      sum(t * s) / sqrt(sum(t * t) * sum(s * s)), of the template's cells t and the window's pixels s.
 * NormLevel: the same after template and window have each lost their mean: the correlation coefficient.
 *
 * The template's sum of squares counts as at least 2^-46. The result is 0 where there is nothing to compare: where the
 * window's sum of squares is below 2^-23 (Norm) or 2^-46 of the template's (NormLevel), or below about 2^-44 of that of
 * the pixels nearby. So black windows, and for NormLevel flat ones, give 0. Windows whose sum of squares exceeds
 * FLT_MAX, as it may from pixels of 1e17 on, give 0 too, or a NaN if the template's sum does the same. Rounding errors
 * spread as in a convolution through Fourier transforms.
 *
 * An outlier, a pixel that is not finite or hundreds of times brighter than most around it, spoils at most the results
 * whose windows hold it: its surroundings are computed again without it. With outliers all over, however many, a call
 * takes up to four times as long, and nearly as much more for each further group that is hundreds of times brighter.
 *
 * Statuses: StatusNullPointer, StatusBadSize (also a template wider or higher than the source), StatusBadStep (not
 * positive), StatusOutOfMemory. */
TESSEL_API Status TESSEL_CALL tessel41qoviCrossCorrSame_Norm_32f_C1R(const float* src, int32_t srcStep,
                                                                     ImageSize srcSize, const float* tpl,
                                                                     int32_t tplStep, ImageSize tplSize, float* dst,
                                                                     int32_t dstStep);
TESSEL_API Status TESSEL_CALL tessel41qoviCrossCorrSame_NormLevel_32f_C1R(const float* src, int32_t srcStep,
                                                                          ImageSize srcSize, const float* tpl,
                                                                          int32_t tplStep, ImageSize tplSize,
                                                                          float* dst, int32_t dstStep);

/* ---- Matrices ---------------------------------------------------------------------------------------------------- */

/* A matrix has n rows of n doubles, at any address. Element (i, j) lies i * stride1 + j * stride2 bytes behind the
 * first: the strides are 8 * n and 8 for a matrix stored by rows, 8 and 8 * n for one stored by columns. Both must be
 * positive multiples of 8. The bytes between elements are neither read nor written. */

/* The determinant of a matrix, in *pDst. That of a singular matrix is 0 or a rounding error, with StatusOk.
 *
 * Orders 3 to 6 are expanded by minors and do not touch pBuffer, which must not be null all the same. They overflow
 * where products of their elements do, and lose digits where large products nearly cancel. Like a formula in the
 * caller's own code, they are subject to the thread's SSE rounding and flushing modes and exception masks.
 * All other orders are eliminated with partial pivoting in pBuffer, which holds 8 * n * n + 4 * n bytes. They give 0
 * when the magnitude of a pivot is below 2 * n^3 * DBL_MIN, when that of the last is not above it, and for a NaN.
 * The last bits may depend on the processor and, for orders 3 to 6, on whether srcStride2 is 8.
 *
 * Statuses: StatusNullPointer; StatusBadSize (n < 1); StatusBadMatrixStride. */
TESSEL_API Status TESSEL_CALL tessel41qovmDet_m_64f(const double* pSrc, int32_t srcStride1, int32_t srcStride2,
                                                    int32_t n, double* pBuffer, double* pDst);

/* The eigenvalues and eigenvectors of a symmetric matrix. pDstValues receives n adjacent values, and column k of
 * pDstVectors the vector of value k. The vectors are orthogonal, of length 1, and have the same signs on every
 * processor. The values descend, except for order 2: there the one of larger magnitude comes first. From order 3 on,
 * elements of about 1e-8 outside the three middle diagonals may be taken for zeros, if the largest is at least 2^-8;
 * smaller matrices are scaled up first.
 *
 * Both triangles of the source must be filled in; their symmetry is not checked. pBuffer holds 8 * n * n bytes; order 1
 * does not touch it, but it must not be null. The source, the buffer, the values and the single elements of the vectors
 * must not overlap.
 *
 * Statuses: StatusNullPointer; StatusBadSize (n < 1); StatusBadMatrixStride (of either matrix); and then
 * - StatusNoConvergence, from order 3 on, as a rule for elements that are not finite or whose squares are not. Both
 *   outputs have been written to and mean nothing.
 * - StatusSingularMatrix, if the product of the values has a magnitude of at most 2^-52. That is so for most
 *   covariances of a grey picture's colours, and for some regular matrices of small elements. From order 3 on both
 *   outputs are valid; for order 2 nothing is written. A value that should be 0 may be slightly negative. */
TESSEL_API Status TESSEL_CALL tessel41qovmEigenValuesVectorsSym_m_64f(const double* pSrc, int32_t srcStride1,
                                                                      int32_t srcStride2, double* pBuffer,
                                                                      double* pDstVectors, int32_t dstStride1,
                                                                      int32_t dstStride2, double* pDstValues,
                                                                      int32_t n);

#ifdef __cplusplus
}
#endif

#endif /* TESSEL_H */
