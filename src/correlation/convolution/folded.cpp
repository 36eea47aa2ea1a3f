#include "correlation/convolution/folded.h"

#include "core/fill.h"

namespace tessel::VARIANT::correlation {

// Of the tiles that are square or twice as wide as high, the one that costs least.
Folding FoldedConvolver::foldingFor(const Task& task) {
  constexpr int lowestOrder = 10, highestOrder = 30;  // of the area; the highest holds the longest kernel
  Folding best{{}, 0, HUGE_VAL};
  for (int order = lowestOrder; order <= highestOrder; ++order) {
    const ImageSize tile{1 << (order + 1) / 2, 1 << order / 2};
    Folding folding{tile, partsOf(task.kernel.width, tile.width / 2), 0};
    if (folding.kernelRows > tile.height) continue;
    const int tiles = partsOf(task.results.width, folding.resultsPerTile());
    folding.cost = CyclicConvolver::costOf(tile, tiles);
    if (folding.cost < best.cost) best = folding;
    if (tiles == 1) break;
  }
  return best;
}

void FoldedConvolver::prepare() const {
  const Image<float> tile = cyclic_.tile();
  const int fold = folding_.fold();
  fillRegion<float>(0, tile, tile.size());
  for (int row = 0; row < folding_.kernelRows; ++row) copyIn(task_.kernel, {row * fold, 0, fold, 1}, tile.from(0, row));
  cyclic_.takeKernel(fold);
}

void FoldedConvolver::compute(ImageRect block) const {
  const Image<float> tile = cyclic_.tile();
  const int fold = folding_.fold(), firstPixel = task_.origin.x + block.x - folding_.kernelRows * fold;
  for (int row = 0; row < tile.height; ++row)
    copyIn(task_.image, {firstPixel + row * fold, 0, tile.width, 1}, tile.from(0, row));
  cyclic_.convolve(tile.width, fold, tile.width);
  for (int x = 0, row = folding_.kernelRows - 1; x < block.width; x += fold, ++row)
    copyOut(tile.from(fold, row), task_.results.part({block.x + x, 0, std::min(fold, block.width - x), 1}));
}

}  // namespace tessel::VARIANT::correlation
