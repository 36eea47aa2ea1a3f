// All results of a block share the rounding errors of its brightest pixel, in the transforms and in the sliding sums.
// An outlier, a pixel that is not finite or far brighter than most, drowns the windows that do not even hold it. For
// those the block is computed again, with zeros in place of the outliers.
#pragma once
#include "core/memory.h"
#include "correlation/convolution/task.h"

namespace tessel::VARIANT::correlation {

// The outliers of one block: the pixels whose binary exponents reach a limit. At first there are none.
class Outliers {
 public:
  // Pixels below `black` are too faint to be worth rescuing.
  explicit Outliers(float black);

  // Lowers the limit below the brightest of the other pixels, if that is an outlier among them, and tells whether it
  // was. There are only 256 exponents, so that soon comes to an end.
  bool findMore(const View<const float>& pixels);

  bool includes(const float* pixel) const;
  void zeroIn(Image<float> pixels) const;

 private:
  const int16_t black_;  // the highest exponent that is surely black
  int16_t limit_ = INT16_MAX;
};

// Room for the results of a block without its outliers, of which only some are right.
class RecomputedResults {
 public:
  RecomputedResults(ImageSize window, ImageSize largestBlock);

  explicit operator bool() const { return bool(memory_); }
  Rows<float> rows() const { return rows_; }

  // Replaces those results of the block whose windows hold no outlier.
  void mergeInto(const Task& block, Outliers outliers) const;

 private:
  WorkArea memory_;
  Rows<float> rows_{};
  int* firstCleanRows_ = nullptr;
};

}  // namespace tessel::VARIANT::correlation
