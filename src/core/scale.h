// Scale factors of integer results: a factor of n divides by 2^n.
#pragma once
#include <bit>
#include <concepts>
#include <limits>

#include "core/vector.h"

namespace tessel::VARIANT {

// 2^-scaleFactor, or the nearest that S has, short of zero and infinity: so those two stay what they are when
// multiplied.
template <std::floating_point S>
S multiplierFor(int32_t scaleFactor) {
  using Limits = std::numeric_limits<S>;
  constexpr int fractionBits = Limits::digits - 1, bias = Limits::max_exponent - 1;
  if (scaleFactor < -bias) return Limits::max();
  if (scaleFactor < bias) return std::bit_cast<S>(BitsOf<S>(bias - scaleFactor) << fractionBits);
  return std::bit_cast<S>(BitsOf<S>(1) << std::max(fractionBits - 1 - (scaleFactor - bias), 0));
}

}  // namespace tessel::VARIANT
