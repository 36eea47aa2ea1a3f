// The transform of one short complex signal: straight-line code that needs no record and no memory. Its values are read
// as an image, row after row, so that neighbouring columns are the signals in one register. The columns are transformed
// first. Then value c of row k is turned by its twist, exp(-2 pi i k c / length), and the rows are transformed:
// coefficient i of row k is coefficient i * height + k of the signal.
//
// Every value is read before the first is written: source and destination may have the same place.
#pragma once
#include "fourier/layouts/layouts.h"

namespace tessel::VARIANT::fourier {

constexpr int LongestShortOrder = 6;

// In place of a scale of 1.
struct Unscaled {};

template <class V>
inline Complex<V> scaled(Complex<V> value, Unscaled) {
  return value;
}

// The rows of an image that is one run wide, a square at a time. The twists of column 0 are 1, and left out.
template <int n, class Scale, class Destination>
[[gnu::flatten]] inline void transformNarrowRows(int height, const Run<n>* rows, const RunFactors<n>* twists,
                                                 Scale scale, Destination destination) {
  for (int k = 0; k < height; k += n, twists += n - 1) {
    const auto from = [=](int c) { return c ? columnOf<n>(rows + k, c) * twists[c - 1] : columnOf<n>(rows + k, 0); };
    const auto to = [=](int i, Run<n> run) { destination.template write<n>(i * height + k, scaled(run, scale)); };
    transformFixed<n, PartsOfRun<n>>(from, to);
  }
}

// For each square, those of its columns from 1 on.
template <int n, int height>
inline constexpr auto ShortTwists = [] {
  constexpr int Squares = height / n;
  std::array<RunFactors<n>, (n - 1) * Squares> twists{};
  for (int k = 0, next = 0; k < height; k += n)
    for (int c = 1; c < n; ++c) twists[next++] = runFactors<n>([=](int j) { return Circle<n * height>[(k + j) * c]; });
  return twists;
}();

template <int order, class Source, class Destination>
[[gnu::flatten]] void transformShort(Source source, Destination destination, float scale) {
  constexpr int Width = std::min(LongestRun, 1 << order / 2), Height = (1 << order) / Width;
  using V = PartsOfRun<Width>;
  Run<Width> rows[Height];
  transformFixed<Height, V>([=](int i) { return source.template read<Width>(i); }, Signals<V>{rows}, 0, Width);
  transformNarrowRows<Width>(Height, rows, ShortTwists<Width, Height>.data(), scale, destination);
}

template <class Source, class Destination>
inline void transformShortOfOrder(int order, Source source, Destination destination, float scale) {
  static constexpr auto Transforms = withIndices<LongestShortOrder + 1>(
      []<int... orders>() { return std::array{transformShort<orders, Source, Destination>...}; });
  Transforms[order](source, destination, scale);
}

}  // namespace tessel::VARIANT::fourier
