// Integer pixels mapped along straight lines from level to level. The lines fill a table of all values, which is then
// applied; 16-bit pixels that are too few to pay for 65536 entries are mapped themselves.
#include "core/arithmetic.h"
#include "core/memory.h"
#include "pointops/levels.h"
#include "pointops/look_up.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {
using namespace pointops;

struct Knots {
  const int32_t* values;
  const int32_t* levels;
  int count;
};

// Maps the values from first on that are below end.
template <class T>
struct Line {
  int first, end;
  double slope, offset;
  double lowest = hidden<double>(lowestValue<T>), highest = hidden<double>(highestValue<T>);

  bool holds(int value) const { return (first <= value) & (value < end); }
  double heightAt(int value) const { return multiplyAdd<double>(value, slope, offset); }
  bool saturatesAt(int value) const { return heightAt(value) <= lowest - 1 || heightAt(value) >= highest + 1; }
  T operator()(int value) const { return T(int(clamped(heightAt(value), lowest, highest))); }
};

// Where lines overlap, the later one counts. None reaches the last level. A range above the highest value is taken to
// hold that one, and a range of one value maps it to the range's first value, with nothing added.
template <class T, class Use>
void forEachLine(Knots knots, Use use) {
  const auto [values, levels, count] = knots;
  for (int k = 0; k + 1 < count; ++k) {
    const int first = std::clamp(levels[k], lowestValue<T>, highestValue<T>);
    const int next = std::clamp(levels[k + 1], lowestValue<T>, highestValue<T> + 1);
    const int end = std::min(next, levels[count - 1]);
    if (levels[k] >= levels[k + 1] || first >= end) continue;
    Line<T> line{.first = first, .end = end, .slope = 0, .offset = double(values[k])};
    if (next - first > 1) {
      line.slope = (double(values[k + 1]) - values[k]) / (double(levels[k + 1]) - levels[k]);
      line.offset = multiplyAdd(-double(levels[k]), line.slope, values[k] + 0.5);
    }
    use(line);
  }
}

// Values that no line maps stay as they are. Most lines need no clamping, and their ends tell.
template <class T>
void fillTable(T* table, Knots knots) {
  T* const entryOf = tableOfChannel<T>(table, 0);
  T same = lowestValue<T>;
  for (int i = 0; i < valueCount<T>; ++i) table[i] = same++;
  forEachLine<T>(knots, [entryOf](Line<T> line) {
    if (line.saturatesAt(line.first) || line.saturatesAt(line.end - 1))
      for (int value = line.first; value < line.end; ++value) entryOf[value] = line(value);
    else
      for (int value = line.first; value < line.end; ++value) entryOf[value] = T(int(line.heightAt(value)));
  });
}

template <class T>
Status mapThroughTable(Image<T> image, Knots knots) {
  const Buffer<T, sizeof(T) == 1 ? valueCount<T> : 0> table(valueCount<T>);
  if (!table) return StatusOutOfMemory;
  fillTable(table.data(), knots);
  lookUpInPlace<T, C1>(image.first, image.step, image.width, image.height, table.data());
  return StatusOk;
}

constexpr int RunLength = 64;

// Selects with bits, of which the compiler makes vector code.
template <class T>
void mapRun(T* pixels, int count, Knots knots) {
  T before[RunLength];
  for (int i = 0; i < count; ++i) before[i] = load(pixels + i);
  forEachLine<T>(knots, [&](Line<T> line) {
    for (int i = 0; i < count; ++i) {
      const T mapped = -T(line.holds(before[i]));
      store(pixels + i, T((line(before[i]) & mapped) | (load(pixels + i) & ~mapped)));
    }
  });
}

template <class T>
void mapDirectly(Image<T> image, Knots knots) {
  for (int y = 0; y < image.height; ++y)
    for (int x = 0; x < image.width; x += RunLength) mapRun(image[y] + x, std::min(RunLength, image.width - x), knots);
}

// Every line is tried on every pixel, and is set up anew for every row.
bool isMappedSoonerThanTable(ImageSize size, int levelCount) {
  constexpr int mostTries = 32768, triesPerRow = 32;
  return (SafeSize(size.width) + triesPerRow) * size.height * (levelCount - 1) <= mostTries;
}

template <class T>
Status mapAlongLines(Image<T> image, Knots knots) {
  const auto [values, levels, count] = knots;
  if (const Status status = checkWithLevels(image, values && levels, count, StatusBadLutLevels)) return status;
  const DefaultArithmetic arithmetic;
  if constexpr (sizeof(T) > 1) {
    if (isMappedSoonerThanTable(image.size(), count)) {
      mapDirectly(image, knots);
      return StatusOk;
    }
  }
  return mapThroughTable(image, knots);
}

}  // namespace

Status LUT_Linear_8u_C1IR(uint8_t* pSrcDst, int32_t srcDstStep, ImageSize roiSize, const int32_t* pValues,
                          const int32_t* pLevels, int32_t nLevels) {
  return mapAlongLines<uint8_t>({pSrcDst, srcDstStep, roiSize}, {pValues, pLevels, nLevels});
}

Status LUT_Linear_16u_C1IR(uint16_t* pSrcDst, int32_t srcDstStep, ImageSize roiSize, const int32_t* pValues,
                           const int32_t* pLevels, int32_t nLevels) {
  return mapAlongLines<uint16_t>({pSrcDst, srcDstStep, roiSize}, {pValues, pLevels, nLevels});
}

Status LUT_Linear_16s_C1IR(int16_t* pSrcDst, int32_t srcDstStep, ImageSize roiSize, const int32_t* pValues,
                           const int32_t* pLevels, int32_t nLevels) {
  return mapAlongLines<int16_t>({pSrcDst, srcDstStep, roiSize}, {pValues, pLevels, nLevels});
}

}  // namespace tessel::VARIANT
