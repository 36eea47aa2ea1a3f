// The element-wise maximum or minimum of several rows, called their join. Morphology and the maximum filter are made of
// nothing else: the extreme of a window that slides along a row is the join of shifted copies of that row.
#pragma once
#include "core/vector.h"

namespace tessel::VARIANT::morphology {

// The order of the operands decides between zeros of both signs, and against a NaN. Callers can see that.
struct Max {
  template <class V>
  static V of(V a, V b) {
    return undecidedMaximumIsFirst ? greater(b, a) : greater(a, b);
  }
};

struct Min {
  template <class V>
  static V of(V a, V b) {
    return lesser(a, b);
  }
};

// The length of the parts from which a long window is best joined.
constexpr int quarterOf(int length) { return (length - 1) / 4 + 1; }

// to[x] is the extreme of first[x] and all others[x], taken in this order. One of two rows may be `to` itself.
template <class Extreme, class T, class... Others>
inline void join(T* to, int count, const T* first, const Others*... others) {
  forEachVector<T>(count, [=]<class V>(int x) {
    V extreme = load<V>(first + x);
    ((extreme = Extreme::of(extreme, load<V>(others + x))), ...);
    store(to + x, extreme);
  });
}

// The same for a list of rows, none of which is `to`.
using JoinRows = void(const void* const* rows, int rowCount, void* to, int count);

// Each count of rows up to this has a loop of its own. The addresses of more would find no registers.
constexpr int FewRows = 5;

template <class Extreme, class T, int... r>
void joinFewRows(const void* const* rows, int, void* to, int count) {
  join<Extreme>(static_cast<T*>(to), count, static_cast<const T*>(rows[r])...);
}

// So many vectors side by side share the work of going through the list.
template <class Extreme, class V, int vectors, class T>
inline void joinVectorsAt(int x, const void* const* rows, int rowCount, T* to) {
  constexpr int n = lanesOf<V>;
  V extremes[vectors];
  for (int i = 0; i < vectors; ++i) extremes[i] = load<V>(static_cast<const T*>(rows[0]) + x + i * n);
  for (int r = 1; r < rowCount; ++r) {
    const T* const row = static_cast<const T*>(rows[r]) + x;
    for (int i = 0; i < vectors; ++i) extremes[i] = Extreme::of(extremes[i], load<V>(row + i * n));
  }
  for (int i = 0; i < vectors; ++i) store(to + x + i * n, extremes[i]);
}

template <class Extreme, class T>
void joinManyRows(const void* const* rows, int rowCount, void* result, int count) {
  T* const to = static_cast<T*>(result);
  constexpr int vectors = 4, stride = vectors * lanes<T>;
  if (count < stride)
    return forEachVector<T>(count, [=]<class V>(int x) { joinVectorsAt<Extreme, V, 1>(x, rows, rowCount, to); });
  forEachPart(count, stride, [=](int x) { joinVectorsAt<Extreme, Vector<T>, vectors>(x, rows, rowCount, to); });
}

// The kernels for one kind of element and of extreme.
struct RowJoiner {
  JoinRows* byRowCount[FewRows + 1];

  void operator()(const void* const* rows, int rowCount, void* to, int count) const {
    byRowCount[std::min(rowCount - 1, FewRows)](rows, rowCount, to, count);
  }
};

template <class Extreme, class T>
constexpr RowJoiner joinRows{{joinFewRows<Extreme, T, 0>, joinFewRows<Extreme, T, 0, 1>,
                              joinFewRows<Extreme, T, 0, 1, 2>, joinFewRows<Extreme, T, 0, 1, 2, 3>,
                              joinFewRows<Extreme, T, 0, 1, 2, 3, 4>, joinManyRows<Extreme, T>}};

}  // namespace tessel::VARIANT::morphology
