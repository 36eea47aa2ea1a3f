// Sines and cosines, and what only moves or scales floats.
#include <functional>
#include <vector>

#include "fourier/layouts/bit_reversal.h"
#include "fourier/layouts/copies.h"
#include "fourier/sine/sine.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Floats as their bits.
struct Bits : Picture<uint32_t> {
  using Picture::Picture;
  // The same memory seen as floats: the routines work on floats while the checks compare words, so
  // the payload of a NaN and the sign of a zero count too.
  float* floats(int x = 0, int y = 0) const { return reinterpret_cast<float*>(data(x, y)); }
};

// SignallingNan is Infinity with the lowest fraction bit set and the quiet bit, 0x00400000, left
// clear. DefaultNan is the quiet NaN that x86 gives for an invalid operation. Minus is the sign
// bit, to be combined with the others, or -0 by itself.
constexpr uint32_t Infinity = 0x7f800000, SignallingNan = 0x7f800001, DefaultNan = 0xffc00000, Minus = 0x80000000;

// ---- Sines and cosines ----

using Waves = Status (*)(const float*, float*, int32_t);

// A result passes within the larger of the two bounds, so a share of 0 leaves only the units.
// Correct rounding is off by at most 0.5 units.
const struct Flavour {
  Waves sine, cosine;
  double units, share;  // of the error: in the last place, and of the result
} Flavours[] = {
    {VectorSin_32f, VectorCos_32f, 0.501, 0},
    {VectorSinSingle_32f, VectorCosSingle_32f, hasVectors ? 2.4 : 0.501, 0},
    {VectorSinShort_32f, VectorCosShort_32f, 0.501, hasVectors ? 0.000181 : 0},
};

uint32_t bitsOf(float value) { return std::bit_cast<uint32_t>(value); }

// Takes and returns bits. The one value is computed in place, with the same pointer as source and
// destination.
uint32_t waveOf(Waves waves, uint32_t angle) {
  const Bits value(1, 1, odd, [=](int, int) { return angle; });
  EXPECT_EQ(inHostileHost([&] { return waves(value.floats(), value.floats(), 1); }), StatusOk);
  return value(0);
}

TEST(Waves, HaveTheKnownBits) {
  const struct {
    float angle, sine, cosine;
  } cases[] = {
      {-0.0f, -0.0f, 1},
      {1e-40f, 1e-40f, 1},
      {1e-20f, 1e-20f, 1},
      {1, 0.84147096f, 0.5403023f},
      {1.5707964f, 1, -4.371139e-08f},
      {3, 0.14112f, -0.9899925f},
      {3.1415927f, -8.742278e-08f, -1},
      {10000, -0.30561438f, -0.95215535f},
      {10000.001f, -0.3065441f, -0.95185643f},
      {20000, 0.58198476f, 0.8131997f},
      {131072, -0.9991138f, 0.042090815f},
      {1073741824, -0.61732644f, 0.7867071f},
      {-1e10f, 0.48750603f, 0.87311965f},
      {7.729179e28f, 1, -1.6147698e-09f},  // all but hits a zero of the cosine
      {1.5458358e29f, -3.2295395e-09f, -1},
      {3.4028235e38f, -0.5218765f, 0.853021f},
  };
  for (const auto& [angle, sine, cosine] : cases) {
    // The two Double routines are not among the Flavours, so this table is what checks them.
    // Comparing bits makes the sine of -0 keep its sign and the denormal 1e-40 come back
    // unflushed.
    EXPECT_EQ(waveOf(VectorSinDouble_32f, bitsOf(angle)), bitsOf(sine)) << angle;
    EXPECT_EQ(waveOf(VectorCosDouble_32f, bitsOf(angle)), bitsOf(cosine)) << angle;
  }
}

TEST(Waves, OfTheShortFlavourHaveTheKnownBits) {
  if (!hasCoarseSines) return;  // Wine under the emulator does not survive a skipped test
  const struct {
    Waves waves;
    float angle, result;
  } cases[] = {
      {VectorSinShort_32f, 1e-20f, 9.998853e-21f},
      {VectorSinShort_32f, 1e-30f, 9.998854e-31f},
      {VectorSinShort_32f, 1, 0.8415414f},
      {VectorSinShort_32f, 3, 0.14110585f},
      {VectorSinShort_32f, 3.1415927f, -8.741275e-08f},
      {VectorSinShort_32f, 10000, -0.305599f},
      {VectorSinShort_32f, 10000.001f, -0.3065441f},
      {VectorCosShort_32f, 0, 1},
      {VectorCosShort_32f, -1, 0.5403337f},
      {VectorCosShort_32f, 1.5707964f, -4.3706375e-08f},
      {VectorCosShort_32f, -1.5707964f, -4.3706375e-08f},
      {VectorCosShort_32f, 2, -0.4161461f},
      {VectorCosShort_32f, 10000, fusesMultiplyAdd ? -0.95207876f : -0.9520788f},
  };
  // These are coarse results: 0.8415414 for the sine of 1 is off by 0.0000837 of the exact
  // 0.84147096, within the share of 0.000181. The sine of 10000 is still coarse, but that of the
  // next float, 10000.001, has the same bits as in the table of exact values, so the pair pins
  // down where the coarse results end.
  for (const auto& [waves, angle, result] : cases) EXPECT_EQ(waveOf(waves, bitsOf(angle)), bitsOf(result)) << angle;
}

// Angles of all magnitudes from 2^-7 on, most of them small.
Bits randomAngles(int count) {
  Random random;
  // Sign and fraction are random bits, and the exponent field is drawn apart. Its lower limit 120
  // stands for 2^-7. Its upper limit is 140, or 2^13, for two angles of three, and 254, or 2^127,
  // for the third. A field of 255 would make an infinity or a NaN.
  return {count, 1, odd,
          [&](int i, int) { return (random.bits() & 0x807fffff) | random.between(120, i % 3 ? 140 : 254) << 23; }};
}

TEST(Waves, AreAsExactAsTheirFlavour) {
  const Bits angles = randomAngles(3000), results(angles.width());
  // The first is close to 161 pi, a zero of the sine, and the second to 161 pi / 2, a zero of the
  // cosine.
  store(angles.floats(0), 505.79642f);  // these two all but hit a zero of a wave, and need every digit of pi
  store(angles.floats(1), 252.89821f);
  for (const auto& [sine, cosine, units, share] : Flavours)
    for (const Waves waves : {sine, cosine}) {
      ASSERT_EQ(waves(angles.floats(), results.floats(), angles.width()), StatusOk);
      for (int i = 0; i < angles.width(); ++i) {
        const long double angle = load(angles.floats(i));
#ifdef _WIN32
        if (std::abs(angle) > 1e4) continue;  // beyond the runtime's own sine
#endif
        const double exact = double(waves == sine ? std::sin(angle) : std::cos(angle));
        // The distance between floats of the size of the result. For 0.84 ilogb gives -1, so the
        // unit is 2^-24, about 6e-8. No angle here is zero, so there is always an exponent to
        // take.
        const double unit = std::ldexp(1.0, std::ilogb(exact) - 23);
        ASSERT_NEAR(load(results.floats(i)), exact, std::max(units * unit, share * std::abs(exact))) << angle;
      }
    }
}

TEST(Waves, DoNotDependOnThePlaceInTheArray) {
  for (const Flavour& flavour : Flavours)
    for (const Waves waves : {flavour.sine, flavour.cosine})
      for (const int count : {63, 64, 65, 257}) {
        const Bits angles = randomAngles(count), results(count);
        ASSERT_EQ(waves(angles.floats(), results.floats(), count), StatusOk);
        // Each value of the array must have the very bits that it gets alone and in place, whether
        // it is computed in the middle or among the last few.
        ASSERT_TRUE(matches(results, [&](int i, int) { return waveOf(waves, angles(i)); }));
      }
}

TEST(Waves, OfWhatIsNoAngle) {
  for (const Flavour& flavour : Flavours) {
    EXPECT_EQ(waveOf(flavour.sine, Minus), Minus);
    for (const Waves waves : {flavour.sine, flavour.cosine}) {
      // A signalling NaN comes back quiet, with its sign and payload kept: 0x7f800001 turns into
      // 0x7fc00001.
      EXPECT_EQ(waveOf(waves, SignallingNan), 0x7fc00001u);
      EXPECT_EQ(waveOf(waves, Minus | SignallingNan), 0xffc00001u);
      float angle = 0;
      // Both pointers are null here too, so the size has to be checked before them.
      EXPECT_EQ(waves(nullptr, nullptr, 0), StatusBadSize);
      EXPECT_EQ(waves(nullptr, &angle, 1), StatusNullPointer);
      EXPECT_EQ(waves(&angle, nullptr, 1), StatusNullPointer);
    }
  }
}

// The hook is a template argument and can capture nothing, so it leaves its findings here.
std::vector<int> reported;

// An index is noted only if the default NaN is already in dst when the hook is called. The hook
// then overwrites it with the index as bits, which shows whether its replacement survives the rest
// of the computation.
void reportAndReplace(Status status, int32_t index, const float*, float* dst) {
  if (status == WarningInfiniteArgument && load<uint32_t>(dst + index) == DefaultNan) reported.push_back(index);
  storeAs<uint32_t>(dst + index, index);
}

TEST(Waves, ReportInfiniteAngles) {
  const auto isInfinite = [](int i) { return i == 0 || i == 2 || i == 299; };
  // Index 299 is odd and gets minus infinity, while 0 and 2 get plus infinity.
  const Bits angles(600, 1, odd, [&](int i, int) { return isInfinite(i) ? Infinity | i % 2 * Minus : 0; }), sines(600);
  EXPECT_EQ(inHostileHost([&] { return VectorSin_32f(angles.floats(), sines.floats(), 600); }),
            WarningInfiniteArgument);
  EXPECT_TRUE(matches(sines, [&](int i, int) { return isInfinite(i) ? DefaultNan : 0; }));

  constexpr Waves hooked = fourier::computeAll<fourier::Sine, fourier::DoubleFlavour, reportAndReplace>;
  // The list outlives the test, so a repeated run would otherwise start with old indices.
  reported.clear();
  EXPECT_EQ(hooked(angles.floats(), angles.floats(), 600), WarningInfiniteArgument);
  EXPECT_EQ(reported, (std::vector{0, 2, 299}));
  EXPECT_TRUE(matches(angles, [&](int i, int) { return isInfinite(i) ? i : 0; }));
}

// ---- Moves ----

// Each is another signalling NaN.
uint32_t markAt(int x, int y) { return SignallingNan + x + (y << 16); }

TEST(Blocks, RegionsKeepTheirBits) {
  const Bits src(5, 3, odd, markAt), dst(5, 3, atFront);
  EXPECT_EQ(RoiCopy_32f_C1R(nullptr, 4, dst.floats(), 4, 0, 0), StatusNullPointer);
  EXPECT_EQ(RoiCopy_32f_C1R(src.floats(), 4, dst.floats(), 4, 1, -1), StatusBadSize);
  EXPECT_EQ(RoiFill_32f_C1R(1, nullptr, 4, 0, 0), StatusNullPointer);
  EXPECT_EQ(RoiFill_32f_C1R(1, dst.floats(), 4, 0, 1), StatusBadSize);
  EXPECT_TRUE(isUntouched(dst));

  EXPECT_EQ(RoiCopy_32f_C1R(src.floats(), src.step(), dst.floats(), dst.step(), 5, 3), StatusOk);
  EXPECT_TRUE(matches(dst, markAt));
  // Reading a volatile pointer keeps the compiler from inlining the call, so the signalling NaN
  // really travels as a float argument and must arrive with its bits unchanged.
  const volatile auto notInlined = RoiFill_32f_C1R;
  static constexpr float Value = std::bit_cast<float>(SignallingNan);
  // With a step of 0 all three rows are written to the same place, row 1. Rows 0 and 2 must keep
  // their marks.
  EXPECT_EQ(notInlined(Value, dst.floats(0, 1), 0, 5, 3), StatusOk);
  EXPECT_TRUE(matches(dst, [](int x, int y) { return y == 1 ? SignallingNan : markAt(x, y); }));

  for (const ImageSize size : {ImageSize{5, 3}, {8, 3}, {5, 4}, {16, 8}}) {
    const Bits block(size.width, size.height);
    // The block is passed without a step, so its rows lie back to back. The sizes pad nothing, the
    // right, the bottom, and both.
    ZeroPadCopy_32f_C1R(src.floats(), src.step(), 5, 3, block.floats(), size.width, size.height);
    EXPECT_TRUE(matches(block, [](int x, int y) { return x < 5 && y < 3 ? markAt(x, y) : 0; }));
  }
}

TEST(Blocks, Scale) {
  const Bits marks(19, 1, odd, markAt);
  EXPECT_EQ(FftInPlaceScale(0, nullptr, 0), StatusNullPointer);
  EXPECT_EQ(FftInPlaceScale(0, marks.floats(), 0), StatusBadSize);
  // A factor of 1 must leave signalling NaNs as they are, which a multiplication would make quiet.
  EXPECT_EQ(FftInPlaceScale(1, marks.floats(), 19), StatusOk);
  EXPECT_TRUE(matches(marks, markAt));
  // A factor of zero, even a negative one, writes plain +0 over everything. Multiplying would keep
  // the NaNs.
  EXPECT_EQ(FftInPlaceScale(-0.0f, marks.floats(), 19), StatusOk);
  EXPECT_TRUE(matches(marks, [](int, int) { return 0; }));

  const Picture<float> numbers(19, 1, odd, [](int i, int) { return i; });
  EXPECT_EQ(FftInPlaceScale(-2.5f, numbers.data(), 19), StatusOk);
  EXPECT_TRUE(matches(numbers, [](int i, int) { return -2.5 * i; }));
}

// Rows of 12 values move 16, and lie 19 values apart.
TEST(Blocks, StridedRowsMoveInEights) {
  constexpr int Rows = 3, Length = 12, Moved = 16, Stride = 19;
  // Gaps are in bytes. Between rows lie 3 unused values, which are 24 bytes of pairs or 12 bytes
  // of a single plane.
  constexpr Placement OfPairs{.gap = (Stride - Moved) * 8, .distance = 4}, OfPlanes{.gap = (Stride - Moved) * 4};
  const auto realAt = [](int x, int y) { return markAt(2 * x, y); };
  const auto imaginaryAt = [](int x, int y) { return markAt(2 * x + 1, y); };
  // Four real parts, then their four imaginary parts. Float 5 is the imaginary part of value 1,
  // which is float 3 of the pairs: 0 + 1 * 2 + 1.
  const auto inFoursAt = [](int x, int y) { return markAt(x / 8 * 8 + x % 4 * 2 + x / 4 % 2, y); };

  const Bits pairs(2 * Moved, Rows, OfPairs, markAt), block(2 * Moved, Rows), fours(2 * Moved, Rows);
  FftStridedGather_32fc(pairs.floats(), block.floats(), Stride, Rows, Length);
  EXPECT_TRUE(matches(block, markAt));
  const Bits re(Moved, Rows, OfPlanes, realAt), im(Moved, Rows, OfPlanes, imaginaryAt);
  FftStridedGatherPlanar_32f(re.floats(), im.floats(), fours.floats(), Stride, Rows, Length);
  EXPECT_TRUE(matches(fours, inFoursAt));

  for (const int flag : {0, 1, 2}) {
    const Bits dst(2 * Moved, Rows, OfPairs);
    // Only flag 1 reads the block in fours. With 0 and 2 it holds pairs, and all three must
    // restore the same rows.
    FftStridedScatter_32fc(dst.floats(), (flag == 1 ? fours : block).floats(), Stride, Rows, Length, flag);
    EXPECT_TRUE(matches(dst, markAt)) << flag;
  }
  const Bits dstRe(Moved, Rows, OfPlanes), dstIm(Moved, Rows, OfPlanes);
  FftStridedScatterPlanar_32f(dstRe.floats(), dstIm.floats(), fours.floats(), Stride, Rows, Length);
  EXPECT_TRUE(matches(dstRe, realAt));
  EXPECT_TRUE(matches(dstIm, imaginaryAt));
}

// reverse(src, dst, count) for elements of so many 32-bit words.
template <class T>
void checkBitReversal(int words, bool inPlace, std::function<void(const T*, T*, int32_t)> reverse) {
  for (int order = 0; order <= 10; ++order) {
    // The element's index is reversed, while the words within an element keep their order. With 2
    // words and order 3, word 7 belongs to element 3, or 011, which reverses to 6, or 110, so mark
    // 13 is expected.
    const auto expected = [=](int word, int) {
      int reversed = 0;
      for (int bit = 0; bit < order; ++bit) reversed = 2 * reversed + (word / words >> bit & 1);
      return markAt(reversed * words + word % words, 0);
    };
    // dst is a reference to one of the two arrays and not a copy, so in place the marks themselves
    // are overwritten.
    const Bits src(words << order, 1, odd, markAt), other(words << order), &dst = inPlace ? src : other;
    reverse(reinterpret_cast<const T*>(src.data()), reinterpret_cast<T*>(dst.data()), 1 << order);
    ASSERT_TRUE(matches(dst, expected)) << words << " words, order " << order << (inPlace ? ", in place" : "");
  }
}

template <class T>
void checkBitReversals(int words, std::initializer_list<void (*)(const T*, T*, int32_t)> copying,
                       std::initializer_list<void (*)(T*, int32_t)> inPlace) {
  for (const auto reverse : copying) checkBitReversal<T>(words, false, reverse);
  // An in-place routine is wrapped into the form with three arguments. The source it ignores is
  // the same memory as data.
  for (const auto reverse : inPlace)
    checkBitReversal<T>(words, true, [=](const T*, T* data, int32_t count) { reverse(data, count); });
}

TEST(Blocks, BitReversal) {
  checkBitReversals<float>(1, {FftBitReverseCopy_32f, FftBitReversePairsCopy_32f},
                           {FftBitReverseInPlace_32f, FftBitReversePairsInPlace_32f});
  checkBitReversals<float>(2, {FftBitReverseCopy_32fc, FftBitReversePairsCopy_32fc},
                           {FftBitReverseInPlace_32fc, FftBitReversePairsInPlace_32fc, FftBitReverseTile_32fc});
  // T is only the type that the routines take. The words count 32 bits each, so one double makes 2
  // and a complex double 4.
  checkBitReversals<double>(2, {FftBitReverseCopy_64f}, {FftBitReverseInPlace_64f, FftBitReversePairsInPlace_64f});
  checkBitReversals<double>(4, {FftBitReverseCopy_64fc}, {FftBitReverseInPlace_64fc, FftBitReversePairsInPlace_64fc});
}

}  // namespace
}  // namespace tessel::VARIANT
