// The transform of one short complex signal: the four-step algorithm as straight-line code, which needs no record and
// no memory. The values are read as a matrix, row after row, so that neighbouring columns are the signals in one
// register. The columns are transformed first. Then value c of row k is multiplied by its twiddle factor,
// exp(-2 pi i k c / length), and the rows are transformed: coefficient i of row k is coefficient i * height + k.
//
// Every value is read before the first is written: source and destination may have the same place.
#pragma once
#include "fourier/layouts/layouts.h"

namespace tessel::VARIANT::fourier {

constexpr int LongestShortOrder = 6;

// In place of a scale of 1.
struct Unscaled {
  constexpr operator float() const { return 1; }
};

template <class V>
inline Complex<V> scaled(Complex<V> value, Unscaled) {
  return value;
}

// The rows of a matrix that is one run wide, a square tile at a time. The twiddles of column 0 are 1, and left out.
template <int n, class Scale, class Destination>
[[gnu::flatten]] inline void transformNarrowRows(int height, const Run<n>* rows, const RunFactors<n>* twiddles,
                                                 Scale scale, Destination destination) {
  for (int k = 0; k < height; k += n, twiddles += n - 1) {
    const auto from = [=](int c) { return c ? columnOf<n>(rows + k, c) * twiddles[c - 1] : columnOf<n>(rows + k, 0); };
    const auto to = [=](int i, Run<n> run) { destination.template write<n>(i * height + k, scaled(run, scale)); };
    transformFixed<n, PartsOfRun<n>>(from, to);
  }
}

// For each tile, those of its columns from 1 on.
template <int n, int height>
inline constexpr auto ShortTwiddles = [] {
  constexpr int Tiles = height / n;
  std::array<RunFactors<n>, (n - 1) * Tiles> twiddles{};
  for (int k = 0, next = 0; k < height; k += n)
    for (int c = 1; c < n; ++c)
      twiddles[next++] = runFactors<n>([=](int j) { return RootsOfUnity<n * height>[(k + j) * c]; });
  return twiddles;
}();

// The values are scaled as they are read, so that no sum overflows where the scaled results would not. A single value
// without a scale keeps its bits.
template <int order, class Source, class Destination, class Scale>
[[gnu::flatten]] void transformShort(Source source, Destination destination, Scale scale) {
  if constexpr (order == 0 && std::is_same_v<Scale, Unscaled>) {
    copyValue(0, source, destination);
  } else {
    constexpr int Width = std::min(LongestRun, 1 << order / 2), Height = (1 << order) / Width;
    const auto from = [=](int i) { return scaled(source.template read<Width>(i), scale); };
    Run<Width> rows[Height];
    transformFixed<Height, PartsOfRun<Width>>(from, Signals<PartsOfRun<Width>>{rows}, 0, Width);
    transformNarrowRows<Width>(Height, rows, ShortTwiddles<Width, Height>.data(), Unscaled{}, destination);
  }
}

template <class Source, class Destination, class Scale>
inline void transformShortOfOrder(int order, Source source, Destination destination, Scale scale) {
  static constexpr auto Transforms = withIndices<LongestShortOrder + 1>(
      []<int... orders>() { return std::array{transformShort<orders, Source, Destination, Scale>...}; });
  Transforms[order](source, destination, scale);
}

}  // namespace tessel::VARIANT::fourier
