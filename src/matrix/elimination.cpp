// Gaussian elimination with partial pivoting. Loading and storing a row costs more than the arithmetic on it, so the
// rows take two pivots in one pass. Each element still sees the operations of the plain method, in their order.
#include "matrix/elimination.h"

#include <cfloat>

namespace tessel::VARIANT::matrix {
namespace {

// x - factor * y, rounded once where the variant fuses them.
template <class V>
inline V minusMultiple(V x, double factor, V y) {
  return multiplyAdd(spread<V>(-factor), y, x);
}

class Elimination {
 public:
  Elimination(const Matrix<const double>& a, int n, double* buffer) : first_(buffer), n_(n) {
    for (int i = 0; i < n; ++i) copy(a[i], row(i), n);
  }

  double determinant() {
    for (int i = 0; i < n_; i += 2) {
      if (!takePivot(i)) return 0;
      if (i + 1 == n_) break;
      updateNextColumn(i);
      if (!takePivot(i + 1)) return 0;
      updateRest(i);
    }
    return product_;
  }

 private:
  Number* row(int i) const { return first_ + i * n_; }

  // Brings the largest element that is left of column i into row i. False if it is too small.
  bool takePivot(int i) {
    int best = i;
    double largest = std::abs(row(i)[i]);
    for (int k = i + 1; k < n_; ++k) {
      const double magnitude = std::abs(row(k)[i]);
      if (magnitude > largest) best = k;
      largest = greater(magnitude, largest);
    }
    if (best != i) {
      const int pair = i - i % 2;  // the factor of a first pivot goes with its row
      for (const int j : {pair, pair + 1}) exchange(row(i) + j, row(best) + j, 1);
      exchange(row(i) + pair + 2, row(best) + pair + 2, n_ - pair - 2);
      product_ = -product_;
    }
    product_ *= row(i)[i];
    return i + 1 < n_ ? !(largest < smallestPivot_) : largest > smallestPivot_;
  }

  // Pivot i meets only the column from which the next is chosen. Its own column keeps the factors for the others.
  void updateNextColumn(int i) const {
    const double pivot = row(i)[i], beside = row(i)[i + 1];
    for (int k = i + 1; k < n_; ++k) {
      Number* const x = row(k) + i;
      x[0] /= pivot;
      x[1] = minusMultiple<double>(x[1], x[0], beside);
    }
  }

  // Pivots i and i + 1 meet all columns behind theirs.
  void updateRest(int i) const {
    const double factor = row(i + 1)[i];
    inVectors(i + 2, n_, [&]<class V>(int j) {
      storeAs<V>(row(i + 1) + j, minusMultiple(load<V>(row(i + 1) + j), factor, load<V>(row(i) + j)));
    });
    int k = i + 2;
    for (; k + 1 < n_; k += 2) updateRows<2>(k, i);
    if (k < n_) updateRows<1>(k, i);
  }

  // The same for so many rows from row k on.
  template <int count>
  void updateRows(int k, int i) const {
    double ofUpper[count], ofLower[count];
    for (int r = 0; r < count; ++r) {
      ofUpper[r] = row(k + r)[i];
      ofLower[r] = row(k + r)[i + 1] / row(i + 1)[i + 1];
    }
    inVectors(i + 2, n_, [&]<class V>(int j) {
      const V upper = load<V>(row(i) + j), lower = load<V>(row(i + 1) + j);
      for (int r = 0; r < count; ++r) {
        Number* const x = row(k + r) + j;
        storeAs<V>(x, minusMultiple(minusMultiple(load<V>(x), ofUpper[r], upper), ofLower[r], lower));
      }
    });
  }

  Number* const first_;
  const int n_;
  const double smallestPivot_ = 2.0 * n_ * n_ * n_ * DBL_MIN;
  double product_ = 1;
};

}  // namespace

[[gnu::flatten]] double byElimination(const Matrix<const double>& a, int n, double* buffer) {
  return Elimination(a, n, buffer).determinant();
}

}  // namespace tessel::VARIANT::matrix
