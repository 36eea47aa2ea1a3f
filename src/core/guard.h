// In sanitized builds, the bytes of a work area that belong to none of its arrays are forbidden: touching one ends the
// run. In other builds all this is empty.
#pragma once
#include <cstddef>
#include <cstdint>

#include "core/variant.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#endif

namespace tessel::VARIANT {

#ifdef __SANITIZE_ADDRESS__

class Guard {
 public:
  static constexpr int Gap = 32;  // the least bytes behind each array: those of the widest vector

  // An area of no bytes is one of unknown size, and not guarded.
  Guard(uintptr_t area, size_t bytes) : area_(area), bytes_(area ? bytes : 0) {
    __asan_poison_memory_region(reinterpret_cast<void*>(area_), bytes_);
  }
  Guard(const Guard&) = delete;
  ~Guard() { __asan_unpoison_memory_region(reinterpret_cast<void*>(area_), bytes_); }

  // An array must lie within the area, and so must its gap.
  void open(uintptr_t array, size_t bytes) const {
    const uintptr_t end = array + bytes;
    if (bytes_ && end + Gap > area_ + bytes_)
      __asan_report_error(__builtin_return_address(0), __builtin_frame_address(0), __builtin_frame_address(0),
                          reinterpret_cast<void*>(end), true, Gap);
    __asan_unpoison_memory_region(reinterpret_cast<void*>(array), bytes);
  }

 private:
  const uintptr_t area_;
  const size_t bytes_;
};

#else

struct Guard {
  static constexpr int Gap = 0;

  Guard(uintptr_t, size_t) {}
  void open(uintptr_t, size_t) const {}
};

#endif

}  // namespace tessel::VARIANT
