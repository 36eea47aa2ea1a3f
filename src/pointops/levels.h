// Levels cut the values of pixels into ranges. A range includes its first level and excludes the next one.
#pragma once
#include <bit>

#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT::pointops {

// The checks of an operation on one image, two arrays and a number of levels. Rows may overlap.
template <class T>
Status checkWithLevels(Image<T> image, bool arraysGiven, int count, Status tooFewLevels) {
  if (const Status status = checkArguments(image.first && arraysGiven, image.size(), image.step > 0)) return status;
  return count < 2 ? tooFewLevels : StatusOk;
}

// Whether no level is below the one before, and none is a NaN. Equal levels make empty ranges, which a search skips.
template <class Level>
bool areSorted(const Level* levels, int count) {
  for (int k = 1; k < count; ++k)
    if (!(levels[k - 1] <= levels[k])) return false;
  return true;
}

// A sample's rank is the number of levels that are not above it: 0 for a NaN. The levels must be sorted.
// All samples take each step of the search together, so that none waits for its level to load, and nothing branches.
template <class Level>
void searchRanks(const Level* levels, int count, const Level* samples, int sampleCount, int32_t* __restrict ranks) {
  constexpr int mostStretches = hasVectors ? 2 * lanes<int32_t> : 1;
  const int stretch = std::bit_ceil(uint32_t((count - 1) / mostStretches + 1));
  const int undecided = std::min(stretch - 1, count);

  // While all samples meet the same level, whole vectors of them do. That finds the stretch of levels that each is in.
  for (int i = 0; i < sampleCount; ++i) ranks[i] = 0;
  for (int passed = stretch; passed <= count; passed += stretch) {
    const Level level = levels[passed - 1];
    const int rank = std::min(passed, count - undecided);  // the last stretch overlaps the one before
    for (int i = 0; i < sampleCount; ++i) ranks[i] = level <= load(samples + i) ? rank : ranks[i];
  }

  for (int left = undecided; left > 0; left /= 2) {
    const int half = left - left / 2;
    for (int i = 0; i < sampleCount; ++i) ranks[i] += half & -(levels[ranks[i] + half - 1] <= load(samples + i));
  }
}

}  // namespace tessel::VARIANT::pointops
