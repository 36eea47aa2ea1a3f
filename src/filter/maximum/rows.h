// The maxima of all windows of a row. A window that leaves the row ends there.
#pragma once
#include "filter/maximum/order.h"

namespace tessel::VARIANT::maximum {

// One side of the mask.
struct Span {
  int size;
  int before;  // cells before the anchor

  int after() const { return size - 1 - before; }
};

// Windows of a base size come first; larger ones are widened from them.
class RowMaxima {
 public:
  // The span reaches no further than from one end of a row to the other.
  RowMaxima(ImageSize image, Span span);

  void operator()(const float* from, float* to) const;

 private:
  void baseMaxima(const float* from, float* to, int length, int before) const;
  void innerMaxima(const float* from, float* to, int last) const;
  void widen(float* to) const;

  const int width_;
  const Span span_;
  const bool hasCores_;  // the order within a window is fromCore(), not fromCut()
  const int base_;
};

}  // namespace tessel::VARIANT::maximum
