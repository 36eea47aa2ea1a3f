#include <cmath>
#include <numeric>

#include "routines.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

struct Shape {
  const char* name;
  double (*weightAt)(int x, int y, int side);  // of the tap in column x and row y of a square kernel
};

constexpr Shape Equal{"equal", [](int, int, int) { return 1.0; }};
constexpr Shape General{"general", [](int x, int y, int) { return 1.0 + (x * x + 3 * y + x * y) % 7; }};
constexpr Shape Gaussian{"gaussian", [](int x, int y, int side) {
                           const double sigmas = std::hypot(x - side / 2, y - side / 2) / (side / 5.0);
                           return std::exp(-sigmas * sigmas / 2);
                         }};

// Float taps are normalised; whole ones have their sum for a divisor.
template <class T, class Tap, class... Divisor>
void addFilter(const std::string& name, const Shape& shape, int side,
               Status (*filter)(const T*, int32_t, T*, int32_t, ImageSize, const Tap*, ImageSize, AnchorPoint,
                                Divisor...)) {
  add(name + "/" + shape.name + "/" + std::to_string(side) + "x" + std::to_string(side), [=](State& state) {
    std::vector<double> weights;
    for (int i = 0; i < side * side; ++i) weights.push_back(shape.weightAt(i % side, i / side, side));
    const double total = std::accumulate(weights.begin(), weights.end(), 0.0);
    std::vector<Tap> taps;
    for (const double weight : weights) taps.push_back(Tap(std::is_integral_v<Tap> ? weight : weight / total));

    const Noise<T> src({FullHd.width + side - 1, FullHd.height + side - 1}), dst(FullHd);
    const int half = side / 2;
    const auto ours = [&] {
      expectOk(filter(src.data(half, half), src.step(), dst.data(), dst.step(), FullHd, taps.data(), {side, side},
                      {half, half}, Divisor(total)...));
    };
    race(state, ours, {copyOf(dst.bytes())});
  });
}

BENCHMARKS() {
  for (const int side : {3, 5, 9}) {
    for (const Shape& shape : {Equal, General}) {
      addFilter("Filter_16s_C1R", shape, side, Filter_16s_C1R);
      addFilter("Filter_16u_C1R", shape, side, Filter_16u_C1R);
      addFilter("Filter_32f_C1R", shape, side, Filter_32f_C1R);
    }
    addFilter("Filter_32f_C1R", Gaussian, side, Filter_32f_C1R);
  }
}

}  // namespace
}  // namespace tessel::VARIANT
