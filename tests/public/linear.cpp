#include "support/support.h"

namespace tessel::test {
namespace {

// The kernel is flipped around its anchor: the pixel to the right meets its first tap, the one above its second row.
template <class T, class Tap, class... Divisor>
void checkFilter(Status (*filter)(const T*, int32_t, T*, int32_t, ImageSize, const Tap*, ImageSize, AnchorPoint,
                                  Divisor...),
                 Tap unit, Divisor... divisor) {
  const Tap kernel[] = {unit, 0, 0, 0, 2 * unit, 0};
  const Picture<T> src(62, 4, tight, [](int x, int y) { return x * x + 100 * y; }), dst(60, 3);
  const auto call = [&] {
    return filter(src.data(1, 1), src.step(), dst.data(), dst.step(), dst.size(), kernel, {3, 2}, {1, 0}, divisor...);
  };
  ASSERT_EQ(inHostileHost(call), StatusOk);
  EXPECT_TRUE(matches(dst, [&](int x, int y) { return src(x + 2, y + 1) + 2 * src(x + 1, y); }));
}

TEST(LinearFilters, Convolve) {
  checkFilter(tessel41qoviFilter_16s_C1R, 7, 7);
  checkFilter(tessel41qoviFilter_16u_C1R, 7, 7);
  checkFilter(tessel41qoviFilter_32f_C1R, 1.0f);
}

}  // namespace
}  // namespace tessel::test
