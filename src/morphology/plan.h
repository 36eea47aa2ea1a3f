// How the extreme under a mask is joined from the extremes of rectangular windows, and those from smaller ones.
//
// The smallest window is the pixel. Windows one row high are joined from narrower ones, and those of 4, 16, 64... rows
// from four that are a quarter as high. A few windows, one below the other, cover a block of the mask. Each size of
// window is computed once for the whole image, whichever blocks and larger windows use it. So a rectangle costs the
// logarithm of its sides, and a disc its height.
//
//   31x31 <- 2 of 31x16 <- 4 of 31x4 <- 4 of 31x1 <- 4 of 8x1 <- 4 of 2x1 <- 2 pixels
#pragma once
#include "core/memory.h"
#include "morphology/extremes.h"
#include "morphology/mask.h"

namespace tessel::VARIANT::morphology {

// A mask of so few cells is planned, and may be applied, without the heap.
constexpr int FewCells = 32;

// One of the windows from which a larger one, or the mask, is joined.
struct Part {
  ImageSize window;
  int left;  // columns between the left edges of the whole and of the part
  int age;   // rows between their bottom edges
};

class Plan {
 public:
  explicit Plan(const Mask& mask);

  // False if the heap had no room for the plan. Then nothing else may be asked.
  explicit operator bool() const { return bool(needs_); }

  const Mask& mask() const { return mask_; }
  int windowCount() const { return windowCount_; }
  SafeSize partCount() const { return partCount_; }  // of all windows and the mask
  SafeSize rowCount() const { return rowCount_; }    // the sum of all depths

  // How many rows of a window's extremes must be kept: from the newest to that of its oldest use.
  int depthOf(ImageSize window) const { return needOf(window).depth; }

  // Its place in the order of forEachWindow().
  int numberOf(ImageSize window) const { return needOf(window).number; }

  // Calls use(window) for those that are needed: the pixel first, and each after its parts.
  template <class Use>
  void forEachWindow(Use use) const {
    for (int level = 0; level < levels_; ++level)
      for (int x = 0; x < mask_.size.width; ++x)
        if (const ImageSize window{x + 1, heightOf(level)}; depthOf(window)) use(window);
  }

  template <class Use>
  void forEachPartOf(ImageSize window, Use use) const {
    if (window.height > 1) {
      const ImageSize part{window.width, window.height / 4};
      forEachPart(window.height, part.height, [&](int age) { use(Part{part, 0, age}); });
    } else if (window.width > 1) {
      const ImageSize part{partWidthFor(window.width), 1};
      forEachPart(window.width, part.width, [&](int left) { use(Part{part, left, 0}); });
    }
  }

  template <class Use>
  void forEachPartOfMask(Use use) const {
    mask_.forEachBlock([&](ImageRect block) {
      const ImageSize part{block.width, heightOf(levelFor(block.height))};
      const int rowsBelow = mask_.size.height - block.y - block.height;
      forEachPart(block.height, part.height, [&](int age) { use(Part{part, block.x, rowsBelow + age}); });
    });
  }

 private:
  struct Need {
    int depth, number;
  };

  static int heightOf(int level) { return 1 << 2 * level; }
  static int levelFor(int blockHeight);
  int partWidthFor(int width) const;
  Need& needOf(ImageSize window) const;
  void add(Part part);

  const Mask mask_;
  const int levels_;
  const Buffer<Need, FewCells> needs_;  // for each level and width
  int windowCount_ = 0;
  SafeSize partCount_ = 0;
  SafeSize rowCount_ = 0;
};

}  // namespace tessel::VARIANT::morphology
