#include "correlation/convolution/folded.h"

#include "core/fill.h"

namespace tessel::VARIANT::correlation {

// Among the tiles that are square or twice as wide as high.
Folding FoldedConvolver::cheapestFolding(const Task& task) {
  constexpr int lowestOrder = 10, highestOrder = 30;  // log2 of the area; the highest holds the longest kernel
  Folding best{{}, 0, 0, HUGE_VAL};
  for (int order = lowestOrder; order <= highestOrder; ++order) {
    const ImageSize tile{1 << (order + 1) / 2, 1 << order / 2};
    const int length = tile.width / 2, kernelSegments = partsOf(task.kernel.width, length);
    if (kernelSegments > tile.height) continue;
    const int resultsPerTile = std::min((tile.height - kernelSegments + 1) * length, task.results.width);
    const int tiles = partsOf(task.results.width, resultsPerTile);
    const double cost = CyclicConvolver::costOf(tile, tiles);
    if (cost < best.cost) best = {tile, kernelSegments, resultsPerTile, cost};
    if (tiles == 1) break;
  }
  return best;
}

void FoldedConvolver::prepare(const View<const float>& kernel) const {
  const Image<float> tile = cyclic_.tile();
  const int length = folding_.segmentLength();
  fillRegion<float>(0, tile, tile.size());
  for (int row = 0; row < folding_.kernelSegments; ++row)
    copyIn(kernel, {row * length, 0, length, 1}, tile.from(0, row));
  cyclic_.takeKernel(length);
}

// The results are the right halves of the rows, from the first row on that nothing has wrapped around into.
void FoldedConvolver::compute(const Task& block) const {
  const Image<float> tile = cyclic_.tile();
  const int length = folding_.segmentLength(), firstPixel = block.origin.x - folding_.kernelSegments * length;
  for (int row = 0; row < tile.height; ++row)
    copyIn(block.image, {firstPixel + row * length, 0, tile.width, 1}, tile.from(0, row));
  cyclic_.convolve(tile.width, length, tile.width);
  for (int x = 0, row = folding_.kernelSegments - 1; x < block.results.width; x += length, ++row)
    copyOut(tile.from(length, row), block.results.part({x, 0, std::min(length, block.results.width - x), 1}));
}

}  // namespace tessel::VARIANT::correlation
