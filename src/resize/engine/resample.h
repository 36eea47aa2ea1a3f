// Separable resampling: every destination sample is a weighted sum of source samples, taken along one axis and then
// along the other. Here the tables of both axes are made and memory is found; an order of the passes does the rest.
#pragma once
#include "resize/engine/rows_first.h"

namespace tessel::VARIANT::resize {

// What lies between source and destination fits on the stack, unless antialiasing makes the windows very long.
constexpr int StackScratchBytes = 72 * 1024;

// The taps are the width and height of a window, no more than those of the source unless they are two.
template <template <class, class> class Order, class T, class Number>
[[gnu::noinline]] Status resample(const Job& job, const Passes<T, Number>& passes, ImageSize taps) {
  using Weight = WeightFor<T, Number>;
  constexpr int stackSize = StackScratchBytes / sizeof(Number);
  alignas(BlockAlignment) Number stackScratch[stackSize];

  const int columnWeights = weightsFor(passes.taps, taps.width), rowWeights = weightsFor(passes.taps, taps.height);
  const SafeSize tableBytes = WorkArea::Slack + axisBytes<Weight>(job.across.count, columnWeights) +
                              axisBytes<Weight>(job.down.count, rowWeights);

  // Ample scratch memory makes for wider strips, but that is not worth an allocation.
  const SafeSize least = Order<T, Number>::leastScratch(job.across, taps, passes.pixel), ample = least + stackSize;
  const bool hasAmple = tableBytes + WorkArea::bytesFor<Number>(ample) <= job.bufferSize;
  const bool onStack = !hasAmple && least <= stackSize;
  const SafeSize scratchSize = onStack ? stackSize : hasAmple ? ample : least;
  const SafeSize bytes = tableBytes + WorkArea::bytesFor<Number>(onStack ? 0 : scratchSize);
  if (!bytes.fits()) return StatusBadSize;
  WorkArea area = job.workArea(bytes);
  if (!area) return StatusOutOfMemory;

  Resampling<T, Number> work{
      .passes = passes,
      .source = job.sourceImage<T>(),
      .destination = job.target<T>(passes.pixel),
      .columns = makeAxis<Weight>(job.across.count, taps.width, columnWeights, area),
      .rows = makeAxis<Weight>(job.down.count, taps.height, rowWeights, area),
      .scratch = onStack ? stackScratch : area.take<Number>(scratchSize.value()),
      .scratchSize = scratchSize.value(),
  };
  passes.weigh(work.columns, job.across, job.kind);
  passes.weigh(work.rows, job.down, job.kind);
  Order<T, Number>::run(work, job.across);
  return StatusOk;
}

// The kernel that runs passes with a fixed number of taps.
template <const auto& passes>
Status interpolate(const Job& job) {
  return resample<RowsFirst>(job, passes, {passes.taps, passes.taps});
}

}  // namespace tessel::VARIANT::resize
