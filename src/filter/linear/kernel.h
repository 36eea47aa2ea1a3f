// What a linear filter is given: a kernel of taps, and the pixels that its windows cover.
#pragma once
#include "core/image.h"

namespace tessel::VARIANT::linear {

// Rows of taps. They are applied back to front: the last tap meets the first pixel of a window, the top left one.
template <class Tap>
struct Kernel {
  const Tap* taps;
  ImageSize size;

  int count() const { return size.width * size.height; }
  const Tap* begin() const { return taps; }
  const Tap* end() const { return taps + count(); }

  // What a pixel is multiplied by.
  Tap valueOf(Tap tap) const { return tap; }
};

// Whole taps that are divided before they meet a pixel.
struct ScaledKernel : Kernel<int32_t> {
  float scale;

  float valueOf(int32_t tap) const { return float(tap) * scale; }
};

// Whole taps of 16 bits, so few and small that 32 bits hold every sum, or that of every part.
struct SmallKernel : Kernel<int32_t> {
  uint32_t total = 0;  // of all taps, as 32 bits hold it

  explicit SmallKernel(const Kernel<int32_t>& kernel) : Kernel(kernel) {
    for (const int32_t tap : kernel) total += tap;
  }
};

// The window of destination pixel (x, y) begins with pixel (x, y) of the windows.
template <class T, class Pixel = C1>
struct Region {
  Rows<const T> windows;
  Image<T> dst;
};

}  // namespace tessel::VARIANT::linear
