// Eigenvalues and eigenvectors of a symmetric matrix: the checks, the closed form of order 2, and from order 3 on a
// reduction to three diagonals and an iteration on those.
//
// However the loops are arranged, every element sees the operations of the plain algorithm in their order, and none is
// fused: a last bit can decide the sign of a whole eigenvector, and callers rely on those signs.
#include "core/arithmetic.h"
#include "core/scale.h"
#include "matrix/iteration.h"
#include "matrix/reduction.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace matrix;

// The tolerance is absolute, so a matrix of small elements is measured in a unit of its own: the power of two at or
// below its largest magnitude. That changes no digit. All other matrices have the unit 1.
constexpr double SmallElement = 0x1p-8;

double unitFor(double largest) { return largest >= SmallElement ? 1 : greater(powerOfTwoAtMost(largest), DBL_MIN); }

double unitOf(Matrix<const double> a, int n) {
  double largest = 0;
  for (int i = 0; i < n && largest < SmallElement; ++i)
    for (int j = 0; j < n; ++j) largest = greater(std::abs(a[i][j]), largest);
  return unitFor(largest);
}

// ---- Order 2 ----

struct Direction {
  double x, y;
};

// Of length 1, at a right angle to (x, y).
Direction perpendicularTo(double x, double y, double tolerance) {
  if (std::abs(y) < std::abs(x)) {
    const double slope = -y / x, inverseLength = 1 / std::sqrt(slope * slope + 1);
    return {slope * inverseLength, inverseLength};
  }
  if (std::abs(y) <= tolerance) return {1, 0};
  const double slope = -x / y, inverseLength = 1 / std::sqrt(slope * slope + 1);
  return {inverseLength, slope * inverseLength};
}

// Whether a square or a product in the closed form is too large for a double.
bool overflows(double upper, double lower, double coupling) {
  const double difference = upper - lower, twice = coupling + coupling;
  return difference * difference + twice * twice > DBL_MAX || upper * lower > DBL_MAX;
}

// Only the larger factor of each product is scaled: the smaller one might vanish.
double scaledDeterminant(double upper, double lower, double coupling, double scale) {
  const double diagonal = std::abs(upper) > std::abs(lower) ? upper * scale * lower : lower * scale * upper;
  return diagonal - coupling * scale * coupling;
}

// The value of larger magnitude comes first, and the vectors form a rotation.
Status decomposeOrder2(Matrix<const double> a, Matrix<double> vectors, Number* values) {
  const double upper = a[0][0], lower = a[1][1], coupling = a[0][1];
  const double largest = greater(std::abs(coupling), greater(std::abs(upper), std::abs(lower)));

  // All that follows is multiplied by this power of two, which brings huge elements below a half.
  const double scale = overflows(upper, lower, coupling) && largest <= DBL_MAX ? 0.25 / powerOfTwoAtMost(largest) : 1;
  const double determinant = scaledDeterminant(upper, lower, coupling, scale);
  if (std::abs(determinant) <= Epsilon * scale) return StatusSingularMatrix;

  const double tolerance = Epsilon * scale * unitFor(largest);
  const double trace = upper * scale + lower * scale, difference = upper * scale - lower * scale;
  const double twice = 2 * scale * coupling;
  const double gap = std::sqrt(difference * difference + twice * twice);  // between the values
  const bool negative = trace < -tolerance, rising = difference < -tolerance;
  if (std::abs(trace) > tolerance) {
    const double dominant = 0.5 * (negative ? trace - gap : trace + gap);
    values[0] = dominant / scale;
    values[1] = determinant / dominant;
  } else {
    values[0] = 0.5 * gap / scale;
    values[1] = -0.5 * gap / scale;
  }

  Direction first = perpendicularTo(rising ? difference - gap : difference + gap, twice, tolerance);
  if (negative == rising) first = {-first.y, first.x};  // it was the second
  vectors[0][0] = vectors[1][1] = first.x;
  vectors[1][0] = first.y;
  vectors[0][1] = -first.y;
  return StatusOk;
}

// ---- Higher orders ----

using Order3 = std::integral_constant<int, 3>;

void copyInUnits(Matrix<const double> from, double unit, Strips to) {
  const double scale = unit == 1 ? 1 : 1 / unit;
  to.forEach([=](auto strip) {
    for (int i = 0; i < to.order(); ++i)
      for (int j = 0; j < strip.width; ++j) strip.row(i)[j] = from[i][strip.column + j] * scale;
  });
}

void copyTransposed(Strips from, Matrix<double> to) {
  for (int i = 0; i < from.order(); ++i) {
    const Line<double> column = from.column(i), row = to[i];
    for (int k = 0; k < from.order(); ++k) row[k] = column[k];
  }
}

// By selection: of equal values the first wins, and a NaN stays where it is found.
void sortDescending(Number* values, Strips vectors) {
  const int n = vectors.order();
  for (int i = 0; i < n - 1; ++i) {
    int best = i;
    double largest = values[i];
    for (int k = i + 1; k < n; ++k) {
      if (values[k] > largest) best = k;
      largest = greater<double>(values[k], largest);
    }
    exchange(values + i, values + best, 1);
    vectors.forEach([=](auto strip) { exchange(strip.row(i), strip.row(best), strip.width); });
  }
}

// The buffer holds the matrix and later the vectors, as rows. Until they are complete their destination is scratch.
// The order may be a constant: then the compiler dissolves the loops.
template <class Rotating, class Order>
[[gnu::flatten, gnu::noinline]] Status decomposeByIteration(const Matrix<const double>& a, Order order, double* buffer,
                                                            const Matrix<double>& vectors, Number* values) {
  const int n = order;
  const Strips work(buffer, n);
  const double unit = unitOf(a, n);
  copyInUnits(a, unit, work);

  const Matrix<double> scratch = vectors.across < vectors.down ? vectors : vectors.transposed();  // the denser rows
  const Tridiagonal tridiagonal = reduce(work, scratch, values);
  const bool fromTop = std::abs(values[n - 1]) > std::abs(values[0]);
  if (!diagonalize<Rotating>(tridiagonal, work, fromTop)) return StatusNoConvergence;

  double determinant = 1;
  for (int i = 0; i < n; ++i) values[i] *= unit;
  for (int i = 0; i < n; ++i) determinant *= values[fromTop ? i : n - 1 - i];  // as they have converged

  sortDescending(values, work);
  copyTransposed(work, vectors);
  return std::abs(determinant) <= Epsilon ? StatusSingularMatrix : StatusOk;
}

}  // namespace

Status EigenValuesVectorsSym_m_64f(const double* pSrc, int32_t srcStride1, int32_t srcStride2, double* pBuffer,
                                   double* pDstVectors, int32_t dstStride1, int32_t dstStride2, double* pDstValues,
                                   int32_t n) {
  const Matrix<const double> a{pSrc, srcStride1, srcStride2};
  const Matrix<double> vectors{pDstVectors, dstStride1, dstStride2};
  if (!pSrc || !pBuffer || !pDstValues || !pDstVectors) return StatusNullPointer;
  if (n < 1) return StatusBadSize;
  if (!a.hasValidStrides() || !vectors.hasValidStrides()) return StatusBadMatrixStride;

  const DefaultArithmetic arithmetic;
  if (n > 3) return decomposeByIteration<RotatingInBatches>(a, n, pBuffer, vectors, pDstValues);
  if (n == 3) return decomposeByIteration<RotatingAtOnce>(a, Order3(), pBuffer, vectors, pDstValues);
  if (n == 2) return decomposeOrder2(a, vectors, pDstValues);
  vectors[0][0] = 1;
  storeAs<BitsOf<double>>(pDstValues, load<BitsOf<double>>(pSrc));
  return StatusOk;
}

}  // namespace tessel::VARIANT
