// The other order of the passes: source rows are summed up as they are, and only the sums are interleaved and filtered.
// That pays where the height shrinks.
#pragma once
#include "resize/engine/strip.h"

namespace tessel::VARIANT::resize {

// The source rows under two neighbouring destination rows: those of the lower one begin `lag` rows later.
template <class T>
struct RowPair {
  Rows<const T> rows;
  int taps, lag;
  const float *upperWeights, *lowerWeights;
};

// The weighted sums of n vectors from sample x on, for both rows. They share the work of widening their common samples.
template <class V, int n, class T>
inline void sumPair(const RowPair<T>& pair, int x, float* upperSums, float* lowerSums) {
  V upper[n] = {}, lower[n] = {};
  const auto samples = [](const T* row, int i) { return widened<float, lanesOf<V>>(row + i * lanesOf<V>); };
  const auto add = [](V sample, float weight, V& sum) { sum = multiplyAdd(sample, spread<V>(weight), sum); };
  const int taps = pair.taps, alone = lesser(pair.lag, taps);
  const ptrdiff_t step = pair.rows.step;
  const float *upperWeight = pair.upperWeights, *lowerWeight = pair.lowerWeights;

  const T* row = pair.rows.first + x;
  for (; upperWeight < pair.upperWeights + alone; ++upperWeight, row = advanced(row, step))
    for (int i = 0; i < n; ++i) add(samples(row, i), *upperWeight, upper[i]);
  row = pair.rows[pair.lag] + x;
  for (; upperWeight < pair.upperWeights + taps; ++upperWeight, ++lowerWeight, row = advanced(row, step))
    for (int i = 0; i < n; ++i) {
      const V sample = samples(row, i);
      add(sample, *upperWeight, upper[i]);
      add(sample, *lowerWeight, lower[i]);
    }
  for (; lowerWeight < pair.lowerWeights + taps; ++lowerWeight, row = advanced(row, step))
    for (int i = 0; i < n; ++i) add(samples(row, i), *lowerWeight, lower[i]);

  for (int i = 0; i < n; ++i) {
    store(upperSums + x + i * lanesOf<V>, upper[i]);
    store(lowerSums + x + i * lanesOf<V>, lower[i]);
  }
}

// The same for `count` samples. So many rows below them will be needed next.
template <class T>
[[gnu::noinline]] void sumPairs(RowPair<T> pair, int count, int rowsAhead, float* upperSums, float* lowerSums) {
  constexpr int vectors = 2, block = vectors * Lanes<float>;
  if (count < block) {
    for (int x = 0; x < count; ++x) sumPair<float, 1>(pair, x, upperSums, lowerSums);
    return;
  }
  for (int r = 0; r < rowsAhead; ++r) prefetch(pair.rows[pair.lag + pair.taps + r], count);
  for (int x = 0; x < count; x += block)  // the last block may overlap the one before
    sumPair<Numbers<float>, vectors>(pair, lesser(x, count - block), upperSums, lowerSums);
}

// The scratch memory holds a batch of rows of sums, and the same interleaved. The filtered rows take the sums' place.
template <class T, class Number>
struct ColumnsFirst {
  static SafeSize leastScratch(const Mapping& across, ImageSize taps, int pixel) {
    const SafeSize samples = (SafeSize(groupSpan(across, taps.width)) * pixel).roundedUp(64) + 16;
    return greater(samples, SafeSize(Pitch)) * 2 * Batch<Number>;
  }

  static void run(const Resampling<T, Number>& work, const Mapping&) {
    const int pixel = work.passes.pixel;
    const int pitch = (work.scratchSize / (2 * Batch<Number>)-16) / 64 * 64 + 16;
    for (int from = 0; from < work.columns.count;) {
      const Strip<float> strip(work.columns, from, WidestStrip / pixel, (pitch - Quad) / pixel, pixel * Batch<Number>);
      for (int top = 0; top < work.rows.count; top += Batch<Number>) makeBatch(work, strip, top, pitch);
      from += strip.count;
    }
  }

 private:
  static void makeBatch(const Resampling<T, Number>& work, const Strip<float>& strip, int top, int pitch) {
    const auto& [passes, source, destination, columns, rows, scratch, scratchSize] = work;
    const int pixel = passes.pixel, height = lesser(Batch<Number>, rows.count - top);
    const int sourceSamples = (strip.right - strip.left) * pixel, samples = strip.count * pixel;
    const Rows<T> target = destination.from(strip.from * pixel, top);
    Number *const sums = scratch, *const filtered = scratch, *const vectors = scratch + Batch<Number> * pitch;

    for (int i = 0; i < height; i += 2) {
      const int upper = top + i, lower = lesser(upper + 1, rows.count - 1), next = lesser(upper + 3, rows.count - 1);
      const RowPair<T> pair{source.from(strip.left * pixel, rows.first[upper]), rows.taps,
                            rows.first[lower] - rows.first[upper], rows.weightsOf(upper), rows.weightsOf(lower)};
      sumPairs(pair, sourceSamples, rows.first[next] - rows.first[lower], sums + i * pitch, sums + (i + 1) * pitch);
      prefetch(target[i], samples);
      prefetch(target[i + 1], samples);
    }

    RowBatch<Number, Number> batch{{}, sourceSamples, pixel};
    for (int i = 0; i < Batch<Number>; ++i) batch.rows[i] = sums + lesser(i, height - 1) * pitch;
    interleave(batch, 0, sourceSamples, vectors);
    passes.filter(vectors, strip, filtered);

    const float whole = 1;
    for (int i = 0; i < height; ++i) passes.blend(filtered + i * Pitch, &whole, 1, target[i], 0, samples);
  }
};

}  // namespace tessel::VARIANT::resize
