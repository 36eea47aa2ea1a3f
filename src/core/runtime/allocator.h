// The library's only source of memory. Operations take theirs through Buffer and WorkArea, in core/memory.h.
#pragma once
#include <cstddef>
#include <cstdint>

namespace tessel {

// A cache line: no vector in a block need straddle two.
constexpr int BlockAlignment = 64;

struct MemoryHookTable {
  void* (*allocate)(size_t);
  void (*release)(void*);
};

// The runtime's, unless a test puts another in its place.
extern MemoryHookTable heap;

// An aligned block that holds anything. Null if the heap has none, or for a size that is not positive.
void* AlignedAllocate(int32_t bytes);
void* AllocateWords(int32_t count);

// Null is no block.
void AlignedRelease(void* block);

constexpr auto AllocateBytes = AlignedAllocate;
constexpr auto ReleaseBuffer = AlignedRelease;

}  // namespace tessel
