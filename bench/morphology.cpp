/*
 * Times dilation, erosion and maximum filters, each against a copy of its result or against itself
 * on plain noise. A Shape holds the mask for these calls: the routines that take it per call get
 * its cells each time, those with a replicated border get a state made from it before the race,
 * and the maximum filter uses only its size. Sources have a margin only where the routine doesn't
 * replicate the border itself.
 */
#include "morphology/minmax.h"
#include "routines.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

// A square of cells with the anchor in its middle.
struct Shape {
  std::string name;
  ImageSize size;
  AnchorPoint anchor;
  // One byte to a cell, row by row, 1 where the cell belongs to the mask.
  std::vector<uint8_t> cells;

  // isSet gets coordinates relative to the anchor, so 0, 0 is the middle. The sides must be odd
  // for that: 5 gives -2 to 2.
  template <class IsSet>
  Shape(const std::string& kind, int side, IsSet isSet)
      : name(kind + std::to_string(side) + "x" + std::to_string(side)), size{side, side}, anchor{side / 2, side / 2} {
    for (int y = 0; y < side; ++y)
      for (int x = 0; x < side; ++x) cells.push_back(isSet(x - anchor.x, y - anchor.y));
  }
};

Shape square(int side) {
  return {"", side, [](int, int) { return true; }};
}
Shape cross(int side) {
  return {"cross", side, [](int x, int y) { return x == 0 || y == 0; }};
}
Shape disc(int side) {
  // This compares the distance with side / 2 in whole numbers. For a side of 5, the cell 2, 1
  // gives 20, which is within 25, but 2, 2 gives 32, so just the four corners are left out.
  return {"disc", side, [=](int x, int y) { return 4 * (x * x + y * y) <= side * side; }};
}

void addPerCall(const std::string& name, decltype(Dilate_8u_C1R)* routine, const Shape& mask) {
  add(name + "/" + mask.name, [=](State& state) {
    // The source is larger by the mask less one, and the call starts at the anchor's offset, so
    // that the mask stays inside for every pixel of the result. For 3x3 that is 1922x1082,
    // starting at 1, 1.
    const Noise<uint8_t> src({FullHd.width + mask.size.width - 1, FullHd.height + mask.size.height - 1}), dst(FullHd);
    const auto ours = [&] {
      expectOk(routine(src.data(mask.anchor.x, mask.anchor.y), src.step(), dst.data(), dst.step(), FullHd,
                       mask.cells.data(), mask.size, mask.anchor));
    };
    race(state, ours, {copyOf(dst.bytes())});
  });
}

void addWithBorder(const Shape& mask) {
  add("DilateBorderReplicate_8u_C1R/" + mask.name, [=](State& state) {
    const Noise<uint8_t> src(FullHd), dst(FullHd);
    MorphologyState* prepared;
    // The mask is prepared once, outside the race, for rows of this width. The timed call only
    // uses the state.
    expectOk(MorphologyInitAlloc_8u_C1R(FullHd.width, mask.cells.data(), mask.size, mask.anchor, &prepared));
    const auto ours = [&] {
      expectOk(DilateBorderReplicate_8u_C1R(src.data(), src.step(), dst.data(), dst.step(), FullHd, BorderKindReplicate,
                                            prepared));
    };
    race(state, ours, {copyOf(dst.bytes())});
    // The timed call holds the bare pointer, so the state may be freed only after the race.
    MorphologyFree(prepared);
  });
}

// A call of the maximum filter, with the anchor in the middle of the mask.
Work maximumOf(const Noise<float>& src, const Noise<float>& dst, ImageSize mask) {
  int32_t bytes;
  expectOk(FilterMaxGetBufferSize_32f_C1R(src.size().width, mask, &bytes));
  // The buffer lives inside the call, which has to be mutable to write to it. The images are held
  // by reference and must outlive the call.
  return [&src, &dst, mask, buffer = std::vector<uint8_t>(bytes)]() mutable {
    expectOk(FilterMaxBorderReplicate_32f_C1R(src.data(), src.step(), dst.data(), dst.step(), src.size(), mask,
                                              {mask.width / 2, mask.height / 2}, buffer.data()));
  };
}

void addMaximum(const Shape& mask) {
  add("FilterMaxBorderReplicate_32f_C1R/" + mask.name, [=](State& state) {
    const Noise<float> src(FullHd), dst(FullHd);
    race(state, maximumOf(src, dst, mask.size), {copyOf(dst.bytes())});
  });
}

// Noise that was changed so that the order of comparisons may matter, against plain noise.
void addMaximumOf(const std::string& name, ImageSize mask, float (*changed)(float pixel, unsigned random)) {
  add("FilterMaxBorderReplicate_32f_C1R/" + name, [=](State& state) {
    constexpr ImageSize size{640, 240};
    const Noise<float> src(size), noise(size), dst(size);
    // The default seed makes the changed pixels the same in each run.
    std::minstd_rand random;
    // One random number is drawn for each pixel, whether or not the change makes use of it.
    for (int i = 0; i < areaOf(size); ++i) src.data()[i] = changed(noise.data()[i], random());
    race(state, maximumOf(src, dst, mask), {{"noise", maximumOf(noise, dst, mask)}});
  });
}

BENCHMARKS() {
  const Shape masks[] = {square(3), square(5), square(9), square(15), square(31), square(101), cross(3),
                         cross(31), disc(5),   disc(15),  disc(31),   disc(101),  disc(501)};
  for (const Shape& mask : masks) addPerCall("Dilate_8u_C1R", Dilate_8u_C1R, mask);
  addPerCall("Erode_8u_C1R", Erode_8u_C1R, square(3));
  for (const Shape& mask : masks) addWithBorder(mask);
  for (const int side : {3, 5, 9, 31, 101}) addMaximum(square(side));
  const auto negativeZero = [](float, unsigned) { return -0.0f; };
  addMaximumOf("9x9/negativeZeros", {9, 9}, negativeZero);
  addMaximumOf("63x1/negativeZeros", {63, 1}, negativeZero);
  // The remainder is 0 for about one number in a hundred, and that pixel becomes NaN; in the next
  // case it is one in ten.
  addMaximumOf("63x1/someNans", {63, 1}, [](float pixel, unsigned random) { return random % 100 ? pixel : NAN; });
  addMaximumOf("15x15/manyNans", {15, 15}, [](float pixel, unsigned random) { return random % 10 ? pixel : NAN; });
  // About half of the pixels are multiplied by 0 and keep their sign: 200 becomes 0, but 100
  // becomes -28 * 0, which is -0. So zeros of both signs are mixed.
  addMaximumOf("15x15/maskedOut", {15, 15}, [](float pixel, unsigned random) { return (pixel - 128) * (random % 2); });

  add("ImageMaxKernel_8u_C1/1920x1080", [](State& state) {
    const Noise<uint8_t> src(FullHd);
    uint8_t largest;
    const auto ours = [&] { ImageMaxKernel_8u_C1(src.data(), src.step(), FullHd.width, FullHd.height, &largest); };
    race(state, ours, {copyOf(src.bytes())});
  });
}

}  // namespace
}  // namespace tessel::VARIANT
