// The destination is made in strips of columns, so narrow that all that lies between source and destination stays in
// the cache.
#pragma once
#include "resize/engine/passes.h"

namespace tessel::VARIANT::resize {

// One image on its way through the passes.
template <class T, class Number>
struct Resampling {
  using Weight = WeightFor<T, Number>;

  const Passes<T, Number>& passes;
  Image<const T> source;
  Image<T> destination;
  Axis<Weight> columns, rows;
  Number* scratch;
  int scratchSize;
};

// The columns of a strip, and the source columns under them.
template <class Weight>
struct Strip : Columns<Weight> {
  int from;         // in the destination
  int left, right;  // in the source

  // Takes as many columns from `begin` on as have their windows within `room` source columns, but a group at least.
  // Interleaved, a source column is `columnSize` numbers. With a `spacing`, windows lie so many columns apart there,
  // whatever lies between them in the source.
  Strip(const Axis<Weight>& axis, int begin, int widest, int room, int columnSize, int spacing = 0) : from(begin) {
    const int* const first = axis.first + begin;
    const auto placeOf = [=](int i) { return spacing ? i * spacing : first[i] - first[0]; };
    constexpr int wholeBlocks = Block<int32_t>;

    int count = std::min(widest / ColumnGroup * ColumnGroup, axis.count - begin);
    while (count > ColumnGroup && placeOf(count - 1) + axis.taps > room) {
      const int unit = count > wholeBlocks ? wholeBlocks : ColumnGroup;
      count = (count - 1) / unit * unit;
    }
    for (int i = 0; i < count; ++i) this->offsets[i] = placeOf(i) * columnSize;
    for (int i = count; i % ColumnGroup; ++i) this->offsets[i] = 0;
    this->count = count;
    this->taps = axis.taps;
    this->weights = axis.weightsOf(begin);
    left = first[0];
    right = first[count - 1] + axis.taps;
  }
};

// The source columns that a strip needs room for: those under a group, and several windows, or strips would hold little
// but their overlap.
inline double groupSpan(const Mapping& across, int taps) {
  return lesser(ColumnGroup * greater<double>(across.inverse, taps) + taps + 1, across.size + 1.0);
}

}  // namespace tessel::VARIANT::resize
