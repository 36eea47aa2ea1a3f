// The other order of the passes: source rows are summed up as they are, and only the sums are interleaved and filtered.
// That pays where the height shrinks and one instruction widens a vector of samples.
#pragma once
#include "resize/engine/strip.h"

namespace tessel::VARIANT::resize {

// The weighted sums of `count` samples of `taps` rows, n vectors at a time. The samples fill these at least once.
template <class V, int n, class T>
inline void sumRowsBy(Rows<const T> rows, const float* weights, int taps, int count, float* sums) {
  constexpr int block = n * lanesOf<V>;
  const auto samples = [](const T* row, int i) { return widened<float, lanesOf<V>>(row + i * lanesOf<V>); };
  for (int next = 0; next < count; next += block) {
    const int x = std::min(next, count - block);  // the last block may overlap the one before
    const T* row = rows.first + x;
    V total[n];
    for (int i = 0; i < n; ++i) total[i] = samples(row, i) * spread<V>(weights[0]);
    for (const float* weight = weights + 1; weight < weights + taps; ++weight) {
      row = advanced(row, rows.step);
      for (int i = 0; i < n; ++i) total[i] = multiplyAdd(samples(row, i), spread<V>(*weight), total[i]);
    }
    for (int i = 0; i < n; ++i) store(sums + x + i * lanesOf<V>, total[i]);
  }
}

// Six sums, a sample and a weight take all eight registers.
template <class T>
[[gnu::noinline]] void sumWeightedRows(Rows<const T> rows, const float* weights, int taps, int count, float* sums) {
  if (count >= 2 * 6 * Lanes<float>) sumRowsBy<Numbers<float>, 6>(rows, weights, taps, count, sums);
  else if (count >= 2 * Lanes<float>) sumRowsBy<Numbers<float>, 2>(rows, weights, taps, count, sums);
  else sumRowsBy<float, 1>(rows, weights, taps, count, sums);
}

// The scratch memory holds a batch of rows of sums, and the same interleaved. The filtered rows take the sums' place.
template <class T, class Number>
class ColumnsFirst {
 public:
  static SafeSize leastScratch(const Mapping& across, ImageSize taps, int pixel) {
    const SafeSize samples = (SafeSize(groupSpan(across, taps.width)) * pixel).roundedUp(PitchUnit) + PitchExcess;
    return std::max(samples, SafeSize(Pitch)) * 2 * Batch<Number>;
  }

  static void run(const Resampling<T, Number>& work, const Mapping&) {
    const int pixel = work.passes.pixel, longestRow = work.scratchSize / (2 * Batch<Number>);
    const int samples = (longestRow - PitchExcess) / PitchUnit * PitchUnit;
    for (int from = 0; from < work.columns.count;) {
      const Strip<float> strip(work.columns, from, WidestStrip / pixel, samples / pixel, pixel * Batch<Number>);
      for (int top = 0; top < work.rows.count; top += Batch<Number>) makeBatch(work, strip, top, samples + PitchExcess);
      from += strip.count;
    }
  }

 private:
  static constexpr int PitchUnit = 64, PitchExcess = 16;  // the pitch of the sums is no power of two either

  static void makeBatch(const Resampling<T, Number>& work, const Strip<float>& strip, int top, int pitch) {
    const Axis<float>& rows = work.rows;
    const int pixel = work.passes.pixel, height = std::min(Batch<Number>, rows.count - top);
    const int sourceSamples = (strip.right - strip.left) * pixel;
    Number *const sums = work.scratch, *const filtered = sums, *const vectors = sums + Batch<Number> * pitch;

    for (int y = top; y < top + height; ++y)
      sumWeightedRows(work.source.from(strip.left * pixel, rows.first[y]), rows.weightsOf(y), rows.taps, sourceSamples,
                      sums + (y - top) * pitch);

    RowBatch<Number, Number> batch{{}, sourceSamples, pixel};
    for (int i = 0; i < Batch<Number>; ++i) batch.rows[i] = sums + std::min(i, height - 1) * pitch;
    interleave(batch, 0, sourceSamples, vectors);
    work.passes.filter(vectors, strip, filtered);

    const float whole = 1;
    const Rows<T> target = work.destination.from(strip.from * pixel, top);
    for (int i = 0; i < height; ++i)
      work.passes.blend(filtered + i * Pitch, &whole, 1, target[i], 0, strip.count * pixel);
  }
};

}  // namespace tessel::VARIANT::resize
