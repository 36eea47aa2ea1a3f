// Normalised cross-correlation: the convolution with the template back to front, divided by the roots of the template's
// energy and of that of the window, the pixels under it.
#include "core/arithmetic.h"
#include "correlation/convolution/methods.h"
#include "correlation/normalised/energies.h"
#include "correlation/normalised/outliers.h"
#include "correlation/statistics/sums.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace correlation;

constexpr double TemplateNormFloor = 0x1p-23, TemplateEnergyFloor = 0x1p-46;

// Shares of a block's peak energy. A window below the first holds nothing but the rounding errors of brighter places.
// From the second on, these errors are too small to matter.
constexpr double NoiseFloor = 0x1p-44, ClearOfNoise = 0x1p-26;

struct TemplateTerms {
  float norm;
  double leastEnergy;  // windows with less give 0
  float black;         // so do windows whose pixels are all fainter
};

// Writes the template back to front, less its level. That stays a double: what rounding left of it in every cell would
// be multiplied by the brightness of the window. The energy is taken afterwards, when no large terms are left to
// cancel.
template <Level level>
TemplateTerms makeKernel(Image<const float> tpl, Rows<float> kernel) {
  const double cells = double(tpl.width) * tpl.height, mean = level == Level::Mean ? sumOfPowers<1>(tpl) / cells : 0;
  for (int y = 0; y < tpl.height; ++y)
    for (int x = 0; x < tpl.width; ++x) kernel[y][x] = float(load(tpl[tpl.height - 1 - y] + tpl.width - 1 - x) - mean);
  const double energy = greater(TemplateEnergyFloor, sumOfPowers<2>({kernel, tpl.size()}));
  const double leastEnergy = level == Level::Mean ? TemplateEnergyFloor * energy : TemplateNormFloor;
  return {float(std::sqrt(energy)), leastEnergy, float(std::sqrt(leastEnergy / cells))};
}

// Where a window has too little energy, there is nothing to compare.
template <class V>
inline V normalised(V sums, V energies, float norm, float leastEnergy) {
  const V least = spread<V>(leastEnergy), nothing = spread<V>(0 * norm);  // a NaN if the template is not finite
  const V quotients = sums / (norm * squareRoot(greater(energies, least)));
  return energies >= least ? quotients : nothing;
}

// Turns the sums into results, and tells whether all windows were clear of the noise. An energy of NaN is not.
bool normalise(View<float> sums, Energies energies, TemplateTerms terms) {
  using V = Vector<float>;
  const float least = float(greater(NoiseFloor * energies.peak, terms.leastEnergy));
  const float clear = float(ClearOfNoise * energies.peak);
  const int inVectors = sums.isContiguous() ? sums.width / lanesOf<V> * lanesOf<V> : 0;
  Truths<V> vectorsAreClear = V{} == 0;
  bool restIsClear = true;
  for (int y = 0; y < sums.height; ++y) {
    float* const row = sums[y];
    const float* const ofWindows = energies.ofWindows[y];
    for (int x = 0; x < inVectors; x += lanesOf<V>) {
      const V energy = load<V>(ofWindows + x);
      vectorsAreClear &= energy >= clear;
      storeAs<V>(row + x, normalised(load<V>(row + x), energy, terms.norm, least));
    }
    for (int x = inVectors; x < sums.width; ++x) {
      restIsClear &= ofWindows[x] >= clear;
      store(sums.at(x, y), normalised(load(sums.at(x, y)), ofWindows[x], terms.norm, least));
    }
  }
  return restIsClear && !any(!vectorsAreClear);
}

// Computes a block once, and again for each group of outliers that may have drowned some of its windows.
template <Level level>
void correlateBlock(const Task& block, TemplateTerms terms, const Convolver auto& convolver,
                    const WindowEnergies& windows, const RecomputedResults& recomputed) {
  const ImageSize size = block.results.size();
  windows.copyPixels(block);
  convolver.compute(block);
  bool isClear = normalise(block.results, windows.measure<level>(size), terms);

  for (Outliers outliers(terms.black); !isClear && outliers.findMore(block.image);) {
    const Image<float> pixels = windows.copyPixels(block), results(recomputed.rows(), size);
    outliers.zeroIn(pixels);
    convolver.compute({Image<const float>(pixels), block.kernel, block.origin, results});
    isClear = normalise(results, windows.measure<level>(size), terms);
    recomputed.mergeInto(block, outliers);
  }
}

// The task's kernel, which may be a transposed view of `kernel`, is made once all memory has been found.
template <Level level>
Status correlateBlocks(const Convolver auto& convolver, const Task& task, Image<const float> tpl, Rows<float> kernel) {
  const WindowEnergies windows(task.kernel.size(), convolver.blockSize());
  const RecomputedResults recomputed(task.kernel.size(), convolver.blockSize());
  if (!windows || !recomputed) return StatusOutOfMemory;

  const TemplateTerms terms = makeKernel<level>(tpl, kernel);
  convolver.prepare(task.kernel);
  forEachBlockOf(task, convolver.blockSize(),
                 [&](const Task& block) { correlateBlock<level>(block, terms, convolver, windows, recomputed); });
  return StatusOk;
}

template <Level level>
Status correlate(Image<const float> image, Image<const float> tpl, Rows<float> dst) {
  const bool templateFits = tpl.width <= image.width && tpl.height <= image.height;
  if (const Status status = checkOperands(image, tpl, dst, templateFits)) return status;
  const Buffer<float> taps(SafeSize(tpl.width) * tpl.height);
  if (!taps) return StatusOutOfMemory;

  const DefaultArithmetic arithmetic;
  const Rows<float> kernel = rowsAt(taps.data(), tpl.width);
  const AnchorPoint origin{(tpl.width - 1) / 2, (tpl.height - 1) / 2};
  const Task task{image, Image<const float>(kernel, tpl.size()), origin, Image<float>(dst, image.size())};
  return withCheapestConvolver(task, [&](const Convolver auto& convolver, const Task& task) {
    return correlateBlocks<level>(convolver, task, tpl, kernel);
  });
}

}  // namespace

Status CrossCorrSame_Norm_32f_C1R(const float* src, int32_t srcStep, ImageSize srcSize, const float* tpl,
                                  int32_t tplStep, ImageSize tplSize, float* dst, int32_t dstStep) {
  return correlate<Level::Zero>({src, srcStep, srcSize}, {tpl, tplStep, tplSize}, {dst, dstStep});
}

Status CrossCorrSame_NormLevel_32f_C1R(const float* src, int32_t srcStep, ImageSize srcSize, const float* tpl,
                                       int32_t tplStep, ImageSize tplSize, float* dst, int32_t dstStep) {
  return correlate<Level::Mean>({src, srcStep, srcSize}, {tpl, tplStep, tplSize}, {dst, dstStep});
}

}  // namespace tessel::VARIANT
