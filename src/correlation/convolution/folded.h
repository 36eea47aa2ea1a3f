// Convolution of one row with another. A tile has many rows, so both are folded into it, a fold of pixels to a row.
// Each row of the image begins with the fold before its own: nothing is lost where the kernel reaches across a crease.
#pragma once
#include "correlation/convolution/cyclic.h"
#include "correlation/convolution/task.h"

namespace tessel::VARIANT::correlation {

struct Folding {
  ImageSize tile;
  int kernelRows;
  double cost;

  int fold() const { return tile.width / 2; }
  int resultsPerTile() const { return (tile.height - kernelRows + 1) * fold(); }
};

class FoldedConvolver {
 public:
  static Folding foldingFor(const Task& task);

  FoldedConvolver(const Task& task, const Folding& folding) : task_(task), folding_(folding), cyclic_(folding.tile) {}

  explicit operator bool() const { return bool(cyclic_); }
  ImageSize blockSize() const { return {std::min(folding_.resultsPerTile(), task_.results.width), 1}; }
  void prepare() const;
  void compute(ImageRect block) const;

 private:
  const Task task_;
  const Folding folding_;
  const CyclicConvolver cyclic_;
};

}  // namespace tessel::VARIANT::correlation
