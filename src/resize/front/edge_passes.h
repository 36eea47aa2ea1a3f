// The pixels around the written rectangle that the source covers only in part. Each takes that share of its nearest
// written pixel: over what it held (blend), or over black (scale).
#pragma once
#include "resize/engine/samples.h"
#include "resize/front/geometry.h"

namespace tessel::VARIANT::resize {

// Moves from the value under the pixel towards the inner one by the coverage. With 100 in the edge
// pixel, 200 inside and a coverage of 0.25, blending gives 100 + 0.25 * 100 = 125, scaling 0.25 *
// 200 = 50. Samples past Pixel::channels stay as they are.
template <class Pixel, class T>
void shadePixel(T* edge, const T* inner, Real coverage, bool blends) {
  for (int c = 0; c < Pixel::channels; ++c) {
    const Real under = blends ? load(edge + c) : 0;
    const double shade = multiplyAdd(load(inner + c) - under, coverage, under);
    storeSample(edge + c, rounded<Rounding::HalfAway, T>(shade));
  }
}

template <class Pixel, class T>
void shadeEdges(Image<T> written, const ResizeGeometry& geometry, bool blends) {
  const auto coverageOf = [](int i, int count, EdgeCoverage edges) {
    return i < 0 ? edges.before : i < count ? 1 : edges.after;
  };
  const auto shade = [&](int x, int y) {
    const double coverage =
        coverageOf(x, written.width, geometry.columnCoverage) * coverageOf(y, written.height, geometry.rowCoverage);
    // An edge pixel without coverage is neither read nor written, so it need not lie within the
    // destination.
    if (coverage == 0) return;
    const T* const inner =
        written[std::clamp(y, 0, written.height - 1)] + std::clamp(x, 0, written.width - 1) * Pixel::samples;
    shadePixel<Pixel>(written[y] + x * Pixel::samples, inner, Real(coverage), blends);
  };
  for (const int y : {-1, written.height})
    for (int x = 0; x < written.width; ++x) shade(x, y);
  // These columns take in the corners, which the rows above left out, so no pixel is blended
  // twice. A corner gets the product of both shares: 0.5 and 0.5 give 0.25.
  for (const int x : {-1, written.width})
    for (int y = -1; y <= written.height; ++y) shade(x, y);
}

template <class Pixel, class T>
void EdgeBlendPass(Image<T> written, const ResizeGeometry& geometry) {
  shadeEdges<Pixel>(written, geometry, true);
}

template <class Pixel, class T>
void EdgeScalePass(Image<T> written, const ResizeGeometry& geometry) {
  shadeEdges<Pixel>(written, geometry, false);
}

}  // namespace tessel::VARIANT::resize
