// The full convolution of two images.
#include "core/arithmetic.h"
#include "correlation/convolution/methods.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace correlation;

// Up to either limit, callers can rely on the products themselves being summed up: exactly, if they are whole numbers.
constexpr int MostDirectResults = 2960, MostDirectTaps = 120;

constexpr auto convolveBlocks = []<Convolver C>(const C& convolver, const Task& task) -> Status {
  // Direct sums need no blocks, and memory is quickest in whole rows.
  const ImageSize blockSize = std::is_same_v<C, DirectConvolver> ? task.results.size() : convolver.blockSize();
  convolver.prepare(task.kernel);
  forEachBlockOf(task, blockSize, [&](const Task& block) { convolver.compute(block); });
  return StatusOk;
};

}  // namespace

Status ConvFull_32f_C1R(const float* pSrc1, int32_t src1Step, ImageSize src1Size, const float* pSrc2, int32_t src2Step,
                        ImageSize src2Size, float* pDst, int32_t dstStep) {
  Image<const float> image(pSrc1, src1Step, src1Size), kernel(pSrc2, src2Step, src2Size);
  if (const Status status = checkOperands(image, kernel, {pDst, dstStep})) return status;
  if (areaOf(src1Size) < areaOf(src2Size)) std::swap(image, kernel);

  const DefaultArithmetic arithmetic;
  const ImageSize size{image.width + kernel.width - 1, image.height + kernel.height - 1};
  const Task task{image, kernel, {0, 0}, Image<float>(pDst, dstStep, size)};
  if (areaOf(size) <= MostDirectResults || areaOf(kernel.size()) <= MostDirectTaps)
    return withDirectConvolver(task, convolveBlocks);
  return withCheapestConvolver(task, convolveBlocks);
}

}  // namespace tessel::VARIANT
