/*
 * Puts the library's heap and the thread's floating-point state under a test's control for the
 * life of an object. LimitedHeap swaps the global heap hooks for counting ones that pass requests
 * on to the saved heap. Its counters are global, so only one may live at a time.
 */
#include "support/host.h"

#include <gtest/gtest.h>

#include <utility>

#include "core/runtime/allocator.h"
#include "core/runtime/control.h"

namespace tessel::test {
namespace {

MemoryHookTable realHeap;
int granted, requested, allocated;
uint64_t bytesRequested;

void* allocate(size_t bytes) {
  constexpr size_t largest = 512 << 20;
  // A request that is too large still uses up one of the granted blocks.
  void* const block = requested++ < granted && bytes <= largest ? realHeap.allocate(bytes) : nullptr;
  bytesRequested += bytes;
  allocated += block != nullptr;
  return block;
}

void release(void* block) {
  --allocated;
  realHeap.release(block);
}

constexpr uint16_t HostileX87 = 0x0840;
constexpr uint32_t HostileMxcsr = 0xc000;

}  // namespace

LimitedHeap::LimitedHeap(int blocks) {
  granted = blocks;
  requested = allocated = 0;
  bytesRequested = 0;
  realHeap = std::exchange(heap, {allocate, release});
}

LimitedHeap::~LimitedHeap() {
  heap = realHeap;
  EXPECT_EQ(allocated, 0) << "blocks were not released";
}

int LimitedHeap::requests() const { return requested; }

uint64_t LimitedHeap::requestedBytes() const { return bytesRequested; }

HostileArithmetic::HostileArithmetic() : x87_(GetX87ControlWord()), mxcsr_(GetMxcsr()) {
  // An exception flag left from earlier would trap once the new control word unmasks it.
  ClearX87Status();
  RestoreX87ControlWord(HostileX87);
  RestoreMxcsr(HostileMxcsr);
}

HostileArithmetic::~HostileArithmetic() {
  const uint16_t x87 = GetX87ControlWord();
  const uint32_t mxcsr = GetMxcsr();
  RestoreX87ControlWord(x87_);  // traps if an exception is pending
  RestoreMxcsr(mxcsr_);
  EXPECT_EQ(x87, HostileX87);
  // The sticky exception flags are left out, as they record events and not settings.
  EXPECT_EQ(mxcsr & ~MxcsrFlags, HostileMxcsr);
}

}  // namespace tessel::test
