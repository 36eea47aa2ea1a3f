// The layout of a state, and its way over an image.
#include "morphology/state.h"

#include <new>

namespace tessel::VARIANT::morphology {

// The last rows of a window's extremes. A row belongs to the windows whose bottom edge lies in that row of the source.
struct State::Ring {
  Rows<std::byte> rows;
  int depth;  // 0 where the rows are those of the source itself, the older ones above the newest
  int newest;

  std::byte* add() {
    if (++newest == depth) newest = 0;
    return rows[newest];
  }
  const std::byte* rowOfAge(int age) const { return rows[newest - age + (age > newest ? depth : 0)]; }
};

// Where the extremes of a part are found.
struct State::Tap {
  const Ring* ring;
  int age;
  int offset;  // in bytes
};

struct State::Stage {
  ImageSize window;
  Tap* taps;
  int tapCount;
  Ring ring;
};

// ---- Layout ----

// Narrow strips keep the rings in the cache, but the columns that the mask reaches beside a strip are computed twice.
// In place, a strip would overwrite what the next one needs.
Strips::Strips(const Mask& mask, int pixelBytes, int imageWidth, Border border)
    : pixelBytes(pixelBytes), imageWidth(imageWidth), border(border), columns(imageWidth) {
  constexpr int stripBytes = 2048;
  if (border != Border::InPlace) columns = lesser(imageWidth, greater(stripBytes / pixelBytes, mask.size.width));
}

static SafeSize rowBytesFor(const Plan& plan, Strips strips) {
  return WorkArea::bytesFor<std::byte>((SafeSize(strips.columns) + (plan.mask().size.width - 1)) * strips.pixelBytes);
}

SafeSize State::bytesFor(const Plan& plan, Strips strips) {
  if (!plan) return UINT32_MAX;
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
  Stage* stage = stages_;
  Tap* tap = area.take<Tap>(plan.partCount().value());
  const auto addTap = [&](Part part) {
    *tap++ = {&stages_[plan.numberOf(part.window)].ring, part.age, part.left * strips.pixelBytes};
    ++stage->tapCount;
  };
  plan.forEachWindow([&](ImageSize window) {
    const int depth = plan.depthOf(window);
    *stage = {window, tap, 0, Ring{{area.take<std::byte>(depth * rowBytes), rowBytes}, depth, 0}};
    plan.forEachPartOf(window, addTap);
    ++stage;
  });
  if (strips.border == Border::Present) stages_[0].ring.depth = 0;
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
    if (y >= 0) run(kernels, stages_[windowCount_], dst[y] + left * strips_.pixelBytes, columns);
  }
}

// Makes so many pixels of the source, from (x, y) on, the newest row of the first ring.
void State::addPixels(const Kernels& kernels, Image<const std::byte> src, int x, int y, int count) {
  Ring& ring = stages_[0].ring;
  int before = 0, after = 0;
  if (strips_.border == Border::Replicated) {
    before = greater(0, -x);
    after = greater(0, x + count - src.width);
    y = clamped(y, 0, src.height - 1);
  }
  const std::byte* const pixels = src[y] + (x + before) * strips_.pixelBytes;
  if (strips_.border == Border::Present) ring.rows = {const_cast<std::byte*>(pixels), src.step};  // only read
  else kernels.extendRow(pixels, count - before - after, ring.add(), before, after);
}

void State::run(const Kernels& kernels, const Stage& stage, std::byte* to, int count) {
  for (int i = 0; i < stage.tapCount; ++i) {
    const Tap& tap = stage.taps[i];
    rows_[i] = tap.ring->rowOfAge(tap.age) + tap.offset;
  }
  kernels.join(rows_, stage.tapCount, to, count);
}

}  // namespace tessel::VARIANT::morphology
