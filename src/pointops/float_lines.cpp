// Float pixels mapped along straight lines from level to level. A run of pixels first finds its lines, then follows
// them.
#include "core/arithmetic.h"
#include "core/memory.h"
#include "pointops/levels.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace pointops;

struct Knots {
  const float* values;
  const float* levels;
  int count;
};

// Differences and the slope are Real; product and sum are doubles in every variant.
struct Line {
  double slope, value;
  Real level;

  double heightAt(Real pixel) const { return multiplyAdd<double>(pixel - level, slope, value); }
};

// As one level moves away to infinity, the formula tends to the value of the other, which then holds for the whole
// line. So does a first value that is infinite. A line that Real cannot express yields NaNs.
Line lineFrom(const float* values, const float* levels) {
  if (levels[0] == -INFINITY) return {0, values[1], 0};
  if (levels[1] == INFINITY || std::isinf(values[0])) return {0, values[0], 0};
  const Real width = Real(levels[1]) - levels[0], slope = (Real(values[1]) - values[0]) / width;
  return {std::isfinite(width) && std::isfinite(slope) ? slope : NAN, values[0], levels[0]};
}

// For a pixel that its line turns into a NaN. On a level it has that level's value, however long or steep the line is.
// Inlined, it would slow down the loop for all other pixels.
[[gnu::noinline]] void mapInDoubles(float* pixel, const float* values, const float* levels) {
  const double distance = double(load(pixel)) - levels[0], width = double(levels[1]) - levels[0];
  const double slope = (double(values[1]) - values[0]) / width;
  store(pixel, load(pixel) == levels[0] ? values[0] : float(multiplyAdd<double>(distance, slope, values[0])));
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
void followLines(const Line* lines, Knots knots, const int32_t* ranks, float* pixels, int pixelCount) {
#pragma GCC unroll 4
  for (int i = 0; i < pixelCount; ++i) {
    const uint32_t k = ranks[i] - 1;
    if (k >= uint32_t(knots.count - 1)) continue;
    const double height = lines[k].heightAt(load(pixels + i));
    if (std::isnan(height)) mapInDoubles(pixels + i, knots.values + k, knots.levels + k);
    else store(pixels + i, float(height));
  }
}

void mapAlongLines(Image<float> image, const Line* lines, Knots knots) {
  constexpr int runLength = 256;
  const auto findRanks = areSorted(knots.levels, knots.count) ? searchRanks<float> : compareRanks;
  for (int y = 0; y < image.height; ++y) {
    float* pixels = image[y];
    for (int left = image.width; left > 0;) {
      const int taken = std::min(left, runLength);
      alignas(32) int32_t ranks[runLength];
      findRanks(knots.levels, knots.count, pixels, taken, ranks);
      followLines(lines, knots, ranks, pixels, taken);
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
  mapAlongLines(image, lines.data(), {pValues, pLevels, nLevels});
  return StatusOk;
}

}  // namespace tessel::VARIANT
