/*
 * Checks the small fixed-size median kernels, for bytes and for signed words, against the plain
 * median of the same window. Two tables pair each function with its mask shape and pixel layout;
 * checkAll walks a table and check runs one kernel at one size. The kernels get a pointer to the
 * centre of the first window, while the reference counts from its corner, and check converts
 * between the two. The functions that sort three vectors are tested apart, on fixed lanes.
 */
#include "filter/median/medians.h"
#include "reference.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// samples is the distance between pixels in elements, and channels says how many of those are
// filtered. The AC4 kernels have 4 and 3: the fourth sample must stay as it was.
template <class T>
struct Kernel {
  void (*filter)(const T*, int32_t, T*, int32_t, int32_t, int32_t);
  ImageSize mask;
  int samples, channels;
  // When set, the window counts its middle row and middle column only: 5 of the 9 cells of a 3x3
  // mask, 9 of the 25 of a 5x5 one.
  bool cross = false;
};
constexpr bool Crossed = true;

const Kernel<uint8_t> Kernels_8u[] = {
    {MedianRow3_8u_C1R, {3, 1}, 1, 1},
    {MedianRow3_8u_C3R, {3, 1}, 3, 3},
    {MedianRow3_8u_C4R, {3, 1}, 4, 4},
    {MedianRow3_8u_AC4R, {3, 1}, 4, 3},
    {MedianRow5_8u_C1R, {5, 1}, 1, 1},
    {MedianRow5_8u_C3R, {5, 1}, 3, 3},
    {MedianRow5_8u_C4R, {5, 1}, 4, 4},
    {MedianRow5_8u_AC4R, {5, 1}, 4, 3},
    {MedianColumn3_8u_C1R, {1, 3}, 1, 1},
    {MedianColumn3_8u_AC4R, {1, 3}, 4, 3},
    {MedianColumn5_8u_C1R, {1, 5}, 1, 1},
    {MedianColumn5_8u_AC4R, {1, 5}, 4, 3},
    {MedianSquare3_8u_C1R, {3, 3}, 1, 1},
    {MedianSquare3_8u_C3R, {3, 3}, 3, 3},
    {MedianSquare3_8u_C4R, {3, 3}, 4, 4},
    {MedianSquare3_8u_AC4R, {3, 3}, 4, 3},
    {MedianSquare5_8u_C1R, {5, 5}, 1, 1},
    {MedianSquare5_8u_C3R, {5, 5}, 3, 3},
    {MedianSquare5_8u_C4R, {5, 5}, 4, 4},
    {MedianSquare5_8u_AC4R, {5, 5}, 4, 3},
    {MedianCross3_8u_C1R, {3, 3}, 1, 1, Crossed},
    {MedianCross3_8u_C3R, {3, 3}, 3, 3, Crossed},
    {MedianCross3_8u_AC4R, {3, 3}, 4, 3, Crossed},
    {MedianCross5_8u_C1R, {5, 5}, 1, 1, Crossed},
    {MedianCross5_8u_C3R, {5, 5}, 3, 3, Crossed},
    {MedianCross5_8u_AC4R, {5, 5}, 4, 3, Crossed},
};

const Kernel<int16_t> Kernels_16s[] = {
    {MedianRow3_16s_C1R, {3, 1}, 1, 1},
    {MedianRow3_16s_C3R, {3, 1}, 3, 3},
    {MedianRow3_16s_C4R, {3, 1}, 4, 4},
    {MedianRow3_16s_AC4R, {3, 1}, 4, 3},
    {MedianRow5_16s_C1R, {5, 1}, 1, 1},
    {MedianRow5_16s_C3R, {5, 1}, 3, 3},
    {MedianRow5_16s_C4R, {5, 1}, 4, 4},
    {MedianRow5_16s_AC4R, {5, 1}, 4, 3},
    {MedianColumn3_16s_C1R, {1, 3}, 1, 1},
    {MedianColumn3_16s_AC4R, {1, 3}, 4, 3},
    {MedianColumn5_16s_C1R, {1, 5}, 1, 1},
    {MedianColumn5_16s_AC4R, {1, 5}, 4, 3},
    {MedianSquare3_16s_C1R, {3, 3}, 1, 1},
    {MedianSquare3_16s_C3R, {3, 3}, 3, 3},
    {MedianSquare3_16s_C4R, {3, 3}, 4, 4},
    {MedianSquare3_16s_AC4R, {3, 3}, 4, 3},
    {MedianSquare5_16s_C1R, {5, 5}, 1, 1},
    {MedianSquare5_16s_C3R, {5, 5}, 3, 3},
    {MedianSquare5_16s_C4R, {5, 5}, 4, 4},
    {MedianSquare5_16s_AC4R, {5, 5}, 4, 3},
    {MedianCross3_16s_C1R, {3, 3}, 1, 1, Crossed},
    {MedianCross3_16s_C3R, {3, 3}, 3, 3, Crossed},
    {MedianCross3_16s_AC4R, {3, 3}, 4, 3, Crossed},
    {MedianCross5_16s_C1R, {5, 5}, 1, 1, Crossed},
    {MedianCross5_16s_C3R, {5, 5}, 3, 3, Crossed},
    {MedianCross5_16s_AC4R, {5, 5}, 4, 3, Crossed},
};

template <class T>
void check(const Kernel<T>& kernel, Random& random, int width, int height) {
  const ImageSize mask = kernel.mask;
  const int samples = kernel.samples;
  // Leaves half a mask of pixels on each side of the area that is filtered, and nothing beyond.
  const auto src = trickyPicture<T>(random, (width + mask.width - 1) * samples, height + mask.height - 1);
  // The destination starts as a copy of random values, so that a write to an unfiltered channel
  // shows up as a change from before.
  const auto before = random.picture<T>(width * samples, height), dst = before.copy(random.oneOf(placements));
  // For a 5x5 mask and 3 samples per pixel the pointer is to element 6 of row 2, the centre of the
  // window whose corner is element (0, 0).
  kernel.filter(src.data(mask.width / 2 * samples, mask.height / 2), src.step(), dst.data(), dst.step(), width, height);
  const auto expected = [&](int x, int y) {
    return x % samples < kernel.channels ? plainMedian(src, x, y, mask, samples, kernel.cross) : before(x, y);
  };
  ASSERT_TRUE(matches(dst, expected)) << width << "x" << height;
}

template <class T, size_t count>
void checkAll(const Kernel<T> (&kernels)[count]) {
  Random random;
  // A failed assertion in check returns from check alone, so this condition is what keeps later
  // kernels from running after a failure. The trace gives the kernel's index in its table.
  for (size_t i = 0; i < count && !testing::Test::HasFailure(); ++i) {
    SCOPED_TRACE(i);
    // Each width up to 70 covers the remainders that a loop over vectors can leave; the heights go
    // through 2, 3 and 1.
    for (int width = 1; width <= 70; ++width) check(kernels[i], random, width, 1 + width % 3);
    check(kernels[i], random, 261, 6);
    check(kernels[i], random, 37, 51);
    check(kernels[i], random, 3, 51);
  }
}

TEST(SmallMedians, OfBytes) { checkAll(Kernels_8u); }
TEST(SmallMedians, OfSignedWords) { checkAll(Kernels_16s); }

TEST(SortThree, SortsEveryLane) {
  // A lane is a column of this table. The first six hold 1, 2 and 200 in each of their six orders;
  // 200 would sort below 1 if bytes were compared as signed. The last two hold ties.
  uint8_t bytes[3][8] = {{1, 1, 2, 2, 200, 200, 7, 0}, {2, 200, 1, 200, 1, 2, 7, 255}, {200, 2, 200, 1, 2, 1, 7, 0}};
  const uint8_t sortedBytes[3][8] = {
      {1, 1, 1, 1, 1, 1, 7, 0}, {2, 2, 2, 2, 2, 2, 7, 0}, {200, 200, 200, 200, 200, 200, 7, 255}};
  SortThree64_8u(bytes[0], bytes[1], bytes[2]);
  EXPECT_EQ(std::memcmp(bytes, sortedBytes, sizeof bytes), 0);

  // The first lane spans the whole range: 32767 minus -32768 doesn't fit 16 bits, so an order
  // taken from a wrapping difference would be wrong.
  int16_t words[3][4] = {{32767, 0, 4, -1}, {-32768, -1, 4, 300}, {0, -2, -9, 5}};
  const int16_t sortedWords[3][4] = {{-32768, -2, -9, -1}, {0, -1, 4, 5}, {32767, 0, 4, 300}};
  SortThree64_16s(words[0], words[1], words[2]);
  EXPECT_EQ(std::memcmp(words, sortedWords, sizeof words), 0);
}

}  // namespace
}  // namespace tessel::VARIANT
