/*
 * Shrinks a synthetic ramp with the exported resize functions in supersampling mode and compares
 * the result with averages found by formula. The buffer size is asked for first, with the same
 * rectangles and number of samples as in the call that follows.
 */
#include <vector>

#include "support/support.h"

namespace tessel::test {
namespace {

// Shrinks to a half and a quarter, one pixel to the right and two down.
template <class T, class Export>
void expectAverages(Export* resize, int samples) {
  const Picture<T> src(8 * samples, 8, odd, [=](int x, int y) { return 2 * (x / samples) + 20 * y + x % samples; });
  const Picture<T> dst(5 * samples, 4, odd);
  const ImageRect srcRoi{0, 0, 8, 8}, dstRoi{0, 0, 5, 4};
  int32_t bytes = 0;
  ASSERT_EQ(tessel41qoviResizeGetBufSize(srcRoi, dstRoi, samples, SuperSampling, &bytes), StatusOk);
  std::vector<uint8_t> buffer(bytes);
  ASSERT_EQ(resize(src.data(), {8, 8}, src.step(), srcRoi, dst.data(), dst.step(), dstRoi, 0.5, 0.25, 1, 2,
                   SuperSampling, buffer.data()),
            StatusOk);
  EXPECT_TRUE(matches(dst, [&](int i, int y) {
    const int x = i / samples, channel = i % samples;
    // Blocks are 2 wide and 4 high. Over block (i, j), 2x averages 4i + 1 and 20y averages 80j +
    // 30. The shift leaves the first column and two rows unwritten, and the fourth channel is not
    // written either.
    return x < 1 || y < 2 || channel == 3 ? dst.untouched() : T(4 * (x - 1) + 1 + 80 * (y - 2) + 30 + channel);
  }));
}

TEST(Resize, AveragesInEveryForm) {
  expectAverages<uint8_t>(tessel41qoviResizeSqrPixel_8u_C1R, 1);
  expectAverages<uint8_t>(tessel41qoviResizeSqrPixel_8u_AC4R, 4);
  expectAverages<uint16_t>(tessel41qoviResizeSqrPixel_16u_C1R, 1);
  expectAverages<uint16_t>(tessel41qoviResizeSqrPixel_16u_AC4R, 4);
  expectAverages<int16_t>(tessel41qoviResizeSqrPixel_16s_C1R, 1);
  expectAverages<float>(tessel41qoviResizeSqrPixel_32f_C1R, 1);
}

}  // namespace
}  // namespace tessel::test
