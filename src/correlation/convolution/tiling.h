// How a convolution is cut into cyclic ones. Neighbouring tiles overlap by the kernel's size less one, and only those
// results of a tile count that nothing has wrapped around into.
#pragma once
#include <algorithm>

#include "correlation/convolution/view.h"

namespace tessel::VARIANT::correlation {

// One direction of a task.
struct Axis {
  int pixels, taps, origin, results;

  // From this side on, one tile has enough zeros behind the pixels to yield all results.
  int sideForAll() const { return std::max(origin + results, pixels + taps - 1 - origin); }
  int resultsPerTile(int side) const { return side < sideForAll() ? side - taps + 1 : results; }
  int tiles(int side) const { return partsOf(results, resultsPerTile(side)); }

  // The pixels that a tile holds for some results, and where in it the first of these will lie.
  struct Span {
    int firstPixel, pixels, firstResult;
  };
  Span spanOf(int result, int count) const {
    const int first = std::max(0, origin + result - taps + 1), end = std::min(pixels, origin + result + count);
    return {first, end - first, origin + result - first};
  }
};

struct Tiling {
  Axis across, down;
  ImageSize tile;
  double cost;

  ImageSize resultsPerTile() const { return {across.resultsPerTile(tile.width), down.resultsPerTile(tile.height)}; }
};

}  // namespace tessel::VARIANT::correlation
