// The determinant: its checks, and the choice of a method by the order.
//
// Closed forms on the vector unit go without DefaultArithmetic. They compute nothing but the products and sums that
// their caller asks for, and just to read that unit's control word takes several times as long as all of order 3. The
// x87 unit is quick to tell its own, and hosts do set it to single precision.
#include "core/arithmetic.h"
#include "matrix/elimination.h"
#include "matrix/fixed_order.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace matrix;

constexpr bool hasClosedForm(int n) { return n >= 3 && n <= 6; }

// By n - 3.
constexpr decltype(Det3x3_64f) ofAdjacent[] = {Det3x3_64f, Det4x4_64f, Det5x5_64f, Det6x6_64f};
constexpr decltype(&alongLastRow<3>) ofStrided[] = {alongLastRow<3>, alongLastRow<4>, alongLastRow<5>, alongLastRow<6>};

[[gnu::noinline]] Status ofAnyMatrix(const double* pSrc, int32_t srcStride1, int32_t srcStride2, int32_t n,
                                     double* pBuffer, double* pDst) {
  const Matrix<const double> a{pSrc, srcStride1, srcStride2};
  if (n < 1) return StatusBadSize;
  if (!a.hasValidStrides()) return StatusBadMatrixStride;

  if (hasVectors && hasClosedForm(n)) {
    store(pDst, ofStrided[n - 3](a));
  } else {
    const DefaultArithmetic arithmetic;
    store(pDst, hasClosedForm(n) ? ofStrided[n - 3](a) : byElimination(a, n, pBuffer));
  }
  return StatusOk;
}

}  // namespace

// The smallest orders take little longer than a call, so their usual case comes first, and order 3 is inlined.
[[gnu::flatten]] Status Det_m_64f(const double* pSrc, int32_t srcStride1, int32_t srcStride2, int32_t n,
                                  double* pBuffer, double* pDst) {
  if (!pSrc || !pDst || !pBuffer) return StatusNullPointer;
  if (hasVectors && srcStride2 == sizeof(double) && isValidStride(srcStride1)) [[likely]] {
    if (n == 3) [[likely]]
      return Det3x3_64f(pSrc, srcStride1, pDst);
    if (hasClosedForm(n)) return ofAdjacent[n - 3](pSrc, srcStride1, pDst);
  }
  return ofAnyMatrix(pSrc, srcStride1, srcStride2, n, pBuffer, pDst);
}

}  // namespace tessel::VARIANT
