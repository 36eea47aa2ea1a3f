// How a state lies in memory, and how an image passes through it.
#include "morphology/state.h"

#include <new>

namespace tessel::VARIANT::morphology {

// A ring buffer of rows. Element x of a row is the extreme of the window whose left edge is column x of the strip and
// whose bottom edge is that row of the source. With Border::Present the source itself stands in for the ring buffer
// of the pixels: then `bytes` is 0, and `first` moves down the image.
struct State::Ring {
  std::byte* first;
  ptrdiff_t step;
  ptrdiff_t bytes;
  ptrdiff_t newest = 0;  // in bytes from `first`

  // The oldest row becomes the newest, for the caller to fill.
  std::byte* advance() {
    newest = newest + step < bytes ? newest + step : 0;
    return first + newest;
  }

  const std::byte* beforeNewest(ptrdiff_t distance) const {
    const ptrdiff_t place = newest - distance;
    return first + (place < 0 ? place + bytes : place);
  }
};

// An input of a stage, like the tap of a delay line: it reads from so many bytes before the newest row of a ring
// buffer. That is the delay of its part in rows, less the part's shift to the right.
struct State::Tap {
  const Ring* ring;
  ptrdiff_t distance;
};

// Writes the extreme of its taps, element by element: a window's stage to its ring buffer, the mask's to the result.
struct State::Stage {
  ImageSize window;
  Tap* taps;
  int tapCount;
  Ring ring;
};

// ---- In memory ----

// Rows begin with a cache line, unless they are shorter than one: padding would multiply the memory of a tall mask.
static SafeSize rowBytesFor(const Plan& plan, Strips strips) {
  const SafeSize bytes = (SafeSize(strips.columns) + (plan.mask().size.width - 1)) * strips.source.pixelBytes;
  return bytes < BlockAlignment ? bytes : bytes.roundedUp(BlockAlignment);
}

SafeSize State::bytesFor(const Plan& plan, Strips strips) {
  return WorkArea::Slack + WorkArea::bytesFor<State>(1) + WorkArea::bytesFor<Stage>(plan.windowCount() + 1) +
         WorkArea::bytesFor<const void*>(plan.partCount()) + WorkArea::bytesFor<Tap>(plan.partCount()) +
         WorkArea::bytesFor<std::byte>(plan.rowCount() * rowBytesFor(plan, strips));
}

State& State::buildIn(WorkArea& area, const Plan& plan, Strips strips) {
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
  Stage* stage = stages_;
  Tap* tap = area.take<Tap>(plan.partCount().value());
  const int rowBytes = rowBytesFor(plan, strips).value();
  std::byte* freeRows = area.take<std::byte>(plan.rowCount().value() * rowBytes);

  const auto ringFor = [&](ImageSize window) -> Ring {
    if (areaOf(window) == 1 && strips.source.border == Border::Present) return {nullptr, strips.source.step, 0};
    const int bytes = plan.depthOf(window) * rowBytes;
    return {std::exchange(freeRows, freeRows + bytes), rowBytes, bytes};
  };
  const auto addTap = [&](Part part) {
    const Ring& ring = stages_[plan.indexOf(part.window)].ring;
    *tap++ = {&ring, ptrdiff_t(int64_t(part.delay) * ring.step - part.left * strips.source.pixelBytes)};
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

// The strips are equally wide, so the last one may overlap its neighbour.
void State::apply(const Kernels& kernels, Rows<const std::byte> src, Image<std::byte> dst) {
  const int strips = (dst.width - 1) / strips_.columns + 1, columns = (dst.width - 1) / strips + 1;
  forEachPart(dst.width, columns, [&](int left) { applyToStrip(kernels, {src, dst.size()}, dst, left, columns); });
}

// The pipeline fills while y is negative: a stage starts once as many rows have been read as its window is high. The
// stages are in the order of their heights, and each comes after those that it reads.
void State::applyToStrip(const Kernels& kernels, Image<const std::byte> src, Image<std::byte> dst, int left,
                         int columns) {
  const int width = columns + (maskSize_.width - 1);
  for (int y = 1 - maskSize_.height; y < dst.height; ++y) {
    const int rowsRead = y + maskSize_.height;
    addPixels(kernels, src, left - anchor_.x, rowsRead - 1 - anchor_.y, width);
    for (int i = 1; i < windowCount_ && stages_[i].window.height <= rowsRead; ++i)
      run(kernels, stages_[i], stages_[i].ring.advance(), width - (stages_[i].window.width - 1));
    if (y >= 0) run(kernels, stages_[windowCount_], dst[y] + left * strips_.source.pixelBytes, columns);
  }
}

// Makes so many pixels of the source, from (x, y) on, the newest row of the first stage, whose window is the pixel.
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
  else kernels.extendRow(pixels, count - before - after, ring.advance(), before, after);
}

inline void State::run(const Kernels& kernels, const Stage& stage, std::byte* to, int count) {
  const void** row = rows_;
  for (const Tap *tap = stage.taps, *end = tap + stage.tapCount; tap != end; ++tap)
    *row++ = tap->ring->beforeNewest(tap->distance);
  kernels.joinRows(rows_, stage.tapCount, to, count * kernels.samples);
}

}  // namespace tessel::VARIANT::morphology
