// The order of comparisons takes long to follow, and matters only near a NaN or a -0. Everywhere else vectors of
// windows are joined from shorter ones.
#include "filter/maximum/rows.h"

#include "core/copy.h"

namespace tessel::VARIANT::maximum {
namespace {

constexpr int LargestWithCore = 15, LargestBase = 63;

// So many windows are done at a time: at most, and at least where their order matters.
constexpr int LongStretch = 512, ShortStretch = 16;

bool windowsHaveCores(ImageSize image, int size) {
  constexpr int smallImage = 4096, alwaysUpTo = 7;
  if (size > image.width / 2) return false;
  return size <= alwaysUpTo || areaOf(image) <= smallImage || (size <= LargestWithCore && size % 2);
}

// Beyond 6 pixels, only odd sizes have cores.
int baseSize(int size, bool hasCores) {
  if (!hasCores) return std::min(size, LargestBase);
  return size <= 6 ? size : std::min((size - 1) | 1, LargestWithCore);
}

// Without a NaN and a -0, every order of comparisons gives the same.
bool isOrdinary(Pixel pixel) {
  constexpr Pixel sign = 0x80000000, infinity = 0x7F800000;
  return pixel != sign && (pixel & ~sign) <= infinity;
}

// The upper half of a -0 is the least of all 16-bit integers. The few denormals that share it only lose time.
template <int n = lanes<int32_t>>
bool areOrdinary(const float* pixels, int count) {
  if constexpr (n > 1) {
    using Floats = Vector<float, n>;
    using Integers = Vector<int32_t, n>;
    using Halves = Vector<int16_t, 2 * n>;
    if (count >= 2 * n) {
      Integers nans{};
      Halves least{};
      forEachPart(count, 2 * n, [&](int x) {
        const Floats a = load<Floats>(pixels + x), b = load<Floats>(pixels + x + n);
        nans |= (a != a) | (b != b);
        least = lesser(least, lesser(Halves(a), Halves(b)));
      });
      return !any(nans | (Integers(least) >> 16 == INT16_MIN));
    }
  }
  bool ordinary = true;
  for (int x = 0; x < count; ++x) ordinary &= isOrdinary(PixelRow{pixels}[x]);
  return ordinary;
}

// to[x] is the maximum of the ordinary pixels x to x + size - 1. Both work rows have room for all that are read.
void joinWindows(const float* pixels, int size, float* to, int count, float* work, float* otherWork) {
  int part = 1;
  if (size > morphology::FewRows) {
    part = morphology::quarterOf(size);
    joinWindows(pixels, part, work, count + size - part, otherWork, work);
    pixels = work;
  }
  const void* parts[morphology::FewRows];
  int partCount = 0;
  forEachPart(size, part, [&](int offset) { parts[partCount++] = pixels + offset; });
  morphology::joinRows<Max, float>(parts, partCount, to, count);
}

// Each pixel is joined with the one `by` places before it, or with the first. None is read after it was written.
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
      hasCores_(windowsHaveCores(image, span.size)),
      base_(baseSize(span.size, hasCores_)) {}

void RowMaxima::operator()(const float* from, float* to) const {
  if (span_.size == 1) return copy(from, to, width_);
  if (hasCores_ && span_.size < LargestWithCore && span_.before == base_) {
    // An even size with the anchor in its last cell: the last pixel of the row is in no base window.
    baseMaxima(from, to, width_ - 1, base_ - 1);
    storeAs<Pixel>(to + width_ - 1, PixelRow{from}[width_ - 1]);
    for (int x = width_ - 1; x > 0; --x) store(to + x, Max::of(load(to + x), load(to + x - 1)));
  } else {
    baseMaxima(from, to, width_, std::min(span_.before, base_ - 1));
    widen(to);
  }
}

// Of the first `length` pixels, as if there were no more. Windows at the ends grow pixel by pixel from there.
void RowMaxima::baseMaxima(const float* from, float* to, int length, int before) const {
  const PixelRow row{from};
  const int after = base_ - 1 - before;
  Pixel largest = oneByOne(row, 0, std::min(after, length - 1));
  storeAs<Pixel>(to, largest);
  for (int x = 1; x <= before && x < length; ++x) {
    if (x + after < length) largest = larger(largest, row[x + after]);
    storeAs<Pixel>(to + x, largest);
  }

  int lastInner = std::max(0, length - base_);
  if (hasCores_ && base_ > 2) lastInner -= lastInner % 2;  // they come in pairs
  innerMaxima(from, to + before, lastInner);

  const int done = before + lastInner + 1;
  if (done >= length) return;
  largest = oneByOne(row, length - 1, length - 1 - before);
  storeAs<Pixel>(to + length - 1, largest);
  for (int x = length - 2; x >= done; --x) {
    largest = larger(largest, row[x - before]);
    storeAs<Pixel>(to + x, largest);
  }
}

// to[x] is for the base window that begins at from[x], for x from 1 to `last`. Stretches shrink as they come near a
// pixel that is not ordinary, and grow again behind it.
void RowMaxima::innerMaxima(const float* from, float* to, int last) const {
  alignas(Vector<float>) float work[2][LongStretch + LargestBase + 1];
  const auto inOrder = hasCores_ ? fromCore : fromCut;
  for (int x = 1, longest = LongStretch; x <= last;) {
    const int count = std::min(longest, last - x + 1);
    if (areOrdinary(from + x, count + base_ - 1)) {
      joinWindows(from + x, base_, to + x, count, work[0], work[1]);
      longest = std::min(2 * longest, LongStretch);
    } else if (count > ShortStretch) {
      longest = count / 2;
      continue;
    } else {
      for (int i = x; i < x + count; ++i) storeAs<Pixel>(to + i, inOrder({from}, i, base_));
    }
    x += count;
  }
}

// Each pass joins two windows: first to the left, then to the right.
void RowMaxima::widen(float* to) const {
  int covered = base_;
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
