// Eight neighbouring columns of complex floats become eight rows that follow each other, and back. They move as bits.
#pragma once
#include "core/transpose.h"

namespace tessel::VARIANT {
namespace columns {

constexpr int Count = 8;

// Covers the columns with calls of move.operator()<side>(x, y), for squares as large as vectors allow.
template <class Move>
inline void forEachSquare(int height, Move move) {
  constexpr int side = lanes<uint64_t>;
  int y = 0;
  for (; height - y >= side; y += side)
    for (int x = 0; x < Count; x += side) move.template operator()<side>(x, y);
  for (; y < height; ++y)
    for (int x = 0; x < Count; ++x) move.template operator()<1>(x, y);
}

}  // namespace columns

// The array has n rows; each column in the block has n elements.
inline void GatherColumnsKernel_32fc(const uint64_t* array, int32_t arrayStep, uint64_t* block, int32_t n) {
  const Rows<const uint64_t> source{array, arrayStep};
  const Rows<uint64_t> target{block, ptrdiff_t(n * sizeof *block)};
  columns::forEachSquare(n,
                         [=]<int side>(int x, int y) { transposeSquare<side>(source.from(x, y), target.from(y, x)); });
}

inline void ScatterColumnsKernel_32fc(uint64_t* array, int32_t arrayStep, const uint64_t* block, int32_t n) {
  const Rows<const uint64_t> source{block, ptrdiff_t(n * sizeof *block)};
  const Rows<uint64_t> target{array, arrayStep};
  columns::forEachSquare(n,
                         [=]<int side>(int x, int y) { transposeSquare<side>(source.from(y, x), target.from(x, y)); });
}

}  // namespace tessel::VARIANT
