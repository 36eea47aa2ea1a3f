// Medians by merging. Neighbouring windows share most of their pixels, and what they share is sorted only once: every
// row of a window, then blocks of 2, 4, 8 ... rows, then all the rows that a tile of windows, one below the other, has
// in common. The tile is halved, and what else the windows of each half have in common is merged in, until every window
// is alone. On the way the lists lose the values that can no longer be a median. All this is done for a strip of
// columns at once.
//
// Source rows count from 1: the window of output row y has the rows y + 1 to y + mask.height. This way the rows that
// the upper half of a tile adds are always one block.
#include <bit>

#include "core/copy.h"
#include "core/memory.h"
#include "core/transpose.h"
#include "filter/median/large.h"
#include "filter/median/lists.h"

namespace tessel::VARIANT::medians {
namespace {

// The processor cannot foresee a walk down the image.
constexpr int RowsAhead = 4;

// What follows from the mask. A block or a tile of some level has 2^level rows.
struct Plan {
  explicit Plan(ImageSize mask)
      : mask(mask),
        cells(mask.width * mask.height),
        topLevel(std::bit_width(unsigned(mask.height + 1) / 4)),
        ringRows(std::bit_ceil(unsigned(mask.height + (1 << topLevel) - 1))) {}

  // A strip's memory, in entries: for each level a ring of blocks, then for each level two lists, then a row of pixels.
  int blockAt(int level, int row) const { return (level * ringRows + (row & (ringRows - 1))) * mask.width; }
  int listAt(int level, int which) const { return blockAt(topLevel + 1, 0) + (2 * level + which) * cells; }
  int pixelsAt() const { return listAt(topLevel + 1, 0); }
  int entries() const { return pixelsAt() + 1 + partsOf(mask.width, LaneCount); }

  // The vectors of the next strip, with so many columns left. The longest list should fit the first-level cache.
  int vectorsFor(int columns) const {
    constexpr int cacheBytes = 32 << 10, fewest = 2, most = 16;
    const int fitting = std::clamp<int>(cacheBytes / (cells * sizeof(Lanes)), fewest, most);
    return std::bit_floor(unsigned(std::min(fitting, (columns - 1) / LaneCount + 1)));
  }

  // The vectors of memory that serve all strips of an image up to so wide.
  SafeSize memoryFor(int columns) const { return SafeSize(entries()) * vectorsFor(columns); }

  // Of so many rows, sorted, only this many values in the middle can be the median.
  int candidates(int rows) const { return std::min(rows * mask.width, cells + 1 - rows * mask.width); }

  ImageSize mask;
  int cells;
  int topLevel;  // of the tallest tile whose windows have as many rows in common as it has windows
  int ringRows;  // a power of two that holds all rows of such a tile
};

class Strip : Plan {
 public:
  // The destination reaches into the last of the vectors, but need not fill it.
  Strip(const Plan& plan, int vectors, Lanes* memory, Rows<const int16_t> src, Image<int16_t> dst)
      : Plan(plan), lists_(vectors), memory_(memory), src_(src), dst_(dst) {}

  void filter() const {
    const int tileRows = 1 << topLevel;
    for (int y = 0, row = 1; y < dst_.height; y += tileRows) {
      for (; row < std::min(y + tileRows, dst_.height) + mask.height; ++row) addRow(row);
      filterTile(y, topLevel, extended({}, y + tileRows, y + mask.height + 1, topLevel));
    }
  }

 private:
  // How many rows all windows of a tile have in common, and the values in them that can still be a median.
  struct Shared {
    int rows;
    List candidates;
  };

  Lanes* entry(int index) const { return memory_ + index * lists_.vectors(); }
  List block(int level, int row) const { return {entry(blockAt(level, row)), mask.width << level}; }

  // Where the image ends within a vector, pixels come and go by way of a row of our own.
  bool fillsVectors() const { return dst_.width % LaneCount == 0; }
  int16_t* ownRow() const { return reinterpret_cast<int16_t*>(entry(pixelsAt())); }

  // Sorts a row, and merges the blocks that end with it.
  void addRow(int row) const {
    const int pixels = dst_.width + mask.width - 1;
    prefetch(src_[row - 1 + RowsAhead], pixels);
    prefetch(dst_[row - mask.height + RowsAhead], dst_.width);

    if (!fillsVectors()) copy(src_[row - 1], ownRow(), pixels);
    lists_.sort(fillsVectors() ? src_[row - 1] : ownRow(), mask.width, entry(blockAt(0, row)), entry(listAt(0, 0)));
    for (int level = 1; level <= topLevel; ++level) {
      const int rows = 1 << level, first = row + 1 - rows;
      if (first <= 0 || (first & (rows - 1))) break;
      lists_.merge(block(level - 1, first), block(level - 1, first + rows / 2), 0, entry(blockAt(level, first)));
    }
  }

  // With the rows `from` to `to` - 1 merged in, by the largest blocks there are.
  Shared extended(Shared shared, int from, int to, int tileLevel) const {
    for (int which = 0; from < to; which ^= 1) {
      const int largest = std::bit_width(unsigned(to - from)) - 1;
      const int level = std::min({std::countr_zero(unsigned(from)), largest, topLevel});
      const List added = block(level, from), before = shared.candidates;
      from += 1 << level;
      shared.rows += 1 << level;
      const int kept = candidates(shared.rows), dropped = (before.count + added.count - kept) / 2;
      if (before.count == 0) shared.candidates = {added.entries + dropped * lists_.vectors(), kept};
      else shared.candidates = lists_.merge(before, added, dropped, entry(listAt(tileLevel, which)));
    }
    return shared;
  }

  // Filters 2^level output rows from y on.
  void filterTile(int y, int level, const Shared& shared) const {
    if (level == 0) return write(y, shared.candidates, {});
    const int half = 1 << (level - 1);
    const auto filterHalf = [&](int first, int addedRow) {
      if (level == 1) write(first, shared.candidates, block(0, addedRow));
      else filterTile(first, level - 1, extended(shared, addedRow, addedRow + half, level - 1));
    };
    filterHalf(y, y + half);
    if (y + half < dst_.height) filterHalf(y + half, y + mask.height + 1);
  }

  void write(int y, List shared, List own) const {
    lists_.middle(shared, own, fillsVectors() ? dst_[y] : ownRow());
    if (!fillsVectors()) copy(ownRow(), dst_[y], dst_.width);
  }

  const Lists lists_;
  Lanes* const memory_;
  const Rows<const int16_t> src_;
  const Image<int16_t> dst_;
};

void filterStrips(const Plan& plan, Lanes* memory, Rows<const int16_t> src, Image<int16_t> dst) {
  for (int x = 0; x < dst.width;) {
    const int vectors = plan.vectorsFor(dst.width - x);
    const int columns = std::min(vectors * LaneCount, dst.width - x);
    Strip(plan, vectors, memory, src.from(x, 0), {dst.from(x, 0), {columns, dst.height}}).filter();
    x += columns;
  }
}

}  // namespace

Status filterByMerging(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask) {
  const Plan plan(mask);
  const Buffer<Lanes> memory(plan.memoryFor(dst.width));
  if (!memory) return StatusOutOfMemory;
  filterStrips(plan, memory.data(), src, dst);
  return StatusOk;
}

// The image goes in pieces whose transposed copies stay in the second-level cache.
Status filterByMergingTransposed(Rows<const int16_t> src, Image<int16_t> dst, ImageSize mask) {
  constexpr ImageSize largestPiece{1024, 128};
  const Plan plan(transposed(mask));
  const int mostColumns = std::min(dst.width, largestPiece.width), mostRows = std::min(dst.height, largestPiece.height);
  const int pitch = roundedUp(mostRows + mask.height - 1, LaneCount);
  const Buffer<int16_t> copies(pitch * (2 * mostColumns + mask.width - 1));
  const Buffer<Lanes> memory(plan.memoryFor(mostRows));
  if (!copies || !memory) return StatusOutOfMemory;

  const Rows<int16_t> medians{copies.data(), ptrdiff_t(pitch * sizeof(int16_t))}, pixels = medians.from(0, mostColumns);
  for (int down = 0; down <= (dst.height - 1) / mostRows; ++down)
    for (int across = 0; across <= (dst.width - 1) / mostColumns; ++across) {
      const int x = across * mostColumns, columns = std::min(mostColumns, dst.width - x);
      const int y = down * mostRows, rows = std::min(mostRows, dst.height - y);
      transposeRegion<int16_t>(src.from(x, y), {pixels, {rows + mask.height - 1, columns + mask.width - 1}});
      filterStrips(plan, memory.data(), pixels, {medians, {rows, columns}});
      transposeRegion<int16_t>(medians, {dst.from(x, y), {columns, rows}});
    }
  return StatusOk;
}

}  // namespace tessel::VARIANT::medians
