/*
 * Translates the x87 control and status words to and from the portable encoding, using one table
 * of settings for both directions. ControlFloatingPoint reads the control word, merges the
 * caller's bits in portable form and writes the result back. The status functions use only the
 * exception rows at the head of the table. Beside these stand small wrappers for MXCSR and tests
 * on numbers.
 */
#include "core/runtime/control.h"

#include <cmath>
#include <span>

namespace tessel {
namespace {

// One value of one field, in both encodings.
struct Setting {
  uint32_t x87Field, x87, portableField, portable;
};

constexpr Setting flag(uint32_t x87, uint32_t portable) { return {x87, x87, portable, portable}; }
constexpr Setting rounding(uint32_t x87, uint32_t portable) {
  return {X87Rounding, x87, FloatRoundTowardZero, portable};
}
constexpr Setting precision(uint32_t x87, uint32_t portable) {
  return {X87Precision, x87, FloatPrecision53 | FloatPrecision24, portable};
}

constexpr int ExceptionCount = 6;  // these come first; the status word has its flags where the control word has masks
// Rounding to nearest needs no row, since it is zero in both encodings.
constexpr Setting settings[] = {
    flag(0x01, FloatInvalid),
    flag(0x02, FloatDenormal),
    flag(0x04, FloatZeroDivide),
    flag(0x08, FloatOverflow),
    flag(0x10, FloatUnderflow),
    flag(0x20, FloatInexact),
    flag(0x1000, FloatInfinityControl),
    rounding(0x400, FloatRoundDown),
    rounding(0x800, FloatRoundUp),
    rounding(0xc00, FloatRoundTowardZero),
    precision(0x300, 0),
    precision(0x200, FloatPrecision53),
    precision(0x000, FloatPrecision24),
};
constexpr std::span<const Setting> exceptions(settings, ExceptionCount);

uint32_t toPortable(std::span<const Setting> known, uint32_t x87) {
  uint32_t word = 0;
  // The whole field is compared, not single bits, because a value may be zero, and 0xc00 contains
  // the bits of both other rounding rows. The control word 0x27f gives 0x9001f: six masks and
  // 53-bit precision.
  for (const Setting& s : known) word |= (x87 & s.x87Field) == s.x87 ? s.portable : 0;
  return word;
}

uint16_t toX87(uint32_t portable) {
  uint32_t word = 0;
  for (const Setting& s : settings) word |= (portable & s.portableField) == s.portable ? s.x87 : 0;
  return uint16_t(word);
}

}  // namespace

uint32_t SetMxcsrRounding(uint32_t bits) { return SetMxcsr(bits, MxcsrRounding); }

uint32_t ResetMxcsr() { return SetMxcsr(MxcsrDefault, ~0u); }

bool DenormalsAreZeroSupported() {
  constexpr int writableMxcsrBits = 7, denormalsAreZero = 0x40;
  // The instruction stores 512 bytes and faults on an operand that is not 16-byte aligned. Word 7
  // of them tells which MXCSR bits may be set.
  alignas(16) uint32_t state[128] = {};
  asm volatile("fxsave %0" : "+m"(state));
  return state[writableMxcsrBits] & denormalsAreZero;
}

uint16_t SetX87ControlField(uint16_t value, uint16_t mask) { return SetX87ControlWord(value, mask); }

uint16_t GetX87StatusWord() {
  uint16_t word;
  asm volatile("fnstsw %0" : "=m"(word) : : "memory");
  return word;
}

uint16_t ClearX87Status() {
  // The flags must be read first, as the next instruction erases them.
  const uint16_t before = GetX87StatusWord();
  asm volatile("fnclex" : : : "memory");
  return before;
}

uint32_t ControlFloatingPoint(uint32_t value, uint32_t mask) {
  const uint32_t after = (toPortable(settings, GetX87ControlWord()) & ~mask) | (value & mask);
  RestoreX87ControlWord(toX87(after));
  return after;
}

uint32_t ReadFloatingPointStatus() { return toPortable(exceptions, GetX87StatusWord()); }

uint32_t ClearFloatingPointStatus() { return toPortable(exceptions, ClearX87Status()); }

// The comparison is false for a NaN and raises no exception for a quiet one, so the cast sees only
// values in range. Exactly -2^31 also takes the other branch, which gives the right answer.
int32_t TruncatingFloatToInt(long double x) { return std::isless(std::abs(x), 0x1p31L) ? int32_t(x) : INT32_MIN; }

bool IsNaN64f(double x) { return std::isnan(x); }

bool IsFinite64f(double x) { return std::isfinite(x); }

}  // namespace tessel
