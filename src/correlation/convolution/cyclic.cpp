#include "correlation/convolution/cyclic.h"

#include "correlation/convolution/view.h"

namespace tessel::VARIANT::correlation {
namespace {
using namespace fourier;

constexpr int Padding =
    16;  // floats between rows, so that the pixels of a column fall into different sets of the cache

int longerSide(ImageSize size) { return std::max(size.width, size.height); }

SafeSize bytesFor(ImageSize size) {
  return WorkArea::Slack + WorkArea::bytesFor<float>(SafeSize(size.width + Padding) * size.height) +
         WorkArea::bytesFor<float>(SafeSize(size.width) * size.height) +
         WorkArea::bytesFor<Twiddle>(Twiddles::countFor(longerSide(size))) +
         WorkArea::bytesFor<Complex<Floats>>(longerSide(size)) * 2;
}

}  // namespace

CyclicConvolver::CyclicConvolver(ImageSize size) : memory_(nullptr, bytesFor(size)) {
  if (!memory_) return;
  const int length = longerSide(size), stride = size.width + Padding;
  const Rows<float> rows = rowsAt(memory_.take<float>(stride * size.height), stride);
  spectrum_ = memory_.take<Complex<Floats>>(size.width / lanes<float> * size.height / 2);
  const Twiddles twiddles = Twiddles::computedIn(memory_.take<Twiddle>(Twiddles::countFor(length)), length);
  const Signals<Floats> x{memory_.take<Complex<Floats>>(length)}, y{memory_.take<Complex<Floats>>(length)};
  plane_ = {size.width, size.height, rows, {twiddles, x, y}};
}

// The constants are measured. For each pixel, the transforms cost in proportion to log2 of the area, the order; copies
// and the product add to that. Beyond the cache every doubling costs more, and takes scarce address space as well.
double CyclicConvolver::costOf(ImageSize size, double tiles) {
  constexpr double perOrder = 2.5, copiesAndProduct = 10, kernelInTiles = 0.5, outOfCache = 1.18, perDoubling = 0.12;
  constexpr int highestOrderInCache = 16;
  const int order = __builtin_ctz(size.width) + __builtin_ctz(size.height), doublings = order - highestOrderInCache;
  const double perPixel =
      (order * perOrder + copiesAndProduct) * (doublings > 0 ? outOfCache + doublings * perDoubling : 1);
  return (tiles + kernelInTiles) * size.width * size.height * perPixel;
}

void CyclicConvolver::takeKernel(int usedColumns) const {
  const float scale = 1 / (float(plane_.width) * plane_.height);
  plane_.columnsForward(0, usedColumns);
  for (int k = 0; k < plane_.height / 2; k += lanes<float>) {
    plane_.fetch(k);
    plane_.rowsForward(k);
    const Signals<Floats> from = plane_.transform.x, to = spectrumOfRows(k);
    for (int i = 0, width = plane_.width; i < width; ++i) to(i, scaled(from(i), scale));
  }
}

void CyclicConvolver::convolve(int usedColumns, int first, int end) const {
  plane_.columnsForward(0, usedColumns);
  for (int k = 0; k < plane_.height / 2; k += lanes<float>) {
    plane_.fetch(k);
    plane_.rowsForward(k);
    multiplyRows(k);
    plane_.rowsInverse(k);
    plane_.put(k);
  }
  plane_.columnsInverse(first, end);
}

void CyclicConvolver::multiplyRows(int k) const {
  const Signals<Floats> rows = plane_.transform.x, factors = spectrumOfRows(k);
  const OneOf<Floats> firstRow{rows.values}, firstFactors{factors.values};
  const int width = plane_.width;
  const auto productOfPairs = [=](int i) {
    return Complex<float>{firstRow(i).re * firstFactors(i).re, firstRow(i).im * firstFactors(i).im};
  };

  // Two values of the spectrum's very first row each pack two real coefficients, which are multiplied separately.
  const Complex<float> lowest = productOfPairs(0), highest = productOfPairs(width / 2);
  for (int i = 0; i < width; ++i) rows(i, rows(i) * factors(i));
  if (k == 0) {
    firstRow(0, lowest);
    firstRow(width / 2, highest);
  }
}

}  // namespace tessel::VARIANT::correlation
