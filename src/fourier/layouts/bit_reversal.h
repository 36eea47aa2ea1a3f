// Element i of dst is the one of src whose number has the bits of i back to front: (src, dst, count). The count is a
// power of two, elements move as bits, and dst may be src.
#pragma once
#include "fourier/engine/twiddles.h"

namespace tessel::VARIANT {
namespace fourier {

// A number's highest bits are a row, its lowest a column, and those between name a square. Two squares at a time change
// places and are turned over, so that memory is touched in whole rows.
template <class Element, int side = 8>
void reverseElements(const Element* src, Element* dst, int count) {
  if constexpr (side > 1)
    if (count < side * side) return reverseElements<Element, side / 2>(src, dst, count);

  using Square = Element[side][side];
  const int rowsApart = count / side, squares = rowsApart / side;
  const auto fetch = [=](int square, Square& to) {
    for (int y = 0, reversed = 0; y < side; ++y, reversed = nextReversed(reversed, side))
      std::memcpy(to[reversed], src + y * rowsApart + square * side, sizeof to[0]);
  };
  const auto put = [=](const Square& from, int square) {
    for (int y = 0, reversed = 0; y < side; ++y, reversed = nextReversed(reversed, side))
      for (int x = 0; x < side; ++x)
        std::memcpy(dst + y * rowsApart + square * side + x, &from[x][reversed], sizeof(Element));
  };

  for (int square = 0, partner = 0; square < squares; ++square, partner = nextReversed(partner, squares)) {
    if (partner < square) continue;
    Square one, other;
    fetch(square, one);
    fetch(partner, other);
    put(one, partner);
    put(other, square);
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
