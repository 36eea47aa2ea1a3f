// The one loop behind all copies and fills, and the rule by which it bypasses the caches.
#include "core/copy.h"
#include "core/fill.h"
#include "core/runtime/processor.h"
#include "core/vector.h"

namespace tessel::VARIANT {
namespace {

// The most that one instruction moves.
using Chunk = Vector<uint32_t, std::max(1, floatVectorBytes / 4)>;
constexpr size_t ChunkBytes = sizeof(Chunk);

// What would push all else out of the largest cache, and then itself, had better not enter it.
bool isWorthStreaming(uint64_t bytesTouched) {
  constexpr uint64_t leastStreamed = 1 << 20;
  if (!hasVectors || bytesTouched <= leastStreamed) return false;
  const uint32_t cacheSize = GetCacheSize();
  return cacheSize && bytesTouched > cacheSize;
}

template <bool streams, class V>
void storeAligned(std::byte* to, V chunk) {
  if constexpr (streams && sizeof(V) == 32) _mm256_stream_si256(reinterpret_cast<__m256i*>(to), __m256i(chunk));
  else if constexpr (streams && sizeof(V) == 16) _mm_stream_si128(reinterpret_cast<__m128i*>(to), __m128i(chunk));
  else storeAs<V>(to, chunk);
}

// Fewer than 2 * most bytes: a piece from each end, which may overlap.
template <size_t most>
void copyFew(const std::byte* from, std::byte* to, size_t bytes) {
  if (bytes >= most) {
    std::memcpy(to, from, most);
    std::memcpy(to + bytes - most, from + bytes - most, most);
  } else if constexpr (most > 1) {
    copyFew<most / 2>(from, to, bytes);
  }
}

// sourceOf(i) points to a chunk of what belongs at byte i. The first and the last chunk overlap the aligned ones.
template <bool streams, class Source>
void writeRow(std::byte* to, size_t bytes, Source sourceOf) {
  if (bytes < ChunkBytes) return copyFew<ChunkBytes / 2>(sourceOf(0), to, bytes);
  const size_t last = bytes - ChunkBytes;
  storeAs<Chunk>(to, load<Chunk>(sourceOf(0)));
#pragma GCC unroll 4
  for (size_t i = ChunkBytes - reinterpret_cast<uintptr_t>(to) % ChunkBytes; i < last; i += ChunkBytes)
    storeAligned<streams>(to + i, load<Chunk>(sourceOf(i)));
  storeAs<Chunk>(to + last, load<Chunk>(sourceOf(last)));
}

// sourceOf(y, i) is for byte i of row y. A copy touches two images, a fill one.
template <int images, class Source>
void writeRows(Rows<std::byte> to, size_t bytes, int height, Source sourceOf) {
  const auto write = [&](auto streams) {
    for (int y = 0; y < height; ++y) writeRow<streams>(to[y], bytes, [&](size_t i) { return sourceOf(y, i); });
  };
  if (!isWorthStreaming(uint64_t(bytes) * height * images)) return write(std::false_type());
  write(std::true_type());
  if constexpr (hasVectors) _mm_sfence();
}

}  // namespace

void copyByteRows(Rows<const std::byte> from, Rows<std::byte> to, size_t bytes, int height) {
  if (size_t(from.step) == bytes && size_t(to.step) == bytes) bytes *= std::exchange(height, 1);
  writeRows<2>(to, bytes, height, [from](int y, size_t i) { return from[y] + i; });
}

void copyBytes(const void* from, void* to, size_t bytes) {
  writeRows<2>({static_cast<std::byte*>(to), 0}, bytes, 1,
               [from](int, size_t i) { return static_cast<const std::byte*>(from) + i; });
}

void moveBytes(const void* from, void* to, size_t bytes) { std::memmove(to, from, bytes); }

template <size_t size>
void fillByteRows(const void* element, Rows<std::byte> to, size_t bytes, int height) {
  constexpr size_t elements = (ChunkBytes + 2 * size - 2) / size;  // hold a chunk from any byte of the first one on
  std::byte pattern[elements * size];
  for (size_t i = 0; i < elements; ++i) std::memcpy(pattern + i * size, element, size);
  if (size_t(to.step) == bytes) bytes *= std::exchange(height, 1);
  writeRows<1>(to, bytes, height, [&pattern](int, size_t i) { return pattern + i % size; });
}

template void fillByteRows<1>(const void*, Rows<std::byte>, size_t, int);
template void fillByteRows<2>(const void*, Rows<std::byte>, size_t, int);
template void fillByteRows<3>(const void*, Rows<std::byte>, size_t, int);
template void fillByteRows<4>(const void*, Rows<std::byte>, size_t, int);
template void fillByteRows<6>(const void*, Rows<std::byte>, size_t, int);
template void fillByteRows<8>(const void*, Rows<std::byte>, size_t, int);
template void fillByteRows<12>(const void*, Rows<std::byte>, size_t, int);
template void fillByteRows<16>(const void*, Rows<std::byte>, size_t, int);

}  // namespace tessel::VARIANT
