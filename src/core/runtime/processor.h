// What the processor can do, and how large its caches are.
#pragma once
#include <cstdint>

#include "tessel.h"

namespace tessel {

// ---- The seam: all that the library reads from the processor, and what it has learnt ----

struct Registers {
  uint32_t eax, ebx, ecx, edx;
};

struct Processor {
  static constexpr Status NotYetKnown = 1;

  bool (*hasCpuid)();
  Registers (*cpuid)(uint32_t leaf, uint32_t subleaf);
  uint32_t (*savedStates)();  // the registers that the operating system saves; faults unless it uses XSAVE

  // There is no lock. Threads that come first together store the same answers, each before the word that marks it.
  uint32_t features = 0;
  int32_t featuresBuilt = 0;
  int32_t cacheSize = 0;
  Status cacheStatus = NotYetKnown;
};

// The real one, unless a test puts another in its place.
extern Processor processor;

// ---- Identification: all but the first need the instruction ----

bool CpuidAvailable();
Registers CpuidRegisters(uint32_t leaf, uint32_t subleaf = 0);
Registers CpuidIfPresent(uint32_t leaf);  // all zero beyond the highest basic or extended leaf
uint32_t CpuidMaxBasicLeaf();
bool ProcessorVendorMatches();
bool OsAvxStateEnabled();

constexpr uint32_t bitField(uint32_t word, int first, int bits = 1) { return word >> first & ((1u << bits) - 1); }

// ---- Features ----

using CpuFeatureMask = uint64_t;

enum : CpuFeatureMask {
  FeatureMmx = 0x1,
  FeatureSse = 0x2,
  FeatureSse2 = 0x4,
  FeatureSse3 = 0x8,
  FeatureSsse3 = 0x10,
  FeatureMovbe = 0x20,
  FeatureSse41 = 0x40,
  FeatureSse42 = 0x80,
  FeatureAvx = 0x100,
  FeatureAvxOsState = 0x200,
  FeatureAes = 0x400,
  FeatureClmul = 0x800,
  FeatureFamilyBExtension = 0x1000,
  FeatureRdrand = 0x2000,
  FeatureF16c = 0x4000,
  FeatureAvx2Group = 0x8000,  // AVX2, FMA, BMI1 and BMI2
  FeatureAdx = 0x10000,
  FeatureRdseed = 0x20000,
  FeaturePrefetchw = 0x40000,
  FeatureSha = 0x80000,
  FeatureFamilyBModel1 = 0x80000000,
};

// False, with nothing written, on a processor that does not identify itself.
bool FeatureMaskBuilder(CpuFeatureMask* mask);

// WarningProcessorInfoUnavailable on such a processor, then StatusNullPointer.
Status FeatureQuery(CpuFeatureMask* mask);

// ---- Caches ----

// The bytes of the largest data or unified cache; 0 with WarningProcessorInfoUnavailable or WarningCacheSizeNotFound.
Status CacheSizeQuery(int32_t* size);
int32_t GetCacheSize();

}  // namespace tessel
