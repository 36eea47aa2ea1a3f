// The determinant: its checks, and the choice of a method by the order.
#include "core/arithmetic.h"
#include "matrix/elimination.h"
#include "matrix/fixed_order.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace matrix;

constexpr int LowestFixedOrder = 3, HighestFixedOrder = 6;

// A closed form computes nothing but the products and sums that its caller asks for, and the vector unit does that as
// the thread has set it: just to read that setting takes four times as long as order 3. The x87 unit is quick to tell,
// and may have been set to single precision.
Status byClosedForm(const Matrix<const double>& a, int n, double* pDst) {
  static constexpr decltype(Det3x3_64f) ofAdjacent[] = {Det3x3_64f, Det4x4_64f, Det5x5_64f, Det6x6_64f};
  static constexpr decltype(&alongLastRow<3>) ofAny[] = {alongLastRow<3>, alongLastRow<4>, alongLastRow<5>,
                                                         alongLastRow<6>};
  if constexpr (hasVectors) {
    if (a.across == sizeof(double)) return ofAdjacent[n - LowestFixedOrder](a.first, a.down, pDst);
    store(pDst, ofAny[n - LowestFixedOrder](a));
  } else {
    const DefaultArithmetic arithmetic;
    store(pDst, ofAny[n - LowestFixedOrder](a));
  }
  return StatusOk;
}

[[gnu::noinline]] Status ofAnyOrder(const double* pSrc, int32_t srcStride1, int32_t srcStride2, int32_t n,
                                    double* pBuffer, double* pDst) {
  const Matrix<const double> a{pSrc, srcStride1, srcStride2};
  if (n < 1) return StatusBadSize;
  if (!a.hasValidStrides()) return StatusBadMatrixStride;
  if (n >= LowestFixedOrder && n <= HighestFixedOrder) return byClosedForm(a, n, pDst);

  const DefaultArithmetic arithmetic;
  store(pDst, byElimination(a, n, pBuffer));
  return StatusOk;
}

}  // namespace

// Order 3 takes no longer than a call, so its usual case makes no further one.
[[gnu::flatten]] Status Det_m_64f(const double* pSrc, int32_t srcStride1, int32_t srcStride2, int32_t n,
                                  double* pBuffer, double* pDst) {
  if (!pSrc || !pDst || !pBuffer) return StatusNullPointer;
  if (hasVectors && n == 3 && srcStride2 == sizeof(double) && isValidStride(srcStride1)) [[likely]]
    return Det3x3_64f(pSrc, srcStride1, pDst);
  return ofAnyOrder(pSrc, srcStride1, srcStride2, n, pBuffer, pDst);
}

}  // namespace tessel::VARIANT
