// The matrix that a decomposition works on. It is cut into strips of neighbouring columns, and each strip lies in one
// piece, row after row. So a walk down the rows keeps its running values in registers and stays in the first-level
// cache, also at orders whose whole rows would all compete for the same few sets.
#pragma once
#include "matrix/matrix.h"

namespace tessel::VARIANT::matrix {

template <int Width>
struct Strip {
  static constexpr int width = Width;
  static constexpr int lanes = std::min(width, VARIANT::lanes<double>), vectors = width / lanes;
  using Part = Vector<double, lanes>;  // of a row

  double* first;
  int column;  // of the matrix, where the strip starts

  Number* row(int i) const { return first + i * width; }
  Line<double> line(int j) const { return {first + (j - column), width * sizeof(double)}; }  // column j of the matrix
};

// Exactly n * n doubles: wide strips as long as they fit, then a narrow one for each binary digit of the rest.
class Strips {
 public:
  // A pass holds up to two values for each vector of a row, and needs two registers more.
  static constexpr int Wide = 3 * lanes<double>;

  Strips(double* first, int n) : first_(first), n_(n) {}

  int order() const { return n_; }
  int wideColumns() const { return n_ - n_ % Wide; }

  template <int width = Wide>
  Strip<width> stripAt(int column) const {
    return {first_ + column * n_, column};
  }

  template <int width = 2 * lanes<double>, class Body>
  void forEachNarrow(Body body) const {
    const int rest = n_ % Wide;
    if (rest & width) body(stripAt<width>(n_ - (rest & (2 * width - 1))));
    if constexpr (width > 1) forEachNarrow<width / 2>(body);
  }

  // Calls body with each strip, from the one on that holds column j.
  template <class Body>
  void forEach(Body body, int j = 0) const {
    for (int column = j - j % Wide; column < wideColumns(); column += Wide) body(stripAt(column));
    forEachNarrow([&](auto strip) {
      if (j < strip.column + strip.width) body(strip);
    });
  }

  Line<double> column(int j) const {
    Line<double> line = stripAt(j - j % Wide).line(j);
    if (j >= wideColumns())
      forEachNarrow([&](auto strip) {
        if (j >= strip.column) line = strip.line(j);
      });
    return line;
  }

 private:
  double* first_;
  int n_;
};

}  // namespace tessel::VARIANT::matrix
