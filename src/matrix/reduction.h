// Householder's reduction to three diagonals. Step k clears column k - 1 below the coupling by a reflection, which
// meets the matrix from the left and then from the right. Either side takes a pass that sums and a pass that subtracts;
// here each subtraction shares its pass with the sums that come after it.
#pragma once
#include "matrix/strips.h"
#include "matrix/tridiagonal.h"

namespace tessel::VARIANT::matrix {

inline constexpr double Zero = 0;
constexpr Line<const double> Zeros{&Zero, 0};  // of any length

// ---- Passes down the rows of a strip. They are not inlined, for each needs all the registers. ----

// Row i loses shares[i] * lost. Then `lost` becomes the sum of the rows by their weights, times the factor.
template <class S>
[[gnu::noinline]] void subtractAndSumRows(S strip, int from, int n, Line<const double> shares, double* lost,
                                          Line<const double> weights, double factor) {
  using V = typename S::Part;
  V former[S::vectors], sums[S::vectors] = {};
  for (int v = 0; v < S::vectors; ++v) former[v] = load<V>(lost + v * S::lanes);
  Number* row = strip.row(from);
  for (int i = from; i < n; ++i, row += S::width) {
    const double share = shares[i], weight = weights[i];
    for (int v = 0; v < S::vectors; ++v) {
      const V rest = load<V>(row + v * S::lanes) - former[v] * share;
      storeAs<V>(row + v * S::lanes, rest);
      sums[v] += rest * weight;
    }
  }
  for (int v = 0; v < S::vectors; ++v) storeAs<V>(lost + v * S::lanes, sums[v] * factor);
}

// Row i loses shares[i] * lost. Then sums[i] gains its elements by their weights, from left to right: squares of
// products are transposed, so that each lane adds up one row. The first square may reach into the rows before `from`.
template <class S>
[[gnu::noinline]] void subtractAndSumColumns(S strip, int from, int n, Line<const double> shares, const double* lost,
                                             const double* weights, Number* sums) {
  using V = typename S::Part;
  const int oddRows = n % S::lanes;
  int i = from;
  for (; i < oddRows; ++i)
    for (int j = 0; j < S::width; ++j) {
      strip.row(i)[j] -= lost[j] * shares[i];
      sums[i] += strip.row(i)[j] * weights[j];
    }
  for (i -= (i - oddRows) % S::lanes; i < n; i += S::lanes) {
    V sum = load<V>(sums + i);
    double share[S::lanes];
    for (int r = 0; r < S::lanes; ++r) share[r] = shares[i + r];
    for (int j = 0; j < S::width; j += S::lanes) {
      const V loss = load<V>(lost + j), weight = load<V>(weights + j);
      V square[S::lanes];
      for (int r = 0; r < S::lanes; ++r) {
        Number* const x = strip.row(i + r) + j;
        const V rest = load<V>(x) - loss * share[r];
        storeAs<V>(x, rest);
        square[r] = rest * weight;
      }
      transpose(square);
      for (const V terms : square) sum += terms;
    }
    storeAs<V>(sums + i, sum);
  }
}

// ---- Reflections ----

// The matrix 1 - factor u u'. The vector of step k starts with k zeros, and the factor takes the place of the first.
struct Reflection {
  Line<double> u;

  Number& factor() const { return u[0]; }
  bool isSkipped() const { return factor() == 0; }

  // Elements k to n - 1 of u hold a column. Makes the reflection that leaves only the first of them, and returns what
  // becomes of that one.
  double makeFromColumn(int k, int n) const {
    for (int i = 0; i < k; ++i) u[i] = 0;
    const double squares = sumOfSquares(k, n), length = std::sqrt(squares), first = u[k];
    // Next to a large first element, others that count may not show in the length.
    if (std::abs(length - first) <= Epsilon && sumOfSquares(k + 1, n) <= Epsilon) return first;

    const double x = std::abs(first) <= Epsilon ? 0 : first;
    const double away = std::copysign(length, x);
    const double squaredNorm = 2 * (squares + away * x);
    if (squaredNorm <= Epsilon) return first;
    if (squaredNorm > DBL_MAX) return NAN;  // on which the iteration fails
    factor() = 2 / squaredNorm;
    u[k] = x + away;

    double sum = first * u[k];
    for (int i = k + 1; i < n; ++i) sum += u[i] * u[i];
    return first - sum * factor() * u[k];
  }

 private:
  double sumOfSquares(int from, int n) const {
    double sum = 0;
    for (int i = from; i < n; ++i) sum += u[i] * u[i];
    return sum;
  }
};

class Reduction {
 public:
  Reduction(Strips matrix, Matrix<double> scratch, Number* sums)
      : matrix_(matrix), n_(matrix.order()), scratch_(scratch), sums_(sums) {}

  Line<double> couplings() const { return scratch_[n_ - 2]; }
  Line<double> diagonal() const { return scratch_[n_ - 1]; }

  void findDiagonals() {
    for (int i = 0; i < n_; ++i) shares()[i] = 0;
    for (int k = 1; k < n_ - 1; ++k) {
      const Reflection reflection = reflectionOf(k);
      diagonal()[k - 1] = element(k - 1, k - 1);
      for (int i = k; i < n_; ++i) reflection.u[i] = element(i, k - 1);
      couplings()[k - 1] = reflection.makeFromColumn(k, n_);
      if (!reflection.isSkipped()) reflect(k);
    }
    couplings()[n_ - 2] = element(n_ - 1, n_ - 2);
    for (const int j : {n_ - 2, n_ - 1}) diagonal()[j] = element(j, j);
  }

  // The matrix becomes the product of all reflections, transposed. Each strip goes through all of them on its own.
  void multiplyReflections() const {
    writeFirstReflection();
    if (n_ == 3) return;  // there is no other
    matrix_.forEach([&](auto strip) {
      double lost[strip.width] = {};
      Line<const double> last = Zeros;
      int from = 2;
      for (int k = 2; k < n_ - 1; ++k) {
        const Reflection reflection = reflectionOf(k);
        if (reflection.isSkipped()) continue;
        subtractAndSumRows(strip, from, n_, last, lost, reflection.u, reflection.factor());
        last = reflection.u;
        from = k;
      }
      subtractAndSumRows(strip, from, n_, last, lost, Zeros, 0);
    });
  }

 private:
  Reflection reflectionOf(int k) const { return {scratch_[k - 1]}; }

  // What a reflection does from the right waits for the next one: row i has yet to lose shares()[i] * last_.
  // The shares shrink as the diagonal grows, so one line holds both.
  Line<double> shares() const { return diagonal(); }

  double element(int i, int j) const { return matrix_.column(j)[i] - shares()[i] * last_[j]; }

  // From the left, and as far as the shares from the right. Finished columns in the first strip count for nothing.
  void reflect(int k) {
    const Line<double> u = reflectionOf(k).u, shares = this->shares();
    const double factor = reflectionOf(k).factor();
    for (int i = 0; i < n_; ++i) sums_[i] = 0;
    const auto reflectStrip = [&](auto strip) {
      double lost[strip.width], weights[strip.width];
      for (int j = 0; j < strip.width; ++j) {
        const int column = strip.column + j;
        lost[j] = column < k ? 0 : last_[column];
        weights[j] = column < k ? 0 : u[column];
      }
      subtractAndSumRows(strip, k, n_, shares, lost, u, factor);
      subtractAndSumColumns(strip, k, n_, u, lost, weights, sums_);
    };
    matrix_.forEach(reflectStrip, k);
    for (int i = k; i < n_; ++i) shares[i] = sums_[i] * factor;
    last_ = u;
  }

  // It is symmetric to the last bit.
  void writeFirstReflection() const {
    const Reflection reflection = reflectionOf(1);
    const Line<double> u = reflection.u;
    const double factor = reflection.factor();
    for (int j = 0; j < n_; ++j) {
      const Line<double> column = matrix_.column(j);
      if (j == 0 || reflection.isSkipped()) {
        for (int i = 0; i < n_; ++i) column[i] = 0;
      } else {
        const double own = u[j];
        column[0] = 0;
        for (int i = 1; i < n_; ++i) column[i] = i < j ? -factor * u[i] * own : -factor * own * u[i];
      }
      column[j] += 1;
    }
  }

  const Strips matrix_;
  const int n_;
  const Matrix<double> scratch_;  // a row for each reflection, the couplings, the diagonal
  Number* const sums_;
  Line<const double> last_ = Zeros;
};

// Reduces a matrix A to Q' A Q, and replaces it with Q'. The result lies in `diagonal` and in `scratch`, which is a
// matrix of the same order.
inline Tridiagonal reduce(Strips matrix, Matrix<double> scratch, Number* diagonal) {
  Reduction reduction(matrix, scratch, diagonal);
  reduction.findDiagonals();
  reduction.multiplyReflections();
  copy(reduction.diagonal(), diagonal, matrix.order());
  return {diagonal, reduction.couplings()};
}

}  // namespace tessel::VARIANT::matrix
