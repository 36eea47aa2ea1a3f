// Finds the windows that a mask needs: first those of its blocks, then from the largest down the parts of each.
#include "morphology/plan.h"

namespace tessel::VARIANT::morphology {
namespace {

// Up to so many parts cost less than a pass that makes larger ones.
constexpr int MostPartsAcross = FewRows, MostPartsDown = 6;

}  // namespace

Plan::Plan(const Mask& mask)
    : mask_(mask), levels_(levelFor(mask.size.height) + 1), needs_(SafeSize(levels_) * mask.size.width) {
  if (!needs_) return;
  for (int i = 0; i < levels_ * mask.size.width; ++i) needs_[i] = {};

  const auto addPart = [this](Part part) { add(part); };
  forEachPartOfMask(addPart);
  for (int level = levels_ - 1; level >= 0; --level)
    for (int width = mask.size.width; width > 0; --width)
      if (const ImageSize window{width, heightOf(level)}; depthOf(window)) forEachPartOf(window, addPart);

  forEachWindow([this](ImageSize window) {
    needOf(window).number = windowCount_++;
    rowCount_ = rowCount_ + depthOf(window);
  });
}

void Plan::add(Part part) {
  int& depth = needOf(part.window).depth;
  depth = std::max(depth, part.age + 1);
  partCount_ = partCount_ + 1;
}

// The lowest level of whose windows a few cover the block.
int Plan::levelFor(int blockHeight) {
  int level = 0;
  while ((blockHeight - 1) / MostPartsDown >= heightOf(level)) ++level;
  return level;
}

// The widest window that is needed anyway, if a few of it will do.
int Plan::partWidthFor(int width) const {
  const int narrowest = (width - 1) / MostPartsAcross + 1;
  for (int part = width - 1; part >= narrowest; --part)
    if (part == 1 || depthOf({part, 1})) return part;
  return quarterOf(width);
}

Plan::Need& Plan::needOf(ImageSize window) const {
  const int level = __builtin_ctz(window.height) / 2;
  return needs_[level * mask_.size.width + window.width - 1];
}

}  // namespace tessel::VARIANT::morphology
