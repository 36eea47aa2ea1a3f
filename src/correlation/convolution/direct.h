// Convolution as the sum of its products. A run of neighbouring results is summed in registers. Where a run reaches
// beyond the image, or the pixels of a row are not contiguous, they are first copied and padded with zeros.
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

  // The unit is the time for one tap of one result.
  static double costOf(const Task& task);

  explicit operator bool() const { return bool(padded_); }
  ImageSize blockSize() const { return blockSize_; }
  void prepare(const View<const float>&) const {}
  void compute(const Task& block) const;  // which may also be the whole task

 private:
  // Enough for kernels of up to 120 taps and for up to 2960 results, whatever their shapes: these need no heap.
  static constexpr int FloatsOnStack = 6144;

  // The pixels for some columns of a band: whole runs, with all that the kernel reaches to the left of them.
  struct Strip {
    Rows<const float> pixels;
    int columns;
  };

  Strip stripAt(const Task& band, int column) const;
  void computeBand(const Task& band) const;

  const ImageSize blockSize_;
  const SafeSize capacity_;  // at least the pixels for one run
  Buffer<float, FloatsOnStack> padded_;
};

}  // namespace tessel::VARIANT::correlation
