/*
 * Checks dilation, erosion and a maximum filter on images of a few pixels against results worked
 * out by hand. The state or buffer that a filter needs is obtained before the call.
 */
#include <vector>

#include "support/support.h"

namespace tessel::test {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(Morphology, DilatesAndErodesUnderACross) {
  const uint8_t cross[] = {0, 1, 0, 1, 1, 1, 0, 1, 0};
  const uint8_t src[] = {9, 5, 2, 0,  //
                         4, 3, 6, 7,  //
                         0, 5, 8, 9};
  Bytes dst(2);
  EXPECT_EQ(tessel41qoviDilate_8u_C1R(src + 5, 4, dst.data(), 2, {2, 1}, cross, {3, 3}, {1, 1}), StatusOk);
  // Pixel 3 has 5, 4, 6 and 5 around it, so the cross gives 6 here and 3 when eroding. The 9 in
  // the corner lies outside the cross.
  EXPECT_EQ(dst, (Bytes{6, 8}));
  EXPECT_EQ(tessel41qoviErode_8u_C1R(src + 5, 4, dst.data(), 2, {2, 1}, cross, {3, 3}, {1, 1}), StatusOk);
  EXPECT_EQ(dst, (Bytes{3, 2}));
}

TEST(Morphology, DilatesWithAStateAndReplicatedBorders) {
  const uint8_t mask[] = {1, 1, 1}, src[] = {10, 50, 20, 5, 1, 9};
  Bytes dst(6);
  MorphologyState* state;
  ASSERT_EQ(tessel41qoviMorphologyInitAlloc_8u_C1R(3, mask, {3, 1}, {1, 0}, &state), StatusOk);
  EXPECT_EQ(tessel41qoviDilateBorderReplicate_8u_C1R(src, 3, dst.data(), 3, {3, 2}, BorderKindReplicate, state),
            StatusOk);
  // With the edge repeated, the second row begins with the maximum of 5, 5 and 1.
  EXPECT_EQ(dst, (Bytes{50, 50, 50, 5, 9, 9}));
  EXPECT_EQ(tessel41qoviMorphologyFree(state), StatusOk);
}

TEST(MaximumFilter, WorksInTheBufferThatItAsksFor) {
  const float src[] = {1, 5, 2, 0, -3, 4};
  std::vector<float> dst(6);
  int32_t bytes = 0;
  ASSERT_EQ(tessel41qoviFilterMaxGetBufferSize_32f_C1R(3, {2, 2}, &bytes), StatusOk);
  Bytes buffer(bytes);
  EXPECT_EQ(tessel41qoviFilterMaxBorderReplicate_32f_C1R(src, 12, dst.data(), 12, {3, 2}, {2, 2}, {}, buffer.data()),
            StatusOk);
  // The anchor is the upper left, so windows reach right and down: the third pixel sees 2 and 4,
  // repeated at the border.
  EXPECT_EQ(dst, (std::vector<float>{5, 5, 4, 0, 4, 4}));
}

}  // namespace
}  // namespace tessel::test
