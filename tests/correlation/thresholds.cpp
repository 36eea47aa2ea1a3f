/*
 * Runs threshold kernels on random elements and compares the results bit for bit with a plain
 * model of each rule. The function template kernel wraps functions of differing signatures into
 * one callable form, check draws settings and elements and builds the expected image, and
 * expectedOf decides a single element. Images are handled as bytes and elements as bit patterns,
 * which become numbers only for comparison. The last two tests call ThresholdValue32f directly,
 * for its ordering of special numbers and its argument checks.
 */
#include "correlation/elementwise/thresholds.h"

#include <array>
#include <functional>
#include <vector>

#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// Elements are bits to these tests, so that no NaN changes on its way, and numbers only to be compared.
using Bits = uint32_t;

// The values serve both as elements and as settings, so elements equal to a threshold come up
// often.
struct Type {
  int bytes;
  std::vector<Bits> values;
  double (*number)(Bits);
  std::vector<Bits> elementsOnly{};  // as arguments by value, these would trap or change on the x87 unit
};

const Type Bytes{1, {0, 1, 15, 127, 128, 240, 254, 255}, [](Bits x) { return double(x); }};
// The cast through int16_t makes 0x8000 the lowest number, -32768, not 32768.
const Type Shorts{2, {0, 1, 255, 256, 0x7fff, 0x8000, 0x8001, 0xffff}, [](Bits x) { return double(int16_t(x)); }};

// Both zeros, 1, 2, -1, the infinities and a NaN; a denormal and a signalling NaN.
const Type Floats{4,
                  {0, 0x80000000, 0x3f800000, 0x40000000, 0xbf800000, 0x7f800000, 0xff800000, 0xffc00001},
                  [](Bits x) { return double(std::bit_cast<float>(x)); },
                  {1, 0x7f800001}};

// Clamp and ToValue work in either direction, chosen by a flag; ToValueGreater and ToValueLess are
// fixed to one, and TwoSided applies both at once.
enum Rule { Clamp, ToValue, ToValueGreater, ToValueLess, TwoSided };

// For each channel a threshold and its value, and for two sides those of the lower one.
using Settings = std::array<std::array<Bits, 4>, 4>;

Bits expectedOf(Rule rule, const Type& type, Bits x, std::array<Bits, 4> given, bool isGreater) {
  const auto [threshold, value, lowerThreshold, lowerValue] = given;
  const double number = type.number(x), limit = type.number(threshold);
  // Equality and NaN both fail the strict comparison and yield the threshold. This shows in the
  // bits: with a threshold of -0, an element of +0 becomes -0.
  if (rule == Clamp) return (isGreater ? number < limit : number > limit) ? x : threshold;
  // The two directions treat NaN differently: it is not greater, so it stays, but neither is it
  // greater or equal, so the lower side replaces it.
  if (rule != TwoSided) return (isGreater ? number > limit : !(number >= limit)) ? value : x;
  // Settings are random, so the lower threshold may exceed the upper and an element can be on both
  // sides. The two values are then combined by OR: with thresholds 1 and 240 and values 15 and
  // 128, the byte 127 becomes 143.
  const bool isAbove = number > limit, isBelow = !(number >= type.number(lowerThreshold));
  return isAbove || isBelow ? (isAbove ? value : 0) | (isBelow ? lowerValue : 0) : x;
}

// One call for kernels of any signature.
struct Kernel {
  // Of the samples in a pixel, the first channels are thresholded and any others must stay as they
  // are in dst. The type is held by reference, so it has to outlive the Kernel.
  Rule rule;
  const Type& type;
  int samples, channels;
  std::function<void(const Picture<uint8_t>& src, const Picture<uint8_t>& dst, const Settings&, bool isGreater)> call;
};

// Setting and Rest are deduced from the function, so its own signature decides which arguments it
// gets.
template <class T, class Setting, class... Rest>
Kernel kernel(Rule rule, void (*function)(const T*, int32_t, T*, int32_t, int32_t, int32_t, Setting, Rest...),
              int samples, int channels) {
  const auto call = [=](const Picture<uint8_t>& src, const Picture<uint8_t>& dst, const Settings& given, bool greater) {
    T values[4][4];
    // Transposes the settings: given has one array per channel, while kernels take one array per
    // kind of setting, across channels. Copying bytes keeps NaNs intact and takes the low bytes of
    // each Bits, as x86 is little-endian.
    for (int i = 0; i < 16; ++i) std::memcpy(&values[i / 4][i % 4], &given[i % 4][i / 4], sizeof(T));
    // A pointer parameter gets setting i for all channels, and one of the element type gets that
    // of the first channel. Anything else is the direction flag, passed as 7 so that kernels must
    // accept any nonzero number, not just 1.
    const auto argument = [&]<class A>(int i) -> A {
      if constexpr (std::is_pointer_v<A>) return values[i];
      else if constexpr (std::is_same_v<A, T>) return values[i][0];
      else return 7 * greater;
    };
    // Setting is argument 0, so the parameters in Rest count from 1.
    withIndices<sizeof...(Rest)>([&]<int... i>() {
      // Lives until the end of this block, and so through the call.
      const HostileArithmetic hostile;
      function(reinterpret_cast<const T*>(src.data()), src.step(), reinterpret_cast<T*>(dst.data()), dst.step(),
               src.width() / sizeof(T) / samples, src.height(), argument.template operator()<Setting>(0),
               argument.template operator()<Rest>(i + 1)...);
    });
  };
  // All three operands are constants at namespace scope, so the choice refers to one of them and
  // copies nothing.
  return {rule, sizeof(T) == 1 ? Bytes : sizeof(T) == 2 ? Shorts : Floats, samples, channels, call};
}

void check(const Kernel& kernel, int width, Random& random) {
  const Type& type = kernel.type;
  Settings settings;
  for (auto& channel : settings)
    for (Bits& setting : channel) setting = random.oneOf(type.values);
  std::vector<Bits> elements = type.values;
  for (const Bits element : type.elementsOnly) elements.push_back(element);
  // Must agree with the rule where the direction is fixed, since those kernels take no flag;
  // otherwise it is drawn.
  const bool isGreater = kernel.rule == ToValueGreater || (kernel.rule != ToValueLess && random.between(0, 1));

  const int count = width * kernel.samples, height = 2;
  const bool inPlace = random.between(0, 2) == 0;
  const Picture<uint8_t> src(count * type.bytes, height, placement(width));
  const Picture<uint8_t> apart = random.picture<uint8_t>(src.width(), height, placement(width / 3));
  // Only dst is a reference; expected is a picture of its own, starting with what dst holds when
  // the call is not in place.
  const Picture<uint8_t>&dst = inPlace ? src : apart, expected = apart.copy();
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < count; ++x) {
      const int channel = x % kernel.samples;
      const Bits element = random.oneOf(elements);
      const Bits result = expectedOf(kernel.rule, type, element, settings[channel], isGreater);
      // Must come before the lines below. In place, dst is src, so a channel left alone is
      // expected to keep the element stored here; otherwise it keeps the random bytes already in
      // dst.
      std::memcpy(src.data(x * type.bytes, y), &element, type.bytes);
      const void* const after =
          channel < kernel.channels ? static_cast<const void*>(&result) : dst.data(x * type.bytes, y);
      std::memcpy(expected.data(x * type.bytes, y), after, type.bytes);
    }
  kernel.call(src, dst, settings, isGreater);
  ASSERT_TRUE(matchesBits(dst, expected)) << "width " << width;
}

TEST(Thresholds, FollowTheirRulesBitForBit) {
  // The numbers are samples in a pixel and channels thresholded; 4 and 3 leave the fourth sample
  // alone.
  const Kernel kernels[] = {
      kernel(Clamp, ThresholdClampKernel_8u_C1, 1, 1),
      kernel(Clamp, ThresholdClampKernel_8u_C3, 3, 3),
      kernel(Clamp, ThresholdClampKernel_8u_AC4, 4, 3),
      kernel(Clamp, ThresholdClampKernel_16s_C1, 1, 1),
      kernel(Clamp, ThresholdClampKernel_16s_C3, 3, 3),
      kernel(Clamp, ThresholdClampKernel_16s_AC4, 4, 3),
      kernel(Clamp, ThresholdClampKernel_32f_C1, 1, 1),
      kernel(Clamp, ThresholdClampKernel_32f_C3, 3, 3),
      kernel(Clamp, ThresholdClampKernel_32f_AC4, 4, 3),
      kernel(Clamp, ThresholdClampKernel_32f_AC4Store3, 4, 3),
      kernel(ToValue, ThresholdToValueKernel_8u_C1, 1, 1),
      kernel(ToValue, ThresholdToValueKernel_8u_C3, 3, 3),
      kernel(ToValue, ThresholdToValueKernel_8u_AC4, 4, 3),
      kernel(ToValue, ThresholdToValueKernel_16s_C1, 1, 1),
      kernel(ToValue, ThresholdToValueKernel_16s_C3, 3, 3),
      kernel(ToValue, ThresholdToValueKernel_16s_AC4, 4, 3),
      kernel(ToValue, ThresholdToValueKernel_32f_C1, 1, 1),
      kernel(ToValue, ThresholdToValueKernel_32f_C3, 3, 3),
      kernel(ToValue, ThresholdToValueKernel_32f_AC4, 4, 3),
      kernel(ToValueGreater, ThresholdToValueGreaterKernel_8u_C4, 4, 4),
      kernel(ToValueGreater, ThresholdToValueGreaterKernel_16s_C4, 4, 4),
      kernel(ToValueGreater, ThresholdToValueGreaterKernel_32f_C4, 4, 4),
      kernel(ToValueLess, ThresholdToValueLessKernel_8u_C4, 4, 4),
      kernel(ToValueLess, ThresholdToValueLessKernel_16s_C4, 4, 4),
      kernel(ToValueLess, ThresholdToValueLessKernel_32f_C4, 4, 4),
      kernel(TwoSided, ThresholdTwoSidedKernel_8u_C1, 1, 1),
      kernel(TwoSided, ThresholdTwoSidedKernel_8u_C3, 3, 3),
      kernel(TwoSided, ThresholdTwoSidedKernel_8u_AC4, 4, 3),
      kernel(TwoSided, ThresholdTwoSidedKernel_16s_C1, 1, 1),
      kernel(TwoSided, ThresholdTwoSidedKernel_16s_C3, 3, 3),
      kernel(TwoSided, ThresholdTwoSidedKernel_16s_AC4, 4, 3),
      kernel(TwoSided, ThresholdTwoSidedKernel_32f_C1, 1, 1),
      kernel(TwoSided, ThresholdTwoSidedKernel_32f_C3, 3, 3),
      kernel(TwoSided, ThresholdTwoSidedKernel_32f_AC4, 4, 3),
  };
  Random random;
  // The kernel has to be taken by reference, because the message finds its index from its address
  // in the array.
  for (const Kernel& kernel : kernels)
    for (int width = 1; width < 70; ++width)
      ASSERT_NO_FATAL_FAILURE(check(kernel, width, random)) << "kernel " << &kernel - kernels;
}

TEST(ThresholdValue, OrdersZerosAndNansAsItsVariantDoes) {
  // Sorted by sign and bits, so that a position stands for a rank: NaNs lie at both ends and -0
  // comes before +0.
  const float ascending[] = {-NAN, -INFINITY, -1, -0.0f, 0.0f, 1, INFINITY, NAN}, value = 5;
  const Picture<float> src(8, 2, odd, [&](int x, int) { return ascending[x]; }), dst(8, 2, odd);
  for (int at = 0; at < 8; ++at)
    for (const int operation : {CompareOperationLess, CompareOperationGreater}) {
      const float threshold = ascending[at];
      ASSERT_EQ(ThresholdValue32f(src.data(), src.step(), dst.data(), dst.step(), 8, 2, threshold, value, operation),
                StatusOk);
      const auto isReplaced = [&](int x) {
        // The generic variant goes by rank, so with threshold +0 the operation Less replaces -0.
        // The others compare as floats and keep it, as the zeros are equal. With a NaN threshold
        // their Less replaces everything and their Greater nothing.
        if (variant == VariantGeneric) return operation == CompareOperationLess ? x < at : x > at;
        return operation == CompareOperationLess ? !(ascending[x] >= threshold) : ascending[x] > threshold;
      };
      EXPECT_TRUE(matchesBits(dst, [&](int x, int) { return isReplaced(x) ? value : ascending[x]; })) << threshold;
    }
}

TEST(ThresholdValue, ChecksTheOperationFirst) {
  const Picture<float> image(1);
  float* const pixel = image.data();
  // The pointer is null and the width 0 too, yet the unsupported operation is what must be
  // reported.
  EXPECT_EQ(ThresholdValue32f(nullptr, 0, pixel, 4, 0, 1, 0, 0, 1), StatusUnsupportedMode);
  EXPECT_EQ(ThresholdValue32f(pixel, 0, nullptr, 4, 0, 1, 0, 0, CompareOperationLess), StatusNullPointer);
  EXPECT_EQ(ThresholdValue32f(pixel, 0, pixel, 4, 1, 0, 0, 0, CompareOperationLess), StatusBadSize);
  EXPECT_EQ(ThresholdValue32f(pixel, 4, pixel, 0, 1, 1, 0, 0, CompareOperationLess), StatusBadStep);
  EXPECT_TRUE(isUntouched(image));
}

}  // namespace
}  // namespace tessel::VARIANT
