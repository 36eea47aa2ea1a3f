// The inner loops of resampling with the horizontal pass first. A batch of source rows is transposed, so that a vector
// holds one sample of several rows; these are filtered horizontally and transposed back; and the vertical pass blends
// filtered rows into a destination row.
//
// Filtering does not depend on the element type, blending hardly on the layout, and no loop is inlined: so all kernels
// share nearly all of their code. A Number, between the passes, is float, double, or int32_t for fixed point.
#pragma once
#include "resize/engine/axis.h"
#include "resize/engine/quads.h"
#include "resize/engine/samples.h"
#include "resize/nearest_linear/fixed_point.h"

namespace tessel::VARIANT::resize {

// ---- Types and sizes ----

template <class T>
using RealFor = std::conditional_t<std::is_same_v<T, double>, double, Real>;

// Only with weights of single precision do the tables fit the buffer size that ResizeGetBufSize tells.
template <class T, class Number>
using WeightFor = std::conditional_t<std::is_integral_v<Number> || std::is_same_v<T, double>, Number, float>;

template <class Number>
constexpr int Lanes = std::is_same_v<Number, double> ? 1 : lanes<int32_t>;

template <class Number>
using Numbers = Vector<Number, Lanes<Number>>;

// The rows that are filtered at once, and the samples that are blended at once: each weight is loaded once for them.
template <class Number>
constexpr int Batch = 2 * Lanes<Number>;
template <class Number>
constexpr int Block = 4 * Lanes<Number>;

// In samples: the widest strip of columns, and the distance of its filtered rows. At a power of two, they would all
// fall into the same sets of the cache.
constexpr int WidestStrip = 512, Pitch = WidestStrip + 16;

// The number of taps is a template parameter of the passes, or this.
constexpr int AnyTaps = 0;

// The weights that a window has in the table. Of two taps only the second one's is kept: the first has the rest.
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

// ---- Transposing ----

// A batch of rows of `length` samples.
template <class T, class Number>
struct RowBatch {
  const T* rows[Batch<Number>];
  int length;
};

// The fixed point wants its samples signed.
template <class T, class V>
inline V asNumber(V samples) {
  if constexpr (std::is_integral_v<ElementOf<V>>) return samples - FixedPointZero<T>;
  else return samples;
}

template <int toPitch, class T, class Number>
inline void transposeQuad(const RowBatch<T, Number>& batch, int at, Number* to) {
  for (int top = 0; top < Batch<Number>; top += Lanes<Number>) {
    Numbers<Number> samples[Quad];
    loadAcross([&](int r) { return batch.rows[top + r] + at; }, samples);
    for (int i = 0; i < Quad; ++i) store(to + i * toPitch + top, asNumber<T>(samples[i]));
  }
}

// Lays out a span of samples, and up to three more, so that those of all rows lie side by side. Samples beyond the ends
// of the rows are zeros.
template <class T, class Number, int toPitch = Batch<Number>>
[[gnu::noinline]] void transposeRows(const RowBatch<T, Number>& batch, Span samples, Number* to) {
  const int quadsEnd = std::min(samples.end, batch.length - (Quad - 1));
  int at = samples.begin;
  const auto padUpTo = [&](int end) {
    for (; at < end; ++at, to += toPitch)
      for (int top = 0; top < Batch<Number>; top += Lanes<Number>) store(to + top, Numbers<Number>{});
  };
  padUpTo(0);
  for (; at < quadsEnd; at += Quad, to += Quad * toPitch) transposeQuad<toPitch>(batch, at, to);
  for (; at < std::min(samples.end, batch.length); ++at, to += toPitch)
    for (int r = 0; r < Batch<Number>; ++r) to[r] = asNumber<T>(Number(load(batch.rows[r] + at)));
  padUpTo(samples.end);
}

// ---- The horizontal pass ----

// The destination columns that are made together, as the filter sees them.
template <class Weight>
struct Columns {
  int count, taps;
  const Weight* weights;
  int offsets[WidestStrip];  // where each window begins among the transposed numbers
};

// Two windows at once, for one channel. The two sums of one window alone would wait for the latency of each addition.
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

// Filters a batch of transposed rows, and lays the results out as rows again, a pitch apart.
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

// ---- The vertical pass ----

// Makes the samples from `begin` up to `end` of a destination row out of filtered rows.
template <bool keepsFourth, int Taps, Rounding rounding, class T, class Number, class Weight, int pitch = Pitch>
[[gnu::noinline]] void blendRows(const Number* rows, const Weight* weights, int taps, T* to, int begin, int end) {
  using Values = decltype(rounded<rounding, T>(Numbers<Number>()));
  storeRow<keepsFourth, Values>(to, begin, end, [=](int x, Values* values) {
    Numbers<Number> sums[4];
    sumTaps<Taps, 4>(rows + x, pitch, weights, taps, sums);
    for (int i = 0; i < 4; ++i) values[i] = rounded<rounding, T>(sums[i]);
  });
}

// ---- The passes of a kernel ----

template <class T, class Number>
struct Passes {
  using Weight = WeightFor<T, Number>;
  using Weigh = Axis<Weight>(Axis<Weight>, const Mapping&, InterpolationKind);
  using Filter = void(const Number*, const Columns<Weight>&, Number*);
  using Blend = void(const Number*, const Weight*, int, T*, int, int);

  int pixel;     // in samples
  int taps;      // or AnyTaps
  Weigh* weigh;  // fills a table
  Filter* filter;
  Blend *blend, *blendEdgeRow, *blendEdgeColumns;  // where taps were clamped, another rounding may hold
};

// The passes that compute in floating point.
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
