// The maxima of all windows of a row. A window that leaves the row ends there.
#pragma once
#include "core/image.h"
#include "filter/maximum/order.h"

namespace tessel::VARIANT::maximum {

// The mask in one direction.
struct Span {
  int size;
  int before;  // cells before the anchor

  int after() const { return size - 1 - before; }
};

// A first pass takes windows of a base size, in one of the two orders of order.h. Where the mask is wider than that,
// further passes widen them in place.
class RowMaxima {
 public:
  // The span reaches no further than from one end of a row to the other.
  RowMaxima(ImageSize image, Span span);

  void operator()(const float* from, float* to) const;

 private:
  void baseMaxima(const float* from, float* to, int length, int before) const;
  void innerMaxima(const float* from, float* to, int last) const;
  void maximaInOrder(const float* from, float* to, int last) const;
  void widen(float* to) const;

  const int width_;
  const Span span_;
  const bool byTrees_;  // or by blocks
  const int baseSize_;
  const int period_;   // of the order, in pixels
  const int stretch_;  // windows that are done together: the same number of whole periods for each lane
};

}  // namespace tessel::VARIANT::maximum
