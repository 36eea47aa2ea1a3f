// What the transforms of one signal have in common, whatever their layouts: tables, and the work on wide matrices.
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
    const auto factors = runFactors<LongestRun>([this](int j) { return roundedRoot(powers_[j]); });
    for (int j = 0; j < LongestRun; ++j) powers_[j] = powers_[j] * bases_[j];
    return factors;
  }

 private:
  Complex<double> bases_[LongestRun], powers_[LongestRun];
};

}  // namespace

SafeSize FourStepPlan::tableBytes() const {
  if (isShort()) return 0;
  return WorkArea::bytesFor<TwiddleOf<Factors>>(TwiddlesOf<Factors>::countFor(height_)) +
         WorkArea::bytesFor<Factors>(matrixTwiddleCount());
}

// A wide matrix has a spare strip, a band of rows, and all columns.
int FourStepPlan::scratchValues() const {
  if (isShort()) return 0;
  return isNarrow() ? height_ : (1 + RunsPerBand + width_ / LongestRun) * stripValues();
}

void FourStepPlan::computeTablesIn(WorkArea& memory) {
  if (isShort()) return;
  twiddles_ =
      TwiddlesOf<Factors>::computedIn(memory.take<TwiddleOf<Factors>>(TwiddlesOf<Factors>::countFor(height_)), height_);

  Factors* twiddle = memory.take<Factors>(matrixTwiddleCount());
  matrixTwiddles_ = twiddle;
  const double fraction = 1.0 / width_ / height_;
  Powers fineBases(fraction), coarseBases(fraction * FineTwiddles);
  for (int k = 0; k < height_; k += LongestRun) {
    RunPowers fine(fineBases), coarse(coarseBases);
    if (isNarrow()) fine.next();  // the twiddles of column 0 are 1
    for (int i = 0; i < twiddlesPerRow(); ++i) *twiddle++ = (i < FineTwiddles ? fine : coarse).next();
  }
}

void FourStepPlan::transformBand(int length, Value* strips, Value* spare) const {
  for (int j = 0; j < RunsPerBand; ++j) {
    const Transform<V> transform{twiddles_, {strips + j * stripValues()}, {spare}};
    transform.forward(length, transform.x, transform.x);
  }
}

void FourStepPlan::fetchTwiddledRows(const Value* columns, int k, Signals<V> to) const {
  const Factors* const fine = matrixTwiddles_ + k / LongestRun * twiddlesPerRow();
  const Factors* const coarse = fine + FineTwiddles;
  const int width = width_, stride = stripValues();
  const Value* tile = columns + k;
  for (int first = 0; first < width; first += FineTwiddles)
    for (int c = 0; c < FineTwiddles; c += LongestRun, tile += stride)
      for (int i = 0; i < LongestRun; ++i)
        to(first + c + i, columnOf<LongestRun>(tile, i) * fine[c + i] * coarse[first / FineTwiddles]);
}

}  // namespace tessel::VARIANT::fourier
