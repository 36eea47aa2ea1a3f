// The product of two packed spectra: complex where they hold complex coefficients, real where they hold real ones.
#include "core/arithmetic.h"
#include "core/image.h"
#include "fourier/front/transforms_2d.h"
#include "fourier/layouts/runs.h"

namespace tessel::VARIANT {
namespace {
using namespace fourier;

// Real and imaginary parts in turn. Runs and single values round alike, also where products are fused.
void multiplyInnerValues(const float* a, float* b, int count) {
  const float* const end = a + 2 * count;
  if constexpr (hasVectors)
    for (; end - a >= 2 * LongestRun; a += 2 * LongestRun, b += 2 * LongestRun)
      storeRun<LongestRun>(b, loadRun<LongestRun>(b) * loadRun<LongestRun>(a));
  for (; a != end; a += 2, b += 2) storeRun<1>(b, loadRun<1>(a) * loadRun<1>(b));
}

void multiplyOuterColumn(Rows<const float> a, Rows<float> b, int height) {
  const auto multiplyReal = [=](int y) { store(b[y], load(a[y]) * load(b[y])); };
  multiplyReal(0);
  for (int y = 1; y < height - 1; y += 2)
    storeRun<1>(b[y], b[y + 1], loadRun<1>(a[y], a[y + 1]) * loadRun<1>(b[y], b[y + 1]));
  if (height % 2 == 0) multiplyReal(height - 1);
}

}  // namespace

Status SpectrumProduct_32f(const float* a, int32_t aStep, float* b, int32_t bStep, int32_t width, int32_t height) {
  if (!a || !b) return StatusNullPointer;
  if (aStep < 1 || bStep < 1) return StatusBadStep;
  if (isEmpty({width, height})) return StatusBadSize;

  const DefaultArithmetic arithmetic;
  const Rows<const float> factors{a, aStep};
  const Rows<float> products{b, bStep};
  for (int y = 0; y < height; ++y) multiplyInnerValues(factors[y] + 1, products[y] + 1, (width - 1) / 2);
  multiplyOuterColumn(factors, products, height);
  if (width % 2 == 0) multiplyOuterColumn(factors.from(width - 1, 0), products.from(width - 1, 0), height);
  return StatusOk;
}

}  // namespace tessel::VARIANT
