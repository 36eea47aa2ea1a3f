#include "correlation/normalised/energies.h"

#include "core/fill.h"
#include "core/packing.h"

namespace tessel::VARIANT::correlation {
namespace {

using Doubles = Vector<double>;
constexpr int Lanes = lanesOf<Doubles>;

// Every lane plus all that come before it.
template <class V>
inline V runningTotals(V v) {
  if constexpr (lanesOf<V> >= 2) v += interleaved<0>(V{}, v);
  if constexpr (lanesOf<V> == 4) v += shuffle(v, V{}, [](int j) { return j < 2 ? 4 + j : 1; });
  return v;
}

template <class V>
inline V lastInAllLanes(V v) {
  if constexpr (SeveralLanes<V>) return shuffle(v, v, [](int) { return lanesOf<V> - 1; });
  else return v;
}

// Adds to the sums of neighbouring columns, from the left to the right, and totals them up if that is wanted.
template <bool totalsUp>
struct Sweep {
  double *columns, *before;
  Doubles total{};

  void add(int x, Doubles change) {
    const Doubles sums = load<Doubles>(columns + x) + change;
    storeAs<Doubles>(columns + x, sums);
    if constexpr (totalsUp) {
      const Doubles totals = runningTotals(sums);
      storeAs<Doubles>(before + x + 1, total + totals);
      total += lastInAllLanes(totals);
    }
  }
};

template <Level level, bool totalsUp>
void slideDown(const float* entering, const float* leaving, int columns, Sweep<totalsUp> values,
               Sweep<totalsUp> squares) {
  for (int x = 0; x < columns; x += Lanes) {
    const Doubles in = widened<double>(entering + x), out = widened<double>(leaving + x);
    if constexpr (level == Level::Mean) values.add(x, in - out);
    squares.add(x, (in - out) * (in + out));
  }
}

template <Level level>
void writeEnergies(const double* valuesBefore, const double* squaresBefore, ImageSize window, int count, float* to) {
  const Doubles share = spread<Doubles>(1 / (double(window.width) * window.height));
  for (int x = 0; x < count; x += Lanes) {
    const auto inWindow = [=](const double* before) {
      return load<Doubles>(before + x + window.width) - load<Doubles>(before + x);
    };
    Doubles energy = inWindow(squaresBefore);
    if constexpr (level == Level::Mean) {
      const Doubles sum = inWindow(valuesBefore);
      energy = multiplyAdd(-share * sum, sum, energy);
    }
    storeAs<Vector<float, Lanes>>(to + x, converted<float>(energy));
  }
}

// The columns under a row of windows, both counted in whole vectors.
int columnsUnder(int windows, ImageSize window) {
  return roundedUp(roundedUp(windows, Lanes) + window.width - 1, Lanes);
}

}  // namespace

WindowEnergies::WindowEnergies(ImageSize window, ImageSize largestBlock)
    : window_(window),
      stride_(columnsUnder(largestBlock.width, window)),
      memory_(nullptr, WorkArea::Slack + WorkArea::bytesFor<double>(stride_ + Lanes) * 4 +
                           WorkArea::bytesFor<float>(SafeSize(stride_) * (largestBlock.height + window.height))) {
  if (!memory_) return;
  for (Sums* sums : {&values_, &squares_}) {
    *sums = {memory_.take<double>(stride_), memory_.take<double>(stride_ + Lanes) + Lanes - 1};
    sums->before[0] = 0;  // the others are written in aligned vectors
  }
  rows_ = rowsAt(memory_.take<float>(stride_ * (largestBlock.height + window.height)), stride_);
}

// The pixels lie below a black row, which is the first to leave. Energies take the place of the row that has just left.
template <Level level>
WindowEnergies::Block WindowEnergies::measure(const View<const float>& image, ImageRect block) const {
  const int columns = columnsUnder(block.width, window_);
  zero(rows_[0], columns);
  zero(values_.columns, columns);
  zero(squares_.columns, columns);
  const ImageRect under{block.x, block.y, columns, block.height + window_.height - 1};
  const int right = std::min(image.width, block.x + block.width + window_.width - 1);
  copyIn(image.part({0, 0, right, image.height}), under, rows_.from(0, 1));

  for (int y = 1; y < window_.height; ++y)
    slideDown<level, false>(rows_[y], rows_[0], columns, {values_.columns, nullptr}, {squares_.columns, nullptr});
  double inSight = 0;
  for (int y = 0; y < block.height; ++y) {
    slideDown<level, true>(rows_[y + window_.height], rows_[y], columns, {values_.columns, values_.before},
                           {squares_.columns, squares_.before});
    writeEnergies<level>(values_.before, squares_.before, window_, block.width, rows_[y]);
    inSight = greater(squares_.before[columns], inSight);
  }
  return {rows_, inSight};
}

template WindowEnergies::Block WindowEnergies::measure<Level::Zero>(const View<const float>&, ImageRect) const;
template WindowEnergies::Block WindowEnergies::measure<Level::Mean>(const View<const float>&, ImageRect) const;

}  // namespace tessel::VARIANT::correlation
