// The maximum filter, in two passes: the maxima along rows go into a ring buffer, and are joined from there down the
// columns. To join two rows is to take their maximum, pixel by pixel. Neighbouring results share joins, so that none
// costs more than three, whatever the mask's height.
//
// The order of the joins and of their operands must stay: order.h says why.
#include "core/arithmetic.h"
#include "core/copy.h"
#include "core/memory.h"
#include "filter/maximum/rows.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace maximum;

class MaximumFilter {
 public:
  MaximumFilter(Rows<const float> src, Image<float> dst, Span across, Span down, uint8_t* buffer)
      : src_(src), dst_(dst), down_(down), rowMaxima_(dst.size(), across), buffer_(buffer) {}

  void apply() {
    const int size = down_.size, height = dst_.height;
    if (size == 1) {
      for (int y = 0; y < height; ++y) rowMaxima_(src_[y], dst_[y]);
      return;
    }
    constexpr int alignment = 32 / sizeof(float);  // what the size of the buffer leaves room for
    const size_t rowSize = roundedUp(dst_.width, alignment), ringSize = rowSize * (size + 1);
    WorkArea area(buffer_, WorkArea::Slack + WorkArea::bytesFor<float>(ringSize));
    ring_ = {area.take<float>(ringSize), ptrdiff_t(rowSize * sizeof(float))};

    filterTop();
    int top = 1;  // the first row under the mask
    if ((size == 3 || size == 5) && height >= 2 * size)
      for (; top < height - size; top += 2) size == 3 ? filterPair<3>(top) : filterPair<5>(top);
    else
      while (top <= height - size) top += filterBlock(top);
    if (top + down_.before < height) filterBottom(top + down_.before);
  }

 private:
  // The maxima along a row of the source, computed when first asked for. The ring holds one more row than the mask, so
  // a new row overwrites the one that many rows above it.
  float* row(int y) {
    const int depth = down_.size + 1;
    for (; rowsRead_ <= y; ++rowsRead_) rowMaxima_(src_[rowsRead_], ring_[rowsRead_ % depth]);
    return ring_[y % depth];
  }

  // The result of the window that begins in this row.
  float* resultFrom(int top) const { return dst_[top + down_.before]; }

  template <class Extreme = Max>
  [[gnu::noinline]] void join(const float* a, const float* b, float* to) const {
    morphology::join<Extreme>(to, dst_.width, a, b);
  }

  // The results whose windows begin in the first row. Each has one row more than the one above it.
  void filterTop() {
    copy(row(0), dst_[0], dst_.width);
    for (int y = 1; y <= down_.after(); ++y) join<MaxKeepingFirst>(dst_[0], row(y), dst_[0]);
    for (int y = 1; y <= down_.before; ++y)
      if (y < dst_.height - down_.after()) join(dst_[y - 1], row(y + down_.after()), dst_[y]);
      else copy(dst_[y - 1], dst_[y], dst_.width);
  }

  // Two results, whose windows differ in their outer rows only.
  template <int size>
  void filterPair(int top) {
    const float* rows[size + 1];
    for (int i = 0; i <= size; ++i) rows[i] = row(top + i);
    forEachVector<float>(dst_.width, [=, upper = resultFrom(top), lower = resultFrom(top + 1)]<class V>(int x) {
      const auto at = [&](int i) { return load<V>(rows[i] + x); };
      V inner = Max::of(at(1), at(2));
      if constexpr (size == 5) inner = Max::of(inner, Max::of(at(3), at(4)));
      store(upper + x, Max::of(at(0), inner));
      store(lower + x, Max::of(at(size), inner));
    });
  }

  // Writes up to size + 1 results, as windowsByBlocks() does along a row, and returns how many. Each window is a suffix
  // of the rows above `middle` and a prefix of those from there on. The suffix maxima replace their rows in the ring;
  // the prefix maximum grows in row `middle`.
  int filterBlock(int top) {
    const int size = down_.size, middle = top + size, count = std::min(size, dst_.height - middle) + 1;
    for (int y = middle - 2; y > top; --y) join(row(y), row(y + 1), row(y));
    join(row(top), row(top + 1), resultFrom(top));
    if (count > 1) join(row(top + 1), row(middle), resultFrom(top + 1));
    for (int i = 2; i < count; ++i) {
      const float* const newest = row(middle + i - 1);
      if (i < size) extendPrefixAndJoin(row(middle), newest, row(top + i), resultFrom(top + i));
      else join(row(middle), newest, resultFrom(middle));
    }
    return count;
  }

  void extendPrefixAndJoin(float* prefix, const float* newest, const float* suffix, float* result) const {
    forEachVector<float>(dst_.width, [=]<class V>(int x) {
      const V grown = Max::of(load<V>(prefix + x), load<V>(newest + x));
      store(prefix + x, grown);
      store(result + x, Max::of(grown, load<V>(suffix + x)));
    });
  }

  // The results from this row on, whose windows end in the last row. Each has one row more than the one below it.
  void filterBottom(int first) {
    const int last = dst_.height - 1;
    copy(row(last), dst_[last], dst_.width);
    for (int y = last - 1; y >= last - down_.before; --y) join<MaxKeepingFirst>(dst_[last], row(y), dst_[last]);
    for (int y = last - 1; y >= first; --y) join(row(y - down_.before), dst_[y + 1], dst_[y]);
  }

  const Rows<const float> src_;
  const Image<float> dst_;
  const Span down_;
  const RowMaxima rowMaxima_;
  uint8_t* const buffer_;
  Rows<float> ring_{};
  int rowsRead_ = 0;
};

// Without the cells that see nothing but the replicated border.
Span clipped(Span span, int length) {
  const int before = std::min(span.before, length - 1), after = std::min(span.after(), length - 1);
  return {before + 1 + after, before};
}

}  // namespace

Status FilterMaxBorderReplicate_32f_C1R(const float* pSrc, int32_t srcStep, float* pDst, int32_t dstStep,
                                        ImageSize roiSize, ImageSize maskSize, AnchorPoint anchor, uint8_t* pBuffer) {
  if (const Status status = checkArguments(pSrc && pDst && pBuffer, roiSize)) return status;
  if (isEmpty(maskSize)) return StatusBadMaskSize;
  if (!isInside(anchor, maskSize)) return StatusBadAnchor;
  for (const int32_t step : {srcStep, dstStep}) {
    if (!holdsRow<float>(step, roiSize.width)) return StatusBadStep;
    if (step % sizeof(float)) return StatusMisalignedStep;
  }
  const DefaultArithmetic arithmetic;
  const Span across = clipped({maskSize.width, anchor.x}, roiSize.width);
  const Span down = clipped({maskSize.height, anchor.y}, roiSize.height);
  MaximumFilter({pSrc, srcStep}, {pDst, dstStep, roiSize}, across, down, pBuffer).apply();
  return StatusOk;
}

}  // namespace tessel::VARIANT
