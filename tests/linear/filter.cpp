/*
 * Runs the 16-bit signed, 16-bit unsigned and float filters on made-up pictures and compares each
 * result with a sum worked out pixel by pixel. A test builds taps and a source picture, filtered()
 * shifts the source pointer so that a window starts at the wanted column whatever the anchor, and
 * overWindow() or sumAt() refolds the same window for the expected value. How closely the two must
 * agree depends on the variant's constants hasVectors and fusesMultiplyAdd, on the taps and on the
 * width. The last tests go beyond this path: one calls the inner filter on four-channel data, the
 * other passes bad arguments.
 */
#include "filter/linear/filter.h"

#include <array>
#include <cfloat>
#include <functional>
#include <vector>

#include "routines.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Taps lie row by row, with size.width * size.height values. The float filter takes no divisor, so
// float kernels leave it at 1.
template <class Tap>
struct Taps {
  ImageSize size;
  std::vector<Tap> values;
  int32_t divisor = 1;

  // Calls tapAt once for each position, row by row, so a tapAt that draws random numbers fills the
  // taps in a fixed order. The result is converted to Tap, which rounds doubles when Tap is float.
  template <class TapAt>
  static Taps made(ImageSize size, TapAt tapAt, int32_t divisor = 1) {
    Taps taps{size, {}, divisor};
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) taps.values.push_back(Tap(tapAt(x, y)));
    return taps;
  }
  // The kernel borrows the values, so it must not outlive these taps.
  linear::Kernel<Tap> kernel() const { return {values.data(), size}; }

  friend std::ostream& operator<<(std::ostream& out, const Taps& taps) {
    return out << taps.size.width << "x" << taps.size.height << " over " << taps.divisor;
  }
};
using WholeTaps = Taps<int32_t>;
using FloatTaps = Taps<float>;

// Gives the float filter the parameter list of the integer ones, so that generic callers can pass
// a divisor to all three. It is dropped here.
Status filterFloats(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, const float* kernel,
                    ImageSize kernelSize, AnchorPoint anchor, int32_t /*divisor*/) {
  return Filter_32f_C1R(src, srcStep, dst, dstStep, size, kernel, kernelSize, anchor);
}
// The argument is a mere tag: filterFor(T()) picks the entry point by pixel type.
constexpr auto filterFor(int16_t) { return Filter_16s_C1R; }
constexpr auto filterFor(uint16_t) { return Filter_16u_C1R; }
constexpr auto filterFor(float) { return filterFloats; }

// Rows lie whole elements apart, but at any address.
constexpr Placement Places[] = {tight, {.gap = 4, .distance = 1}, atFront};

// The windows from column x on, filtered in a hostile host that has no memory to spare. The anchor lies anywhere, and
// every other time the steps have a stray byte.
template <class T, class Tap>
Picture<T> filtered(const Picture<T>& src, const Taps<Tap>& taps, int x, int width) {
  // Only rows where the whole window fits give a result: 5 source rows and 3 rows of taps leave 3.
  Picture<T> dst(width, src.height() - taps.size.height + 1, Places[width % 3]);
  // Both parts follow from the width, so a failure can be repeated. They run from -2 to 4 and from
  // -1 to 3, hence also outside small kernels; width 16 gives {0, 2}.
  const AnchorPoint anchor{width % 7 - 2, 3 - width % 5};
  // A window reaches size - 1 - anchor pixels to the left of and above its origin. Moving the
  // origin by as much cancels the anchor: with 3 taps, anchor 0 and x = 0 the origin is column 2,
  // and the window still covers columns 0 to 2.
  const ptrdiff_t left = x + taps.size.width - 1 - anchor.x, top = taps.size.height - 1 - anchor.y;
  const T* const origin = advanced(src.data(), top * src.step() + left * ptrdiff_t(sizeof(T)));
  const auto call = [&] {
    // Expected pixels are read with the plain step, so the extra byte at odd widths must not
    // change which elements are used.
    return filterFor(T())(origin, src.step() + width % 2, dst.data(), dst.step() + width % 2, dst.size(),
                          taps.values.data(), taps.size, anchor, taps.divisor);
  };
  // The limit lasts until the function returns, so the destination is made before it.
  const LimitedHeap heap(0);
  EXPECT_EQ(inHostileHost(call), StatusOk);
  return dst;
}

template <class T, class Tap>
Picture<T> filtered(const Picture<T>& src, const Taps<Tap>& taps) {
  return filtered(src, taps, 0, src.width() - taps.size.width + 1);
}

// Folds add(sum, tap, pixel) over a window, from top to bottom and from left to right.
template <class Sum, class T, class Tap, class Add>
Sum overWindow(const Picture<T>& src, const Taps<Tap>& taps, int x, int y, Add add, int samples = 1) {
  // Taps run backwards while pixels run forwards, as in a convolution: taps 1, 2, 3 over pixels a,
  // b, c give 3a + 2b + c. With interleaved channels, samples is the distance between neighbours
  // of one channel.
  Sum sum = 0;
  auto tap = taps.values.rbegin();
  for (int j = 0; j < taps.size.height; ++j)
    for (int i = 0; i < taps.size.width; ++i) sum = add(sum, *tap++, src(x + i * samples, y + j));
  return sum;
}

template <class Sum, class T, class Tap>
Sum sumAt(const Picture<T>& src, const Taps<Tap>& taps, int x, int y, int samples = 1) {
  // Tap and pixel become Sum before they are multiplied, so with int64_t even a 32-bit tap times a
  // 16-bit pixel cannot overflow.
  const auto add = [](Sum sum, Sum tap, Sum pixel) { return sum + tap * pixel; };
  return overWindow<Sum>(src, taps, x, y, add, samples);
}

// The next step of a sum in the variant's precision.
Real plusProduct(Real sum, float tap, float pixel) {
  // The fused form rounds once, to float, while the other computes the product and the sum as
  // separate steps. The last bit can differ, and some tests compare bits, so the choice must
  // follow the variant.
  return fusesMultiplyAdd ? std::fma(tap, pixel, float(sum)) : asStored<Real>(sum + Real(tap) * pixel);
}

template <class T>
T exactQuotient(int64_t sum, int64_t divisor) {
  // Works on magnitudes and rounds halves to even. Adding whole % 2 lets a tie round up just when
  // whole is odd: 5 / 2 gives 2 + (2 + 0 > 2) = 2, and 7 / 2 gives 3 + (2 + 1 > 2) = 4. The sign
  // returns before saturation. The divisor must not be zero.
  const int64_t whole = std::abs(sum / divisor), twiceRest = 2 * std::abs(sum % divisor);
  const int64_t magnitude = whole + (twiceRest + whole % 2 > std::abs(divisor));
  return saturated<T>((sum < 0) != (divisor < 0) ? -magnitude : magnitude);
}

template <class T>
T nearestPixel(float value) {
  // llrint follows the current rounding mode, by default to nearest with halves to even, and the
  // result is then clamped to the pixel type.
  return saturated<T>(std::llrint(value));
}

int16_t timesReciprocal(int64_t sum, int32_t divisor) {
  // The sum, the reciprocal and their product are each rounded, so near a tie this may differ from
  // exactQuotient. A direct division would not reproduce that.
  return nearestPixel<int16_t>(float(sum) * (1 / float(divisor)));
}

template <class Tap>
Taps<Tap> product(const std::vector<Tap>& column, const std::vector<Tap>& row, int32_t divisor = 1) {
  // The column {1, 2, 1} times the row {7, 0, 7} gives the rows 7 0 7, 14 0 14 and 7 0 7. Products
  // are formed in the tap type and must fit it.
  const auto tapAt = [&](int x, int y) { return column[y] * row[x]; };
  return Taps<Tap>::made({int(row.size()), int(column.size())}, tapAt, divisor);
}

// A column times a row, whose smallest tap does not divide the others.
WholeTaps product(ImageSize size, int unit, int32_t divisor) {
  // With unit 1 the first two rows start 15, 10, 10 and -9, -6, -6: the smallest magnitude is 6,
  // and 15 and 10 are not multiples of it.
  const auto tapAt = [=](int x, int y) { return unit * (x % 3 ? 2 : 3) * (y % 4 == 1 ? -3 : 5); };
  return WholeTaps::made(size, tapAt, divisor);
}

// In single precision throughout, as callers make them.
FloatTaps gaussian(int side, float sigma) {
  auto taps = FloatTaps::made({side, side}, [=](int x, int y) {
    const int dx = x - side / 2, dy = y - side / 2;
    return std::exp(asStored<float>(-(dx * dx + dy * dy) / (2 * sigma * sigma)));
  });
  // The running total and each division round, so the taps are only nearly a column times a row.
  // The tests of factors depend on this nearness.
  float total = 0;
  for (const float tap : taps.values) total += tap;
  for (float& tap : taps.values) tap /= total;
  return taps;
}

class Filter : public testing::Test {
 protected:
  Random random;

  // A width for every kind of block, with and without a rest.
  static constexpr int Widths[] = {1, 2, 3, 5, 8, 15, 16, 17, 31, 33, 48, 53};

  // Integers have many of their limits, and many small numbers whose quotients are ties.
  template <class T>
  Picture<T> sourceFor(ImageSize kernel, int width, int height = 2) {
    const auto pixelAt = [&](int, int) {
      using Limits = std::numeric_limits<T>;
      // This is no constexpr if, so the integer branch below must compile for float too, though
      // floats never reach it.
      if (std::is_floating_point_v<T>) return random.value<T>();
      return random.oneOf(std::array{random.value<T>(), T(random.between(0, 9)), Limits::min(), Limits::max()});
    };
    // The kernel's size less one is added, so that filtering gives exactly width by height pixels:
    // width 16 under 3 taps needs 18 columns.
    return {width + kernel.width - 1, height + kernel.height - 1, random.oneOf(Places), pixelAt};
  }

  WholeTaps randomTaps(ImageSize size, int low, int high, int32_t divisor) {
    const auto tapAt = [&](int, int) { return random.between(low, high); };
    return WholeTaps::made(size, tapAt, divisor);
  }

  // Every way to sum and to divide, and both sides of the limits between them.
  std::vector<WholeTaps> wholeKernels() {
    // Several entries differ by one step around a limit: {32766, 32766, 2} weighs 65534 and
    // {32766, 32766, 3} weighs 65535, which the signed test treats differently. Others provoke
    // saturation: -32768 over the divisor -1 is 32768, one more than a signed pixel holds. The
    // random kernels are drawn anew at each call.
    return {{{1, 1}, {1}, 2},
            {{1, 1}, {-98304}, INT32_MIN},
            {{3, 1}, {0, 1, 0}, -1},
            {{3, 1}, {0, 6500, 0}, 1000},
            {{2, 1}, {6500, 0}, 1000},
            {{3, 1}, {32766, 32766, 2}, 71451},  // with these divisors, the brightest window lies next to a tie
            {{3, 1}, {32766, 32766, 3}, 70398},
            {{3, 1}, {32767, 0, 0}, 71777},
            {{3, 1}, {32767, 1, 0}, 52593},
            {{3, 1}, {-32768, 0, 0}, 41781},
            {{1, 1}, {512}, 14519},
            {{1, 1}, {513}, 1024},
            {{3, 1}, {-32767, -32767, 0}, 1 << 17},
            {{3, 1}, {-32767, 0, 0}, -32768},
            {{3, 1}, {16384, 16384, 0}, 32768},
            {{2, 1}, {-768, 0}, 16777217},
            {{1, 3}, {32767, 2, 32767}, 65536},  // the darkest window sums to -2^31
            {{1, 3}, {32767, 2, 32767}, 1},
            {{1, 3}, {32767, 2, 32767}, -1},
            {{1, 3}, {32767, 3, 32767}, 65537},
            {{1, 2}, {-32768, -32768}, 65536},
            {{1, 2}, {-32768, 32767}, INT32_MIN},
            {{1, 2}, {-32768, 0}, INT32_MAX},  // the nearest that a quotient comes to a tie
            {{1, 2}, {343, 0}, 98},            // even a reciprocal in double precision misses these ties
            randomTaps({1, 5}, -9, 20, 32),
            randomTaps({1, 4}, 0, 9, 14),
            randomTaps({2, 2}, -1, 2, 1),
            randomTaps({4, 3}, -900, 4000, 1 << 14),
            randomTaps({5, 4}, -9, 90, 1000),
            randomTaps({7, 8}, 1200, 1600, 50001),
            randomTaps({3, 3}, -9000, 1 << 20, 1 << 22),
            {{3, 3}, {INT32_MIN, 0, 0, INT32_MIN, 0, 0, INT32_MIN, 0, 0}, INT32_MIN},
            product({3, 3}, 1, 64),
            product({6, 5}, 1, 170),
            product({5, 6}, 41, 8192),
            product({4, 3}, 1001, 70000),
            product({2, 6}, 5, -550),
            product<int32_t>({16, 64, 96, 64, 16}, {16, 64, 96, 64, 16}, 65536)};
  }
};

TEST_F(Filter, SignedPixelsAreExactOrTimesTheReciprocal) {
  for (const WholeTaps& taps : wholeKernels())
    for (const int width : Widths) {
      int64_t weight = 0;
      // A tap outside -32767 to 32766 counts as 65535, which alone exceeds the limit of 65534
      // below and so rules out the approximation.
      for (const int32_t tap : taps.values) weight += tap > 32766 || tap < -32767 ? 65535 : std::abs(tap);
      // The sign is tested first because INT32_MIN, cast to unsigned, is 2^31 and would pass for a
      // power of two.
      const bool isPowerOfTwo = taps.divisor > 0 && std::has_single_bit(uint32_t(taps.divisor));
      // A weight of at most 65534 keeps the sum within 65534 * 32768, just under 2^31. If one of
      // these conditions fails, the pixel must equal the exact quotient.
      const bool approximates = hasVectors && !isPowerOfTwo && taps.size.width >= 3 && width >= 16 && weight <= 65534;
      const auto src = sourceFor<int16_t>(taps.size, width);
      const auto expected = [&](int x, int y) {
        const auto sum = sumAt<int64_t>(src, taps, x, y);
        return approximates ? timesReciprocal(sum, taps.divisor) : exactQuotient<int16_t>(sum, taps.divisor);
      };
      ASSERT_TRUE(matches(filtered(src, taps), expected)) << taps << ", width " << width;
    }
}

TEST_F(Filter, LargeSumsThatCancelStayExact) {
  const Picture<int16_t> bright(50, 33, tight, [](int x, int) { return 32767 - x % 3; });
  // The signed picture serves as the pixel function, so both pictures hold the same values.
  const Picture<uint16_t> brightUnsigned(50, 33, tight, std::cref(bright));
  const auto expectExact = [](const auto& src, const WholeTaps& taps) {
    // The divisor is 1, so the expected pixel is just the saturated sum.
    const auto expected = [&](int x, int y) { return saturated<decltype(src(0))>(sumAt<int64_t>(src, taps, x, y)); };
    EXPECT_TRUE(matches(filtered(src, taps), expected)) << taps;
  };

  // Either side of the window sums past 2^24, up to which a float holds each integer: 3 * 301 *
  // 32767 is about 29.6 million. What remains is small: the first kernel gives 5005 times the
  // difference of pixels two columns apart, so -10010 or 5005, and the unsigned filter turns
  // -10010 into 0.
  const WholeTaps beyondFloats[] = {product<int32_t>({1, 3, 1}, {1001, 0, -1001}),
                                    product<int32_t>({1, 1, 1}, {301, 0, -301})};
  for (const WholeTaps& taps : beyondFloats) {
    expectExact(bright, taps);
    expectExact(brightUnsigned, taps);
  }

  // Rows 16 apart have opposite taps and the pixels do not change with y, so the exact result is
  // 0. On the way, 256 products of nearly 2^46 add up to nearly 2^54, more than the 53 bits of a
  // double can hold exactly.
  const auto upTo2To54AndBack = [](int x, int y) { return (y < 16 ? 1 : -1) * (INT32_MAX - x * (y % 16) % 5); };
  expectExact(bright, WholeTaps::made({16, 32}, upTo2To54AndBack));
}

TEST_F(Filter, UnsignedPixelsHaveExactSumsOrFloatTaps) {
  for (const WholeTaps& taps : wholeKernels())
    for (const int width : Widths) {
      const bool hasFloatTaps = hasVectors && linear::weightOf(taps.kernel()) > 32767;
      const auto src = sourceFor<uint16_t>(taps.size, width);
      const auto addScaled = [&](Real sum, int32_t tap, uint16_t pixel) {
        // The tap is scaled before it meets the pixel, so each scaled tap carries its own rounding
        // into the sum.
        return plusProduct(sum, float(tap) * (1 / float(taps.divisor)), pixel);
      };
      // Returns a double so that an unrounded quotient can be compared. Without float taps but
      // with vectors, either neighbour of a near tie is accepted; without vectors, the expected
      // value is already a whole pixel.
      const auto expected = [&](int x, int y) -> double {
        if (hasFloatTaps) return nearestPixel<uint16_t>(overWindow<Real>(src, taps, x, y, addScaled));
        const double quotient = asStored(double(sumAt<int64_t>(src, taps, x, y)) / taps.divisor);
        return hasVectors ? std::clamp(quotient, 0.0, 65535.0) : nearestPixel<uint16_t>(asStored<float>(quotient));
      };
      constexpr double NextToAHalf = 0.5 + 1 / 64.0;
      // With float taps the result may be off by 1 if the kernel has factors, and otherwise not at
      // all. Else the tolerance is 0.515625: a quotient of 10.51 allows 10 and 11, while two whole
      // pixels must be equal.
      const double tolerance = hasFloatTaps ? bool(linear::Factors(taps.kernel())) : NextToAHalf;
      ASSERT_TRUE(matches(filtered(src, taps), expected, tolerance)) << taps << ", width " << width;
    }
}

TEST_F(Filter, UnsignedPixelsAreExactWhereTapsOverTheDivisorAreBinaryFractions) {
  const auto expectExact = [](const Picture<uint16_t>& src, const WholeTaps& taps) {
    const auto exact = [&](int x, int y) {
      return exactQuotient<uint16_t>(sumAt<int64_t>(src, taps, x, y), taps.divisor);
    };
    EXPECT_TRUE(matches(filtered(src, taps), exact)) << taps << ", width " << src.width();
  };
  // The shares are halves, quarters, eighths and the like, though the divisors are not powers of
  // two: 41 / 164 is 1/4, and 3 * 2975 / 54400 is 21/128. The last kernel has just two taps, in
  // opposite corners.
  const WholeTaps kernels[] = {{{3, 1}, {0, 500, 0}, 1000},
                               {{1, 3}, {-250, -500, -250}, -1000},
                               {{2, 1}, {41, 41}, 164},
                               product<int32_t>({1, 2, 1}, {7, 0, 7}, 56),
                               product<int32_t>({1, 2, 1}, {250, 0, 250}, 2000),
                               {{3, 1}, {0, 64000, 0}, 128000},
                               product<int32_t>({3, 0, 5}, {2975, 0, 2975}, 54400),
                               WholeTaps::made(
                                   {17, 17}, [](int x, int y) { return x == y && x % 16 == 0 ? 41 : 0; }, 164)};
  for (const WholeTaps& taps : kernels)
    for (const int width : Widths) expectExact(sourceFor<uint16_t>(taps.size, width, 4), taps);

  // The sums have more digits than a float, and lie next to ties.
  const Picture<uint16_t> bright(61, 1, tight, [](int x, int) { return 40960 + x % 3 + x / 30 * 16384; });
  // Neighbours a and b give (a + b) / 2 + (a - b) / 16384. For 40961 and 40962 that is 1/16384
  // below 40961.5, so the result is 40961, where a sum rounded onto the tie would go to the even
  // 40962.
  if (hasVectors) expectExact(bright, {{2, 1}, {8191, 8193}, 16384});
}

TEST_F(Filter, UnsignedHalvesGoToTheEvenAtEveryPosition) {
  const Picture<uint16_t> odds(61, 1, tight, [](int x, int) { return 2 * x + 1; });
  // Halving 2x + 1 gives x + 0.5, whose even neighbour is x + x % 2: 0.5 becomes 0 and 1.5 becomes
  // 2. The large tap has the same ratio but a much greater weight.
  for (const int32_t tap : {1, 1 << 20})
    EXPECT_TRUE(matches(filtered(odds, WholeTaps{{1, 1}, {tap}, 2 * tap}), [](int x, int) { return x + x % 2; }));

  const Picture<uint16_t> ones(61, 1, tight, [](int, int) { return 1; });
  // The quotient is 2^-25 below a half and must become 0. Adding 0.5 in single precision and
  // cutting off the fraction would give 1.
  const WholeTaps justBelowHalf{{1, 1}, {(1 << 24) - 1}, 1 << 25};
  EXPECT_TRUE(matches(filtered(ones, justBelowHalf), [](int, int) { return 0; }));
}

TEST_F(Filter, FloatsAreAddedInOneOrder) {
  for (const ImageSize size : {ImageSize{1, 1}, {1, 6}, {7, 1}, {2, 2}, {5, 4}})
    for (const int width : Widths) {
      const auto taps = FloatTaps::made(size, [&](int, int) { return random.value<float>(); });
      const auto src = sourceFor<float>(size, width);
      // Float addition is not associative, so comparing bits fixes the order of the additions as
      // well as their values.
      const auto expected = [&](int x, int y) { return overWindow<Real>(src, taps, x, y, plusProduct); };
      ASSERT_TRUE(matchesBits(filtered(src, taps), expected)) << taps << ", width " << width;
    }
}

TEST_F(Filter, FactorsAreExactOrWithinTheRoundingsOfOnePass) {
  const auto hasFactors = [](const auto& taps) { return bool(linear::Factors(taps.kernel())); };
  // Takes the taps by value, so the caller's kernel stays as it was. By default the second tap of
  // the first row is scaled.
  const auto changed = [](FloatTaps taps, float factor, int tap = 1) {
    taps.values[tap] *= factor;
    return taps;
  };
  // This is the column {3, 5, 7} times the row {3, 5, 3}, with no rounding at all.
  const FloatTaps whole{{3, 3}, {9, 15, 9, 15, 25, 15, 21, 35, 21}};
  EXPECT_TRUE(hasFactors(product({5, 6}, 41, 1)));
  EXPECT_TRUE(hasFactors(whole));
  for (const int side : {5, 9, 21}) EXPECT_EQ(hasFactors(gaussian(side, 1.7)), hasVectors) << side;
  EXPECT_EQ(hasFactors(gaussian(31, 3)), hasVectors);

  // A relative change of 2^-19 is 32 times the largest rounding error of one float operation, so
  // the kernel no longer counts as a product.
  EXPECT_FALSE(hasFactors(changed(gaussian(5, 1.7), 1 + 0x1p-19f)));
  EXPECT_FALSE(hasFactors(changed(gaussian(21, 1.7), 1 + 0x1p-17f, 10 * 21 + 2)));
  EXPECT_FALSE(hasFactors(changed(whole, INFINITY)));
  EXPECT_FALSE(hasFactors(changed(whole, NAN)));
  EXPECT_FALSE(hasFactors(FloatTaps::made({5, 5}, [](int, int) { return 0; })));
  // The taps 9000, 9001, 9001 and 9002 miss being a product by 1 in 81 million, less than float
  // rounding could explain, yet as whole numbers they must be taken at their word.
  EXPECT_FALSE(hasFactors(FloatTaps::made({5, 5}, [](int x, int y) { return 9000 + x + y; })));  // near, but exact

  // The outermost taps are denormals, which whoever made them may have flushed to zero.
  const FloatTaps steep = gaussian(31, 1.5);
  // A corner tap is exp(-100) before normalization, far below FLT_MIN. Zeros in place of denormals
  // must not prevent factoring, but cut also loses normal numbers up to 99 * FLT_MIN, which no
  // flushing explains.
  FloatTaps flushed = steep, cut = steep;
  for (float& tap : flushed.values) tap = tap < FLT_MIN ? 0 : tap;
  for (float& tap : cut.values) tap = tap < 99 * FLT_MIN ? 0 : tap;
  EXPECT_EQ(hasFactors(steep), hasVectors);
  EXPECT_EQ(hasFactors(flushed), hasVectors);
  EXPECT_FALSE(hasFactors(cut));
  EXPECT_FALSE(hasFactors(changed(steep, 1 + 0x1p-16f, 9)));
  // The first row and the last corner cannot come from one column and one row, because the corner
  // would need a nonzero tap above it. However faint it is, it must not be dropped.
  for (const float faint : {1e-31f, 1e-39f, FLT_TRUE_MIN})
    EXPECT_FALSE(hasFactors(FloatTaps{{3, 3}, {0.3f, 0.7f, 0, 0, 0, 0, 0, 0, faint}})) << faint;

  // The taps sum to 165 and the pixels are whole numbers of at most 999 in magnitude, so sums stay
  // below 2^24 and are exact in floats in whatever order they are added.
  const Picture<float> src(40, 4, tight, [&](int, int) { return random.between(-999, 999); });
  EXPECT_TRUE(matches(filtered(src, whole), [&](int x, int y) { return sumAt<double>(src, whole, x, y); }));
}

TEST_F(Filter, LargeKernelsKeepFlatImagesFlat) {
  const auto bright = [](int, int) { return 60853; };
  const auto light = [](int, int) { return 1.248f; };
  for (const auto& [side, first] : {std::pair{99, 3001}, {480, 3000}}) {  // the second is a column times a row
    // The sum of all taps, so a flat picture must come out unchanged. For side 480 it is
    // 691,200,000, which still fits an int.
    const int weight = 3000 * side * side + first - 3000;
    // The condition is x + y, so just the top left tap takes the value first; 3001 there spoils
    // the product.
    const auto tapAt = [first = first](int x, int y) { return x + y ? 3000 : first; };
    const auto shareAt = [&](int x, int y) { return tapAt(x, y) / double(weight); };
    const Picture<uint16_t> whole(side + 39, side, tight, bright);
    const Picture<float> real(side + 39, side, tight, light);
    EXPECT_TRUE(matches(filtered(whole, WholeTaps::made({side, side}, tapAt, weight)), bright, 1)) << side;
    EXPECT_TRUE(matches(filtered(real, FloatTaps::made({side, side}, shareAt)), light, 1e-5)) << side;
  }
}

TEST_F(Filter, PixelsDoNotShowWhereOrHowWideTheRegionIs) {
  const auto box = FloatTaps::made({4, 3}, [](int, int) { return 1 / 12.0; });
  const auto tallBox = FloatTaps::made({3, 300}, [](int, int) { return 1 / 900.0; });
  const auto general = FloatTaps::made({24, 25}, [](int x, int y) { return x * y % 7 / 3600.0; });
  for (const auto& taps : {gaussian(5, 1.1), box, tallBox, general}) {
    const auto src = sourceFor<float>(taps.size, 2100, 3);  // several tiles each way
    const auto all = filtered(src, taps);
    const auto exact = [&](int x, int y) { return sumAt<double>(src, taps, x, y); };
    ASSERT_TRUE(matches(all, exact, 1000 * 25 * 0x1p-24)) << taps;
    for (const int width : Widths) {
      // Each part straddles column 2016 of the full result: width 16 covers columns 2008 to 2023.
      // Its bits must equal those of the full run, so neither the start nor the width may
      // influence rounding.
      const int left = 2016 - width / 2;
      const auto part = filtered(src, taps, left, width);
      EXPECT_TRUE(matchesBits(part, [&](int x, int y) { return all(left + x, y); })) << taps << ", width " << width;
    }
  }
}

TEST_F(Filter, TwoPassesDoNotOverflowWhereTheSumDoesNot) {
  // Summing the columns of the first kernel on its own would reach 4 * FLT_MAX, which is infinite,
  // though the whole window cancels to 0. The second kernel sets the same trap for a pass along
  // the rows.
  const FloatTaps kernels[] = {product<float>({1, 2, 1}, {1, 0, -1}),
                               product<float>({1, 0, -1}, {1, 2, 1}),
                               product<float>({3, 10, 3}, {1, -2, 1}),
                               product<float>({0.25, 0.5, 0.25}, {-1, 2.5, -1}),
                               product<float>({0.25, 0.25, 0.25, 0.25}, {0.25, 0.25, 0.25, 0.25}),
                               product<float>({0.1, 0.1, 0.1, 0.7}, {1, 0, -1})};  // a weight just below 1
  for (const FloatTaps& taps : kernels)
    for (const float value : {1e38f, FLT_MAX, -FLT_MAX}) {
      const Picture<float> flat(60, taps.size.height, tight, [=](int, int) { return value; });
      const auto exact = [&](int x, int y) { return sumAt<double>(flat, taps, x, y); };
      // The tolerance scales with the pixel value, and the pointer difference prints the kernel's
      // index.
      EXPECT_TRUE(matches(filtered(flat, taps), exact, 1e-6 * std::fabs(value))) << &taps - kernels << ": " << value;
    }
}

TEST_F(Filter, ASingleOneCopiesEveryDigit) {
  const uint32_t bits[] = {0x00000001, 0x00800001, 0x807fffff, 0x3f800001, 0x7f7fffff};
  const Picture<float> src(60, 5, tight, [&](int x, int y) { return std::bit_cast<float>(bits[(x + y) % 5]); });
  for (const int side : {3, 5}) {
    // Since taps run backwards, the one at (1, 1) picks the pixel at side - 2 in each direction:
    // the centre for side 3, but column 3 and row 3 of the window for side 5.
    const auto taps = FloatTaps::made({side, side}, [](int x, int y) { return x == 1 && y == 1; });
    EXPECT_TRUE(matchesBits(filtered(src, taps), [&](int x, int y) { return src(x + side - 2, y + side - 2); }))
        << taps;
  }
}

TEST_F(Filter, OtherLayoutsFilterEachChannelByItself) {
  for (const WholeTaps& taps : {randomTaps({3, 2}, -9, 30, 64), product({4, 3}, 1, 64), product({500, 3}, 1, 64)}) {
    const auto src = random.picture<uint16_t>(4 * (600 + taps.size.width - 1), taps.size.height + 1, odd);
    const Picture<uint16_t> dst(4 * 600, 2, odd);
    // Widths count pixels here but samples in the pictures, hence 600 against 4 * 600. No anchor
    // is involved: the source pointer is the corner of the first window.
    const linear::Region<uint16_t, AC4> region{{src.data(), src.step()}, {dst.data(), dst.step(), {600, 2}}};
    linear::filter(region, taps.kernel(), 64);
    // Neighbours of one channel lie 4 samples apart, and the fourth channel of the destination
    // must keep its old content.
    EXPECT_TRUE(matches(dst, [&](int x, int y) {
      return x % 4 == 3 ? dst.untouched() : exactQuotient<uint16_t>(sumAt<int64_t>(src, taps, x, y, 4), 64);
    }));
  }
}

// A good call, but for what is named.
struct Call {
  bool src = true, dst = true, kernel = true;
  ImageSize size{4, 1}, kernelSize{3, 1};
  int32_t divisor = 1;
  int srcLacks = 0, dstLacks = 0;  // bytes of the step
};

template <class T, class Tap>
Status refusalOf(const Call& call) {
  // Four results under three taps need 4 + 3 - 1 = 6 source pixels. The anchor {2, 0} makes the
  // first window start at the source pointer.
  const Picture<T> src(6), dst(4);
  const Tap taps[3] = {};
  const Status status = filterFor(T())(call.src ? src.data() : nullptr, src.step() - call.srcLacks,
                                       call.dst ? dst.data() : nullptr, dst.step() - call.dstLacks, call.size,
                                       call.kernel ? taps : nullptr, call.kernelSize, {2, 0}, call.divisor);
  EXPECT_TRUE(isUntouched(dst));
  return status;
}

TEST_F(Filter, RefusesInOrderAndWritesNothing) {
  // Most cases combine two or more errors, and the status tells which is found first. The signed
  // filter reports null pointers, then sizes, the divisor and the steps; the unsigned one deals
  // with the kernel and the divisor before the image, so its status is listed where it differs.
  const struct {
    Call call;
    Status status;
    Status status16u = status;
  } cases[] = {
      {{.src = false, .size{0, 1}}, StatusNullPointer},
      {{.dst = false, .kernelSize{3, 0}}, StatusNullPointer, StatusBadSize},
      {{.src = false, .divisor = 0}, StatusNullPointer, StatusZeroDivisor},
      {{.kernel = false, .size{0, 1}, .divisor = 0}, StatusNullPointer},
      {{.size{4, -1}, .divisor = 0}, StatusBadSize, StatusZeroDivisor},
      {{.size{0, 1}, .srcLacks = 9}, StatusBadSize},
      {{.kernelSize{0, 1}, .divisor = 0}, StatusBadSize},
      {{.divisor = 0, .srcLacks = 1}, StatusZeroDivisor},
      {{.srcLacks = 1}, StatusBadStep},
      {{.dstLacks = 1}, StatusBadStep},
      {{.size{1 << 30, 1}}, StatusBadStep},
      {{.kernelSize{INT32_MAX, 1}}, StatusBadStep},
      {{.size{1, 1}, .kernelSize{4, 1 << 30}}, StatusBadSize},
  };
  for (int i = 0; const auto& [call, status, status16u] : cases) {
    SCOPED_TRACE(i++);
    EXPECT_EQ((refusalOf<int16_t, int32_t>(call)), status);
    EXPECT_EQ((refusalOf<uint16_t, int32_t>(call)), status16u);
    // The float filter has no divisor to refuse. In the remaining cases it must answer as the
    // signed one does.
    if (status != StatusZeroDivisor) {
      EXPECT_EQ((refusalOf<float, float>(call)), status);
    }
  }
}

}  // namespace
}  // namespace tessel::VARIANT
