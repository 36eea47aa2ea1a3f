// Separable resampling: a horizontal and a vertical pass, in either order. Here memory is found and the filter tables
// are made; HorizontalFirst or VerticalFirst does the rest.
#pragma once
#include "resize/engine/horizontal_first.h"

namespace tessel::VARIANT::resize {

// Where a call keeps what. The tables lie in a work area: the caller's buffer, or an allocation if that is too small.
// Scratch memory follows them there if the stack has too little, or if the buffer has more to spare. It never grows
// beyond its minimum at the price of an allocation.
struct MemoryPlan {
  bool scratchOnStack;
  SafeSize scratchSize;  // in numbers
  SafeSize areaBytes;
};

// The taps are the width and the height of a window.
template <class Order, class T, class Number>
[[gnu::noinline]] MemoryPlan planMemory(const Job& job, const Passes<T, Number>& passes, ImageSize taps) {
  using Weight = WeightFor<T, Number>;
  constexpr int stackSize = StackScratchBytes / sizeof(Number);
  const SafeSize tableBytes = WorkArea::Slack +
                              axisBytes<Weight>(job.across.count, weightsFor(passes.taps, taps.width)) +
                              axisBytes<Weight>(job.down.count, weightsFor(passes.taps, taps.height));
  const SafeSize takenBytes = tableBytes + WorkArea::bytesFor<Number>(0);  // an array's guard, where there is one
  const int spareBytes = takenBytes <= job.bufferSize ? job.bufferSize - takenBytes.value() : 0;
  const SafeSize spare = spareBytes / BlockAlignment * BlockAlignment / sizeof(Number);

  const ScratchNeed need = Order::scratchNeed(job, passes, taps);
  const SafeSize size = std::clamp(spare, need.minimum, need.preferred);
  if (size <= stackSize) return {true, stackSize, tableBytes};
  return {false, size, tableBytes + WorkArea::bytesFor<Number>(size)};
}

template <class Order, class T, class Number>
[[gnu::noinline]] Status resample(const Job& job, const Passes<T, Number>& passes, ImageSize taps) {
  using Weight = WeightFor<T, Number>;
  alignas(BlockAlignment) Number stackScratch[StackScratchBytes / sizeof(Number)];
  const MemoryPlan plan = planMemory<Order>(job, passes, taps);
  if (!plan.areaBytes.fits()) return StatusBadSize;
  WorkArea area = job.workArea(plan.areaBytes);
  if (!area) return StatusOutOfMemory;

  const auto tableOf = [&](const Mapping& mapping, int length) {
    const auto empty = makeAxis<Weight>(mapping.count, length, weightsFor(passes.taps, length), area);
    return passes.weigh(empty, mapping, job.kind);
  };
  const Resampling<T, Number> work{
      .passes = passes,
      .source = job.sourceImage<T>(),
      .destination = job.target<T>(passes.pixel),
      .columns = tableOf(job.across, taps.width),
      .rows = tableOf(job.down, taps.height),
      .scratch = plan.scratchOnStack ? stackScratch : area.take<Number>(plan.scratchSize.value()),
      .scratchSize = plan.scratchSize.value(),
  };
  Order::run(work, job);
  return StatusOk;
}

// Whether an int can number the lines of the last window, which may reach beyond the image.
inline bool lineNumbersFit(const Mapping& mapping, int taps) {
  return lesser<double>(mapping.position(mapping.count - 1, 0), mapping.size) + taps < INT32_MAX;
}

// The kernel of a kind without antialiasing, which has a fixed number of taps.
template <const auto& passes>
Status interpolate(const Job& job) {
  if (!lineNumbersFit(job.across, passes.taps) || !lineNumbersFit(job.down, passes.taps)) return StatusBadSize;
  return resample<HorizontalFirst>(job, passes, {passes.taps, passes.taps});
}

}  // namespace tessel::VARIANT::resize
