// What a host program may do to the library: run out of memory, and compute by rules of its own.
#pragma once
#include <climits>
#include <cstdint>

namespace tessel::test {

// While it lives, the routines' heap grants so many blocks and then fails; it has none above 512 MiB. At its end none
// may be left allocated. The shared library has a heap of its own, which this does not reach.
class LimitedHeap {
 public:
  explicit LimitedHeap(int blocks = INT_MAX);
  LimitedHeap(const LimitedHeap&) = delete;
  ~LimitedHeap();

  int requests() const;
  uint64_t requestedBytes() const;  // by all of them together
};

// While it lives, every floating-point exception traps, results round upward, denormals are flushed, and the x87 unit
// has single precision. At its end all that must still be so. A test computes nothing in floating point meanwhile.
class HostileArithmetic {
 public:
  HostileArithmetic();
  HostileArithmetic(const HostileArithmetic&) = delete;
  ~HostileArithmetic();

 private:
  uint16_t x87_;
  uint32_t mxcsr_;
};

// The result of a call that is made under hostile arithmetic.
template <class Call>
[[gnu::noinline]] auto inHostileHost(Call call) {
  const HostileArithmetic hostile;
  return call();
}

}  // namespace tessel::test
