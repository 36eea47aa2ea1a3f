#include "support/support.h"

namespace tessel::test {
namespace {

TEST(Init, AnswersAlikeForEveryModuleAndEveryTime) {
  const Status first = tessel41qoviInit();
  EXPECT_TRUE(first == StatusOk || first == WarningProcessorNotRecognised);
  for (const auto init : {tessel41qoviInit, tessel41qovcvInit, tessel41qovmInit}) EXPECT_EQ(init(), first);
}

// What the compiler's runtime makes of this processor, against three marks that the variants leave on results.
void expectTheVariantOfThisProcessor() {
  const bool sse41 = __builtin_cpu_supports("sse4.1"), avx = __builtin_cpu_supports("avx");
  int32_t bytes = 0;
  ASSERT_EQ(tessel41qoviFilterGaussGetBufferSize_32f_C1R({1, 1}, 3, &bytes), StatusOk);
  EXPECT_EQ(bytes, avx ? 792 : sse41 ? 696 : 744);
  ASSERT_EQ(tessel41qoviResizeGetBufSize({0, 0, 1, 1}, {0, 0, 1, 1}, 1, Nearest, &bytes), StatusOk);
  EXPECT_EQ(bytes, avx ? 160 : 144);

  // Of two zeros, the maximum filter takes the other one without SSE2.
  const float zeros[] = {0.0f, -0.0f};
  float maxima[2];
  uint8_t buffer[128];
  ASSERT_EQ(tessel41qoviFilterMaxBorderReplicate_32f_C1R(zeros, 8, maxima, 8, {2, 1}, {2, 1}, {}, buffer), StatusOk);
  EXPECT_EQ(std::signbit(maxima[0]), bool(__builtin_cpu_supports("sse2")));
}

TEST(Init, LeadsExportsToTheVariantOfThisProcessor) {
  expectTheVariantOfThisProcessor();  // as the first call has chosen
  tessel41qoviInit();
  tessel41qovcvInit();
  expectTheVariantOfThisProcessor();
}

}  // namespace
}  // namespace tessel::test
