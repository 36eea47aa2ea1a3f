#include "core/runtime/dispatch.h"

#include "core/runtime/processor.h"

namespace tessel {
namespace {

struct Requirement {
  CodeVariant variant;
  CpuFeatureMask features;
};

constexpr Requirement fromTheHighest[] = {
    {VariantAvx2, FeatureAvx | FeatureAvxOsState | FeatureAvx2Group},
    {VariantAvx, FeatureAvx | FeatureAvxOsState},
    {VariantSse41, FeatureSse41},
    {VariantSsse3Movbe, FeatureSsse3 | FeatureMovbe},
    {VariantSsse3, FeatureSsse3},
    {VariantSse2, FeatureSse2},
};

}  // namespace

CodeVariant bestVariant() {
  CpuFeatureMask present;
  if (FeatureQuery(&present) != StatusOk) return VariantGeneric;
  for (const auto [variant, features] : fromTheHighest)
    if ((present & features) == features) return variant;
  return VariantGeneric;
}

Status chooseVariant(ModuleDispatchIndex& index) {
  index.store(bestVariant(), std::memory_order_relaxed);
  return CpuidAvailable() && ProcessorVendorMatches() ? StatusOk : WarningProcessorNotRecognised;
}

}  // namespace tessel
