/*
 * Finds, for each window of a block, the sum of its squared pixels or of their squared distances
 * from the window's mean. The constructor cuts the buffers from one allocation, copyPixels fills
 * the pixel rows from row 1 on, and measure slides a strip as high as a window down them, turning
 * its column sums into prefix sums row by row. The energies overwrite the pixels, so every measure
 * needs a new copyPixels before it. Both methods are const, yet write to these shared buffers.
 */
#include "correlation/normalised/energies.h"

#include "core/fill.h"
#include "core/packing.h"

namespace tessel::VARIANT::correlation {
namespace {

using Doubles = Vector<double>;
constexpr int Lanes = lanesOf<Doubles>;

// Every lane plus all that come before it.
template <class V>
inline V prefixSums(V v) {
  // With four lanes, 1, 2, 3, 4 first becomes 1, 3, 3, 7. Then the second lane, the sum of the
  // lower half, is added to the upper two: 1, 3, 6, 10.
  if constexpr (lanesOf<V> >= 2) v += interleaved<0>(V{}, v);
  if constexpr (lanesOf<V> == 4) v += shuffle(v, V{}, [](int j) { return j < 2 ? 4 + j : 1; });
  return v;
}

template <class V>
inline V lastInAllLanes(V v) {
  if constexpr (SeveralLanes<V>) return shuffle(v, v, [](int) { return lanesOf<V> - 1; });
  else return v;
}

// Adds to the sums of neighbouring columns, which must come from left to right, and may write their prefix sums.
template <bool withPrefixes>
struct ColumnUpdate {
  double *columns, *prefixes;
  // Carries the sum of the columns so far to the next vector. It must be zero when a row begins,
  // so measure builds new updates for each slideDown.
  Doubles total{};

  void add(int x, Doubles change) {
    const Doubles sums = load<Doubles>(columns + x) + change;
    storeAs<Doubles>(columns + x, sums);
    if constexpr (withPrefixes) {
      const Doubles totals = prefixSums(sums);
      storeAs<Doubles>(prefixes + x + 1, total + totals);
      total += lastInAllLanes(totals);
    }
  }
};

template <Level level, bool withPrefixes>
void slideDown(const float* entering, const float* leaving, int columns, ColumnUpdate<withPrefixes> values,
               ColumnUpdate<withPrefixes> squares) {
#pragma GCC unroll 4
  for (int x = 0; x < columns; x += Lanes) {
    const Doubles in = widened<double>(entering + x), out = widened<double>(leaving + x);
    if constexpr (level == Level::Mean) values.add(x, in - out);
    // Equals in² - out² with one multiplication: 5 entering and 3 leaving give 2 * 8 = 25 - 9.
    squares.add(x, (in - out) * (in + out));
  }
}

template <Level level>
void writeEnergies(const double* valuePrefixes, const double* squarePrefixes, ImageSize window, int count, float* to) {
  const Doubles inverseArea = spread<Doubles>(1 / (double(window.width) * window.height));
#pragma GCC unroll 4
  for (int x = 0; x < count; x += Lanes) {
    const auto inWindow = [=](const double* prefixes) {
      return load<Doubles>(prefixes + x + window.width) - load<Doubles>(prefixes + x);
    };
    Doubles energy = inWindow(squarePrefixes);
    if constexpr (level == Level::Mean) {
      const Doubles sum = inWindow(valuePrefixes);
      // Squared distances from the mean add up to the sum of squares less sum² / area: for pixels
      // 1, 2, 3 that is 14 - 36 / 3 = 2.
      energy = multiplyAdd(-inverseArea * sum, sum, energy);
    }
    storeAs<Vector<float, Lanes>>(to + x, converted<float>(energy));
  }
}

// The columns under a row of windows, both counted in whole vectors.
int columnsUnder(int windows, ImageSize window) {
  // writeEnergies loads whole vectors from x + window.width on, and the prefixes must reach that
  // far. With 4 lanes, 5 windows of width 3 need 8 + 2 = 10 columns, rounded up to 12.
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
    sums->prefixes[0] = 0;  // placed so that the others are written in aligned vectors
  }
  rows_ = rowsAt(memory_.take<float>(stride_ * (largestBlock.height + window.height)), stride_);
}

// The first window begins in column 0 of row 1.
Image<float> WindowEnergies::copyPixels(const Task& block) const {
  const int left = window_.width - 1 - block.origin.x, top = window_.height - 1 - block.origin.y;
  const ImageSize padded{columnsUnder(block.results.width, window_), block.results.height + window_.height - 1};
  copyIn(block.image, {-left, -top, padded.width, padded.height}, rows_.from(0, 1));
  return {rows_.from(left, 1 + top), block.image.size()};
}

// Row 0 is zero and the first to leave the windows. Energies take the place of the row that has just left.
template <Level level>
Energies WindowEnergies::measure(ImageSize block) const {
  const int columns = columnsUnder(block.width, window_);
  zero(rows_[0], columns);
  zero(values_.columns, columns);
  zero(squares_.columns, columns);
  // Adds all but the last row of the first windows, while the zeros of row 0 leave. For a height
  // of 3 these are rows 1 and 2, and the next loop begins by adding row 3.
  for (int y = 1; y < window_.height; ++y)
    slideDown<level, false>(rows_[y], rows_[0], columns, {values_.columns, nullptr}, {squares_.columns, nullptr});
  double peak = 0;
  for (int y = 0; y < block.height; ++y) {
    slideDown<level, true>(rows_[y + window_.height], rows_[y], columns, {values_.columns, values_.prefixes},
                           {squares_.columns, squares_.prefixes});
    writeEnergies<level>(values_.prefixes, squares_.prefixes, window_, block.width, rows_[y]);
    peak = greater(squares_.prefixes[columns], peak);
  }
  return {rows_, peak};
}

template Energies WindowEnergies::measure<Level::Zero>(ImageSize) const;
template Energies WindowEnergies::measure<Level::Mean>(ImageSize) const;

}  // namespace tessel::VARIANT::correlation
