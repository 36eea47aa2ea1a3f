/*
 * Checks the kernels that write a part of their destination: pixels chosen by a mask, colours
 * without the fourth channel, a single channel, and blocks of eight columns. What must not be
 * written has known contents, random or the picture's filler, and is compared along with the rest,
 * so a stray write shows as well as a missing one.
 */
#include "core/channels.h"
#include "core/columns.h"
#include "core/masked.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

template <class T>
using MaskedKernel = void (*)(const T*, T*, int32_t, const uint8_t*);

// The masks have a long run of zeros, one of other bytes, and a mixture.
template <class T>
void checkMasked(MaskedKernel<T> copy, MaskedKernel<T> set, int channels) {
  Random random;
  // Whatever is not 0 selects a pixel. 1 has just the lowest bit and 128 just the highest, so a
  // kernel that looks at one bit fails.
  const uint8_t maskBytes[] = {0, 0, 0, 1, 128, 255};
  // After 70 come 113, 156 and 199, which are long enough for the zeros at 60 to 99 and the other
  // bytes behind them.
  for (int count = 1; count < 200; count += count < 70 ? 1 : 43) {
    const Picture<uint8_t> mask(count, 1, placement(count), [&](int x, int) {
      return x < 60 || x >= 160 ? random.oneOf(maskBytes) : x < 100 ? 0 : x;
    });
    const auto src = random.picture<T>(count * channels, 1, placement(count + 1)), value = random.picture<T>(channels);
    const auto before = random.picture<T>(count * channels);
    const auto copied = before.copy(placement(count + 2)), filled = before.copy(placement(count));
    copy(src.data(), copied.data(), count, mask.data());
    set(value.data(), filled.data(), count, mask.data());
    ASSERT_TRUE(matches(copied, [&](int x, int) { return mask(x / channels) ? src(x) : before(x); })) << count;
    ASSERT_TRUE(matches(filled, [&](int x, int) { return mask(x / channels) ? value(x % channels) : before(x); }))
        << count;
  }
}

TEST(PartialCopies, WriteThePixelsThatAMaskSelects) {
  checkMasked(MaskedCopyKernel_8u_C1, MaskedSetKernel_8u_C1, 1);
  checkMasked(MaskedCopyKernel_8u_C3, MaskedSetKernel_8u_C3, 3);
  checkMasked(MaskedCopyKernel_16u_C1, MaskedSetKernel_16u_C1, 1);
  checkMasked(MaskedCopyKernel_16u_C3, MaskedSetKernel_16u_C3, 3);
  checkMasked(MaskedCopyKernel_32s_C1, MaskedSetKernel_32s_C1, 1);
  checkMasked(MaskedCopyKernel_32s_C3, MaskedSetKernel_32s_C3, 3);
}

template <class T>
void checkColours(void (*copy)(const T*, T*, int32_t)) {
  for (int pixels = 1; pixels < 40; ++pixels) {
    const auto src = Random(pixels).picture<T>(4 * pixels, 1, placement(pixels));
    const Picture<T> dst(4 * pixels, 1, placement(pixels + 1));
    // This kernel counts samples, not pixels.
    copy(src.data(), dst.data(), 4 * pixels);
    ASSERT_TRUE(matches(dst, [&](int x, int) { return x % 4 < 3 ? src(x) : dst.untouched(); })) << pixels;
  }
}

TEST(PartialCopies, KeepTheFourthChannel) {
  checkColours(CopyKernel_8u_AC4);
  checkColours(CopyKernel_16u_AC4);
}

TEST(PartialCopies, InsertAndExtractAChannel) {
  for (int count = 1; count < 70; ++count) {
    // Both kernels get a pointer to this channel of the first pixel. For channel 3 the last sample
    // is the last byte of the picture, so writing four bytes from there would run past the end.
    const int channel = 3 - count % 4;
    const auto plane = Random(count).picture<uint8_t>(count);
    const Picture<uint8_t> pixels(4 * count), back(count);
    InsertChannelKernel_8u_C1C4(plane.data(), pixels.data(channel), count);
    ASSERT_TRUE(matches(pixels, [&](int x, int) { return x % 4 == channel ? plane(x / 4) : pixels.untouched(); }));
    ExtractChannelKernel_8u_C4C1(pixels.data(channel), back.data(), count);
    ASSERT_TRUE(matches(back, plane)) << count;
  }
}

TEST(PartialCopies, GatherAndScatterEightColumns) {
  Random random;
  for (int n = 1; n < 12; ++n) {
    const Picture<uint64_t> array(8, n, placement(n), [&](int, int) { return random.bits() * 0x9e3779b97f4a7c15; });
    const Picture<uint64_t> block(8 * n, 1, placement(n + 1)), back(8, n, odd);
    GatherColumnsKernel_32fc(array.data(), array.step(), block.data(), n);
    // The block holds one column after the other: with n = 3, element 7 is row 1 of column 2.
    ASSERT_TRUE(matchesBits(block, [&](int i, int) { return array(i / n, i % n); })) << n;
    ScatterColumnsKernel_32fc(back.data(), back.step(), block.data(), n);
    ASSERT_TRUE(matchesBits(back, array)) << n;
  }
}

}  // namespace
}  // namespace tessel::VARIANT
