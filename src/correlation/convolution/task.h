// A convolution that is to be computed, and what all methods of doing so have in common.
#pragma once
#include <algorithm>

#include "correlation/convolution/view.h"

namespace tessel::VARIANT::correlation {

// No line of a full convolution may be longer: 2 GB. So sums of a few lengths cannot overflow.
constexpr int LongestLine = 1 << 29;

// Result (x, y) is the sum of all kernel(i, j) * image(origin.x + x - i, origin.y + y - j) that lie within the image.
// The origin is a cell of the kernel.
struct Task {
  View<const float> image, kernel;
  AnchorPoint origin;
  View<float> results;

  Task transposed() const {
    return {image.transposed(), kernel.transposed(), {origin.y, origin.x}, results.transposed()};
  }
};

// Makes all its allocations when it is constructed, reads the kernel no sooner than in prepare(), and then computes the
// results in blocks. These lie at multiples of blockSize().
template <class C>
concept Convolver = requires(C convolver, ImageRect block) {
  bool(convolver);
  convolver.blockSize();
  convolver.prepare();
  convolver.compute(block);
};

template <class Visit>
inline void forEachBlockOf(ImageSize whole, ImageSize block, Visit visit) {
  for (int y = 0; y < whole.height; y += block.height)
    for (int x = 0; x < whole.width; x += block.width)
      visit(ImageRect{x, y, std::min(block.width, whole.width - x), std::min(block.height, whole.height - y)});
}

}  // namespace tessel::VARIANT::correlation
