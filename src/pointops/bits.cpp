// Packed bits become bytes of 0 and 255. The first pixel of a byte is its highest bit.
#include <array>

#include "core/image.h"
#include "core/packing.h"
#include "routines.h"

namespace tessel::VARIANT {
namespace {

constexpr auto PixelsOfByte = [] {
  std::array<std::array<uint8_t, 8>, 256> pixels{};
  for (int byte = 0; byte < 256; ++byte)
    for (int i = 0; i < 8; ++i) pixels[byte][i] = byte & (0x80 >> i) ? 255 : 0;
  return pixels;
}();

void expandByte(uint8_t byte, uint8_t* to) { std::memcpy(to, PixelsOfByte[byte].data(), 8); }

// So many pixels from any bit on, in the highest bits of the result. Only bytes that hold one of them are read.
uint8_t bitsAt(const uint8_t* from, uint32_t first, int count) {
  return uint8_t((from[first / 8] << 8 | from[(first + count - 1) / 8]) >> (8 - first % 8));
}

// Four bytes, each eight times over, fill one or two vectors. Every lane then tests its own bit.
template <class Bytes>
void expandFourBytes(const uint8_t* from, uint8_t* to) {
  const auto bit = Bytes(spread<Vector<uint64_t>>(0x0102040810204080));
  const auto storePixels = [bit](uint8_t* where, Bytes eightfold) { store(where, (eightfold & bit) == bit); };
  if constexpr (sizeof(Bytes) == 32) {
    const auto everywhere = Bytes(spread<Vector<uint32_t>>(load<uint32_t>(from)));
    storePixels(to, shuffle(everywhere, everywhere, [](int j) { return j / 16 * 16 + j / 8; }));
  } else {
    const auto single = Bytes(loadLowest<4>(from));
    const auto twofold = Vector<uint16_t, sizeof(Bytes) / 2>(interleaved<0>(single, single));
    const auto fourfold = Vector<uint32_t, sizeof(Bytes) / 4>(interleaved<0>(twofold, twofold));
    storePixels(to, Bytes(interleaved<0>(fourfold, fourfold)));
    storePixels(to + sizeof(Bytes), Bytes(interleaved<1>(fourfold, fourfold)));
  }
}

template <class Bytes = Vector<uint8_t>>
void expandBytes(const uint8_t* from, uint8_t* to, int count) {
  const uint8_t* const end = from + count;
  if constexpr (SeveralLanes<Bytes>) {
    const auto expandFour = [&] {
      expandFourBytes<Bytes>(from, to);
      from += 4;
      to += 4 * 8;
    };
    if (count & 4) expandFour();
    for (int eights = count / 8; eights > 0; --eights) {
      expandFour();
      expandFour();
    }
  }
  for (; from != end; ++from, to += 8) expandByte(*from, to);
}

// The first eight pixels and the last eight overlap those of the whole bytes between them.
void expandRow(const uint8_t* from, uint32_t firstBit, uint8_t* to, int width) {
  if (width < 8) {
    const auto& pixels = PixelsOfByte[bitsAt(from, firstBit, width)];
    for (int x = 0; x < width; ++x) to[x] = pixels[x];
    return;
  }
  const int head = -firstBit % 8;
  if (head) expandByte(bitsAt(from, firstBit, 8), to);
  expandBytes(head ? from + 1 : from, to + head, (width - head) / 8);
  if ((width - head) % 8) expandByte(bitsAt(from, firstBit + width - 8, 8), to + width - 8);
}

}  // namespace

Status Convert_1u8u_C1R(const uint8_t* pSrc, int32_t srcStep, int32_t srcBitOffset, uint8_t* pDst, int32_t dstStep,
                        ImageSize roiSize) {
  if (const Status status = checkArguments(pSrc && pDst, roiSize, srcStep > 0 && dstStep > 0)) return status;
  if (srcBitOffset < 0) return StatusBadSize;
  const Rows<const uint8_t> from{pSrc, srcStep};
  const Rows<uint8_t> to{pDst, dstStep};
  for (int y = 0; y < roiSize.height; ++y) expandRow(from[y], srcBitOffset % 8, to[y], roiSize.width);
  return StatusOk;
}

}  // namespace tessel::VARIANT
