/*
 * Convolves and correlates small float images through the exported functions and compares the
 * results with answers known beforehand.
 */
#include "support/support.h"

namespace tessel::test {
namespace {

TEST(Convolution, MultipliesPolynomials) {
  // The first row stands for (1 + 2t)(1 + 10t) = 1 + 12t + 20t^2, the second for (3 + 4t)(1 +
  // 10t).
  const float a[] = {1, 2, 3, 4}, b[] = {1, 10}, expected[2][3] = {{1, 12, 20}, {3, 34, 40}};
  const Picture<float> dst(3, 2, odd);
  ASSERT_EQ(tessel41qoviConvFull_32f_C1R(a, 8, {2, 2}, b, 8, {2, 1}, dst.data(), dst.step()), StatusOk);
  EXPECT_TRUE(matches(dst, [&](int x, int y) { return expected[y][x]; }));
}

TEST(Correlation, FindsWhereTheTemplateWasCutOut) {
  const auto image = Random().picture<float>(60, 50, odd);
  for (const auto correlate : {tessel41qoviCrossCorrSame_Norm_32f_C1R, tessel41qoviCrossCorrSame_NormLevel_32f_C1R}) {
    const Picture<float> dst(60, 50);
    const Status status = inHostileHost([&] {
      return correlate(image.data(), image.step(), image.size(), image.data(30, 10), image.step(), {20, 17}, dst.data(),
                       dst.step());
    });
    ASSERT_EQ(status, StatusOk);
    // The match shows at the template's middle, 10 right and 8 down from the corner (30, 10) where
    // it was cut.
    EXPECT_NEAR(dst(40, 18), 1, 1e-5);
    EXPECT_TRUE(matches(
        dst, [](int x, int y) { return x == 40 && y == 18; }, 0.3));
  }
}

}  // namespace
}  // namespace tessel::test
