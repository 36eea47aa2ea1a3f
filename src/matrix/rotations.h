// The plane rotations of the iteration, applied to the rows that become the eigenvectors. In a sweep they follow each
// other in one direction: a row with its neighbour, that one with the next, and so on.
#pragma once
#include "matrix/strips.h"

namespace tessel::VARIANT::matrix {

// Both numbers fill all lanes: SSE2 cannot spread one while it loads it.
struct Rotation {
  Vector<double> cosine, sine;

  Rotation() = default;
  Rotation(double c, double s) : cosine(spread<Vector<double>>(c)), sine(spread<Vector<double>>(s)) {}
};

// So many rotations of a sweep, from row i on. The row that two of them share stays in registers.
template <class S>
inline void rotateRows(S strip, int i, int direction, const Rotation* rotations, int count) {
  using V = typename S::Part;
  const int toNext = direction * S::width;
  Number* row = strip.row(i);
  V carried[S::vectors];
  for (int v = 0; v < S::vectors; ++v) carried[v] = load<V>(row + v * S::lanes);
  for (int r = 0; r < count; ++r, row += toNext) {
    const V cosine = load<V>(&rotations[r].cosine), sine = load<V>(&rotations[r].sine);
    for (int v = 0; v < S::vectors; ++v) {
      const V next = load<V>(row + toNext + v * S::lanes);
      storeAs<V>(row + v * S::lanes, cosine * carried[v] + sine * next);
      carried[v] = cosine * next - sine * carried[v];
    }
  }
  for (int v = 0; v < S::vectors; ++v) storeAs<V>(row + v * S::lanes, carried[v]);
}

// Finding a rotation is all waiting, for a root and two quotients. The shortest rows are rotated meanwhile.
class RotatingAtOnce {
 public:
  RotatingAtOnce(Strips matrix, int direction) : matrix_(matrix), direction_(direction) {}

  void add(int row, const Rotation& rotation) const {
    matrix_.forEach([&](auto strip) { rotateRows(strip, row, direction_, &rotation, 1); });
  }
  void endSweep() const {}
  void finish() const {}

 private:
  const Strips matrix_;
  const int direction_;
};

// Longer rows take a batch of rotations in one pass. While the next rotation is found, the batch before goes through
// one more strip: so a batch is best as long as there are strips.
class RotatingInBatches {
 public:
  RotatingInBatches(Strips matrix, int direction) : matrix_(matrix), direction_(direction) {}

  void add(int row, const Rotation& rotation) {
    if (filling_->count == 0) filling_->row = row;
    filling_->rotations[filling_->count++] = rotation;
    if (column_ < matrix_.order()) advance();
    if (filling_->count == batchLength_) nextBatch();
  }
  void endSweep() { nextBatch(); }
  void finish() {
    while (column_ < matrix_.order()) advance();
  }

 private:
  static constexpr int ShortestBatch = 8, LongestBatch = 24;

  struct Batch {
    int row, count = 0;
    Rotation rotations[LongestBatch];
  };

  void nextBatch() {
    finish();
    std::swap(filling_, applying_);
    filling_->count = 0;
    if (applying_->count > 0) column_ = 0;
  }

  // Applies the older batch to one wide strip, or to all narrow ones.
  void advance() {
    if (column_ + Strips::Wide <= matrix_.order()) applyTo(matrix_.stripAt(column_));
    else matrix_.forEachNarrow([this](auto strip) { applyTo(strip); });
    column_ += Strips::Wide;
  }

  template <class S>
  [[gnu::noinline]] void applyTo(S strip) const {
    rotateRows(strip, applying_->row, direction_, applying_->rotations, applying_->count);
  }

  const Strips matrix_;
  const int direction_;
  const int batchLength_ = std::clamp(matrix_.order() / Strips::Wide + 1, ShortestBatch, LongestBatch);
  int column_ = matrix_.order();  // up to which the older batch has been applied
  Batch batches_[2];
  Batch *filling_ = &batches_[0], *applying_ = &batches_[1];
};

}  // namespace tessel::VARIANT::matrix
