/*
 * Replaces the heap beneath the allocator to see which raw blocks it requests and releases, and
 * which sizes it turns down unasked. The hook table is shared state, so the first test must put
 * the real one back.
 */
#include "core/runtime/allocator.h"

#include <utility>

#include "support/support.h"

namespace tessel::test {
namespace {

TEST(Allocator, AlignsInsideTheRawBlockAndReleasesThat) {
  alignas(BlockAlignment) static uint8_t arena[512];
  static uint8_t *raw, *rawEnd;
  static void* released;
  const auto allocate = [](size_t bytes) -> void* {
    rawEnd = raw + bytes;
    return raw;
  };
  const MemoryHookTable real = std::exchange(heap, {allocate, [](void* block) { released = block; }});
  // Tries every misalignment the raw block can have.
  for (raw = arena; raw < arena + BlockAlignment; ++raw) {
    auto* const block = static_cast<uint8_t*>(AllocateWords(25));
    EXPECT_EQ((block - arena) % BlockAlignment, 0);
    EXPECT_TRUE(block >= raw + sizeof(void*) && block + 100 <= rawEnd);
    ReleaseBuffer(block);
    EXPECT_EQ(released, raw);
  }
  heap = real;
}

TEST(Allocator, AsksTheHeapOnlyForSizesThatExist) {
  const LimitedHeap failing(0);
  for (const int32_t bytes : {0, -5}) EXPECT_EQ(AllocateBytes(bytes), nullptr);
  // Four bytes a word make 1 << 29 words one byte too many for int32_t, while (1 << 30) + 1 would
  // wrap to 4 in 32 bits.
  for (const int32_t words : {0, INT32_MIN + 1, 1 << 29, (1 << 30) + 1}) EXPECT_EQ(AllocateWords(words), nullptr);
  AlignedRelease(nullptr);
  EXPECT_EQ(failing.requests(), 0);
  EXPECT_EQ(AllocateWords((1 << 29) - 1), nullptr);
  EXPECT_EQ(failing.requests(), 1);
}

}  // namespace
}  // namespace tessel::test
