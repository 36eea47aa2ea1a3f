// What the records of all Fourier transforms have in common: a kind, orders, and a scaling.
#pragma once
#include "fourier/engine/transform.h"

namespace tessel::VARIANT {

enum FftKindTag : int32_t { FftKindNone = 0, FftKindComplex = 4, FftKindReal = 6, FftKind2dReal = 26 };

// Which direction divides by the number of values. With ScaleSqrt both divide by its root.
enum FftScaleFlag : int32_t { ScaleForward = 1, ScaleInverse = 2, ScaleSqrt = 4, NoScale = 8 };

namespace fourier {

// Order n stands for 2^n values.
constexpr bool isOrder(int32_t order) { return order >= 0 && order <= 30; }

constexpr int longestOrder(FftKindTag kind) { return longestComplexFftOrder + (kind == FftKindReal); }

constexpr bool isScaleFlag(int32_t flag) {
  return flag == ScaleForward || flag == ScaleInverse || flag == ScaleSqrt || flag == NoScale;
}

// What the results of either direction are multiplied by.
class Scales {
 public:
  Scales() = default;
  Scales(int32_t flag, double values) {
    if (flag == ScaleForward) factors_[Forward] = float(1 / values);
    if (flag == ScaleInverse) factors_[Inverse] = float(1 / values);
    if (flag == ScaleSqrt) factors_[Forward] = factors_[Inverse] = float(1 / squareRoot(values));
  }

  float operator[](Direction direction) const { return factors_[direction]; }

 private:
  float factors_[2] = {1, 1};
};

template <class Spec>
inline Status checkRecord(const Spec* spec, FftKindTag kind) {
  if (!spec) return StatusNullPointer;
  return spec->kind == kind ? StatusOk : StatusWrongSpec;
}

template <class Spec>
inline Status reportWorkBytes(const Spec* spec, FftKindTag kind, int32_t* bytes) {
  if (!bytes) return StatusNullPointer;
  if (const Status status = checkRecord(spec, kind)) return status;
  *bytes = spec->workBytes;
  return StatusOk;
}

}  // namespace fourier
}  // namespace tessel::VARIANT
