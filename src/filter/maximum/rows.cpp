// The order of comparisons matters only near a NaN, or where zeros of both signs meet. So a row is done in stretches,
// and those that hold neither are compared in whatever order is fastest.
#include "filter/maximum/rows.h"

#include "core/copy.h"
#include "core/transpose.h"

namespace tessel::VARIANT::maximum {
namespace {

// ---- Which order a call has. Callers can see these limits, too. ----

bool comparesByTrees(ImageSize image, int size) {
  constexpr int smallImage = 4096;  // pixels
  if (size > image.width / 2) return false;
  return size <= WidestEvenTree || areaOf(image) <= smallImage || (size <= WidestTree && size % 2);
}

// The largest size within the mask that the order serves.
int baseSizeOf(int size, bool byTrees) {
  if (!byTrees) return std::min(size, WidestBlock);
  return size <= WidestEvenTree ? size : std::min((size - 1) | 1, WidestTree);
}

// ---- Stretches ----

constexpr int LongestStretch = 768;  // windows

constexpr Pixel PositiveZero = 0, NegativeZero = 0x80000000, Infinity = 0x7F800000;

// All bits are set in the lanes where a or b is a NaN.
template <class V>
V unordered(V a, V b) {
  if constexpr (sizeof(V) == 32) return _mm256_cmp_ps(a, b, _CMP_UNORD_Q);
  else return _mm_cmpunord_ps(a, b);
}

template <Pixel zero, int n = lanes<Pixel>>
bool holdsNanOr(const float* pixels, int count) {
  if constexpr (n > 1) {
    using Floats = Vector<float, n>;
    using Bits = Vector<Pixel, n>;
    if (count >= 2 * n) {
      Bits found{};
      forEachPart(count, 2 * n, [&](int x) {
        const Floats a = inRegister(load<Floats>(pixels + x)), b = inRegister(load<Floats>(pixels + x + n));
        found |= Bits(unordered(a, b)) | Bits(Bits(a) == zero) | Bits(Bits(b) == zero);
      });
      return any(found);
    }
  }
  for (int x = 0; x < count; ++x) {
    const Pixel pixel = PixelRow{pixels}[x];
    if (pixel == zero || (pixel & ~NegativeZero) > Infinity) return true;
  }
  return false;
}

// Whether a NaN is among the pixels, or zeros of both signs. Few images hold -0, so one pass mostly tells.
bool orderMatters(const float* pixels, int count) {
  return holdsNanOr<NegativeZero>(pixels, count) && holdsNanOr<PositiveZero>(pixels, count);
}

// to[x] is the maximum of pixels x to x + size - 1. Long windows are joined from windows of a quarter of their size.
void maximaInAnyOrder(const float* pixels, int size, float* to, int count) {
  alignas(Vector<float>) float work[LongestStretch + WidestBlock];
  int part = 1;
  if (size > morphology::FewRows) {
    part = morphology::quarterOf(size);
    maximaInAnyOrder(pixels, part, work, count + size - part);
    pixels = work;
  }
  const void* parts[morphology::FewRows];
  int partCount = 0;
  forEachPart(size, part, [&](int offset) { parts[partCount++] = pixels + offset; });
  morphology::joinRows<Max, float>(parts, partCount, to, count);
}

// ---- Widening ----

// Each maximum takes in the one `by` places before it, or the first. None is read after it was written.
void widenToLeft(float* row, int width, int by) {
  using V = Vector<float>;
  int end = width;
  for (; end - lanes<float> >= by; end -= lanes<float>) {
    float* const own = row + end - lanes<float>;
    store(own, Max::of(load<V>(own - by), load<V>(own)));
  }
  for (int x = end - 1; x > 0; --x) store(row + x, Max::of(load(row + std::max(x - by, 0)), load(row + x)));
}

// The same with the one after it, or with the last.
void widenToRight(float* row, int width, int by) {
  using V = Vector<float>;
  int x = 0;
  for (; x <= width - by - lanes<float>; x += lanes<float>)
    store(row + x, Max::of(load<V>(row + x + by), load<V>(row + x)));
  for (; x < width - 1; ++x) store(row + x, Max::of(load(row + std::min(x + by, width - 1)), load(row + x)));
}

}  // namespace

RowMaxima::RowMaxima(ImageSize image, Span span)
    : width_(image.width),
      span_(span),
      byTrees_(comparesByTrees(image, span.size)),
      baseSize_(baseSizeOf(span.size, byTrees_)),
      period_(byTrees_ ? TreePeriod : baseSize_ + 1),
      stretch_(LongestStretch / (lanes<float> * period_) * lanes<float> * period_) {}

void RowMaxima::operator()(const float* from, float* to) const {
  if (span_.size == 1) return copy(from, to, width_);
  if (byTrees_ && span_.size < WidestTree && span_.before == baseSize_) {
    // Sizes 8 to 14, anchored in the last cell. This is not the order of widen(): the last pixel of the row is in no
    // base window, and the operands change places.
    baseMaxima(from, to, width_ - 1, baseSize_ - 1);
    storeAs<Pixel>(to + width_ - 1, PixelRow{from}[width_ - 1]);
    for (int x = width_ - 1; x > 0; --x) store(to + x, Max::of(load(to + x), load(to + x - 1)));
  } else {
    baseMaxima(from, to, width_, std::min(span_.before, baseSize_ - 1));
    widen(to);
  }
}

// The base windows of the first `length` pixels, as if there were no more. Those that reach an end of the row are a
// running maximum from that end.
void RowMaxima::baseMaxima(const float* from, float* to, int length, int before) const {
  const PixelRow row{from};
  const int after = baseSize_ - 1 - before;
  Pixel largest = runningMaximum(row, 0, std::min(after, length - 1));
  storeAs<Pixel>(to, largest);
  for (int x = 1; x <= before && x < length; ++x) {
    if (x + after < length) largest = larger(largest, row[x + after]);
    storeAs<Pixel>(to + x, largest);
  }

  int lastInner = std::max(0, length - baseSize_);
  if (byTrees_ && baseSize_ > 2) lastInner -= lastInner % 2;  // trees take windows in pairs, and leave an odd one
  innerMaxima(from, to + before, lastInner);

  const int done = before + lastInner + 1;
  if (done >= length) return;
  largest = runningMaximum(row, length - 1, length - 1 - before);
  storeAs<Pixel>(to + length - 1, largest);
  for (int x = length - 2; x >= done; --x) {
    largest = larger(largest, row[x - before]);
    storeAs<Pixel>(to + x, largest);
  }
}

// to[x] is for the base window that begins at from[x], for x from 1 to `last`.
void RowMaxima::innerMaxima(const float* from, float* to, int last) const {
  for (; last > 0; last -= stretch_, from += stretch_, to += stretch_) {
    const int count = std::min(last, stretch_);
    if (orderMatters(from + 1, count + baseSize_ - 1)) maximaInOrder(from, to, count);
    else maximaInAnyOrder(from + 1, baseSize_, to + 1, count);
  }
}

// The same for one stretch. The last pieces may reach behind it, where they hold nothing of use.
void RowMaxima::maximaInOrder(const float* from, float* to, int last) const {
  constexpr int n = lanes<float>;
  const int each = std::min(last, roundedUp(partsOf(last, n), period_));
  float row[LongestStretch + WidestBlock];
  Pixels sideBySide[LongestStretch / n + WidestBlock + 1];
  const Rows<float> pieces{row, ptrdiff_t(each * sizeof(float))};
  const Rows<float> columns{reinterpret_cast<float*>(sideBySide), sizeof(Pixels)};

  copy(from, row, last + baseSize_);
  transposeRegion<float>(pieces, {columns, {n, each + baseSize_}});
  const auto takeMaxima = byTrees_ ? windowsByTreesOf(baseSize_) : windowsByBlocks;
  takeMaxima(sideBySide, baseSize_, each);
  transposeRegion<float>(columns.from(0, 1), {pieces, {each, n}});
  copy(row, to + 1, last);
}

// From the base size to that of the mask, first leftwards, then rightwards. Each pass at most doubles the windows.
void RowMaxima::widen(float* to) const {
  int covered = baseSize_;
  while (covered <= span_.before) {
    const int by = std::min(span_.before + 1 - covered, covered);
    widenToLeft(to, width_, by);
    covered += by;
  }
  while (covered < span_.size) {
    const int by = std::min(span_.size - covered, covered);
    widenToRight(to, width_, by);
    covered += by;
  }
}

}  // namespace tessel::VARIANT::maximum
