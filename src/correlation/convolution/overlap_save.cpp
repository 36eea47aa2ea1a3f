#include "correlation/convolution/overlap_save.h"

namespace tessel::VARIANT::correlation {
namespace {

// The powers of two that hold the kernel and are worth a thought.
template <class Visit>
void forEachSide(Axis axis, int smallest, Visit visit) {
  constexpr int mostKernels = 32, alwaysConsidered = 256;
  for (int side = smallest;; side *= 2) {
    if (side >= axis.taps) visit(side);
    if (side >= axis.sideForAll() || (side >= alwaysConsidered && side / mostKernels >= axis.taps)) return;
  }
}

}  // namespace

Tiling TiledConvolver::tilingFor(const Task& task) {
  const Axis across{task.image.width, task.kernel.width, task.origin.x, task.results.width};
  const Axis down{task.image.height, task.kernel.height, task.origin.y, task.results.height};
  Tiling best{across, down, {}, HUGE_VAL};
  forEachSide(across, CyclicConvolver::SmallestTile.width, [&](int width) {
    forEachSide(down, CyclicConvolver::SmallestTile.height, [&](int height) {
      const double cost = CyclicConvolver::costOf({width, height}, double(across.tiles(width)) * down.tiles(height));
      if (cost < best.cost) best = {across, down, {width, height}, cost};
    });
  });
  return best;
}

void TiledConvolver::prepare() const {
  fillTile(task_.kernel);
  cyclic_.takeKernel(task_.kernel.width);
}

void TiledConvolver::compute(ImageRect block) const {
  const Axis::Span x = tiling_.across.spanOf(block.x, block.width), y = tiling_.down.spanOf(block.y, block.height);
  fillTile(task_.image.part({x.firstPixel, y.firstPixel, x.pixels, y.pixels}));
  cyclic_.convolve(x.pixels, x.firstResult, x.firstResult + block.width);
  copyOut(cyclic_.tile().from(x.firstResult, y.firstResult), task_.results.part(block));
}

void TiledConvolver::fillTile(const View<const float>& pixels) const {
  copyIn(pixels, {0, 0, tiling_.tile.width, tiling_.tile.height}, cyclic_.tile());
}

}  // namespace tessel::VARIANT::correlation
