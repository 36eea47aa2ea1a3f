// Normalised cross-correlation: the convolution with the template back to front, divided by the roots of the template's
// energy and of that of the pixels under it.
#include "core/arithmetic.h"
#include "correlation/convolution/methods.h"
#include "correlation/normalised/energies.h"
#include "correlation/statistics/sums.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace correlation;

constexpr double TemplateNormFloor = 0x1p-23, TemplateEnergyFloor = 0x1p-46;

// Less than this share of the energy in sight is nothing but the rounding errors of brighter places.
constexpr double NoiseFloor = 0x1p-44;

struct TemplateTerms {
  float norm;
  double leastEnergy;  // of a window that counts
};

// Writes the template back to front, less its level. That stays a double: what rounding left of it in every cell would
// be multiplied by the brightness of the window.
template <Level level>
TemplateTerms makeKernel(Image<const float> tpl, Rows<float> kernel) {
  const double sum = level == Level::Mean ? sumOfPowers<1>(tpl) : 0, mean = sum / (double(tpl.width) * tpl.height);
  const double energy = greater(TemplateEnergyFloor, sumOfPowers<2>(tpl) - mean * sum);
  for (int y = 0; y < tpl.height; ++y)
    for (int x = 0; x < tpl.width; ++x) kernel[y][x] = float(load(tpl[tpl.height - 1 - y] + tpl.width - 1 - x) - mean);
  return {float(std::sqrt(energy)), level == Level::Mean ? TemplateEnergyFloor * energy : TemplateNormFloor};
}

// Where a window has too little energy, there is nothing to compare.
template <class V>
inline V normalised(V sums, V energies, float norm, float leastEnergy) {
  const V least = spread<V>(leastEnergy), nothing = spread<V>(0 * norm);  // a NaN if the template is not finite
  const V quotients = sums / (norm * squareRoot(greater(energies, least)));
  return energies >= least ? quotients : nothing;
}

void normalise(View<float> sums, WindowEnergies::Block windows, TemplateTerms terms) {
  using V = Vector<float>;
  const float least = float(greater(NoiseFloor * windows.inSight, terms.leastEnergy));
  const int inVectors = sums.isContiguous() ? sums.width / lanesOf<V> * lanesOf<V> : 0;
  for (int y = 0; y < sums.height; ++y) {
    float* const row = sums[y];
    const float* const energies = windows.energies[y];
    for (int x = 0; x < inVectors; x += lanesOf<V>)
      storeAs<V>(row + x, normalised(load<V>(row + x), load<V>(energies + x), terms.norm, least));
    for (int x = inVectors; x < sums.width; ++x)
      store(sums.at(x, y), normalised(load(sums.at(x, y)), energies[x], terms.norm, least));
  }
}

// The task's kernel is still to be made.
template <Level level>
Status correlateBlocks(const Convolver auto& convolver, const Task& task, Image<const float> tpl, Rows<float> kernel) {
  const WindowEnergies windows(task.kernel.size(), convolver.blockSize());
  if (!windows) return StatusOutOfMemory;

  const TemplateTerms terms = makeKernel<level>(tpl, kernel);
  convolver.prepare(task.kernel);
  forEachBlockOf(task, convolver.blockSize(), [&](const Task& block) {
    const ImageRect corners{block.origin.x - task.kernel.width + 1, block.origin.y - task.kernel.height + 1,
                            block.results.width, block.results.height};
    const WindowEnergies::Block energies = windows.measure<level>(block.image, corners);
    convolver.compute(block);
    normalise(block.results, energies, terms);
  });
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
