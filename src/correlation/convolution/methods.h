// What convolution and correlation share at their entries: the checks, and the choice of the method that costs least.
#pragma once
#include "correlation/convolution/direct.h"
#include "correlation/convolution/folded.h"
#include "correlation/convolution/overlap_save.h"

namespace tessel::VARIANT::correlation {

inline Status checkOperands(Image<const float> a, Image<const float> b, Rows<float> dst, bool sizesAgree = true) {
  if (!a.first || !b.first || !dst.first) return StatusNullPointer;
  if (isEmpty(a.size()) || isEmpty(b.size()) || !sizesAgree) return StatusBadSize;
  if (a.step < 1 || b.step < 1 || dst.step < 1) return StatusBadStep;
  return a.width > LongestLine - b.width || a.height > LongestLine - b.height ? StatusOutOfMemory : StatusOk;
}

// Vectors lie along rows: results that are too narrow for them are better computed lying down.
inline Task laidDown(const Task& task) {
  const ImageSize size = task.results.size();
  return size.width < DirectConvolver::Run / 2 && size.height > size.width ? task.transposed() : task;
}

template <Convolver C, class Use, class... Plan>
[[gnu::noinline]] Status withConvolver(const Task& task, Use use, const Plan&... plan) {
  const C convolver(task, plan...);
  return convolver ? use(convolver, task) : StatusOutOfMemory;
}

// The status of use(convolver, task), where the task may have been laid down.
template <class Use>
Status withCheapestConvolver(const Task& task, Use use) {
  const Task lying = laidDown(task);
  const double directCost = DirectConvolver::costOf(lying);
  if (lying.results.height == 1) {
    const Folding folding = FoldedConvolver::foldingFor(lying);
    if (folding.cost < directCost) return withConvolver<FoldedConvolver>(lying, use, folding);
  } else {
    const Tiling tiling = TiledConvolver::tilingFor(task);
    if (tiling.cost < directCost) return withConvolver<TiledConvolver>(task, use, tiling);
  }
  return withConvolver<DirectConvolver>(lying, use);
}

}  // namespace tessel::VARIANT::correlation
