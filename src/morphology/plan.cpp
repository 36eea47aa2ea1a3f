// Finds the windows that a mask needs: first those that cover its rectangles, then from the largest down their parts.
#include "morphology/plan.h"

namespace tessel::VARIANT::morphology {
namespace {

// Up to so many parts cost less than a pass that makes larger ones.
constexpr int MostPartsAcross = FewRows, MostPartsDown = 6;

}  // namespace

Plan::Plan(const Mask& mask, int coarseness)
    : mask_(mask), coarseness_(coarseness), largest_(windowFor(mask.size)), table_(tableSize()) {
  if (!table_) return;
  for (int i = 0; i < tableSize().value(); ++i) table_[i] = {};

  // Parts are smaller than their window, so the loops come to them later.
  const auto addPart = [this](Part part) { add(part); };
  forEachPartOfMask(addPart);
  for (int level = levels() - 1; level >= 0; --level)
    for (int width = largest_.width; width > 0; --width)
      if (const ImageSize window{width, sideAt(level)}; depthOf(window)) forEachPartOf(window, addPart);

  forEachWindow([this](ImageSize window) {
    entryOf(window).index = windowCount_++;
    rowCount_ = rowCount_ + depthOf(window);
  });
}

void Plan::add(Part part) {
  int& depth = entryOf(part.window).depth;
  depth = std::max(depth, part.delay + 1);
  partCount_ = partCount_ + 1;
}

// The window that covers a rectangle of the mask. It fits into the rectangle, and never shrinks as that grows.
ImageSize Plan::windowFor(ImageSize rectangle) const {
  int level = 0;
  while ((rectangle.height - 1) / MostPartsDown >= sideAt(level)) ++level;
  if (coarseness_ == 0) return {rectangle.width, sideAt(level)};
  return {sideAt(levelOf(rectangle.width) / coarseness_ * coarseness_), sideAt(level / coarseness_ * coarseness_)};
}

// The widest window that is used anyway, if a few of it will do.
int Plan::partWidthFor(int width) const {
  const int narrowest = (width - 1) / MostPartsAcross + 1;
  for (int part = width - 1; part >= narrowest; --part)
    if (part == 1 || depthOf({part, 1})) return part;
  return quarterOf(width);
}

}  // namespace tessel::VARIANT::morphology
