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
    for (const float* pixel = pixels[-j]; pixel != end; --pixel, tap = advanced(tap, kernel.pixelStep)) {
      const V factor = spread<V>(load(tap));
      for (int v = 0; v < RunVectors; ++v) sums[v] = multiplyAdd(widened<Real>(pixel + v * n), factor, sums[v]);
    }
  }
  for (int v = 0; v < RunVectors; ++v) storeAs<Vector<float>>(to + v * n, converted<float>(sums[v]));
}

// The pixels must be readable for whole runs, also where the results end sooner.
[[gnu::noinline]] void sumRow(View<const float> kernel, Rows<const float> pixels, View<float> to) {
  for (int x = 0; x < to.width; x += Run) {
    float staged[Run];
    const int count = std::min(Run, to.width - x);
    const bool fits = count == Run && to.isContiguous();
    sumRun(kernel, pixels.from(x, 0), fits ? to.at(x, 0) : staged);
    if (!fits) copyOut({staged, 0}, to.part({x, 0, count, 1}));
  }
}

// The most rows of the image that so many rows of results depend on.
int rowsUnder(const Task& task, int resultRows) {
  return std::min(task.image.height, resultRows + task.kernel.height - 1);
}

ImageSize blockSizeFor(const Task& task) {
  constexpr ImageSize usual{240, 64};
  constexpr int kernels = 4;  // at least so many fit: neighbouring blocks share few pixels
  const auto side = [](int results, int least, int taps) {
    return int(std::min<int64_t>(results, std::max<int64_t>(least, int64_t(kernels) * taps)));
  };
  return {roundedUp(side(task.results.width, usual.width, task.kernel.width), Run),
          side(task.results.height, usual.height, task.kernel.height)};
}

}  // namespace

DirectConvolver::DirectConvolver(const Task& task)
    : blockSize_(blockSizeFor(task)),
      capacity_(std::max<SafeSize>(FloatsOnStack, SafeSize(Run + task.kernel.width - 1) * rowsUnder(task, 1))),
      padded_(capacity_) {}

double DirectConvolver::costOf(const Task& task) {
  const int rows = std::min(task.image.height, task.results.height);
  return double(roundedUp(task.results.width, Run)) * rows * task.kernel.width * task.kernel.height;
}

// In bands of rows, low enough that the pixels for a strip of one run fit into the padded copy.
void DirectConvolver::compute(const Task& block) const {
  constexpr int tallestBand = 32;
  const int rowsThatFit = capacity_.value() / (Run + block.kernel.width - 1);
  const int height = rowsUnder(block, tallestBand) <= rowsThatFit ? tallestBand : rowsThatFit - block.kernel.height + 1;
  forEachBlockOf(block, {block.results.width, height}, [this](const Task& band) { computeBand(band); });
}

// The image's own pixels as far as the runs stay within it, else a copy. A strip has at least one run.
DirectConvolver::Strip DirectConvolver::stripAt(const Task& band, int column) const {
  const View<const float>& image = band.image;
  const int x = band.origin.x + column, reach = band.kernel.width - 1;
  const int runsLeft = partsOf(band.results.width - column, Run), runsInside = x >= reach ? (image.width - x) / Run : 0;
  if (image.isContiguous() && runsInside > 0) return {image.from(x, 0), std::min(runsLeft, runsInside) * Run};

  const int runs = image.isContiguous() ? 1 : std::min(runsLeft, (capacity_.value() / image.height - reach) / Run);
  const Rows<float> padded = rowsAt(padded_.data(), reach + runs * Run);
  copyIn(image, {x - reach, 0, reach + runs * Run, image.height}, padded);
  return {padded.from(reach, 0), runs * Run};
}

// The kernel's rows that lie above or below the image are left out.
void DirectConvolver::computeBand(const Task& band) const {
  const View<const float>& kernel = band.kernel;
  for (int column = 0; column < band.results.width;) {
    const Strip strip = stripAt(band, column);
    const int width = std::min(strip.columns, band.results.width - column);
    for (int row = 0; row < band.results.height; ++row) {
      const int y = band.origin.y + row;
      const int firstTap = std::max(0, y - band.image.height + 1), endTap = std::min(kernel.height, y + 1);
      sumRow(kernel.part({0, firstTap, kernel.width, endTap - firstTap}), strip.pixels.from(0, y - firstTap),
             band.results.part({column, row, width, 1}));
    }
    column += width;
  }
}

}  // namespace tessel::VARIANT::correlation
