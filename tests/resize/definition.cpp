// Random requests to every export, each element of the destination against the definition.
#include "reference.h"
#include "request.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

// One axis of a request. A line is a column or a row.
struct AnyAxis {
  // from + length may reach past size, and length is often INT32_MAX, so whoever reads it has to
  // clip it to size - from. dstFrom + dstLength never exceeds dstSize.
  int size, from, length, dstSize, dstFrom, dstLength;
  double factor, shift;

  AnyAxis(Random& random, int largestSize, double factor) : factor(factor) {
    const auto rarely = [&] { return random.between(0, 3) == 0; };
    size = random.between(1, largestSize);
    from = rarely() ? random.between(0, size - 1) : 0;
    length = rarely() ? random.between(1, size) : INT32_MAX;
    // The canvas may be up to three lines shorter or longer than the resized source, so the
    // picture can be cut off or leave lines uncovered. A size of 40 by 0.25 gives 7 to 13.
    dstSize = std::max(1, int(size * factor) + random.between(-3, 3));
    dstFrom = rarely() ? random.between(0, dstSize - 1) : 0;
    dstLength = rarely() ? random.between(1, dstSize - dstFrom) : dstSize - dstFrom;
    // In turn: no shift, one that brings the region's first line to 0, a multiple of a half from
    // -2 to 2, or any. With factor 1, an odd number of halves puts the borders on pixel centres.
    const double shifts[] = {0, -factor * from, random.between(-4, 4) / 2.0, random.real(-3, 3)};
    shift = random.oneOf(shifts);
  }

  // The share of a destination line that the picture of the region covers; or by its centre, all or nothing.
  double coverageOf(int line, bool byCentre) const {
    // A border that misses a centre or a whole line by no more than this counts as hitting it.
    constexpr double hair = 1e-10;
    const double begin = std::max<double>(dstFrom, shift + factor * from);
    // The length is clipped before it is added, since from + INT32_MAX would overflow.
    const double end = std::min<double>(dstFrom + dstLength, shift + factor * (from + std::min(length, size - from)));
    if (byCentre) return begin - hair <= line + 0.5 && line + 0.5 <= end + hair;
    const double share = std::min(end, line + 1.0) - std::max<double>(begin, line);
    // A line out of reach has a negative share and ends at 0. The snap to exactly 1 is needed
    // because scene() compares with 1.
    return share <= hair ? 0 : share >= 1 - hair ? 1 : share;
  }
};

std::ostream& operator<<(std::ostream& out, const AnyAxis& a) {
  return out << a.from << " + " << a.length << " of " << a.size << " to " << a.dstFrom << " + " << a.dstLength << " of "
             << a.dstSize << " by " << a.factor << " from " << a.shift;
}

double anyFactor(Random& random, int size, double largest) {
  const int n = random.between(3, 9);
  const double ratio = random.between(1, size) / double(size), growth = random.real(1, 3);
  // Values that stand twice are drawn more often. 1.0 / n and 1.0f / n differ unless n is a power
  // of two, and ratio brings size lines to a whole number of lines.
  const double factors[] = {1, 0.5, 0.5, 0.25, 0.75, 1.0 / n, 1.0f / n, ratio, growth, growth};
  return std::min(random.oneOf(factors), largest);
}

struct AnyRequest {
  InterpolationKind kind;
  uint32_t flag;
  AnyAxis across, down;
  bool isBottomUp;

  static AnyRequest from(Random& random) {
    constexpr InterpolationKind kinds[] = {Nearest,       Nearest,         Linear,       CubicLagrange,
                                           CubicBSpline,  CubicCatmullRom, CubicBC,      Lanczos,
                                           SuperSampling, SuperSampling,   SuperSampling};
    constexpr uint32_t flags[] = {0, 0, AntialiasFlag, EdgeScaleFlag, EdgeBlendFlag};
    // These are upper limits, from which each axis draws its own size. With at most three rows,
    // the widest sources bring every kind with weights down to Linear in method().
    constexpr ImageSize sizes[] = {{40, 20}, {40, 20}, {40, 20}, {1300, 3}, {4, 400}};
    const InterpolationKind kind = random.oneOf(kinds);
    const uint32_t flag = random.oneOf(flags);
    const ImageSize size = random.oneOf(sizes);
    const double largestFactor = kind == SuperSampling ? 1 : 3;
    const double xFactor = anyFactor(random, size.width, largestFactor);
    const double yFactor = random.between(0, 1) ? xFactor : anyFactor(random, size.height, largestFactor);
    const AnyAxis across(random, size.width, xFactor), down(random, size.height, yFactor);
    return {kind, flag, across, down, random.between(0, 1) == 1};
  }

  Request request() const {
    // The region goes in as it was drawn, even with a length of INT32_MAX, so that the routine has
    // to clip it itself.
    const ImageRect srcRoi{across.from, down.from, across.length, down.length};
    const ImageRect dstRoi{across.dstFrom, down.dstFrom, across.dstLength, down.dstLength};
    return {kind | flag, across.factor, down.factor, across.shift, down.shift, srcRoi, dstRoi, isBottomUp};
  }

  bool hasWeights() const { return kind != Nearest && kind != SuperSampling; }
  bool shades() const { return flag == EdgeScaleFlag || flag == EdgeBlendFlag; }

  // Small sources are resized with smaller filters.
  reference::Method method() const {
    const int side = std::min(across.size, down.size);
    // The shorter side of the whole source decides, not the region: Lanczos on 5 x 30 becomes
    // CubicLagrange, and any kind with weights on 30 x 3 becomes Linear.
    const bool isSmall = side < (kind == Lanczos ? 6 : 4);
    const InterpolationKind used = !hasWeights() || !isSmall ? kind : side < 4 ? Linear : CubicLagrange;
    return {used, flag == AntialiasFlag && hasWeights()};
  }

  double coverageOf(int x, int y) const { return across.coverageOf(x, !shades()) * down.coverageOf(y, !shades()); }

  // The pixels that are covered whole.
  reference::Scene scene() const {
    ImageRect written{};
    // Coverage is a product of the two axes, so the whole pixels form a rectangle. The first one
    // found is its top left corner; each later one moves the right and bottom borders, and the
    // last one leaves them final. A width of 0 means that none was found.
    for (int y = 0; y < down.dstSize; ++y)
      for (int x = 0; x < across.dstSize; ++x)
        if (coverageOf(x, y) == 1) {
          if (written.width == 0) written = {x, y, 1, 1};
          written.width = x + 1 - written.x;
          written.height = y + 1 - written.y;
        }
    return {{across.size, down.size}, across.factor, down.factor, across.shift, down.shift, written};
  }
};

// The source is noise, or as bright as can be.
template <class T, class Routine>
void expectDefinition(Routine* routine, int samples, uint32_t seed) {
  Random random(seed);
  const AnyRequest r = AnyRequest::from(random);
  SCOPED_TRACE(testing::Message() << "seed " << seed << ": kind " << r.kind << ", flag " << r.flag << ", columns "
                                  << r.across << ", rows " << r.down << (r.isBottomUp ? ", bottom-up" : ""));
  constexpr reference::Type type = reference::typeOf<T>;
  const bool isBright = random.between(0, 3) == 0;
  const Picture<T> src(samples * r.across.size, r.down.size, odd,
                       [&](int, int) { return isBright ? T(type.high) : random.value<T>(); });

  // The last of four channels lies beside the picture at the end of each row, and at last on the forbidden page.
  const bool hasBeside = samples == 4;
  const auto before = random.picture<T>(samples * r.across.dstSize - hasBeside, r.down.dstSize);
  const Picture<T> dst = before.copy(hasBeside ? Placement{.gap = sizeof(T)} : odd);

  const Status status = call(routine, samples, src, dst, r.request());
  const reference::Scene scene = r.scene();
  // Pixels that are only partly covered do not count: without a whole one to take colour from,
  // nothing is shaded either. This warning also comes before the one about antialiasing.
  if (scene.written.width == 0) {
    EXPECT_EQ(status, WarningEmptyDestination);
    EXPECT_TRUE(matches(dst, before));
    return;
  }
  EXPECT_EQ(status, r.flag == AntialiasFlag && !r.hasWeights() ? WarningAntialiasIgnored : StatusOk);

  // The mirror is its own inverse, so the same function turns rows of the scene into rows of
  // memory and back, as expectedAt needs.
  const auto rowAt = [&](const Picture<T>& image, int y) { return r.isBottomUp ? image.height() - 1 - y : y; };
  const auto channel = [&](const Picture<T>& image, int c) {
    return [&, c](int x, int y) -> double { return image(x * samples + c, rowAt(image, y)); };
  };
  const reference::Method method = r.method();
  // This asks for the method that is used, not the kind that was requested, so a small source that
  // falls back to Linear counts too.
  const bool inFixedPoint = sizeof(T) == 1 && method.kind == Linear && !method.antialiased;
  for (int c = 0; c < std::min(samples, 3); ++c)
    EXPECT_TRUE(followsFormulas(type, method, scene, inFixedPoint, channel(src, c), channel(dst, c)))
        << "channel " << c;

  // All others are shaded with the nearest of these, or left alone.
  const auto expectedAt = [&](int i, int row) -> double {
    const int x = i / samples, y = rowAt(dst, row), c = i % samples;
    const double coverage = c == 3 ? 0 : r.coverageOf(x, y);
    if (coverage == 0) return before(i, row);
    const ImageRect inner = scene.written;
    // The colour is read from dst itself, whose inner pixels have just been held against the
    // formulas. For those the clamp changes nothing and the coverage is 1, so they are compared
    // with themselves.
    const double nearest = channel(dst, c)(std::clamp(x, inner.x, inner.x + inner.width - 1),
                                           std::clamp(y, inner.y, inner.y + inner.height - 1));
    return std::lerp(r.flag == EdgeScaleFlag ? 0 : before(i, row), nearest, coverage);
  };
  // The method's own error is already in the nearest pixel, so shading gets the tolerance of plain
  // Linear whatever the method was.
  EXPECT_TRUE(matches(dst, expectedAt, toleranceOf(type, {Linear, false})));
}

TEST(Resize, FollowsTheDefinitionWhateverIsAsked) {
  // Each of the six routines gets 200 requests, and no two share a seed.
  for (uint32_t seed = 0; seed < 1200; seed += 6) {
    expectDefinition<uint8_t>(ResizeSqrPixel_8u_C1R, 1, seed);
    expectDefinition<uint8_t>(ResizeSqrPixel_8u_AC4R, 4, seed + 1);
    expectDefinition<uint16_t>(ResizeSqrPixel_16u_C1R, 1, seed + 2);
    expectDefinition<uint16_t>(ResizeSqrPixel_16u_AC4R, 4, seed + 3);
    expectDefinition<int16_t>(ResizeSqrPixel_16s_C1R, 1, seed + 4);
    expectDefinition<float>(ResizeSqrPixel_32f_C1R, 1, seed + 5);
  }
}

}  // namespace
}  // namespace tessel::VARIANT
