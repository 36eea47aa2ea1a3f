// Powers of two, which scale a number without changing its digits.
#pragma once
#include <bit>
#include <concepts>
#include <limits>

#include "core/vector.h"

namespace tessel::VARIANT {

// It is 0 for a denormal, and infinite for what is not finite.
inline double powerOfTwoAtMost(double magnitude) {
  constexpr uint64_t exponentBits = 0x7ffull << 52;
  return std::bit_cast<double>(std::bit_cast<uint64_t>(magnitude) & exponentBits);
}

// For the scale factor of an integer result: 2^-scaleFactor, or the nearest that S has, short of zero and infinity. So
// those two stay what they are when multiplied.
template <std::floating_point S>
S multiplierFor(int32_t scaleFactor) {
  using Limits = std::numeric_limits<S>;
  constexpr int fractionBits = Limits::digits - 1, bias = Limits::max_exponent - 1;
  if (scaleFactor < -bias) return Limits::max();
  if (scaleFactor < bias) return std::bit_cast<S>(BitsOf<S>(bias - scaleFactor) << fractionBits);
  return std::bit_cast<S>(BitsOf<S>(1) << std::max(fractionBits - 1 - (scaleFactor - bias), 0));
}

}  // namespace tessel::VARIANT
