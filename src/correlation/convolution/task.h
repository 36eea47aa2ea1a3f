// A convolution that is to be computed, and what all methods of doing so have in common.
#pragma once
#include <algorithm>

#include "correlation/convolution/view.h"

namespace tessel::VARIANT::correlation {

// No row or column of a full convolution may be longer: 2 GB. So sums of a few lengths cannot overflow.
constexpr int LongestLine = 1 << 29;

// Result (x, y) is the sum of all kernel(i, j) * image(origin.x + x - i, origin.y + y - j) that lie within the image.
// So the results are a rectangle of the full convolution that begins at the origin, which is a cell of the kernel.
struct Task {
  View<const float> image, kernel;
  AnchorPoint origin;
  View<float> results;

  Task transposed() const {
    return {image.transposed(), kernel.transposed(), {origin.y, origin.x}, results.transposed()};
  }

  // The task for a block of the results. Its image is only the pixels that these depend on.
  Task part(ImageRect block) const {
    const int x = origin.x + block.x, y = origin.y + block.y;
    const int left = std::max(0, x - kernel.width + 1), right = std::min(image.width, x + block.width);
    const int top = std::max(0, y - kernel.height + 1), bottom = std::min(image.height, y + block.height);
    return {image.part({left, top, right - left, bottom - top}), kernel, {x - left, y - top}, results.part(block)};
  }
};

// Calls visit(part) for blocks of results of that size, row by row. Those at the right and the bottom may be smaller.
template <class Visit>
inline void forEachBlockOf(const Task& task, ImageSize block, Visit visit) {
  const ImageSize whole = task.results.size();
  for (int y = 0; y < whole.height; y += block.height)
    for (int x = 0; x < whole.width; x += block.width)
      visit(task.part({x, y, std::min(block.width, whole.width - x), std::min(block.height, whole.height - y)}));
}

// A method of convolving. It is constructed for a whole task, and is false if it found no memory. It reads the kernel
// no sooner than in prepare(). Then it computes the parts that forEachBlockOf() makes for its blockSize(), whose pixels
// and results may have been moved elsewhere.
template <class C>
concept Convolver = requires(C convolver, Task task) {
  bool(convolver);
  convolver.blockSize();
  convolver.prepare(task.kernel);
  convolver.compute(task);
};

}  // namespace tessel::VARIANT::correlation
