// A destination line's footprint is the run of source lines that it covers. A line is a column or a row.
#pragma once
#include "core/vector.h"
#include "resize/engine/job.h"

namespace tessel::VARIANT::resize {

// The lines from `first` to `last`, all inside the image. These two have the weights `head` and `tail`: below 1 where
// they are covered in part, and more where they are repeated beyond the image's edge. Those between them weigh 1. If
// both are the same line, each has half of its weight.
template <class Weight>
struct Footprint {
  int first, last;
  Weight head, tail;
};

// The footprints along one axis. They are equally long, at least one line, and each begins where the one before ends.
class Footprints {
 public:
  explicit Footprints(const Mapping& mapping)
      : size_(mapping.size),
        count_(mapping.count),
        length_(mapping.inverse),
        start_(mapping.first * mapping.inverse + mapping.origin) {
    const double wholeLength = std::floor(length_), wholeStart = std::rint(start_);
    areWhole_ = length_ - wholeLength <= Tolerance && std::abs(start_ - wholeStart) <= Tolerance;
    if (areWhole_) {
      length_ = wholeLength;
      start_ = wholeStart;
    }
  }

  double start() const { return start_; }      // of the first
  double length() const { return length_; }    // of each
  bool areWhole() const { return areWhole_; }  // none covers a part of a line
  bool areInside() const { return start_ >= 0 && start_ + count_ * length_ <= size_; }

  template <class Weight>
  Footprint<Weight> at(int i) const {
    const double from = edge(i), to = edge(i + 1);
    const int first = lineAt(from), line = lineAt(to), last = line > first && line == to ? line - 1 : line;
    if (first < last) return {first, last, Weight(first + 1 - from), Weight(to - last)};
    const Weight half = Weight((to - from) / 2);
    return {first, first, half, half};
  }

 private:
  static constexpr double Tolerance = 1e-7;  // a position or length this close to an integer is taken for it

  // Where footprint i begins.
  double edge(int i) const {
    const double position = start_ + i * length_, whole = std::rint(position);
    return std::abs(position - whole) <= Tolerance ? whole : position;
  }
  int lineAt(double position) const { return int(clamped(position, 0, size_ - 1)); }

  int size_, count_;
  double length_, start_;
  bool areWhole_;
};

}  // namespace tessel::VARIANT::resize
