// What the two orders of the passes, HorizontalFirst and VerticalFirst, are given, and what they ask for.
#pragma once
#include "resize/engine/passes.h"

namespace tessel::VARIANT::resize {

// One image with its filter tables, and scratch memory for what lies between the passes.
template <class T, class Number>
struct Resampling {
  using Weight = WeightFor<T, Number>;

  const Passes<T, Number>& passes;
  Image<const T> source;
  Image<T> destination;
  Axis<Weight> columns, rows;
  Number* scratch;
  int scratchSize;  // in numbers, and no less than the minimum that was asked for
};

// In numbers: what an order cannot do without, and what makes it fastest.
struct ScratchNeed {
  SafeSize minimum, preferred;
};

// So much scratch memory is always to be had.
constexpr int StackScratchBytes = 72 * 1024;

}  // namespace tessel::VARIANT::resize
