// Short lists are sorted in registers. Two sorted ones, back to back, make a valley: values that fall and then rise.
// A valley is sorted by halving it again and again, three times in each pass over its memory.
#include "filter/median/lists.h"

#include "filter/median/network.h"

namespace tessel::VARIANT::medians {
namespace {

constexpr int LongestShortList = 16;
constexpr int HalvingsInAPass = 3, MostParts = 1 << HalvingsInAPass;

template <int count>
void storeFew(Lanes* first, int distance, const Few<Lanes, count>& values) {
  for (int i = 0; i < count; ++i) first[i * distance] = values.at[i];
}

template <int count>
struct SortShortList {
  [[gnu::flatten]] static void run(const int16_t* pixels, Lanes* out, int vectors) {
    for (int i = 0; i < vectors; ++i)
      storeFew(out + i, vectors, sorted(loadFew<Lanes, count>(pixels + i * LaneCount, sizeof(int16_t))));
  }
};

// One pass over so many valleys in a row, each of which is cut into parts that lie `distance` vectors apart. The first
// `vectors` of each part are put in order with those at the same place in the other parts.
template <int parts>
struct OrderParts {
  [[gnu::flatten]] static void run(Lanes* first, int distance, int vectors, int valleys) {
    for (; valleys > 0; --valleys, first += parts * distance)
      for (Lanes* at = first; at != first + vectors; ++at)
        storeFew(at, distance, through<sortingValley(parts)>(loadFew<Lanes, parts>(at, distance * sizeof(Lanes))));
  }
};

// The kernel for a count from 1 to `most`.
template <template <int> class Kernel, int most>
auto kernelFor(int count) {
  return withIndices<most>([count]<int... i>() {
    static constexpr decltype(&Kernel<1>::run) kernels[] = {Kernel<i + 1>::run...};
    return kernels[count - 1];
  });
}

}  // namespace

void Lists::sort(const int16_t* pixels, int count, Lanes* out, Lanes* spare) const {
  if (count <= LongestShortList) return kernelFor<SortShortList, LongestShortList>(count)(pixels, out, vectors_);
  const int front = frontHalf(count);
  const int backAt = front * vectors_;
  sort(pixels, front, spare, out);
  sort(pixels + front, count - front, spare + backAt, out + backAt);
  merge({spare, front}, {spare + backAt, count - front}, 0, out);
}

// The first list falls, the second one rises. Where they overlap by `dropped` entries, of which the greater ones stay,
// they lose their least values.
List Lists::merge(List a, List b, int dropped, Lanes* out) const {
  const int vectors = vectors_;
  const int kept = a.count + b.count - 2 * dropped;
  const int riseBegins = (a.count - dropped) * vectors;
  const int fallEnds = a.count * vectors;
  const int riseEnds = (kept + dropped) * vectors;

  // The entries backwards, the vectors of each forwards.
  const auto fall = [=](int i) { return a.entries[(fallEnds - 1 - i) ^ (vectors - 1)]; };
  const auto rise = [=](int i) { return b.entries[i - riseBegins]; };
#pragma GCC unroll 4
  for (int i = 0; i < riseBegins; ++i) out[i] = fall(i);
#pragma GCC unroll 4
  for (int i = riseBegins; i < fallEnds; ++i) out[i] = greater(fall(i), rise(i));
#pragma GCC unroll 4
  for (int i = fallEnds; i < riseEnds; ++i) out[i] = rise(i);

  sortValley(out, kept + dropped, kept);
  return {out, kept};
}

void Lists::sortValley(Lanes* entries, int count, int wanted) const {
  // While the front half holds all that is wanted, the back half need not be written.
  while (frontHalf(count) >= wanted) {
    const int front = frontHalf(count);
    const Lanes* const back = entries + front * vectors_;
    const int backVectors = (count - front) * vectors_;
#pragma GCC unroll 4
    for (int i = 0; i < backVectors; ++i) entries[i] = lesser(entries[i], back[i]);
    count = front;
  }

  // After a pass, each part is a valley of its own. Those behind the wanted entries are left alone.
  const int passes = std::countr_zero(unsigned(frontHalf(count))) / HalvingsInAPass + 1;
  for (int pass = passes - 1; pass >= 0; --pass) {
    const int partBits = pass * HalvingsInAPass, part = 1 << partBits;
    orderParts(entries, count, partBits);
    count = std::min(count, (wanted + part - 1) & -part);
  }
}

void Lists::orderParts(Lanes* entries, int count, int partBits) const {
  const int distance = vectors_ << partBits;
  const int wholeParts = count >> partBits;
  const int valleys = wholeParts / MostParts;
  if (valleys > 0) OrderParts<MostParts>::run(entries, distance, distance, valleys);

  // The last valley may have fewer parts, and behind them the rest of one.
  Lanes* const last = entries + valleys * MostParts * distance;
  const int parts = wholeParts % MostParts;
  const int rest = count * vectors_ - wholeParts * distance;
  if (parts > 0 && rest > 0) kernelFor<OrderParts, MostParts>(parts + 1)(last, distance, rest, 1);
  if (parts > 1) kernelFor<OrderParts, MostParts>(parts)(last + rest, distance, distance - rest, 1);
}

// The same selection as that for two lists in registers.
void Lists::middle(List longer, List shorter, int16_t* pixels) const {
  const int vectors = vectors_;
  const int end = shorter.count * vectors;
  for (int i = 0; i < vectors; ++i) {
    Lanes least = longer.entries[end + i];
    for (int k = 0; k < end; k += vectors)
      least = lesser(least, greater(longer.entries[end - vectors - k + i], shorter.entries[k + i]));
    store(pixels + i * LaneCount, least);
  }
}

}  // namespace tessel::VARIANT::medians
