/*
 * Times the kernels beneath the correlation routines on full-HD images, each against a copy of its
 * source. addKernel makes the two images and passes their pointers and common step to a small
 * adapter, which puts them in the order its kernel wants and leaves out what it has no use for.
 * The sums go to one static array that all the summing kernels share.
 */
#include "correlation/elementwise/arithmetic.h"
#include "correlation/elementwise/roots.h"
#include "correlation/elementwise/thresholds.h"
#include "correlation/statistics/sums.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

constexpr int Width = FullHd.width, Height = FullHd.height, Pixels = Width * Height;

// call(src, dst, step) works on whole images of so many elements to a pixel.
template <class T, class Call>
void addKernel(const std::string& name, int samples, Call call) {
  add(name + "/1920x1080", [=](State& state) {
    // The width counts elements, not pixels: three samples make rows of 5760. Source and
    // destination have the same size, so one step serves both.
    const Noise<T> src({Width * samples, Height}), dst(src.size());
    race(state, [&] { call(src.data(), dst.data(), src.step()); }, {copyOf(src.bytes())});
  });
}

BENCHMARKS() {
  static double sums[3];
  // This lets the address of the sums escape, so that the compiler must take them as read and
  // can't drop the work that writes them.
  benchmark::DoNotOptimize(+sums);
  addKernel<uint8_t>("ImageSumKernel_8u_C3", 3,
                     [](auto src, auto, int step) { ImageSumKernel_8u_C3(src, step, Width, Height, sums); });
  addKernel<float>("ImageSumKernel_32f_C1", 1,
                   [](auto src, auto, int step) { ImageSumKernel_32f_C1(src, step, Width, Height, sums); });
  addKernel<float>("MulConst32f", 1,
                   [](auto src, auto dst, int step) { expectOk(MulConst32f(src, step, 3, dst, step, Width, Height)); });

  addKernel<uint8_t>("ThresholdClampKernel_8u_C1", 1, [](auto src, auto dst, int step) {
    ThresholdClampKernel_8u_C1(src, step, dst, step, Width, Height, 100, 1);
  });
  addKernel<float>("ThresholdValue32f", 1, [](auto src, auto dst, int step) {
    expectOk(ThresholdValue32f(src, step, dst, step, Width, Height, 100, 0, CompareOperationLess));
  });
  addKernel<uint8_t>("ThresholdTwoSidedKernel_8u_C3", 3, [](auto src, auto dst, int step) {
    const uint8_t upper[] = {200, 210, 220}, lower[] = {10, 20, 30};
    ThresholdTwoSidedKernel_8u_C3(src, step, dst, step, Width, Height, upper, lower, lower, upper);
  });

  // The vector kernels know no rows. They take the image as one run of Pixels elements and ignore
  // the step.
  addKernel<float>("VectorSqrt_32f", 1, [](auto src, auto dst, int) { expectOk(VectorSqrt_32f(src, dst, Pixels)); });
  addKernel<uint16_t>("VectorSqrtScaledKernel_16u", 1,
                      [](auto src, auto dst, int) { VectorSqrtScaledKernel_16u(src, dst, Pixels, -4); });
  // An element is a complex number here, so two floats to a pixel give room for Pixels of them.
  addKernel<float>("VectorSqrtKernel_32fc", 2,
                   [](auto src, auto dst, int) { VectorSqrtKernel_32fc(src, dst, Pixels); });
}

}  // namespace
}  // namespace tessel::VARIANT
