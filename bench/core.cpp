/*
 * Races the copy kernel and the fill kernel against a plain copy, on a 64x64 and a full-HD image.
 * The fill gets one count, width times height, instead of a step, so it takes its image as a
 * single run.
 */
#include "core/copy.h"
#include "core/fill.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

BENCHMARKS() {
  for (const ImageSize size : {ImageSize{64, 64}, FullHd}) {
    const std::string shape = std::to_string(size.width) + "x" + std::to_string(size.height);
    add("CopyRoiKernel_8u/" + shape, [=](State& state) {
      const Noise<uint8_t> src(size), dst(size);
      const auto ours = [&] {
        CopyRoiKernel_8u(src.data(), src.step(), dst.data(), dst.step(), size.width, size.height);
      };
      race(state, ours, {copyOf(src.bytes())});
    });
    add("FillKernel_32s/" + shape, [=](State& state) {
      const Noise<int32_t> dst(size);
      race(state, [&] { FillKernel_32s(7, dst.data(), size.width * size.height); }, {copyOf(dst.bytes())});
    });
  }
}

}  // namespace
}  // namespace tessel::VARIANT
