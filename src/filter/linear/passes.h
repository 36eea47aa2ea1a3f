// The one loop of all linear filters: block after block, the sums start at zero, take in their windows from top to
// bottom and from left to right, and are stored. It runs once over a region, or twice where the kernel has factors.
#pragma once
#include "core/channels.h"
#include "filter/linear/factors.h"
#include "filter/linear/sums.h"

namespace tessel::VARIANT::linear {

// How many lines a window has. The loop is faster where it knows that there is only one.
enum class Lines { One, Any };

// The width of `dst` counts samples, of which a pixel has so many. The last block of a row ends with it, over samples
// that are done already. Out of line, the loop has the registers to itself, and what `finish` needs stays in memory.
template <class Block, int samples, Lines lines = Lines::Any, class T, class AnyKernel, class To, class Finish>
[[gnu::noinline]] void filterBlocks(Rows<const T> windows, const AnyKernel& kernel, Image<To> dst,
                                    const Finish& finish) {
  if constexpr (Block::windows > 1)
    if (dst.width < Block::windows)
      return filterBlocks<typename Block::Narrower, samples>(windows, kernel, dst, finish);

  const bool isColumn = kernel.size.width == 1;
  const int length = isColumn ? kernel.size.height : kernel.size.width;
  const ptrdiff_t distance = isColumn ? windows.step : samples * sizeof(T);
  const auto *const tapsBegin = kernel.begin(), *const tapsEnd = kernel.end();
  const int lastBlock = dst.width - Block::windows;
  for (int y = 0; y < dst.height; ++y)
    for (int x = 0;; x = std::min(x + Block::windows, lastBlock)) {
      Block sums;
      sums.startFor(kernel);
      Line line{windows[y] + x, distance, tapsEnd, length};
      do {
        sums.add(line, kernel);
        line.pixels = advanced(line.pixels, windows.step);
        line.tapsEnd -= length;
      } while (lines == Lines::Any && line.tapsEnd != tapsBegin);
      sums.storeTo(dst[y] + x, finish);
      if (x == lastBlock) break;
    }
}

// Cuts a region into tiles, each with a scratch image on the stack that is so many samples wider. They are as wide as
// possible, which reads memory in its order, and small enough for the first-level cache.
template <class Scratch, class T, class Work>
void forEachTile(Rows<const T> windows, Image<T> dst, int margin, Work work) {
  constexpr int Capacity = 3072, RowAlignment = 8;  // in samples
  constexpr int Unit = 96;                          // blocks and pixels of all sizes divide it
  static_assert(Unit + LongestFactor * C4::samples <= Capacity);
  alignas(64) Scratch scratch[Capacity];

  const int widest = std::min(Capacity - margin, 21 * Unit) / Unit * Unit;
  const int pitch = roundedUp(std::min(dst.width, widest) + margin, RowAlignment);
  for (int y = 0, height; y < dst.height; y += height) {
    height = std::min(Capacity / pitch, dst.height - y);
    for (int x = 0, width; x < dst.width; x += width) {
      width = std::min(widest, dst.width - x);
      work(windows.from(x, y), Image<Scratch>(scratch, pitch * sizeof(Scratch), {width + margin, height}),
           Image<T>(dst.from(x, y), {width, height}));
    }
  }
}

// Has compute(windows, dst) make all samples, of which only the channels reach the region.
template <class T, class Pixel, class Compute>
void computeChannels(const Region<T, Pixel>& region, Compute compute) {
  const Image<T> dst(region.dst, {region.dst.width * Pixel::samples, region.dst.height});
  if constexpr (Pixel::keepsFourth) {
    forEachTile<T>(region.windows, dst, 0, [&](Rows<const T> windows, Image<T> all, Image<T> tile) {
      compute(windows, all);
      for (int y = 0; y < tile.height; ++y) copyChannels<Pixel::keepsFourth>(all[y], tile[y], tile.width);
    });
  } else {
    compute(region.windows, dst);
  }
}

// Finishes sums that are stored as they are.
struct Unchanged {
  template <class V>
  V operator()(V sums) const {
    return sums;
  }
};

template <class Block, class T, class Pixel, class AnyKernel, class Finish>
void filterInOnePass(const Region<T, Pixel>& region, const AnyKernel& kernel, const Finish& finish) {
  computeChannels(region, [&](Rows<const T> windows, Image<T> dst) {
    filterBlocks<Block, Pixel::samples>(windows, kernel, dst, finish);
  });
}

// Down the columns of the windows into sums of type S, then along these. In this order no sum serves two rows, so
// nothing has to be kept from one tile to the next.
template <class ColumnBlock, class S, class T, class Pixel, class ColumnKernel, class RowKernel, class Finish>
void filterInTwoPasses(const Region<T, Pixel>& region, const ColumnKernel& column, const RowKernel& row,
                       const Finish& finish) {
  S rowTaps[LongestFactor];
  for (int i = 0; i < row.size.width; ++i) rowTaps[i] = S(row.valueOf(row.taps[i]));
  const auto filterTile = [&](Rows<const T> windows, Image<S> sums, Image<T> tile) {
    filterBlocks<ColumnBlock, Pixel::samples, Lines::One>(windows, column, sums, Unchanged{});
    filterBlocks<Sums<S>, Pixel::samples, Lines::One>(Rows<const S>(sums), Kernel<S>{rowTaps, row.size}, tile, finish);
  };
  computeChannels(region, [&](Rows<const T> windows, Image<T> dst) {
    forEachTile<S>(windows, dst, (row.size.width - 1) * Pixel::samples, filterTile);
  });
}

}  // namespace tessel::VARIANT::linear
