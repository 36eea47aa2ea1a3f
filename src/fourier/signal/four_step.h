// The transform of one complex signal of any length, from any arrangement to any other. It goes the way that
// straight_line.h describes. Where the signal fits the cache, the image is one run wide. Longer ones are about square,
// so that each column and each row fits.
#pragma once
#include "core/memory.h"
#include "fourier/signal/straight_line.h"

namespace tessel::VARIANT::fourier {

// The shape of the image for signals of 2^order values, and its tables.
class SignalPlan {
 public:
  using Value = Run<LongestRun>;

  explicit SignalPlan(int order)
      : order_(order), width_(isNarrow() ? LongestRun : 1 << order / 2), height_((1 << order) / width_) {}

  // Both are 0 for short signals.
  SafeSize tableBytes() const;
  int roomValues() const;

  void computeTablesIn(WorkArea& memory);

  template <class Source, class Destination>
  void transform(Source source, Destination destination, float scale, Value* room) const {
    if (isShort()) transformShortOfOrder(order_, source, destination, scale);
    else if (isNarrow()) transformNarrow(source, destination, scale, room);
    else transformWide(source, destination, scale, room);
  }

 private:
  using V = PartsOfRun<LongestRun>;
  using Factors = RunFactors<LongestRun>;

  static constexpr int LongestNarrowOrder = 16;

  // A wide row has twists for its first columns, and for the multiples of their number: all others are products.
  static constexpr int FineTwists = 32;

  // So many neighbours of a wide image are read or written together. They are whole cache lines.
  static constexpr int Band = 32, RunsPerBand = Band / LongestRun;

  bool isShort() const { return order_ <= LongestShortOrder; }
  bool isNarrow() const { return order_ <= LongestNarrowOrder; }
  int twistsPerRow() const { return isNarrow() ? width_ - 1 : FineTwists + width_ / FineTwists; }
  int twistCount() const { return height_ / LongestRun * twistsPerRow(); }

  // The room of a wide image is cut into strips, each for a run of columns or rows. A gap keeps them apart in the
  // cache.
  int stripValues() const { return height_ + BlockAlignment / sizeof(Value); }

  template <class Source, class Destination>
  [[gnu::noinline]] void transformNarrow(Source source, Destination destination, float scale, Value* rows) const {
    const Transform<V> columns{turns_, {}, {rows}};
    columns.forward(
        height_, [=](int k) { return source.template read<LongestRun>(k * LongestRun); }, columns.y);
    if (scale == 1) transformNarrowRows<LongestRun>(height_, rows, twists_, Unscaled{}, destination);
    else transformNarrowRows<LongestRun>(height_, rows, twists_, scale, destination);
  }

  template <class Source, class Destination>
  [[gnu::noinline]] void transformWide(Source source, Destination destination, float scale, Value* room) const {
    const int width = width_, height = height_, apart = stripValues();
    Value* const rows = room + apart;
    Value* const columns = rows + RunsPerBand * apart;
    for (int c = 0; c < width; c += Band) {
      const Signals<V> band{columns + c / LongestRun * apart};
      for (int k = 0; k < height; ++k)
        for (int j = 0; j < RunsPerBand; ++j)
          band(j * apart + k, source.template read<LongestRun>(k * width + c + j * LongestRun));
      transformBand(height, band.values, room);
    }
    for (int k = 0; k < height; k += Band) {
      for (int j = 0; j < RunsPerBand; ++j) fetchTwistedRows(columns, k + j * LongestRun, {rows + j * apart});
      transformBand(width, rows, room);
      for (int i = 0; i < width; ++i)
        for (int j = 0; j < RunsPerBand; ++j)
          destination.template write<LongestRun>(i * height + k + j * LongestRun, scaled(rows[j * apart + i], scale));
    }
  }

  // In place, with the help of a spare strip.
  void transformBand(int length, Value* strips, Value* spare) const;
  void fetchTwistedRows(const Value* columns, int k, Signals<V> to) const;

  int order_, width_, height_;
  TwiddlesOf<Factors> turns_{};
  const Factors* twists_ = nullptr;  // twistsPerRow() for each run of rows
};

}  // namespace tessel::VARIANT::fourier
