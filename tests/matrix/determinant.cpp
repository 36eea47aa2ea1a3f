/*
 * Compares determinants with two plain references: expansion by minors for the closed forms of
 * orders 3 to 6, and elimination with pivoting for the other orders. Here determinant lays a
 * matrix out in a given storage and calls the general routine, while fixedDeterminant calls a
 * routine made for one order, in float or double. Whole numbers show that the formulas are right;
 * singular and random matrices then pin the order of operations down to the last bit. The
 * remaining tests cover tiny pivots, overlapping rows and the order of the argument checks.
 */
#include <cfloat>

#include "core/arithmetic.h"
#include "matrix/fixed_order.h"
#include "matrix/square.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// With a buffer of exactly the promised size, and in a hostile host wherever that must not matter.
double determinant(const Square& a, Storage storage = ByRows) {
  const int n = a.size();
  const StoredSquare src(a, storage);
  const bool isClosedForm = n >= 3 && n <= 6;
  // Counted in int32_t because the size need not be a multiple of 8 bytes: n * n doubles and n
  // integers, which is 420 bytes for order 7. The closed forms get an empty buffer.
  const Picture<int32_t> buffer(isClosedForm ? 0 : 2 * n * n + n, 1, storage.placement);
  const Picture<double> result(1, 1, storage.placement);
  double* const work = reinterpret_cast<double*>(buffer.data());
  const auto call = [&] { return Det_m_64f(src.data(), src.stride1(), src.stride2(), n, work, result.data()); };
  EXPECT_EQ(isClosedForm && hasVectors ? call() : inHostileHost(call), StatusOk);
  EXPECT_TRUE(src.holds(a));
  return result(0);
}

template <class T>
T fixedDeterminant(Status (*routine)(const T*, int32_t, T*), const Square& a) {
  // A picture is indexed by column first, hence the exchanged indices. For T = float this also
  // rounds the elements.
  const Picture<T> src(a.size(), a.size(), odd, [&](int j, int i) { return a[i][j]; }), result(1, 1, odd);
  EXPECT_EQ(routine(src.data(), src.step(), result.data()), StatusOk);
  return result(0);
}

constexpr decltype(Det3x3_32f) ofFloats[] = {Det3x3_32f, Det4x4_32f, Det5x5_32f, Det6x6_32f};
constexpr decltype(Det3x3_64f) ofDoubles[] = {Det3x3_64f, Det4x4_64f, Det5x5_64f, Det6x6_64f};

// Along the first row, without sharing any minor.
double plainExpansion(const Square& a) {
  const int n = a.size();
  if (n == 1) return a[0][0];
  double sum = 0;
  for (int column = 0; column < n; ++column) {
    // Leaves out row 0 and the given column: from that column on, j + 1 is read instead of j.
    const Square rest = squareOf(n - 1, [&](int i, int j) { return a[i + 1][j + (j >= column)]; });
    sum += (column % 2 ? -1 : 1) * a[0][column] * plainExpansion(rest);
  }
  return sum;
}

// One pivot at a time, for regular matrices.
double plainElimination(Square a) {
  const int n = a.size();
  double product = 1;
  for (int i = 0; i < n; ++i) {
    int best = i;
    // The strict comparison keeps the first of equal candidates. Another choice would round
    // differently and change the bits.
    for (int k = i + 1; k < n; ++k)
      if (std::abs(a[k][i]) > std::abs(a[best][i])) best = k;
    std::swap(a[i], a[best]);
    // A swap of rows changes the sign of the determinant, which is applied to the pivot.
    product *= best == i ? a[i][i] : -a[i][i];
    for (int k = i + 1; k < n; ++k) {
      const double factor = a[k][i] / a[i][i];
      // Column i is not cleared below the pivot, as no later step reads it.
      for (int j = i + 1; j < n; ++j) a[k][j] = multiplyAdd(-factor, a[i][j], a[k][j]);
    }
  }
  return product;
}

TEST(Determinant, OfSmallWholeNumbersIsExactInEveryClosedForm) {
  Random random;
  for (int n = 3; n <= 6; ++n)
    for (const Storage storage : Storages) {
      SCOPED_TRACE(n);
      // At order 6 the 720 products of six numbers up to 9 add up to at most 382637520, far below
      // 2^53, so doubles do not round in any order.
      const Square a = squareOf(n, [&](int, int) { return random.between(-9, 9); });
      const double exact = plainExpansion(a);
      EXPECT_EQ(determinant(a, storage), exact);
      EXPECT_EQ(fixedDeterminant(ofDoubles[n - 3], a), exact);
      EXPECT_EQ(fixedDeterminant(ofFloats[n - 3], a), exact);
    }
}

// These matrices are singular: nothing is left but the rounding errors of one order of operations.
TEST(Determinant, KeepsTheOrderOfTermsInClosedForms) {
  const DefaultArithmetic arithmetic;
  const Square tenths{{0.1, 0.2, 0.3}, {0.4, 0.5, 0.6}, {0.7, 0.8, 0.9}};
  const double strided = fusesMultiplyAdd ? -5.606626274357041e-18 : -0x3p-58;
  // Outside VariantGeneric the two storages give different residues, so the result depends on the
  // layout and each value holds for its own path.
  EXPECT_EQ(determinant(tenths, Padded), variant == VariantGeneric ? strided : -0x1p-58);
  EXPECT_EQ(determinant(tenths, ByColumns), strided);
  EXPECT_EQ(fixedDeterminant(Det3x3_32f, tenths), 3.3527614018424856e-09f);

  const double residues[] = {-1.0278236595162582e-17, 1.3877787807814962e-18, -3.1225022567590952e-19};
  for (int n = 4; n <= 6; ++n) {
    Square a = squareOf(n, [=](int i, int j) { return (n * i + j + 1) / 10.0; });
    // Numbers in reading order form a matrix of rank 2. Changing the last element raises that to 3
    // at most, so the matrix stays singular from order 4 on.
    a[n - 1][n - 1] = (n * n + 1) / 10.0;
    EXPECT_EQ(fixedDeterminant(ofDoubles[n - 3], a), residues[n - 4]);
    if (variant != VariantGeneric) {
      EXPECT_EQ(determinant(a), residues[n - 4]);
    }

    // No minor of floats is rounded to a float.
    const Square floats = squareOf(n, [&](int i, int j) { return asStored(float(a[i][j])); });
    EXPECT_EQ(fixedDeterminant(ofFloats[n - 3], floats), asStored(float(plainExpansion(floats))));
  }
}

TEST(Determinant, HasTheBitsOfThePlainElimination) {
  const DefaultArithmetic forTheReference;
  Random random;
  // Orders 3 to 6 are missing because they take the closed forms, whose rounding differs from that
  // of the elimination.
  for (const int n : {1, 2, 7, 8, 9, 10, 13, 24, 39})
    for (const Storage storage : Storages) {
      const Square a = squareOf(n, [&](int, int) { return random.real(-1, 1); });
      // Pivots that are too large for a float to tell apart, and pivots that are equal.
      const Square steep = squareOf(n, [&](int i, int j) { return j ? a[i][j] : std::ldexp(a[i][j], 200); });
      const Square tied = squareOf(n, [&](int i, int j) { return j ? a[i][j] : i % 2 ? -3 : 3; });
      for (const Square& each : {a, steep, tied})
        EXPECT_EQ(determinant(each, storage), plainElimination(each)) << "order " << n;
    }
}

TEST(Determinant, IsPlusZeroForTinyPivotsAndForANaN) {
  // At order 7 a pivot of 686 * DBL_MIN is kept and one of 685 gives zero. At order 2 a pivot of
  // 16 * DBL_MIN is kept in first place but gives zero in last place.
  constexpr double leastOf2 = 16 * DBL_MIN, leastOf7 = 686 * DBL_MIN;
  const std::pair<Square, double> cases[] = {
      {diagonalOf({2 * DBL_MIN}), 0},
      {diagonalOf({4 * DBL_MIN}), 4 * DBL_MIN},
      {diagonalOf({-0.0}), 0},
      {diagonalOf({NAN}), 0},
      {{{NAN, 1}, {1, 1}}, 0},
      {{{1, 2}, {2, 4}}, 0},
      {diagonalOf({leastOf2, 1}), leastOf2},
      {diagonalOf({1, leastOf2}), 0},
      {diagonalOf({DBL_MIN, 1, 1}), DBL_MIN},  // closed forms have no threshold
      {diagonalOf({1, leastOf7, 1, 1, 1, 1, 1}), leastOf7},
      {diagonalOf({-1, 685 * DBL_MIN, 1, 1, 1, 1, 1}), 0},
      {diagonalOf({1, 1, 1, NAN, 1, 1, 1}), 0},
  };
  // Bits are compared because -0.0 equals 0.0. With -1 as the first pivot, a plain product with
  // zero would have the wrong sign.
  for (const auto& [a, expected] : cases)
    EXPECT_EQ(std::bit_cast<uint64_t>(determinant(a)), std::bit_cast<uint64_t>(expected)) << testing::PrintToString(a);
  // A closed form multiplies infinity by zero and lets the NaN through, where the elimination
  // would give zero for a NaN pivot.
  EXPECT_TRUE(std::isnan(determinant(diagonalOf({INFINITY, 0, 1}))));
}

TEST(Determinant, TakesRowsThatOverlap) {
  // With both strides at 8 bytes, element (i, j) is number i + j, so five squares make up the
  // whole matrix. Its determinant is 20 - 28 = -8.
  const Picture<double> elements(5, 1, tight, [](int i, int) { return i * i; }), result(1);
  double unused;
  // Order 3 needs no buffer, but a null pointer would be refused.
  EXPECT_EQ(Det_m_64f(elements.data(), 8, 8, 3, &unused, result.data()), StatusOk);
  EXPECT_EQ(result(0), plainExpansion({{0, 1, 4}, {1, 4, 9}, {4, 9, 16}}));
}

TEST(Determinant, ChecksItsArgumentsInOrder) {
  const Picture<double> memory(9);
  double* const p = memory.data();
  for (const int n : {0, 3}) {
    EXPECT_EQ(Det_m_64f(nullptr, 24, 8, n, p, p), StatusNullPointer);
    EXPECT_EQ(Det_m_64f(p, 24, 8, n, nullptr, p), StatusNullPointer);
    EXPECT_EQ(Det_m_64f(p, 24, 8, n, p, nullptr), StatusNullPointer);
  }
  for (const int n : {0, INT32_MIN}) EXPECT_EQ(Det_m_64f(p, 4, 8, n, p, p), StatusBadSize);
  // Zero and negative strides are refused, and so are 4 and 25, which are no multiples of the
  // element size.
  for (const int32_t stride : {0, -8, 4, 25}) {
    EXPECT_EQ(Det_m_64f(p, stride, 8, 3, p, p), StatusBadMatrixStride);
    EXPECT_EQ(Det_m_64f(p, 24, stride, 3, p, p), StatusBadMatrixStride);
  }
  EXPECT_TRUE(isUntouched(memory));
}

}  // namespace
}  // namespace tessel::VARIANT
