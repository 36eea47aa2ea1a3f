// Determinants of orders 3 to 6 as closed forms: straight code without a division, a threshold or a buffer. Whatever
// the elements are, all minors are doubles. The order of the terms is fixed, for it decides the last bits.
#pragma once
#include <bit>

#include "matrix/matrix.h"

namespace tessel::VARIANT {
namespace matrix {

// The determinant of three rows, or of three columns, expanded along their first elements.
template <class T>
inline double tripleProduct(Line<const T> a, Line<const T> b, Line<const T> c) {
  const auto cofactor = [](Line<const T> x, Line<const T> y) { return double(x[1]) * y[2] - double(x[2]) * y[1]; };
  return cofactor(a, b) * c[0] + cofactor(b, c) * a[0] + cofactor(c, a) * b[0];
}

// The position of a bit that is set, counting those from the lowest.
constexpr int nthOf(unsigned bits, int n) {
  for (; n > 0; --n) bits &= bits - 1;
  return std::countr_zero(bits);
}

// The minor of the last rows over a set of columns, one bit each: the terms of its first row, with alternating signs.
// The minors of one row less are known.
template <int n, bool fused, unsigned columns, class T>
inline double minorOver(Matrix<const T> a, const double* minors) {
  constexpr int terms = std::popcount(columns);
  const Line<const T> row = a[n - terms];
  if constexpr (terms == 1) {
    return row[std::countr_zero(columns)];
  } else {
    const auto plusTerm = [&](int term, double sum) {
      const int column = nthOf(columns, term);
      const double element = term % 2 ? -row[column] : row[column], rest = minors[columns ^ 1u << column];
      return fused ? multiplyAdd(element, rest, sum) : element * rest + sum;
    };
    constexpr int second = nthOf(columns, 1);
    double sum = plusTerm(0, -(row[second] * minors[columns ^ 1u << second]));
    for (int term = 2; term < terms; ++term) sum = plusTerm(term, sum);
    return sum;
  }
}

// Every minor is formed once. As a number, a set of columns is larger than all its parts.
template <int n, bool fused, class T>
inline double alongFirstRow(Matrix<const T> a) {
  constexpr unsigned all = (1u << n) - 1;
  double minors[all + 1];
  withIndices<all>([&]<int... set>() { ((minors[set + 1] = minorOver<n, fused, set + 1>(a, minors)), ...); });
  return minors[all];
}

// Half a turn makes the last row the first and leaves the determinant as it is.
template <int n>
[[gnu::flatten]] double alongLastRow(const Matrix<const double>& a) {
  return alongFirstRow<n, fusesMultiplyAdd>(Matrix<const double>{a[n - 1].address(n - 1), -a.down, -a.across});
}

template <int n, class T>
[[gnu::flatten]] Status determinantOf(const T* pSrc, int32_t srcStride1, T* pDst) {
  const Matrix<const T> rows{pSrc, srcStride1}, columns = rows.transposed();
  if constexpr (n > 3) store(pDst, T(alongFirstRow<n, false>(rows)));
  else if constexpr (std::is_same_v<T, double>) store(pDst, tripleProduct(rows[0], rows[1], rows[2]));
  else store(pDst, T(tripleProduct(columns[2], columns[0], columns[1])));
  return StatusOk;
}

}  // namespace matrix

// For rows of adjacent elements, srcStride1 bytes apart. They check nothing, and compute as the thread is set to.
constexpr auto Det3x3_32f = matrix::determinantOf<3, float>;
constexpr auto Det4x4_32f = matrix::determinantOf<4, float>;
constexpr auto Det5x5_32f = matrix::determinantOf<5, float>;
constexpr auto Det6x6_32f = matrix::determinantOf<6, float>;
constexpr auto Det3x3_64f = matrix::determinantOf<3, double>;
constexpr auto Det4x4_64f = matrix::determinantOf<4, double>;
constexpr auto Det5x5_64f = matrix::determinantOf<5, double>;
constexpr auto Det6x6_64f = matrix::determinantOf<6, double>;

}  // namespace tessel::VARIANT
