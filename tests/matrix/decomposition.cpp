/*
 * Tests EigenValuesVectorsSym_m_64f in two ways that complement each other. Call runs the routine
 * once and keeps its status, values and vectors. Its expectBitsOf compares them bit by bit with
 * plain::decompose or with literal results, while errorOf measures how well they meet the
 * definition of eigenvectors, without any reference. Random input comes from symmetric, which
 * fills a matrix through a Kind that supplies one element at a time. The other tests use matrices
 * chosen for one difficulty each, such as overflow, repeated values or elements of very different
 * size.
 */
#include <cfloat>
#include <numbers>
#include <numeric>

#include "core/arithmetic.h"
#include "matrix/plain_decomposition.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// A call in a hostile host, with a buffer of exactly the promised size.
struct Call {
  // The buffer has n * n elements, and none for order 1. The source is compared with the matrix
  // afterwards, because the routine must leave it unchanged.
  explicit Call(const Square& a, Storage from = ByRows, Storage to = ByRows)
      : values(a.size(), 1, from.placement), vectors(a.size(), to) {
    const int n = a.size();
    const StoredSquare src(a, from);
    const Picture<double> buffer(n > 1 ? n * n : 0, 1, to.placement);
    status = inHostileHost([&] {
      return EigenValuesVectorsSym_m_64f(src.data(), src.stride1(), src.stride2(), buffer.data(), vectors.data(),
                                         vectors.stride1(), vectors.stride2(), values.data(), n);
    });
    EXPECT_TRUE(src.holds(a));
  }

  // The expected result must hold n values and vectors, and plain::decompose returns none when it
  // does not converge. A different status ends the comparison early. As bits are compared, 0.0 and
  // -0.0 count as different.
  void expectBitsOf(const Decomposed& expected) const {
    ASSERT_EQ(status, expected.status);
    EXPECT_TRUE(matchesBits(values, [&](int k, int) { return expected.values[k]; }));
    EXPECT_TRUE(vectors.holds(expected.vectors));
  }

  Picture<double> values;
  StoredSquare vectors;
  Status status;
};

// The largest error of A v = value v, against the largest value, and of the vectors' products with each other.
double errorOf(const Square& a, const Call& call) {
  const int n = a.size();
  // The first index of the picture is the column, so v(k, i) is component i of vector k.
  const Picture<double>& v = call.vectors.picture();
  // The values are sorted, for order 2 by magnitude and from order 3 on by value, so the largest
  // magnitude stands at one end. DBL_MIN keeps the divisions defined when they are all zero.
  const double size = std::max({std::abs(call.values(0)), std::abs(call.values(n - 1)), DBL_MIN});
  double error = 0;
  for (int k = 0; k < n; ++k)
    for (int i = 0; i < n; ++i) {
      // Both sums start at minus the wanted outcome, so that only the error is left. For the
      // products that outcome is 1 where a vector meets itself and 0 elsewhere.
      double residue = -call.values(k) * v(k, i), product = -(i == k);
      for (int j = 0; j < n; ++j) residue += a[i][j] * v(k, j);
      for (int j = 0; j < n; ++j) product += v(i, j) * v(k, j);
      // Comparisons with a NaN are false, so std::max would drop it and the result would pass.
      if (std::isnan(residue)) return INFINITY;
      error = std::max({error, std::abs(residue / size), std::abs(product)});
    }
  return error;
}

// A singular matrix is a success too, since from order 3 on its values and vectors are still
// delivered and have to be right.
testing::AssertionResult isDecomposed(const Square& a, double tolerance) {
  const Call call(a);
  const double error = errorOf(a, call);
  if (call.status != StatusNoConvergence && error < tolerance) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "status " << call.status << ", error " << error << " for "
                                     << testing::PrintToString(a);
}

using Kind = double (*)(Random&, int i, int j);

constexpr Kind dense = [](Random& random, int, int) { return random.real(-1, 1); };

// The others skip reflections, fall apart into blocks, and have equal values and zeros of both signs.
constexpr Kind kinds[] = {
    dense,
    [](Random& random, int, int) { return random.between(0, 4) ? 0.0 : random.between(-2, 2); },
    [](Random& random, int i, int j) { return i / 3 == j / 3 ? random.real(-9, 9) : 0; },
    [](Random& random, int i, int j) { return i - j > 1 ? 0 : random.real(-1, 3); },
    [](Random& random, int i, int j) { return std::ldexp(random.real(0.5, 1), -3 * (i + j)); },
    [](Random&, int, int) { return 1.0; },
    [](Random& random, int i, int j) { return i == j ? random.between(-3, 3) : random.real(-1e-9, 1e-9); },
};

// Draws one number for each pair and mirrors it, because a second draw would differ. A Kind is
// thus called with i >= j only, and the one that tests i - j > 1 gives a tridiagonal matrix.
Square symmetric(int n, Kind kind, Random& random) {
  const Square lower = squareOf(n, [&](int i, int j) { return j <= i ? kind(random, i, j) : 0; });
  return squareOf(n, [&](int i, int j) { return lower[std::max(i, j)][std::min(i, j)]; });
}

TEST(Decomposition, HasTheBitsOfThePlainAlgorithm) {
  const DefaultArithmetic forTheReference;
  Random random;
  for (const int n : {3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 19, 23, 26, 41})
    for (const Kind& kind : kinds) {
      SCOPED_TRACE(testing::Message() << "order " << n << ", kind " << &kind - kinds);
      const Square a = symmetric(n, kind, random);
      // Source and vectors get their storage independently of each other, and the bits must depend
      // on neither.
      Call(a, random.oneOf(Storages), random.oneOf(Storages)).expectBitsOf(plain::decompose(a));
    }
  const Square large = symmetric(80, dense, random);
  Call(large).expectBitsOf(plain::decompose(large));
}

TEST(Decomposition, HasThoseBitsAtItsThresholds) {
  const DefaultArithmetic forTheReference;
  const Square cases[] = {
      {{1, 0x1p-51, 0}, {0x1p-51, 2, 0}, {0, 0, 3}},       // the largest negligible coupling
      {{1, 0x1p-50, 0}, {0x1p-50, 2, 0}, {0, 0, 3}},       // and one that is not
      {{1, -0x1p-52, 1}, {-0x1p-52, 2, 0}, {1, 0, 3}},     // too small to give the reflection its sign
      {{1, -2, 0}, {-2, 3, 4}, {0, 4, -1}},                // ends of equal magnitude
      {{0x1p-8, 0, 1e-9}, {0, 1e-3, 0}, {1e-9, 0, 2e-3}},  // just too large to be scaled
      diagonalOf({0x1p-52, 1, 1}),                         // just singular
      diagonalOf({0x1p-51, 1, 1}),                         // just regular
      diagonalOf({0, 0, 0}),                               // no magnitude to scale by
      {{1, 2, 3}, {2.5, 4, 5}, {3.5, 5.5, 6}},             // both triangles count
  };
  for (const Square& a : cases) {
    SCOPED_TRACE(&a - cases);
    Call(a).expectBitsOf(plain::decompose(a));
  }
}

// A reflection is skipped where it would remove no more than the root of the tolerance.
TEST(Decomposition, FindsEigenvectorsOfEveryKind) {
  // The reference skips a reflection when the squares below the coupling sum to at most 2^-52,
  // which can neglect an element of up to 2^-26, about 1.5e-8. Hence the bound of 1e-7 here, where
  // other tests ask for 1e-12 or less.
  Random random;
  for (const int n : {3, 4, 5, 8, 13, 26})
    for (const Kind& kind : kinds) EXPECT_TRUE(isDecomposed(symmetric(n, kind, random), 1e-7));
}

// Exact zeros make a few in a thousand of these fall apart in the middle of a sweep.
TEST(Decomposition, FindsEigenvectorsOfSmallWholeNumbers) {
  EXPECT_TRUE(isDecomposed({{1, 0, -1, 1}, {0, -2, 0, 0}, {-1, 0, 1, 1}, {1, 0, 1, -1}}, 1e-14));

  constexpr Kind adjacency = [](Random& random, int i, int j) { return i == j ? 0.0 : random.between(0, 1); };
  constexpr Kind signs = [](Random& random, int, int) { return double(random.between(-1, 1)); };
  Random random;
  // ASSERT stops at the first failure, where EXPECT could print up to 3000 matrices.
  for (int turn = 0; turn < 1500; ++turn) {
    ASSERT_TRUE(isDecomposed(symmetric(4 + turn % 2, signs, random), 1e-7));
    ASSERT_TRUE(isDecomposed(symmetric(6, adjacency, random), 1e-7));
  }
}

TEST(Decomposition, FindsEigenvectorsAtEveryScale) {
  Random random;
  for (const int n : {3, 4, 9})
    for (const double scale : {1e100, 1.0, 1e-3, 1e-9, 1e-200, 1e-305}) {
      const Square unscaled = symmetric(n, dense, random);
      const Square a = squareOf(n, [&](int i, int j) { return unscaled[i][j] * scale; });
      const Call call(a);
      // The product of the values, which decides about singularity, shrinks with the power n of
      // the scale: 1e-3 gives 1e-12 at order 4, still regular, but 1e-27 at order 9.
      EXPECT_EQ(call.status, std::pow(scale, n) > 1e-15 ? StatusOk : StatusSingularMatrix);
      EXPECT_LT(errorOf(a, call), 1e-12) << "order " << n << ", scale " << scale;
    }
  // The trace is only 2^-53 while both values are near 2^-25. Taking it for zero would shift a
  // value by 2^-54, a relative error of about 2e-9.
  const Square smallTrace = diagonalOf({0x1p-25 + 0x1p-53, -0x1p-25});
  EXPECT_LT(errorOf(smallTrace, Call(smallTrace)), 1e-12);
}

TEST(Decomposition, KeepsSmallElementsNextToLargeOnes) {
  // With 1e5 and 1e-7 the determinant is -1e5 * 1e-14 = -1e-9, small but regular. Losing the 1e-7
  // beside a largest value of about 2e5 would be an error of 5e-13, which the bound of 1e-14 still
  // catches.
  for (const auto& [large, small] : {std::pair{1e9, 5.0}, {1e5, 1e-7}}) {
    const Square a{{large, large, small}, {large, large, 0}, {small, 0, small}};
    const Call call(a);
    EXPECT_EQ(call.status, StatusOk);
    EXPECT_LT(errorOf(a, call), 1e-14) << large;
  }
}

TEST(Decomposition, ConvergesWhenASweepEndsOnATinyValue) {
  const Square a{{2, 0, 3}, {0, 5, 8}, {3, 8, 0}};
  const Call call(a);
  EXPECT_EQ(call.status, StatusOk);
  EXPECT_LT(errorOf(a, call), 1e-14);
}

TEST(Decomposition, ConvergesForLargeValuesThatRepeat) {
  for (const double scale : {1e5, 1e9})
    for (int n = 3; n <= 16; ++n) {
      // This is 9 * scale times the identity plus a matrix of equal elements: the value 9 * scale
      // occurs n - 1 times, and (9 + n) * scale once. Near 1e10 neighbouring doubles are 2^-19
      // apart, far more than the absolute 2^-51 to which the reference reduces a coupling.
      const Square a = squareOf(n, [=](int i, int j) { return i == j ? 10 * scale : scale; });
      const Call call(a);
      ASSERT_EQ(call.status, StatusOk) << "order " << n << ", scale " << scale;
      EXPECT_LT(errorOf(a, call), 1e-14);
    }
}

// The projection onto the first half of the cosine basis. Its many zero values drown in the rounding of the others.
TEST(Decomposition, ConvergesForALargeProjector) {
  constexpr int n = 64;
  const Square basis = squareOf(n, [](int i, int k) { return std::cos(std::numbers::pi / n * (i + 0.5) * (k + 0.5)); });
  const Square projector = squareOf(n, [&](int i, int j) {
    // The factor 2 / n makes the basis orthonormal, so exact arithmetic would give 32 values of
    // 4e9 and 32 zeros.
    return 4e9 * 2 / n * std::inner_product(basis[i].begin(), basis[i].begin() + n / 2, basis[j].begin(), 0.0);
  });
  EXPECT_TRUE(isDecomposed(projector, 1e-7));
}

TEST(Decomposition, GivesKnownResults) {
  constexpr double c = 0.7071067811865475;  // 1 / sqrt(2), rounded twice
  // Column k of the vectors belongs to value k. Order 1 accepts a zero as regular. Order 2 ignores
  // the NaN below the diagonal, so only the upper element is read there. In order 3 a NaN on the
  // diagonal stays in front, as nothing compares greater than it.
  const std::pair<Square, Decomposed> cases[] = {
      {diagonalOf({0}), {StatusOk, {0}, diagonalOf({1})}},
      {diagonalOf({1, 1}), {StatusOk, {1, 1}, {{-0.0, -1}, {1, -0.0}}}},
      {diagonalOf({2, 1}), {StatusOk, {2, 1}, {{-1, 0}, {-0.0, -1}}}},
      {diagonalOf({-3, -1}), {StatusOk, {-3, -1}, {{-1, -0.0}, {0, -1}}}},
      {{{0, 1}, {1, 0}}, {StatusOk, {1, -1}, {{c, -c}, {c, c}}}},
      {{{-1, 2}, {NAN, -1}}, {StatusOk, {-3, 1}, {{c, c}, {-c, c}}}},
      {diagonalOf({1, 2, 3}), {StatusOk, {3, 2, 1}, {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}}},
      {diagonalOf({NAN, 2, 3}), {StatusOk, {NAN, 3, 2}, {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}}}},
  };
  for (const auto& [a, expected] : cases) {
    SCOPED_TRACE(testing::PrintToString(a));
    Call(a, ByColumns, Spaced).expectBitsOf(expected);
  }
}

TEST(Decomposition, FindsEigenvectorsOfOrder2WithTheLargerMagnitudeFirst) {
  Random random;
  for (int turn = 0; turn < 50; ++turn) {
    const Square a = symmetric(2, dense, random);
    const Call call(a);
    EXPECT_LT(errorOf(a, call), 1e-14);
    EXPECT_GE(std::abs(call.values(0)), std::abs(call.values(1)));
  }
}

TEST(Decomposition, FindsBothValuesOfOrder2WhereSquaresOverflow) {
  const std::pair<Square, Numbers> cases[] = {
      {{{1e160, 1}, {1, 2}}, {1e160, 2}},
      {diagonalOf({1e-300, -1e300}), {-1e300, 1e-300}},
      {{{2e200, 1e200}, {1e200, 2e200}}, {3e200, 1e200}},
      {{{2e154, 1e153}, {1e153, 2e154}}, {2.1e154, 1.9e154}},  // only the determinant overflows
      {{{9e307, 12e307}, {12e307, -9e307}}, {15e307, -15e307}},
  };
  for (const auto& [a, values] : cases) {
    const Call call(a);
    ASSERT_EQ(call.status, StatusOk);
    EXPECT_LT(errorOf(a, call), 1e-14);
    // errorOf weighs errors against the largest value, so a wrong 2 beside 1e160 would go
    // unnoticed there. The ratio judges both values on their own scale.
    for (const int k : {0, 1}) EXPECT_NEAR(call.values(k) / values[k], 1, 1e-14) << values[k];
  }
  // Both products of the determinant overflow, yet their difference is exactly zero and has to be
  // reported as such.
  EXPECT_EQ(Call({{1e200, 1e200}, {1e200, 1e200}}).status, StatusSingularMatrix);
}

TEST(Decomposition, ReportsWhatItCannotDo) {
  // The determinant is exactly 2^-52, which still counts as singular. Unlike the larger orders,
  // order 2 then writes nothing.
  const Call singular({{1, 1}, {1, 1 + 0x1p-52}});
  EXPECT_EQ(singular.status, StatusSingularMatrix);
  EXPECT_TRUE(isUntouched(singular.values));
  EXPECT_TRUE(isUntouched(singular.vectors.picture()));

  // In the reference a NaN coupling does not pass as negligible, so the sweeps run into their
  // limit.
  for (const double x : {double(NAN), double(INFINITY)})
    EXPECT_EQ(Call({{1, x, 0}, {x, 2, 0}, {0, 0, 3}}).status, StatusNoConvergence);
}

// The x87 unit may get by, with the wider exponents of its registers.
TEST(Decomposition, ReportsNoSuccessAfterASquareHasOverflowed) {
  // In the first matrix the square of 1e200 overflows. In the second the square of 1e154 still
  // fits, and only its double, 2e308, does not.
  for (const Square& a :
       {Square{{1e200, 1, 1}, {1, 2, 1e200}, {1, 1e200, 0}}, {{1, 0, 1e154}, {0, 2, 0}, {1e154, 0, 3}}}) {
    const Call call(a);
    EXPECT_TRUE(call.status == StatusNoConvergence || errorOf(a, call) < 1e-12) << testing::PrintToString(a);
  }
}

TEST(Decomposition, ChecksItsArgumentsInOrder) {
  const Picture<double> memory(9);
  double* const p = memory.data();
  const auto decompose = EigenValuesVectorsSym_m_64f;
  // An order of 0 goes along with the null pointers, which shows that they are reported before the
  // size. The size in turn is reported before the source stride of 4.
  EXPECT_EQ(decompose(nullptr, 4, 8, p, p, 24, 8, p, 0), StatusNullPointer);
  EXPECT_EQ(decompose(p, 4, 8, nullptr, p, 24, 8, p, 0), StatusNullPointer);
  EXPECT_EQ(decompose(p, 4, 8, p, nullptr, 24, 8, p, 0), StatusNullPointer);
  EXPECT_EQ(decompose(p, 4, 8, p, p, 24, 8, nullptr, 0), StatusNullPointer);
  EXPECT_EQ(decompose(p, 4, 8, p, p, 24, 8, p, 0), StatusBadSize);
  EXPECT_EQ(decompose(p, -24, 8, p, p, 24, 8, p, 3), StatusBadMatrixStride);
  EXPECT_EQ(decompose(p, 24, 8, p, p, 24, 12, p, 3), StatusBadMatrixStride);
  EXPECT_TRUE(isUntouched(memory));
}

}  // namespace
}  // namespace tessel::VARIANT
