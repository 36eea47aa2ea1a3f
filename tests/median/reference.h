// What a median is, and pictures that put it to the test.
#pragma once
#include <algorithm>
#include <limits>
#include <vector>

#include "core/variant.h"
#include "support/support.h"

namespace tessel::VARIANT {

// The median of the window whose corner is element (x, y). The cells of a row lie `samples` elements apart.
template <class T>
T plainMedian(const test::Picture<T>& src, int x, int y, ImageSize mask, int samples = 1, bool cross = false) {
  std::vector<T> values;
  values.reserve(mask.width * mask.height);
  for (int j = 0; j < mask.height; ++j)
    for (int i = 0; i < mask.width; ++i)
      if (!cross || i == mask.width / 2 || j == mask.height / 2) values.push_back(src(x + i * samples, y + j));
  std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
  return values[values.size() / 2];
}

// Any values, many ties, or nothing but the two extremes; in any placement.
template <class T>
test::Picture<T> trickyPicture(test::Random& random, int width, int height) {
  const int kind = random.between(0, 3);
  return {width, height, random.oneOf(test::placements), [&](int, int) {
            if (kind == 0) return T(random.between(-3, 3));
            if (kind == 1) return random.between(0, 1) ? std::numeric_limits<T>::max() : std::numeric_limits<T>::min();
            return random.value<T>();
          }};
}

}  // namespace tessel::VARIANT
