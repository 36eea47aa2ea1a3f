// The other order of the passes, for antialiased reductions: source rows are summed as they lie, and only the sums are
// transposed and filtered horizontally. It can do with the scratch memory on the stack, however long the windows are.
//
// The destination is made in batches of rows. The sums of a batch are made in long runs of columns, which memory
// delivers fastest, and filtered in narrow strips, which stay in the cache.
#pragma once
#include <new>

#include "resize/antialias/row_sums.h"
#include "resize/antialias/strip_filter.h"
#include "resize/engine/resampling.h"

namespace tessel::VARIANT::resize {

// The vertical sums of a batch of destination rows, for a run of source columns that slides from left to right.
template <class T, class Pixel>
class SlidingSums {
 public:
  using Number = RealFor<T>;
  using Summed = SummedAs<T, Pixel>;

  // In columns. Runs are as long as the memory allows, but the sums that are being added to should stay in the cache.
  static constexpr int ShortestRun = 64, LongestRun = std::min<int>(2048, 4096 / sizeof(T[Pixel::samples]));

  // In numbers, for runs of so many columns.
  static constexpr int sizeFor(int columns, int height) {
    return roundedUp(height, Lanes<Number>) * Summed::channels * planeSizeFor(columns);
  }

  SlidingSums(const Resampling<T, Number>& work, Span batch, Number* memory, int size) : work_(work), batch_(batch) {
    const int height = roundedUp(batch.size(), Lanes<Number>);
    const int fitting = (size / (height * Summed::channels) - PlaneExcess) / SumsPerColumn / ShortestRun * ShortestRun;
    capacity_ = roundedUp(std::min({fitting, LongestRun, work.source.width}), ShortestRun);
    const int rowSize = Summed::channels * planeSize();
    sums_ = {memory, ptrdiff_t(rowSize * sizeof(Number))};
    zero(sums_[batch.size()], (height - batch.size()) * rowSize);  // left-over denormals would slow idle lanes down
  }

  // Sees to it that the first of these source columns is in the run, and returns those that are.
  Span reach(Span columns) {
    if (columns.begin < run_.begin || columns.begin >= run_.end) slideTo(columns.begin / Alignment * Alignment);
    return columns.within(run_);
  }

  // The first plane, from a column of the run on.
  Rows<Number> from(int column) const { return sums_.from((column - run_.begin) * SumsPerColumn, 0); }
  int planeSize() const { return planeSizeFor(capacity_); }

 private:
  static constexpr int SumsPerColumn = Pixel::samples / Summed::samples;  // in a plane
  static constexpr int PlaneExcess = 16;  // at a power of two, all rows would fall into the same sets of the cache
  static constexpr int Alignment = ShortestRun / 2;  // runs begin at multiples of it

  static constexpr int planeSizeFor(int columns) {
    return roundedUp(columns, ShortestRun) * SumsPerColumn + PlaneExcess;
  }

  // A strip begins up to a window before the end of the one before it, so the last sums are kept. Those of windows that
  // are longer than half a run may have to be made twice.
  void slideTo(int column) {
    const int overlap = roundedUp(std::min(work_.columns.taps + Quad, capacity_ / 2), Alignment);
    const int kept = column == run_.end ? std::min(overlap, run_.size()) : 0;
    for (int c = 0; kept > 0 && c < Summed::channels; ++c)
      copyRegion<Number>(from(column - kept).from(c * planeSize(), 0), sums_.from(c * planeSize(), 0),
                         {kept * SumsPerColumn, batch_.size()});

    const int end = std::min(work_.columns.under({0, work_.columns.count}).end, work_.source.width);
    run_ = Span{column - kept, end}.front(capacity_);
    const Image<const T> source(work_.source.from(column * Pixel::samples, 0),
                                {(run_.end - column) * SumsPerColumn, work_.source.height});
    sumWindows<Summed>(source, work_.rows, batch_, from(column), planeSize());
  }

  const Resampling<T, Number>& work_;
  const Span batch_;
  Rows<Number> sums_;
  int capacity_;    // in columns
  Span run_{0, 0};  // the source columns whose sums are at hand
};

// The scratch memory holds a StripFilter, and then the SlidingSums.
template <class T, class Pixel, Rounding rounding>
class VerticalFirst {
 public:
  using Number = RealFor<T>;

  static ScratchNeed scratchNeed(const Job& job, const Passes<T, Number>&, ImageSize) {
    constexpr int minimum = FilterSize + Sums::sizeFor(Sums::ShortestRun, Filter::BatchRows);
    static_assert(minimum * sizeof(Number) <= StackScratchBytes);
    const int columns = std::min(job.across.size, Sums::LongestRun), rows = std::min(job.down.count, Filter::BatchRows);
    return {minimum, std::max(minimum, FilterSize + Sums::sizeFor(columns, rows))};
  }

  static void run(const Resampling<T, Number>& work, const Job&) {
    Filter& filter = *new (work.scratch) Filter;
    forEachPiece({0, work.rows.count}, Filter::BatchRows, [&](Span batch) {
      Sums sums(work, batch, work.scratch + FilterSize, work.scratchSize - FilterSize);
      forEachPiece({0, work.columns.count}, Filter::StripColumns, [&](Span strip) {
        filterStrip(work, strip, batch.size(), sums, filter);
        const Rows<T> target = work.destination.from(strip.begin * Pixel::samples, batch.begin);
        filter.template write<rounding, T>({target, {strip.size(), batch.size()}});
      });
    });
  }

 private:
  using Sums = SlidingSums<T, Pixel>;
  using Filter = StripFilter<Pixel, Number>;
  static constexpr int FilterSize = sizeof(Filter) / sizeof(Number);

  static void filterStrip(const Resampling<T, Number>& work, Span strip, int height, Sums& sums, Filter& filter) {
    Span rest = work.columns.under(strip).within({0, work.source.width});
    rest.begin -= rest.begin % Quad;  // for aligned loads
    while (rest.size() > 0) {
      const Span tile = sums.reach(rest).front(Filter::TileColumns);
      filter.template loadTile<typename Sums::Summed>(sums.from(tile.begin), sums.planeSize(), {tile.size(), height});
      filter.addTile(tile, work.columns, strip, height);
      rest.begin = tile.end;
    }
  }
};

}  // namespace tessel::VARIANT::resize
