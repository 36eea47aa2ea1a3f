// Sorting and selecting among a few values by comparisons that are fixed at compile time. Nothing branches, so the
// values may be vectors, whose lanes are sorted side by side. What a caller does not use of a result is not computed.
#pragma once
#include <bit>
#include <utility>

#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT::medians {

template <class V>
inline void order(V& low, V& high) {
  const V least = lesser(low, high);
  high = greater(low, high);
  low = least;
}

// Values that are meant to stay in registers.
template <class V, int count>
struct Few {
  V at[count];
};

// So many values or vectors, each `distance` bytes behind the one before.
template <class V, int count>
inline Few<V, count> loadFew(const void* first, size_t distance) {
  return withIndices<count>([=]<int... i>() {
    return Few<V, count>{inRegister(load<V>(advanced(first, i * distance)))...};
  });
}

// ---- Networks ----

// Where two or more values are halved: at the greatest power of two that leaves some behind it.
constexpr int frontHalf(int count) { return std::bit_floor(unsigned(count - 1)); }

// Values lie on numbered wires. Pairs of wires are put in order, one pair after another.
struct Network {
  struct Wires {
    int8_t at[20] = {};  // as many as four rows of five need
    int count = 0;

    static constexpr Wires range(int first, int count) {
      Wires wires;
      for (int i = 0; i < count; ++i) wires.add(first + i);
      return wires;
    }
    constexpr Wires everyOther(int first) const {
      Wires wires;
      for (int i = first; i < count; i += 2) wires.add(at[i]);
      return wires;
    }
    constexpr void add(int wire) { at[count++] = int8_t(wire); }
  };

  struct Pair {
    int8_t low, high;
  };

  Pair pairs[64] = {};  // as many as sorting 16 values needs
  int size = 0;
  Wires ascending;  // where the values lie in the end

  constexpr void add(int low, int high) { pairs[size++] = {int8_t(low), int8_t(high)}; }

  // The odd-even merge: once the even and the odd places of both lists are merged by themselves, no value is more than
  // one place from where it belongs. Depth first, it works on few values at a time, which suits few registers.
  constexpr Wires merge(const Wires& a, const Wires& b) {
    if (a.count == 0 || b.count == 0) return a.count ? a : b;
    if (a.count == 1 && b.count == 1) {
      add(a.at[0], b.at[0]);
      return {{a.at[0], b.at[0]}, 2};
    }
    const Wires even = merge(a.everyOther(0), b.everyOther(0));
    const Wires odd = merge(a.everyOther(1), b.everyOther(1));
    Wires all;
    for (int i = 0; i < even.count; ++i) {
      all.add(even.at[i]);
      if (i < odd.count) all.add(odd.at[i]);
      if (i < odd.count && i + 1 < even.count) add(odd.at[i], even.at[i + 1]);
    }
    return all;
  }

  constexpr Wires sort(int first, int count) {
    if (count == 1) return Wires::range(first, 1);
    const int half = (count + 1) / 2;
    const Wires front = sort(first, half);
    return merge(front, sort(first + half, count - half));
  }

  // Ordering a valley's halves place by place, their halves and so on sorts it. Up to the next power of two it is
  // thought to go on with values that are greater than all others, and never move.
  constexpr void sortValley(int first, int count) {
    if (count == 1) return;
    const int half = frontHalf(count);
    for (int i = first; i < first + count - half; ++i) add(i, i + half);
    sortValley(first, half);
    sortValley(first + half, count - half);
  }
};

constexpr Network sorting(int count) {
  Network network;
  network.ascending = network.sort(0, count);
  return network;
}

// For two sorted lists, one behind the other.
constexpr Network merging(int front, int back) {
  Network network;
  network.ascending = network.merge(Network::Wires::range(0, front), Network::Wires::range(front, back));
  return network;
}

// For a valley: values that fall and then rise.
constexpr Network sortingValley(int count) {
  Network network{.ascending = Network::Wires::range(0, count)};
  network.sortValley(0, count);
  return network;
}

// The values in ascending order, without the `dropped` least and the `dropped` greatest.
template <Network network, int dropped = 0, class V, int count>
inline auto through(Few<V, count> values) {
  withIndices<network.size>([&]<int... i>() {
    (order(values.at[network.pairs[i].low], values.at[network.pairs[i].high]), ...);
  });

  return withIndices<count - 2 * dropped>([&]<int... i>() {
    return Few<V, sizeof...(i)>{values.at[network.ascending.at[dropped + i]]...};
  });
}

template <class V, int count>
inline Few<V, count> sorted(const Few<V, count>& values) {
  return through<sorting(count)>(values);
}

template <int dropped = 0, class V, int count>
inline auto merged(const Few<V, count>& a, const Few<V, count>& b) {
  return withIndices<count>([&]<int... i>() {
    return through<merging(count, count), dropped>(Few<V, 2 * count>{a.at[i]..., b.at[i]...});
  });
}

// ---- Medians ----

template <class V>
inline V middle(V a, V b, V c) {
  return lesser(greater(a, b), greater(lesser(a, b), c));
}

template <class V, int count>
inline V middle(const Few<V, count>& values) {
  return through<sorting(count), count / 2>(values).at[0];
}

// The least and the greatest of four cannot be the median of five.
template <class V>
inline V middle(Few<V, 5> values) {
  auto& [a, b, c, d, e] = values.at;
  order(a, b);
  order(c, d);
  return middle(greater(a, c), lesser(b, d), e);
}

// Of three sorted lists of three.
template <class V>
inline V middle(const Few<V, 3>& a, const Few<V, 3>& b, const Few<V, 3>& c) {
  return middle(greater(greater(a.at[0], b.at[0]), c.at[0]), middle(a.at[1], b.at[1], c.at[1]),
                lesser(lesser(a.at[2], b.at[2]), c.at[2]));
}

// Of two sorted lists. Take count + 1 values from their fronts, in every way: the greatest of them is never below the
// median, and for one of the ways it is the median.
template <class V, int count>
inline V middle(const Few<V, count + 1>& longer, const Few<V, count>& shorter) {
  V least = longer.at[count];
  for (int i = 0; i < count; ++i) least = lesser(least, greater(longer.at[count - 1 - i], shorter.at[i]));
  return least;
}

}  // namespace tessel::VARIANT::medians
