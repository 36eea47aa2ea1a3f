// Host programs may round another way, keep the x87 unit at single precision, or die of floating-point exceptions.
#pragma once
#include "core/runtime/control.h"
#include "core/variant.h"

namespace tessel::VARIANT {

// While it lives, results round to nearest, on the x87 unit to a double, denormals count, and nothing traps. Then the
// caller's control words come back as they were. It belongs at the entry of whatever computes in floating point.
//
// Variants with vectors need the x87 unit too: for 64-bit integers, returned numbers and the runtime's functions. To
// them extended precision is as good as double, which spares most hosts two slow writes of the word.
template <bool keepsRounding>
class Arithmetic {
 public:
  Arithmetic() = default;
  Arithmetic(const Arithmetic&) = delete;

  ~Arithmetic() {
    if constexpr (UsesVectorUnit) RestoreMxcsr(mxcsr_);
    if (~x87_ & X87Masks) ClearX87Status();  // a flag would trap as soon as its exception is unmasked again
    if ((x87_ & X87Fields) != X87Default) RestoreX87ControlWord(x87_);
  }

 private:
  static constexpr bool UsesVectorUnit = hasVectors || sizeof(void*) == 8;  // 64-bit code converts numbers there
  static constexpr uint16_t Precision = hasVectors ? X87Default & X87Precision : +X87Precision;
  static constexpr uint16_t X87Fields = X87Masks | Precision | (keepsRounding ? 0 : +X87Rounding);
  static constexpr uint32_t MxcsrFields = ~MxcsrFlags & ~(keepsRounding ? +MxcsrRounding : 0u);

  const uint16_t x87_ = SetX87ControlWord(X87Default, X87Fields);
  const uint32_t mxcsr_ = UsesVectorUnit ? SetMxcsr(MxcsrDefault, MxcsrFields) : 0;
};

using DefaultArithmetic = Arithmetic<false>;
using ArithmeticWithCallersRounding = Arithmetic<true>;  // all the same, but the rounding mode stays

}  // namespace tessel::VARIANT
