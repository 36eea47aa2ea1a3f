// Sorted lists of any length, for the windows of a whole strip at once. An entry of a list is a run of vectors that
// holds one value for each column of the strip. Every step is taken for all of them, which spreads the cost of finding
// out what the next step is.
#pragma once
#include "core/vector.h"

namespace tessel::VARIANT::medians {

using Lanes = Vector<int16_t>;
constexpr int LaneCount = lanes<int16_t>;

struct List {
  const Lanes* entries;
  int count;
};

// The operations on the lists of one strip.
class Lists {
 public:
  // The vectors in an entry: a power of two.
  explicit Lists(int vectors) : vectors_(vectors) {}

  int vectors() const { return vectors_; }

  // Sorts, for each column, the `count` pixels of the row from that column on. `spare` has as much room as `out`.
  void sort(const int16_t* pixels, int count, Lanes* out, Lanes* spare) const;

  // Both lists in one, without the `dropped` least and the `dropped` greatest values. No list is shorter than that.
  // `out` needs room for the greatest ones, too.
  List merge(List a, List b, int dropped, Lanes* out) const;

  // Writes the median of two lists, of which the first has one entry more, to a row of pixels.
  void middle(List longer, List shorter, int16_t* pixels) const;

 private:
  // Only the `wanted` least values, two or more, are sure to be there afterwards.
  void sortValley(Lanes* entries, int count, int wanted) const;

  // One pass over valleys whose parts have 2^partBits entries.
  void orderParts(Lanes* entries, int count, int partBits) const;

  int vectors_;
};

}  // namespace tessel::VARIANT::medians
