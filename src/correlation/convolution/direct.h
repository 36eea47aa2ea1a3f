// Convolution as the sum of its products, for a run of neighbouring results at a time. Where a run reaches beyond the
// image, its pixels are first copied into a window with zeros around them.
#pragma once
#include "core/memory.h"
#include "core/vector.h"
#include "correlation/convolution/task.h"

namespace tessel::VARIANT::correlation {

class DirectConvolver {
 public:
  // The sums of a run, a tap and a product are all that the registers hold.
  static constexpr int RunVectors = 6, Run = RunVectors * lanes<Real>;

  explicit DirectConvolver(const Task& task);

  // In the time of one result times one tap.
  static double costOf(const Task& task);

  explicit operator bool() const { return bool(window_); }
  ImageSize blockSize() const;
  void prepare() const {}
  void compute(ImageRect block) const;

 private:
  // Enough for kernels of up to 120 taps and for up to 2960 results, whatever their shapes: these need no heap.
  static constexpr int WindowOnStack = 6144;

  struct Strip {
    Rows<const float> pixels;
    int results;
  };

  int rowsUnder(int resultRows) const;
  Strip stripAt(int x, int results, int top, int rows) const;
  int computeStrip(ImageRect rest) const;

  const Task task_;
  const SafeSize capacity_;
  Buffer<float, WindowOnStack> window_;
};

}  // namespace tessel::VARIANT::correlation
