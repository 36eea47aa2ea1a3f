// Ranges of columns or rows.
#pragma once
#include <algorithm>

#include "core/variant.h"

namespace tessel::VARIANT::resize {

// The lines from `begin` up to, and without, `end`.
struct Span {
  int begin, end;

  int size() const { return end - begin; }
  bool holds(Span other) const { return begin <= other.begin && other.end <= end; }
  Span within(Span other) const { return {std::max(begin, other.begin), std::min(end, other.end)}; }

  // Its first lines: so many, or all.
  Span front(int most) const { return {begin, begin + std::min(most, size())}; }
};

// Calls use(piece) for consecutive pieces of that size; the last one may be shorter.
template <class Use>
[[gnu::always_inline]] inline void forEachPiece(Span span, int size, Use use) {
  while (span.size() > 0) {
    const Span piece = span.front(size);
    use(piece);
    span.begin = piece.end;
  }
}

}  // namespace tessel::VARIANT::resize
