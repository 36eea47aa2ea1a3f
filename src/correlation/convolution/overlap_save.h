// Convolution by the overlap-save method: the image is cut into tiles that overlap by the kernel's size less one, each
// is convolved cyclically, and only those of its results are kept that nothing has wrapped around into.
#pragma once
#include "correlation/convolution/cyclic.h"
#include "correlation/convolution/task.h"

namespace tessel::VARIANT::correlation {

struct Tiling {
  ImageSize tile, resultsPerTile;
  double cost;
};

class OverlapSaveConvolver {
 public:
  static Tiling cheapestTiling(const Task& task);

  explicit OverlapSaveConvolver(const Tiling& tiling) : tiling_(tiling), cyclic_(tiling.tile) {}

  explicit operator bool() const { return bool(cyclic_); }
  ImageSize blockSize() const { return tiling_.resultsPerTile; }
  void prepare(const View<const float>& kernel) const;
  void compute(const Task& block) const;

 private:
  void fillTile(const View<const float>& pixels) const;

  const Tiling tiling_;
  const CyclicConvolver cyclic_;
};

}  // namespace tessel::VARIANT::correlation
