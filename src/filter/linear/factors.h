// A kernel that is a column times a row takes only as many products for a pixel as these two have taps. Whether it
// counts as one depends on its taps alone, never on the image, and so does the rounding of its sums.
#pragma once
#include "filter/linear/kernel.h"

namespace tessel::VARIANT::linear {

constexpr int LongestFactor = 512;

// Of whole taps or of floats. False if the kernel has none, or is too small to gain by them.
//
// The kernel is column() times row() times scale(). The magnitudes of float taps add up to less than 1 in either
// factor, so neither pass can overflow, and the scale is a power of two. For whole taps it is 1.
template <class Tap>
class Factors {
 public:
  explicit Factors(const Kernel<Tap>& kernel);

  explicit operator bool() const { return found_; }
  Kernel<Tap> column() const { return {column_, {1, size_.height}}; }
  Kernel<Tap> row() const { return {row_, {size_.width, 1}}; }
  Tap scale() const { return scale_; }

 private:
  bool find(const Kernel<Tap>& kernel);
  void reduceColumn();

  ImageSize size_;
  Tap column_[LongestFactor], row_[LongestFactor];
  Tap scale_ = 1;
  bool found_;
};

}  // namespace tessel::VARIANT::linear
