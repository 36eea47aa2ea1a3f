// Averages over areas that begin and end anywhere. Their rows are summed up first, for all columns at once; then the
// columns of these sums, for several destination rows side by side in the lanes of a vector.
#pragma once
#include "resize/engine/quads.h"
#include "resize/supersampling/footprints.h"
#include "resize/supersampling/sums.h"

namespace tessel::VARIANT::resize {

// Sums up `count` samples of each row of a footprint. Up to two inner rows go along with the first and the last one.
template <class T, class Sum>
[[gnu::noinline]] void sumFootprint(Rows<const T> rows, Footprint<Sum> footprint, int count, Sum* __restrict sums) {
  const T *const first = rows[footprint.first], *const last = rows[footprint.last];
  const auto sumEndsWith = [=](auto... inner) {
    for (int i = 0; i < count; ++i) {
      Sum sum = load(first + i) * footprint.head + load(last + i) * footprint.tail;
      if constexpr (sizeof...(inner) > 0) sum += Sum((load(inner + i) + ...));
      sums[i] = sum;
    }
  };
  const int top = footprint.first + 1, innerRows = footprint.last - top;
  if (innerRows < 1) sumEndsWith();
  else if (innerRows == 1) sumEndsWith(rows[top]);
  else sumEndsWith(rows[top], rows[top + 1]);
  addRows(rows, top + 2, footprint.last, count, sums);
}

// Destination rows whose columns are summed up together.
template <int samples, class Sum>
class Bundle {
  // A vector holds a sample of several rows, or a pixel of one or two, with a lane to spare if it has three samples.
  // Without vectors, a pixel is as many parts as it has samples.
  static constexpr int Lanes = std::is_same_v<Sum, float> ? lanes<float> : 1;
  static constexpr bool HoldsPixels = Lanes > 1 && samples > 1;
  static constexpr int Parts = Lanes == 1 ? samples : 1;
  using V = Vector<Sum, Lanes>;

 public:
  static constexpr int Height = HoldsPixels ? Lanes / Quad : Lanes, Width = Chunk / samples;

  Sum* row(int y) { return rows_ + y * Pitch; }

  // The rows hold the sums of the source columns from `begin` up to `end`. Replaces them by those of the footprints
  // that end among them, and returns how many these are. One that does not is continued by the next call. Behind the
  // last footprint lies one that is nowhere.
  [[gnu::noinline]] int sumColumns(int begin, int end, const Footprint<Sum>* footprints) {
    rowsToLanes((end - begin) * Parts);
    int count = 0;
    for (int part = 0; part < Parts; ++part) count = sumPart(part, begin, end, footprints);
    lanesToRows(count * Parts);
    return count;
  }

 private:
  static constexpr int Pitch = Chunk + 8;

  int sumPart(int part, int begin, int end, const Footprint<Sum>* footprints) {
    const auto column = [&](int x) { return columns_ + (x - begin) * Parts + part; };
    // The sum of a footprint's columns before `stop`.
    const auto sumUpTo = [&](const Footprint<Sum>& footprint, int stop) {
      const bool isContinued = footprint.first < begin;
      const V* next = column(isContinued ? begin : footprint.first + 1);
      V sum = isContinued ? unfinished_[part] : next[-Parts] * footprint.head;
      for (const V* const last = column(stop); next < last; next += Parts) sum += *next;
      return sum;
    };
    const Footprint<Sum>* footprint = footprints;
    for (V* pixel = pixels_ + part; footprint->last < end; ++footprint, pixel += Parts)
      *pixel = sumUpTo(*footprint, footprint->last) + *column(footprint->last) * footprint->tail;
    if (footprint->first < end) unfinished_[part] = sumUpTo(*footprint, end);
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
  V columns_[(Width + 1) * Parts], pixels_[(Width + Quad) * Parts], unfinished_[Parts] = {};
};

template <class Sum, class Pixel, class T>
[[gnu::noinline]] void averageAreas(Rows<const T> source, Image<T> target, const Footprints& across,
                                    const Footprints& down, double scale) {
  constexpr int samples = Pixel::samples, stripWidth = 512;
  Bundle<samples, Sum> bundle;
  Footprint<Sum> columns[stripWidth + 1], rows[bundle.Height];

  const auto makeRows = [&](Rows<T> to, int width, int height) {
    for (int x = 0, begin = columns[0].first; x < width;) {
      const int end = begin + std::min(bundle.Width, columns[width - 1].last + 1 - begin);
      for (int y = 0; y < height; ++y)
        sumFootprint(source.from(begin * samples, 0), rows[y], (end - begin) * samples, bundle.row(y));
      const int count = bundle.sumColumns(begin, end, columns + x);
      for (int y = 0; y < height; ++y)
        storeMeans<Pixel::keepsFourth>(bundle.row(y), count * samples, scale, to[y] + x * samples);
      x += count;
      begin = end;
    }
  };

  for (int left = 0, width; left < target.width; left += width) {
    width = std::min(stripWidth, target.width - left);
    for (int x = 0; x < width; ++x) columns[x] = across.at<Sum>(left + x);
    columns[width].first = columns[width].last = INT32_MAX;
    for (int top = 0, height; top < target.height; top += height) {
      height = std::min(bundle.Height, target.height - top);
      for (int y = 0; y < height; ++y) rows[y] = down.at<Sum>(top + y);
      makeRows(target.from(left * samples, top), width, height);
    }
  }
}

}  // namespace tessel::VARIANT::resize
