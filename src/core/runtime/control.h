// The words that control how this thread computes in floating point. Operations use them through DefaultArithmetic, in
// core/arithmetic.h. What is defined here is always inlined: no variant's copy of it can end up serving another.
#pragma once
#include <cstdint>

namespace tessel {

// ---- The vector unit, which the generic variant must not assume. Setters return the word before. ----

enum : uint32_t {
  MxcsrFlags = 0x3f,
  MxcsrMasks = 0x1f80,
  MxcsrRounding = 0x6000,
  MxcsrDefault = MxcsrMasks,  // nothing traps, results round to nearest, denormals count
};

[[gnu::always_inline]] inline uint32_t GetMxcsr() {
  uint32_t word;
  asm volatile("stmxcsr %0" : "=m"(word) : : "memory");
  return word;
}

[[gnu::always_inline]] inline void RestoreMxcsr(uint32_t word) { asm volatile("ldmxcsr %0" : : "m"(word) : "memory"); }

[[gnu::always_inline]] inline uint32_t SetMxcsr(uint32_t value, uint32_t mask) {
  const uint32_t before = GetMxcsr(), after = (before & ~mask) | (value & mask);
  if (after != before) RestoreMxcsr(after);
  return before;
}

uint32_t SetMxcsrRounding(uint32_t bits);
uint32_t ResetMxcsr();
bool DenormalsAreZeroSupported();

// ---- The x87 unit ----

enum : uint16_t {
  X87Masks = 0x3f,
  X87Precision = 0x300,
  X87Rounding = 0xc00,
  X87Default = X87Masks | 0x200,  // nothing traps, results round to the nearest double
};

[[gnu::always_inline]] inline uint16_t GetX87ControlWord() {
  uint16_t word;
  asm volatile("fnstcw %0" : "=m"(word) : : "memory");
  return word;
}

[[gnu::always_inline]] inline void RestoreX87ControlWord(uint16_t word) {
  asm volatile("fldcw %0" : : "m"(word) : "memory");
}

[[gnu::always_inline]] inline uint16_t SetX87ControlWord(uint16_t value, uint16_t mask) {
  const uint16_t before = GetX87ControlWord(), after = (before & ~mask) | (value & mask);
  if (after != before) RestoreX87ControlWord(after);
  return before;
}

uint16_t SetX87ControlField(uint16_t value, uint16_t mask);
uint16_t GetX87StatusWord();
uint16_t ClearX87Status();

// ---- The x87 unit in the encoding that portable programs use ----

enum FloatControlEncoding : uint32_t {
  FloatInexact = 0x1,
  FloatUnderflow = 0x2,
  FloatOverflow = 0x4,
  FloatZeroDivide = 0x8,
  FloatInvalid = 0x10,
  FloatDenormal = 0x80000,
  FloatRoundDown = 0x100,
  FloatRoundUp = 0x200,
  FloatRoundTowardZero = 0x300,
  FloatPrecision53 = 0x10000,
  FloatPrecision24 = 0x20000,
  FloatInfinityControl = 0x40000,
};

uint32_t ControlFloatingPoint(uint32_t value, uint32_t mask);  // returns the word after
uint32_t ReadFloatingPointStatus();
uint32_t ClearFloatingPointStatus();

// ---- Numbers ----

// In any rounding mode; INT32_MIN for what has no such integer.
int32_t TruncatingFloatToInt(long double x);

bool IsNaN64f(double x);
bool IsFinite64f(double x);

}  // namespace tessel
