/*
 * Answers questions about the processor from single CPUID fields, and gathers them into one
 * record.
 */
#include "core/runtime/probes.h"

namespace tessel {

// The count in EBX is considered only when the flag in EDX is set.
uint32_t HasMultiLogicalProcessors() { return field<&Registers::edx, 28>() && field<&Registers::ebx, 16, 8>() > 1; }

// The field holds one less than the count, so 3 means 4. Without leaf 4 it reads as zero and the
// answer is 1.
uint32_t CoresPerPackage() { return field<&Registers::eax, 26, 6, 4>() + 1; }

uint64_t ReadTimeStampCounter() { return __builtin_ia32_rdtsc(); }

void FillProcessorInfo(ProcessorInfo* info) {
  // An absent leaf reads as zeros, so its fields become 0.
  const Registers basic = CpuidIfPresent(1), caches = CpuidIfPresent(2);
  *info = {
      .family = bitField(basic.eax, 8, 4),
      .model = bitField(basic.eax, 4, 4),
      .stepping = bitField(basic.eax, 0, 4),
      .extendedFamily = bitField(basic.eax, 20, 8),
      .extendedModel = bitField(basic.eax, 16, 4),
      .features = basic.edx,
      .mmx = HasMmx(),
      .sse = HasSse(),
      .sse2 = HasSse2(),
      .sse3 = HasSse3(),
      .ssse3 = HasSsse3(),
      .sse41 = HasSse41(),
      .sse42 = HasSse42(),
      .movbe = HasMovbe(),
      .avx = bitField(basic.ecx, 28),
      .xsave = bitField(basic.ecx, 27),
      .multiLogicalProcessors = HasMultiLogicalProcessors(),
      .longMode = HasLongMode(),
      .coresPerPackage = CoresPerPackage(),
      .cacheDescriptors = {caches.eax, caches.edx},
  };
}

}  // namespace tessel
