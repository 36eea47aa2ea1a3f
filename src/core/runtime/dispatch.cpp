/*
 * Picks the highest code variant whose required features are all present, walking down from the
 * top until one passes.
 */
#include "core/runtime/dispatch.h"

#include <iterator>

#include "core/runtime/processor.h"

namespace tessel {
namespace {

// In the order of CodeVariant.
constexpr CpuFeatureMask requiredFeatures[] = {
    0,
    FeatureSse2,
    FeatureSsse3,
    FeatureSsse3 | FeatureMovbe,
    FeatureSse41,
    FeatureAvx | FeatureAvxOsState,
    FeatureAvx | FeatureAvxOsState | FeatureAvx2Group,
};
static_assert(std::size(requiredFeatures) == VariantCount);

}  // namespace

bool canRun(CodeVariant variant) {
  CpuFeatureMask present;
  // An unidentified processor counts as having no features, which leaves only the generic variant.
  if (FeatureQuery(&present) != StatusOk) present = 0;
  // What remains is what is missing: 0x300 required with 0x100 present leaves 0x200, so the
  // variant is refused.
  return (requiredFeatures[variant] & ~present) == 0;
}

CodeVariant bestVariant() {
  CodeVariant variant = CodeVariant(VariantCount - 1);
  while (!canRun(variant)) variant = CodeVariant(variant - 1);  // the generic one requires nothing
  return variant;
}

Status chooseVariant(ModuleDispatchIndex& index) {
  index.store(bestVariant(), std::memory_order_relaxed);
  return CpuidAvailable() && ProcessorVendorMatches() ? StatusOk : WarningProcessorNotRecognised;
}

}  // namespace tessel
