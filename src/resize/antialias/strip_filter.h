// The horizontal pass over windows of any length. Rows of sums, or of the source, are transposed a tile at a time, so
// that a vector holds one sample of several rows. The filtered samples are transposed back on their way out.
#pragma once
#include <array>

#include "resize/engine/passes.h"

namespace tessel::VARIANT::resize {

// ---- Into vectors and out of them ----

// Element x of row y becomes element y of row x. The width is rounded up to quads, and the height to vectors.
template <int toPitch, class Number>
[[gnu::noinline]] void transposeMatrix(Rows<const Number> from, ImageSize size, Number* to) {
  for (int y = 0; y < size.height; y += Lanes<Number>) {
    // With a pointer for each four rows, their addresses fit the registers.
    Rows<const Number> upper = from.from(0, y), lower = upper.from(0, Quad);
    const Number* const end = upper.first + size.width;
    for (Number* column = to + y; upper.first < end; upper.first += Quad, lower.first += Quad) {
      Numbers<Number> quad[Quad];
      loadAcross([&](int r) { return r < Quad ? upper[r] : lower[r - Quad]; }, quad);
      for (int i = 0; i < Quad; ++i, column += toPitch) store(column, quad[i]);
    }
  }
}

// The samples of a destination row that are stored at once.
template <class T>
constexpr int StoredAtOnce = Lanes<RealFor<T>> > 1 ? 16 / sizeof(T) : Quad;

// Every 16 bytes become the quads that v[0], v[1] and so on have there, saturated.
template <class T, SeveralLanes V>
inline auto packedQuads(const V* v) {
  if constexpr (sizeof(T) == 4) return v[0];
  else if constexpr (sizeof(T) == 2) return packed<T>(v[0], v[1]);
  else return packed<T>(packedQuads<int16_t>(v), packedQuads<int16_t>(v + 2));
}

// Lane r of samples[i], as rounded() yields it, becomes sample i of row r. Packed first, there is less to transpose.
template <bool keepsFourth, class T, class V>
inline void storeTransposed(const V (&samples)[StoredAtOnce<T>], Rows<T> to) {
  if constexpr (SeveralLanes<V>) {
    decltype(packedQuads<T>(samples)) rows[Quad];
    for (int i = 0; i < Quad; ++i) rows[i] = packedQuads<T>(samples + i * StoredAtOnce<T> / Quad);
    transposeQuads(rows);
    for (int r = 0; r < Quad; ++r) {
      storeSamples<keepsFourth>(to[r], halfOf<0>(rows[r]));
      if constexpr (Quad < lanesOf<V>) storeSamples<keepsFourth>(to[r + Quad], halfOf<1>(rows[r]));
    }
  } else {
    storeBlock<keepsFourth>(to.first, samples);
  }
}

// ---- The filter ----

// Makes a strip of destination columns for a batch of rows, in memory that stays in the first-level cache. A window may
// reach over any number of tiles: its total is carried from one to the next.
template <class Pixel, class Number>
class alignas(BlockAlignment) StripFilter {
 public:
  // Six totals, a weight and a product take all eight registers. Source rows are transposed by pairs of vectors.
  static constexpr int BatchVectors = roundedUp(6 / Pixel::channels, 2), BatchRows = BatchVectors * Lanes<Number>;
  static constexpr int StripColumns = 32, TileColumns = 128;

  // Takes in a tile of so many columns and rows of sums, in the layout that they were summed in.
  template <class Summed>
  void loadTile(Rows<const Number> sums, int planeSize, ImageSize size) {
    const ImageSize plane{size.width * (Pixel::samples / Summed::samples), size.height};
    for (int c = 0; c < Summed::channels; ++c)
      transposeMatrix<Summed::samples * BatchRows>(sums.from(c * planeSize, 0), plane, tile_ + c * BatchRows);
  }

  // Takes in a tile of the source. Its last row stands in for those that are lacking.
  template <class T>
  void loadTile(Image<const T> source, Span columns, Span rows) {
    const Span samples{columns.begin * Pixel::samples, columns.end * Pixel::samples};
    Number* to = tile_;
    forEachPiece(rows, Batch<Number>, [&](Span piece) {
      RowBatch<T, Number> batch{{}, source.width * Pixel::samples};
      for (int i = 0; i < Batch<Number>; ++i) batch.rows[i] = source[std::min(piece.begin + i, piece.end - 1)];
      transposeRows<T, Number, BatchRows>(batch, samples, to);
      to += Batch<Number>;
    });
  }

  // Adds the tile, which is of these source columns, to the totals. A strip's tiles must come from left to right.
  template <class Weight>
  void addTile(Span tile, const Axis<Weight>& axis, Span strip, int height) {
    static constexpr auto byHeight =
        withIndices<BatchVectors>([]<int... i>() { return std::array{addToTotals<i + 1, Weight>...}; });
    const int vectors = partsOf(height, Lanes<Number>);
    if (vectors == BatchVectors && tile.holds(axis.under(strip))) makeTotals(tile_, tile, axis, strip, totals_);
    else byHeight[vectors - 1](tile_, tile, axis, strip, totals_);
  }

  // Rounds the totals into the strip's pixels.
  template <Rounding rounding, class T>
  void write(Image<T> target) const {
    const int samples = target.width * Pixel::samples;
    forEachPiece({0, target.height}, Lanes<Number>, [&](Span rows) {
      const Number* const totals = totals_ + rows.begin;
      const Rows<T> to = target.from(0, rows.begin);
      for (int y = 0; y < rows.size(); ++y) prefetchStrip(to[y] + 2 * StripSamples);
      if (rows.size() == Lanes<Number> && samples % StoredAtOnce<T> == 0) {
        storeTotals<rounding>(totals, samples, to);
      } else {
        T padded[Lanes<Number>][StripSamples];
        storeTotals<rounding, T>(totals, samples, {padded[0], sizeof padded[0]});
        for (int y = 0; y < rows.size(); ++y) copyChannels<Pixel::keepsFourth>(padded[y], to[y], samples);
      }
    });
  }

 private:
  using V = Numbers<Number>;
  static constexpr int StripSamples = StripColumns * Pixel::samples, ColumnSize = Pixel::samples * BatchRows;

  // The common case: the batch is full, and all windows lie within the tile.
  template <class Weight>
  [[gnu::noinline]] static void makeTotals(const Number* samples, Span tile, const Axis<Weight>& axis, Span strip,
                                           Number* totals) {
    constexpr int n = Pixel::channels * BatchVectors;
    const int taps = axis.taps, *first = axis.first + strip.begin, *const end = first + strip.size();
    for (const Weight* weights = axis.weightsOf(strip.begin); first < end;
         ++first, weights += taps, totals += ColumnSize) {
      V total[n];
      sumTaps<AnyTaps, n>(samples + (*first - tile.begin) * ColumnSize, ColumnSize, weights, taps, total);
      for (int i = 0; i < n; ++i) store(totals + i * Lanes<Number>, total[i]);
    }
  }

  // Any part of the windows, for a batch that is so many vectors high.
  template <int vectors, class Weight>
  [[gnu::noinline]] static void addToTotals(const Number* samples, Span tile, const Axis<Weight>& axis, Span strip,
                                            Number* totals) {
    constexpr int n = Pixel::channels * vectors;
    const auto placeOf = [](int i) { return i / vectors * BatchRows + i % vectors * Lanes<Number>; };
    const int taps = axis.taps, *first = axis.first + strip.begin, *const end = first + strip.size();
    const Weight* weights = axis.weightsOf(strip.begin);
    for (; first < end; ++first, weights += taps, totals += ColumnSize) {
      const Span part = tile.within({*first, *first + taps});
      if (part.size() <= 0) continue;

      V total[n] = {};
      if (part.begin > std::max(*first, 0))  // the window began in an earlier tile
        for (int i = 0; i < n; ++i) total[i] = load<V>(totals + placeOf(i));
      const Number* column = samples + (part.begin - tile.begin) * ColumnSize;
      const Weight* weight = weights + (part.begin - *first);
      for (const Weight* const last = weight + part.size(); weight < last; ++weight, column += ColumnSize)
        for (int i = 0; i < n; ++i) total[i] = multiplyAdd(load<V>(column + placeOf(i)), spread<V>(*weight), total[i]);
      for (int i = 0; i < n; ++i) store(totals + placeOf(i), total[i]);
    }
  }

  // Writes as many rows as a vector has lanes. Their samples are rounded up to whole stores.
  template <Rounding rounding, class T>
  [[gnu::noinline]] static void storeTotals(const Number* totals, int samples, Rows<T> to) {
    for (const T* const end = to.first + samples; to.first < end; to.first += StoredAtOnce<T>) {
      decltype(rounded<rounding, T>(V())) values[StoredAtOnce<T>] = {};
      for (int i = 0; i < StoredAtOnce<T>; ++i, totals += BatchRows)
        if (i % Pixel::samples < Pixel::channels) values[i] = rounded<rounding, T>(load<V>(totals));
      storeTransposed<Pixel::keepsFourth>(values, to);
    }
  }

  // The rows of a batch are too many for the processor to see them coming.
  template <class T>
  static void prefetchStrip(const T* row) {
    for (int x = 0; x < StripSamples; x += BlockAlignment / sizeof(T)) __builtin_prefetch(row + x);
  }

  // Both are transposed: each sample of a column has the numbers of all rows of the batch side by side.
  Number tile_[TileColumns * ColumnSize];
  Number totals_[StripColumns * ColumnSize] = {};  // a narrow strip rounds some that it has not made
};

}  // namespace tessel::VARIANT::resize
