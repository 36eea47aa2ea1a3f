/*
 * Times the median filter of 16-bit images over many mask sizes, and the 8-bit kernels for small
 * fixed masks. filterNoise binds a mask to images of its own, so that two such calls can race each
 * other; otherwise the rival is a copy of as many bytes as the result has.
 */
#include "filter/median/medians.h"
#include "routines.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

std::string text(ImageSize sides) { return std::to_string(sides.width) + "x" + std::to_string(sides.height); }

// The anchor is the first cell of the mask, so the source needs mask - 1 more pixels to the right
// and below: 3x3 on 1920x1080 reads 1922x1082. The returned call shares ownership of both images.
Work filterNoise(ImageSize mask, ImageSize size) {
  const auto src =
      std::make_shared<Noise<int16_t>>(ImageSize{size.width + mask.width - 1, size.height + mask.height - 1});
  const auto dst = std::make_shared<Noise<int16_t>>(size);
  return [=] {
    expectOk(FilterMedian_16s_C1R(src->data(), src->step(), dst->data(), dst->step(), size, mask, {0, 0}));
  };
}

void addFilter(ImageSize mask, ImageSize size) {
  add("FilterMedian_16s_C1R/" + text(mask) + "/" + text(size),
      [=](State& state) { race(state, filterNoise(mask, size), {copyOf(areaOf(size) * sizeof(int16_t))}); });
}

// A mask that should cost little more than its neighbour.
void addFilterBeside(ImageSize neighbour, ImageSize mask) {
  // Both masks filter the same size of image, so the two times can be compared directly.
  const ImageSize size{640, 240};
  add("FilterMedian_16s_C1R/" + text(mask) + "/" + text(size), [=](State& state) {
    race(state, filterNoise(mask, size), {{text(neighbour), filterNoise(neighbour, size)}});
  });
}

// The type is borrowed from one kernel; all those passed in must share its signature.
void addKernel(const char* name, decltype(MedianRow3_8u_C1R) kernel, int samples) {
  add(std::string(name) + "/1920x1080", [=](State& state) {
    // Two pixels on each side are the reach of the masks of five. Those of three leave the outer
    // ring unused.
    constexpr int margin = 2;
    const Noise<uint8_t> src({(FullHd.width + 2 * margin) * samples, FullHd.height + 2 * margin});
    const Noise<uint8_t> dst({FullHd.width * samples, FullHd.height});
    const auto ours = [&] {
      // The column is counted in elements: with four samples to a pixel, the first pixel inside
      // the margin starts at element 8. The row needs no such factor.
      kernel(src.data(margin * samples, margin), src.step(), dst.data(), dst.step(), FullHd.width, FullHd.height);
    };
    race(state, ours, {copyOf(dst.bytes())});
  });
}

BENCHMARKS() {
  for (const ImageSize mask : {ImageSize{3, 1}, {1, 5}, {3, 3}, {3, 5}, {5, 5}, {7, 7}, {11, 11}, {15, 15}})
    addFilter(mask, FullHd);
  for (const ImageSize mask : {ImageSize{31, 31}, {101, 101}, {501, 1}}) addFilter(mask, {512, 512});
  addFilterBeside({1, 101}, {101, 1});
  addFilterBeside({3, 63}, {63, 3});
  addFilterBeside({1, 5}, {1, 7});
  addFilterBeside({5, 1}, {9, 1});

  addKernel("MedianRow3_8u_C1R", MedianRow3_8u_C1R, 1);
  addKernel("MedianRow3_8u_AC4R", MedianRow3_8u_AC4R, 4);
  addKernel("MedianRow5_8u_C1R", MedianRow5_8u_C1R, 1);
  addKernel("MedianSquare3_8u_C1R", MedianSquare3_8u_C1R, 1);
  addKernel("MedianSquare5_8u_C1R", MedianSquare5_8u_C1R, 1);
  addKernel("MedianCross3_8u_C1R", MedianCross3_8u_C1R, 1);
  addKernel("MedianCross5_8u_C1R", MedianCross5_8u_C1R, 1);
}

}  // namespace
}  // namespace tessel::VARIANT
