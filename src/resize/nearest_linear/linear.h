// Linear interpolation between the two source lines on either side of a position, in fixed or floating point.
#pragma once
#include "resize/engine/passes.h"

namespace tessel::VARIANT::resize {

// Beyond the centre of an outermost line, that line alone counts. The other tap is padding, just outside the image.
template <class Weight>
Axis<Weight> weighLinear(Axis<Weight> axis, const Mapping& mapping, InterpolationKind) {
  constexpr double stepTolerance = 1e-7;  // a fraction so little short of a step of the fixed point reaches it
  const double last = mapping.size - 1;
  for (int i = 0; i < axis.count; ++i) {
    const double position = mapping.position(i, 0.5), inside = clamped(position, 0, last);
    const int first = position < 0 ? -1 : int(inside);
    const double fraction = inside - first;
    axis.inner.begin += position < 0;
    axis.inner.end -= position >= last;
    axis.first[i] = first;
    axis.weights[i] = Weight(std::is_integral_v<Weight> ? fraction * FixedPointOne + stepTolerance : fraction);
  }
  return axis;
}

template <bool keepsFourth, bool isEdgeRow, class T>
[[gnu::noinline]] void blendFixedRows(const int32_t* rows, const int32_t* weights, int, T* to, int begin, int end) {
  using V = Numbers<int32_t>;
  const int weight = weights[0];
  if (isEdgeRow && weight == FixedPointOne) rows += Pitch;  // the upper row is padding
  storeRow<keepsFourth, V>(to, begin, end, [=](int x, V* values) {
    for (int i = 0; i < 4; ++i) {
      const int32_t* const upper = rows + x + i * lanesOf<V>;
      values[i] =
          isEdgeRow ? sampleOf<T>(load<V>(upper)) : sampleBetween<T>(load<V>(upper), load<V>(upper + Pitch), weight);
    }
  });
}

// In an edge column the first rounding changes nothing, so it needs no rule of its own.
template <class T, class Pixel>
constexpr Passes<T, int32_t> fixedLinearPasses{
    .pixel = Pixel::samples,
    .taps = 2,
    .weigh = weighLinear<int32_t>,
    .filter = filterRows<Pixel, 2, int32_t, int32_t>,
    .blend = blendFixedRows<Pixel::keepsFourth, false, T>,
    .blendEdgeRow = blendFixedRows<Pixel::keepsFourth, true, T>,
    .blendEdgeColumns = blendFixedRows<Pixel::keepsFourth, false, T>,
};

template <class T>
constexpr Rounding LinearRounding = (linearResizeCutsOff16u && std::is_same_v<T, uint16_t>) ? Rounding::TowardZero
                                                                                            : Rounding::HalfAway;

template <class T, class Pixel>
constexpr auto linearPasses = realPasses<T, Pixel, 2, LinearRounding<T>>(weighLinear);
template <class Pixel>
constexpr auto linearPasses<uint8_t, Pixel> = fixedLinearPasses<uint8_t, Pixel>;

}  // namespace tessel::VARIANT::resize
