// The decomposition of a mask, or structuring element, into rectangular windows whose sliding extremes are shared.
//
// The mask is a union of rectangles, and each of those is covered by a few windows of one size. A window is covered by
// smaller ones in turn, down to the pixel: one that is a single row by narrower ones, one of 4, 16, 64... rows by four
// that are a quarter as high. They may overlap, because an extreme does not mind meeting a pixel twice. Each size of
// window slides over the image once, whatever uses it. So a rectangle costs the logarithm of its sides per pixel, and a
// disc its height.
//
//   31x31 <- 2 of 31x16 <- 4 of 31x4 <- 4 of 31x1 <- 4 of 8x1 <- 4 of 2x1 <- 2 pixels
//
// Each size of window needs a buffer of rows that may be as high as the mask. A coarser plan saves memory: it has fewer
// sizes, and takes more windows to cover a rectangle.
#pragma once
#include "core/memory.h"
#include "morphology/extremes.h"
#include "morphology/mask.h"

namespace tessel::VARIANT::morphology {

// A mask of so few cells is planned, and may be applied, without the heap.
constexpr int FewCells = 32;

// One of the windows that cover a larger one, or the mask.
struct Part {
  ImageSize window;
  int left;   // columns between the left edges of the whole and of the part
  int delay;  // rows between their bottom edges
};

class Plan {
 public:
  // At coarseness 0, a rectangle's windows are as wide as itself. At 1, 2, 3... their sides are powers of 4, 16, 64...
  explicit Plan(const Mask& mask, int coarseness = 0);

  // False if the heap had no room for the plan. Then nothing else may be asked.
  explicit operator bool() const { return bool(table_); }

  // Whether no coarser plan exists: the pixel is the only window. That holds from coarseness 16 on, if not before.
  bool isCoarsest() const { return coarseness_ > 0 && areaOf(largest_) == 1; }

  const Mask& mask() const { return mask_; }
  SafeSize ownBytes() const { return tableSize() * sizeof(Entry); }
  int windowCount() const { return windowCount_; }
  SafeSize partCount() const { return partCount_; }  // of all windows and the mask
  SafeSize rowCount() const { return rowCount_; }    // the sum of all depths

  // How many rows of a window's extremes must be buffered: one more than its longest delay, or 0 if nothing uses it.
  int depthOf(ImageSize window) const { return entryOf(window).depth; }

  // Its place in the order of forEachWindow().
  int indexOf(ImageSize window) const { return entryOf(window).index; }

  // Calls use(window) for those that are used: the pixel first, and each after its parts.
  template <class Use>
  void forEachWindow(Use use) const {
    for (int level = 0; level < levels(); ++level)
      for (int x = 0; x < largest_.width; ++x)
        if (const ImageSize window{x + 1, sideAt(level)}; depthOf(window)) use(window);
  }

  template <class Use>
  void forEachPartOf(ImageSize window, Use use) const {
    if (window.height > 1) cover(window, {{window.width, window.height / 4}, 0, 0}, use);
    else if (window.width > 1) cover(window, {{partWidthFor(window.width), 1}, 0, 0}, use);
  }

  template <class Use>
  void forEachPartOfMask(Use use) const {
    mask_.forEachRectangle([&](ImageRect rectangle) {
      const ImageSize size{rectangle.width, rectangle.height};
      cover(size, {windowFor(size), rectangle.x, mask_.size.height - rectangle.y - rectangle.height}, use);
    });
  }

 private:
  struct Entry {
    int depth, index;
  };

  // Calls use(part) for the fewest windows that cover a rectangle, from the one in its bottom left corner on.
  template <class Use>
  static void cover(ImageSize rectangle, Part corner, Use use) {
    forEachPart(rectangle.height, corner.window.height, [&](int up) {
      forEachPart(rectangle.width, corner.window.width, [&](int right) {
        use(Part{corner.window, corner.left + right, corner.delay + up});
      });
    });
  }

  // A level is a logarithm to the base 4, rounded down.
  static int sideAt(int level) { return 1 << 2 * level; }
  static int levelOf(int side) { return (31 - __builtin_clz(side)) / 2; }

  int levels() const { return levelOf(largest_.height) + 1; }
  SafeSize tableSize() const { return SafeSize(levels()) * largest_.width; }
  Entry& entryOf(ImageSize window) const { return table_[levelOf(window.height) * largest_.width + window.width - 1]; }

  ImageSize windowFor(ImageSize rectangle) const;
  int partWidthFor(int width) const;
  void add(Part part);

  const Mask mask_;
  const int coarseness_;
  const ImageSize largest_;              // no window is wider or higher
  const Buffer<Entry, FewCells> table_;  // for each height and width of a window
  int windowCount_ = 0;
  SafeSize partCount_ = 0;
  SafeSize rowCount_ = 0;
};

}  // namespace tessel::VARIANT::morphology
