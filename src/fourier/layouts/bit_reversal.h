// Element i of dst is the one of src at the bit-reversed index of i: (src, dst, count). The count is a
// power of two, elements move as bits, and dst may be src.
#pragma once
#include "fourier/engine/twiddles.h"

namespace tessel::VARIANT {
namespace fourier {

// The highest bits of an index are a row, its lowest a column, and those between name a tile. Two tiles at a time
// change places and are transposed, so that memory is touched in whole rows.
template <class Element, int side = 8>
void reverseElements(const Element* src, Element* dst, int count) {
  if constexpr (side > 1)
    if (count < side * side) return reverseElements<Element, side / 2>(src, dst, count);

  using Tile = Element[side][side];
  const int rowStride = count / side, tiles = rowStride / side;
  const auto fetch = [=](int tile, Tile& to) {
    for (int y = 0, reversed = 0; y < side; ++y, reversed = nextReversed(reversed, side))
      std::memcpy(to[reversed], src + y * rowStride + tile * side, sizeof to[0]);
  };
  const auto put = [=](const Tile& from, int tile) {
    for (int y = 0, reversed = 0; y < side; ++y, reversed = nextReversed(reversed, side))
      for (int x = 0; x < side; ++x)
        std::memcpy(dst + y * rowStride + tile * side + x, &from[x][reversed], sizeof(Element));
  };

  for (int tile = 0, partner = 0; tile < tiles; ++tile, partner = nextReversed(partner, tiles)) {
    if (partner < tile) continue;
    Tile one, other;
    fetch(tile, one);
    fetch(partner, other);
    put(one, partner);
    put(other, tile);
  }
}

template <class T, int parts>
void reverseBits(const T* src, T* dst, int32_t count) {
  using Element = std::array<std::byte, parts * sizeof(T)>;
  reverseElements(reinterpret_cast<const Element*>(src), reinterpret_cast<Element*>(dst), count);
}

}  // namespace fourier

constexpr auto FftBitReverseCopy_32f = fourier::reverseBits<float, 1>;
constexpr auto FftBitReverseCopy_32fc = fourier::reverseBits<float, 2>;
constexpr auto FftBitReverseCopy_64f = fourier::reverseBits<double, 1>;
constexpr auto FftBitReverseCopy_64fc = fourier::reverseBits<double, 2>;

}  // namespace tessel::VARIANT
