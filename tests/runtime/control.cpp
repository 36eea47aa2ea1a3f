/*
 * Checks the routines that change, translate and read the x87 and SSE control state, and the
 * conversions that must work in any rounding mode. The registers outlive a test, so the fixture
 * saves them on construction and restores them in TearDown. Most setters are checked through the
 * word they return, which is the one in force before the call.
 */
#include "core/runtime/control.h"

#include "support/support.h"

namespace tessel::test {
namespace {

class Control : public testing::Test {
  const uint16_t x87_ = GetX87ControlWord();
  const uint32_t mxcsr_ = GetMxcsr();

  void TearDown() override {
    RestoreX87ControlWord(x87_);
    RestoreMxcsr(mxcsr_);
  }
};

TEST_F(Control, SettersChangeTheirFieldAndReturnTheWordBefore) {
  constexpr uint32_t inexact = 0x20;
  RestoreMxcsr(MxcsrDefault);
  EXPECT_EQ(SetMxcsrRounding(0x6000), 0x1f80u);
  EXPECT_EQ(SetMxcsr(~0u, inexact), 0x7f80u);
  // Only the rounding field is taken from the default word, so the inexact flag set above is still
  // there for ResetMxcsr to return.
  SetMxcsrRounding(MxcsrDefault);
  EXPECT_EQ(ResetMxcsr(), MxcsrDefault | inexact);
  EXPECT_EQ(GetMxcsr(), MxcsrDefault);

  RestoreX87ControlWord(0x37f);
  EXPECT_EQ(SetX87ControlField(0x400, X87Rounding), 0x37f);
  EXPECT_EQ(GetX87ControlWord(), 0x77f);
  EXPECT_TRUE(DenormalsAreZeroSupported());
}

TEST_F(Control, TranslatesThePortableEncodingBothWays) {
  constexpr uint16_t reservedBit = 0x40;
  constexpr std::pair<uint32_t, uint16_t> words[] = {
      {0x8001f, 0x33f},
      {FloatInvalid | FloatInexact | FloatRoundDown | FloatPrecision53, 0x621},
      {FloatDenormal | FloatOverflow | FloatRoundUp | FloatPrecision24, 0x80a},
      {FloatZeroDivide | FloatUnderflow | FloatRoundTowardZero | FloatInfinityControl, 0x1f14},
  };
  for (const auto& [portable, x87] : words) {
    // An exception flag still pending would trap once the new word unmasks it.
    ClearX87Status();
    // An empty mask changes nothing, so the second call only reads.
    const uint32_t set = ControlFloatingPoint(portable, ~0u), readBack = ControlFloatingPoint(0, 0);
    EXPECT_EQ(SetX87ControlWord(X87Default, 0xffff) & ~reservedBit, x87);
    EXPECT_EQ(set, portable);
    EXPECT_EQ(readBack, portable);
  }

  ClearFloatingPointStatus();
  EXPECT_FALSE(IsFinite64f(double(asStored(1 / asStored(0.0L)))));
  EXPECT_EQ(ClearFloatingPointStatus() & (FloatZeroDivide | FloatOverflow), FloatZeroDivide);
  EXPECT_EQ(ReadFloatingPointStatus(), 0u);
}

TEST_F(Control, TruncatesInEveryRoundingMode) {
  const std::pair<double, int32_t> cases[] = {
      {2.9, 2},
      {-2.9, -2},
      {2147483647.5, INT32_MAX},
      {2147483648.0, INT32_MIN},
      {-2147483648.9, INT32_MIN},
      {NAN, INT32_MIN},
      {INFINITY, INT32_MIN},
      {-INFINITY, INT32_MIN},
  };
  // Rounds up, so a conversion that used the current mode would turn 2.9 into 3.
  SetX87ControlField(0x800, X87Rounding);
  for (const auto& [x, truncated] : cases) {
    EXPECT_EQ(TruncatingFloatToInt(x), truncated) << x;
    EXPECT_EQ(IsNaN64f(x), x != x);
    EXPECT_EQ(IsFinite64f(x), x - x == 0);
  }
  EXPECT_EQ(GetX87ControlWord() & X87Rounding, 0x800);
}

}  // namespace
}  // namespace tessel::test
