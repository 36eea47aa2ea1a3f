// How much memory a mask may take, and the choice of a plan and of strips that keep to it.
#pragma once
#include "morphology/state.h"

namespace tessel::VARIANT::morphology {

// In bytes, for a plan and its state together. The coarsest plan keeps to it with any mask: per cell it takes three
// 32-bit words and, in strips no wider than the mask, less than four pixels of padded rows.
inline SafeSize budgetFor(const Mask& mask, Source source) {
  constexpr int bytesForAnyMask = 30 << 20, pixelsPerCell = 16;
  const SafeSize keptRows = source.border == Border::InPlace ? mask.size.height : 0;
  const SafeSize pixels = SafeSize(areaOf(mask.size)) * pixelsPerCell + keptRows * source.width;
  return std::min<SafeSize>(pixels * source.pixelBytes + bytesForAnyMask, INT32_MAX);
}

// Narrow strips keep the ring buffers in the cache, but the mask reaches beyond a strip, and those columns are computed
// twice. In place, a strip would overwrite pixels that the next one must read.
inline Strips widestStrips(const Mask& mask, Source source) {
  constexpr int stripBytes = 4096;
  if (source.border == Border::InPlace) return {source, source.width};
  return {source, std::min(source.width, std::max(stripBytes / source.pixelBytes, mask.size.width))};
}

inline bool keepsTo(SafeSize budget, const Plan& plan, Strips strips) {
  return plan.ownBytes() + State::bytesFor(plan, strips) <= budget;
}

// Halves the strips until they keep to the budget or are no wider than the mask, below which little is saved.
inline Strips narrowedTo(SafeSize budget, const Plan& plan, Strips strips) {
  if (strips.source.border == Border::InPlace) return strips;
  while (strips.columns > plan.mask().size.width && !keepsTo(budget, plan, strips)) strips.columns /= 2;
  return strips;
}

// Returns use(plan, strips) for the finest plan that keeps to the budget, or else for the coarsest one; the size of
// their state fits an int. Coarseness 0 is not tried in narrower strips: a mask that large is faster at coarseness 1.
template <class Use>
Status withPlanWithin(SafeSize budget, const Mask& mask, Source source, Use use) {
  const Strips widest = widestStrips(mask, source);
  for (int coarseness = 0;; ++coarseness) {
    const Plan plan(mask, coarseness);
    if (!plan) return StatusOutOfMemory;
    const Strips strips = coarseness == 0 ? widest : narrowedTo(budget, plan, widest);
    if (keepsTo(budget, plan, strips)) return use(plan, strips);
    if (plan.isCoarsest()) return State::bytesFor(plan, strips).fits() ? use(plan, strips) : StatusOutOfMemory;
  }
}

}  // namespace tessel::VARIANT::morphology
