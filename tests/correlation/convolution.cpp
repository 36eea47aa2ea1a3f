// The convolution and both correlations.
#include <cfloat>
#include <vector>

#include "core/image.h"
#include "core/vector.h"
#include "correlation/convolution/rows.h"
#include "routines.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

using Routine = decltype(&ConvFull_32f_C1R);
constexpr Routine Convolve = ConvFull_32f_C1R, Norm = CrossCorrSame_Norm_32f_C1R,
                  NormLevel = CrossCorrSame_NormLevel_32f_C1R;

struct Shapes {
  ImageSize image, kernel;

  friend std::ostream& operator<<(std::ostream& out, Shapes s) {
    return out << s.image.width << 'x' << s.image.height << " by " << s.kernel.width << 'x' << s.kernel.height;
  }
};

// Takes sizes and steps from the pictures. Tests of bad arguments call the routines directly
// instead.
Status call(Routine routine, const Picture<float>& a, const Picture<float>& b, const Picture<float>& dst) {
  return inHostileHost(
      [&] { return routine(a.data(), a.step(), a.size(), b.data(), b.step(), b.size(), dst.data(), dst.step()); });
}

// Whole numbers, with which the references compute exactly, and quickly under an emulator.
struct Numbers {
  // Must stay declared ahead of the values, whose number is computed from them.
  int width, height;
  std::vector<int> values;

  explicit Numbers(ImageSize size, int value = 0)
      : width(size.width), height(size.height), values(width * height, value) {}
  Numbers(ImageSize size, Random& random, int low, int high) : Numbers(size) {
    for (int& value : values) value = random.between(low, high);
  }

  // Does not check its arguments, unlike the operator below, which gives 0 outside. Windows that
  // cross the image's edges rely on that.
  int& at(int x, int y) { return values[y * width + x]; }
  int operator()(int x, int y) const { return x < 0 || x >= width || y < 0 || y >= height ? 0 : values[y * width + x]; }

  // A power of two as the unit keeps the samples exact, so the references can go on with the
  // integers.
  Picture<float> picture(Placement where = tight, float unit = 1) const {
    return {width, height, where, [&](int x, int y) { return (*this)(x, y) * unit; }};
  }
};

// Adds each product where the offsets of its factors lead, so 3 by 2 samples give 4. With factors
// up to 9 and the 2049 taps used below, a sum stays within 2049 * 81 = 165969, far under the 2^24
// up to which a float holds whole numbers.
Numbers convolutionOf(const Numbers& a, const Numbers& b) {
  Numbers sums({a.width + b.width - 1, a.height + b.height - 1});
  for (int y = 0; y < a.height; ++y)
    for (int x = 0; x < a.width; ++x)
      for (int j = 0; j < b.height; ++j)
        for (int i = 0; i < b.width; ++i)
          sums.at(x + i, y + j) += a.values[y * a.width + x] * b.values[j * b.width + i];
  return sums;
}

double correlationOf(Routine routine, const Numbers& image, const Numbers& tpl, int x, int y) {
  int64_t t = 0, s = 0, tt = 0, ss = 0, ts = 0;
  for (int j = 0; j < tpl.height; ++j)
    for (int i = 0; i < tpl.width; ++i) {
      // The window starts half a template before the pixel: a width of 4 covers x - 2 to x + 1.
      // Pixels outside the image are 0 but still count.
      const int64_t cell = tpl(i, j), pixel = image(x - tpl.width / 2 + i, y - tpl.height / 2 + j);
      t += cell;
      s += pixel;
      tt += cell * cell;
      ss += pixel * pixel;
      ts += cell * pixel;
    }
  if (routine == NormLevel) {
    // Multiplying by n keeps the deviations from the mean whole, and the factor cancels in the
    // quotient. With cells 0 and 1 over pixels 0 and 1, n is 2, and tt, ss and ts each become 2 *
    // 1 - 1 * 1 = 1: the result is 1.
    const int64_t n = tpl.values.size();
    tt = n * tt - t * t;
    ss = n * ss - s * s;
    ts = n * ts - t * s;
  }
  // The product of two energies can exceed 64 bits, so it is formed as a double. A black window,
  // or for NormLevel a flat one, has no energy and gives 0.
  return tt && ss ? ts / std::sqrt(double(tt) * ss) : 0;
}

void expectConvolution(Shapes shapes, int turn, bool isExact) {
  Random random(turn);
  const Numbers a(shapes.image, random, -9, 9), b(shapes.kernel, random, -9, 9), expected = convolutionOf(a, b);
  const Picture<float> first = a.picture(placement(turn)), second = b.picture(placement(turn / 3));
  const Picture<float> dst(expected.width, expected.height, placement(turn + 1));
  // With no block allowed, success proves that the heap was not needed.
  const LimitedHeap heap(isExact ? 0 : INT_MAX);
  // Convolution commutes, so odd turns swap the operands and expect the same result.
  ASSERT_EQ(turn % 2 ? call(Convolve, second, first, dst) : call(Convolve, first, second, dst), StatusOk) << shapes;
  EXPECT_TRUE(matches(dst, expected, isExact ? 0 : 0.005)) << shapes;
}

TEST(Convolution, IsExactAndNeedsNoHeapForSmallKernelsOrResults) {
  const Shapes cases[] = {
      {{1, 1}, {1, 1}},      {{3, 1}, {2, 5}},    {{200, 40}, {3, 3}},  {{60, 50}, {10, 12}}, {{150, 9}, {120, 1}},
      {{25, 140}, {1, 120}}, {{1, 7000}, {1, 5}}, {{7000, 1}, {5, 1}},  {{9, 900}, {2, 3}},   {{64, 30}, {11, 11}},
      {{1, 300}, {1, 200}},  {{2, 62}, {23, 62}}, {{130, 1}, {1, 120}},
  };
  int turn = 0;
  for (const Shapes shapes : cases) expectConvolution(shapes, turn++, true);
  for (int width = 1; width < 110; ++width) expectConvolution({{width, 3}, {1 + width % 7, 2}}, turn++, true);
}

TEST(Convolution, IsRightToSinglePrecisionForLargeOnes) {
  const Shapes cases[] = {
      {{230, 110}, {15, 14}}, {{40, 41}, {25, 24}},   {{200, 20}, {20, 60}},
      {{5000, 1}, {700, 1}},  {{1, 2500}, {1, 2049}}, {{3, 900}, {3, 300}},
      {{400, 1}, {12, 12}},   {{1, 200}, {150, 1}},   {{48, 140}, {1, 140}},
  };
  int turn = 0;
  for (const Shapes shapes : cases) expectConvolution(shapes, turn++, false);
}

TEST(AtFullSpeed, ConvolutionTakesColumnsOfMoreThan16MillionRows) {
  // The result has 17 * 2^20 - 1 rows, more than the 2^24 up to which a float can count. The
  // kernel is 0 but for a 1 at row echo, so the image must reappear that far down, with zeros
  // before it and in the 6 rows after it.
  constexpr int pixels = 14 << 20, taps = 3 << 20, echo = taps - 7;
  const Picture<float> image(1, pixels, tight, [](int, int y) { return y % 251; });
  const Picture<float> kernel(1, taps, tight, [](int, int y) { return y == echo; }), dst(1, pixels + taps - 1);
  ASSERT_EQ(call(Convolve, image, kernel, dst), StatusOk);
  EXPECT_TRUE(matches(
      dst, [](int, int y) { return y >= echo && y < echo + pixels ? (y - echo) % 251 : 0; }, 0.01));
}

TEST(Convolution, OfRowsAddsToEachChannelWithItsOwnTaps) {
  const struct {
    decltype(DirectConvolutionRow_32f_C3) routine;
    int samples, channels;
  } layouts[] = {
      {DirectConvolutionRow_32f_C3, 3, 3}, {DirectConvolutionRow_32f_AC4, 4, 3}, {DirectConvolutionRow_32f_C4, 4, 4}};
  const struct {
    int pixels, taps;
    Placement where;
  } rows[] = {{3, 2, tight}, {4, 0, tight}, {4, 1, tight}, {5, 9, atFront}, {21, 7, tight}, {21, 7, odd}};
  Random random;
  for (const auto& layout : layouts)
    for (const auto& row : rows) {
      const int n = layout.samples;
      const Numbers src({n * row.pixels, 1}, random, -9, 9), taps({n * std::max(row.taps, 1), 1}, random, -9, 9);
      // Random contents prove that the routine adds to its destination. The picture dst is made
      // from these sums before the loop below updates them, so it holds the state before the call.
      Numbers sums({src.width + taps.width - n, 1}, random, -9, 9);
      const Picture<float> from = src.picture(row.where), by = taps.picture(row.where), dst = sums.picture(row.where);
      // A refusal returns false and must leave the destination as it was. Zero taps are no reason
      // for one; they add nothing.
      const bool isRefused = row.pixels < 4 || (n == 3 && row.where.distance % 4);
      EXPECT_EQ(inHostileHost([&] { return layout.routine(from.data(), row.pixels, by.data(), row.taps, dst.data()); }),
                !isRefused);
      // Tap k moves the row by k pixels: with n = 4, k = 2 and i = 5, sample 13 receives tap 9
      // times source sample 5. In the AC4 layout the fourth sample stays as it was.
      for (int k = 0; k < row.taps && !isRefused; ++k)
        for (int i = 0; i < src.width; ++i)
          if (i % n < layout.channels) sums.at(k * n + i, 0) += taps(k * n + i % n, 0) * src(i, 0);
      EXPECT_TRUE(matches(dst, sums)) << layout.channels << " of " << n << ": " << row.pixels << " by " << row.taps;
    }
}

// Image and template are scaled by the same unit, which cancels in the quotient, so the integers
// serve as the reference.
void expectCorrelation(Routine routine, const Numbers& image, const Numbers& tpl, int turn, float unit = 1) {
  const Shapes shapes{{image.width, image.height}, {tpl.width, tpl.height}};
  const Picture<float> dst(image.width, image.height, placement(turn));
  const LimitedHeap heap;
  ASSERT_EQ(call(routine, image.picture(placement(turn + 1), unit), tpl.picture(placement(turn + 2), unit), dst),
            StatusOk);
  EXPECT_TRUE(matches(
      dst, [&](int x, int y) { return correlationOf(routine, image, tpl, x, y); }, 1e-4))
      << shapes;
}

TEST(Correlation, FollowsItsFormulaByEveryMethod) {
  // A template of one cell does not deviate from its mean, so NormLevel must give 0 for the two
  // cases of that size.
  const Shapes cases[] = {
      {{1, 1}, {1, 1}},      {{9, 5}, {1, 1}},      {{260, 70}, {2, 3}}, {{150, 90}, {14, 17}}, {{33, 32}, {33, 32}},
      {{3000, 1}, {700, 1}}, {{1, 2000}, {1, 601}}, {{5, 300}, {4, 5}},  {{59, 59}, {12, 12}},  {{4, 1570}, {1, 150}},
  };
  Random random;
  int turn = 0;
  for (const auto [image, tpl] : cases)
    for (const Routine routine : {Norm, NormLevel})
      expectCorrelation(routine, {image, random, 0, 255}, {tpl, random, -50, 200}, turn++);
}

// The unit has many digits, so that sums leave residues behind.
TEST(Correlation, IsZeroOverBlackAndFlatAreasBesideBrightOnes) {
  Random random;
  for (const ImageSize size : {ImageSize{3, 3}, {15, 15}})
    for (const Routine routine : {Norm, NormLevel}) {
      const Numbers tpl(size, random, 0, 9);
      Numbers image({70, 60}, random, 1000, 30000);
      // The flat area starts at column 25 and row 20. The windows checked below lie within it: 15
      // cells wide, they reach from column 33 - 7 = 26 to 61 + 7 = 68. Their result must be
      // exactly 0.
      for (int y = 20; y < 60; ++y)
        for (int x = 25; x < 70; ++x) image.at(x, y) = routine == Norm ? 0 : 12345;
      const Picture<float> dst(70, 60);
      ASSERT_EQ(call(routine, image.picture(tight, 1234.567f), tpl.picture(), dst), StatusOk);
      for (int y = 28; y < 52; ++y)
        for (int x = 33; x < 62; ++x) ASSERT_EQ(dst(x, y), 0) << x << ", " << y;
    }
}

TEST(Correlation, FindsAFaintPatternInABrightImage) {
  Random random;
  const Picture<float> image(40, 40, tight, [&](int, int) { return 60000 + random.between(0, 10); }), dst(40, 40);
  for (const int side : {3, 21}) {
    // The template is cut out around pixel (20, 20), so the correlation there is 1. The squares
    // are near 3.6e9, beyond the 24 digits of a float, while the pattern varies by 10 at most.
    const int corner = 20 - side / 2;
    const Picture<float> tpl(side, side, tight, [&](int x, int y) { return image(corner + x, corner + y); });
    ASSERT_EQ(call(NormLevel, image, tpl, dst), StatusOk);
    EXPECT_NEAR(dst(20, 20), 1, 0.01) << side;
  }
}

// A faint window has about 2^-41 of the energy of the pixels beside it.
TEST(Correlation, ComparesFaintWindowsBesideALargeBrightArea) {
  Random random;
  const Numbers tpl({3, 3}, random, 0, 9);
  Numbers image({75, 20}, random, 1, 3);
  for (int y = 0; y < 20; ++y)
    for (int x = 0; x < 60; ++x) image.at(x, y) = random.between(600'000, 1'000'000);
  const Picture<float> dst(75, 20);
  ASSERT_EQ(call(Norm, image.picture(), tpl.picture(), dst), StatusOk);
  // The windows of these pixels stay within columns 60 to 74, the faint ones.
  for (int x = 61; x < 74; ++x) EXPECT_NEAR(dst(x, 10), correlationOf(Norm, image, tpl, x, 10), 1e-3);
}

// Each outlier drowns the next. The faintest is one of the whole numbers, so the windows that hold it are judged too.
TEST(Correlation, ConfinesOutliersToTheirWindowsByEveryMethod) {
  const float outliers[] = {NAN, -INFINITY, FLT_MAX, -1e15f};
  Random random;
  int turn = 0;
  for (const Shapes shapes :
       {Shapes{{250, 70}, {3, 2}}, {{70, 60}, {15, 16}}, {{3, 1439}, {3, 40}}, {{1, 2500}, {1, 200}}}) {
    const Numbers tpl(shapes.kernel, random, 0, 255);
    Numbers image(shapes.image, random, 0, 15), isSpoiled(shapes.image);
    // The reference knows this outlier, unlike the four stored below, so its windows are compared.
    image.at(image.width / 2, image.height / 8) = 3'000'000;
    const Picture<float> src = image.picture(placement(turn++), 0x1p-10f);
    for (int i = 0; i < 4; ++i) {  // from corner to corner
      const int outlierX = (image.width - 1) * i / 3, outlierY = (image.height - 1) * i / 3;
      store(src.data(outlierX, outlierY), outliers[i]);
      // Computes where the outlier lies in the window of (x, y). If that is inside the template,
      // the pixel depends on it.
      for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
          isSpoiled.at(x, y) |= isInside({outlierX - x + tpl.width / 2, outlierY - y + tpl.height / 2}, shapes.kernel);
    }
    for (const Routine routine : {Norm, NormLevel}) {
      const Picture<float> dst(image.width, image.height, placement(turn));
      ASSERT_EQ(call(routine, src, tpl.picture(), dst), StatusOk);
      const auto expected = [&](int x, int y) {
        // A spoiled pixel is compared with itself, so nothing is asked of its value. The others
        // must come out as if the four outliers were not there.
        return isSpoiled(x, y) ? dst(x, y) : correlationOf(routine, image, tpl, x, y);
      };
      EXPECT_TRUE(matches(dst, expected, 1e-4)) << shapes;
    }
  }
}

TEST(Correlation, FindsAPatternBesideAWideAreaOfMissingData) {
  Random random;
  // The square of 1e20 exceeds the largest float. The template comes from columns 110 to 112, so
  // its window begins right beside the missing data.
  const Picture<float> image(120, 40, tight, [&](int x, int) { return x < 110 ? -1e20f : random.real(0, 1); });
  const Picture<float> tpl(3, 3, tight, [&](int x, int y) { return image(110 + x, 29 + y); }), dst(120, 40);
  ASSERT_EQ(call(NormLevel, image, tpl, dst), StatusOk);
  EXPECT_NEAR(dst(111, 30), 1, 1e-4);
}

TEST(Correlation, CopesWithExtremeImagesAndTemplates) {
  Random random;
  const Numbers image({40, 30}, random, 0, 255), tpl({5, 4}, random, 0, 255);
  // 15360000 and the one cell of 15360001 are below 2^24, so a float holds both. Scaled by 2^-8
  // they are 60000 and 60000 + 1/256.
  Numbers nearlyFlat({7, 7}, 60000 << 8);
  ++nearlyFlat.at(1, 1);
  for (const Routine routine : {Norm, NormLevel}) {
    // At 2^40 the squares of the brightest pixels come near 2^96, and the product of two such
    // energies is beyond a float.
    expectCorrelation(routine, image, tpl, 0, 0x1p40f);
    expectCorrelation(routine, Numbers({40, 30}), tpl, 1);
    expectCorrelation(routine, image, Numbers({5, 4}), 2);
    expectCorrelation(routine, image, Numbers({5, 4}, 77), 3);
    expectCorrelation(routine, image, nearlyFlat, 4, 0x1p-8f);

    const Picture<float> dst(40, 30);
    ASSERT_EQ(call(routine, image.picture(tight, 0x1p-36f), tpl.picture(), dst), StatusOk);
    EXPECT_TRUE(matches(dst, Numbers({40, 30}))) << "too faint to count";
    ASSERT_EQ(call(routine, image.picture(), tpl.picture(tight, NAN), dst), StatusOk);
    EXPECT_TRUE(matches(dst, [](int, int) { return NAN; }));
  }
}

TEST(Correlation, ComparesWhatReachesTheFloorsOfEnergy) {
  const struct {
    Routine routine;
    float cell, pixel;
    double expected;
  } cases[] = {
      {Norm, 1, 0x1.7p-12f, 1},      {Norm, 1, 0x1.6p-12f, 0},      {Norm, 0x1p-24f, 1, 0.5},
      {NormLevel, 1, 0x1.1p-23f, 1}, {NormLevel, 1, 0x1.Fp-24f, 0}, {NormLevel, 0x1p-23f, 1, std::sqrt(0.5)},
  };
  for (const auto& [routine, cell, pixel, expected] : cases) {
    const Picture<float> dst(2);
    // Window 1 covers both samples, 0 and the given one. For Norm the image's energy must reach
    // about 2^-23: 1.4375^2 * 2^-24 does, 1.375^2 * 2^-24 does not. A faint template counts as if
    // it had an energy of 2^-46: a cell of 2^-24 on a pixel of 1 gives 2^-24 / 2^-23 = 0.5.
    const auto pair = [](float second) { return Picture<float>(2, 1, tight, [=](int x, int) { return x * second; }); };
    ASSERT_EQ(call(routine, pair(pixel), pair(cell), dst), StatusOk);
    EXPECT_NEAR(dst(1), expected, 1e-5) << cell << " on " << pixel;
  }
}

TEST(AtFullSpeed, CorrelationOfALargeImageTakesLittleMemory) {
  const Picture<float> image(4000, 3000), tpl(128, 128), dst(4000, 3000);
  const LimitedHeap heap;
  ASSERT_EQ(call(NormLevel, image, tpl, dst), StatusOk);
  // The image has 48 million bytes, so not even one copy of it would stay below these 4 MiB.
  EXPECT_LT(heap.requestedBytes(), 4u << 20);
}

TEST(ConvolutionAndCorrelation, CheckPointersSizesAndStepsInThisOrder) {
  const Picture<float> src(4, 4), dst(8, 8);
  float *const in = src.data(), *const out = dst.data();
  for (const Routine routine : {Convolve, Norm, NormLevel}) {
    EXPECT_EQ(routine(nullptr, 0, {0, 4}, in, 16, {2, 2}, out, 32), StatusNullPointer);
    EXPECT_EQ(routine(in, 0, {0, 4}, nullptr, 16, {2, 2}, out, 32), StatusNullPointer);
    EXPECT_EQ(routine(in, 0, {0, 4}, in, 16, {2, 2}, nullptr, 32), StatusNullPointer);
    EXPECT_EQ(routine(in, 0, {4, -1}, in, 16, {2, 2}, out, 32), StatusBadSize);
    EXPECT_EQ(routine(in, 0, {4, 4}, in, 16, {0, 2}, out, 32), StatusBadSize);
    // A convolution accepts a kernel larger than the image and gets as far as the step of 0. For
    // the correlations such a template is already a bad size.
    EXPECT_EQ(routine(in, 0, {4, 2}, in, 16, {2, 3}, out, 32), routine == Convolve ? StatusBadStep : StatusBadSize);
    EXPECT_EQ(routine(in, 16, {2, 4}, in, -16, {3, 2}, out, 32), routine == Convolve ? StatusBadStep : StatusBadSize);
    EXPECT_EQ(routine(in, 16, {4, 4}, in, 16, {2, 2}, out, 0), StatusBadStep);
  }
  EXPECT_TRUE(isUntouched(dst));
}

TEST(ConvolutionAndCorrelation, WriteNothingWithoutMemory) {
  Random random;
  const auto image = random.picture<float>(60, 50), kernel = random.picture<float>(30, 30);
  for (const Routine routine : {Convolve, Norm, NormLevel}) {
    const Picture<float> dst(89, 79);
    // Allows one block more at each attempt until the call succeeds, so that the failure moves on
    // through the allocations. After each failure the destination must still be untouched, which
    // forbids writing results before the last allocation.
    int blocks = 0;
    for (Status status;; ++blocks) {
      const LimitedHeap heap(blocks);
      if ((status = call(routine, image, kernel, dst)) == StatusOk) break;
      ASSERT_EQ(status, StatusOutOfMemory);
      ASSERT_TRUE(isUntouched(dst));
    }
    EXPECT_GT(blocks, 0);
  }
}

// Overlapping rows make such images of little memory. Their tiles have more bytes than 32 bits can count.
TEST(ConvolutionAndCorrelation, RefuseWhatNoHeapCanHold) {
  // With steps of 4 bytes, a row starts one pixel after the row before: 32768 rows of 32768 need
  // 65535 of these pixels. The two wider sizes go far beyond them, so they must be refused before
  // the pixels are read.
  const Picture<float> row(80000), dst(1);
  const LimitedHeap heap;
  for (const Routine routine : {Convolve, Norm, NormLevel})
    for (const ImageSize size : {ImageSize{10000, 10000}, {32768, 32768}, {1 << 28, 1}, {INT32_MAX, INT32_MAX}})
      EXPECT_EQ(routine(row.data(), 4, size, row.data(), 4, size, dst.data(), 4), StatusOutOfMemory) << size.width;
}

}  // namespace
}  // namespace tessel::VARIANT
