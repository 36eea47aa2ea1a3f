// Float pixels mapped along straight lines from level to level. A run of pixels first finds its lines, then follows
// them.
#include "core/arithmetic.h"
#include "core/memory.h"
#include "pointops/levels.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace pointops;

// Differences and the slope are Real, unless they would overflow it; product and sum are doubles in every variant.
struct Line {
  double slope, value;
  Real level;
  bool needsDoubles;

  float operator()(Real pixel) const {
    const double distance = needsDoubles ? double(pixel) - level : pixel - level;
    return float(multiplyAdd(distance, slope, value));
  }
};

Line lineFrom(const float* values, const float* levels) {
  const Real width = Real(levels[1]) - levels[0], slope = (Real(values[1]) - values[0]) / width;
  if (std::isfinite(width) && std::isfinite(slope)) return {slope, values[0], levels[0], false};
  return {(double(values[1]) - values[0]) / (double(levels[1]) - levels[0]), values[0], levels[0], true};
}

// For levels in any order: the rank is that of the first range that holds the pixel, or 0 if none does.
void compareRanks(const float* levels, int count, const float* pixels, int pixelCount, int32_t* __restrict ranks) {
  for (int i = 0; i < pixelCount; ++i) ranks[i] = 0;
  for (int rank = count - 1; rank > 0; --rank) {
    const float lower = levels[rank - 1], upper = levels[rank];
    for (int i = 0; i < pixelCount; ++i) {
      const float pixel = load(pixels + i);
      ranks[i] = (lower <= pixel) & (pixel < upper) ? rank : ranks[i];
    }
  }
}

// Line k is for the pixels of rank k + 1.
void followLines(const Line* lines, int lineCount, const int32_t* ranks, float* pixels, int pixelCount) {
#pragma GCC unroll 4
  for (int i = 0; i < pixelCount; ++i) {
    const uint32_t k = ranks[i] - 1;
    if (k < uint32_t(lineCount)) store(pixels + i, lines[k](load(pixels + i)));
  }
}

void mapAlongLines(Image<float> image, const Line* lines, const float* levels, int count) {
  constexpr int runLength = 256;
  const auto findRanks = areSorted(levels, count) ? searchRanks<float> : compareRanks;
  for (int y = 0; y < image.height; ++y) {
    float* pixels = image[y];
    for (int left = image.width; left > 0;) {
      const int taken = std::min(left, runLength);
      alignas(32) int32_t ranks[runLength];
      findRanks(levels, count, pixels, taken, ranks);
      followLines(lines, count - 1, ranks, pixels, taken);
      pixels += taken;
      left -= taken;
    }
  }
}

}  // namespace

Status LUT_Linear_32f_C1IR(float* pSrcDst, int32_t srcDstStep, ImageSize roiSize, const float* pValues,
                           const float* pLevels, int32_t nLevels) {
  const Image<float> image(pSrcDst, srcDstStep, roiSize);
  if (const Status status = checkWithLevels(image, pValues && pLevels, nLevels, StatusBadLutLevels)) return status;
  constexpr int fewLines = 256;
  const Buffer<Line, fewLines> lines(nLevels - 1);
  if (!lines) return StatusOutOfMemory;
  const DefaultArithmetic arithmetic;
  for (int k = 0; k + 1 < nLevels; ++k) lines[k] = lineFrom(pValues + k, pLevels + k);
  mapAlongLines(image, lines.data(), pLevels, nLevels);
  return StatusOk;
}

}  // namespace tessel::VARIANT
