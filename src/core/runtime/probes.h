// Single facts about a processor that has the identification instruction. Each is read anew at every call.
#pragma once
#include "core/runtime/processor.h"

namespace tessel {

template <uint32_t Registers::*in, int first, int bits = 1, uint32_t leaf = 1>
uint32_t field() {
  return bitField(CpuidIfPresent(leaf).*in, first, bits);
}

constexpr auto HasTsc = field<&Registers::edx, 4>;
constexpr auto HasMmx = field<&Registers::edx, 23>;
constexpr auto HasSse = field<&Registers::edx, 25>;
constexpr auto HasSse2 = field<&Registers::edx, 26>;
constexpr auto HasSse3 = field<&Registers::ecx, 0>;
constexpr auto HasSsse3 = field<&Registers::ecx, 9>;
constexpr auto HasSse41 = field<&Registers::ecx, 19>;
constexpr auto HasSse42 = field<&Registers::ecx, 20>;
constexpr auto HasMovbe = field<&Registers::ecx, 22>;
constexpr auto HasLongMode = field<&Registers::edx, 29, 1, 0x80000001>;

uint32_t HasMultiLogicalProcessors();
uint32_t CoresPerPackage();
uint64_t ReadTimeStampCounter();

struct ProcessorInfo {
  uint32_t family, model, stepping, extendedFamily, extendedModel;
  uint32_t features;  // EDX of leaf 1
  uint32_t mmx, sse, sse2, sse3, ssse3, sse41, sse42, movbe, avx, xsave;
  uint32_t multiLogicalProcessors, longMode, coresPerPackage;
  uint32_t cacheDescriptors[2];  // EAX and EDX of leaf 2
};

void FillProcessorInfo(ProcessorInfo* info);

}  // namespace tessel
