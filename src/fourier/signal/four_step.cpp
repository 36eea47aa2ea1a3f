// What the transforms of one signal have in common, whatever their arrangements: tables, and the work on wide images.
#include "fourier/signal/four_step.h"

namespace tessel::VARIANT::fourier {
namespace {

// The powers of as many numbers as a run has values, side by side, from the 0th on.
class RunPowers {
 public:
  // Takes the next powers of another number for its own bases.
  explicit RunPowers(Powers& bases) {
    for (int j = 0; j < LongestRun; ++j) {
      bases_[j] = bases.next();
      powers_[j] = {1, 0};
    }
  }

  RunFactors<LongestRun> next() {
    const auto factors = runFactors<LongestRun>([this](int j) { return rounded(powers_[j]); });
    for (int j = 0; j < LongestRun; ++j) powers_[j] = powers_[j] * bases_[j];
    return factors;
  }

 private:
  Complex<double> bases_[LongestRun], powers_[LongestRun];
};

}  // namespace

SafeSize SignalPlan::tableBytes() const {
  if (isShort()) return 0;
  return WorkArea::bytesFor<TwiddleOf<Factors>>(TwiddlesOf<Factors>::countFor(height_)) +
         WorkArea::bytesFor<Factors>(twistCount());
}

// A wide image has a spare strip, a band of rows, and all columns.
int SignalPlan::roomValues() const {
  if (isShort()) return 0;
  return isNarrow() ? height_ : (1 + RunsPerBand + width_ / LongestRun) * stripValues();
}

void SignalPlan::computeTablesIn(WorkArea& memory) {
  if (isShort()) return;
  turns_ =
      TwiddlesOf<Factors>::computedIn(memory.take<TwiddleOf<Factors>>(TwiddlesOf<Factors>::countFor(height_)), height_);

  Factors* twist = memory.take<Factors>(twistCount());
  twists_ = twist;
  const double part = 1.0 / width_ / height_;
  Powers fineBases(part), coarseBases(part * FineTwists);
  for (int k = 0; k < height_; k += LongestRun) {
    RunPowers fine(fineBases), coarse(coarseBases);
    if (isNarrow()) fine.next();  // column 0 has no twists
    for (int i = 0; i < twistsPerRow(); ++i) *twist++ = (i < FineTwists ? fine : coarse).next();
  }
}

void SignalPlan::transformBand(int length, Value* strips, Value* spare) const {
  for (int j = 0; j < RunsPerBand; ++j) {
    const Transform<V> transform{turns_, {strips + j * stripValues()}, {spare}};
    transform.forward(length, transform.x, transform.x);
  }
}

void SignalPlan::fetchTwistedRows(const Value* columns, int k, Signals<V> to) const {
  const Factors* const fine = twists_ + k / LongestRun * twistsPerRow();
  const Factors* const coarse = fine + FineTwists;
  const int width = width_, apart = stripValues();
  const Value* square = columns + k;
  for (int first = 0; first < width; first += FineTwists)
    for (int c = 0; c < FineTwists; c += LongestRun, square += apart)
      for (int i = 0; i < LongestRun; ++i)
        to(first + c + i, columnOf<LongestRun>(square, i) * fine[c + i] * coarse[first / FineTwists]);
}

}  // namespace tessel::VARIANT::fourier
