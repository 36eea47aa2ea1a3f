// Loops that several families share.
#pragma once
#include <utility>

#include "core/variant.h"

namespace tessel::VARIANT {

template <class Use, int... i>
[[gnu::always_inline]] constexpr auto withIndices(Use use, std::integer_sequence<int, i...>) {
  return use.template operator()<i...>();
}

// The result of use.operator()<0, 1, ... count - 1>(): a loop whose counter is a constant in every round.
template <int count, class Use>
[[gnu::always_inline]] constexpr auto withIndices(Use use) {
  return withIndices(use, std::make_integer_sequence<int, count>());
}

// Calls use(offset) for the fewest parts that cover a length. The last one may overlap the one before it.
template <class Use>
inline void forEachPart(int length, int part, Use use) {
  for (int offset = 0; offset < length - part; offset += part) use(offset);
  use(length - part);
}

constexpr int partsOf(int count, int each) { return (count + each - 1) / each; }
constexpr int roundedUp(int count, int multiple) { return partsOf(count, multiple) * multiple; }

}  // namespace tessel::VARIANT
