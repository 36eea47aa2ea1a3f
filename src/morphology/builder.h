// States that callers keep: one mask, for images of one kind of pixel and up to some width, with replicated borders.
#pragma once
#include "core/arithmetic.h"
#include "morphology/budget.h"

namespace tessel::VARIANT {
namespace morphology {

// Checks the arguments, plans the state, and leaves the rest to finish(plan, strips).
template <class Finish>
Status withPlan(int32_t roiWidth, const Mask& mask, int pixelBytes, bool resultHasPlace, Finish finish) {
  if (!mask.cells) return StatusNullPointer;
  if (roiWidth < 1 || isEmpty(mask.size)) return StatusBadSize;
  if (!isInside(mask.anchor, mask.size)) return StatusBadAnchor;
  if (!resultHasPlace) return StatusNullPointer;

  const SafeSize borderedRow = (SafeSize(roiWidth) + mask.size.width) * pixelBytes;  // an int counts its bytes
  if (!borderedRow.fits()) return StatusOutOfMemory;
  const Source source{Border::Replicated, pixelBytes, roiWidth};
  return withPlanWithin(budgetFor(mask, source), mask, source, finish);
}

template <int pixelBytes>
Status morphologyStateSize(int32_t roiWidth, const Mask& mask, int32_t* pSize) {
  return withPlan(roiWidth, mask, pixelBytes, pSize, [=](const Plan& plan, Strips strips) {
    *pSize = State::bytesFor(plan, strips).value();
    return StatusOk;
  });
}

// In a caller's block of the size above.
template <int pixelBytes>
Status morphologyInit(int32_t roiWidth, const Mask& mask, MorphologyState* pState) {
  return withPlan(roiWidth, mask, pixelBytes, pState, [=](const Plan& plan, Strips strips) {
    WorkArea area(pState, State::bytesFor(plan, strips));
    State::buildIn(area, plan, strips);
    return StatusOk;
  });
}

// In a block for MorphologyFree().
template <int pixelBytes>
Status morphologyInitAlloc(int32_t roiWidth, const Mask& mask, MorphologyState** ppState) {
  return withPlan(roiWidth, mask, pixelBytes, ppState, [=](const Plan& plan, Strips strips) {
    const SafeSize bytes = State::bytesFor(plan, strips);
    void* const block = AlignedAllocate(bytes.value());
    if (!block) return StatusOutOfMemory;
    WorkArea area(block, bytes);
    State::buildIn(area, plan, strips);
    *ppState = static_cast<MorphologyState*>(block);
    return StatusOk;
  });
}

// Dilates with Max and erodes with Min. The state must have been built for this kind of pixel.
template <class Extreme, class T, class Pixel>
Status applyWithBorder(const T* pSrc, int32_t srcStep, T* pDst, int32_t dstStep, ImageSize roiSize, int32_t borderType,
                       MorphologyState* pState) {
  const bool stepsFit = holdsRow<T>(std::min(srcStep, dstStep), int64_t(roiSize.width) * Pixel::samples);
  if (const Status status = checkArguments(pSrc && pDst && pState, roiSize, stepsFit)) return status;
  if (borderType != BorderKindReplicate) return StatusInvalidArgument;
  State& state = State::in(pState);
  if (roiSize.width > state.maxWidth()) return StatusBadSize;

  struct ExactArithmetic {};
  [[maybe_unused]] const std::conditional_t<std::is_floating_point_v<T>, DefaultArithmetic, ExactArithmetic> arithmetic;
  state.apply(kernelsFor<Extreme, T, Pixel>, {reinterpret_cast<const std::byte*>(pSrc), srcStep},
              {reinterpret_cast<std::byte*>(pDst), dstStep, roiSize});
  return StatusOk;
}

}  // namespace morphology

// For 8u and 32f in C1, C3 and C4, and for 16u and 16s in C1.
template <class T, class Pixel>
struct MorphologyStateBuilder {
  static_assert(!Pixel::keepsFourth);
  static constexpr int pixelBytes = morphology::pixelBytesOf<T, Pixel>;

  static constexpr auto reportSize = morphology::morphologyStateSize<pixelBytes>;
  static constexpr auto buildInPlace = morphology::morphologyInit<pixelBytes>;
  static constexpr auto allocate = morphology::morphologyInitAlloc<pixelBytes>;
};

}  // namespace tessel::VARIANT
