#include "support/support.h"

namespace tessel::test {
namespace {

TEST(Init, AnswersAlikeForEveryModuleAndEveryTime) {
  const Status first = tessel41qoviInit();
  EXPECT_TRUE(first == StatusOk || first == WarningProcessorNotRecognised);
  for (const auto init : {tessel41qoviInit, tessel41qovcvInit, tessel41qovmInit}) EXPECT_EQ(init(), first);
}

}  // namespace
}  // namespace tessel::test
