// Area averages: every named kernel against the definition, and what becomes of flat images.
#include <cfloat>

#include "core/arithmetic.h"
#include "reference.h"
#include "resize/engine/kernel_table.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;
using namespace resize;

// One axis of a reduction. Its first area begins at `start` in the source.
struct Areas {
  int sourceSize, count;
  // The length is in source pixels per area and need not be whole. A negative start lets the first
  // area hang over the edge of the image.
  double length, start = 0;

  Mapping mapping() const { return {sourceSize, 0, count, length, start}; }
  reference::Taps tapsOf(int i) const {
    // The reference maps source to destination, the reverse of Mapping, hence the inverse. For
    // length 4 and start 2 the factor is 0.25 and the shift -0.5, which puts source position 2 at
    // 0.
    return reference::Axis{sourceSize, 1 / length, -start / length}.tapsOf(i, SuperSampling, false);
  }
};

struct Reduction {
  Areas across, down;

  double area() const { return across.length * down.length; }
};

// Calls a kernel directly with a Job made by hand. Samples that the kernel skips keep the filler,
// which expectMeans looks for.
template <class T>
Picture<T> reduced(Kernel kernel, const Reduction& reduction, const Picture<T>& src, EngineLayout layout = {}) {
  Picture<T> dst(reduction.across.count * layout.pixelStride, reduction.down.count, odd);
  // No buffer is given, so the kernel has to manage without one from its caller. The area is
  // passed as its inverse, 1 / 4 for blocks of 2 x 2.
  const Job job{
      .source = {reinterpret_cast<const std::byte*>(src.row(0)), src.step()},
      .destination = {reinterpret_cast<std::byte*>(dst.row(0)), dst.step()},
      .across = reduction.across.mapping(),
      .down = reduction.down.mapping(),
      .kind = SuperSampling,
      .superSampleArea = 1 / reduction.area(),
      .buffer = nullptr,
      .bufferSize = 0,
      .layout = layout,
  };
  EXPECT_EQ(kernel(job), StatusOk);
  return dst;
}

// Where blocks overhang, count * length passes the source: 36 areas of 2 need 72 columns, and
// there are 71.
constexpr Reduction wholeRatios[] = {
    {{330, 165, 2}, {4, 2, 2}},      // halved, in rows of more than one chunk
    {{47, 11, 4, 2}, {9, 2, 4, 1}},  // quartered, away from the edges
    {{39, 13, 3}, {12, 2, 6}},       // no power of two
    {{40, 40, 1}, {8, 2, 4}},        // one column wide
    {{30, 15, 2}, {4, 2, 2}},        // halved, into less than a vector
    {{17, 9, 1, 5}, {6, 3, 1, 2}},   // copied, away from the edges
    {{35, 5, 7}, {3, 3, 1}},         // wide and flat
    {{71, 36, 2}, {4, 2, 2}},        // blocks overhang the right edge,
    {{70, 35, 2}, {5, 3, 2}},        // the bottom,
    {{15, 4, 4, -1}, {8, 2, 4}},     // the left edge
    {{16, 4, 4}, {7, 2, 4, -1}},     // and the top
};

constexpr Reduction fractionalRatios[] = {
    {{50, 21, 2.4, -0.3}, {17, 10, 1.7, 0.2}},
    {{130, 2, 65.5}, {63, 1, 63.3}},    // too large for sums in floats
    {{1203, 600, 2.005}, {3, 2, 1.5}},  // several strips
};

template <class T>
void expectMeans(Kernel kernel, const Reduction& reduction, EngineLayout layout, Placement placement) {
  const auto [across, down] = reduction;
  const int stride = layout.pixelStride;
  const auto src = Random(across.sourceSize).picture<T>(across.sourceSize * stride, down.sourceSize, placement);
  // Means over an area of 4 or 16 fall on multiples of 1/4 or 1/16, which a float holds exactly,
  // so a tie is a real one and must round away from zero as std::round does, 2.5 to 3. With other
  // areas an error in the last bits may tip a tie.
  const bool tiesAreExact = std::is_integral_v<T> && (reduction.area() == 4 || reduction.area() == 16);
  const auto expected = [&](int i, int y) -> double {
    const int c = i % stride;
    if (c >= layout.channels) return Picture<T>::untouched();
    const double mean = weightedSum(across.tapsOf(i / stride), down.tapsOf(y),
                                    [&](int column, int row) { return src(column * stride + c, row); });
    return tiesAreExact ? std::round(mean) : mean;
  };
  // Rounding to an integer is off by up to 0.5; the other 0.02 allows for errors in the sum.
  const double tolerance = tiesAreExact ? 0 : std::is_integral_v<T> ? 0.52 : 2e-4;
  EXPECT_TRUE(matches(reduced(kernel, reduction, src, layout), expected, tolerance))
      << across.sourceSize << " x " << down.sourceSize << ", " << layout.channels << " of " << stride << " samples of "
      << sizeof(T) << " bytes";
}

// The two kernels of one pixel type and layout: one for whole ratios, one for fractional ones.
struct Kernels {
  Kernel integral, general;
};

template <class T>
void expectMeans(Kernels c1, Kernels c3, Kernels c4) {
  // The three-channel kernels run twice, the second time over pixels of four samples whose last
  // one must not be written.
  const std::pair<Kernels, EngineLayout> layouts[] = {{c1, {1, 1}}, {c3, {3, 3}}, {c3, {4, 3}}, {c4, {4, 4}}};
  // Counts on from one layout to the next instead of starting again, so that a reduction is not
  // tied to one placement.
  int turn = 0;
  for (const auto& [kernels, layout] : layouts) {
    for (const Reduction& reduction : wholeRatios)
      expectMeans<T>(kernels.integral, reduction, layout, placement(++turn));
    for (const Reduction& reduction : fractionalRatios)
      expectMeans<T>(kernels.general, reduction, layout, placement(++turn));
  }
}

TEST(AreaAverages, AreTheMeansOfTheirAreasInEveryTypeAndLayout) {
  const DefaultArithmetic arithmetic;
  expectMeans<uint8_t>({ResizeSuperSamplingIntegral_8u_C1, ResizeSuperSamplingGeneral_8u_C1},
                       {ResizeSuperSamplingIntegral_8u_C3, ResizeSuperSamplingGeneral_8u_C3},
                       {ResizeSuperSamplingIntegral_8u_C4, ResizeSuperSamplingGeneral_8u_C4});
  expectMeans<uint16_t>({ResizeSuperSamplingIntegral_16u_C1, ResizeSuperSamplingGeneral_16u_C1},
                        {ResizeSuperSamplingIntegral_16u_C3, ResizeSuperSamplingGeneral_16u_C3},
                        {ResizeSuperSamplingIntegral_16u_C4, ResizeSuperSamplingGeneral_16u_C4});
  expectMeans<int16_t>({ResizeSuperSamplingIntegral_16s_C1, ResizeSuperSamplingGeneral_16s_C1},
                       {ResizeSuperSamplingIntegral_16s_C3, ResizeSuperSamplingGeneral_16s_C3},
                       {ResizeSuperSamplingIntegral_16s_C4, ResizeSuperSamplingGeneral_16s_C4});
  expectMeans<float>({ResizeSuperSamplingIntegral_32f_C1, ResizeSuperSamplingGeneral_32f_C1},
                     {ResizeSuperSamplingIntegral_32f_C3, ResizeSuperSamplingGeneral_32f_C3},
                     {ResizeSuperSamplingIntegral_32f_C4, ResizeSuperSamplingGeneral_32f_C4});
}

// Small areas need a value whose sums are exact in a float. Large ones are summed in double, and take any.
TEST(AreaAverages, LeaveFlatImagesFlat) {
  const DefaultArithmetic arithmetic;
  // The last case adds up 65 * 65 pixels of FLT_MAX, about 1.4e42, which is too much for a float
  // but not for a double.
  const struct {
    double width, height;
    float value;
  } cases[] = {{7, 1, 255},     {1, 7, 255},     {11, 11, 1},        {3.5, 2, 255},    {2.75, 2.75, 1},
               {7111, 1, 0.1f}, {1, 7111, 0.1f}, {70.3, 60.9, 0.7f}, {65, 65, FLT_MAX}};
  for (const auto& flat : cases) {
    // Truncation can cut the last area short: 3 * 3.5 becomes 10 columns, half a column less than
    // three areas cover. The result must be flat there as well.
    const Reduction reduction{{int(3 * flat.width), 3, flat.width}, {int(2 * flat.height), 2, flat.height}};
    const auto value = [&](int, int) { return flat.value; };
    const Picture<float> src(reduction.across.sourceSize, reduction.down.sourceSize, tight, value);
    EXPECT_TRUE(matchesBits(reduced(ResizeSuperSamplingGeneral_32f_C1, reduction, src), value))
        << flat.width << " x " << flat.height;
  }
}

}  // namespace
}  // namespace tessel::VARIANT
