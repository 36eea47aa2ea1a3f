// The layout of a state, and its way over an image.
#include "morphology/state.h"

#include <new>

namespace tessel::VARIANT::morphology {

// The last rows of a window's extremes. A row belongs to the windows whose bottom edge lies in that row of the source.
struct State::Ring {
  std::byte* first;
  ptrdiff_t step;
  ptrdiff_t bytes;       // 0 if the source itself is the ring: then `first` moves down with the mask
  ptrdiff_t newest = 0;  // in bytes

  std::byte* add() {
    newest = newest + step < bytes ? newest + step : 0;
    return first + newest;
  }

  const std::byte* beforeNewest(ptrdiff_t distance) const {
    const ptrdiff_t place = newest - distance;
    return first + (place < 0 ? place + bytes : place);
  }
};

// Where the extremes of a part begin: so many bytes before the newest row of a ring.
struct State::Tap {
  const Ring* ring;
  ptrdiff_t distance;
};

// Joins the parts of a window into its ring, or those of the mask into the destination.
struct State::Stage {
  ImageSize window;
  Tap* taps;
  int tapCount;
  Ring ring;
};

// ---- Pixel ----

// Narrow strips keep the rings in the cache, but the columns that the mask reaches beside a strip are computed twice.
// In place, a strip would overwrite what the next one needs.
Strips stripsFor(const Mask& mask, Source source) {
  constexpr int stripBytes = 4096;
  if (source.border == Border::InPlace) return {source, source.width};
  return {source, std::min(source.width, std::max(stripBytes / source.pixelBytes, mask.size.width))};
}

static SafeSize rowBytesFor(const Plan& plan, Strips strips) {
  return WorkArea::bytesFor<std::byte>((SafeSize(strips.columns) + (plan.mask().size.width - 1)) *
                                       strips.source.pixelBytes);
}

SafeSize State::bytesFor(const Plan& plan, Strips strips) {
  if (!plan) return UINT32_MAX;  // which does not fit
  return WorkArea::Slack + WorkArea::bytesFor<State>(1) + WorkArea::bytesFor<Stage>(plan.windowCount() + 1) +
         WorkArea::bytesFor<const void*>(plan.partCount()) + WorkArea::bytesFor<Tap>(plan.partCount()) +
         plan.rowCount() * rowBytesFor(plan, strips);
}

State& State::buildIn(void* block, const Plan& plan, Strips strips) {
  WorkArea area(block, 0);
  State* const place = area.take<State>(1);
  return *new (place) State(plan, strips, area);
}

State& State::in(void* block) { return *WorkArea(block, 0).take<State>(1); }

State::State(const Plan& plan, Strips strips, WorkArea& area)
    : maskSize_(plan.mask().size),
      anchor_(plan.mask().anchor),
      strips_(strips),
      windowCount_(plan.windowCount()),
      stages_(area.take<Stage>(windowCount_ + 1)),
      rows_(area.take<const void*>(plan.partCount().value())) {
  const int rowBytes = rowBytesFor(plan, strips).value();
  const auto ringFor = [&](ImageSize window) -> Ring {
    if (areaOf(window) == 1 && strips.source.border == Border::Present) return {nullptr, strips.source.step, 0};
    const int bytes = plan.depthOf(window) * rowBytes;
    return {area.take<std::byte>(bytes), rowBytes, bytes};
  };
  Stage* stage = stages_;
  Tap* tap = area.take<Tap>(plan.partCount().value());
  const auto addTap = [&](Part part) {
    const Ring& ring = stages_[plan.numberOf(part.window)].ring;
    *tap++ = {&ring, ptrdiff_t(int64_t(part.age) * ring.step - part.left * strips.source.pixelBytes)};
    ++stage->tapCount;
  };

  plan.forEachWindow([&](ImageSize window) {
    *stage = {window, tap, 0, ringFor(window)};
    plan.forEachPartOf(window, addTap);
    ++stage;
  });
  *stage = {maskSize_, tap, 0, Ring{}};
  plan.forEachPartOfMask(addTap);
}

// ---- Over an image ----

void State::apply(const Kernels& kernels, Rows<const std::byte> src, Image<std::byte> dst) {
  const int strips = (dst.width - 1) / strips_.columns + 1, columns = (dst.width - 1) / strips + 1;
  forEachPart(dst.width, columns, [&](int left) { applyToStrip(kernels, {src, dst.size()}, dst, left, columns); });
}

// The mask comes in from above: rows of the result begin when all its rows have been read.
void State::applyToStrip(const Kernels& kernels, Image<const std::byte> src, Image<std::byte> dst, int left,
                         int columns) {
  const int width = columns + (maskSize_.width - 1);
  for (int y = 1 - maskSize_.height; y < dst.height; ++y) {
    const int rowsRead = y + maskSize_.height;
    addPixels(kernels, src, left - anchor_.x, rowsRead - 1 - anchor_.y, width);
    for (int i = 1; i < windowCount_ && stages_[i].window.height <= rowsRead; ++i)
      run(kernels, stages_[i], stages_[i].ring.add(), width - (stages_[i].window.width - 1));
    if (y >= 0) run(kernels, stages_[windowCount_], dst[y] + left * strips_.source.pixelBytes, columns);
  }
}

// Makes so many pixels of the source, from (x, y) on, the newest row of the first ring.
inline void State::addPixels(const Kernels& kernels, Image<const std::byte> src, int x, int y, int count) {
  Ring& ring = stages_[0].ring;
  int before = 0, after = 0;
  if (strips_.source.border == Border::Replicated) {
    before = std::max(0, -x);
    after = std::max(0, x + count - src.width);
    y = std::clamp(y, 0, src.height - 1);
  }
  const std::byte* const pixels = src[y] + (x + before) * strips_.source.pixelBytes;
  if (strips_.source.border == Border::Present) ring.first = const_cast<std::byte*>(pixels);  // only read
  else kernels.extendRow(pixels, count - before - after, ring.add(), before, after);
}

inline void State::run(const Kernels& kernels, const Stage& stage, std::byte* to, int count) {
  const void** row = rows_;
  for (const Tap *tap = stage.taps, *end = tap + stage.tapCount; tap != end; ++tap)
    *row++ = tap->ring->beforeNewest(tap->distance);
  kernels.joinRows(rows_, stage.tapCount, to, count * kernels.samples);
}

}  // namespace tessel::VARIANT::morphology
