// Numbers that look random and are the same in every run, on every platform.
#pragma once
#include <cstdint>
#include <iterator>
#include <type_traits>

#include "support/picture.h"

namespace tessel::test {

class Random {
 public:
  explicit Random(uint32_t seed = 1) : state_(seed) {}

  uint32_t bits() {
    uint32_t x = state_ += 0x9e3779b9;
    x = (x ^ x >> 16) * 0x21f0aaad;
    x = (x ^ x >> 15) * 0x735a2d97;
    return x ^ x >> 15;
  }

  // Both ends included.
  int between(int low, int high) { return int(low + int64_t(bits() * uint64_t(int64_t(high) - low + 1) >> 32)); }

  double real(double low, double high) { return low + (high - low) * (int32_t(bits() >> 1) * 0x1p-31); }

  template <class Choices>
  auto oneOf(const Choices& choices) {
    return std::begin(choices)[between(0, int(std::size(choices)) - 1)];
  }

  // Any value of an integer type; floating-point ones lie within 1000 of zero.
  template <class T>
  T value() {
    if constexpr (std::is_floating_point_v<T>) return T(real(-1000, 1000));
    else return T(bits());
  }

  template <class T>
  Picture<T> picture(int width, int height = 1, Placement placement = tight) {
    return {width, height, placement, [this](int, int) { return value<T>(); }};
  }

 private:
  uint32_t state_;
};

}  // namespace tessel::test
