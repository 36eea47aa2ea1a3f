// The decomposition from order 3 on as a textbook has it, one element at a time: the reference for every bit,
// and so for the signs of the vectors. It shares the algorithm, so it cannot tell whether they are right.
#pragma once
#include <algorithm>

#include "matrix/square.h"

namespace tessel::VARIANT {

// Column k of vectors belongs to values[k]. Both are empty when the status is StatusNoConvergence.
struct Decomposed {
  Status status;
  Numbers values;
  Square vectors;
};

namespace plain {

// An absolute bound, not scaled to the matrix, so small matrices lose more to it than large ones.
constexpr double Epsilon = 0x1p-52;

// Reflects the elements from k on of one row or column.
template <class ElementAt>
void reflect(ElementAt x, const Numbers& u, double beta, int k) {
  // The product with u has to be complete before the first element changes.
  double p = 0;
  for (size_t m = k; m < u.size(); ++m) p += x(m) * u[m];
  p *= beta;
  for (size_t m = k; m < u.size(); ++m) x(m) -= p * u[m];
}

inline void reduce(Square& w, Square& v) {
  const int n = w.size();
  for (int k = 1; k <= n - 2; ++k) {
    Numbers u(n);
    double sigma = 0, below = 0;
    for (int m = k; m < n; ++m) u[m] = w[m][k - 1];
    for (int m = k; m < n; ++m) sigma += u[m] * u[m];
    for (int m = k + 1; m < n; ++m) below += u[m] * u[m];
    const double alpha = std::sqrt(sigma), x = u[k];
    // A negative x alone does not pass, since alpha - x is then 2 * |x|; the reflection turns its
    // sign.
    if (std::abs(alpha - x) <= Epsilon && below <= Epsilon) continue;
    // alpha takes the sign of x, so nothing cancels, and h is u times u. For (3, 4): alpha = 5, u
    // = (8, 4), h = 80, and the reflection gives (-5, 0).
    u[k] = x > Epsilon ? x + alpha : x >= -Epsilon ? alpha : x - alpha;
    const double h = x > Epsilon ? 2 * (alpha * x + sigma) : x >= -Epsilon ? sigma + sigma : 2 * (sigma - alpha * x);
    if (h <= Epsilon) continue;
    const double beta = 2 / h;
    for (int l = k - 1; l < n; ++l) reflect([&](int m) -> double& { return w[m][l]; }, u, beta, k);
    for (int l = k - 1; l < n; ++l) reflect([&](int m) -> double& { return w[l][m]; }, u, beta, k);
    // Row 0 of v stays a unit row, as u[0] is zero. For k = 1, v is still the identity and the
    // product can be written down directly.
    for (int i = 1; i < n; ++i) {
      if (k > 1) {
        reflect([&](int m) -> double& { return v[i][m]; }, u, beta, k);
      } else {
        v[i][i] = 1 - beta * u[i] * u[i];
        for (int m = i + 1; m < n; ++m) v[i][m] = v[m][i] = -beta * u[i] * u[m];
      }
    }
  }
}

inline void sweep(Numbers& d, Numbers& e, Square& v, int j, int m) {
  const double quotient = (d[j + 1] - d[j]) / (2 * e[j]), root = std::sqrt(quotient * quotient + 1);
  double g = (d[m] - d[j]) + e[j] / (quotient > Epsilon ? quotient + root : quotient - root);
  double s = 1, c = 1, p = 0;
  for (int l = m - 1; l >= j; --l) {
    const double f = s * e[l], b = c * e[l];
    double r = std::sqrt(g * g + f * f);
    // e[m] lies outside the block, and for m = n - 1 it does not exist.
    if (l != m - 1) e[l + 1] = r;
    // Dividing by such an r would be meaningless. The sweep ends early, and iterateQl looks for a
    // block again.
    if (r <= Epsilon) {
      d[l + 1] -= p;
      e[l] = b;
      return;
    }
    s = f / r;
    c = g / r;
    for (Numbers& row : v) {
      const double x = row[l];
      row[l] = c * x - s * row[l + 1];
      row[l + 1] = c * row[l + 1] + s * x;
    }
    g = d[l + 1] - p;
    r = (d[l] - g) * s + (c + c) * b;
    p = s * r;
    d[l + 1] = g + p;
    g = c * r - b;
  }
  d[j] -= p;
  e[j] = g;
}

inline bool iterateQl(Numbers& d, Numbers& e, Square& v) {
  const int n = d.size();
  for (int j = 0; j < n; ++j)
    for (int sweeps = 0;; ++sweeps) {
      // Finds the first negligible coupling from j on. The negated comparison lets a NaN count as
      // not negligible, so it ends in the limit of 30 sweeps instead of passing as converged.
      int m = j;
      while (m < n - 1 && !(std::abs(0.5 * e[m]) <= Epsilon)) ++m;
      if (m == j) break;
      if (sweeps == 30) return false;
      sweep(d, e, v, j, m);
    }
  return true;
}

inline Decomposed decompose(Square w) {
  const int n = w.size();
  Square v = diagonalOf(Numbers(n, 1));
  reduce(w, v);
  Numbers d(n), e(n - 1);
  for (int i = 0; i < n; ++i) d[i] = w[i][i];
  for (int i = 0; i < n - 1; ++i) e[i] = w[i + 1][i];

  // QR is QL in a mirror.
  const bool isQr = !(std::abs(d[n - 1]) > std::abs(d[0]));
  const auto mirror = [&] {
    std::ranges::reverse(d);
    std::ranges::reverse(e);
    for (Numbers& row : v) std::ranges::reverse(row);
  };
  if (isQr) mirror();
  if (!iterateQl(d, e, v)) return {StatusNoConvergence, {}, {}};
  // Multiplied before mirroring back, because another order could round or overflow differently.
  double product = 1;
  for (const double value : d) product *= value;
  if (isQr) mirror();

  for (int i = 0; i < n - 1; ++i) {
    // Sorts by value, not magnitude. The first of equal values wins, and a NaN in front stays
    // there.
    const int best = std::max_element(d.begin() + i, d.end()) - d.begin();
    std::swap(d[i], d[best]);
    for (Numbers& row : v) std::swap(row[i], row[best]);
  }
  return {std::abs(product) <= Epsilon ? StatusSingularMatrix : StatusOk, d, v};
}

}  // namespace plain
}  // namespace tessel::VARIANT
