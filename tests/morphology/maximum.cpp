/*
 * Tests a maximum filter for floats with replicated borders, and the functions that report how
 * large a work buffer such filters need. filtered asks for the size, runs the filter with exactly
 * that buffer and returns the result as bit patterns. Random images are checked by a rule that any
 * order of comparisons meets, while fixed strings and long rows pin down which pixel wins when
 * zeros or NaNs leave a comparison undecided. That winner differs with and without vectors, so
 * those tests choose their expectation by hasVectors.
 */
#include <bit>
#include <cstring>

#include "filter/maximum/buffer_size.h"
#include "routines.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Floats are handled as bits: the x87 unit would change some on their way.
using Bits = Picture<uint32_t>;
// NegativeZero is just the sign bit and also serves as a mask for it. SignallingNan is the lowest
// NaN pattern, one above infinity, which isNan relies on.
constexpr uint32_t NegativeZero = 0x80000000, QuietNan = 0x7FC00000, SignallingNan = 0x7F800001;

// In a hostile host, with a buffer of exactly the reported size.
Bits filtered(const Bits& src, ImageSize mask, AnchorPoint anchor, Placement where = tight) {
  // The reported size has to suffice for any anchor, since the query takes only the width and the
  // mask.
  int32_t bytes = 0;
  EXPECT_EQ(FilterMaxGetBufferSize_32f_C1R(src.width(), mask, &bytes), StatusOk);
  const Picture<uint8_t> buffer(bytes, 1, where);
  Bits dst(src.width(), src.height(), where);
  // Set up after the pictures and before the call, so the filter has to manage with the buffer
  // alone.
  const LimitedHeap heap(0);
  const Status status = inHostileHost([&] {
    return FilterMaxBorderReplicate_32f_C1R(reinterpret_cast<float*>(src.data()), src.step(),
                                            reinterpret_cast<float*>(dst.data()), dst.step(), src.size(), mask, anchor,
                                            buffer.data());
  });
  EXPECT_EQ(status, StatusOk);
  // Catches writes outside the buffer, provided that the placement leaves gaps around it.
  EXPECT_TRUE(buffer.gapsAreUntouched());
  return dst;
}

// Rises with the number, and is the same for both zeros.
int32_t rankOf(uint32_t bits) { return bits & NegativeZero ? -int32_t(bits & INT32_MAX) : int32_t(bits); }
// Without the sign, infinity is 0x7F800000 and the NaNs lie above it, so 0xFF800000, negative
// infinity, is not one.
bool isNan(uint32_t bits) { return (bits & INT32_MAX) >= SignallingNan; }

// Whether the result is one of the pixels of the window, and the largest unless a NaN is among them.
bool isMaximumOf(uint32_t result, const Bits& src, ImageRect window) {
  bool isAmong = false, isLargest = true, hasNan = false;
  // Clipping the window to the image loses no candidate: the window contains its own pixel, so
  // where it crosses an edge it also covers the edge pixels that the border repeats.
  for (int y = std::max(0, window.y); y < std::min(src.height(), window.y + window.height); ++y)
    for (int x = std::max(0, window.x); x < std::min(src.width(), window.x + window.width); ++x) {
      // Bits must agree exactly, so a zero of the wrong sign fails unless it is in the window too,
      // although both zeros have the same rank.
      isAmong |= src(x, y) == result;
      isLargest &= rankOf(src(x, y)) <= rankOf(result);
      hasNan |= isNan(src(x, y));
    }
  // With a NaN in the window the largest pixel is not required, but the result must still be one
  // of the pixels and not a mixture or a changed NaN.
  return isAmong && (isLargest || hasNan);
}

TEST(MaximumFilter, TakesTheLargestPixelOfEveryWindow) {
  const struct {
    ImageSize roi, mask;  // at most
  } limits[] = {{{40, 24}, {6, 6}},  {{90, 4}, {34, 2}}, {{300, 2}, {270, 2}},
                {{20, 60}, {2, 24}}, {{9, 9}, {24, 24}}, {{1300, 8}, {18, 1}}};
  constexpr Placement places[] = {tight, atFront, {.gap = 4, .distance = 1}};
  // Loading a signalling NaN into the x87 unit makes it quiet, and the result would no longer
  // match a source pixel. Without vectors a second quiet NaN takes its place.
  const uint32_t specials[] = {0, NegativeZero, 1, QuietNan, hasVectors ? SignallingNan : QuietNan + 1, 0xFF800000};
  Random random;
  for (int turn = 0; turn < 360; ++turn) {
    // A copy, because the next line shrinks the sides in place and the table must keep its limits
    // for later turns. Each of the six limits gets 60 turns.
    auto [roi, mask] = limits[turn % std::size(limits)];
    for (int* side : {&roi.width, &roi.height, &mask.width, &mask.height}) *side = random.between(1, *side);
    // The anchor is put at the first or the last column about as often as somewhere random, since
    // at the ends the window reaches over one border only.
    const int columns[] = {0, mask.width - 1, random.between(0, mask.width - 1)};
    const AnchorPoint anchor{random.oneOf(columns), random.between(0, mask.height - 1)};
    const Bits src(roi.width, roi.height, random.oneOf(places), [&](int, int) {
      // Clears the top bit of the exponent, which leaves no infinity or NaN and keeps magnitudes
      // below 2. Signs and the other bits remain random.
      constexpr uint32_t finite = 0xBFFFFFFF;
      // Specials appear in one turn of five, at about one pixel in 61, so the other turns demand
      // the true maximum throughout.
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

// Pixels as characters: digits, 'N' for a NaN, '-' for -0, '_' for -1.
uint32_t pixelOf(char c) {
  // Both zeros can be written, '0' and '-', because the tests compare bits and have to tell them
  // apart.
  return c == 'N' ? QuietNan : c == '-' ? NegativeZero : std::bit_cast<uint32_t>(float(c == '_' ? -1 : c - '0'));
}

// Comparisons with a NaN or between two zeros are false, so the operand order decides what is
// kept. In the first case the windows are (3, N) at x = 2 and (N, 4) at x = 3. Without vectors the
// first operand stays, giving 3 and N; with vectors the second does, giving N and 4. A change to
// the order of comparisons in the filter shows up here even though its maxima remain correct.
TEST(MaximumFilter, DecidesTiesAndNansByTheOrderOfComparisons) {
  const struct {
    ImageSize mask;
    AnchorPoint anchor;
    // The three strings of a case have equal length: the source line, then the result expected
    // from each kind of code.
    const char *pixels, *withoutVectors, *withVectors;
    // Two cases with a mask of 8 sit on either side of the limit: 16 pixels in 256 rows make 4096,
    // and 17 in 241 rows make 4097.
    int rows = 1;  // all alike: the order depends on whether the image has more than 4096 pixels
  } cases[] = {
      // Trees
      {{2, 1}, {0, 0}, "123N4567", "233N5677", "23N45677"},
      {{2, 1}, {0, 0}, "0-0-", "0-0-", "-0--"},
      {{2, 1}, {1, 0}, "-N8-0", "--N8-", "-N880"},
      {{3, 1}, {1, 0}, "N123456", "NN34566", "1234566"},
      {{3, 1}, {1, 0}, "517392N48631", "57799N288863", "57799N488863"},
      {{3, 1}, {1, 0}, "9NN3N27N", "99NN37NN", "NN3N3777"},
      {{4, 1}, {0, 0}, "_-__0___", "-0000___", "--000___"},
      {{4, 1}, {0, 0}, "5N12700000", "5777700000", "2777700000"},
      {{5, 1}, {2, 0}, "1028N9N00307", "2888N8090777", "28N999993777"},
      {{5, 1}, {2, 0}, "0---0-00-0--", "000-0-------", "--0--00000-0"},
      {{6, 1}, {2, 0}, "784N6NN49N44N51N", "888N6994NN914NNN", "N6NN49NN4455N4N5"},
      {{6, 1}, {3, 0}, "N554NN371N21N8", "NNNN574N27N288", "55NNN77NN278N2", 700},
      {{7, 1}, {3, 0}, "212N-6N30-N5768N06NN", "226666NN6778-08NNNNN", "N-6N66666778NN6688N6"},
      {{9, 1}, {4, 0}, "10703N2N62NN080NN0915NNN", "777777N66N8NN29N98NNNNNN", "7N2N677NN88NN2999NNNN995"},
      {{11, 1}, {5, 0}, "353147N9NN8081304869N4992250", "77999978887496NN999999999999", "7N9NN89999999899999999999N99"},
      {{11, 1}, {5, 0}, "0---0---0-0000---00---00--0-", "000000-0-----0--000--0------", "---0-00000--00----00--00---0"},
      {{13, 1},
       {6, 0},
       "953413231433N56918384161876485N8",
       "999999956998888463899988N8888888",
       "999999N5699999999999998888888888"},
      {{15, 1},
       {7, 0},
       "N6N013N0509028NN40N00900075302",
       "NNNNNNNN649N309999998099999997",
       "0559999NNN444499999999N40N9997",
       140},
      {{15, 1},
       {7, 0},
       "---00150-N0N00-2N9708N2-6--505065-06",
       "555555555N575888N6N62220988866666666",
       "55N0N00-559999NN999999999766N6666666"},
      // Trees, widened: even and wide masks in small images
      {{8, 1}, {7, 0}, "N000000000000000", "NNNNNNN000000000", "NN00000000000000"},
      {{8, 1}, {3, 0}, "NNN5N--4N339-NNN", "NNNNN55444NNNNNN", "5N-5555999NN999-", 256},
      {{14, 1},
       {13, 0},
       "424477N47321N648712N31N3963428",
       "4444777777777778887777N1999999",
       "4444777N77777N788888NN33999999"},
      {{16, 1},
       {15, 0},
       "000000N800005N000000N00620N00000",
       "000000088888888855550N85555NN226",
       "000000N888888N088888888666666666"},
      {{20, 1},
       {9, 0},
       "32NN1N276NNNN68977NN53644118299679N222285196",
       "7777877NNN777N4N7999979NN9999999999999999999",
       "N277NNNN989999NN999999999999999999999999999N"},
      {{40, 1},
       {2, 0},
       "-40-N855--501206--004148640-2-N0982N02N-14N1481N090N040740N-606N048-00NN-3-N900-",
       "9N999N999999N99999999N99N999N9999N499999N99999999999999999999999999999999999999-",
       "88888999889998888888999NN8499778888NN99NN8888888879NN889988NN33NN9989-00NN33-N90"},
      {{40, 1},
       {2, 0},
       "---0-0--0-0-0-00---0-0-00-0000-00-----00-00000000-0000-000000000-0-00---0000----",
       "00--000000-0-0-00-00000000--0-000-00000-0---------------------------------------",
       "0-000--000000--000000------0000000000--000000000000000000----0000--0-00---0000--"},
      {{40, 1},
       {35, 0},
       "0800N502300N6N00000110N000000N000N000000000200N3N0060500000000000N00000000060900",
       "888888888888888888888888888888888888866N66N6N626255225555225N65NNN66556669999999",
       "0888N858885N8N888888888885565NN55NN225522223333666666666666666666NN666666996699N"},
      // Blocks: rows shorter than two masks; even and wide masks in large images
      {{4, 1}, {0, 0}, "5N127", "57777", "2N777"},
      {{7, 1}, {3, 0}, "0-0--000--000", "0000000000000", "--00---0000--"},
      {{8, 1}, {3, 0}, "5N832216963418479", "88889999999999999", "8888N999999999999", 241},
      {{17, 1},
       {8, 0},
       "-0--0-0-0-00--0---0-000---0--00--0",
       "--------------------------00000000",
       "0-00--0--00-000---0--00--00-000---",
       130},
      {{20, 1},
       {9, 0},
       "91N8N95336211323542N7N27157N9264965N5632259912NN",
       "999999999999999777777777777777N9999999NNNNNNNNNN",
       "999999999N1N87977N9999999N5667679999NN999965N999",
       100},
      // Blocks, widened
      {{64, 1},
       {63, 0},
       "-----00--00-0---00-0-00---00-0-0---00--00---0--0-0-0000000--00-0---00--0---000--0-0000--0000-000",
       "----------------------------------------------------------------00000000000000000000000000000000",
       "-----00--00-0---00-0-00---00-0-0---00--00---0--0-0-0000000--00-----00--0---000--0-0000--0000-000"},
      {{70, 1},
       {66, 0},
       "000-00-00---0-00000-0--00-000---0--000--0-0----000-00000000-0-0-0-000000-----00---0--0--0-00--00-00-",
       "0000000000000000000000000000000000000000000000000000000000000000------------------------------------",
       "000-00-00---0-00000-0--00-000---0--000--0-0----000-00000000-0-000-000000-----00---0--0--0-00--00-00-"},
      // Columns: pairs of three and of five rows, blocks
      {{1, 3}, {0, 1}, "0N0000", "00N000", "000000"},
      {{1, 3}, {0, 1}, "000N00", "0000N0", "00NN00"},
      {{1, 3}, {0, 1}, "0--0--0", "00--000", "0-00--0"},
      {{1, 5}, {0, 0}, "00000N0000", "00000N0000", "0NN0000000"},
      {{1, 5}, {0, 2}, "00N4N080N", "0440N880N", "04N4880NN"},
      {{1, 5}, {0, 2}, "6N5NN1576N", "666N5N655N", "6NN1577NNN"},
      {{1, 5}, {0, 2}, "NN3820N30N", "NNNNN820NN", "N888883NNN"},
      {{1, 4}, {0, 0}, "0000N0000000", "000000000000", "0N0NN0000000"},
      {{1, 4}, {0, 0}, "00000N000000", "000NNN000000", "00N000000000"},
      {{1, 4}, {0, 2}, "3N6N3N9NN3N4N7", "366N6NNN9NNNN7", "36N6N93N9N4377"},
  };
  for (const auto& c : cases) {
    // A mask with height turns the string into an image one pixel wide that is read downwards.
    const bool isColumn = c.mask.height > 1;
    // Turns a string into a function of x and y, used both to fill the source and to give the
    // expected result. For rows it ignores y, so all rows are alike.
    const auto pixelsOf = [=](const char* line) {
      return [=](int x, int y) { return pixelOf(line[isColumn ? y : x]); };
    };
    const int length = std::strlen(c.pixels);
    const Bits src(isColumn ? 1 : length, isColumn ? length : c.rows, tight, pixelsOf(c.pixels));
    // Compares bits, since as floats the two zeros would be equal and a NaN would differ from
    // itself.
    EXPECT_TRUE(matchesBits(filtered(src, c.mask, c.anchor), pixelsOf(hasVectors ? c.withVectors : c.withoutVectors)))
        << c.pixels;
  }
}

// Among zeros no comparison is decided, so the order alone says which pixel of the window that begins at x comes out.
int chosenFromFour(int x) { return x + (hasVectors ? 3 - x % 2 : x % 2 * 3); }

// Blocks of 21 windows begin at x = 1. The first window of each is a suffix only, and the last a prefix only.
int chosenFromTwenty(int x) {
  // Gives 0 at x = 1 and 20 at x = 21. Adding 20 instead of subtracting 1 keeps the remainder from
  // being negative at x = 0.
  const int inBlock = (x + 20) % 21;
  // With vectors the window at x = 1 yields its first pixel, 1, and the window at x = 2 its last,
  // 21.
  if (hasVectors) return inBlock == 0 ? x : x + 19;
  // Without vectors the windows at x = 1 to 20 all yield pixel 20, where the first part of the
  // block ends, and the window at 21 yields its own first pixel.
  return inBlock == 20 ? x : x - inBlock + 19;
}

// The first row mixes two kinds of pixels. In each of the others, one pixel differs: the last but for the margin, the
// one before it and so on.
TEST(MaximumFilter, KeepsTheOrderAlongLongRows) {
  // These are 114800 pixels, far beyond the 4096 at which the order changes. The margin is as wide
  // as the longest mask, so windows that reach past the right edge see equal pixels.
  constexpr int width = 820, margin = 20, rows = 140;
  const struct {
    int size;
    int (*chosenFrom)(int x);
    uint32_t lone, others;
  } cases[] = {{4, chosenFromFour, NegativeZero, 0},
               {4, chosenFromFour, QuietNan | NegativeZero, 0},
               {20, chosenFromTwenty, 0, NegativeZero}};
  for (const auto& c : cases) {
    // Is also called for x beyond the width, up to 819 + 19, where it returns the pixel that the
    // replicated border repeats.
    const auto pixelAt = [&](int x, int y) {
      const bool inside = x >= margin && x < width - margin;
      // The lone pixel is at 799 in row 1 and at 661 in row 139, so it passes through many
      // positions within a block and within a vector.
      return inside && (y == 0 ? x * x % 11 < 5 : x == width - margin - y) ? c.lone : c.others;
    };
    // The anchor is (0, 0), so the window of x begins at x, as the chosenFrom functions assume.
    const Bits dst = filtered({width, rows, tight, pixelAt}, {c.size, 1}, {});
    EXPECT_TRUE(matchesBits(dst, [&](int x, int y) { return pixelAt(c.chosenFrom(x), y); })) << c.size << ' ' << c.lone;
  }
}

TEST(MaximumFilter, ChecksInItsOrderAndWritesNothing) {
  const Picture<float> src(4, 4), dst(4, 4);
  const Picture<uint8_t> buffer(1000);
  // Several cases break more than one rule, which fixes the order: size, mask, anchor, then steps.
  // The source step 18 is reported as misaligned although the destination step 12 is too short, so
  // the source step is checked in full first. A row of 2^30 floats takes 2^32 bytes, which is 0 in
  // 32 bits, and still has to count as longer than the step.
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
  // The sizes and steps are zero too, so the missing buffer has to be noticed before them.
  EXPECT_EQ(filter(src.data(), 0, dst.data(), 0, {}, {}, {}, nullptr), StatusNullPointer);
  EXPECT_TRUE(isUntouched(dst));
  EXPECT_TRUE(isUntouched(buffer));
}

// The size, or the status if nothing was written.
template <class Query, class... Arguments>
int32_t answerOf(Query query, Arguments... arguments) {
  // Starts at 0 so that a size written despite an error, or none written on success, is noticed.
  int32_t bytes = 0;
  const Status status = query(arguments..., &bytes);
  EXPECT_EQ(status == StatusOk, bytes != 0);
  // Runs for the invalid arguments as well, so a null result pointer must be reported ahead of any
  // other error.
  EXPECT_EQ(query(arguments..., nullptr), StatusNullPointer);
  // Relies on StatusOk being 0. A table can then hold sizes and statuses in one column.
  return status ? status : bytes;
}

TEST(BufferSize, OfASeparableMaximum) {
  // The width (1 << 28) - 15 is the last that fits, at 2147483640 bytes; one pixel more must be
  // refused and not wrap. The last case is refused too, where a long row meets a tall mask and
  // four channels.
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
  // The smallest size depends on the variant that the tests are built for, so the table needs an
  // entry for each value of variant.
  const int32_t smallest = smallestByVariant[variant];
  // A width of 6 adds 96 + 192 = 288 bytes to the smallest size, so 744 becomes 1032. With a
  // height of 0 and a kernel of 4 both arguments are wrong, and the size is reported first. The
  // last case has both values at INT32_MAX, where sums and products would overflow.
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
