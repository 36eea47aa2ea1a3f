// The small masks, whose medians are selected in registers. The lanes of a vector hold neighbouring windows. Channels
// need no care, because the cells of a mask's row lie a whole pixel apart.
//
// A mask has a width, a height, and a notch: the side of the squares that its corners lack. It filters a strip: one
// vector in each of so many rows, `band` at most. A taller band shares more work between its rows, but is harder on the
// cache. The source begins with the corner of the first window, and put(y, medians) takes the results.
#pragma once
#include "core/image.h"
#include "filter/median/network.h"

namespace tessel::VARIANT::medians {

template <int length>
struct Row {
  static constexpr int width = length, height = 1, notch = 0, band = 1;

  template <class T, class Put>
  static void filter(Rows<const T> src, int pixelBytes, int, Put put) {
    put(0, middle(loadFew<Vector<T>, length>(src.first, pixelBytes)));
  }
};

// A row and a column that cross in their middles.
template <int length>
struct Cross {
  static constexpr int width = length, height = length, notch = length / 2, band = 1;

  template <class T, class Put>
  static void filter(Rows<const T> src, int pixelBytes, int, Put put) {
    using V = Vector<T>;
    const auto cell = [=](int x, int y) { return inRegister(load<V>(advanced(src[y], x * pixelBytes))); };
    if constexpr (length == 3) {
      put(0, middle(Few<V, 5>{cell(1, 0), cell(0, 1), cell(1, 1), cell(2, 1), cell(1, 2)}));
    } else {
      const auto first = sorted(Few<V, 3>{cell(2, 0), cell(2, 1), cell(0, 2)});
      const auto second = sorted(Few<V, 3>{cell(1, 2), cell(2, 2), cell(3, 2)});
      const auto third = sorted(Few<V, 3>{cell(4, 2), cell(2, 3), cell(2, 4)});
      put(0, middle(first, second, third));
    }
  }
};

// Down a strip, every row of the mask is sorted once. Two windows, one below the other, share all rows but one. Those
// are merged once for both, and only the width + 1 values in their middle can be the median of either.
// row0, row1 and so on count from the top of the upper window.
template <int Width, int Height>
struct Rectangle;

template <int Width>
struct Rectangle<Width, 3> {
  static constexpr int width = Width, height = 3, notch = 0, band = width == 1 ? 4 : 6;

  template <class T, class Put>
  static void filter(Rows<const T> src, int pixelBytes, int rows, Put put) {
    const auto sortedRow = [=](int y) { return sorted(loadFew<Vector<T>, width>(src[y], pixelBytes)); };
    auto row0 = sortedRow(0);
    auto row1 = sortedRow(1);
    for (int y = 0; y < rows; y += 2) {
      const auto row2 = sortedRow(y + 2);
      const auto shared = merged<(width - 1) / 2>(row1, row2);
      put(y, middle(shared, row0));
      if (y + 1 == rows) break;
      row0 = row2;
      row1 = sortedRow(y + 3);
      put(y + 1, middle(shared, row1));
    }
  }
};

// The four shared rows are two pairs, of which the lower one is the upper one of the next two windows.
template <int Width>
struct Rectangle<Width, 5> {
  static constexpr int width = Width, height = 5, notch = 0, band = width == 1 ? 4 : 24;

  template <class T, class Put>
  static void filter(Rows<const T> src, int pixelBytes, int rows, Put put) {
    const auto sortedRow = [=](int y) { return sorted(loadFew<Vector<T>, width>(src[y], pixelBytes)); };
    auto row0 = sortedRow(0);
    auto row2 = sortedRow(2);
    auto upperPair = merged(sortedRow(1), row2);
    auto row3 = sortedRow(3);
    for (int y = 0; y < rows; y += 2) {
      const auto row4 = sortedRow(y + 4);
      const auto lowerPair = merged(row3, row4);
      const auto shared = merged<(3 * width - 1) / 2>(upperPair, lowerPair);
      put(y, middle(shared, row0));
      if (y + 1 == rows) break;
      row0 = row2;
      row2 = row4;
      upperPair = lowerPair;
      row3 = sortedRow(y + 5);
      put(y + 1, middle(shared, row3));
    }
  }
};

// In tall columns, what two windows share is sorted for these two alone: registers are scarce.
template <int length>
struct Column {
  static constexpr int width = 1, height = length, notch = 0, band = 4;

  template <class T, class Put>
  static void filter(Rows<const T> src, int, int rows, Put put) {
    using V = Vector<T>;
    const auto row = [=](int y) { return Few<V, 1>{load<V>(src[y])}; };
    for (int y = 0; y < rows; y += 2) {
      const auto sharedRows = loadFew<V, length - 1>(src[y + 1], src.step);
      const auto shared = through<sorting(length - 1), length / 2 - 1>(sharedRows);
      put(y, middle(shared, row(y)));
      if (y + 1 < rows) put(y + 1, middle(shared, row(y + length)));
    }
  }
};

// Short ones keep what the next two windows need.
template <>
struct Column<3> : Rectangle<1, 3> {};
template <>
struct Column<5> : Rectangle<1, 5> {};

template <int side>
using Square = Rectangle<side, side>;

}  // namespace tessel::VARIANT::medians
