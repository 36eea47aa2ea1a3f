// The passes of separable resampling: rows are interleaved into vectors, filtered along their length, and blended into
// destination rows. Each knows no more than it must, filtering not the element type and blending hardly the layout, and
// none is inlined: so all kernels share nearly all of their code.
//
// The numbers between source and destination are float, double, or int32_t for fixed point.
#pragma once
#include "resize/engine/axis.h"
#include "resize/engine/quads.h"
#include "resize/engine/samples.h"
#include "resize/nearest_linear/fixed_point.h"

namespace tessel::VARIANT::resize {

// ---- Numbers and their measures ----

template <class T>
using RealFor = std::conditional_t<std::is_same_v<T, double>, double, Real>;

// Only with weights of single precision do the tables fit the buffer that a caller is told.
template <class T, class Number>
using WeightFor = std::conditional_t<std::is_integral_v<Number> || std::is_same_v<T, double>, Number, float>;

template <class Number>
constexpr int Lanes = std::is_same_v<Number, double> ? 1 : lanes<int32_t>;

template <class Number>
using Numbers = Vector<Number, Lanes<Number>>;

// Rows are filtered in batches of two vectors, and blended in blocks of four: these share the loads of the weights.
template <class Number>
constexpr int Batch = 2 * Lanes<Number>;
template <class Number>
constexpr int Block = 4 * Lanes<Number>;

// The samples in a row of the widest strip, and from one filtered row to the next: a power of two would crowd a few
// sets of the cache.
constexpr int WidestStrip = 512, Pitch = WidestStrip + 16;

// The number of taps is a template parameter of the passes, or this.
constexpr int AnyTaps = 0;

// Of two taps only the second one's weight is kept.
constexpr int weightsFor(int fixedTaps, int taps) {
  return fixedTaps == 2 ? 1 : fixedTaps == AnyTaps ? taps : fixedTaps;
}

// sums[i] becomes the weighted sum of the i-th vectors of all taps, which lie `step` numbers apart.
template <int Taps, int n, class Number, class Weight>
inline void sumTaps(const Number* first, int step, const Weight* weights, int taps, Numbers<Number>* sums) {
  using V = Numbers<Number>;
  const auto tap = [=](int k, int i) { return load<V>(first + k * step + i * Lanes<Number>); };
  const auto weight = [=](int k) { return spread<V>(weights[k]); };
  if constexpr (std::is_integral_v<Number>) {
    for (int i = 0; i < n; ++i) sums[i] = mixed(tap(0, i), tap(1, i), weights[0]);
  } else if constexpr (Taps == 2) {  // in this form equal samples yield exactly their value
    for (int i = 0; i < n; ++i) sums[i] = multiplyAdd(tap(1, i) - tap(0, i), weight(0), tap(0, i));
  } else {
    for (int i = 0; i < n; ++i) sums[i] = tap(0, i) * weight(0);
    for (int k = 1; k < weightsFor(Taps, taps); ++k)
      for (int i = 0; i < n; ++i) sums[i] = multiplyAdd(tap(k, i), weight(k), sums[i]);
  }
}

// ---- Interleaving ----

// A batch of rows of `length` samples, `pixel` of which make a pixel.
template <class T, class Number>
struct RowBatch {
  const T* rows[Batch<Number>];
  int length, pixel;
};

// The four samples from `at` on, of rows that end before: their last pixel repeats.
template <class T, class Number>
struct RowEnds : RowBatch<T, Number> {
  T samples[Batch<Number>][Quad];

  [[gnu::noinline]] RowEnds(const RowBatch<T, Number>& batch, int at) {
    for (int i = 0; i < Quad; ++i) {
      int x = at + i;
      while (x >= batch.length) x -= batch.pixel;
      for (int r = 0; r < Batch<Number>; ++r) samples[r][i] = load(batch.rows[r] + x);
    }
    for (int r = 0; r < Batch<Number>; ++r) this->rows[r] = samples[r];
  }
};

template <class T, class Number>
inline void interleaveQuad(const RowBatch<T, Number>& batch, int at, Number* vectors) {
  for (int top = 0; top < Batch<Number>; top += Lanes<Number>) {
    Numbers<Number> samples[Quad];
    loadAcross([&](int r) { return batch.rows[top + r] + at; }, samples);
    for (int i = 0; i < Quad; ++i) {
      if constexpr (std::is_integral_v<Number>) samples[i] -= FixedPointZero<T>;
      store(vectors + i * Batch<Number> + top, samples[i]);
    }
  }
}

// Lays out the samples from `begin` up to `end`, and up to three more, so that those of all rows lie side by side.
template <class T, class Number>
[[gnu::noinline]] void interleave(const RowBatch<T, Number>& batch, int begin, int end, Number* vectors) {
  const int length = batch.length;
  for (int at = begin; at < end; at += Quad, vectors += Quad * Batch<Number>) {
    if (at <= length - Quad) interleaveQuad(batch, at, vectors);
    else interleaveQuad(RowEnds(batch, at), 0, vectors);
  }
}

// ---- Filtering ----

// The destination columns that are made together, as the filter sees them.
template <class Weight>
struct Columns {
  int count, taps;
  const Weight* weights;
  int offsets[WidestStrip];  // where each window begins among the interleaved numbers
};

// Two windows at once, for one channel. By itself a long window would keep the processor waiting for its own sums.
template <class Number, class Weight>
inline void sumTwoWindows(const Number* first, const Number* second, const Weight* weights, int taps,
                          Numbers<Number>* sums) {
  using V = Numbers<Number>;
  const auto tap = [=](int k, int i) {
    return load<V>((i < 2 ? first : second) + k * Batch<Number> + i % 2 * Lanes<Number>);
  };
  const auto weight = [=](int k, int i) { return spread<V>(weights[i < 2 ? k : taps + k]); };
  V total[4];
  for (int i = 0; i < 4; ++i) total[i] = tap(0, i) * weight(0, i);
  for (int k = 1; k < taps; ++k)
    for (int i = 0; i < 4; ++i) total[i] = multiplyAdd(tap(k, i), weight(k, i), total[i]);
  for (int i = 0; i < 4; ++i) sums[i] = total[i];
}

// Filters a batch of interleaved rows, and lays the results out as rows again, a pitch apart.
template <class Pixel, int Taps, class Number, class Weight>
[[gnu::noinline]] void filterRows(const Number* vectors, const Columns<Weight>& columns, Number* rows) {
  using V = Numbers<Number>;
  constexpr int samples = Pixel::samples;
  constexpr int pixels = samples == Quad ? 1 : ColumnGroup;  // so many fill whole quads
  const int taps = columns.taps, weightsEach = weightsFor(Taps, taps);
  const int *offset = columns.offsets, *const end = offset + columns.count;
  const Weight* weights = columns.weights;
  for (; offset < end; offset += pixels, rows += pixels * samples) {
    V sums[2 * pixels * samples];  // both halves of the batch, for one sample after the other
    if constexpr (Taps == AnyTaps && samples == 1) {
      for (int i = 0; i < pixels; i += 2, weights += 2 * weightsEach)
        sumTwoWindows(vectors + offset[i], vectors + offset[i + 1], weights, taps, sums + 2 * i);
    } else {
      for (int i = 0; i < pixels; ++i, weights += weightsEach)
        sumTaps<Taps, 2 * Pixel::channels>(vectors + offset[i], samples * Batch<Number>, weights, taps,
                                           sums + 2 * i * samples);
    }
    if constexpr (Pixel::keepsFourth) sums[2 * Pixel::channels] = sums[2 * Pixel::channels + 1] = V{};
    for (int half = 0; half < 2; ++half)
      for (int s = 0; s < pixels * samples; s += Quad) {
        const V* const first = sums + 2 * s + half;
        V quad[] = {first[0], first[2], first[4], first[6]};
        storeAcross(quad, rows + half * Lanes<Number> * Pitch + s, Pitch);
      }
  }
}

// ---- Blending ----

// Makes the samples from `begin` up to `end` of a destination row out of filtered rows.
template <bool keepsFourth, int Taps, Rounding rounding, class T, class Number, class Weight>
[[gnu::noinline]] void blendRows(const Number* rows, const Weight* weights, int taps, T* to, int begin, int end) {
  using Values = decltype(rounded<rounding, T>(Numbers<Number>()));
  storeRow<keepsFourth, Values>(to, begin, end, [=](int x, Values* values) {
    Numbers<Number> sums[4];
    sumTaps<Taps, 4>(rows + x, Pitch, weights, taps, sums);
    for (int i = 0; i < 4; ++i) values[i] = rounded<rounding, T>(sums[i]);
  });
}

// ---- The passes of a kernel ----

template <class T, class Number>
struct Passes {
  using Weight = WeightFor<T, Number>;
  using Weigh = void(Axis<Weight>&, const Mapping&, InterpolationKind);
  using Filter = void(const Number*, const Columns<Weight>&, Number*);
  using Blend = void(const Number*, const Weight*, int, T*, int, int);

  int pixel;  // in samples
  int taps;
  Weigh* weigh;
  Filter* filter;
  Blend *blend, *blendEdgeRow, *blendEdgeColumns;  // where a window left the image, another rounding may hold
};

template <class T, class Pixel, int Taps, Rounding inner, Rounding edge = Rounding::HalfAway>
constexpr Passes<T, RealFor<T>> realPasses(typename Passes<T, RealFor<T>>::Weigh* weigh) {
  using Number = RealFor<T>;
  using Weight = WeightFor<T, Number>;
  constexpr auto blendEdge = blendRows<Pixel::keepsFourth, Taps, edge, T, Number, Weight>;
  constexpr Rounding inside = std::is_integral_v<T> ? inner : edge;
  constexpr auto blend = blendRows<Pixel::keepsFourth, Taps, inside, T, Number, Weight>;
  return {Pixel::samples, Taps, weigh, filterRows<Pixel, Taps, Number, Weight>, blend, blendEdge, blendEdge};
}

}  // namespace tessel::VARIANT::resize
