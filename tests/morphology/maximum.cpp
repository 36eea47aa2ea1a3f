#include <bit>
#include <vector>

#include "filter/maximum/buffer_size.h"
#include "routines.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Floats are handled as bits: the x87 unit would change some on their way.
using Bits = Picture<uint32_t>;
constexpr uint32_t NegativeZero = 0x80000000, QuietNan = 0x7FC00000, SignallingNan = 0x7F800001;

// In a hostile host, with a buffer of exactly the reported size.
Bits filtered(const Bits& src, ImageSize mask, AnchorPoint anchor, Placement where = tight) {
  int32_t bytes = 0;
  EXPECT_EQ(FilterMaxGetBufferSize_32f_C1R(src.width(), mask, &bytes), StatusOk);
  const Picture<uint8_t> buffer(bytes, 1, where);
  Bits dst(src.width(), src.height(), where);
  const LimitedHeap heap(0);
  const Status status = inHostileHost([&] {
    return FilterMaxBorderReplicate_32f_C1R(reinterpret_cast<float*>(src.data()), src.step(),
                                            reinterpret_cast<float*>(dst.data()), dst.step(), src.size(), mask, anchor,
                                            buffer.data());
  });
  EXPECT_EQ(status, StatusOk);
  EXPECT_TRUE(buffer.gapsAreUntouched());
  return dst;
}

// Rises with the number, and is the same for both zeros.
int32_t rankOf(uint32_t bits) { return bits & NegativeZero ? -int32_t(bits & INT32_MAX) : int32_t(bits); }
bool isNan(uint32_t bits) { return (bits & INT32_MAX) >= SignallingNan; }

// Whether the result is one of the pixels of the window, and the largest unless a NaN is among them.
bool isMaximumOf(uint32_t result, const Bits& src, ImageRect window) {
  bool isAmong = false, isLargest = true, hasNan = false;
  for (int y = std::max(0, window.y); y < std::min(src.height(), window.y + window.height); ++y)
    for (int x = std::max(0, window.x); x < std::min(src.width(), window.x + window.width); ++x) {
      isAmong |= src(x, y) == result;
      isLargest &= rankOf(src(x, y)) <= rankOf(result);
      hasNan |= isNan(src(x, y));
    }
  return isAmong && (isLargest || hasNan);
}

TEST(MaximumFilter, TakesTheLargestPixelOfEveryWindow) {
  const struct {
    ImageSize roi, mask;  // at most
  } limits[] = {{{40, 24}, {6, 6}},  {{90, 4}, {34, 2}}, {{300, 2}, {270, 2}},
                {{20, 60}, {2, 24}}, {{9, 9}, {24, 24}}, {{1300, 8}, {18, 1}}};
  constexpr Placement places[] = {tight, atFront, {.gap = 4, .distance = 1}};
  const uint32_t specials[] = {0, NegativeZero, 1, QuietNan, hasVectors ? SignallingNan : QuietNan + 1, 0xFF800000};
  Random random;
  for (int turn = 0; turn < 360; ++turn) {
    auto [roi, mask] = limits[turn % std::size(limits)];
    for (int* side : {&roi.width, &roi.height, &mask.width, &mask.height}) *side = random.between(1, *side);
    const int columns[] = {0, mask.width - 1, random.between(0, mask.width - 1)};
    const AnchorPoint anchor{random.oneOf(columns), random.between(0, mask.height - 1)};
    const Bits src(roi.width, roi.height, random.oneOf(places), [&](int, int) {
      constexpr uint32_t finite = 0xBFFFFFFF;
      return turn % 5 == 0 && random.between(0, 60) == 0 ? random.oneOf(specials) : random.bits() & finite;
    });
    const Bits dst = filtered(src, mask, anchor, random.oneOf(places));
    ASSERT_TRUE(dst.gapsAreUntouched());
    for (int y = 0; y < roi.height; ++y)
      for (int x = 0; x < roi.width; ++x)
        ASSERT_TRUE(isMaximumOf(dst(x, y), src, {x - anchor.x, y - anchor.y, mask.width, mask.height}))
            << "turn " << turn << " at " << x << ", " << y;
  }
}

// Pixels as characters: digits, 'N' for a NaN, '-' for -0.
Bits lineOf(const std::string& pixels, bool isColumn) {
  const int count = pixels.size();
  return {isColumn ? 1 : count, isColumn ? count : 1, tight, [&](int x, int y) {
            const char pixel = pixels[x + y];
            return pixel == 'N' ? QuietNan : pixel == '-' ? NegativeZero : std::bit_cast<uint32_t>(float(pixel - '0'));
          }};
}

TEST(MaximumFilter, DecidesTiesAndNansByTheOrderOfComparisons) {
  const struct {
    ImageSize mask;
    AnchorPoint anchor;
    const char *pixels, *withoutVectors, *withVectors;
  } cases[] = {
      // Windows with cores
      {{2, 1}, {0, 0}, "123N4567", "233N5677", "23N45677"},
      {{2, 1}, {0, 0}, "0-0-", "0-0-", "-0--"},
      {{3, 1}, {1, 0}, "N123456", "NN34566", "1234566"},
      {{3, 1}, {1, 0}, "517392N48631", "57799N288863", "57799N488863"},
      {{4, 1}, {0, 0}, "5N12700000", "5777700000", "2777700000"},
      {{8, 1}, {7, 0}, "N000000000000000", "NNNNNNN000000000", "NN00000000000000"},
      // Windows from a cut
      {{4, 1}, {0, 0}, "5N127", "57777", "2N777"},
      // Columns: pairs of three and of five rows, blocks
      {{1, 3}, {0, 1}, "0N0000", "00N000", "000000"},
      {{1, 3}, {0, 1}, "000N00", "0000N0", "00NN00"},
      {{1, 5}, {0, 0}, "00000N0000", "00000N0000", "0NN0000000"},
      {{1, 4}, {0, 0}, "0000N0000000", "000000000000", "0N0NN0000000"},
      {{1, 4}, {0, 0}, "00000N000000", "000NNN000000", "00N000000000"},
  };
  for (const auto& c : cases) {
    const bool isColumn = c.mask.height > 1;
    const Bits dst = filtered(lineOf(c.pixels, isColumn), c.mask, c.anchor);
    EXPECT_TRUE(matches(dst, lineOf(hasVectors ? c.withVectors : c.withoutVectors, isColumn))) << c.pixels;
  }
}

// Among zeros no comparison is decided, so the order alone says which pixel of a window of four comes out.
TEST(MaximumFilter, KeepsTheOrderNearALonePixelAnywhereInALongRow) {
  const auto chosenFrom = [](int x) { return x + (hasVectors ? 3 - x % 2 : x % 2 * 3); };
  for (const uint32_t lone : {NegativeZero, QuietNan})
    for (int place = 8; place < 590; ++place) {
      const Bits src(600, 1, tight, [=](int x, int) { return x == place ? lone : 0; });
      ASSERT_TRUE(matches(filtered(src, {4, 1}, {}), [&](int x, int) { return chosenFrom(x) == place ? lone : 0; }))
          << place;
    }
}

TEST(MaximumFilter, ChecksInItsOrderAndWritesNothing) {
  const Picture<float> src(4, 4), dst(4, 4);
  const Picture<uint8_t> buffer(1000);
  const struct {
    Status status;
    int32_t srcStep, dstStep;
    ImageSize roi, mask;
    AnchorPoint anchor;
  } cases[] = {
      {StatusBadSize, 0, 0, {4, 0}, {0, 3}, {}},          {StatusBadMaskSize, 0, 0, {4, 4}, {0, 3}, {}},
      {StatusBadAnchor, 0, 0, {4, 4}, {3, 3}, {0, 3}},    {StatusBadStep, 15, 18, {4, 4}, {3, 3}, {}},
      {StatusMisalignedStep, 18, 12, {4, 4}, {3, 3}, {}}, {StatusBadStep, 16, -16, {4, 4}, {3, 3}, {}},
      {StatusMisalignedStep, 16, 18, {4, 4}, {3, 3}, {}}, {StatusBadStep, 16, 16, {1 << 30, 4}, {3, 3}, {}},
  };
  const auto filter = FilterMaxBorderReplicate_32f_C1R;
  for (const auto& [status, srcStep, dstStep, roi, mask, anchor] : cases)
    EXPECT_EQ(filter(src.data(), srcStep, dst.data(), dstStep, roi, mask, anchor, buffer.data()), status);
  EXPECT_EQ(filter(src.data(), 0, dst.data(), 0, {}, {}, {}, nullptr), StatusNullPointer);
  EXPECT_TRUE(isUntouched(dst));
  EXPECT_TRUE(isUntouched(buffer));
}

// The size, or the status if nothing was written.
template <class Query, class... Arguments>
int32_t answerOf(Query query, Arguments... arguments) {
  int32_t bytes = 0;
  const Status status = query(arguments..., &bytes);
  EXPECT_EQ(status == StatusOk, bytes != 0);
  EXPECT_EQ(query(arguments..., nullptr), StatusNullPointer);
  return status ? status : bytes;
}

TEST(BufferSize, OfASeparableMaximum) {
  const struct {
    decltype(FilterMaxBufferSize_32f) query;
    int32_t width;
    ImageSize mask;
    int32_t answer;
  } cases[] = {
      {FilterMaxGetBufferSize_32f_C1R, 100, {3, 5}, 4432},
      {FilterMaxGetBufferSize_32f_C1R, 0, {0, 5}, StatusBadSize},
      {FilterMaxGetBufferSize_32f_C1R, 100, {0, 5}, StatusBadMaskSize},
      {FilterMaxGetBufferSize_32f_C1R, (1 << 28) - 15, {1, 1}, INT32_MAX - 7},
      {FilterMaxGetBufferSize_32f_C1R, (1 << 28) - 14, {1, 1}, StatusBadSize},
      {SeparableMaxBufferSize_8u_C1, 1, {1, 1}, 114},
      {SeparableMaxBufferSize_8u_C1, 100, {5, 3}, 872},
      {SeparableMaxBufferSize_8u_C3, 100, {5, 3}, 2072},
      {SeparableMaxBufferSize_16_C1, 1, {1, 1}, 232},
      {SeparableMaxBufferSize_32f_C3, 100, {5, 3}, 7472},
      {SeparableMaxBufferSize_32f_C4, 100, {5, 3}, 9872},
      {SeparableMaxBufferSize_32f_C4, 1 << 20, {1, 128}, StatusBadSize},
  };
  for (const auto& [query, width, mask, answer] : cases) EXPECT_EQ(answerOf(query, width, mask), answer);
}

TEST(BufferSize, OfAGaussianFilter) {
  const int32_t smallestByVariant[] = {744, 744, 744, 744, 696, 792, 792};
  const int32_t smallest = smallestByVariant[variant];
  const struct {
    ImageSize roi;
    int32_t kernelSize, answer;
  } cases[] = {
      {{1, 1}, 3, smallest},
      {{6, 900}, 3, smallest + 12 * 8 + 24 * 8},
      {{1, 0}, 4, StatusBadSize},
      {{1, 1}, 4, StatusInvalidArgument},
      {{1, 1}, 1, StatusInvalidArgument},
      {{1 << 27, 1}, 3, StatusBadSize},
      {{INT32_MAX, 1}, INT32_MAX, StatusBadSize},
  };
  for (const auto& [roi, kernelSize, answer] : cases)
    EXPECT_EQ(answerOf(FilterGaussGetBufferSize_32f_C1R, roi, kernelSize), answer);
}

}  // namespace
}  // namespace tessel::VARIANT
