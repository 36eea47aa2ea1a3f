#include "support/support.h"

namespace tessel::test {
namespace {

// On a slope every window is symmetric about its middle, which is therefore its median. A speck at the low end of a
// window and one at the high end change nothing.
TEST(FilterMedian, KeepsSlopesAndRemovesSpecks) {
  const auto slope = [](int x, int y) { return 7 * x + 90 * y - 3000; };
  for (const int side : {3, 5, 7, 81}) {
    const Picture<int16_t> dst(37, 5, odd);
    Picture<int16_t> src(dst.width() + side - 1, dst.height() + side - 1, tight, slope);
    src.set(0, 0, INT16_MIN);
    src.set(src.width() - 1, src.height() - 1, INT16_MAX);
    const int half = side / 2;
    ASSERT_EQ(tessel41qoviFilterMedian_16s_C1R(src.data(half, half), src.step(), dst.data(), dst.step(), dst.size(),
                                               {side, side}, {half, half}),
              StatusOk);
    EXPECT_TRUE(matches(dst, [&](int x, int y) { return slope(x + half, y + half); })) << side;
  }
}

}  // namespace
}  // namespace tessel::test
