// The filter table of one axis. Each destination line is a weighted sum over a window of consecutive source lines, its
// taps; the table holds where each window begins, and its weights.
//
// Taps beyond the image are clamped to its edge by adding their weights to that of the outermost line, so the edges
// need no kernels of their own. All windows have the same length. One that the edge has shortened is padded with zero
// weights, and always outside the image, where the passes read zeros: a NaN inside would spread even with the weight 0.
#pragma once
#include "core/vector.h"
#include "resize/engine/job.h"
#include "resize/engine/span.h"

namespace tessel::VARIANT::resize {

// Columns are filtered in groups of so many. The table is padded with zero weights to the end of the last group.
constexpr int ColumnGroup = 4;

// Line i is the weighted sum of the `taps` source lines from first[i] on. first[] never falls, and every window holds
// at least one line of the image.
template <class Weight>
struct Axis {
  int count, taps;
  int weightsEach;  // as many as taps, but one for linear interpolation
  int* first;
  Weight* weights;
  Span inner;  // the destination lines none of whose taps was clamped

  Weight* weightsOf(int i) const { return weights + i * weightsEach; }

  // The source lines in the windows of these destination lines, padding included.
  Span under(Span lines) const { return {first[lines.begin], first[lines.end - 1] + taps}; }
};

template <class Weight>
SafeSize axisBytes(int count, int weightsEach) {
  return WorkArea::bytesFor<int>(count) +
         WorkArea::bytesFor<Weight>(SafeSize(count).roundedUp(ColumnGroup) * weightsEach);
}

// Its windows and weights are still to be filled in.
template <class Weight>
Axis<Weight> makeAxis(int count, int taps, int weightsEach, WorkArea& work) {
  const int padded = SafeSize(count).roundedUp(ColumnGroup).value();
  const Axis<Weight> axis{count,     taps, weightsEach, work.take<int>(count), work.take<Weight>(padded * weightsEach),
                          {0, count}};
  for (Weight* weight = axis.weightsOf(count); weight < axis.weightsOf(padded); ++weight) *weight = 0;
  return axis;
}

// ---- Filling the table ----

// The taps of a destination line before they are clamped, and the source position that they surround.
struct Window : Span {
  double centre;
};

// The window of a filter that ends at a radius. Source line j lies at position j + offset.
inline Window windowOf(const Mapping& mapping, int i, double offset, double radius, int length) {
  const double centre = clamped(mapping.position(i, offset), -radius - 1, mapping.size + radius);
  const int end = int(centre - radius + length + 1);  // never negative, so the cast rounds down
  return {{end - length, end}, centre};
}

// Enters where the window of line i begins, in an image of `size` lines. To be called line by line.
template <class Weight>
void placeWindow(Axis<Weight>& axis, int i, Span window, int size) {
  axis.first[i] = window.begin > 0 ? std::min(window.begin, size - 1) : std::clamp(window.end, 1, size) - axis.taps;
  axis.inner.begin += window.begin < 0;
  axis.inner.end -= window.end > size;
}

// Enters its weights, weightOf(j) for source line j, and returns their sum.
template <class Weight, class WeightOf>
double storeWeights(Axis<Weight> axis, int i, Span window, int size, WeightOf weightOf) {
  Weight* const weights = axis.weightsOf(i);
  double total = 0;
  for (int k = 0; k < axis.taps; ++k) {
    const int line = axis.first[i] + k;
    const Span clampedToLine{line == 0 ? window.begin : line, line == size - 1 ? window.end : line + 1};
    const Span taps = 0 <= line && line < size ? clampedToLine.within(window) : Span{};
    double weight = 0;
    for (int j = taps.begin; j < taps.end; ++j) weight += weightOf(j);
    weights[k] = Weight(weight);
    total += weight;
  }
  return total;
}

// After so many destination lines the weights repeat. Most factors are ratios of small numbers.
inline int periodOf(const Mapping& mapping) {
  const auto isWhole = [](double v) { return std::abs(v - std::rint(v)) < 1e-12; };
  int period = 1;
  while (period < mapping.count && !isWhole(period * mapping.inverse)) ++period;
  return period;
}

// Fills the table from a filter that is a function of the distance, and normalises each window to the sum 1.
template <class Weight, class Curve>
Axis<Weight> weighByDistance(Axis<Weight> axis, Mapping mapping, double offset, double radius, Curve weightAt) {
  const int length = int(std::ceil(2 * radius)), size = mapping.size, period = periodOf(mapping);
  const double linesInPeriod = std::rint(period * mapping.inverse);
  for (int i = 0; i < axis.count; ++i) {
    const Window window = windowOf(mapping, i, offset, radius, length);
    placeWindow(axis, i, window, size);

    Weight* const weights = axis.weightsOf(i);
    const int earlier = i - period;
    const bool bothAreInner = earlier >= axis.inner.begin && window.end <= size;
    if (bothAreInner && axis.first[i] - axis.first[earlier] == linesInPeriod) {
      for (int k = 0; k < axis.taps; ++k) weights[k] = axis.weightsOf(earlier)[k];
    } else {
      const auto weightOf = [&](int j) { return weightAt(std::abs(j - window.centre)); };
      const double scale = 1 / storeWeights(axis, i, window, size, weightOf);
      for (int k = 0; k < axis.taps; ++k) weights[k] = Weight(weights[k] * scale);
    }
  }
  return axis;
}

// Fills the table of a cubic or Lanczos interpolation, whose source pixels lie at their centres. Weights that the
// mapping brings along take the curve's place, and are not normalised.
template <class Weight, class Curve>
Axis<Weight> weighInterpolation(Axis<Weight> axis, const Mapping& mapping, Curve weightAt) {
  constexpr double offset = 0.5;
  const double radius = axis.taps / 2;
  if (!std::is_same_v<Weight, double> || !mapping.weights)
    return weighByDistance(axis, mapping, offset, radius, weightAt);

  for (int i = 0; i < axis.count; ++i) {
    const Window window = windowOf(mapping, i, offset, radius, axis.taps);
    const double* const given = mapping.weights + i * axis.taps;
    placeWindow(axis, i, window, mapping.size);
    storeWeights(axis, i, window, mapping.size, [&](int j) { return load(given + (j - window.begin)); });
  }
  return axis;
}

}  // namespace tessel::VARIANT::resize
