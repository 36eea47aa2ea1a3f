// Sums, and arithmetic element by element.
#include <array>

#include "correlation/elementwise/arithmetic.h"
#include "correlation/statistics/sums.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

template <class T>
using SumKernel = void (*)(const T*, int32_t, int32_t, int32_t, double*);

// The kernels are those for C1, C3, C4 and AC4. Elements are whole numbers, whose sums are exact in any order.
template <class T>
void checkSums(std::array<SumKernel<T>, 4> kernels, int lowest, int highest, int longRow) {
  Random random;
  for (int layout = 0; layout < 4; ++layout) {
    // AC4 has four samples in a pixel but only three sums.
    const int samples = std::array{1, 3, 4, 4}[layout], channels = std::array{1, 3, 4, 3}[layout];
    const auto check = [&](int width, int height, int low, int high) {
      // Has four slots for every layout. With AC4 the fourth gathers the samples to be left out
      // and is never compared.
      int64_t expected[4] = {};
      // Filling the image also adds up the expected sums, so the two cannot drift apart. Equal
      // bounds give a constant image without drawing a number.
      const Picture<T> image(width * samples, height, placement(width), [&](int x, int) {
        const int value = low == high ? low : random.between(low, high);
        expected[x % samples] += value;
        return value;
      });
      const Picture<double> sums(channels, 1, odd);
      inHostileHost([&] { kernels[layout](image.data(), image.step(), width, height, sums.data()); });
      EXPECT_TRUE(matches(sums, [&](int c, int) { return expected[c]; })) << "layout " << layout << ", width " << width;
    };
    // Short widths cover all remainders of a vector loop, with one to three rows in turn.
    for (int width = 1; width < 140; ++width) check(width, 1 + width % 3, lowest, highest);
    // longRow counts samples, not pixels: 30000 makes 7500 pixels of four samples. Constant
    // extremes drive every partial sum the same way, as random numbers of both signs would not.
    for (const int extreme : {lowest, highest}) check(longRow / samples, 3, extreme, extreme);
  }
}

// Three long rows fill the narrow sums of all layouts more than once.
TEST(Sums, AreExact) {
  checkSums<uint8_t>({ImageSumKernel_8u_C1, ImageSumKernel_8u_C3, ImageSumKernel_8u_C4, ImageSumKernel_8u_AC4}, 0, 255,
                     30000);
  // 66000 times -32768 is -2162688000, which is beyond 32 bits. The row grows with the lanes so
  // that each one's share stays that large.
  checkSums<int16_t>({ImageSumKernel_16s_C1, ImageSumKernel_16s_C3, ImageSumKernel_16s_C4, ImageSumKernel_16s_AC4},
                     INT16_MIN, INT16_MAX, 66000 * std::max(2, lanes<int16_t>));
  // 0xffffff is 2^24 - 1, so float holds every element exactly, and the sums stay far below 2^53,
  // up to which double holds all integers.
  checkSums<float>({ImageSumKernel_32f_C1, ImageSumKernel_32f_C3, ImageSumKernel_32f_C4, ImageSumKernel_32f_AC4},
                   -0xffffff, 0xffffff, 1000);
}

TEST(Statistics, AreInDoublePrecisionWhateverTheHint) {
  // One element is 2^25 and the other 73 are 1. Floats near 2^25 are 4 apart, so a sum kept in
  // float would lose each 1 added to it.
  const Picture<float> image(37, 2, odd, [](int x, int y) { return x + y ? 1 : 1 << 25; });
  for (const int hint : {0, 2}) {
    double sum, mean, norm;
    ASSERT_EQ(ImageSum32f(image.data(), image.step(), 37, 2, &sum, hint), StatusOk);
    // Starts at the last row and steps backwards, so a negative step must be accepted here.
    ASSERT_EQ(ImageMean32f(image.data(0, 1), -image.step(), 37, 2, &mean, hint), StatusOk);
    ASSERT_EQ(ImageL2Norm32f(image.data(), image.step(), 37, 2, &norm, hint), StatusOk);
    EXPECT_EQ(sum, 0x1p25 + 73);
    EXPECT_DOUBLE_EQ(mean, sum / 74);
    EXPECT_DOUBLE_EQ(norm, std::sqrt(0x1p50 + 73));
  }
}

TEST(AtFullSpeed, MeanCountsMorePixelsThan32BitsCan) {
  const Picture<float> row(1 << 12, 1, tight, [](int, int) { return 3; });
  double mean;
  // Step 0 reads the same row 2^19 times. With 2^12 pixels in it that makes 2^31, one more than
  // int32_t can hold, without the memory for such an image.
  ASSERT_EQ(ImageMean32f(row.data(), 0, row.width(), 1 << 19, &mean, 2), StatusOk);
  EXPECT_EQ(mean, 3);
}

TEST(Arithmetic, RoundsEveryElementOnce) {
  Random random;
  const float value = 0.3f;
  for (int width = 1; width < 30; ++width) {
    // src keeps the original numbers, from which results are worked out after dst has been
    // overwritten in place.
    const auto src = random.picture<float>(width, 2, placement(width)), dst = src.copy(odd);
    ASSERT_EQ(inHostileHost([&] { return SubConst32f(value, dst.data(), dst.step(), width, 2); }), StatusOk);
    ASSERT_TRUE(matches(dst, [&](int x, int y) { return asStored(src(x, y) - value); }));
    ASSERT_EQ(MulConst32f(src.data(), src.step(), value, dst.data(), dst.step(), width, 2), StatusOk);
    ASSERT_TRUE(matches(dst, [&](int x, int y) { return asStored(src(x, y) * value); }));

    auto den = random.picture<float>(width, 2);
    const bool hasZero = width % 3;
    // A NaN is not a zero: it must give a NaN quotient and no warning by itself.
    den.set(0, 0, NAN);
    // The zero goes into the second row, so it never replaces the NaN in the first. Its sign
    // changes with the width, as both zeros must count.
    if (hasZero) den.set(random.between(0, width - 1), 1, width % 2 ? 0.0f : -0.0f);
    const auto quotients = src.copy(odd);
    ASSERT_EQ(inHostileHost(
                  [&] { return SafeDivide32f(den.data(), den.step(), quotients.data(), quotients.step(), width, 2); }),
              hasZero ? WarningZeroDenominator : StatusOk);
    // A zero of either sign below gives positive zero, whatever the numerator.
    ASSERT_TRUE(matchesBits(quotients, [&](int x, int y) { return den(x, y) == 0 ? 0 : src(x, y) / den(x, y); }));
  }
}

TEST(StatisticsAndArithmetic, CheckPointersSizesAndSomeSteps) {
  const Picture<float> image(1);
  const Picture<double> result(1);
  float* const pixel = image.data();
  for (const auto statistic : {ImageSum32f, ImageMean32f, ImageL2Norm32f}) {
    // The width is 0 as well, so this also fixes the order: pointers are checked before sizes.
    EXPECT_EQ(statistic(nullptr, 0, 0, 1, result.data(), 2), StatusNullPointer);
    EXPECT_EQ(statistic(pixel, 0, 0, 1, nullptr, 2), StatusNullPointer);
    EXPECT_EQ(statistic(pixel, 0, 1, 0, result.data(), 2), StatusBadSize);
  }
  // The norm refuses step 0, which the mean accepts in the test above.
  EXPECT_EQ(ImageL2Norm32f(pixel, 0, 1, 1, result.data(), 2), StatusBadStep);
  EXPECT_EQ(SubConst32f(1, nullptr, 4, 0, 1), StatusNullPointer);
  EXPECT_EQ(SubConst32f(1, pixel, 4, 0, 1), StatusBadSize);
  EXPECT_EQ(MulConst32f(pixel, 4, 2, nullptr, 4, 0, 1), StatusNullPointer);
  EXPECT_EQ(MulConst32f(pixel, 4, 2, pixel, 4, 1, -1), StatusBadSize);
  // Unlike the other two, this one takes a size below 1 as nothing to do and reports success.
  EXPECT_EQ(SafeDivide32f(pixel, 4, pixel, 4, -1, 1), StatusOk);
  EXPECT_TRUE(isUntouched(image) && isUntouched(result));
}

}  // namespace
}  // namespace tessel::VARIANT
