// The source lines that each destination line covers when areas are averaged.
#pragma once
#include "core/vector.h"
#include "resize/engine/job.h"

namespace tessel::VARIANT::resize {

// All lie inside the image. The first and the last have weights, for they may be covered in part, or stand for others
// beyond the edge. Those between them count once.
template <class Weight>
struct Footprint {
  int first, last;
  Weight head, tail;
};

class Footprints {
 public:
  explicit Footprints(const Mapping& mapping)
      : size_(mapping.size),
        count_(mapping.count),
        length_(mapping.inverse),
        start_(mapping.first * mapping.inverse + mapping.origin) {
    const double wholeLength = std::floor(length_), wholeStart = std::rint(start_);
    areWhole_ = length_ - wholeLength <= Hair && std::abs(start_ - wholeStart) <= Hair;
    if (areWhole_) {
      length_ = wholeLength;
      start_ = wholeStart;
    }
  }

  double start() const { return start_; }    // of the first
  double length() const { return length_; }  // of each
  bool areWhole() const { return areWhole_; }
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
  static constexpr double Hair = 1e-7;  // what is this close to a whole number is meant to be one

  double edge(int i) const {
    const double position = start_ + i * length_, whole = std::rint(position);
    return std::abs(position - whole) <= Hair ? whole : position;
  }
  int lineAt(double position) const { return int(clamped(position, 0, size_ - 1)); }

  int size_, count_;
  double length_, start_;
  bool areWhole_;
};

}  // namespace tessel::VARIANT::resize
