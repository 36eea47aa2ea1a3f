// Antialiasing, as a caller has it: in a buffer of just the size that is told, and without a heap.
#include "reference.h"
#include "request.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

struct Case {
  const char* what;
  InterpolationKind kind;
  ImageSize from;
  ImageRect to;
  double xFactor, yFactor, shift = 0;
};

// Runs the routine with the antialiasing flag added to the kind. Callers make dst themselves, so
// that they can look at what was left unwritten.
template <class T, class Routine>
void antialias(Routine* routine, int samples, const Case& c, const Picture<T>& src, const Picture<T>& dst) {
  const LimitedHeap none(0);
  ASSERT_EQ(
      call(routine, samples, src, dst, {c.kind | AntialiasFlag, c.xFactor, c.yFactor, c.shift, c.shift, {}, c.to}),
      StatusOk);
}

// The source is noise. Nothing around the destination may change.
template <class T, class Routine>
void expectWeightedSums(Routine* routine, int samples, const Case& c) {
  Random random;
  const auto src = random.picture<T>(c.from.width * samples, c.from.height, odd);
  const reference::Scene scene{c.from, c.xFactor, c.yFactor, c.shift, c.shift, c.to};
  const Picture<T> dst(scene.canvas().width * samples, scene.canvas().height);
  antialias(routine, samples, c, src, dst);

  // With four samples, the last is not held against the formulas; the check at the end wants it
  // untouched.
  const int channels = std::min(samples, 3);
  for (int channel = 0; channel < channels; ++channel) {
    const auto channelOf = [=](const Picture<T>& image) {
      return [&image, samples, channel](int x, int y) -> double { return image(x * samples + channel, y); };
    };
    EXPECT_TRUE(followsFormulas(reference::typeOf<T>, {c.kind, true}, scene, false, channelOf(src), channelOf(dst)))
        << c.what << ", channel " << channel << " of " << samples << " x " << sizeof(T);
  }
  // Places that should be written are compared with themselves and pass, having been checked
  // above. The others must still hold the filler.
  EXPECT_TRUE(matches(dst, [&](int i, int y) {
    return i % samples < channels && scene.writes(i / samples, y) ? dst(i, y) : dst.untouched();
  })) << c.what;
}

TEST(ResizeAntialias, MakesWeightedSums) {
  // The first case asks for 20 x 20 pixels inside a result of 320 x 50, well away from its edges.
  const Case cases[] = {
      {"a crop", Linear, {640, 100}, {150, 15, 20, 20}, 0.5, 0.5},
      {"windows that rounding moves by a line", Linear, {60, 8}, {0, 0, 45, 6}, 0.75, 0.75},
      {"centres on the far edges", Linear, {5, 5}, {0, 0, 6, 6}, 1, 1, 0.5},
      {"several runs of sums", Lanczos, {1100, 8}, {0, 0, 550, 4}, 0.5, 0.5},
      {"windows longer than a run", Lanczos, {1000, 150}, {0, 0, 8, 10}, 0.008, 1 / 15.0},
      {"long windows where the height grows", Linear, {5000, 110}, {0, 0, 40, 165}, 0.008, 1.5},
  };
  for (const Case& c : cases) {
    expectWeightedSums<uint8_t>(ResizeSqrPixel_8u_C1R, 1, c);
    expectWeightedSums<uint8_t>(ResizeSqrPixel_8u_AC4R, 4, c);
    expectWeightedSums<uint16_t>(ResizeSqrPixel_16u_AC4R, 4, c);
  }
}

TEST(ResizeAntialias, RoundsHalvesAsTheVariantDoes) {
  const Case cases[] = {{"halved", Linear, {16, 8}, {0, 0, 8, 4}, 0.5, 0.5},
                        {"long windows", Linear, {2048, 8}, {0, 0, 4, 16}, 1 / 512.0, 2}};
  for (const Case& c : cases) {
    const int second = c.yFactor < 1 ? 5 : 10;  // the only row that is not black comes to 2.5 in the first one
    const Picture<uint8_t> src(c.from.width, c.from.height, tight, [=](int, int y) { return y == 1 ? second : 0; });
    const Picture<uint8_t> dst(c.to.width, c.to.height);
    antialias(ResizeSqrPixel_8u_C1R, 1, c, src, dst);
    // 2.5 goes to 2 if halves round to even, and to 3 if they round up.
    EXPECT_EQ(dst(0), variant >= VariantSsse3 ? 2 : 3) << c.what;
  }
}

// Windows that reach beyond the image are padded, and not with what lies in the scratch memory.
TEST(ResizeAntialias, TakesNothingFromAnEarlierCall) {
  // The order matters: the larger image, of NaN, comes first, so that memory it leaves behind may
  // serve the smaller call. NaN stays NaN under any weight, even 0, so one stray pixel would spoil
  // a sum in the second pass.
  for (const auto& [height, value] : {std::pair{40, std::numeric_limits<float>::quiet_NaN()}, {10, 1.f}}) {
    const Case c{"", Linear, {2048, height}, {0, 0, 4, 2 * height}, 1 / 512.0, 2};
    const auto flat = [value](int, int) { return value; };
    const Picture<float> src(2048, height, tight, flat), dst(4, 2 * height);
    antialias(ResizeSqrPixel_32f_C1R, 1, c, src, dst);
    EXPECT_TRUE(matches(dst, flat, 1e-5));
  }
}

}  // namespace
}  // namespace tessel::VARIANT
