// The vertical pass, where it comes first: weighted sums of source rows, for a batch of destination rows.
//
// The source is read from top to bottom, and every few rows are added to the sums of all windows that hold them. So a
// window takes one row of memory however tall it is, and a sample is converted once for several sums.
#pragma once
#include <array>

#include "core/fill.h"
#include "resize/engine/passes.h"

namespace tessel::VARIANT::resize {

// ---- Channels ----

// The layout that rows are summed in. As C1, all samples are summed as they lie. As AC4, each of the three channels
// gets a plane of sums: that saves a quarter of the work, where a channel is cheap to pick out.
template <class T, class Pixel>
using SummedAs = std::conditional_t<Pixel::keepsFourth && (sizeof(T) == 1 || Lanes<RealFor<T>> == 1), AC4, C1>;

// The same byte of every lane.
template <SeveralLanes V>
inline V byteOf(V words, int byte) {
  if constexpr (sizeof(V) == 32) {
    constexpr int32_t zerosAbove = int32_t(0x80808000);
    return V(_mm256_shuffle_epi8(__m256i(words), __m256i(V{0, 4, 8, 12, 0, 4, 8, 12} + (zerosAbove + byte))));
  } else {
    return words >> 8 * byte & 0xFF;
  }
}

// One channel of as many pixels as V has lanes.
template <class V, class Summed, class T>
inline V loadChannel(const T* pixels, int channel) {
  if constexpr (Summed::samples == 1) return widened<ElementOf<V>, lanesOf<V>>(pixels);
  else if constexpr (SeveralLanes<V>) return converted<float>(byteOf(load<LanesLike<int32_t, V>>(pixels), channel));
  else return V(load(pixels + channel));
}

// ---- The inner loop ----

// The six weights of three rows and two sums are about what the registers hold. Vectors without fused multiply-adds
// have the time to load more, and gain from converting an integer once for three sums.
constexpr int MostRowsAtOnce = 3;
template <class T>
constexpr int MostSumsAtOnce = (std::is_integral_v<T> && hasVectors && !fusesMultiplyAdd) ? 3 : 2;

// Neighbouring source rows that are to be added to neighbouring rows of sums.
template <class T>
struct Addition {
  Rows<const T> source;
  Rows<RealFor<T>> sums;
  int width;                                                   // in pixels
  const WeightFor<T, RealFor<T>>* weights[MostSumsAtOnce<T>];  // for each sum, those of the source rows

  // The same source rows serve several additions. Each prefetches its share of the rows that come next, from `ahead`
  // on, so that the memory is evenly busy.
  int sharers;
  const T* ahead;
};

// If the last sum is new, it starts from its first product. Returns where the prefetching is to go on.
template <class Summed, int rowCount, int sumCount, bool lastIsNew, class T>
[[gnu::noinline]] const T* addWeightedRows(const Addition<T>& addition, int channel) {
  using Number = RealFor<T>;
  Numbers<Number> weights[rowCount][sumCount];
  for (int k = 0; k < rowCount; ++k)
    for (int j = 0; j < sumCount; ++j) weights[k][j] = spread<Numbers<Number>>(addition.weights[j][k]);

  Rows<const T> source = addition.source;
  Rows<Number> sums = addition.sums;
  const auto addAt = [&]<class V>(int x, V) {
    V total[sumCount];
    for (int j = 0; j < sumCount - lastIsNew; ++j) total[j] = load<V>(sums[j] + x);
    for (int k = 0; k < rowCount; ++k) {
      const V samples = inRegister(loadChannel<V, Summed>(source[k] + x * Summed::samples, channel));
      for (int j = 0; j < sumCount; ++j) {
        const V weight = load<V>(&weights[k][j]);
        const bool starts = lastIsNew && j == sumCount - 1 && k == 0;
        total[j] = starts ? samples * weight : multiplyAdd(samples, weight, total[j]);
      }
    }
    for (int j = 0; j < sumCount; ++j) store(sums[j] + x, total[j]);
  };

  constexpr int inCacheLine = BlockAlignment / sizeof(T[Summed::samples]), block = std::min(Block<Number>, inCacheLine);
  const int rest = unsigned(addition.width) % block, blocksPerPrefetch = addition.sharers * (inCacheLine / block);
  const Number* const end = sums.first + (addition.width - rest);
  const T* ahead = addition.ahead;
  for (int countdown = 1; sums.first != end; sums.first += block, source.first += block * Summed::samples) {
    if (--countdown == 0) {
      for (int k = 0; k < rowCount; ++k) __builtin_prefetch(advanced(ahead, k * source.step));
      ahead = advanced(ahead, BlockAlignment);
      countdown = blocksPerPrefetch;
    }
    for (int x = 0; x < block; x += Lanes<Number>) addAt(x, Numbers<Number>());
  }
  int x = 0;
#pragma GCC unroll 1
  for (; x <= rest - Lanes<Number>; x += Lanes<Number>) addAt(x, Numbers<Number>());
#pragma GCC unroll 1
  for (; x < rest; ++x) addAt(x, Number());
  return ahead;
}

// Its instantiation for counts that are known only at run time.
template <class Summed, class T>
auto adderFor(int rowCount, int sumCount, bool lastIsNew) {
  constexpr int most = MostSumsAtOnce<T>;
  static constexpr auto adders = withIndices<MostRowsAtOnce * most * 2>(
      []<int... i>() { return std::array{addWeightedRows<Summed, i / 2 / most + 1, i / 2 % most + 1, i % 2, T>...}; });
  return adders[((rowCount - 1) * most + sumCount - 1) * 2 + lastIsNew];
}

// ---- Down the source ----

// Walks down the source rows under a batch of destination rows, a few at a time, and so that no window begins or ends
// among them. Windows are numbered like their destination rows; their padding is left out.
template <class Weight>
class OpenWindows {
 public:
  OpenWindows(const Axis<Weight>& axis, Span batch, int sourceHeight)
      : axis_(axis), batchEnd_(batch.end), sourceHeight_(sourceHeight), windows_{batch.begin, batch.begin} {}

  // Moves on to the next source rows, or to the first. False once all windows are complete.
  bool advance() {
    while (windows_.size() > 0 && isComplete(windows_.begin)) ++windows_.begin;
    if (windows_.begin == batchEnd_) return false;
    lines_.begin = std::max(lines_.end, axis_.first[windows_.begin]);
    while (windows_.end < batchEnd_ && axis_.first[windows_.end] <= lines_.begin) ++windows_.end;

    lines_.end = endOf(windows_.begin);
    if (windows_.end < batchEnd_) lines_.end = std::min(lines_.end, axis_.first[windows_.end]);
    lines_ = lines_.front(lines_.size() == MostRowsAtOnce + 1 ? 2 : MostRowsAtOnce);  // one row alone is slow to add
    return true;
  }

  Span lines() const { return lines_; }
  Span windows() const { return windows_; }  // those that hold the lines
  bool isNew(int y) const { return lines_.begin == std::max(axis_.first[y], 0); }
  const Weight* weightsOf(int y) const { return weightAt(y, lines_.begin); }

 private:
  int endOf(int y) const { return std::min(axis_.first[y] + axis_.taps, sourceHeight_); }
  const Weight* weightAt(int y, int line) const { return axis_.weightsOf(y) + (line - axis_.first[y]); }

  // The filter's width is rounded up to whole taps, so the last one often has no weight. Without it, one window ends
  // just where another begins.
  bool isComplete(int y) const {
    const int remaining = endOf(y) - lines_.end;
    return remaining == 0 || (remaining == 1 && *weightAt(y, lines_.end) == 0);
  }

  const Axis<Weight>& axis_;
  const int batchEnd_, sourceHeight_;
  Span windows_, lines_{0, 0};
};

// Row i of the sums becomes that of destination row batch.begin + i. Its planes lie `planeSize` numbers apart.
template <class Summed, class T, class Weight>
[[gnu::noinline]] void sumWindows(Image<const T> source, const Axis<Weight>& axis, Span batch, Rows<RealFor<T>> sums,
                                  int planeSize) {
  Addition<T> addition{source, sums, source.width, {}, 0, nullptr};
  for (OpenWindows<Weight> open(axis, batch, source.height); open.advance();) {
    addition.source.first = source[open.lines().begin];
    addition.sharers = partsOf(open.windows().size(), MostSumsAtOnce<T>) * Summed::channels;
    addition.ahead = addition.source[MostRowsAtOnce];

    forEachPiece(open.windows(), MostSumsAtOnce<T>, [&](Span group) {
      for (int j = 0; j < group.size(); ++j) addition.weights[j] = open.weightsOf(group.begin + j);
      const auto add = adderFor<Summed, T>(open.lines().size(), group.size(), open.isNew(group.end - 1));
      for (int channel = 0; channel < Summed::channels; ++channel) {
        addition.sums = sums.from(channel * planeSize, group.begin - batch.begin);
        for (int y = group.begin; y < group.end - 1; ++y)  // windows seldom begin together, except at the top
          if (open.isNew(y)) zero(addition.sums[y - group.begin], source.width);
        addition.ahead = add(addition, channel);
      }
    });
  }
}

}  // namespace tessel::VARIANT::resize
