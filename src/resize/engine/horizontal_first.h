// The usual order of the passes: source rows are filtered horizontally when they are first needed, and every
// destination row is a blend of the last few. The destination is made in strips of columns, so narrow that all that
// lies between the passes stays in the cache.
#pragma once
#include "core/fill.h"
#include "resize/engine/resampling.h"

namespace tessel::VARIANT::resize {

// A strong reduction without antialiasing skips most source columns. Then each window is transposed by itself, into a
// slot of so many columns. It is 0 where all columns are transposed.
inline int windowSlot(const Mapping& across, int taps) {
  const int slot = roundedUp(taps, Quad);
  return across.inverse > 2.0 * slot ? slot : 0;
}

// Neighbouring destination columns that are made together.
template <class Weight>
struct Strip : Columns<Weight> {
  int from;  // in the destination
  int slot;  // as windowSlot() has it

  // Takes as many columns from `from` on as have their windows within `room` transposed source columns, each of which
  // is `columnSize` numbers. There must be room for a group.
  Strip(const Axis<Weight>& axis, int from, int widest, int room, int columnSize, int slot) : from(from), slot(slot) {
    const int* const first = axis.first + from;
    const auto placeOf = [=](int i) { return slot ? i * slot : first[i] - first[0]; };
    constexpr int wholeBlocks = Block<int32_t>;

    int count = std::min(widest / ColumnGroup * ColumnGroup, axis.count - from);
    while (count > ColumnGroup && placeOf(count - 1) + axis.taps > room) {
      const int unit = count > wholeBlocks ? wholeBlocks : ColumnGroup;
      count = (count - 1) / unit * unit;
    }
    for (int i = 0; i < count; ++i) this->offsets[i] = placeOf(i) * columnSize;
    for (int i = count; i % ColumnGroup; ++i) this->offsets[i] = 0;
    this->count = count;
    this->taps = axis.taps;
    this->weights = axis.weightsOf(from);
  }
};

// The horizontally filtered source rows of a strip: a queue of those that the current destination row needs, and up to
// a batch more.
template <class T, class Number>
class FilteredRows {
 public:
  using Weight = WeightFor<T, Number>;

  // They take so many numbers of the scratch memory; the rest is for the transposed batch.
  static SafeSize sizeFor(int taps) { return Pitch * (SafeSize(taps) + Batch<Number>); }

  FilteredRows(const Resampling<T, Number>& work, const Strip<Weight>& strip)
      : work_(work), strip_(strip), samples_(strip.count * work.passes.pixel), nextLine_(work.rows.first[0]) {
    // Blending reads a whole block even for a few samples. Left-over denormals behind them would slow it down.
    fillRegion<Number>(0, {at(0) + samples_, Pitch * sizeof(Number)}, {Block<Number>, work.rows.taps + Batch<Number>});
  }

  // The taps of destination row y, a pitch apart. To be asked for row by row.
  const Number* under(int y) {
    const Axis<Weight>& rows = work_.rows;
    if (y > 0) head_ += std::min(rows.first[y] - rows.first[y - 1], rows.taps);
    if (head_ + rows.taps > tail_) {
      tail_ -= head_;
      for (int r = 0; r < tail_; ++r) copy(at(head_ + r), at(r), samples_);
      head_ = 0;
      while (tail_ < rows.taps) tail_ += isInImage(nextLine_) ? appendBatch() : appendPadding();
    }
    return at(head_);
  }

 private:
  Number* at(int row) const { return work_.scratch + row * Pitch; }
  bool isInImage(int line) const { return 0 <= line && line < work_.source.height; }

  // Both return how many rows they have appended.
  int appendPadding() {
    zero(at(tail_), samples_);
    advance();
    return 1;
  }

  int appendBatch() {
    RowBatch<T, Number> batch{{}, work_.source.width * work_.passes.pixel};
    int count = 0;
    for (; count < Batch<Number> && isInImage(nextLine_); advance()) batch.rows[count++] = work_.source[nextLine_];
    for (int idle = count; idle < Batch<Number>; ++idle) batch.rows[idle] = batch.rows[0];
    filter(batch, at(tail_));
    return count;
  }

  void filter(const RowBatch<T, Number>& batch, Number* to) const {
    Number* const transposed = at(work_.rows.taps + Batch<Number>);
    const auto transposeUnder = [&](int i, int count) {
      const int pixel = work_.passes.pixel;
      const Span columns = work_.columns.under({strip_.from + i, strip_.from + i + count});
      transposeRows(batch, {columns.begin * pixel, columns.end * pixel}, transposed + strip_.offsets[i]);
    };
    if (strip_.slot) {
      for (int i = 0; i < strip_.count; ++i) transposeUnder(i, 1);
    } else {
      transposeUnder(0, strip_.count);
    }
    work_.passes.filter(transposed, strip_, to);
  }

  // On to the next source row that a window holds: a strong reduction skips rows, too.
  void advance() {
    const Axis<Weight>& rows = work_.rows;
    ++nextLine_;
    while (nextLine_ >= rows.first[window_] + rows.taps && window_ + 1 < rows.count) ++window_;
    nextLine_ = std::max(nextLine_, rows.first[window_]);
  }

  const Resampling<T, Number>& work_;
  const Strip<Weight>& strip_;
  const int samples_;        // in a row of the strip
  int head_ = 0, tail_ = 0;  // of the queue, in rows of the scratch memory
  int nextLine_;             // the source row that is appended next
  int window_ = 0;           // the first destination row whose window holds it
};

struct HorizontalFirst {
  // A strip needs room for a group of columns, and for several windows: or it would be little but the overlap with its
  // neighbours. More room makes for wider strips.
  template <class T, class Number>
  static ScratchNeed scratchNeed(const Job& job, const Passes<T, Number>& passes, ImageSize taps) {
    const double step = greater<double>(job.across.inverse, taps.width);
    const double group = lesser(ColumnGroup * step + 1, double(job.across.size) + taps.width) + taps.width;
    const int slot = windowSlot(job.across, taps.width);
    const SafeSize columns = slot ? SafeSize(slot) * ColumnGroup : SafeSize(group);
    const SafeSize minimum =
        FilteredRows<T, Number>::sizeFor(taps.height) + (columns * passes.pixel + Quad) * Batch<Number>;
    return {minimum, minimum + StackScratchBytes / sizeof(Number)};
  }

  template <class T, class Number>
  static void run(const Resampling<T, Number>& work, const Job& job) {
    const int pixel = work.passes.pixel, slot = windowSlot(job.across, work.columns.taps);
    const int transposedSize = work.scratchSize - FilteredRows<T, Number>::sizeFor(work.rows.taps).value();
    const int room = (transposedSize / Batch<Number> - Quad) / pixel;
    const int widest = work.rows.taps > 8 ? WidestStrip / 2 : WidestStrip;  // many rows must share the cache
    for (int from = 0; from < work.columns.count;) {
      const Strip strip(work.columns, from, widest / pixel, room, pixel * Batch<Number>, slot);
      makeStrip(work, strip);
      from += strip.count;
    }
  }

 private:
  template <class T, class Number, class Weight>
  static void makeStrip(const Resampling<T, Number>& work, const Strip<Weight>& strip) {
    constexpr int rowsAhead = 4;
    const auto& [passes, source, destination, columns, rows, scratch, scratchSize] = work;
    const int pixel = passes.pixel, samples = strip.count * pixel;
    const int innerBegin = std::clamp(columns.inner.begin - strip.from, 0, strip.count) * pixel;
    const int innerEnd = std::max(std::clamp(columns.inner.end - strip.from, 0, strip.count) * pixel, innerBegin);
    const Rows<T> target = destination.from(strip.from * pixel, 0);

    FilteredRows<T, Number> filtered(work, strip);
    for (int y = 0; y < rows.count; ++y) {
      const Number* const taps = filtered.under(y);
      const auto blend = [&](auto* pass, int begin, int end) {
        if (begin < end) pass(taps, work.rows.weightsOf(y), work.rows.taps, target[y], begin, end);
      };
      if (y < rows.count - rowsAhead) prefetch(target[y + rowsAhead], samples);
      const bool isInner = rows.inner.begin <= y && y < rows.inner.end;
      blend(isInner ? passes.blend : passes.blendEdgeRow, 0, samples);
      if (isInner && passes.blendEdgeColumns != passes.blend) {  // they are written again, with their own rounding
        blend(passes.blendEdgeColumns, 0, innerBegin);
        blend(passes.blendEdgeColumns, innerEnd, samples);
      }
    }
  }
};

}  // namespace tessel::VARIANT::resize
