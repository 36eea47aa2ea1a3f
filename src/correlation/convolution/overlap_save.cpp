#include "correlation/convolution/overlap_save.h"

namespace tessel::VARIANT::correlation {
namespace {

// The columns or the rows of a task.
struct Axis {
  int pixels, taps, origin, results;

  // From this side on, one tile has enough zeros behind the pixels to yield all results.
  int sideOfSingleTile() const { return std::max(origin + results, pixels + taps - 1 - origin); }
  int resultsPerTile(int side) const { return side < sideOfSingleTile() ? side - taps + 1 : results; }
  int tiles(int side) const { return partsOf(results, resultsPerTile(side)); }
};

// The powers of two that hold the kernel, up to where one tile suffices or the overlap has become negligible.
template <class Visit>
void forEachSide(Axis axis, int smallest, Visit visit) {
  constexpr int mostKernels = 32, alwaysConsidered = 256;
  for (int side = smallest;; side *= 2) {
    if (side >= axis.taps) visit(side);
    if (side >= axis.sideOfSingleTile() || (side >= alwaysConsidered && side / mostKernels >= axis.taps)) return;
  }
}

}  // namespace

Tiling OverlapSaveConvolver::cheapestTiling(const Task& task) {
  const Axis across{task.image.width, task.kernel.width, task.origin.x, task.results.width};
  const Axis down{task.image.height, task.kernel.height, task.origin.y, task.results.height};
  Tiling best{{}, {}, HUGE_VAL};
  forEachSide(across, CyclicConvolver::SmallestTile.width, [&](int width) {
    forEachSide(down, CyclicConvolver::SmallestTile.height, [&](int height) {
      const double cost = CyclicConvolver::costOf({width, height}, double(across.tiles(width)) * down.tiles(height));
      if (cost < best.cost) best = {{width, height}, {across.resultsPerTile(width), down.resultsPerTile(height)}, cost};
    });
  });
  return best;
}

void OverlapSaveConvolver::prepare(const View<const float>& kernel) const {
  fillTile(kernel);
  cyclic_.takeKernel(kernel.width);
}

void OverlapSaveConvolver::compute(const Task& block) const {
  fillTile(block.image);
  cyclic_.convolve(block.image.width, block.origin.x, block.origin.x + block.results.width);
  copyOut(cyclic_.tile().from(block.origin.x, block.origin.y), block.results);
}

void OverlapSaveConvolver::fillTile(const View<const float>& pixels) const {
  copyIn(pixels, {0, 0, tiling_.tile.width, tiling_.tile.height}, cyclic_.tile());
}

}  // namespace tessel::VARIANT::correlation
