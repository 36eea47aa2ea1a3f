/*
 * Hands out 64-byte-aligned blocks from the heap in the hook table and, on release, gives that
 * heap back the raw address.
 */
#include "core/runtime/allocator.h"

#include <cstdlib>

namespace tessel {
namespace {

// The word before a block keeps the address that the heap knows it by.
void*& rawAddressOf(void* block) { return static_cast<void**>(block)[-1]; }

}  // namespace

constinit MemoryHookTable heap{[](size_t bytes) { return std::malloc(bytes); }, [](void* raw) { std::free(raw); }};

void* AlignedAllocate(int32_t bytes) {
  constexpr size_t overhead = sizeof(void*) + BlockAlignment;
  void* const raw = bytes > 0 ? heap.allocate(size_t(bytes) + overhead) : nullptr;
  if (!raw) return nullptr;
  // With 8-byte pointers, raw 0x1010 gives 0x1040. The block starts 8 to 71 bytes past raw, so the
  // saved word fits before it.
  void* const block = reinterpret_cast<void*>((reinterpret_cast<uintptr_t>(raw) + overhead - 1) & -BlockAlignment);
  rawAddressOf(block) = raw;
  return block;
}

void* AllocateWords(int32_t count) {
  return count > 0 && count <= INT32_MAX / 4 ? AlignedAllocate(4 * count) : nullptr;
}

void AlignedRelease(void* block) {
  if (block) heap.release(rawAddressOf(block));
}

}  // namespace tessel
