// Square matrices for tests: as plain numbers, and as a caller lays them out.
#pragma once
#include <vector>

#include "core/variant.h"
#include "support/support.h"

namespace tessel::VARIANT {

using Numbers = std::vector<double>;
using Square = std::vector<Numbers>;

// elementAt is called once per element, with the row first and a row at a time, so a callable with
// state meets a fixed order.
template <class ElementAt>
Square squareOf(int n, ElementAt elementAt) {
  Square a(n, Numbers(n));
  for (int i = 0; i < n; ++i)
    for (int j = 0; j < n; ++j) a[i][j] = elementAt(i, j);
  return a;
}

inline Square diagonalOf(const Numbers& values) {
  return squareOf(values.size(), [&](int i, int j) { return i == j ? values[i] : 0; });
}

struct Storage {
  bool byColumns;
  int spacing;  // of the elements of a row, or of a column
  test::Placement placement;
};

constexpr Storage ByRows{false, 1, test::tight}, ByColumns{true, 1, test::atFront};
constexpr Storage Padded{false, 1, {.gap = 16, .distance = 1}}, Spaced{false, 3, {.gap = 8, .distance = 4}};
constexpr Storage Storages[] = {ByRows, ByColumns, Padded, Spaced};

class StoredSquare {
 public:
  // A line ends at its last element, with no spacing after it: n = 4 with a spacing of 3 takes 3 *
  // 3 + 1 = 10 elements, used at 0, 3, 6 and 9.
  StoredSquare(int n, Storage storage)
      : storage_(storage), picture_((n - 1) * storage.spacing + 1, n, storage.placement) {}
  StoredSquare(const Square& a, Storage storage) : StoredSquare(a.size(), storage) {
    // Line i of the picture is row i of the matrix, or column i when stored by columns, hence the
    // swapped indices.
    for (size_t i = 0; i < a.size(); ++i)
      for (size_t j = 0; j < a.size(); ++j) picture_.set(j * storage.spacing, i, storage.byColumns ? a[j][i] : a[i][j]);
  }

  double* data() const { return picture_.data(); }
  // Strides are in bytes. stride1 leads to the next row and stride2 to the next column, so storage
  // by columns swaps the two.
  int32_t stride1() const { return storage_.byColumns ? elementStep() : picture_.step(); }
  int32_t stride2() const { return storage_.byColumns ? picture_.step() : elementStep(); }
  const test::Picture<double>& picture() const { return picture_; }

  // Bit for bit, with nothing written between the elements.
  testing::AssertionResult holds(const Square& a) const {
    // Lays out the expected matrix in the same storage and compares whole pictures, so elements
    // between the spaced ones must still have a new picture's fill.
    return matchesBits(picture_, StoredSquare(a, storage_).picture_);
  }

 private:
  int32_t elementStep() const { return storage_.spacing * sizeof(double); }

  Storage storage_;
  test::Picture<double> picture_;
};

}  // namespace tessel::VARIANT
