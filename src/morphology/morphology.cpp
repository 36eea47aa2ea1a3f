// Dilation and erosion: the largest or the smallest pixel under the set cells of a mask.
#include "morphology/builder.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace morphology;

// The state of a call lies on the stack if it is no larger than this.
constexpr int StackBytes = 24 << 10;

Status check(Rows<const uint8_t> src, Rows<uint8_t> dst, ImageSize roi, const Mask& mask) {
  if (!src.first || !dst.first || !mask.cells) return StatusNullPointer;
  if (src.step <= 0 || dst.step <= 0) return StatusBadStep;
  if (isEmpty(roi)) return StatusBadSize;
  if (isEmpty(mask.size)) return StatusBadMaskSize;
  if (mask.isBlank()) return StatusZeroMask;
  if (!isInside(mask.anchor, mask.size)) return StatusBadAnchor;
  if (src.step < int64_t(roi.width) + mask.size.width - 1 || dst.step < roi.width) return StatusStepTooSmall;
  return StatusOk;
}

// With a state that lasts for this call.
Status applyOnce(const Kernels& kernels, Rows<const uint8_t> src, Rows<uint8_t> dst, ImageSize roi, const Mask& mask) {
  if (const Status status = check(src, dst, roi, mask)) return status;
  const Border border = src.first == dst.first ? Border::InPlace : Border::Present;
  const Source source{border, sizeof(uint8_t), roi.width, int(src.step)};
  return withPlanWithin(budgetFor(mask, source), mask, source, [&](const Plan& plan, Strips strips) {
    // Out of place, callers count on small masks to allocate nothing. The halving of their strips ends with a state
    // that fits the stack: once a strip is no wider than the mask, all buffers together have under 100 rows of 64
    // bytes.
    if (areaOf(mask.size) <= FewCells) strips = narrowedTo(StackBytes, plan, strips);

    const SafeSize bytes = State::bytesFor(plan, strips);
    const Buffer<std::byte, StackBytes> block(bytes);
    if (!block) return StatusOutOfMemory;
    WorkArea area(block.data(), bytes);
    State::buildIn(area, plan, strips).apply(kernels, src.as<const std::byte>(), {dst.as<std::byte>(), roi});
    return StatusOk;
  });
}

}  // namespace

Status Dilate_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst, int32_t dstStep, ImageSize roiSize,
                     const uint8_t* pMask, ImageSize maskSize, AnchorPoint anchor) {
  return applyOnce(kernelsFor<Max, uint8_t, C1>, {pSrc, srcStep}, {pDst, dstStep}, roiSize, {pMask, maskSize, anchor});
}

Status Erode_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst, int32_t dstStep, ImageSize roiSize,
                    const uint8_t* pMask, ImageSize maskSize, AnchorPoint anchor) {
  return applyOnce(kernelsFor<Min, uint8_t, C1>, {pSrc, srcStep}, {pDst, dstStep}, roiSize, {pMask, maskSize, anchor});
}

Status MorphologyInitAlloc_8u_C1R(int32_t roiWidth, const uint8_t* pMask, ImageSize maskSize, AnchorPoint anchor,
                                  MorphologyState** ppState) {
  return MorphologyStateBuilder<uint8_t, C1>::allocate(roiWidth, {pMask, maskSize, anchor}, ppState);
}

Status MorphologyFree(MorphologyState* pState) {
  if (!pState) return StatusNullPointer;
  AlignedRelease(pState);
  return StatusOk;
}

Status DilateBorderReplicate_8u_C1R(const uint8_t* pSrc, int32_t srcStep, uint8_t* pDst, int32_t dstStep,
                                    ImageSize roiSize, int32_t borderType, MorphologyState* pState) {
  return applyWithBorder<Max, uint8_t, C1>(pSrc, srcStep, pDst, dstStep, roiSize, borderType, pState);
}

}  // namespace tessel::VARIANT
