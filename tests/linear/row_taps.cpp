/*
 * Checks the row and column filter kernels, and the packing of their sums into pixels, against
 * plain scalar formulas written as lambdas. A test builds its pictures, hands raw pointers and
 * counts to a kernel, and then compares the destination with the formula through matches or
 * matchesBits. Where floats are summed, small whole numbers keep the sums exact, so the formula
 * need not follow the kernel's order of additions; one test uses tenths instead, because rounding
 * is its subject. The ScalePack tests also change the rounding mode of the thread and set it back
 * before they compare.
 */
#include "filter/linear/row_taps.h"

#include <cfenv>

#include "filter/linear/scale_pack.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

constexpr int Counts[] = {1, 3, 7, 13, 24, 95};

class RowTaps : public testing::Test {
 protected:
  Random random;

  // Whole numbers, so that the order of additions does not show.
  Picture<float> smallFloats(int width, int height = 1, Placement where = tight) {
    return {width, height, where, [&](int, int) { return random.between(-9, 9); }};
  }

  template <class T>
  struct FloatForm {
    void (*single)(const T*, float*, int, const float*, int, int);
    void (*dual)(const T*, float*, float*, int, const float*, const float*, int, int);
    int samples;
  };

  // Runs the single and the dual kernel on one source and compares three rows of sums: row 0 from
  // the single one, rows 1 and 2 from the dual one. The parameter unit is the factor between a
  // whole product and its sum, 65536 for 16s and 1 otherwise. The largest sum, 8 taps of 9 times
  // 65535 plus 99, is 4718619 units and so below 2^24, where a float is still exact.
  template <class T>
  void checkFloatTaps(double unit, std::initializer_list<FloatForm<T>> forms) {
    for (const auto& [single, dual, samples] : forms)
      for (int turn = 0; const int count : Counts) {
        // Over the six counts the taps run from 3 to 8, and kernelRow goes twice through 0, 1 and
        // 2.
        const int tapCount = 3 + turn, kernelRow = turn++ % 3;
        // The source ends at the last element that is needed: 7 sums of 5 taps that are 3 samples
        // apart read 7 + 3 * 4 = 19.
        const auto src = random.picture<T>(count + samples * (tapCount - 1), 1, placement(count));
        const auto taps = smallFloats(tapCount, 2);
        const Picture<float> before(count, 3, odd, [&](int, int) { return random.between(-99, 99) * unit; });
        const auto sums = before.copy(odd);
        single(src.data(), sums.data(), count, taps.data(), tapCount, kernelRow);
        dual(src.data(), sums.data(0, 1), sums.data(0, 2), count, taps.data(0, 1), taps.data(), tapCount, kernelRow);
        const auto expected = [&](int x, int y) {
          // Row 0 starts afresh when kernelRow is 0, and row 2 when it is 1, as if the second
          // output of the dual call were one kernel row behind the first. Otherwise the sums add
          // to what was there.
          const bool grows[] = {kernelRow != 0, true, kernelRow != 1};
          double sum = grows[y] ? before(x, y) : 0;
          // Rows 0 and 2 use the first row of taps and row 1 the second, as the pointers in the
          // dual call are given in that order.
          for (int k = 0; k < tapCount; ++k) sum += unit * src(x + k * samples) * taps(k, y % 2);
          return sum;
        };
        EXPECT_TRUE(matches(sums, expected)) << samples << " samples, count " << count;
      }
  }
};

TEST_F(RowTaps, FloatSumsStartOrGrow) {
  checkFloatTaps<uint8_t>(1, {{FilterRowTaps_8u32f, FilterRowTapsDual_8u32f, 1},
                              {FilterRowTaps_8u32f_C3, FilterRowTapsDual_8u32f_C3, 3},
                              {FilterRowTaps_8u32f_C4, FilterRowTapsDual_8u32f_C4, 4}});
  checkFloatTaps<int16_t>(65536, {{FilterRowTaps_16s32f, FilterRowTapsDual_16s32f, 1},
                                  {FilterRowTaps_16s32f_C3, FilterRowTapsDual_16s32f_C3, 3},
                                  {FilterRowTaps_16s32f_C4, FilterRowTapsDual_16s32f_C4, 4}});
  checkFloatTaps<uint16_t>(1, {{FilterRowTaps_16u32f, FilterRowTapsDual_16u32f, 1},
                               {FilterRowTaps_16u32f_C3, FilterRowTapsDual_16u32f_C3, 3},
                               {FilterRowTaps_16u32f_C4, FilterRowTapsDual_16u32f_C4, 4}});
}

TEST_F(RowTaps, ProductsAreNotFused) {
  const float taps[] = {-0.1f, 0.1f};  // the error of the first product would be left over
  const Picture<float> src(3 * 21, 1, tight, [](int, int) { return 3; }), sums(3 * 20);
  const auto zero = [](int, int) { return 0; };
  // This filter takes the address of the last tap and reads backwards, hence taps + 1. The row
  // kernel below takes the address of the first.
  FilterFloatTapsMac_32f_C3R(src.data(), 0, sums.data(), 0, 20, 1, taps + 1, 2, 1);
  EXPECT_TRUE(matches(sums, zero));
  const Picture<uint8_t> bytes(61, 1, tight, [](int, int) { return 3; });
  // The final 0 is kernelRow, so the sums start afresh over those of the call before.
  FilterRowTaps_8u32f(bytes.data(), sums.data(), 60, taps, 2, 0);
  EXPECT_TRUE(matches(sums, zero));
}

TEST_F(RowTaps, WholeSumsAlongARowWrapAround) {
  for (const auto& [mac, samples] :
       {std::pair{FilterMacKernel_8u_C1, 1}, {FilterMacKernel_8u_C3, 3}, {FilterMacKernel_8u_C4, 4}})
    for (int tapCount = 3; const int pixels : Counts) {
      // The counts get 4 to 9 taps, and the odd numbers of taps add to the sums already there.
      const bool grows = ++tapCount % 2;
      const auto src = random.picture<uint8_t>(samples * (pixels + tapCount - 1), 1, placement(pixels));
      const auto taps = random.picture<int16_t>(tapCount);
      // At x = 0 a row sum of 1 is already enough to overflow, and must give INT32_MIN.
      const Picture<int32_t> sums(samples * pixels, 1, tight, [](int x, int) { return INT32_MAX - x; });
      mac(src.data(), sums.data(), pixels, taps.data(), tapCount, grows);
      const auto expected = [&](int x, int) {
        // The sum is exact in 64 bits and the cast keeps the low 32, which is the wrapping asked
        // for. Without a start value nothing wraps, as 9 * 32768 * 255 is only about 75 million.
        int64_t sum = grows ? INT32_MAX - x : 0;
        for (int k = 0; k < tapCount; ++k) sum += taps(k) * src(x + k * samples);
        return int32_t(sum);
      };
      EXPECT_TRUE(matches(sums, expected)) << samples << " samples, " << pixels << " pixels";
    }
}

TEST_F(RowTaps, ColumnsGiveExactlyAsManySumsAsAskedFor) {
  for (int tapCount = 3; const int count : Counts) {
    const auto taps = random.picture<int16_t>(tapCount++);
    // The second row of sums begins one source row lower, so one row more than there are taps is
    // read. tapCount has already moved on here, which is why the width of taps is used from now
    // on.
    const auto src = random.picture<uint8_t>(count, taps.width() + 1, placement(count));
    const Picture<int32_t> sums(count, 2, odd);
    FilterColumnMacDualKernel_8u(src.data(), sums.data(), count, taps.data(), taps.width(), src.step(), sums.step());
    const auto expected = [&](int x, int y) {
      int sum = 0;
      for (int k = 0; k < taps.width(); ++k) sum += taps(k) * src(x, y + k);
      return sum;
    };
    EXPECT_TRUE(matches(sums, expected)) << count;
  }
}

TEST_F(RowTaps, WholeImagesKeepTheirChannelsApart) {
  for (const auto& [filter, samples, channels] : {std::tuple{FilterFloatTapsMac_32f_C3R, 3, 3},
                                                  {FilterFloatTapsMac_32f_C4R, 4, 4},
                                                  {FilterFloatTapsMacAc4_32f, 4, 3}})
    for (int columns = 0; const int width : Counts) {
      // The kernel has two rows. With 3 columns, last is 5, and k = 4 pairs tap 1 with the source
      // one pixel to the right and one row down.
      const int last = 2 * ++columns - 1;
      const auto taps = smallFloats(last + 1), src = smallFloats(samples * (width + columns - 1), 3, odd);
      // The fourth channel of Ac4 must keep this negative zero, which only a comparison of bits
      // can tell from a written 0.
      const Picture<float> dst(samples * width, 2, odd, [](int, int) { return -0.0f; });
      filter(src.data(), src.step(), dst.data(), dst.step(), width, 2, taps.data(last), columns, 2);
      const auto expected = [&](int x, int y) {
        if (x % samples >= channels) return -0.0f;
        float sum = 0;
        for (int k = 0; k <= last; ++k) sum += taps(last - k) * src(x + k % columns * samples, y + k / columns);
        return sum;
      };
      EXPECT_TRUE(matchesBits(dst, expected)) << samples << " samples, width " << width;
    }
}

TEST(ScalePack, RoundsAndSaturates) {
  // A scale of 0 selects the shift, which rounds ties to even in either mode: 10 / 4 gives 2, and
  // 5 / 4 gives 1 even under FE_UPWARD. The other scales multiply as floats and follow the mode,
  // so 5 * 0.5 gives 2, or 3 upward.
  const struct {
    int32_t sum;
    float scale;
    int shift;
    int16_t pixel;
    int rounding = FE_TONEAREST;
  } cases[] = {
      {6, 0, 2, 2},
      {10, 0, 2, 2},
      {11, 0, 2, 3},
      {5, 0, 2, 1, FE_UPWARD},
      {-3, 0, 1, -2},
      {INT32_MAX, 0, 1, 32767},
      {INT32_MAX, 0, 31, 1},
      {1 << 30, 0, 31, 0},
      {INT32_MIN, 0, 31, -1},
      {5, 0.5, 0, 2},
      {5, 0.5, 0, 3, FE_UPWARD},
      {7, 0.5, 0, 4},
      {600, 0.5, 0, 300},
      {(5 << 24) + 1, 0x1p-25, 0, 2},  // a tie once the sum is a float
      {25, 0.1f, 0, 2},                // a tie once the product is one
      {1 << 30, 4, 0, 32767},
      {1 << 30, -4, 0, -32768},
      {0, INFINITY, 0, 0},
  };
  // The products of 2^30 with 4 and -4 lie beyond int32_t and must still end at the 16-bit limits.
  // Zero times INFINITY is a NaN and must give 0.
  for (const auto& [sum, scale, shift, pixel, rounding] : cases)
    for (const int count : {3, 6, 19}) {
      const Picture<int32_t> sums(count, 1, odd, [&](int, int) { return sum; });
      const Picture<uint8_t> bytes(count), byteColours(count);
      const Picture<int16_t> colours(count);
      std::fesetround(rounding);
      FilterScalePackKernel_8u(sums.data(), count, bytes.data(), scale, shift);
      FilterScalePackKernel_8u_AC4(sums.data(), count, byteColours.data(), scale, shift);
      FilterScalePackKernel_16s_AC4(sums.data(), count, colours.data(), scale, shift);
      std::fesetround(FE_TONEAREST);

      SCOPED_TRACE(sum);
      const uint8_t byte = saturated<uint8_t>(pixel);
      // The byte kernel for colours writes whole groups of four only: nothing for 3 sums, one
      // pixel for 6, four for 19. The 16-bit kernel also writes an incomplete last group, so its
      // formula has no such limit.
      const auto wholeColours = [&](int x, int) { return x % 4 < 3 && x < count / 4 * 4 ? byte : bytes.untouched(); };
      EXPECT_TRUE(matches(bytes, [&](int, int) { return byte; }));
      EXPECT_TRUE(matches(byteColours, wholeColours));
      EXPECT_TRUE(matches(colours, [&](int x, int) { return x % 4 < 3 ? pixel : colours.untouched(); }));
    }
}

TEST(ScalePack, KeepsEverySumInItsPlace) {
  constexpr int Count = 1103;
  // The period 251 is prime and fits a byte, so a block displaced by a power of two shows in the
  // values. The factor 4 is undone by the scale in one kernel and by the shift in the other.
  const Picture<int32_t> sums(Count, 1, odd, [](int x, int) { return x % 251 * 4; });
  const Picture<uint8_t> bytes(Count);
  const Picture<int16_t> colours(Count);
  FilterScalePackKernel_8u(sums.data(), Count, bytes.data(), 0.25, 0);
  FilterScalePackKernel_16s_AC4(sums.data(), Count, colours.data(), 0, 2);
  EXPECT_TRUE(matches(bytes, [](int x, int) { return x % 251; }));
  EXPECT_TRUE(matches(colours, [&](int x, int) { return x % 4 < 3 ? x % 251 : colours.untouched(); }));
}

}  // namespace
}  // namespace tessel::VARIANT
