// Regions that are turned over their diagonal: element x of row y becomes element y of row x.
#pragma once
#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT {

// A single element moves as bits: as a float, it might pass through the x87 unit, which quiets signalling NaNs.
template <int side, class T>
inline void transposeSquare(Rows<const T> from, Rows<T> to) {
  using Row = Vector<std::conditional_t<side == 1, BitsOf<T>, T>, side>;
  Row square[side];
  for (int y = 0; y < side; ++y) square[y] = load<Row>(from[y]);
  transpose(square);
  for (int y = 0; y < side; ++y) storeAs<Row>(to[y], square[y]);
}

// In squares that fit the eight registers, or element by element where the region is too thin for those. Source and
// destination must not overlap.
template <class T, int side = std::min(lanes<T>, 8)>
void transposeRegion(std::type_identity_t<Rows<const T>> from, Image<T> to) {
  if constexpr (side > 1)
    if (to.width < side || to.height < side) return transposeRegion<T, 1>(from, to);
  forEachPart(to.width, side, [=](int x) {
    forEachPart(to.height, side, [=](int y) { transposeSquare<side>(from.from(y, x), to.from(x, y)); });
  });
}

}  // namespace tessel::VARIANT
