// The interpolation argument: a kind, and at most one flag.
#pragma once
#include "resize/engine/job.h"

namespace tessel::VARIANT::resize {

struct Interpolation {
  static constexpr uint32_t Flags = AntialiasFlag | EdgeScaleFlag | EdgeBlendFlag;

  uint32_t word;

  bool isValid() const {
    const uint32_t flags = word & Flags;
    return isKind(word & ~Flags) && (flags & (flags - 1)) == 0;
  }
  InterpolationKind kind() const { return InterpolationKind(word & ~Flags); }  // if it is valid
  bool has(uint32_t flags) const { return word & flags; }

  // What a call returns that went well.
  Status success() const { return has(AntialiasFlag) && !hasWeights(kind()) ? WarningAntialiasIgnored : StatusOk; }
};

}  // namespace tessel::VARIANT::resize
