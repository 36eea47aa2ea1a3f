/*
 * Reads the processor's identity and features through the function pointers in processor, and
 * condenses them into one mask. FeatureQuery asks FeatureMaskBuilder, which calls readFeatures
 * until a result has been stored and afterwards serves the stored mask. Availability has to be
 * established before any other identification call, since those execute the instruction.
 */
#include "core/runtime/processor.h"

#include <cpuid.h>
#include <x86gprintrin.h>

#include <atomic>

namespace tessel {
namespace {

constexpr uint32_t ExtendedLeaves = 0x80000000;

bool hasCpuid() {
  constexpr uint32_t identificationFlag = 1 << 21;  // can be changed only where the instruction exists
  const auto before = __readeflags();
  __writeeflags(before ^ identificationFlag);
  const auto after = __readeflags();
  __writeeflags(before);
  return (before ^ after) & identificationFlag;
}

Registers cpuid(uint32_t leaf, uint32_t subleaf) {
  Registers r;
  __cpuid_count(leaf, subleaf, r.eax, r.ebx, r.ecx, r.edx);
  return r;
}

uint32_t savedStates() {
  uint32_t low;
  // ECX 0 selects the register that lists the enabled states. Its upper half lands in EDX, which
  // is therefore declared overwritten.
  asm volatile("xgetbv" : "=a"(low) : "c"(0) : "edx");
  return low;
}

constexpr bool hasAll(uint32_t word, uint32_t bits) { return (word & bits) == bits; }

// Needs a processor with CPUID; FeatureMaskBuilder checks that before it calls.
CpuFeatureMask readFeatures() {
  // Leaf 7 may lie beyond the highest leaf. Zeros then make its features count as absent, where a
  // direct read could return unrelated data.
  const Registers basic = CpuidRegisters(1), structured = CpuidIfPresent(7);
  const bool isFamilyB = bitField(basic.eax, 8, 4) == 0xB;
  const struct {
    CpuFeatureMask feature;
    bool isPresent;
  } features[] = {
      {FeatureMmx, hasAll(basic.edx, bit_MMX)},
      {FeatureSse, hasAll(basic.edx, bit_SSE)},
      {FeatureSse2, hasAll(basic.edx, bit_SSE2)},
      {FeatureSse3, hasAll(basic.ecx, bit_SSE3)},
      {FeatureSsse3, hasAll(basic.ecx, bit_SSSE3)},
      {FeatureMovbe, hasAll(basic.ecx, bit_MOVBE)},
      {FeatureSse41, hasAll(basic.ecx, bit_SSE4_1)},
      {FeatureSse42, hasAll(basic.ecx, bit_SSE4_2)},
      {FeatureAvx, hasAll(basic.ecx, bit_AVX)},
      {FeatureAvxOsState, OsAvxStateEnabled()},
      {FeatureAes, hasAll(basic.ecx, bit_AES)},
      {FeatureClmul, hasAll(basic.ecx, bit_PCLMUL)},
      {FeatureFamilyBExtension, isFamilyB && bitField(CpuidRegisters(0x20000001).edx, 1)},
      {FeatureRdrand, hasAll(basic.ecx, bit_RDRND)},
      {FeatureF16c, hasAll(basic.ecx, bit_F16C)},
      {FeatureAvx2Group, hasAll(basic.ecx, bit_FMA) && hasAll(structured.ebx, bit_AVX2 | bit_BMI | bit_BMI2)},
      {FeatureAdx, hasAll(structured.ebx, bit_ADX)},
      {FeatureRdseed, hasAll(structured.ebx, bit_RDSEED)},
      {FeaturePrefetchw, hasAll(CpuidIfPresent(ExtendedLeaves + 1).ecx, bit_PRFCHW)},
      {FeatureSha, hasAll(structured.ebx, bit_SHA)},
      {FeatureFamilyBModel1, isFamilyB && bitField(basic.eax, 4, 4) == 1},
  };
  CpuFeatureMask mask = 0;
  for (const auto [feature, isPresent] : features) mask |= isPresent ? feature : 0;
  return mask;
}

}  // namespace

// Initialised at compile time, so static initialisers elsewhere can already use it.
constinit Processor processor{hasCpuid, cpuid, savedStates};

bool CpuidAvailable() { return processor.hasCpuid(); }

Registers CpuidRegisters(uint32_t leaf, uint32_t subleaf) { return processor.cpuid(leaf, subleaf); }

Registers CpuidIfPresent(uint32_t leaf) {
  // The top bit selects the range, whose first leaf reports the highest one in EAX. For 0x80000001
  // that is leaf 0x80000000; for 7 it is leaf 0, and a highest leaf of 5 gives zeros.
  return leaf <= CpuidRegisters(leaf & ExtendedLeaves).eax ? CpuidRegisters(leaf) : Registers{};
}

uint32_t CpuidMaxBasicLeaf() { return CpuidRegisters(0).eax; }

// The signature of the maker whose cache descriptors cache.cpp knows.
bool ProcessorVendorMatches() {
  const Registers vendor = CpuidRegisters(0);
  return vendor.ebx == 0x756e6547 && vendor.edx == 0x49656e69 && vendor.ecx == 0x6c65746e;
}

bool OsAvxStateEnabled() {
  constexpr uint32_t sseAndAvxStates = 0b110;
  // The order matters: savedStates faults unless the OSXSAVE bit is set. Both state bits are then
  // required, so 0b111 passes and 0b011 does not.
  return hasAll(CpuidRegisters(1).ecx, bit_OSXSAVE | bit_AVX) && hasAll(processor.savedStates(), sseAndAvxStates);
}

bool FeatureMaskBuilder(CpuFeatureMask* mask) {
  const std::atomic_ref features(processor.features);
  const std::atomic_ref built(processor.featuresBuilt);
  if (!built.load(std::memory_order_acquire)) {
    // Nothing is stored on this path, so the next call asks again.
    if (!CpuidAvailable()) return false;
    features.store(uint32_t(readFeatures()), std::memory_order_relaxed);  // no feature lies in the upper half
    // Stored last with release, so a thread whose acquire load sees 1 also sees the finished mask.
    built.store(1, std::memory_order_release);
  }
  *mask = features.load(std::memory_order_relaxed);
  return true;
}

Status FeatureQuery(CpuFeatureMask* mask) {
  CpuFeatureMask features;
  // The mask is built into a local, so a null argument is not written through before it is
  // checked.
  if (!FeatureMaskBuilder(&features)) return WarningProcessorInfoUnavailable;
  if (!mask) return StatusNullPointer;
  *mask = features;
  return StatusOk;
}

}  // namespace tessel
