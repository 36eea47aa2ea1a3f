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

// Vectors lie along rows: results that are too narrow for them are better computed with rows and columns exchanged.
inline Task transposedIfNarrow(const Task& task) {
  const ImageSize size = task.results.size();
  return size.width < DirectConvolver::Run / 2 && size.height > size.width ? task.transposed() : task;
}

// Not inlined, so that only the chosen convolver takes room on the stack.
template <Convolver C, class Plan, class Use>
[[gnu::noinline]] Status withConvolver(const Plan& plan, const Task& task, Use use) {
  const C convolver(plan);
  return convolver ? use(convolver, task) : StatusOutOfMemory;
}

template <class Use>
Status withDirectConvolver(const Task& task, Use use) {
  const Task wide = transposedIfNarrow(task);
  return withConvolver<DirectConvolver>(wide, wide, use);
}

// The status of use(convolver, task), where the task may have been transposed.
template <class Use>
Status withCheapestConvolver(const Task& task, Use use) {
  const Task wide = transposedIfNarrow(task);
  const double directCost = DirectConvolver::costOf(wide);
  if (wide.results.height == 1) {
    const Folding folding = FoldedConvolver::cheapestFolding(wide);
    if (folding.cost < directCost) return withConvolver<FoldedConvolver>(folding, wide, use);
  } else {
    const Tiling tiling = OverlapSaveConvolver::cheapestTiling(task);
    if (tiling.cost < directCost) return withConvolver<OverlapSaveConvolver>(tiling, task, use);
  }
  return withDirectConvolver(task, use);
}

}  // namespace tessel::VARIANT::correlation
