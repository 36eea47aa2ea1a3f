/*
 * Times the general linear filters with kernels of equal, irregular and Gaussian taps. Kernel
 * builds the taps from a weight function, and filtering binds a routine, a kernel and fresh images
 * into one call that owns them all. That call races either a copy of the result's bytes or the
 * same routine with a kernel that differs a little in shape, divisor, taps or width.
 */
#include <cmath>
#include <numeric>

#include "routines.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

// Float taps are normalised; whole ones have their sum for a divisor.
template <class Tap>
struct Kernel {
  ImageSize size;
  // Row by row: the tap at x, y has the index y * size.width + x.
  std::vector<Tap> taps;

  template <class WeightAt>
  Kernel(ImageSize size, WeightAt weightAt) : size(size) {
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) taps.push_back(Tap(weightAt(x, y)));
    // The sum is taken once, before the first division; taken anew for each tap, it would change
    // as the taps shrink.
    if constexpr (std::is_floating_point_v<Tap>)
      for (const Tap sum = total(); Tap & tap : taps) tap /= sum;
  }
  Tap total() const { return std::accumulate(taps.begin(), taps.end(), Tap()); }
};

// For a side of 3, floats become 1/9 each, while whole taps stay 1 and have 9 for a divisor.
template <class Tap>
Kernel<Tap> equal(int side) {
  return {{side, side}, [](int, int) { return 1; }};
}

// Weights from 1 to 7 without symmetry: for a side of 3 the rows are 1 2 5, 4 6 3 and 7 3 1. They
// are not multiples of one another, so the kernel can't be split into a row and a column.
template <class Tap>
Kernel<Tap> general(int side) {
  return {{side, side}, [](int x, int y) { return 1 + (x * x + 3 * y + x * y) % 7; }};
}

// The weights need no factor in front, since the constructor of Kernel divides them by their sum.
// A side of 1 adds nothing to the exponent.
Kernel<float> gaussian(ImageSize size, float sigma) {
  return {size, [=](int x, int y) {
            const int dx = x - size.width / 2, dy = y - size.height / 2;
            return std::exp(-(dx * dx + dy * dy) / (2 * sigma * sigma));
          }};
}

// The middle tap makes up for what the others are rounded by.
Kernel<int32_t> wholeGaussian(ImageSize size, float sigma, int32_t divisor) {
  const Kernel<float> shares = gaussian(size, sigma);
  Kernel<int32_t> kernel(size, [&](int x, int y) { return std::lround(shares.taps[y * size.width + x] * divisor); });
  // For 1x9 with sigma 2 over 550, the rounded taps are 15 36 68 99 112 99 68 36 15. They add up
  // to 548, so the middle one becomes 114. The sides must be odd for this index to be the middle.
  kernel.taps[kernel.taps.size() / 2] += divisor - kernel.total();
  return kernel;
}

// Divisor is empty for the float routine and a single type for the whole-number ones, so that one
// template covers both signatures.
template <class T, class Tap, class... Divisor>
using Filter = Status(const T*, int32_t, T*, int32_t, ImageSize, const Tap*, ImageSize, AnchorPoint, Divisor...);

// A call on images of its own.
template <class T, class Tap, class... Divisor>
Work filtering(Filter<T, Tap, Divisor...>* filter, const Kernel<Tap>& kernel, ImageSize size) {
  // The anchor is the last cell, and the source is larger by as much: 9x9 on 640x240 needs
  // 648x248. The call starts at the first pixel of the source, so the extra ones lie to the right
  // and below.
  const AnchorPoint anchor{kernel.size.width - 1, kernel.size.height - 1};
  const auto src = std::make_shared<Noise<T>>(ImageSize{size.width + anchor.x, size.height + anchor.y});
  const auto dst = std::make_shared<Noise<T>>(size);
  // The kernel is copied and the images are shared, so the call can outlive this function. The
  // pack at the end passes the total as the divisor, or nothing for floats.
  return [=, total = kernel.total()] {
    expectOk(filter(src->data(), src->step(), dst->data(), dst->step(), size, kernel.taps.data(), kernel.size, anchor,
                    Divisor(total)...));
  };
}

template <class T, class Tap, class... Divisor>
void addAgainstCopy(const std::string& name, Filter<T, Tap, Divisor...>* filter, const Kernel<Tap>& kernel) {
  // The kernel is captured by value, since callers pass temporaries. The images are made only when
  // the benchmark runs.
  add(name + "/" + std::to_string(kernel.size.width) + "x" + std::to_string(kernel.size.height), [=](State& state) {
    race(state, filtering(filter, kernel, FullHd), {copyOf(sizeof(T) * FullHd.width * FullHd.height)});
  });
}

// Kernels that are much alike should cost much the same.
void addAgainstNeighbours() {
  add("Filter_16s_C1R/gaussian/1x9 over 550", [](State& state) {
    const auto shaped = [](ImageSize size) {
      return filtering(Filter_16s_C1R, wholeGaussian(size, 2, 550), {640, 240});
    };
    race(state, shaped({1, 9}), {{"9x1", shaped({9, 1})}});
  });
  add("Filter_16s_C1R/gaussian/9x9 over 65536", [](State& state) {
    const auto over = [](int32_t divisor) {
      return filtering(Filter_16s_C1R, wholeGaussian({9, 9}, 2, divisor), {640, 240});
    };
    race(state, over(65536), {{"over 32768", over(32768)}});
  });
  add("Filter_16s_C1R/disc/9x9 of taps 1500", [](State& state) {
    const auto ofTaps = [](int32_t tap) {
      // The disc has 49 cells, so the sum, which is also the divisor, is 73500 for taps of 1500
      // and 49000 for taps of 1000.
      const auto tapAt = [=](int x, int y) { return (x - 4) * (x - 4) + (y - 4) * (y - 4) <= 16 ? tap : 0; };
      return filtering(Filter_16s_C1R, Kernel<int32_t>({9, 9}, tapAt), {640, 240});
    };
    race(state, ofTaps(1500), {{"taps 1000", ofTaps(1000)}});
  });
  for (const std::string sigma : {"1.5", "3"})
    add("Filter_32f_C1R/gaussian/31x31 of sigma " + sigma, [=](State& state) {
      // The image has few rows because a pixel costs up to 961 taps here, and the source still
      // gets 30 rows more than the result.
      const auto ofSigma = [](float sigma) { return filtering(Filter_32f_C1R, gaussian({31, 31}, sigma), {640, 32}); };
      race(state, ofSigma(std::stof(sigma)), {{"sigma 5", ofSigma(5)}});
    });
  add("Filter_32f_C1R/gaussian/257x257", [](State& state) {
    const auto ofSide = [](int side) { return filtering(Filter_32f_C1R, gaussian({side, side}, 40), {640, 32}); };
    race(state, ofSide(257), {{"255x255", ofSide(255)}});
  });
}

BENCHMARKS() {
  for (const int side : {3, 5, 9}) {
    addAgainstCopy("Filter_16s_C1R/equal", Filter_16s_C1R, equal<int32_t>(side));
    addAgainstCopy("Filter_16u_C1R/equal", Filter_16u_C1R, equal<int32_t>(side));
    addAgainstCopy("Filter_32f_C1R/equal", Filter_32f_C1R, equal<float>(side));
    addAgainstCopy("Filter_16s_C1R/general", Filter_16s_C1R, general<int32_t>(side));
    addAgainstCopy("Filter_16u_C1R/general", Filter_16u_C1R, general<int32_t>(side));
    addAgainstCopy("Filter_32f_C1R/general", Filter_32f_C1R, general<float>(side));
    // The sigma grows with the side, from 0.6 for 3 to 1.8 for 9, so the kernels keep about the
    // same shape.
    addAgainstCopy("Filter_32f_C1R/gaussian", Filter_32f_C1R, gaussian({side, side}, side / 5.0f));
  }
  addAgainstNeighbours();
}

}  // namespace
}  // namespace tessel::VARIANT
