// A caller's mask, the flat structuring element, as a union of rectangles.
#pragma once
#include "core/image.h"

namespace tessel::VARIANT::morphology {

struct Mask {
  const uint8_t* cells;  // row after row; every value but 0 is set
  ImageSize size;
  AnchorPoint anchor;

  bool isBlank() const {
    const size_t count = size_t(size.width) * size.height;
    for (size_t i = 0; i < count; ++i)
      if (cells[i]) return false;
    return true;
  }

  // Calls use(ImageRect) for each run of set cells in a row, joined with the equal runs straight below it. A blank mask
  // counts as its anchor alone, so it leaves an image as it is.
  template <class Use>
  void forEachRectangle(Use use) const {
    if (isBlank()) return use(ImageRect{anchor.x, anchor.y, 1, 1});
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width;) {
        const int width = runFrom(x, y);
        if (width > 0 && (y == 0 || runFrom(x, y - 1) != width)) {
          int height = 1;
          while (y + height < size.height && runFrom(x, y + height) == width) ++height;
          use(ImageRect{x, y, width, height});
        }
        x += width > 0 ? width : 1;
      }
  }

 private:
  // The length of the run that begins at this cell, or 0 if none does.
  int runFrom(int x, int y) const {
    const uint8_t* const row = cells + size_t(y) * size.width;
    if (x > 0 && row[x - 1]) return 0;
    int end = x;
    while (end < size.width && row[end]) ++end;
    return end - x;
  }
};

}  // namespace tessel::VARIANT::morphology
