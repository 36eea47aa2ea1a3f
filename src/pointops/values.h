// Elements of 8 and 16 bits have so few values that a table can hold something for each, from the lowest value up.
#pragma once
#include <limits>

#include "core/variant.h"

namespace tessel::VARIANT::pointops {

template <class T>
constexpr int valueCount = 1 << 8 * sizeof(T);

template <class T>
constexpr int lowestValue = std::numeric_limits<T>::min();

template <class T>
constexpr int highestValue = std::numeric_limits<T>::max();

// The tables of a pixel's channels follow each other. The result is indexed by value, negative ones too.
template <class T, class Entry>
inline Entry* tableOfChannel(Entry* tables, int channel) {
  return tables + channel * valueCount<T> - lowestValue<T>;
}

}  // namespace tessel::VARIANT::pointops
