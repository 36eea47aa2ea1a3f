// The table of an axis: for each destination line the first source line that it is made of, and the weights.
//
// The outermost line of the image takes the weights of those beyond it. So every window lies inside the image, and the
// edges need no kernels of their own.
#pragma once
#include "core/vector.h"
#include "resize/engine/job.h"

namespace tessel::VARIANT::resize {

// Columns are filtered in groups of so many. The weights go on, as zeros, to the end of the last group.
constexpr int ColumnGroup = 4;

// Line i is the weighted sum of the `taps` source lines from first[i] on.
template <class Weight>
struct Axis {
  int count, taps, weightsEach;
  int* first;
  Weight* weights;
  int innerBegin, innerEnd;  // the lines whose windows did not reach beyond the image

  Weight* weightsOf(int i) const { return weights + i * weightsEach; }
};

template <class Weight>
SafeSize axisBytes(int count, int weightsEach) {
  return WorkArea::bytesFor<int>(count) +
         WorkArea::bytesFor<Weight>(SafeSize(count).roundedUp(ColumnGroup) * weightsEach);
}

// Its lines are still to be weighed.
template <class Weight>
Axis<Weight> makeAxis(int count, int taps, int weightsEach, WorkArea& work) {
  const int padded = SafeSize(count).roundedUp(ColumnGroup).value();
  const Axis<Weight> axis{count, taps, weightsEach, work.take<int>(count), work.take<Weight>(padded * weightsEach),
                          0,     count};
  for (Weight* weight = axis.weightsOf(count); weight < axis.weightsOf(padded); ++weight) *weight = 0;
  return axis;
}

// After so many lines the source pixels lie under the windows as before. Most factors are ratios of small numbers.
inline int periodOf(const Mapping& mapping) {
  const auto isWhole = [](double v) { return std::abs(v - std::rint(v)) < 1e-12; };
  int period = 1;
  while (period < mapping.count && !isWhole(period * mapping.inverse)) ++period;
  return period;
}

// The source lines from `begin` up to `end`, which may lie beyond the image, around a centre.
struct Window {
  int begin, end;
  double centre;
};

// The weights of the `taps` lines from `first` on, in an image of `size` lines. Their sum is 1.
template <class Weight, class Curve>
void weighWindow(Window window, int first, int taps, int size, const Curve& weightAt, Weight* weights) {
  double total = 0;
  for (int k = 0; k < taps; ++k) {
    const int line = first + k;
    const int begin = line == 0 ? window.begin : std::max(line, window.begin);
    const int end = line == size - 1 ? window.end : std::min(line + 1, window.end);
    double weight = 0;
    for (int at = begin; at < end; ++at) weight += weightAt(std::abs(at - window.centre));
    weights[k] = Weight(weight);
    total += weight;
  }
  const double scale = 1 / total;
  for (int k = 0; k < taps; ++k) weights[k] = Weight(weights[k] * scale);
}

// Weighs the source lines within a radius by their distance. Line j lies at position j + offset.
template <class Weight, class Curve>
void weighByDistance(Axis<Weight>& axis, const Mapping& mapping, double offset, double radius, Curve weightAt) {
  const int length = int(std::ceil(2 * radius)), taps = axis.taps, size = mapping.size;
  const int period = periodOf(mapping);
  const double advance = std::rint(period * mapping.inverse);
  for (int i = 0; i < axis.count; ++i) {
    const double centre = clamped(mapping.position(i, offset), -radius - 1, size + radius);
    const int end = int(centre - radius + length + 1), begin = end - length;
    const int first = axis.first[i] = std::clamp(begin, 0, size - taps);
    axis.innerBegin += begin < 0;
    axis.innerEnd -= end > size;

    Weight* const weights = axis.weightsOf(i);
    const int twin = i - period;
    if (twin >= axis.innerBegin && end <= size && first - axis.first[twin] == advance) {
      for (int k = 0; k < taps; ++k) weights[k] = axis.weightsOf(twin)[k];
    } else {
      weighWindow({begin, end, centre}, first, taps, size, weightAt, weights);
    }
  }
}

}  // namespace tessel::VARIANT::resize
