// A floating-point number becomes an integer: it is scaled by a power of two, rounded and saturated.
#pragma once
#include "core/packing.h"
#include "core/scale.h"

namespace tessel::VARIANT {

enum ConversionRoundMode : int32_t { RoundTowardZero, RoundNearestEven, RoundHalfAwayFromZero };

namespace conversions {

// Of numbers that fit into 32 bits. RoundNearestEven is in truth the thread's mode.
template <ConversionRoundMode mode, class V>
inline auto rounded(V x) {
  using Number = ElementOf<V>;
  if constexpr (mode == RoundHalfAwayFromZero) {
    // With a full half, the sum would be rounded up to 1 for the number just below one half.
    constexpr Number almostHalf = Number(0.5) - std::numeric_limits<Number>::epsilon() / 4;
    return rounded<RoundTowardZero>(x + withSignOf(x, spread<V>(almostHalf)));
  } else {
    return mode == RoundTowardZero ? truncated(x) : nearest(x);
  }
}

enum class NaNBecomes { Zero, Highest, LimitOfItsSign };

// From S to T.
template <class S, class T, ConversionRoundMode mode, NaNBecomes nanBecomes = NaNBecomes::Zero>
class Rounder {
 public:
  using Number = std::common_type_t<S, Real>;

  explicit Rounder(int scale) : factor_(multiplierFor<S>(scale)) {}

  template <class V>
  auto operator()(V source) const {
    const V x = withoutNaNs(source * factor_);
    const auto integers = rounded<mode>(greater(lesser(x, spread<V>(highest_)), spread<V>(lowest_)));
    if constexpr (HoldsHighest) return integers;
    else return x > highest_ ? integers | INT32_MAX : integers;
  }

 private:
  using Limits = std::numeric_limits<T>;
  static constexpr bool HoldsHighest = std::numeric_limits<Number>::digits >= Limits::digits;
  static constexpr float HighestFloatInteger = 0x1p31f - 128;

  template <class V>
  V withoutNaNs(V x) const {
    if constexpr (nanBecomes == NaNBecomes::Zero) return x == x ? x : V{};
    else if constexpr (nanBecomes == NaNBecomes::LimitOfItsSign) return x == x ? x : withSignOf(x, spread<V>(INFINITY));
    else return x;  // lesser() sees to it
  }

  const Number factor_;
  const Number lowest_ = hidden<Number>(Limits::min());
  const Number highest_ = hidden<Number>(HoldsHighest ? Number(Limits::max()) : HighestFloatInteger);
};

}  // namespace conversions
}  // namespace tessel::VARIANT
