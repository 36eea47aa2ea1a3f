// The transform of one complex signal of any length, from any layout to any other, by the four-step algorithm that
// straight_line.h describes. Where the signal fits the cache, its matrix is narrow: one run wide. Longer signals have a
// wide matrix, about square, so that each column and each row fits.
#pragma once
#include "core/memory.h"
#include "fourier/signal/straight_line.h"

namespace tessel::VARIANT::fourier {

// The shape of the matrix for signals of 2^order values, and its tables.
class FourStepPlan {
 public:
  using Value = Run<LongestRun>;

  explicit FourStepPlan(int order)
      : order_(order), width_(isNarrow() ? LongestRun : 1 << order / 2), height_((1 << order) / width_) {}

  // Both are 0 for short signals.
  SafeSize tableBytes() const;
  int scratchValues() const;

  void computeTablesIn(WorkArea& memory);

  template <class Source, class Destination>
  void transform(Source source, Destination destination, float scale, Value* scratch) const {
    if (isShort() && scale == 1) transformShortOfOrder(order_, source, destination, Unscaled{});
    else if (isShort()) transformShortOfOrder(order_, source, destination, scale);
    else if (isNarrow()) transformNarrow(source, destination, scale, scratch);
    else transformWide(source, destination, scale, scratch);
  }

 private:
  using V = PartsOfRun<LongestRun>;
  using Factors = RunFactors<LongestRun>;

  static constexpr int LongestNarrowOrder = 16;

  // A wide row has twiddles for its first columns, and for the multiples of their number: all others are products.
  static constexpr int FineTwiddles = 32;

  // So many neighbours of a wide matrix are read or written together. They are whole cache lines.
  static constexpr int Band = 32, RunsPerBand = Band / LongestRun;

  bool isShort() const { return order_ <= LongestShortOrder; }
  bool isNarrow() const { return order_ <= LongestNarrowOrder; }
  int twiddlesPerRow() const { return isNarrow() ? width_ - 1 : FineTwiddles + width_ / FineTwiddles; }
  int matrixTwiddleCount() const { return height_ / LongestRun * twiddlesPerRow(); }

  // The scratch of a wide matrix is cut into strips, each for a run of columns or rows. A gap keeps them apart in the
  // cache.
  int stripValues() const { return height_ + BlockAlignment / sizeof(Value); }

  template <class Source, class Destination>
  [[gnu::noinline]] void transformNarrow(Source source, Destination destination, float scale, Value* rows) const {
    const Transform<V> columns{twiddles_, {}, {rows}};
    columns.forward(
        height_, [=](int k) { return source.template read<LongestRun>(k * LongestRun); }, columns.y);
    if (scale == 1) transformNarrowRows<LongestRun>(height_, rows, matrixTwiddles_, Unscaled{}, destination);
    else transformNarrowRows<LongestRun>(height_, rows, matrixTwiddles_, scale, destination);
  }

  template <class Source, class Destination>
  [[gnu::noinline]] void transformWide(Source source, Destination destination, float scale, Value* scratch) const {
    const int width = width_, height = height_, stride = stripValues();
    Value* const rows = scratch + stride;
    Value* const columns = rows + RunsPerBand * stride;
    for (int c = 0; c < width; c += Band) {
      const Signals<V> band{columns + c / LongestRun * stride};
      for (int k = 0; k < height; ++k)
        for (int j = 0; j < RunsPerBand; ++j)
          band(j * stride + k, source.template read<LongestRun>(k * width + c + j * LongestRun));
      transformBand(height, band.values, scratch);
    }
    for (int k = 0; k < height; k += Band) {
      for (int j = 0; j < RunsPerBand; ++j) fetchTwiddledRows(columns, k + j * LongestRun, {rows + j * stride});
      transformBand(width, rows, scratch);
      for (int i = 0; i < width; ++i)
        for (int j = 0; j < RunsPerBand; ++j)
          destination.template write<LongestRun>(i * height + k + j * LongestRun, scaled(rows[j * stride + i], scale));
    }
  }

  // In place, with the help of a spare strip.
  void transformBand(int length, Value* strips, Value* spare) const;
  void fetchTwiddledRows(const Value* columns, int k, Signals<V> to) const;

  int order_, width_, height_;
  TwiddlesOf<Factors> twiddles_{};
  const Factors* matrixTwiddles_ = nullptr;  // between columns and rows: twiddlesPerRow() for each run of rows
};

}  // namespace tessel::VARIANT::fourier
