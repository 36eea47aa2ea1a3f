/*
 * Runs the exported determinant and symmetric eigenvalue functions on one constant matrix, with
 * the steps between its rows and elements given in bytes.
 */
#include "support/support.h"

namespace tessel::test {
namespace {

constexpr double Symmetric[3][3] = {{2, 1, 0}, {1, 2, 0}, {0, 0, 5}};
constexpr int32_t Down = sizeof Symmetric[0], Across = sizeof(double);

TEST(Matrix, Determinant) {
  double buffer[5], result;
  EXPECT_EQ(tessel41qovmDet_m_64f(Symmetric[0], Down, Across, 3, buffer, &result), StatusOk);
  EXPECT_EQ(result, 15);
  // Size 2 takes the upper left block alone: 2 * 2 - 1 * 1 = 3.
  EXPECT_EQ(tessel41qovmDet_m_64f(Symmetric[0], Down, Across, 2, buffer, &result), StatusOk);
  EXPECT_EQ(result, 3);
}

TEST(Matrix, EigenvaluesAndVectors) {
  double buffer[9];
  const Picture<double> values(3), vectors(3, 3);
  ASSERT_EQ(tessel41qovmEigenValuesVectorsSym_m_64f(Symmetric[0], Down, Across, buffer, vectors.data(), Down, Across,
                                                    values.data(), 3),
            StatusOk);
  // Eigenvectors are the columns, for 5, 3 and 1 in turn. Their negatives would be eigenvectors
  // too, so the signs are part of what is tested.
  const double c = std::sqrt(0.5), expected[3][3] = {{0, -c, c}, {0, -c, -c}, {1, 0, 0}};
  EXPECT_TRUE(matches(
      values, [](int k, int) { return 5 - 2 * k; }, 1e-14));
  EXPECT_TRUE(matches(
      vectors, [&](int k, int i) { return expected[i][k]; }, 1e-14));
}

}  // namespace
}  // namespace tessel::test
