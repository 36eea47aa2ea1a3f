// Vectors as wide as the variant's registers. A vector of one lane is the plain number, and all that is here takes that
// too: one kernel serves processors with and without vectors, and the ends of rows.
#pragma once
#include <immintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "core/loops.h"

namespace tessel::VARIANT {

// ---- Types ----

// How many elements fill a register. With AVX, but without AVX2, floating-point registers are the wider ones.
template <class T>
constexpr int lanes = std::max<int>(1,
                                    (std::is_floating_point_v<T> ? floatVectorBytes : integerVectorBytes) / sizeof(T));

template <class T, int n>
struct VectorType {
  typedef T type __attribute__((vector_size(n * sizeof(T))));
};
template <class T>
struct VectorType<T, 1> {
  using type = T;
};

template <class T, int n = lanes<T>>
using Vector = typename VectorType<T, n>::type;

template <class V>
concept SeveralLanes = !std::is_class_v<V> && !std::is_pointer_v<V> && requires(V v) {
  v[0];
};

template <class V>
struct ElementType {
  using type = V;
};
template <SeveralLanes V>
struct ElementType<V> {
  using type = std::remove_cvref_t<decltype(std::declval<V>()[0])>;
};

template <class V>
using ElementOf = typename ElementType<V>::type;

template <class V>
constexpr int lanesOf = sizeof(V) / sizeof(ElementOf<V>);

// As many lanes of another element.
template <class T, class V>
using LanesLike = Vector<T, lanesOf<V>>;

// What comparing two such vectors yields.
template <class V>
using Truths = decltype(V{} < V{});

// What an element of that size is to whoever only moves it. The x87 unit would change signalling NaNs on their way.
template <class T>
using BitsOf = std::conditional_t<
    sizeof(T) == 1, uint8_t,
    std::conditional_t<sizeof(T) == 2, uint16_t, std::conditional_t<sizeof(T) == 4, uint32_t, uint64_t>>>;

// ---- Memory, at any address ----

// Copied bytes would do, but they are a detour for the x87 unit.
template <class V>
struct Unaligned {
  typedef V type __attribute__((aligned(1), may_alias));
};

template <class V>
inline V load(const void* from) {
  return *static_cast<const typename Unaligned<V>::type*>(from);
}
template <class T>
inline T load(const T* from) {
  return load<T>(static_cast<const void*>(from));
}

template <class V>
inline void storeAs(void* to, std::type_identity_t<V> value) {
  *static_cast<typename Unaligned<V>::type*>(to) = value;
}
template <class T>
inline void store(T* to, std::type_identity_t<T> value) {
  storeAs<T>(to, value);
}
template <SeveralLanes V>
inline void store(void* to, V vector) {
  storeAs<V>(to, vector);
}

// Keeps the compiler from reading a vector anew for each of its uses: reads are scarcer than arithmetic.
template <class V>
inline V inRegister(V v) {
  if constexpr (SeveralLanes<V>) asm("" : "+x"(v));
  return v;
}

// Covers so many elements with calls of step.operator()<V>(x), each for the lanes of V from element x on. The last
// vector overlaps the one before it, so a step must bear being done twice. Short rows take narrower vectors, or none.
template <class T, int n = lanes<T>, class Step>
[[gnu::always_inline]] inline void forEachVector(int count, Step step) {
  if (count >= n) {
#pragma GCC unroll 2
    for (int x = 0; x < count - n; x += n) step.template operator()<Vector<T, n>>(x);
    step.template operator()<Vector<T, n>>(count - n);
  } else if constexpr (n > 1) {
    forEachVector<T, (n * sizeof(T) > 16 ? n / 2 : 1)>(count, step);
  }
}

// ---- Lane by lane ----

// The same value in all lanes. Adding it to zero would be work for the processor: that turns -0 into 0.
template <class V>
inline V spread(ElementOf<V> value) {
  return V(value - V{});
}

// As a cast converts each: toward zero, without saturation.
template <class To, class V>
inline LanesLike<To, V> converted(V v) {
  if constexpr (SeveralLanes<V>) return __builtin_convertvector(v, LanesLike<To, V>);
  else return To(v);
}

// Where neither is, because they are equal or one is a NaN, both yield b: as the instructions do.
template <class V>
inline V lesser(V a, V b) {
  return a < b ? a : b;
}
template <class V>
inline V greater(V a, V b) {
  return a > b ? a : b;
}

template <class V>
inline V withSignOf(V sign, std::type_identity_t<V> magnitude) {
  if constexpr (SeveralLanes<V>) {
    using Bits = LanesLike<BitsOf<ElementOf<V>>, V>;
    const Bits signBit = Bits(-V{});
    return V((Bits(magnitude) & ~signBit) | (Bits(sign) & signBit));
  } else {
    return std::copysign(magnitude, sign);
  }
}

template <class V>
inline V withoutSign(V v) {
  return withSignOf(V{}, v);
}

// A NaN stays one.
template <class V>
inline V clamped(V v, ElementOf<V> low, ElementOf<V> high) {
  return lesser(spread<V>(high), greater(spread<V>(low), v));
}

// Hides a constant from the compiler, which makes branches or selections of limits that it knows, where single
// instructions would do.
template <class T>
inline T hidden(T constant) {
  asm("" : "+m"(constant));
  return constant;
}

// a * b + c, rounded once where the variant fuses them. The compiler never does that by itself.
template <class V>
inline V multiplyAdd(V a, V b, V c) {
  constexpr bool single = std::is_same_v<ElementOf<V>, float>;
  if constexpr (!fusesMultiplyAdd || std::is_integral_v<ElementOf<V>>) return a * b + c;
  else if constexpr (sizeof(V) == 32 && single) return _mm256_fmadd_ps(a, b, c);
  else if constexpr (sizeof(V) == 32) return _mm256_fmadd_pd(a, b, c);
  else if constexpr (sizeof(V) == 16 && single) return _mm_fmadd_ps(a, b, c);
  else if constexpr (sizeof(V) == 16) return _mm_fmadd_pd(a, b, c);
  else if constexpr (single) return __builtin_fmaf(a, b, c);
  else return __builtin_fma(a, b, c);
}

template <class V>
inline V squareRoot(V v) {
  constexpr bool single = std::is_same_v<ElementOf<V>, float>;
  if constexpr (sizeof(V) == 32 && single) return _mm256_sqrt_ps(v);
  else if constexpr (sizeof(V) == 32) return _mm256_sqrt_pd(v);
  else if constexpr (sizeof(V) == 16 && single) return _mm_sqrt_ps(v);
  else if constexpr (sizeof(V) == 16) return _mm_sqrt_pd(v);
  else return std::sqrt(v);
}

// ---- Across lanes ----

// Whether a comparison came out true in any lane.
template <class V>
inline bool any(V truths) {
  if constexpr (sizeof(V) == 32) return !_mm256_testz_si256(__m256i(truths), __m256i(truths));
  else if constexpr (sizeof(V) == 16) return _mm_movemask_epi8(__m128i(truths));
  else return truths;
}

// Lane j of the result is lane pick(j) of a and b in a row. The pick is a lambda that captures nothing.
template <SeveralLanes V, class Pick>
inline V shuffle(V a, V b, Pick) {
  return withIndices<lanesOf<V>>([&]<int... j>() { return V(__builtin_shufflevector(a, b, Pick{}(j)...)); });
}

// The lanes of a and b by turns: from the lower halves (0) or the upper ones (1) of every 16 bytes.
template <int half, SeveralLanes V>
inline V interleaved(V a, V b) {
  constexpr int n = lanesOf<V>, group = 16 / sizeof(ElementOf<V>);
  return shuffle(a, b, [](int j) { return j / group * group + half * group / 2 + j % group / 2 + j % 2 * n; });
}

// Turns as many vectors as each has lanes over their diagonal: squares of growing side change places.
template <int side = 1, class V>
inline void transpose(V* rows) {
  constexpr int n = lanesOf<V>;
  if constexpr (side < n) {
    for (int i = 0; i < n; ++i) {
      if (i & side) continue;
      const V a = rows[i], b = rows[i + side];
      rows[i] = shuffle(a, b, [](int j) { return j & side ? n + j - side : j; });
      rows[i + side] = shuffle(a, b, [](int j) { return j & side ? n + j : j + side; });
    }
    transpose<2 * side>(rows);
  }
}

}  // namespace tessel::VARIANT
