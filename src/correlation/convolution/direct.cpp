#include "correlation/convolution/direct.h"

#include "core/packing.h"

namespace tessel::VARIANT::correlation {
namespace {

constexpr int Run = DirectConvolver::Run, RunVectors = DirectConvolver::RunVectors;

// The kernel's first tap meets the pixels from `pixels.first` on; the others meet those to the left and above.
inline void sumRun(const View<const float>& kernel, Rows<const float> pixels, float* to) {
  using V = Vector<Real>;
  constexpr int n = lanesOf<V>;
  V sums[RunVectors] = {};
  for (int j = 0; j < kernel.height; ++j) {
    const float* tap = kernel[j];
    const float* const end = pixels[-j] - kernel.width;
    for (const float* pixel = pixels[-j]; pixel != end; --pixel, tap = advanced(tap, kernel.pitch)) {
      const V factor = spread<V>(load(tap));
      for (int v = 0; v < RunVectors; ++v) sums[v] = multiplyAdd(widened<Real>(pixel + v * n), factor, sums[v]);
    }
  }
  for (int v = 0; v < RunVectors; ++v) storeAs<Vector<float>>(to + v * n, converted<float>(sums[v]));
}

// Pixels are there for whole runs.
[[gnu::noinline]] void sumRow(View<const float> kernel, Rows<const float> pixels, View<float> to) {
  for (int x = 0; x < to.width; x += Run) {
    float aside[Run];
    const int count = std::min(Run, to.width - x);
    const bool fits = count == Run && to.isDense();
    sumRun(kernel, pixels.from(x, 0), fits ? to.at(x, 0) : aside);
    if (!fits) copyOut({aside, 0}, to.part({x, 0, count, 1}));
  }
}

}  // namespace

DirectConvolver::DirectConvolver(const Task& task)
    : task_(task),
      capacity_(std::max<SafeSize>(WindowOnStack, SafeSize(Run + task.kernel.width - 1) * rowsUnder(1))),
      window_(capacity_) {}

double DirectConvolver::costOf(const Task& task) {
  const int rows = std::min(task.image.height, task.results.height);
  return double(roundedUp(task.results.width, Run)) * rows * task.kernel.width * task.kernel.height;
}

ImageSize DirectConvolver::blockSize() const {
  constexpr ImageSize usual{240, 64};
  constexpr int kernels = 4;  // at least so many fit: neighbouring blocks share few pixels
  const auto side = [](int results, int least, int taps) {
    return int(std::min<int64_t>(results, std::max<int64_t>(least, int64_t(kernels) * taps)));
  };
  return {roundedUp(side(task_.results.width, usual.width, task_.kernel.width), Run),
          side(task_.results.height, usual.height, task_.kernel.height)};
}

// In bands of as many rows as the window has room for.
void DirectConvolver::compute(ImageRect block) const {
  constexpr int tallestBand = 32;
  const int rowsInWindow = capacity_.value() / (Run + task_.kernel.width - 1);
  const int band = rowsUnder(tallestBand) <= rowsInWindow ? tallestBand : rowsInWindow - task_.kernel.height + 1;
  for (int y = 0; y < block.height; y += band)
    for (int x = 0; x < block.width;)
      x += computeStrip({block.x + x, block.y + y, block.width - x, std::min(band, block.height - y)});
}

// The most rows of the image that so many rows of results depend on.
int DirectConvolver::rowsUnder(int resultRows) const {
  return std::min(task_.image.height, resultRows + task_.kernel.height - 1);
}

// The pixels for the first runs of results from column x on, in so many rows from `top` on: the image's own as far as
// the runs stay within it, else a copy.
DirectConvolver::Strip DirectConvolver::stripAt(int x, int results, int top, int rows) const {
  const View<const float>& image = task_.image;
  const int reach = task_.kernel.width - 1, wantedRuns = partsOf(results, Run);
  const int runsInside = x >= reach ? (image.width - x) / Run : 0;
  if (image.isDense() && runsInside > 0) return {image.from(x, top), std::min(wantedRuns, runsInside) * Run};

  const int runs = image.isDense() ? 1 : std::min(wantedRuns, (capacity_.value() / rows - reach) / Run);
  const Rows<float> window = rowsAt(window_.data(), reach + runs * Run);
  copyIn(image, {x - reach, top, reach + runs * Run, rows}, window);
  return {window.from(reach, 0), runs * Run};
}

// Computes the first columns of what is left of a band, and tells how many.
int DirectConvolver::computeStrip(ImageRect rest) const {
  const View<const float>& kernel = task_.kernel;
  const int firstY = task_.origin.y + rest.y, top = std::max(0, firstY - kernel.height + 1);
  const int bottom = std::min(task_.image.height, firstY + rest.height);
  const Strip strip = stripAt(task_.origin.x + rest.x, rest.width, top, bottom - top);
  const int width = std::min(strip.results, rest.width);
  for (int row = 0; row < rest.height; ++row) {
    const int y = firstY + row, firstTap = std::max(0, y - bottom + 1), endTap = std::min(kernel.height, y + 1);
    sumRow(kernel.part({0, firstTap, kernel.width, endTap - firstTap}), strip.pixels.from(0, y - firstTap - top),
           task_.results.part({rest.x, rest.y + row, width, 1}));
  }
  return width;
}

}  // namespace tessel::VARIANT::correlation
