// Averages over areas that begin and end anywhere. The vertical pass adds the rows of a footprint. The horizontal pass
// adds columns of these sums, transposed, so that a vector's lanes hold several destination rows and share weights.
#pragma once
#include "resize/engine/quads.h"
#include "resize/supersampling/footprints.h"
#include "resize/supersampling/sums.h"

namespace tessel::VARIANT::resize {

// The vertical pass: the weighted sums of `count` columns of samples. Most footprints are short, so the loop that
// weighs the first and the last row adds up to two inner rows as well.
template <class T, class Sum>
[[gnu::noinline]] void sumFootprint(Rows<const T> rows, Footprint<Sum> footprint, int count, Sum* __restrict sums) {
  const T *const first = rows[footprint.first], *const last = rows[footprint.last];
  const auto sumEndsWith = [=](auto... inner) {
    for (int i = 0; i < count; ++i) {
      Sum sum = load(first + i) * footprint.head + load(last + i) * footprint.tail;
      if constexpr (sizeof...(inner) > 0) sum += sumOf<Sum>(load(inner + i)...);
      sums[i] = sum;
    }
  };
  const int top = footprint.first + 1, innerRows = footprint.last - top;
  if (innerRows < 1) sumEndsWith();
  else if (innerRows == 1) sumEndsWith(rows[top]);
  else sumEndsWith(rows[top], rows[top + 1]);
  addRows(rows, top + 2, footprint.last, count, sums);
}

// The horizontal pass, for a band of `Height` destination rows and `Width` source columns at a time.
template <int samples, class Sum>
class Band {
  // With one channel, a vector holds the same column of several rows. With more, it holds a whole pixel of one or two
  // rows, in four lanes each. Sums in double are scalars, so a pixel takes one V for each of its samples.
  static constexpr int Lanes = std::is_same_v<Sum, float> ? lanes<float> : 1;
  static constexpr bool HoldsPixels = Lanes > 1 && samples > 1;
  static constexpr int PerPixel = Lanes == 1 ? samples : 1;
  using V = Vector<Sum, Lanes>;

 public:
  static constexpr int Height = HoldsPixels ? Lanes / Quad : Lanes, Width = Chunk / samples;

  Sum* row(int y) { return rows_ + y * Pitch; }

  // The rows hold the vertical sums of the source columns from `begin` up to `end`. Replaces them by the sums of the
  // footprints that end among these columns, and returns their number. A footprint that reaches further is carried over
  // to the next call, which must begin at `end`. The footprints end with a sentinel beyond all columns.
  [[gnu::noinline]] int sumColumns(int begin, int end, const Footprint<Sum>* footprints) {
    rowsToLanes((end - begin) * PerPixel);
    int count = 0;
    for (int sample = 0; sample < PerPixel; ++sample) count = sumSample(sample, begin, end, footprints);
    lanesToRows(count * PerPixel);
    return count;
  }

 private:
  // Vectors reach past the end of a row, and footprints that overhang the image yield more pixels than it has columns.
  static constexpr int Pitch = Chunk + 8;

  int sumSample(int sample, int begin, int end, const Footprint<Sum>* footprints) {
    const auto column = [&](int x) { return columns_ + (x - begin) * PerPixel + sample; };
    // The sum of a footprint's columns before `stop`.
    const auto sumUpTo = [&](const Footprint<Sum>& footprint, int stop) {
      const bool isCarried = footprint.first < begin;
      const V* next = column(isCarried ? begin : footprint.first + 1);
      V sum = isCarried ? carried_[sample] : next[-PerPixel] * footprint.head;
      for (const V* const last = column(stop); next < last; next += PerPixel) sum += *next;
      return sum;
    };
    const Footprint<Sum>* footprint = footprints;
    for (V* pixel = pixels_ + sample; footprint->last < end; ++footprint, pixel += PerPixel)
      *pixel = sumUpTo(*footprint, footprint->last) + *column(footprint->last) * footprint->tail;
    if (footprint->first < end) carried_[sample] = sumUpTo(*footprint, end);
    return int(footprint - footprints);
  }

  void rowsToLanes(int count) {
    if constexpr (HoldsPixels) {
      for (int x = 0; x < count; ++x) columns_[x] = loadQuads<V>(row(0) + x * samples, row(Height - 1) + x * samples);
    } else {
      for (int x = 0; x < count; x += Quad) loadAcross([&](int y) { return row(y) + x; }, columns_ + x);
    }
  }

  void lanesToRows(int count) {
    if constexpr (HoldsPixels) {
      for (int x = 0; x < count; ++x) storeQuads(row(0) + x * samples, row(Height - 1) + x * samples, pixels_[x]);
    } else {
      for (int x = count; x % Quad; ++x) pixels_[x] = V{};
      for (int x = 0; x < count; x += Quad) storeAcross(pixels_ + x, row(0) + x, Pitch);
    }
  }

  alignas(BlockAlignment) Sum rows_[Height * Pitch] = {};
  V columns_[(Width + 1) * PerPixel], pixels_[(Width + Quad) * PerPixel], carried_[PerPixel] = {};
};

// The target is cut into vertical strips, so that the table of a strip's footprints fits on the stack.
template <class Sum, class Pixel, class T>
[[gnu::noinline]] void averageAreas(Rows<const T> source, Image<T> target, const Footprints& across,
                                    const Footprints& down, double scale) {
  constexpr int samples = Pixel::samples, stripWidth = 512;
  Band<samples, Sum> band;
  Footprint<Sum> columns[stripWidth + 1], rows[band.Height];

  // A round may finish no pixel, but always consumes source columns; the last of them finishes the strip.
  const auto averageBand = [&](Rows<T> to, int width, int height) {
    for (int x = 0, begin = columns[0].first; x < width;) {
      const int end = begin + std::min(band.Width, columns[width - 1].last + 1 - begin);
      for (int y = 0; y < height; ++y)
        sumFootprint(source.from(begin * samples, 0), rows[y], (end - begin) * samples, band.row(y));
      const int count = band.sumColumns(begin, end, columns + x);
      for (int y = 0; y < height; ++y)
        storeMeans<Pixel::keepsFourth>(band.row(y), count * samples, scale, to[y] + x * samples);
      x += count;
      begin = end;
    }
  };

  for (int left = 0, width; left < target.width; left += width) {
    width = std::min(stripWidth, target.width - left);
    for (int x = 0; x < width; ++x) columns[x] = across.at<Sum>(left + x);
    columns[width].first = columns[width].last = INT32_MAX;  // the sentinel
    for (int top = 0, height; top < target.height; top += height) {
      height = std::min(band.Height, target.height - top);
      for (int y = 0; y < height; ++y) rows[y] = down.at<Sum>(top + y);
      averageBand(target.from(left * samples, top), width, height);
    }
  }
}

}  // namespace tessel::VARIANT::resize
