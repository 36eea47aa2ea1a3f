// Convolution through Fourier transforms of overlapping tiles.
#pragma once
#include "correlation/convolution/cyclic.h"
#include "correlation/convolution/task.h"
#include "correlation/convolution/tiling.h"

namespace tessel::VARIANT::correlation {

class TiledConvolver {
 public:
  static Tiling tilingFor(const Task& task);

  TiledConvolver(const Task& task, const Tiling& tiling) : task_(task), tiling_(tiling), cyclic_(tiling.tile) {}

  explicit operator bool() const { return bool(cyclic_); }
  ImageSize blockSize() const { return tiling_.resultsPerTile(); }
  void prepare() const;
  void compute(ImageRect block) const;

 private:
  void fillTile(const View<const float>& pixels) const;

  const Task task_;
  const Tiling tiling_;
  const CyclicConvolver cyclic_;
};

}  // namespace tessel::VARIANT::correlation
