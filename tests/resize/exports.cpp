// What a caller sees: statuses, sizes, the pixels that are written, rounding, and requests at the limits.
#include <cfloat>
#include <vector>

#include "reference.h"
#include "request.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

constexpr double NaN = std::numeric_limits<double>::quiet_NaN(), Infinity = std::numeric_limits<double>::infinity();

// The type picks the export at compile time. Whatever is none of the three integers goes to the
// float routine.
template <class T>
Status resize(const Picture<T>& src, const Picture<T>& dst, const Request& request) {
  if constexpr (std::is_same_v<T, uint8_t>) return call(ResizeSqrPixel_8u_C1R, 1, src, dst, request);
  else if constexpr (std::is_same_v<T, uint16_t>) return call(ResizeSqrPixel_16u_C1R, 1, src, dst, request);
  else if constexpr (std::is_same_v<T, int16_t>) return call(ResizeSqrPixel_16s_C1R, 1, src, dst, request);
  else return call(ResizeSqrPixel_32f_C1R, 1, src, dst, request);
}

template <class T>
Picture<T> plain(int width, int height, T value) {
  return {width, height, tight, [=](int, int) { return value; }};
}

// Every row holds first, first + 1, ...
template <class T>
Picture<T> ramp(int width, int height, int first = 0) {
  return {width, height, odd, [=](int x, int) { return first + x; }};
}

// ---- Checks ----

TEST(Resize, RefusesInOrderAndWritesNothing) {
  constexpr uint32_t twoFlags = AntialiasFlag | EdgeBlendFlag;
  // Many cases break several rules at once, and the status shows which is checked first: sizes,
  // then factors and shifts, then the interpolation, then the limit of 1 for super sampling, and
  // only then whether the region meets the source and covers a pixel.
  const struct {
    Request request;
    Status status;
  } cases[] = {
      {{3, 0, 1, 0, 0, {-1, 0, 4, 4}}, StatusBadSize},
      {{Linear, 1, 1, 0, 0, {0, -1, 4, 4}}, StatusBadSize},
      {{Linear, 1, 1, 0, 0, {}, {0, 0, 0, 4}}, StatusBadSize},
      {{3, 1, 0}, StatusBadResizeFactor},
      {{Linear, NaN}, StatusBadResizeFactor},
      {{Linear, 1, Infinity}, StatusBadResizeFactor},
      {{Linear, 1, 1, -Infinity}, StatusBadResizeFactor},
      {{Nearest, 1, 1, 0, NaN}, StatusBadResizeFactor},
      {{0x100 | Linear}, StatusBadInterpolation},
      {{SuperSampling | twoFlags, 2}, StatusBadInterpolation},
      {{SuperSampling, 1, 1.0000001, 0, 0, {8, 0, 1, 1}}, StatusBadResizeFactor},
      {{SuperSampling, 1.0000001, 1}, StatusBadResizeFactor},
      {{Linear, 1, 1, 0, 0, {0, 8, 1, 1}}, WarningNoIntersection},
      {{Linear, 1, 1, 0, 0, {8, 0, 1, 1}}, WarningNoIntersection},
      {{Linear, 0.05}, WarningEmptyDestination},
      {{Linear | EdgeScaleFlag, 0.2, 1, 0.1}, WarningEmptyDestination},
      {{Linear, 1, 1, 1e300}, WarningEmptyDestination},
      {{Linear, 1, 1, 0, -1e300}, WarningEmptyDestination},
      {{Linear, 1e308, 1, 0, 0, {4, 0, 1, 1}}, WarningEmptyDestination},
      {{Nearest, 1, 1, 3e9, 0, {}, {INT32_MAX, 0, INT32_MAX, 1}}, WarningEmptyDestination},
      {{Linear, 1e-320, 1, 0.5}, StatusBadResizeFactor},
      {{Linear, 1, 1e-320, 0, 0.5}, StatusBadResizeFactor},
      {{Lanczos | AntialiasFlag, 1e-9, 1, 0.5}, StatusBadSize},
  };
  // The cases count on a source of 8 x 8: a region from column 8 begins just past the last one,
  // and 8 * 0.05 = 0.4 ends before the first centre at 0.5.
  const auto src = ramp<uint8_t>(8, 8);
  Picture<uint8_t> dst(8, 8), buffer(1);
  for (const auto& c : cases) EXPECT_EQ(resize(src, dst, c.request), c.status) << &c - cases;
  // The first three rounds pass a null pointer together with a height of 0, so the pointer has to
  // be checked first. The last two have valid pointers and a height or a width of 0.
  for (int null = 0; null < 5; ++null)
    EXPECT_EQ(ResizeSqrPixel_8u_C1R(null == 0 ? nullptr : src.data(), null < 4 ? ImageSize{8, 0} : ImageSize{0, 8}, 8,
                                    Everything, null == 1 ? nullptr : dst.data(), 8, Everything, 1, 1, 0, 0, Linear,
                                    null == 2 ? nullptr : buffer.data()),
              null < 3 ? StatusNullPointer : StatusBadSize);
  EXPECT_TRUE(isUntouched(dst));
}

// With the step 0, one row makes an image of any height.
TEST(Resize, RefusesWindowsWhoseLineNumbersOverflow) {
  const auto src = plain<uint8_t>(8, 1, 77);
  const Picture<uint8_t> buffer(1 << 14);
  for (const uint32_t kind : {Linear, CubicLagrange, Lanczos}) {
    const Picture<uint8_t> dst(8, 4);
    const auto resizeRowsFrom = [&](int top) {
      // The shift of -top brings source row top to destination row 0, so the requests differ only
      // in how close their row numbers come to INT32_MAX.
      return ResizeSqrPixel_8u_C1R(src.data(), {8, INT32_MAX}, 0, {0, top, 8, 4}, dst.data(), dst.step(), {0, 0, 8, 4},
                                   1, 1, 0, -top, kind, buffer.data());
    };
    // The image does have these four rows, and the request is refused all the same. Six rows
    // earlier it is carried out.
    EXPECT_EQ(resizeRowsFrom(INT32_MAX - 4), StatusBadSize);
    // Columns cannot share memory as rows do with a step of 0, so only the refusal is tested, and
    // it has to come before anything is read.
    const ImageRect lastColumns{INT32_MAX - 4, 0, 4, 1};
    EXPECT_EQ(ResizeSqrPixel_8u_C1R(src.data(), {INT32_MAX, 1}, 0, lastColumns, dst.data(), dst.step(), {0, 0, 4, 1}, 1,
                                    1, -lastColumns.x, 0, kind, buffer.data()),
              StatusBadSize);
    EXPECT_TRUE(isUntouched(dst));
    EXPECT_EQ(resizeRowsFrom(INT32_MAX - 10), StatusOk);
    EXPECT_TRUE(matches(dst, [](int, int) { return 77; }));
  }
}

TEST(ResizeGetBufSize, TellsSizesOrRefuses) {
  // There are two kinds of refusal. Bad arguments leave the caller's number as it was, which is -1
  // here, while sizes that are too large come with StatusBadSize and a written 0. A warning still
  // comes with a usable size.
  constexpr int slack = variant >= VariantAvx ? 32 : 16, unwritten = -1;
  const struct {
    ImageSize from, to;
    int channels;
    uint32_t interpolation;
    int32_t size;
    Status status = StatusOk;
  } cases[] = {
      {{9, 9}, {100, 50}, 1, Nearest, 704 + slack},
      {{9, 9}, {100, 50}, 1, Linear | EdgeBlendFlag, 2752 + slack},
      {{9, 9}, {100, 50}, 1, CubicBC, 7360 + slack},
      {{9, 9}, {100, 50}, 1, Lanczos, 9536 + slack},
      {{9, 9}, {64, 32}, 3, Linear, 3200 + slack},
      {{9, 9}, {64, 32}, 4, CubicLagrange, 10240 + slack},
      {{9, 9}, {64, 32}, 3, Lanczos, 10880 + slack},
      {{20, 10}, {10, 10}, 1, Linear | AntialiasFlag, 1856 + slack},
      {{15, 5}, {10, 10}, 3, Lanczos | AntialiasFlag, 3072 + slack},
      {{17, 9}, {1, 1}, 4, SuperSampling | AntialiasFlag, 1024 + slack, WarningAntialiasIgnored},
      {{20000, 20000}, {20000, 20000}, 1, Linear | AntialiasFlag, 0, StatusBadSize},
      {{INT32_MAX, 1}, {1, 1}, 1, Lanczos | AntialiasFlag, 0, StatusBadSize},
      {{9, 9}, {INT32_MAX, 1}, 4, Nearest | AntialiasFlag, 0, StatusBadSize},
      {{9, 9}, {100, 50}, 1, Nearest | AntialiasFlag, 704 + slack, WarningAntialiasIgnored},
      {{9, 0}, {9, 9}, 2, 0, unwritten, StatusBadSize},
      {{9, 9}, {0, 9}, 2, 0, unwritten, StatusBadSize},
      {{9, 9}, {9, 9}, 2, 0, unwritten, StatusBadChannelCount},
      {{9, 9}, {9, 9}, 1, Linear | EdgeScaleFlag | EdgeBlendFlag, unwritten, StatusBadInterpolation},
  };
  for (const auto& c : cases) {
    int32_t size = unwritten;
    // The regions begin at different places to show that only their widths and heights count.
    const ImageRect from{1, 2, c.from.width, c.from.height}, to{3, 4, c.to.width, c.to.height};
    EXPECT_EQ(ResizeGetBufSize(from, to, c.channels, c.interpolation, &size), c.status) << &c - cases;
    EXPECT_EQ(size, c.size) << &c - cases;
  }
  // The sizes and the channel count are bad as well, but the null pointer is reported first.
  EXPECT_EQ(ResizeGetBufSize({}, {}, 2, 0, nullptr), StatusNullPointer);
}

// ---- What is written ----

TEST(Resize, WritesThePixelsWhoseCentresAreCovered) {
  const struct {
    Request request;
    // The range is half-open. In the CubicBC case, columns 2 to 5 of the source are moved by 3 and
    // come to lie on 5 to 8, hence 5 and 9.
    int begin, end;
  } cases[] = {
      {{Linear, 1, 1, 0.5}, 0, 11},
      {{Linear, 2, 1, 0, 0, {}, {5, 0, 9, 1}}, 5, 14},
      {{Linear, 2, 1, 0, 0, {}, {5, 0, INT32_MAX, 1}}, 5, 20},
      {{CubicBC, 1, 1, 3, 0, {2, 0, 4, 1}}, 5, 9},
      {{Nearest, 1, 1, 0, -5, {1, 1, INT32_MAX, INT32_MAX}, Everything}, 1, 10},
      {{Nearest, 0.1, 1, 0.5 - 5e-11}, 0, 2},   // the last centre lies beyond the source
      {{Linear, 1e-30, 1, 0.5 - 5e-11}, 0, 1},  // far beyond
      {{Lanczos, 1e-30, 1, 0.5 + 5e-11}, 0, 1},
      {{Lanczos, 1e300, 1}, 0, 20},
      {{Linear | EdgeScaleFlag, 1.1 + 1e-11, 1, 2 - 5e-11}, 2, 13},  // a hair more on both sides
      {{Linear | EdgeScaleFlag, 0.1 - 1e-11, 1, 5e-11}, 0, 1},       // a hair less
      {{SuperSampling, 1e-9, 1e-9, 0.5, 0.5}, 0, 1},
      {{Linear | AntialiasFlag, 1e-4, 1, 0.5}, 0, 1},
  };
  // A flat source stays 7 under any filter, so the test depends only on which pixels are written.
  // It has six rows so that a shift of -5 still leaves the last one on the single destination row.
  const auto src = plain<uint8_t>(10, 6, 7);
  for (const auto& c : cases) {
    const Picture<uint8_t> dst(20, 1);
    ASSERT_EQ(resize(src, dst, c.request), StatusOk) << &c - cases;
    EXPECT_TRUE(matches(dst, [&](int x, int) { return c.begin <= x && x < c.end ? 7 : dst.untouched(); }))
        << &c - cases;
  }
}

TEST(Resize, ReproducesTheSourceAtFactorOneWithOddSteps) {
  Random random;
  auto src = random.picture<float>(37, 19, odd);
  src.set(5, 5, 0);  // beside these, the least weight for a neighbour shows
  src.set(20, 9, -FLT_MAX);
  const auto colours = random.picture<uint16_t>(4 * 37, 19, odd);
  // With factor 1 and no shift, these filters give all the weight to the pixel itself.
  // CubicBSpline is left out, as it blurs even then.
  for (const uint32_t kind : {Nearest, Linear, CubicLagrange, CubicCatmullRom, Lanczos, SuperSampling}) {
    const Picture<float> dst(37, 19, odd);
    EXPECT_EQ(resize(src, dst, {kind}), StatusOk);
    EXPECT_TRUE(matches(dst, src)) << kind;
    const Picture<uint16_t> copy(4 * 37, 19, odd);
    EXPECT_EQ(call(ResizeSqrPixel_16u_AC4R, 4, colours, copy, {kind}), StatusOk);
    // The fourth sample of each pixel keeps the bytes the picture was made with, whatever the
    // source holds there.
    EXPECT_TRUE(matches(copy, [&](int x, int y) { return x % 4 < 3 ? colours(x, y) : copy.untouched(); })) << kind;
  }
}

TEST(Resize, StandsInForKindsThatCannotBeHad) {
  const struct {
    ImageSize size;
    // used names what the request has to equal, element for element. A fallback keeps the
    // antialiasing: Lanczos on 3 x 3 turns into Linear, still antialiased. A warning is expected
    // only where the flag itself is dropped.
    uint32_t asked, used;
    Status status = StatusOk;
  } cases[] = {
      {{5, 30}, Lanczos, CubicLagrange},
      {{30, 3}, CubicBSpline, Linear},
      {{1, 1}, Lanczos, Nearest},
      {{3, 3}, Lanczos | AntialiasFlag, Linear | AntialiasFlag},
      {{9, 9}, Nearest | AntialiasFlag, Nearest, WarningAntialiasIgnored},
      {{9, 9}, SuperSampling | AntialiasFlag, SuperSampling, WarningAntialiasIgnored},
  };
  Random random;
  for (const auto& c : cases) {
    // Random samples make it unlikely that two different filters agree by chance, which a flat
    // source could not rule out.
    const auto src = random.picture<int16_t>(c.size.width, c.size.height);
    const Picture<int16_t> asked(30, 30), used(30, 30);
    EXPECT_EQ(resize(src, asked, {c.asked, 0.9, 0.8}), c.status);
    EXPECT_EQ(resize(src, used, {c.used, 0.9, 0.8}), StatusOk);
    EXPECT_TRUE(matches(asked, used)) << &c - cases;
  }
}

TEST(Resize, ShadesPartlyCoveredPixels) {
  const auto src = plain<uint8_t>(4 * 2, 2, 201);
  // Two columns from 1.5 reach to 3.5 and so cover half of columns 1 and 3. Two rows from 0.25
  // reach to 2.25 and cover three quarters of row 0 and a quarter of row 2.
  const double columns[] = {0, 0.5, 1, 0.5, 0}, rows[] = {0.75, 1, 0.25, 0};
  for (const uint32_t flag : {EdgeScaleFlag, EdgeBlendFlag}) {
    const auto dst = plain<uint8_t>(4 * 5, 4, 100);
    ASSERT_EQ(call(ResizeSqrPixel_8u_AC4R, 4, src, dst, {Linear | flag, 1, 1, 1.5, 0.25}), StatusOk);
    EXPECT_TRUE(matches(dst, [&](int x, int y) {
      // The corner at column 1, row 0 is covered by 0.5 * 0.75 = 0.375. Blended it is 100 + 101 *
      // 0.375 = 137.875, hence 138; scaled it is 201 * 0.375 = 75.375, hence 75.
      const double coverage = columns[x / 4] * rows[y], under = flag == EdgeBlendFlag ? 100 : 0;
      return coverage == 0 || x % 4 == 3 ? 100 : std::floor(under + (201 - under) * coverage + 0.5);
    }));
  }
  const Picture<int16_t> dst(2, 1);
  resize(plain<int16_t>(1, 1, -201), dst, {Nearest | EdgeScaleFlag, 1.5});
  // The one source pixel reaches to 1.5, so pixel 1 is half covered and comes to -100.5, which has
  // to round away from zero.
  EXPECT_EQ(dst(1), -101);
}

// ---- Rounding ----

// Half a pixel to the side, a ramp is all ties: pixel x is first + x - 0.5.
TEST(Resize, RoundsAsTheVariantDoes) {
  // The first argument is there only for its type, which picks the export and the pictures.
  const auto shifted = [](auto sample, int first, uint32_t interpolation, double shift, int x, int y) {
    const Picture<decltype(sample)> dst(41, 8);
    resize(ramp<decltype(sample)>(40, 8, first), dst, {interpolation, 1, 1, shift});
    return dst(x, y);
  };
  // The value is 0 + 3 - 0.5 = 2.5, which rounding to even would bring to 2.
  EXPECT_EQ(shifted(uint8_t(), 0, Linear, 0.5, 3, 3), 3);
  EXPECT_EQ(shifted(int16_t(), -5, Linear, 0.5, 3, 3), -3);
  // Here 3.5 goes down to 3, while rounding away from zero and rounding to even would both give 4.
  EXPECT_EQ(shifted(uint16_t(), 0, Linear, 0.5, 4, 0), variant >= VariantSse41 ? 3 : 4);
  EXPECT_EQ(shifted(uint16_t(), 0, Linear, 0.5, 4, 7), 4);  // at the edge
  // The SSE2 variants round the cubic tie of 2.5 to even. Row 3 has its whole window within the
  // source, unlike row 0 below.
  EXPECT_EQ(shifted(uint8_t(), 0, CubicCatmullRom, 0.5, 3, 3), variant >= VariantSse2 ? 2 : 3);
  EXPECT_EQ(shifted(int16_t(), -5, CubicCatmullRom, 0.5, 3, 3), variant >= VariantSse2 ? -2 : -3);
  EXPECT_EQ(shifted(uint8_t(), 0, CubicCatmullRom, 0.5, 3, 0), 3);  // at the edge
  EXPECT_EQ(shifted(uint16_t(), 0, Linear | AntialiasFlag, 0, 2, 7), variant >= VariantSsse3 ? 2 : 3);
  EXPECT_EQ(shifted(int16_t(), -5, SuperSampling, 0.5, 3, 3), -3);
  // 996 + 3 - 0.50002 is 998.49998. Floats of that size lie about 0.00006 apart, so it becomes
  // 998.5 and rounds to 999, while the generic variant keeps it below the half.
  EXPECT_EQ(shifted(int16_t(), 996, Linear, 0.50002, 3, 3), variant == VariantGeneric ? 998 : 999);  // a float's half
}

// Half a pixel to the side, the middle of a step is a tie for any symmetric filter. Its weights may fall a little short
// of that.
TEST(Resize, RoundsLanczosAndEdgeHalvesAway) {
  for (const uint32_t kind : {CubicBC, Lanczos})
    for (const int height : {1, -1, 5}) {
      const Picture<int16_t> src(12, 8, tight, [=](int x, int) { return x < 6 ? 0 : height; }), dst(12, 8);
      resize(src, dst, {kind, 1, 1, 0.5});
      // Lanczos is also asked for row 3, whose window of six rows lies wholly inside the source.
      // CubicBC is asked only for rows whose windows pass the top or bottom edge.
      for (const int y : {0, 6, kind == Lanczos ? 3 : 7}) EXPECT_EQ(dst(6, y), std::round(height / 2.0)) << kind;
    }
}

// Half a pixel to the side, multiples of 8 come to whole and half numbers. There are several strips of columns.
template <class Routine>
void expectCubicHalves(Routine* routine, int samples) {
  Random random;
  const reference::Axis across{1100 / samples, 1, 0.5}, down{12, 1, 0};
  // The weights are sixteenths, -1, 9, 9 and -1, so multiples of 8 give sums in steps of a half,
  // without any rounding before the last.
  const Picture<uint8_t> src(samples * across.size, down.size, tight, [&](int, int) { return random.bits() & ~7; });
  const Picture<uint8_t> dst(src.width(), src.height());
  ASSERT_EQ(call(routine, samples, src, dst, {CubicCatmullRom, 1, 1, across.shift}), StatusOk);
  EXPECT_TRUE(matches(dst, [&](int i, int y) -> double {
    if (i % samples == 3) return dst.untouched();
    const reference::Taps column = across.tapsOf(i / samples, CubicCatmullRom, false);
    const reference::Taps row = down.tapsOf(y, CubicCatmullRom, false);
    const double sum = weightedSum(column, row, [&](int x, int y) { return src(x * samples + i % samples, y); });
    // Where a window passes an edge of the source on either axis, halves go away from zero in
    // every variant. Elsewhere the variants from SSE2 on round to even: samples of 0, 0, 8 and 0
    // give 4.5, which becomes 4 inside and 5 at an edge.
    const bool goAway = variant < VariantSse2 || column.atEdge || row.atEdge;
    // The outer weights are negative, so the sum can leave the range: 0, 248, 248 and 0 give 279.
    return std::clamp(goAway ? std::round(sum) : std::nearbyint(sum), 0.0, 255.0);
  }));
}

TEST(Resize, RoundsCubicHalvesToEvenAwayFromEdges) {
  expectCubicHalves(ResizeSqrPixel_8u_C1R, 1);
  expectCubicHalves(ResizeSqrPixel_8u_AC4R, 4);
}

template <class T>
void expectExactBlockMeans() {
  Random random;
  // 120 and 24 are multiples of every block's sides, so no block is cut off.
  const auto src = random.picture<T>(120, 24);
  for (const ImageSize block : {ImageSize{2, 2}, {4, 4}, {1, 2}, {3, 2}, {2, 1}, {6, 1}, {5, 12}}) {
    const Picture<T> dst(120 / block.width, 24 / block.height);
    const double xFactor = asStored(1.0 / block.width), yFactor = asStored(1.0 / block.height);
    resize(src, dst, {SuperSampling, xFactor, yFactor});
    EXPECT_TRUE(matches(dst,
                        [&](int x, int y) {
                          int sum = 0;
                          for (int i = 0; i < block.width * block.height; ++i)
                            sum += src(x * block.width + i % block.width, y * block.height + i / block.width);
                          // The mean is the sum times the stored product of the factors, not the
                          // sum divided by the count. For blocks such as 3 x 2 the product is not
                          // exact, and the two ways could round a half differently.
                          return std::round(asStored(sum * asStored(xFactor * yFactor)));
                        }))
        << block.width << " x " << block.height;
  }
}

TEST(Resize, AveragesWholeBlocksExactly) {
  expectExactBlockMeans<uint8_t>();
  expectExactBlockMeans<int16_t>();
}

// Floats hold these factors: the emulator rounds to the host's precision even what the x87 unit only copies.
TEST(Resize, IgnoresTheHostsArithmetic) {
  Random random;
  const auto src = random.picture<int16_t>(24, 24);
  // The | 0u gives the enumerator the type of its neighbours, so that the list has a single
  // element type.
  for (const uint32_t interpolation : {Linear | EdgeBlendFlag, Lanczos | AntialiasFlag, SuperSampling | 0u}) {
    const Request request{interpolation, 0.75, 0.625, 0.25, 0.125};
    const Picture<int16_t> usual(20, 16), hostile(20, 16);
    resize(src, usual, request);
    // The same request has already run under the usual settings, and both results have to agree in
    // every element.
    EXPECT_EQ(inHostileHost([&] { return resize(src, hostile, request); }), StatusOk);
    EXPECT_TRUE(matches(hostile, usual)) << interpolation;
  }
}

// ---- At the limits ----

TEST(Resize, AveragesWhiteToWhiteOverAnyArea) {
  const auto white = plain<uint16_t>(300, 1025, 65535);
  // In the second request, 300 * 300 samples of 65535 add up to 5898150000, beyond 4294967295. In
  // the third, a pixel spans 100 x 100 source pixels of which the region offers one, so the mean
  // has to be taken over what is there, or white would turn dark.
  const Request requests[] = {
      {SuperSampling, 1, 1 / 512.5},
      {SuperSampling, 1 / 300.0, 1 / 300.0},                    // more than 32 bits
      {SuperSampling, 0.01, 0.01, 0.495, 0.495, {0, 0, 1, 1}},  // far more than the region
  };
  for (const Request& request : requests) {
    const Picture<uint16_t> dst(1, 1);
    EXPECT_EQ(resize(white, dst, request), StatusOk);
    EXPECT_EQ(dst(0), 65535) << &request - requests;
  }
  const Picture<uint8_t> dst(1, 4);  // from tall blocks
  // Each destination pixel averages 4 * 80 = 320 samples, and 320 * 255 = 81600 no longer fits
  // into 16 bits.
  EXPECT_EQ(resize(plain<uint8_t>(4, 320, 255), dst, {SuperSampling, 1 / 4.0, 1 / 80.0}), StatusOk);
  EXPECT_TRUE(matches(dst, [](int, int) { return 255; }));
}

TEST(Resize, AveragesFromAWholePixelThatItJustMisses) {
  const Picture<float> dst(4, 1);
  // Pixel 0 begins at source position 2 - 4e-8. It has to count as 2, so that columns 2 and 3
  // average to exactly 2.5 without a sliver of column 1.
  resize(ramp<float>(12, 1), dst, {SuperSampling, 0.5, 1, -1 + 2e-8});
  EXPECT_TRUE(matches(dst, [](int x, int) { return 2.5 + 2 * x; }));
}

// The shift keeps taps off the very end of a filter, where a weight of 0 may or may not meet the NaN. Areas have no
// such end, and begin with a whole pixel.
void expectNaNWithinReach(uint32_t kind, bool antialiased, double factor, AnchorPoint nan) {
  constexpr int side = 24;
  const reference::Axis axis{side, factor, kind == SuperSampling ? 0 : 0.0625};
  // Marks each destination line that has a tap on the given source line. As the axes are filtered
  // separately, a pixel sees the NaN exactly where both its column and its row are marked.
  const auto linesThatReach = [&](int line) {
    std::vector<bool> reach(size_t(side * factor));
    for (size_t i = 0; i < reach.size(); ++i)
      for (const reference::Tap tap : axis.tapsOf(i, kind, antialiased).taps) reach[i] = reach[i] || tap.line == line;
    return reach;
  };
  const std::vector<bool> columns = linesThatReach(nan.x), rows = linesThatReach(nan.y);
  auto src = plain<float>(side, side, 1);
  src.set(nan.x, nan.y, float(NaN));
  const Picture<float> dst(columns.size(), rows.size());
  resize(src, dst, {kind | (antialiased ? AntialiasFlag : 0), factor, factor, axis.shift, axis.shift});
  const auto expectedAt = [&](int x, int y) { return columns[x] && rows[y] ? NaN : 1; };
  EXPECT_TRUE(matches(dst, expectedAt, 1e-5)) << kind << (antialiased ? "a" : "") << " by " << factor << ", " << nan.x;
}

// It lies on an edge, or as far inside as a whole window from that edge reaches.
TEST(Resize, KeepsANaNWithinTheFiltersReach) {
  const struct {
    bool antialiased;
    double factor;
  } cases[] = {{false, 2}, {true, 2}, {true, 0.25}};
  for (const auto& [kind, taps] : {std::pair{Linear, 2}, {CubicBC, 4}, {Lanczos, 6}})
    for (const auto& c : cases)
      for (const int inset : {0, int(taps / std::min(c.factor, 1.0)) - 1}) {
        expectNaNWithinReach(kind, c.antialiased, c.factor, {inset, 23 - inset});
        expectNaNWithinReach(kind, c.antialiased, c.factor, {23 - inset, inset});
      }
  expectNaNWithinReach(SuperSampling, false, 1 / 8.0, {8, 15});
  expectNaNWithinReach(SuperSampling, false, 1 / 8.0, {15, 8});
}

// By these factors, a strip takes as many columns as the scratch memory holds. Only a sanitizer sees it take more.
TEST(Resize, KeepsToItsScratchMemory) {
  const Picture<uint8_t> colours(4 * 50, 8), grey(43, 8);
  EXPECT_EQ(call(ResizeSqrPixel_8u_AC4R, 4, plain<uint8_t>(4 * 400, 8, 9), colours, {CubicBC, 1 / 8.0}), StatusOk);
  EXPECT_EQ(resize(plain<uint8_t>(435, 8, 9), grey, {Lanczos, 1 / 10.0}), StatusOk);
}

// A flat image with one channel or with four, and no heap.
void expectAntialiasedWithinBuffer(ImageSize from, ImageSize to, int samples, double tolerance = 0) {
  const auto src = plain<uint8_t>(samples * from.width, from.height, 9);
  const Picture<uint8_t> dst(samples * to.width, to.height);
  const Request request{Lanczos | AntialiasFlag, double(to.width) / from.width, double(to.height) / from.height};
  // With no blocks left on the heap, StatusOk means that the routine got by without allocating.
  const LimitedHeap none(0);
  ASSERT_EQ(call(samples == 1 ? ResizeSqrPixel_8u_C1R : ResizeSqrPixel_8u_AC4R, samples, src, dst, request), StatusOk)
      << from.width << " x " << from.height;
  const auto expectedAt = [&](int x, int) { return x % samples < 3 ? 9 : dst.untouched(); };
  EXPECT_TRUE(matches(dst, expectedAt, tolerance));
}

TEST(Resize, AntialiasesWholeImagesWithinTheBuffer) {
  expectAntialiasedWithinBuffer({256, 256}, {32, 32}, 1);
  expectAntialiasedWithinBuffer({1500, 8}, {8, 8}, 4);
  expectAntialiasedWithinBuffer({6, 2000}, {1, 1}, 1);
}

TEST(AtFullSpeed, ResizeAntialiasesTheLongestWindowsWithinTheBuffer) {
  // Rounding errors add up over windows of more than a million lines, so the 9 may come out one
  // level off.
  constexpr double drift = 1;
  expectAntialiasedWithinBuffer({1, 1'100'000}, {1, 1}, 1, drift);
  expectAntialiasedWithinBuffer({1'100'000, 9}, {8, 8}, 4, drift);
}

TEST(Resize, AllocatesOnlyWhereTheBufferCannotDo) {
  const auto src = plain<uint8_t>(4 * 600, 40, 9);
  const auto isResized = [](const Picture<uint8_t>& dst) {
    return matches(dst, [&](int x, int) { return x % 4 < 3 ? 9 : dst.untouched(); });
  };
  for (const uint32_t kind : {Nearest, Linear, CubicBC, Lanczos})
    for (const double xFactor : {1 / 15.9, 1 / 100.0}) {
      const LimitedHeap none(0);
      const Picture<uint8_t> dst(4 * 3, 400);
      EXPECT_EQ(call(ResizeSqrPixel_8u_AC4R, 4, src, dst, {kind, xFactor, 10}), StatusOk);
      EXPECT_TRUE(isResized(dst));
    }

  // The region is a single pixel, but a factor of 0.01 still stretches the Lanczos window to 6 /
  // 0.01 = 600 columns. The other request has a destination region of INT32_MAX rows, far more
  // than its canvas.
  const Request narrowRegion{Lanczos | AntialiasFlag, 0.01, 0.1, 0.495, 0.45, {0, 0, 1, 1}};
  const Request refusedSize{Linear, 1, 1, 0, 0, Everything, {0, 0, 1, INT32_MAX}};
  for (const Request& request : {narrowRegion, refusedSize})
    for (const int blocks : {0, 1}) {
      const LimitedHeap heap(blocks);
      const Picture<uint8_t> dst(4, request.interpolation == Linear ? 40 : 1);
      EXPECT_EQ(call(ResizeSqrPixel_8u_AC4R, 4, src, dst, request), blocks ? StatusOk : StatusOutOfMemory);
      EXPECT_TRUE(blocks ? isResized(dst) : isUntouched(dst));
    }
}

}  // namespace
}  // namespace tessel::VARIANT
