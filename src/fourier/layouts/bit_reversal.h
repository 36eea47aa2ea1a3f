// The bit-reversal permutation: element i becomes the one at the bit-reversed index of i. The arguments are
// (src, dst, count), where dst may be src, or (data, count). The count is a power of two, and elements move as bits.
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

template <class T, int parts>
void reverseBitsInPlace(T* data, int32_t count) {
  reverseBits<T, parts>(data, data, count);
}

}  // namespace fourier

constexpr auto FftBitReverseCopy_32f = fourier::reverseBits<float, 1>;
constexpr auto FftBitReverseCopy_32fc = fourier::reverseBits<float, 2>;
constexpr auto FftBitReverseCopy_64f = fourier::reverseBits<double, 1>;
constexpr auto FftBitReverseCopy_64fc = fourier::reverseBits<double, 2>;

constexpr auto FftBitReverseInPlace_32f = fourier::reverseBitsInPlace<float, 1>;
constexpr auto FftBitReverseInPlace_32fc = fourier::reverseBitsInPlace<float, 2>;
constexpr auto FftBitReverseInPlace_64f = fourier::reverseBitsInPlace<double, 1>;
constexpr auto FftBitReverseInPlace_64fc = fourier::reverseBitsInPlace<double, 2>;

// The same permutation: it needs no list of the pairs that change places, and a tile is an array like any other.
constexpr auto FftBitReversePairsCopy_32f = FftBitReverseCopy_32f;
constexpr auto FftBitReversePairsCopy_32fc = FftBitReverseCopy_32fc;
constexpr auto FftBitReversePairsInPlace_32f = FftBitReverseInPlace_32f;
constexpr auto FftBitReversePairsInPlace_32fc = FftBitReverseInPlace_32fc;
constexpr auto FftBitReversePairsInPlace_64f = FftBitReverseInPlace_64f;
constexpr auto FftBitReversePairsInPlace_64fc = FftBitReverseInPlace_64fc;
constexpr auto FftBitReverseTile_32fc = FftBitReverseInPlace_32fc;

}  // namespace tessel::VARIANT
