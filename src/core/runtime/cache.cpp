// The size of the largest cache: from its parameters in leaf 4 or, on older processors, from the descriptors of leaf 2.
#include <algorithm>
#include <atomic>
#include <initializer_list>

#include "core/runtime/processor.h"

namespace tessel {
namespace {

// Unused places in a row are zero, so a search for descriptor 0 would match the first row.
// Leaf2CacheLookup skips zero bytes for that reason.
constexpr struct {
  int32_t kilobytes;
  uint8_t descriptors[9];
} CacheSizeDescriptorTable[] = {
    {24576, {0xEC}},
    {18432, {0xEB}},
    {16384, {0x4D}},
    {12288, {0xEA, 0x4C}},
    {8192, {0xE4, 0xDE, 0x4B, 0x47}},
    {6144, {0x4E, 0x4A}},
    {4096, {0xE3, 0xDD, 0xD8, 0x49, 0x29, 0x46}},
    {3072, {0x48}},
    {2048, {0xE2, 0xDC, 0xD7, 0xD2, 0x25, 0x7D, 0x85, 0x45}},
    {1024, {0xD6, 0xD1, 0x23, 0x87, 0x7C, 0x78, 0x84, 0x44}},
    {512, {0xD0, 0x22, 0x7B, 0x80, 0x86, 0x3E, 0x7F, 0x83, 0x43}},
    {384, {0x3D}},
    {256, {0x21, 0x7A, 0x82, 0x3C, 0x3F, 0x42}},
    {192, {0x3A}},
    {128, {0x79, 0x39, 0x3B, 0x41}},
};

int32_t sizeOfDescriptor(uint8_t descriptor) {
  for (const auto& [kilobytes, descriptors] : CacheSizeDescriptorTable)
    if (std::ranges::count(descriptors, descriptor)) return kilobytes * 1024;
  return 0;
}

int32_t Leaf2CacheLookup() {
  const Registers leaf = CpuidRegisters(2);
  const uint32_t rounds = bitField(leaf.eax, 0, 8);
  // With any other count the lookup gives up, and its 0 becomes WarningCacheSizeNotFound in
  // findCacheSize.
  if (rounds != 1) return 0;
  int32_t largest = 0;
  // The low byte of EAX is the round count, not a descriptor. Subtracting it leaves a zero byte,
  // which the inner loop passes over.
  for (const uint32_t word : {leaf.eax - rounds, leaf.ebx, leaf.ecx, leaf.edx}) {
    if (bitField(word, 31)) continue;  // holds no descriptors
    for (int first = 0; first < 32; first += 8)
      if (const uint32_t descriptor = bitField(word, first, 8))
        largest = std::max(largest, sizeOfDescriptor(uint8_t(descriptor)));
  }
  return largest;
}

int32_t Leaf4CacheLookup() {
  enum { NoMoreCaches = 0, InstructionCache = 2 };
  int32_t largest = 0;
  // The bound ends the loop even if the processor never reports an empty subleaf.
  for (uint32_t subleaf = 0; subleaf < 32; ++subleaf) {
    const Registers cache = CpuidRegisters(4, subleaf);
    const uint32_t type = bitField(cache.eax, 0, 5);
    if (type == NoMoreCaches) break;
    if (type == InstructionCache) continue;
    // Each field holds one less than its count. Fields of 15, 0 and 63 with ECX 8191 mean 16 ways,
    // 1 partition, 64-byte lines and 8192 sets: 8388608 bytes.
    const uint32_t ways = bitField(cache.ebx, 22, 10) + 1, partitions = bitField(cache.ebx, 12, 10) + 1;
    const uint32_t lineSize = bitField(cache.ebx, 0, 12) + 1, sets = cache.ecx + 1;
    largest = std::max(largest, int32_t(ways * partitions * lineSize * sets));
  }
  return largest;
}

Status findCacheSize(int32_t& size) {
  const int32_t highestLeaf = CpuidAvailable() ? int32_t(CpuidMaxBasicLeaf()) : 0;
  // Availability is tested first, because the later checks execute the instruction. This return
  // leaves size as the caller set it, so CacheSizeQuery starts it at 0.
  if (highestLeaf < 2 || !ProcessorVendorMatches()) return WarningProcessorInfoUnavailable;
  size = highestLeaf < 4 ? Leaf2CacheLookup() : Leaf4CacheLookup();
  return size ? StatusOk : WarningCacheSizeNotFound;
}

}  // namespace

Status CacheSizeQuery(int32_t* size) {
  if (!size) return StatusNullPointer;
  const std::atomic_ref knownSize(processor.cacheSize), knownStatus(processor.cacheStatus);
  Status status = knownStatus.load(std::memory_order_acquire);
  // Warnings are kept like successes, so a failed search is not repeated.
  if (status == Processor::NotYetKnown) {
    int32_t found = 0;
    status = findCacheSize(found);
    knownSize.store(found, std::memory_order_relaxed);
    // The release pairs with the acquire load above: a thread that sees this status also sees the
    // size stored before it.
    knownStatus.store(status, std::memory_order_release);
  }
  *size = knownSize.load(std::memory_order_relaxed);
  return status;
}

// The pointer is never null here, so size is set on every path. A failure shows only as 0, which
// callers must take as unknown.
int32_t GetCacheSize() {
  int32_t size;
  CacheSizeQuery(&size);
  return size;
}

}  // namespace tessel
