// The usual order of the passes: source rows are filtered along their length when they are first needed, and every
// destination row is a blend of the last few.
#pragma once
#include "core/fill.h"
#include "resize/engine/strip.h"

namespace tessel::VARIANT::resize {

// A strong reduction leaves most source columns out. Then each window is interleaved by itself, in so many columns.
inline int windowSpacing(const Mapping& across, int taps) {
  const int spacing = roundedUp(taps, Quad);
  return across.inverse > 2.0 * spacing ? spacing : 0;
}

// The filtered source rows of a strip.
template <class T, class Number>
class FilteredRows {
 public:
  using Weight = WeightFor<T, Number>;

  // They take so many numbers of the scratch memory; the rest is for interleaved rows.
  static SafeSize sizeFor(int taps) { return Pitch * (SafeSize(taps) + Batch<Number>); }

  FilteredRows(const Resampling<T, Number>& work, const Strip<Weight>& strip, bool windowsApart)
      : work_(work), strip_(strip), windowsApart_(windowsApart), samples_(strip.count * work.passes.pixel) {
    // A block that is blended for the sake of a few samples must not meet with denormals behind them.
    fillRegion<Number>(0, {at(0) + samples_, Pitch * sizeof(Number)}, {Block<Number>, work.rows.taps + Batch<Number>});
  }

  // The taps of destination row y, a pitch apart. To be asked for row by row.
  const Number* under(int y) {
    const Axis<Weight>& rows = work_.rows;
    if (y > 0) top_ += std::min(rows.first[y] - rows.first[y - 1], rows.taps);
    if (top_ + rows.taps > held_) {
      held_ -= top_;
      for (int r = 0; r < held_; ++r) copy(at(top_ + r), at(r), samples_);
      top_ = 0;
      for (; held_ < rows.taps; held_ += Batch<Number>) filterBatch(at(held_));
    }
    return at(top_);
  }

 private:
  Number* at(int row) const { return work_.scratch + row * Pitch; }

  void filterBatch(Number* to) {
    const int pixel = work_.passes.pixel;
    RowBatch<T, Number> batch{{}, work_.source.width * pixel, pixel};
    for (const T*& row : batch.rows) row = work_.source[std::min(nextNeeded(), work_.source.height - 1)];

    Number* const vectors = at(work_.rows.taps + Batch<Number>);
    if (windowsApart_) {
      for (int i = 0; i < strip_.count; ++i) {
        const int first = work_.columns.first[strip_.from + i];
        interleave(batch, first * pixel, (first + strip_.taps) * pixel, vectors + strip_.offsets[i]);
      }
    } else {
      interleave(batch, strip_.left * pixel, strip_.right * pixel, vectors);
    }
    work_.passes.filter(vectors, strip_, to);
  }

  // A strong reduction leaves source rows out, too.
  int nextNeeded() {
    const Axis<Weight>& rows = work_.rows;
    while (next_ >= rows.first[user_] + rows.taps && user_ + 1 < rows.count) ++user_;
    next_ = std::max(next_, rows.first[user_]);
    return next_++;
  }

  const Resampling<T, Number>& work_;
  const Strip<Weight>& strip_;
  const bool windowsApart_;
  const int samples_;
  int top_ = 0, held_ = 0;   // the filtered rows still in use are those from `top_` up to `held_`
  int next_ = 0, user_ = 0;  // the next source row, and the first destination row that may need it
};

template <class T, class Number>
struct RowsFirst {
  using Weight = WeightFor<T, Number>;

  static SafeSize leastScratch(const Mapping& across, ImageSize taps, int pixel) {
    const int spacing = windowSpacing(across, taps.width);
    const SafeSize columns = spacing ? SafeSize(spacing) * ColumnGroup : SafeSize(groupSpan(across, taps.width));
    return FilteredRows<T, Number>::sizeFor(taps.height) + (columns * pixel + Quad) * Batch<Number>;
  }

  static void run(const Resampling<T, Number>& work, const Mapping& across) {
    const int pixel = work.passes.pixel, spacing = windowSpacing(across, work.columns.taps);
    const int interleavedSize = work.scratchSize - FilteredRows<T, Number>::sizeFor(work.rows.taps).value();
    const int room = (interleavedSize / Batch<Number> - Quad) / pixel;
    const int widest = work.rows.taps > 8 ? WidestStrip / 2 : WidestStrip;  // many rows must share the cache
    for (int from = 0; from < work.columns.count;) {
      const Strip<Weight> strip(work.columns, from, widest / pixel, room, pixel * Batch<Number>, spacing);
      makeStrip(work, strip, spacing);
      from += strip.count;
    }
  }

 private:
  static void makeStrip(const Resampling<T, Number>& work, const Strip<Weight>& strip, bool windowsApart) {
    constexpr int rowsAhead = 4;
    const auto& [passes, source, destination, columns, rows, scratch, scratchSize] = work;
    const int pixel = passes.pixel, samples = strip.count * pixel;
    const int innerBegin = std::clamp(columns.innerBegin - strip.from, 0, strip.count) * pixel;
    const int innerEnd = std::max(std::clamp(columns.innerEnd - strip.from, 0, strip.count) * pixel, innerBegin);
    const Rows<T> target = destination.from(strip.from * pixel, 0);

    FilteredRows<T, Number> filtered(work, strip, windowsApart);
    for (int y = 0; y < rows.count; ++y) {
      const Number* const taps = filtered.under(y);
      const auto blend = [&](auto* pass, int begin, int end) {
        if (begin < end) pass(taps, work.rows.weightsOf(y), work.rows.taps, target[y], begin, end);
      };
      if (y < rows.count - rowsAhead) prefetch(target[y + rowsAhead], samples);
      const bool isInner = rows.innerBegin <= y && y < rows.innerEnd;
      blend(isInner ? passes.blend : passes.blendEdgeRow, 0, samples);
      if (isInner && passes.blendEdgeColumns != passes.blend) {
        blend(passes.blendEdgeColumns, 0, innerBegin);
        blend(passes.blendEdgeColumns, innerEnd, samples);
      }
    }
  }
};

}  // namespace tessel::VARIANT::resize
