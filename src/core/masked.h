// Copies and fills of the pixels whose byte in a mask is not zero. The others may be read and written back as they are.
#pragma once
#include "core/image.h"
#include "core/vector.h"

namespace tessel::VARIANT {
namespace masked {

// So many pixels have one vector of mask bytes, and fill as many vectors as each has bytes.
constexpr int Group = lanes<uint8_t>;

// From a truth for each pixel of a group, one for each byte in that part of the group.
template <int pixelBytes, int part, class V>
inline V truthsOfBytes(V ofPixels) {
  constexpr auto pixelOf = [](int byte) { return (part * Group + byte) / pixelBytes; };
  if constexpr (pixelBytes == 1 || variant >= VariantSsse3) {
    return shuffle(ofPixels, ofPixels, pixelOf);
  } else {  // bytes cannot be shuffled: each finds its own among the bits of eight pixels
    const V ownBit = withIndices<Group>([&]<int... byte>() { return V{int8_t(1 << (pixelOf(byte) - pixelOf(0)))...}; });
    const uint8_t bits = uint8_t(_mm_movemask_epi8(__m128i(ofPixels)) >> pixelOf(0));
    return (V(spread<Vector<uint32_t>>(bits * 0x01010101u)) & ownBit) == ownBit;
  }
}

template <int pixelBytes, int part = 0, class V>
inline void blendGroup(const uint8_t* from, uint8_t* to, V keptPixels) {
  if constexpr (part < pixelBytes) {
    const V kept = truthsOfBytes<pixelBytes, part>(keptPixels);
    store(to, (load<V>(to) & kept) | (load<V>(from) & ~kept));
    blendGroup<pixelBytes, part + 1>(from + Group, to + Group, keptPixels);
  }
}

// The source moves on by so many bytes for each pixel.
template <int pixelBytes, int sourceStep>
void setWhere(const uint8_t* mask, const uint8_t* from, uint8_t* to, size_t count) {
  if constexpr (hasVectors) {
    const auto setGroup = [=](size_t x) {
      const auto selected = load<Vector<int8_t>>(mask + x);
      if (any(selected != 0)) blendGroup<pixelBytes>(from + x * sourceStep, to + x * pixelBytes, selected == 0);
    };
    if (count >= Group) return forEachPart(count, Group, setGroup);
  }
  for (size_t x = 0; x < count; ++x) {
    uint8_t discarded[pixelBytes];
    uint8_t* const targets[] = {discarded, to + x * pixelBytes};  // a branch would often be mispredicted
    std::memcpy(targets[mask[x] != 0], from + x * sourceStep, pixelBytes);
  }
}

template <class T, class Pixel>
void copy(const T* src, T* dst, int32_t count, const uint8_t* mask) {
  constexpr int pixelBytes = Pixel::samples * sizeof(T);
  setWhere<pixelBytes, pixelBytes>(mask, reinterpret_cast<const uint8_t*>(src), reinterpret_cast<uint8_t*>(dst), count);
}

// The value is one pixel.
template <class T, class Pixel>
void set(const T* value, T* dst, int32_t count, const uint8_t* mask) {
  constexpr int pixelBytes = Pixel::samples * sizeof(T);
  uint8_t repeated[Group * pixelBytes];
  for (int i = 0; i < Group; ++i) std::memcpy(repeated + i * pixelBytes, value, pixelBytes);
  setWhere<pixelBytes, 0>(mask, repeated, reinterpret_cast<uint8_t*>(dst), count);
}

}  // namespace masked

constexpr auto MaskedCopyKernel_8u_C1 = masked::copy<uint8_t, C1>;
constexpr auto MaskedCopyKernel_8u_C3 = masked::copy<uint8_t, C3>;
constexpr auto MaskedCopyKernel_16u_C1 = masked::copy<uint16_t, C1>;
constexpr auto MaskedCopyKernel_16u_C3 = masked::copy<uint16_t, C3>;
constexpr auto MaskedCopyKernel_32s_C1 = masked::copy<int32_t, C1>;
constexpr auto MaskedCopyKernel_32s_C3 = masked::copy<int32_t, C3>;

constexpr auto MaskedSetKernel_8u_C1 = masked::set<uint8_t, C1>;
constexpr auto MaskedSetKernel_8u_C3 = masked::set<uint8_t, C3>;
constexpr auto MaskedSetKernel_16u_C1 = masked::set<uint16_t, C1>;
constexpr auto MaskedSetKernel_16u_C3 = masked::set<uint16_t, C3>;
constexpr auto MaskedSetKernel_32s_C1 = masked::set<int32_t, C1>;
constexpr auto MaskedSetKernel_32s_C3 = masked::set<int32_t, C3>;

}  // namespace tessel::VARIANT
