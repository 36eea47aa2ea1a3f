// Memory for the time of a call, and sizes that cannot wrap around.
#pragma once
#include <compare>
#include <concepts>
#include <utility>

#include "core/guard.h"
#include "core/runtime/allocator.h"
#include "core/variant.h"

namespace tessel::VARIANT {

// A count of bytes or elements that is computed from a caller's values. What 31 bits cannot hold stays too large
// through all further sums and products.
class SafeSize {
 public:
  template <std::integral Integer>
  constexpr SafeSize(Integer n) : value_(std::in_range<int32_t>(n) && int32_t(n) >= 0 ? uint32_t(n) : TooLarge) {}
  explicit constexpr SafeSize(double n) : value_(n >= 0 && n <= INT32_MAX ? int32_t(n) : TooLarge) {}

  constexpr bool fits() const { return value_ < TooLarge; }
  constexpr int32_t value() const { return int32_t(value_); }  // if it fits

  constexpr SafeSize roundedUp(uint32_t multiple) const { return (value_ + multiple - 1) / multiple * multiple; }

  friend constexpr SafeSize operator+(SafeSize a, SafeSize b) { return uint64_t(a.value_) + b.value_; }
  friend constexpr SafeSize operator*(SafeSize a, SafeSize b) { return uint64_t(a.value_) * b.value_; }
  friend constexpr auto operator<=>(SafeSize, SafeSize) = default;

 private:
  static constexpr uint32_t TooLarge = 0x80000000;

  uint32_t value_;
};

// Asks for the cache lines of a row that lies too far away for the processor to see it coming.
template <class T>
inline void prefetch(const T* row, int count) {
  constexpr int inALine = BlockAlignment / sizeof(T);
  for (int i = 0; i < count + inALine - 1; i += inALine) __builtin_prefetch(row + i);
}

// Aligned elements that hold anything. Up to `few` of them lie in the buffer itself and cannot be lacking.
template <class T, int few = 0>
class Buffer {
 public:
  explicit Buffer(SafeSize count) {
    const SafeSize bytes = count * sizeof(T);
    if (few > 0 && count <= few) data_ = reinterpret_cast<T*>(&own_);
    else if (bytes.fits()) data_ = static_cast<T*>(AlignedAllocate(bytes.value()));
  }
  Buffer(const Buffer&) = delete;
  ~Buffer() {
    if (few == 0 || data_ != reinterpret_cast<T*>(&own_)) AlignedRelease(data_);
  }

  explicit operator bool() const { return data_; }  // false for no elements, too
  T* data() const { return data_; }
  T& operator[](ptrdiff_t i) const { return data_[i]; }

 private:
  struct Nothing {};
  struct alignas(BlockAlignment) Few {
    T elements[few + !few];
  };

  T* data_ = nullptr;
  std::conditional_t<few == 0, Nothing, Few> own_;
};

// Hands out aligned arrays from a caller's work buffer, which may lie anywhere, or from memory of its own if there is
// none.
class WorkArea {
 public:
  // The size of an area is this, plus bytesFor() each of its arrays.
  static constexpr int Slack = BlockAlignment;

  template <class T>
  static constexpr SafeSize bytesFor(SafeSize count) {
    return (count * sizeof(T) + Guard::Gap).roundedUp(BlockAlignment);
  }

  WorkArea(void* given, SafeSize bytes)
      : own_(given ? 0 : bytes),
        next_(reinterpret_cast<uintptr_t>(given ? given : own_.data())),
        guard_(next_, bytes.fits() ? bytes.value() : 0) {}

  explicit operator bool() const { return next_; }

  template <class T>
  T* take(size_t count) {
    next_ += -next_ % BlockAlignment;
    guard_.open(next_, count * sizeof(T));
    return reinterpret_cast<T*>(std::exchange(next_, next_ + count * sizeof(T) + Guard::Gap));
  }

 private:
  Buffer<std::byte> own_;
  uintptr_t next_;
  [[no_unique_address]] Guard guard_;
};

}  // namespace tessel::VARIANT
