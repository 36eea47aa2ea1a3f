/* tessel: image-processing and small-matrix primitives for 32-bit x86 processes.
 *
 * What holds for every function:
 * - It returns a Status. Errors are listed in the order in which they are looked for; the first one found is returned,
 *   and nothing is written unless its description says so.
 * - An image is a pointer to its first pixel and a step: the number of bytes from one row to the next. Images may lie
 *   at any address. The bytes between rows are never written.
 * - The end of its name says what it works on. Elements: 1u bits, 8u and 16u unsigned integers, 16s signed ones, 32f
 *   float, 64f double. Pixels: C1 one element, AC4 four, of which the fourth is left alone. R: from one region to
 *   another, which must not overlap unless the description allows it. IR: in place.
 * - All memory stays the caller's. A work buffer may lie at any address and hold anything.
 * - It may run on several threads at once, each with its own destination and work buffer.
 * - It leaves the thread's rounding mode, precision and exception masks as it found them.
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
  StatusBadStep = -14,          /* a step is not positive, or shorter than its row */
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
  StatusSingularMatrix = -195,  /* the determinant's magnitude is at most 2^-52 */
  StatusNoConvergence = -205,   /* an iteration did not converge */
  StatusUnsupportedMode = -9999 /* internal: a threshold has no such comparison */
};

/* ---- Initialisation ---------------------------------------------------------------------------------------------- */

/* Each chooses the fastest code that the processor and the operating system can run, for the functions of one module.
 * The first call of a module's function does that by itself; these may be called at any time, or never.
 * Returns StatusOk or WarningProcessorNotRecognised; the choice is the same with both. */
TESSEL_API Status tessel41qovcvInit(void); /* morphology states, the maximum filter, the Gaussian buffer size */
TESSEL_API Status tessel41qoviInit(void);  /* all other functions on images */
TESSEL_API Status tessel41qovmInit(void);  /* matrices */

/* ---- Resizing ---------------------------------------------------------------------------------------------------- */

/* ---- Histograms, look-up tables and packed bits ------------------------------------------------------------------ */

/* ---- Linear filters ---------------------------------------------------------------------------------------------- */

/* ---- Median filter ----------------------------------------------------------------------------------------------- */

/* ---- Maximum filter ---------------------------------------------------------------------------------------------- */

/* ---- Morphology -------------------------------------------------------------------------------------------------- */

/* ---- Convolution and correlation --------------------------------------------------------------------------------- */

/* ---- Matrices ---------------------------------------------------------------------------------------------------- */

#ifdef __cplusplus
}
#endif

#endif /* TESSEL_H */
