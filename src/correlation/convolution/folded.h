// Convolution of one long row with another through two-dimensional transforms. Both are cut into segments of half a
// tile's width, one to a row of the tile. A kernel's segment is followed by zeros. An image's segment is preceded by
// the segment before it, which makes each row an overlap-save convolution; the columns sum over the kernel's segments.
#pragma once
#include "correlation/convolution/cyclic.h"
#include "correlation/convolution/task.h"

namespace tessel::VARIANT::correlation {

struct Folding {
  ImageSize tile;
  int kernelSegments, resultsPerTile;
  double cost;

  int segmentLength() const { return tile.width / 2; }
};

class FoldedConvolver {
 public:
  static Folding cheapestFolding(const Task& task);

  explicit FoldedConvolver(const Folding& folding) : folding_(folding), cyclic_(folding.tile) {}

  explicit operator bool() const { return bool(cyclic_); }
  ImageSize blockSize() const { return {folding_.resultsPerTile, 1}; }
  void prepare(const View<const float>& kernel) const;
  void compute(const Task& block) const;

 private:
  const Folding folding_;
  const CyclicConvolver cyclic_;
};

}  // namespace tessel::VARIANT::correlation
