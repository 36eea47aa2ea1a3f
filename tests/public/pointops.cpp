/*
 * Puts a few pixels through the exported histograms, look-up tables and bit expansion. Templates
 * take the exported function as an argument, so that different pixel types share one set of pixels
 * and expected results.
 */
#include <array>

#include "support/support.h"

namespace tessel::test {
namespace {

using Bins = std::array<int32_t, 2>;

template <class T, class Export>
Bins evenHistogramOfFour(Export histogram) {
  // Levels 0, 5 and 10 make the bins 0 to 4 and 5 to 9. Pixel 10 equals the last level and is not
  // counted.
  const T pixels[] = {1, 5, 9, 10};
  Bins bins;
  int32_t levels[3];
  EXPECT_EQ(histogram(pixels, 2 * sizeof(T), {2, 2}, bins.data(), levels, 3, 0, 10), StatusOk);
  EXPECT_EQ(levels[1], 5);
  return bins;
}

TEST(PointOperations, Histograms) {
  EXPECT_EQ(evenHistogramOfFour<uint8_t>(tessel41qoviHistogramEven_8u_C1R), Bins({1, 2}));
  EXPECT_EQ(evenHistogramOfFour<uint16_t>(tessel41qoviHistogramEven_16u_C1R), Bins({1, 2}));
  EXPECT_EQ(evenHistogramOfFour<int16_t>(tessel41qoviHistogramEven_16s_C1R), Bins({1, 2}));

  // Two pixels of four samples, the fourth without a histogram. The first channel holds 1 and 2,
  // both below 5, hence {2, 0}.
  const uint8_t colours[] = {1, 1, 7, 0, 2, 8, 9, 0};
  Bins bins[3];
  int32_t levels[3][3], counts[] = {3, 3, 3}, lower[] = {0, 0, 0}, upper[] = {10, 10, 10};
  int32_t* pHist[] = {bins[0].data(), bins[1].data(), bins[2].data()};
  int32_t* pLevels[] = {levels[0], levels[1], levels[2]};
  EXPECT_EQ(tessel41qoviHistogramEven_8u_AC4R(colours, 8, {2, 1}, pHist, pLevels, counts, lower, upper), StatusOk);
  EXPECT_TRUE(bins[0] == Bins({2, 0}) && bins[1] == Bins({1, 1}) && bins[2] == Bins({0, 2}));

  const float floats[] = {0.5f, NAN, 1, 1.5f}, floatLevels[] = {0, 1, 2};
  const auto range = [&] { return tessel41qoviHistogramRange_32f_C1R(floats, 16, {4, 1}, pHist[0], floatLevels, 3); };
  EXPECT_EQ(inHostileHost(range), StatusOk);
  // NaN falls in no bin, and 1 belongs to the bin that it opens.
  EXPECT_EQ(bins[0], Bins({1, 2}));
}

template <class T, class Knot>
void checkLookUp(Status (*lookUp)(T*, int32_t, ImageSize, const Knot*, const Knot*, int32_t)) {
  const Knot levels[] = {10, 20}, values[] = {100, 200};
  std::array<T, 4> pixels = {9, 10, 13, 20};
  EXPECT_EQ(inHostileHost([&] { return lookUp(pixels.data(), 2 * sizeof(T), {2, 2}, values, levels, 2); }), StatusOk);
  // The line rises by 10 per level, so 13 gives 100 + 3 * 10. Pixel 9 is below the first level and
  // 20 is on the last, so both stay.
  EXPECT_EQ(pixels, (std::array<T, 4>{9, 100, 130, 20}));
}

TEST(PointOperations, LookUpTables) {
  checkLookUp(tessel41qoviLUT_Linear_8u_C1IR);
  checkLookUp(tessel41qoviLUT_Linear_16u_C1IR);
  checkLookUp(tessel41qoviLUT_Linear_16s_C1IR);
  checkLookUp(tessel41qoviLUT_Linear_32f_C1IR);
}

TEST(PointOperations, PackedBits) {
  // In binary 0001 0100: bits 3, 4 and 5, counted from the highest, are 1, 0 and 1.
  const uint8_t bits = 0x14;
  std::array<uint8_t, 3> pixels;
  EXPECT_EQ(tessel41qoviConvert_1u8u_C1R(&bits, 1, 3, pixels.data(), 3, {3, 1}), StatusOk);
  EXPECT_EQ(pixels, (std::array<uint8_t, 3>{255, 0, 255}));
}

}  // namespace
}  // namespace tessel::test
