// The horizontal pass first, for windows that are too long to be transposed whole. Source rows are filtered a tile at a
// time, so the scratch memory on the stack will do for a window of any length.
#pragma once
#include <new>

#include "core/fill.h"
#include "resize/antialias/strip_filter.h"
#include "resize/engine/resampling.h"

namespace tessel::VARIANT::resize {

// The scratch memory holds a StripFilter, and then the filtered rows of a strip. When a destination row needs more of
// them, all are made anew from its first one on: that pays while there is room for several windows.
template <class T, class Pixel, Rounding rounding>
class HorizontalByTiles {
 public:
  using Number = RealFor<T>;

  static constexpr bool hasRoomFor(int taps) { return 2 * taps <= Room; }

  static ScratchNeed scratchNeed(const Job&, const Passes<T, Number>&, ImageSize) { return {ScratchSize, ScratchSize}; }

  static void run(const Resampling<T, Number>& work, const Job&) {
    Filter& filter = *new (work.scratch) Filter;
    const Rows<Number> filtered{work.scratch + FilterSize, StripPitch * sizeof(Number)};
    const int linesEnd = work.rows.under({0, work.rows.count}).end;
    forEachPiece({0, work.columns.count}, Filter::StripColumns, [&](Span strip) {
      const Rows<T> target = work.destination.from(strip.begin * Pixel::samples, 0);
      Span lines{};  // those that are filtered
      for (int y = 0; y < work.rows.count; ++y) {
        const Span window = work.rows.under({y, y + 1});
        if (!lines.holds(window)) {
          lines = Span{window.begin, linesEnd}.front(Room);
          filterLines(work, lines, strip, filter, filtered);
        }
        blend(filtered[window.begin - lines.begin], work.rows.weightsOf(y), work.rows.taps, target[y], 0,
              strip.size() * Pixel::samples);
      }
    });
  }

 private:
  using Filter = StripFilter<Pixel, Number>;
  static constexpr int FilterSize = sizeof(Filter) / sizeof(Number), StripPitch = Filter::StripColumns * Pixel::samples;
  static constexpr int ScratchSize = StackScratchBytes / sizeof(Number), Room = (ScratchSize - FilterSize) / StripPitch;
  static constexpr auto blend =
      blendRows<Pixel::keepsFourth, AnyTaps, rounding, T, Number, WeightFor<T, Number>, StripPitch>;

  // What lies beyond the image becomes zeros.
  static void filterLines(const Resampling<T, Number>& work, Span lines, Span strip, Filter& filter, Rows<Number> to) {
    zero(to.first, lines.size() * StripPitch);
    forEachPiece(lines.within({0, work.source.height}), Filter::BatchRows, [&](Span rows) {
      forEachPiece(work.columns.under(strip).within({0, work.source.width}), Filter::TileColumns, [&](Span tile) {
        filter.loadTile(work.source, tile, rows);
        filter.addTile(tile, work.columns, strip, rows.size());
      });
      filter.template write<rounding, Number>({to.from(0, rows.begin - lines.begin), {strip.size(), rows.size()}});
    });
  }
};

}  // namespace tessel::VARIANT::resize
