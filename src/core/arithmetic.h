// Host programs may round another way, keep the x87 unit at single precision, or die of floating-point exceptions.
#pragma once
#include "core/runtime/control.h"
#include "core/variant.h"

namespace tessel::VARIANT {

// While it lives, results round to nearest, on the x87 unit to a double, denormals count, and nothing traps. Then the
// caller's control words come back as they were. It belongs at the entry of whatever computes in floating point.
//
// Variants with vectors need the x87 unit too: for 64-bit integers, returned numbers and the runtime's functions.
class DefaultArithmetic {
 public:
  DefaultArithmetic() = default;
  DefaultArithmetic(const DefaultArithmetic&) = delete;

  ~DefaultArithmetic() {
    if constexpr (hasVectors) RestoreMxcsr(mxcsr_);
    if (~x87_ & X87Masks) ClearX87Status();  // a flag would trap as soon as its exception is unmasked again
    if ((x87_ & X87Fields) != X87Default) RestoreX87ControlWord(x87_);
  }

 private:
  static constexpr uint16_t X87Fields = X87Masks | X87Precision | X87Rounding;

  const uint16_t x87_ = SetX87ControlWord(X87Default, X87Fields);
  const uint32_t mxcsr_ = hasVectors ? SetMxcsr(MxcsrDefault, ~MxcsrFlags) : 0;
};

}  // namespace tessel::VARIANT
