// Medians by counting. A window slides along its row: the values of one column enter a histogram, those of another
// leave it. A few windows, one below the other, slide together, and the rows that all of them share are counted once.
#include "core/fill.h"
#include "core/memory.h"
#include "core/vector.h"
#include "filter/median/large.h"

namespace tessel::VARIANT::medians {
namespace {

constexpr int MostWindows = 8;

// One window of that many pixels is 512 MiB. In practice only rows that overlap make such a mask readable.
constexpr int TooManyCells = 1 << 28;

// A value's key has the same order, but no sign. It is read as four hexadecimal digits.
constexpr int Digits = 4, DigitBits = 4, Radix = 1 << DigitBits;

// How often each key occurs, and each beginning of a key: its first digit, its first two and so on.
template <class Count>
struct CountingTree {
  // Where the counts for beginnings of so many digits are.
  static constexpr int levelAt(int digits) { return ((1 << digits * DigitBits) - Radix) / (Radix - 1); }

  void add(int16_t value, int times) {
    const unsigned key = value - INT16_MIN;
    for (int digits = 1; digits <= Digits; ++digits)
      counts[levelAt(digits) + (key >> (Digits - digits) * DigitBits)] += Count(times);
  }

  Count counts[levelAt(Digits + 1)];
};

// The search for a key in two trees together: its digits so far, and how many keys that begin alike precede it.
struct Search {
  template <class Count>
  void findDigit(const Count* levelA, const Count* levelB) {
    const int first = key * Radix;
    int digit = 0;
    uint32_t sum = 0, passed = 0;
    for (int i = 0; i < Radix - 1; ++i) {
      sum += levelA[first + i] + levelB[first + i];
      const bool passes = sum <= rank;
      digit += passes;
      passed = passes ? sum : passed;
    }
    key = first + digit;
    rank -= passed;
  }

  int key;
  uint32_t rank;
};

// One channel of a band of rows, which is no higher than the mask. The trees are empty before and after.
template <class Count>
void filterBand(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask, int samples, CountingTree<Count>* trees) {
  CountingTree<Count>& shared = trees[0];
  CountingTree<Count>* const own = trees + 1;
  const int windows = dst.height;

  // Of the rows y and mask.height + y that not all windows share, each has just one.
  const auto addColumn = [&](int x, int times) {
    const Rows<const int16_t> column = src.from(x * samples, 0);
    for (int y = windows - 1; y < mask.height; ++y) shared.add(load(column[y]), times);
    for (int y = 0; y < windows - 1; ++y) {
      const int16_t above = load(column[y]), below = load(column[mask.height + y]);
      for (int i = 0; i < windows; ++i) own[i].add(i <= y ? above : below, times);
    }
  };

  // Each digit waits for the one before, so the windows take turns.
  const auto writeMedians = [&](int x) {
    Search searches[MostWindows];
    for (int i = 0; i < windows; ++i) searches[i] = {0, uint32_t(areaOf(mask) / 2)};
    for (int digits = 1; digits <= Digits; ++digits) {
      const int level = shared.levelAt(digits);
      for (int i = 0; i < windows; ++i) searches[i].findDigit(shared.counts + level, own[i].counts + level);
    }
    for (int i = 0; i < windows; ++i) store(dst[i] + x * samples, int16_t(searches[i].key + INT16_MIN));
  };

  for (int x = 0; x < mask.width - 1; ++x) addColumn(x, 1);
  for (int x = 0; x < dst.width; ++x) {
    addColumn(x + mask.width - 1, 1);
    writeMedians(x);
    addColumn(x, -1);
  }
  for (int x = 0; x < mask.width - 1; ++x) addColumn(dst.width + x, -1);
}

template <class Count>
Status filterBands(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask, int samples, int channels) {
  // The taller the mask, the more windows are worth the counting of their own rows.
  const int windows = std::min({std::clamp(mask.height / 16, 4, MostWindows), mask.height, dst.height});
  const Buffer<CountingTree<Count>> trees(1 + windows);
  if (!trees) return StatusOutOfMemory;
  for (int i = 0; i <= windows; ++i) zero(trees[i].counts, std::size(trees[i].counts));

  for (int y = 0; y < dst.height;) {
    const int rows = std::min(windows, dst.height - y);
    for (int c = 0; c < channels; ++c)
      filterBand(src.from(c, y), {dst.from(c, y), {dst.width, rows}}, mask, samples, trees.data());
    y += rows;
  }
  return StatusOk;
}

}  // namespace

Status filterByCounting(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask, int samples, int channels) {
  if (areaOf(mask) >= TooManyCells) return StatusOutOfMemory;
  const auto filter = areaOf(mask) <= UINT16_MAX ? filterBands<uint16_t> : filterBands<uint32_t>;
  return filter(src, dst, mask, samples, channels);
}

}  // namespace tessel::VARIANT::medians
