// The choice of a processor variant, which each module makes once.
#pragma once
#include <atomic>

#include "tessel.h"

namespace tessel {

enum CodeVariant : int32_t {
  VariantGeneric,
  VariantSse2,
  VariantSsse3,
  VariantSsse3Movbe,
  VariantSse41,
  VariantAvx,
  VariantAvx2,
  VariantCount,
};

// A CodeVariant, or -1 before the choice.
using ModuleDispatchIndex = std::atomic<int32_t>;

// Whether the processor and the operating system support it. That need not hold for those below it: many processors
// with AVX lack MOVBE.
bool canRun(CodeVariant variant);

// The highest that can run.
CodeVariant bestVariant();

// A module's Init. Threads that run it at once store the same value.
Status chooseVariant(ModuleDispatchIndex& index);

}  // namespace tessel
