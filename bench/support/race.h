// A benchmark is a race. Our routine and its rivals take turns, so that a busy machine slows all alike, and the best
// time of each counts. The figures are ours over each rival's: below 1 we are ahead.
#pragma once
#include <benchmark/benchmark.h>

#include <cstring>
#include <functional>
#include <limits>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "tessel.h"

namespace tessel::bench {

using State = benchmark::State;
using Work = std::function<void()>;

struct Rival {
  std::string name;
  Work work;
};

// Registers a benchmark, which sets up its images and then calls race().
void add(const std::string& name, std::function<void(State&)> benchmark);

void race(State& state, const Work& ours, const std::vector<Rival>& rivals);

// The rival of every operation on images: a plain copy of so many bytes.
Rival copyOf(size_t bytes);

// Ends the run unless a routine has succeeded: a refusal would win every race.
void expectOk(Status status);

constexpr ImageSize FullHd{1920, 1080};

// An image of noise: any value of an integer type, floating-point ones from 0 to 255. The width counts elements.
template <class T>
class Noise {
 public:
  explicit Noise(ImageSize size) : size_(size), elements_(new (Alignment) T[size_t(size.width) * size.height]) {
    std::mt19937 random;
    for (size_t i = 0; i < bytes() / sizeof(T); ++i)
      elements_[i] = std::is_integral_v<T> ? T(random()) : T(T(random() % 65536) / 257);
  }

  T* data(int x = 0, int y = 0) const { return &elements_[size_t(y) * size_.width + x]; }
  int32_t step() const { return size_.width * sizeof(T); }
  ImageSize size() const { return size_; }
  size_t bytes() const { return size_t(step()) * size_.height; }

 private:
  static constexpr std::align_val_t Alignment{64};
  struct Release {
    void operator()(T* elements) const { operator delete[](elements, Alignment); }
  };

  ImageSize size_;
  std::unique_ptr<T[], Release> elements_;
};

}  // namespace tessel::bench

// The body that follows runs before main and calls add().
#define BENCHMARKS() [[gnu::constructor]] static void addBenchmarks()
