// Look-up tables and packed bits.
#include <algorithm>
#include <cfloat>
#include <vector>

#include "core/arithmetic.h"
#include "pointops/look_up.h"
#include "routines.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Levels and values pair up by index, and the routine is told just the number of levels, so both
// need the same length. An example is a pixel with its expected result.
struct Mapping {
  std::vector<int32_t> levels, values;
  std::vector<std::pair<int, int>> examples;
};

template <class T>
using LutRoutine = Status (*)(T*, int32_t, ImageSize, const int32_t*, const int32_t*, int32_t);

template <class T>
Picture<T> mapped(LutRoutine<T> routine, const Mapping& mapping, const Picture<T>& src) {
  auto image = src.copy(odd);
  // A limit of 0 makes the 8-bit routine do without the heap. The 16-bit ones get 1, since
  // checkRefusals has the 16u routine run out of memory at 0.
  const LimitedHeap heap(sizeof(T) == 1 ? 0 : 1);
  EXPECT_EQ(inHostileHost([&] {
              return routine(image.data(), image.step(), image.size(), mapping.values.data(), mapping.levels.data(),
                             int(mapping.levels.size()));
            }),
            StatusOk);
  return image;
}

// In an image too small for a table of 16 bits, and in one that is large enough.
template <class T>
void checkExamples(LutRoutine<T> routine, std::initializer_list<Mapping> mappings) {
  for (const Mapping& mapping : mappings)
    for (const int height : {2, 600}) {
      const auto example = [&](int x) { return mapping.examples[x % mapping.examples.size()]; };
      const Picture<T> src(77, height, tight, [&](int x, int) { return example(x).first; });
      const auto image = mapped(routine, mapping, src);
      for (int x = 0; x < src.width(); ++x)
        ASSERT_EQ(image(x, height - 1), example(x).second) << example(x).first << " from level " << mapping.levels[0];
    }
}

TEST(IntegerLut, KeepsItsRulesAtTheEndsOfRanges) {
  // From 100 to 200 the slope is 2.55, which no double holds exactly. Pixel 170 comes to 70 * 2.55
  // + 0.5, on the edge of 179: rounding both steps ends just below and truncates to 178, a fused
  // step gives 179.
  constexpr int fused = variant >= VariantAvx2;
  // Pixels at the ends of the type can take a level's own value: with levels up to 300, 255 gives
  // 150, where the line has 128. If levels fall, the later line wins: 150 becomes 82 on the line
  // from 100 to 255, not 150 on the one before.
  checkExamples<uint8_t>(
      LUT_Linear_8u_C1IR,
      {
          {{0, 256}, {0, 255}, {{127, 127}, {128, 128}, {254, 253}, {255, 254}}},
          {{100, 200}, {0, 255}, {{99, 99}, {100, 0}, {101, 3}, {170, 178 + fused}, {190, 229 + fused}, {200, 200}}},
          {{0, 100, 50}, {0, 200, 0}, {{49, 98}, {50, 50}, {99, 99}}},
          {{0, 200, 100, 255}, {0, 200, 0, 255}, {{50, 50}, {150, 82}, {200, 165}, {255, 255}}},
          {{0, 300, 400}, {0, 150, 10}, {{254, 127}, {255, 150}}},
          {{0, 2}, {0, 511}, {{0, 0}, {1, 255}}},  // just too high
          {{-5, 1, 10}, {7, 50, 90}, {{0, 7}, {1, 50}, {2, 54}, {9, 86}, {10, 10}}},
      });
  // Adding 0.5 and truncating moves negative results toward zero: the value -1000 at level -100
  // becomes int(-999.5), which is -999. Between levels one apart the value is taken as it is, so
  // 10 gives -10.
  checkExamples<int16_t>(
      LUT_Linear_16s_C1IR,
      {
          {{-100, 100}, {-1000, 1000}, {{-101, -101}, {-100, -999}, {-1, -9}, {0, 0}, {99, 990}, {100, 100}}},
          {{10, 11}, {-10, 20}, {{9, 9}, {10, -10}, {11, 11}}},
          {{40000, 50000}, {-70000, 0}, {{-32768, -32768}, {32766, 32766}, {32767, -32768}}},
          {{0, 200, 100, 255}, {0, 200, 0, 255}, {{50, 50}, {150, 82}, {200, 165}, {255, 255}}},
      });
}

TEST(IntegerLut, TakesLevelsAndValuesThatAreFarApart) {
  // Differences here reach 4294967295, more than an int32_t holds. In the last mapping the line
  // falls by 1073741823.75 per pixel, so 1 is still clamped to 65535 while 2 comes to exactly 0.
  checkExamples<uint16_t>(LUT_Linear_16u_C1IR,
                          {
                              {{INT32_MIN, INT32_MAX}, {0, 1000}, {{0, 500}, {65535, 500}}},
                              {{INT32_MIN, INT32_MAX}, {INT32_MIN, INT32_MAX}, {{0, 0}, {777, 777}, {65535, 65535}}},
                              {{0, 4, INT32_MIN}, {9, 9, 9}, {{0, 0}, {3, 3}}},
                              {{0, 4}, {INT32_MAX, INT32_MIN}, {{0, 65535}, {1, 65535}, {2, 0}, {3, 0}, {4, 4}}},
                          });
}

// a * b + c, with each step rounded to a double, unless the variant fuses them.
double productPlus(double a, double b, double c) {
  return variant >= VariantAvx2 ? std::fma(a, b, c) : asStored(asStored(a * b) + c);
}

// For rising levels that are at least two apart.
int plainEntry(const Mapping& mapping, int v) {
  const auto &levels = mapping.levels, &values = mapping.values;
  // A pixel that equals a level belongs to the line beginning there. With levels 10 and 20, pixel
  // 10 gives k = 1 and is mapped, but 20 gives k = 2 and stays unchanged.
  const size_t k = std::upper_bound(levels.begin(), levels.end(), v) - levels.begin();
  if (k == 0 || k == levels.size()) return v;
  const double slope = asStored(double(values[k] - values[k - 1]) / (levels[k] - levels[k - 1]));
  // The constant part of the line comes first and v * slope is added last. Another order would
  // round differently and could move results that lie on the edge of an integer.
  return int(productPlus(v, slope, productPlus(-levels[k - 1], slope, values[k - 1] + 0.5)));
}

template <class T>
void checkRandomLines(LutRoutine<T> routine, int rounds, int height) {
  constexpr int low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max(), span = high - low;
  Random random;
  for (int round = 0; round < rounds; ++round) {
    Mapping mapping;
    // Starting at low + 3 and stopping short of high leaves pixels on both sides that must pass
    // unchanged. Steps of at least 2 keep to what plainEntry can answer.
    for (int level = low + 3; level < high - 2; level += random.between(2, span / 3)) {
      mapping.levels.push_back(level);
      mapping.values.push_back(random.between(low - span / 4, high + span / 4));
    }
    const auto src = random.picture<T>(301 + round, round % 2 ? height : 2);
    ASSERT_TRUE(matches(mapped(routine, mapping, src),
                        [&](int x, int y) { return std::clamp(plainEntry(mapping, src(x, y)), low, high); }));
  }
}

TEST(IntegerLut, RoundsEveryStepAsADouble) {
  const DefaultArithmetic forTheReference;
  checkRandomLines<uint8_t>(LUT_Linear_8u_C1IR, 64, 3);
  checkRandomLines<uint16_t>(LUT_Linear_16u_C1IR, 2, 120);
  checkRandomLines<int16_t>(LUT_Linear_16s_C1IR, 2, 120);
}

using Floats = std::vector<float>;

// Reference for one float pixel. Differences and slopes are rounded to float, or to double in the
// generic variant, and a slope that overflows has its line worked out again in double.
template <class Difference = std::conditional_t<variant == VariantGeneric, double, float>>
float plainFloatEntry(const Floats& levels, const Floats& values, float pixel) {
  const auto minus = [](float a, float b) { return asStored<Difference>(Difference(a) - b); };
  for (size_t k = 0; k + 1 < levels.size(); ++k) {
    // Written so that NaN fails it: a NaN pixel is returned as it is, and a NaN level bounds no
    // line. Two equal levels hold nothing either, so the divisor below is not zero.
    if (!(levels[k] <= pixel && pixel < levels[k + 1])) continue;
    const auto slope = asStored<Difference>(minus(values[k + 1], values[k]) / minus(levels[k + 1], levels[k]));
    // A rise of 100 over 1e-41 is 1e43, past FLT_MAX. In double, finite knots give at most about
    // 5e83, so the second call does not recurse again.
    if (std::isinf(slope)) return plainFloatEntry<double>(levels, values, pixel);
    return asStored(float(productPlus(minus(pixel, levels[k]), slope, values[k])));
  }
  return pixel;
}

TEST(FloatLut, FollowsTheFirstLineThatHoldsAPixelWhateverTheHostHasSet) {
  const DefaultArithmetic forTheReference;
  // The quiet bit is clear. The pattern is copied in and compared as an integer, since handling it
  // as a float could set that bit.
  constexpr uint32_t signallingNaN = 0x7fa00001;
  Random random;
  Floats many(300);
  for (size_t k = 0; k < many.size(); ++k) many[k] = float(k * k) / 7;
  const Floats lists[] = {{0, 3},
                          {0, 200, 100, 255},
                          {5, 5, 5},
                          {0, 0, 1, 4, 4, 4, 6, 6},
                          {0, NAN, 2, 9},
                          {0, 1e-41f, 1},
                          {many.begin(), many.begin() + 9},
                          many};
  for (const Floats& levels : lists) {
    Floats values(levels.size());
    for (float& value : values) value = random.value<float>();
    const Picture<float> src(293, 2, tight,
                             [&](int x, int) { return random.oneOf(levels) + (x % 4 ? random.real(-2, 2) : 0); });
    auto image = src.copy(odd);
    std::memcpy(image.data(5), &signallingNaN, sizeof(float));
    const LimitedHeap heap;
    ASSERT_EQ(inHostileHost([&] {
                return LUT_Linear_32f_C1IR(image.data(), image.step(), image.size(), values.data(), levels.data(),
                                           int(levels.size()));
              }),
              StatusOk);
    EXPECT_EQ(load<uint32_t>(image.data(5)), signallingNaN);
    EXPECT_TRUE(matches(
        image, [&](int x, int y) { return x == 5 && y == 0 ? NAN : plainFloatEntry(levels, values, src(x, y)); }))
        << "levels up to " << levels.back();
  }
}

TEST(FloatLut, FollowsLinesThatAreInfiniteOrOverflowAFloat) {
  // In the first case the slope, 255 / FLT_MIN, is beyond a float, yet half of FLT_MIN must give
  // 127.5. A line that starts at -INFINITY keeps its first value, so -1 gives 7 in the fifth.
  const struct {
    Floats levels, values, pixels, expected;
  } cases[] = {
      {{0, FLT_MIN, FLT_MAX}, {0, 255, 255}, {0, FLT_MIN / 2, 1}, {0, 127.5, 255}},
      {{0, 1}, {-FLT_MAX, FLT_MAX}, {0, 0.5, 0.75}, {-FLT_MAX, 0, FLT_MAX / 2}},
      {{-FLT_MAX, FLT_MAX}, {0, 1}, {-FLT_MAX, 0, FLT_MAX / 2}, {0, 0.5, 0.75}},
      {{-INFINITY, 0, 1, INFINITY},
       {0, 0, 255, 255},
       {-INFINITY, -3, 0.5, FLT_MAX, INFINITY},
       {0, 0, 127.5, 255, INFINITY}},
      {{-INFINITY, 0, INFINITY}, {7, 8, INFINITY}, {-INFINITY, -1, 0, 1}, {7, 8, 8, 8}},
      {{0, 1, 2, 3}, {3, INFINITY, INFINITY, 0}, {0, 0.5, 1, 2, 2.5}, {3, INFINITY, INFINITY, INFINITY, INFINITY}},
  };
  for (const auto& [levels, values, pixels, expected] : cases) {
    Floats row = pixels;
    ASSERT_EQ(
        LUT_Linear_32f_C1IR(row.data(), 1, {int(row.size()), 1}, values.data(), levels.data(), int(levels.size())),
        StatusOk);
    EXPECT_EQ(row, expected);
  }
}

// A call mends what the one before it was refused for and leaves the later faults in, which pins
// the order of the checks: pointer, size, step, number of levels, memory.
template <class T, class Knot>
void checkRefusals(Status (*routine)(T*, int32_t, ImageSize, const Knot*, const Knot*, int32_t)) {
  const Picture<T> image(100, 10);
  std::vector<Knot> knots(1000);
  for (size_t k = 0; k < knots.size(); ++k) knots[k] = Knot(100 * k);
  const LimitedHeap heap(0);
  EXPECT_EQ(routine(image.data(), 0, {0, 1}, nullptr, knots.data(), 1), StatusNullPointer);
  EXPECT_EQ(routine(image.data(), 0, {0, 1}, knots.data(), knots.data(), 1), StatusBadSize);
  EXPECT_EQ(routine(image.data(), 0, {1, 1}, knots.data(), knots.data(), 1), StatusBadStep);
  EXPECT_EQ(routine(image.data(), 1, {1, 1}, knots.data(), knots.data(), 1), StatusBadLutLevels);
  EXPECT_EQ(routine(image.data(), image.step(), image.size(), &knots[1], &knots[0], 999), StatusOutOfMemory);
  EXPECT_TRUE(isUntouched(image));
}

TEST(Lut, ChecksInOrderAndWritesNothingWhenItFails) {
  checkRefusals(LUT_Linear_16u_C1IR);
  checkRefusals(LUT_Linear_32f_C1IR);
}

template <class T>
struct ApplyKernels {
  // The first is the distance from one pixel to the next, the second how many of those samples are
  // mapped. With 4 and 3, the fourth sample of dst must stay untouched.
  int samples, channels;
  void (*apart)(const T*, int32_t, T*, int32_t, int32_t, int32_t, const T*);
  void (*inPlace)(T*, int32_t, int32_t, int32_t, const T*);
};

template <class T>
void checkApplyKernels(std::initializer_list<ApplyKernels<T>> layouts) {
  constexpr int values = 1 << 8 * sizeof(T);
  Random random;
  // Four tables end to end, one per channel. Subtracting the minimum below turns a signed sample
  // into an index: for int16_t, -32768 finds entry 0 and 32767 entry 65535.
  const auto tables = random.picture<T>(4 * values);
  for (const ApplyKernels<T>& kernels : layouts)
    for (const int width : {1, 7, 32, 75, 1000}) {
      const auto src = random.picture<T>(width * kernels.samples, 3, placement(width));
      const auto expected = [&](int x, int y) {
        const int c = x % kernels.samples;
        if (c >= kernels.channels) return Picture<T>::untouched();
        return tables(c * values + src(x, y) - std::numeric_limits<T>::min());
      };
      const Picture<T> dst(src.width(), 3, odd), both = src.copy(odd);
      kernels.apart(src.data(), src.step(), dst.data(), dst.step(), width, 3, tables.data());
      ASSERT_TRUE(matches(dst, expected)) << width << " pixels of " << kernels.samples;
      if (!kernels.inPlace) continue;
      kernels.inPlace(both.data(), both.step(), width, 3, tables.data());
      ASSERT_TRUE(matches(both, expected)) << width << " pixels of " << kernels.samples;
    }
}

TEST(LutKernels, ApplyATableToEachChannel) {
  checkApplyKernels<uint8_t>({{1, 1, LutApplyKernel_8u_C1R, LutApplyKernel_8u_C1IR},
                              {3, 3, LutApplyKernel_8u_C3R, LutApplyKernel_8u_C3IR},
                              {4, 4, LutApplyKernel_8u_C4R, LutApplyKernel_8u_C4IR},
                              {4, 3, LutApplyKernel_8u_AC4R, nullptr}});
  checkApplyKernels<uint16_t>({{1, 1, LutApplyKernel_16u_C1R, LutApplyKernel_16u_C1IR},
                               {3, 3, LutApplyKernel_16u_C3R, LutApplyKernel_16u_C3IR},
                               {4, 4, LutApplyKernel_16u_C4R, LutApplyKernel_16u_C4IR},
                               {4, 3, LutApplyKernel_16u_AC4R, nullptr}});
  checkApplyKernels<int16_t>({{1, 1, LutApplyKernel_16s_C1R, LutApplyKernel_16s_C1IR},
                              {3, 3, LutApplyKernel_16s_C3R, LutApplyKernel_16s_C3IR},
                              {4, 4, LutApplyKernel_16s_C4R, LutApplyKernel_16s_C4IR},
                              {4, 3, LutApplyKernel_16s_AC4R, nullptr}});
}

TEST(PackedBits, ExpandFromEveryBitWithoutReadingBeyondTheRow) {
  Random random;
  for (int width = 1; width < 110; ++width)
    for (const int offset : {0, 1, 2, 3, 4, 5, 6, 7, 9, 800}) {
      // Just the bytes that hold the wanted bits: offset 7 and width 2 span 9 bits, hence 2 bytes.
      // Offsets count modulo 8, so 9 starts at bit 1 and 800 at bit 0 of the first byte.
      const auto src = random.picture<uint8_t>((offset % 8 + width + 7) / 8, 2, offset == 9 ? atFront : tight);
      const Picture<uint8_t> dst(width, 2, placement(width + offset));
      ASSERT_EQ(Convert_1u8u_C1R(src.data(), src.step(), offset, dst.data(), dst.step(), dst.size()), StatusOk);
      ASSERT_TRUE(matches(dst,
                          [&](int x, int y) {
                            const int bit = offset % 8 + x;
                            return src(bit / 8, y) & (0x80 >> bit % 8) ? 255 : 0;
                          }))
          << width << " from bit " << offset;
    }
}

// An offset of -1 gives way to the null pointer and to either bad step. It is reported, as
// StatusBadSize, once all else is right.
TEST(PackedBits, CheckTheOffsetLast) {
  const Picture<uint8_t> src(1), dst(8);
  EXPECT_EQ(Convert_1u8u_C1R(src.data(), 0, -1, nullptr, 0, {0, 1}), StatusNullPointer);
  EXPECT_EQ(Convert_1u8u_C1R(src.data(), 0, 0, dst.data(), 0, {8, 0}), StatusBadSize);
  EXPECT_EQ(Convert_1u8u_C1R(src.data(), 0, -1, dst.data(), 8, {8, 1}), StatusBadStep);
  EXPECT_EQ(Convert_1u8u_C1R(src.data(), 1, -1, dst.data(), 0, {8, 1}), StatusBadStep);
  EXPECT_EQ(Convert_1u8u_C1R(src.data(), 1, -1, dst.data(), 8, {8, 1}), StatusBadSize);
  EXPECT_TRUE(isUntouched(dst));
}

}  // namespace
}  // namespace tessel::VARIANT
