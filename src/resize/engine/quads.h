// Transposition: from rows to vectors that hold the same sample of several rows, and back. A horizontal filter then
// has one weight for all lanes, and needs no sum across them.
//
// A quad is four neighbouring samples of a row. The quads of four rows are transposed at a time; in vectors of eight
// lanes, the upper half does the same for four more rows.
#pragma once
#include "core/packing.h"

namespace tessel::VARIANT::resize {

constexpr int Quad = 4;

// Four samples from `low`, and four from `high` if there are lanes for them.
template <SeveralLanes V, class T>
inline V loadQuads(const T* low, const T* high) {
  constexpr int bytes = Quad * sizeof(T);
  if constexpr (lanesOf<V> == Quad) {
    return widened<ElementOf<V>, Quad>(low);
  } else {
    const __m128i a = loadLowest<bytes>(low), b = loadLowest<bytes>(high);
    if constexpr (std::is_same_v<T, ElementOf<V>>) return V(_mm256_setr_m128i(a, b));
    else if constexpr (sizeof(T) == 2) return converted<ElementOf<V>>(extended<T, 2 * Quad>(_mm_unpacklo_epi64(a, b)));
    else return converted<ElementOf<V>>(extended<T, 2 * Quad>(_mm_unpacklo_epi32(a, b)));
  }
}

// The lower (0) or upper (1) 16 bytes. A vector of no more is its own lower half.
template <int half, SeveralLanes V>
inline auto halfOf(V v) {
  using Half = Vector<ElementOf<V>, 16 / sizeof(ElementOf<V>)>;
  if constexpr (sizeof(V) == 16) return Half(v);
  else if constexpr (half == 0) return Half(_mm256_castps256_ps128(__m256(v)));
  else return Half(_mm256_extractf128_ps(__m256(v), 1));
}

template <SeveralLanes V>
inline void storeQuads(ElementOf<V>* low, ElementOf<V>* high, V quads) {
  store(low, halfOf<0>(quads));
  if constexpr (Quad < lanesOf<V>) store(high, halfOf<1>(quads));
}

// For every 16 bytes: the four vectors hold quads one after the other, and v[r] becomes element r of all of these.
template <SeveralLanes V>
inline void transposeQuads(V* v) {
  for (int quads = 16 / sizeof(ElementOf<V>); quads > 1; quads /= 2) {
    const V a = v[0], b = v[1], c = v[2], d = v[3];
    v[0] = interleaved<0>(a, c);
    v[1] = interleaved<1>(a, c);
    v[2] = interleaved<0>(b, d);
    v[3] = interleaved<1>(b, d);
  }
}

// Lane r of samples[i] becomes sample i of rowAt(r), for four samples.
template <class V, class RowAt>
inline void loadAcross(RowAt rowAt, V* samples) {
  if constexpr (SeveralLanes<V>) {
    for (int r = 0; r < Quad; ++r) samples[r] = loadQuads<V>(rowAt(r), rowAt(r + lanesOf<V> - Quad));
    transposeQuads(samples);
  } else {
    for (int i = 0; i < Quad; ++i) samples[i] = V(load(rowAt(0) + i));
  }
}

// The other way, to rows that lie `pitch` elements apart. It spoils the samples.
template <class V>
inline void storeAcross(V* samples, ElementOf<V>* rows, int pitch) {
  if constexpr (SeveralLanes<V>) {
    transposeQuads(samples);
    for (int r = 0; r < Quad; ++r) storeQuads(rows + r * pitch, rows + (r + lanesOf<V> - Quad) * pitch, samples[r]);
  } else {
    for (int i = 0; i < Quad; ++i) rows[i] = samples[i];
  }
}

}  // namespace tessel::VARIANT::resize
