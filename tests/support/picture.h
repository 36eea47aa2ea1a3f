// Images and arrays for tests. They lie against a forbidden page, so that a stray read or write ends the run, and know
// whether the bytes between their rows were touched.
#pragma once
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <memory>
#include <type_traits>

#include "tessel.h"

namespace tessel::test {

struct Placement {
  int gap = 0;           // the bytes between rows
  int distance = 0;      // the bytes from the forbidden page
  bool atFront = false;  // that page comes before the first row, not after the last
};

inline constexpr Placement tight{}, odd{.gap = 3, .distance = 1}, atFront{.gap = 8, .atFront = true};
inline constexpr Placement placements[] = {tight, odd, atFront};

// One of the placements, for loops that take them by turns.
inline Placement placement(int turn) { return placements[turn % std::size(placements)]; }

// Rows of bytes, all of which hold Untouched at first.
class GuardedRows {
 public:
  static constexpr uint8_t Untouched = 0xA5;

  GuardedRows(int rowBytes, int height, Placement placement);

  uint8_t* row(int y) const { return first_ + y * step_; }
  int32_t step() const { return step_; }
  bool gapsAreUntouched() const;

 private:
  struct Unmap {
    size_t bytes;
    void operator()(uint8_t* pages) const;
  };

  int rowBytes_, height_, step_;
  std::unique_ptr<uint8_t, Unmap> pages_;
  uint8_t* first_;
};

// The width counts elements, not pixels. An array is a picture of one row.
template <class T>
class Picture : public GuardedRows {
 public:
  explicit Picture(int width, int height = 1, Placement placement = tight)
      : GuardedRows(width * sizeof(T), height, placement), size_{width, height} {}

  // Element (x, y) is valueAt(x, y).
  template <class ValueAt>
  Picture(int width, int height, Placement placement, ValueAt valueAt) : Picture(width, height, placement) {
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) set(x, y, T(valueAt(x, y)));
  }

  // What an element holds that nobody has written.
  static T untouched() {
    T value;
    std::memset(static_cast<void*>(&value), Untouched, sizeof value);
    return value;
  }

  Picture copy(Placement placement = tight) const {
    Picture other(width(), height(), placement);
    for (int y = 0; y < height(); ++y) std::memcpy(other.row(y), row(y), width() * sizeof(T));
    return other;
  }

  ImageSize size() const { return size_; }
  int width() const { return size_.width; }
  int height() const { return size_.height; }

  T* data(int x = 0, int y = 0) const { return reinterpret_cast<T*>(row(y) + x * sizeof(T)); }

  T operator()(int x, int y = 0) const {
    T value;
    std::memcpy(&value, row(y) + x * sizeof(T), sizeof value);
    return value;
  }
  void set(int x, int y, T value) { std::memcpy(row(y) + x * sizeof(T), &value, sizeof value); }

 private:
  ImageSize size_;
};

// What the comparisons below are made of.
bool isNear(double actual, double expected, double tolerance);
testing::AssertionResult differsAt(int x, int y, double actual, double expected);
testing::AssertionResult gapsAreUntouched(const GuardedRows& rows);

// Every element lies within the tolerance of expectedAt(x, y), or is a NaN where that is one; the gaps are untouched.
template <class T, class ExpectedAt>
testing::AssertionResult matches(const Picture<T>& picture, ExpectedAt&& expectedAt, double tolerance = 0) {
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x) {
      const double actual = double(picture(x, y)), expected = double(expectedAt(x, y));
      if (!isNear(actual, expected, tolerance)) return differsAt(x, y, actual, expected);
    }
  return gapsAreUntouched(picture);
}

// The same bit for bit, which tells zeros and NaNs apart.
template <class T, class ExpectedAt>
testing::AssertionResult matchesBits(const Picture<T>& picture, ExpectedAt&& expectedAt) {
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x) {
      const T expected = T(expectedAt(x, y));
      if (std::memcmp(picture.row(y) + x * sizeof(T), &expected, sizeof(T)))
        return differsAt(x, y, double(picture(x, y)), double(expected));
    }
  return gapsAreUntouched(picture);
}

template <class T>
testing::AssertionResult isUntouched(const Picture<T>& picture) {
  return matchesBits(picture, [](int, int) { return Picture<T>::untouched(); });
}

}  // namespace tessel::test
