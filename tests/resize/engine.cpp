// The engines and the named kernels: every type against the formulas, every layout against one channel.
#include "core/arithmetic.h"
#include "reference.h"
#include "resize/engine/kernel_table.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;
using namespace resize;
using reference::Method, reference::Scene;
using resize::ElementType;

// ---- Images of any element type ----

struct Type : reference::Type {
  ElementType code;
  // Both go through memcpy, since a sample may lie at an address that does not suit its type. set
  // casts to the type, so for integers the number has to be within range.
  double (*get)(const uint8_t*);
  void (*set)(uint8_t*, double);
};

template <class T>
constexpr Type typeOf(ElementType code) {
  const auto get = [](const uint8_t* at) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return double(value);
  };
  const auto set = [](uint8_t* at, double number) {
    const T value = T(number);
    std::memcpy(at, &value, sizeof value);
  };
  return {reference::typeOf<T>, code, get, set};
}

// The table is indexed by ElementType, as in types[Elem64f] or types[run.first + i], so the
// entries have to stay in the order of the codes.
constexpr Type types[] = {typeOf<uint8_t>(Elem8u), typeOf<uint16_t>(Elem16u), typeOf<float>(Elem32f),
                          typeOf<int16_t>(Elem16s), typeOf<double>(Elem64f)};

// The base class counts bytes: 10 pixels of 3 floats make a picture 120 wide. The members here
// count pixels and channels instead, and operator() hides the one that reads single bytes.
struct Samples : Picture<uint8_t> {
  // Only a reference is kept, so the Type has to outlive the image, as the entries of types do.
  const Type& type;
  int pixel;

  Samples(const Type& type, ImageSize size, int pixel, Placement placement)
      : Picture(size.width * pixel * type.bytes, size.height, placement), type(type), pixel(pixel) {}

  // c may go beyond one pixel: noise() walks a whole row as channels of pixel 0.
  uint8_t* at(int x, int y, int c = 0) const { return row(y) + (x * pixel + c) * type.bytes; }
  double operator()(int x, int y, int c = 0) const { return type.get(at(x, y, c)); }
  auto channel(int c) const {
    return [this, c](int x, int y) { return (*this)(x, y, c); };
  }
};

// ---- Scenes ----

Scene wholeScene(ImageSize size, double xFactor, double yFactor, double xShift = 0, double yShift = 0) {
  // The scene writes the pixels whose centres lie in the picture: 70 columns by 0.5 from 1 end at
  // 36, so columns 1 to 35 are written. A centre on the left border is left out and one on the
  // right is taken in. The casts cut towards zero, which rounds down only while the shifts are not
  // below -0.5.
  const int x = int(xShift + 0.5), y = int(yShift + 0.5);
  const int right = int(xShift + size.width * xFactor + 0.5), bottom = int(yShift + size.height * yFactor + 0.5);
  return {size, xFactor, yFactor, xShift, yShift, {x, y, right - x, bottom - y}};
}

Scene randomScene(Random& random, InterpolationKind kind) {
  // Super sampling only shrinks. The sides below start at 6 because the engines are called
  // directly, and a Lanczos window takes six lines.
  const double largest = kind == SuperSampling ? 1 : 1.8;
  return wholeScene({random.between(6, 40), random.between(6, 24)}, random.real(0.2, largest),
                    random.real(0.2, largest), random.real(0, 3), random.real(0, 3));
}

// One random scene, and those that take other ways through the kernels.
std::vector<Scene> scenesFor(Random& random, InterpolationKind kind) {
  // The order matters: TreatsChannelsLikePlanes always takes the first scene and one of the next
  // four, but never the last.
  return {
      randomScene(random, kind),
      wholeScene({1100, 6}, 0.5, 1 / 3.0),                // several strips; whole blocks
      wholeScene({70, 8}, 0.5, 0.5, 1, 2),                // blocks of a power of two
      wholeScene({7, 50}, 0.75, 0.8, 0.5, 0.5),           // several batches of rows; centres on the image's edge
      wholeScene({1000, 6}, 1.0f / 3, 0.75),              // weights that nearly repeat
      wholeScene({700, 45}, 1 / 97.0, 1 / 20.0, 0.3, 0),  // most lines are left out, or windows are very long
  };
}

constexpr Method methods[] = {{Nearest, false},      {Linear, false},          {CubicLagrange, false},
                              {CubicBSpline, false}, {CubicCatmullRom, false}, {CubicBC, false},
                              {Lanczos, false},      {SuperSampling, false},   {Linear, true},
                              {CubicBC, true},       {Lanczos, true}};

Samples noise(Random& random, const Type& type, ImageSize size, int pixel, Placement placement) {
  Samples image(type, size, pixel, placement);
  for (int y = 0; y < size.height; ++y)
    for (int i = 0; i < size.width * pixel; ++i) {
      uint8_t* const sample = image.at(0, y, i);
      const uint32_t bits = random.bits();
      // Integers take the raw bits and so reach their whole range. Raw bits could make a NaN or an
      // infinity of a floating-point sample, so there the number is scaled to between -high and
      // high.
      if (type.isInteger()) std::memcpy(sample, &bits, type.bytes);
      else type.set(sample, int32_t(bits) * (type.high / 0x1p31));
    }
  return image;
}

Job jobFor(const Scene& scene, InterpolationKind kind, const Samples& src, const Samples& dst, int channels) {
  const auto mapping = [](int size, int first, int count, double factor, double shift) {
    // A scene maps source to destination, a job the other way round: d = shift + factor * s
    // becomes s = d / factor - shift / factor. By 0.5 from 1, the step is 2 and the offset -2, so
    // destination 1 begins at source 0.
    return Mapping{size, first, count, 1 / factor, -(shift / factor)};
  };
  const ImageRect to = scene.written;
  // Both images begin at row 0 of their canvas, and the mappings tell which part is written. No
  // buffer is lent here; a test that wants one sets it afterwards. A layout of 4 samples with 3
  // channels leaves the fourth sample alone.
  return {
      .source = {reinterpret_cast<const std::byte*>(src.row(0)), src.step()},
      .destination = {reinterpret_cast<std::byte*>(dst.row(0)), dst.step()},
      .across = mapping(scene.size.width, to.x, to.width, scene.xFactor, scene.xShift),
      .down = mapping(scene.size.height, to.y, to.height, scene.yFactor, scene.yShift),
      .kind = kind,
      .superSampleArea = scene.xFactor * scene.yFactor,
      .buffer = nullptr,
      .bufferSize = 0,
      .layout = {src.pixel, channels},
  };
}

Status runEngine(const Job& job, const Type& type, bool antialiased) {
  return (antialiased ? ResizeAntialiasEngine : ResizeEngine)(job, type.code);
}

testing::Message describe(const Type& type, Method method, const Scene& scene) {
  return testing::Message() << "type " << type.code << ", kind " << method.kind << (method.antialiased ? "a" : "")
                            << ", " << scene.size.width << " x " << scene.size.height << " by " << scene.xFactor;
}

// ---- Against the formulas ----

testing::AssertionResult followsFormulas(const Samples& src, const Samples& dst, const Scene& scene, Method method,
                                         bool inFixedPoint, int c = 0) {
  return reference::followsFormulas(src.type, method, scene, inFixedPoint, src.channel(c), dst.channel(c))
         << ", channel " << c;
}

TEST(ResizeEngine, FollowsTheFormulasInEveryType) {
  const DefaultArithmetic arithmetic;
  Random random;
  int turn = 0;
  for (const Type& type : types)
    for (const Method method : methods)
      for (const Scene& scene : scenesFor(random, method.kind)) {
        const Samples src = noise(random, type, scene.size, 1, placement(++turn));
        // turn / 3 moves on once in three turns, so that the placements of source and destination
        // meet in different pairs.
        const Samples dst(type, scene.canvas(), 1, placement(turn / 3));
        ASSERT_EQ(runEngine(jobFor(scene, method.kind, src, dst, 1), type, method.antialiased), StatusOk);
        const bool inFixedPoint = type.code == Elem8u && method.kind == Linear && !method.antialiased;
        // The engine has no super sampling for doubles, yet it answers StatusOk, so only the
        // untouched destination tells.
        if (type.code == Elem64f && method.kind == SuperSampling) EXPECT_TRUE(isUntouched(dst));
        else EXPECT_TRUE(followsFormulas(src, dst, scene, method, inFixedPoint)) << describe(type, method, scene);
      }
}

// The buffer decides how far the sums of a row reach at a time, and may decide the order of the passes.
TEST(ResizeEngine, AntialiasesInMuchAndLittleMemory) {
  const DefaultArithmetic arithmetic;
  const Scene scenes[] = {
      wholeScene({230, 125}, 0.5, 0.42),       // several batches of rows
      wholeScene({2200, 5}, 0.45, 0.4),        // several runs of sums
      wholeScene({20000, 2}, 1 / 600.0, 1.5),  // windows that are filtered by tiles
      wholeScene({20, 9}, 3.3, 0.4),           // only the height shrinks
  };
  Random random;
  for (const Scene& scene : scenes)
    for (const auto& [code, pixel] : {std::pair{Elem32f, 1}, {Elem8u, 4}}) {
      const Samples src = noise(random, types[code], scene.size, pixel, odd);
      // One byte is too little for a single float, two megabytes are plenty. Both have to give the
      // same picture within tolerance.
      for (const int bytes : {1, 1 << 21}) {
        const Picture<uint8_t> buffer(bytes);
        // A sum that is read before it was written turns the result into a NaN, which a buffer of
        // zeros would hide.
        std::memset(buffer.data(), 0xFF, bytes);  // NaNs
        const Samples dst(src.type, scene.canvas(), pixel, tight);
        Job job = jobFor(scene, Linear, src, dst, std::min(pixel, 3));
        job.buffer = buffer.data();
        job.bufferSize = bytes;
        ASSERT_EQ(ResizeAntialiasEngine(job, code), StatusOk);
        // Only the last channel is compared: channel 0 of one, or channel 2 of the three that lie
        // in four samples.
        EXPECT_TRUE(followsFormulas(src, dst, scene, {Linear, true}, false, job.layout.channels - 1))
            << describe(src.type, {Linear, true}, scene) << ", " << bytes << " bytes";
      }
    }
}

TEST(ResizeEngine, WritesNothingForAnUnknownKindOrType) {
  const Scene scene = wholeScene({8, 8}, 1, 1);
  const Samples src(types[0], scene.size, 1, tight), dst(types[0], scene.canvas(), 1, tight);
  // A fresh source holds the same untouched bytes as the destination, so a copied pixel would go
  // unnoticed without this.
  for (int y = 0; y < 8; ++y) std::memset(src.row(y), 0, 8);
  // The engines report success even for what they do not know, so a caller cannot learn of it from
  // the status.
  EXPECT_EQ(ResizeEngine(jobFor(scene, InterpolationKind(3), src, dst, 1), Elem8u), StatusOk);
  EXPECT_EQ(ResizeAntialiasEngine(jobFor(scene, Linear, src, dst, 1), ElementType(5)), StatusOk);
  EXPECT_TRUE(isUntouched(dst));
}

// ---- Layouts against one channel ----

// Channel c is the plane's where the scene writes, bit for bit. All else is untouched, and so is all without a plane.
testing::AssertionResult holdsPlane(const Samples& image, int c, const Samples* plane, const Scene& scene) {
  // This is as long as the largest element, and the comparison below uses only as many bytes as
  // the type has.
  uint8_t untouched[sizeof(double)];
  std::memset(untouched, GuardedRows::Untouched, sizeof untouched);
  for (int y = 0; y < scene.canvas().height; ++y)
    for (int x = 0; x < scene.canvas().width; ++x) {
      // The plane is read at the same place of an equally large canvas, so no shift between the
      // two goes unnoticed.
      const uint8_t* const expected = plane && scene.writes(x, y) ? plane->at(x, y) : untouched;
      if (std::memcmp(image.at(x, y, c), expected, image.type.bytes))
        return differsAt(x, y, image.type.get(image.at(x, y, c)), image.type.get(expected));
    }
  return gapsAreUntouched(image);
}

void expectLikePlanes(Random& random, const Type& type, Method method, const Scene& scene, EngineLayout layout) {
  // The interleaved image is made first, and its channels are then copied out into planes. Both
  // runs thus see the same samples, and any difference comes from the layout.
  const Samples src = noise(random, type, scene.size, layout.pixelStride, placement(random.between(0, 2)));
  const Samples dst(type, scene.canvas(), layout.pixelStride, odd);
  ASSERT_EQ(runEngine(jobFor(scene, method.kind, src, dst, layout.channels), type, method.antialiased), StatusOk);

  std::vector<Samples> sources, results;
  const uint8_t *sourcePlanes[4] = {}, *resultPlanes[4] = {};
  for (int c = 0; c < layout.channels; ++c) {
    // The addresses are taken while the vectors still grow, so moving a Samples has to leave its
    // memory where it is.
    sourcePlanes[c] = sources.emplace_back(type, scene.size, 1, tight).row(0);
    resultPlanes[c] = results.emplace_back(type, scene.canvas(), 1, tight).row(0);
    for (int y = 0; y < scene.size.height; ++y)
      for (int x = 0; x < scene.size.width; ++x) std::memcpy(sources[c].at(x, y), src.at(x, y, c), type.bytes);
  }
  // The planes share one size and one step, so the first pair can stand for all of them in the
  // job. Its layout has a pixel stride of 1 but still the full number of channels.
  Job planar = jobFor(scene, method.kind, sources[0], results[0], layout.channels);
  planar.layout.planar = true;
  // For planes, first does not point to samples but to an array with the address of each plane.
  planar.source.first = reinterpret_cast<const std::byte*>(sourcePlanes);
  planar.destination.first = reinterpret_cast<std::byte*>(resultPlanes);
  ASSERT_EQ(runEngine(planar, type, method.antialiased), StatusOk);

  // The loop runs over the stride, not the channels, so a fourth sample without a plane is checked
  // to be untouched.
  for (int c = 0; c < layout.pixelStride; ++c)
    EXPECT_TRUE(holdsPlane(dst, c, c < layout.channels ? &results[c] : nullptr, scene))
        << describe(type, method, scene) << ", channel " << c << " of " << layout.channels;
  // The plane is compared with itself where the scene writes, so this only tests that everything
  // around it is untouched.
  EXPECT_TRUE(holdsPlane(results[0], 0, &results[0], scene));
}

TEST(ResizeEngine, TreatsChannelsLikePlanes) {
  const DefaultArithmetic arithmetic;
  constexpr Method families[] = {{Nearest, false}, {Linear, false},        {CubicBC, false},
                                 {Lanczos, false}, {SuperSampling, false}, {Linear, true}};
  Random random;
  int turn = 0;
  for (const Type& type : types)
    for (const Method method : families)
      for (const EngineLayout layout : {EngineLayout{3, 3}, {4, 3}, {4, 4}}) {
        const std::vector<Scene> scenes = scenesFor(random, method.kind);
        expectLikePlanes(random, type, method, scenes[0], layout);
        // Each type takes 18 turns, so turns alone would bring the same scenes back after two
        // types, as 36 is a multiple of 4. With type.code added, a method and layout meet another
        // scene in each of the first four types.
        expectLikePlanes(random, type, method, scenes[1 + (turn++ + type.code) % 4], layout);
      }
}

// ---- The named kernels ----

// So many slots with the types in their order from `first` on.
struct SlotRun {
  InterpolationKind kind;
  // A count of 3 from Elem8u covers 8u, 16u and 32f, a count of 4 adds 16s, and 5 adds 64f.
  int channels, count;
  ElementType first = Elem8u;
  // An alternative kernel does its own arithmetic, so it is held against the formulas. The others
  // have to match the engine bit for bit.
  bool isAlternative = false;
};

// clang-format off
constexpr SlotRun runs[] = {
    {Nearest, 3, 4}, {Nearest, 1, 4}, {Nearest, 4, 4},
    {Nearest, 1, 1, Elem64f}, {Nearest, 3, 1, Elem64f}, {Nearest, 4, 1, Elem64f},
    {Linear, 3, 4, Elem8u, true}, {Linear, 1, 4, Elem8u, true},
    {Linear, 4, 4}, {Linear, 1, 5}, {Linear, 3, 1, Elem64f},
    {CubicLagrange, 4, 3, Elem8u, true}, {CubicLagrange, 1, 3, Elem8u, true},
    {CubicBC, 3, 4}, {CubicBC, 1, 5}, {CubicBC, 4, 1, Elem64f},
    {Lanczos, 3, 3, Elem8u, true}, {Lanczos, 1, 3, Elem8u, true},
    {Lanczos, 4, 4}, {Lanczos, 1, 5}, {Lanczos, 3, 1, Elem64f},
};
// clang-format on

void expectWorks(Kernel kernel, Random& random, const Type& type, Method method, int channels, bool isAlternative) {
  const Scene scene = randomScene(random, method.kind);
  // Every kernel with several channels gets pixels of four samples, so that with three of them
  // there is a fourth to leave alone.
  const Samples src = noise(random, type, scene.size, channels == 1 ? 1 : 4, odd);
  const Samples dst(type, scene.canvas(), src.pixel, tight), engines(type, scene.canvas(), src.pixel, tight);
  ASSERT_EQ(kernel(jobFor(scene, method.kind, src, dst, channels)), StatusOk);
  if (isAlternative) {
    // Under Linear, the alternative kernels count as fixed point for all integers, where the
    // engine does so for 8 bits only. The samples beyond the channels have no plane and have to be
    // untouched.
    for (int c = 0; c < src.pixel; ++c)
      EXPECT_TRUE(c < channels ? followsFormulas(src, dst, scene, method, method.kind == Linear && type.isInteger(), c)
                               : holdsPlane(dst, c, nullptr, scene));
  } else {
    runEngine(jobFor(scene, method.kind, src, engines, channels), type, method.antialiased);
    // The cast brings back the byte-wise access of the base class, which Samples hides. Comparing
    // bytes also covers the fourth sample, which neither run may write.
    EXPECT_TRUE(matchesBits(dst, static_cast<const Picture<uint8_t>&>(engines)));
  }
}

TEST(InteriorKernelTable, HoldsAWorkingKernelInEverySlot) {
  const DefaultArithmetic arithmetic;
  Random random;
  // The slot runs on across all runs, so their order and counts have to mirror the table. They add
  // up to 65, and a kernel added to the table without a run fails the last check.
  size_t slot = 0;
  for (const SlotRun& run : runs)
    for (int i = 0; i < run.count; ++i, ++slot) {
      SCOPED_TRACE(slot);
      expectWorks(InteriorKernelTable[slot], random, types[run.first + i], {run.kind, false}, run.channels,
                  run.isAlternative);
    }
  EXPECT_EQ(slot, std::size(InteriorKernelTable));
}

TEST(ResizeAntialiasKernel, WorksUnderEveryName) {
  const DefaultArithmetic arithmetic;
  constexpr int channels[] = {1, 3, 4};
  // Rows are indexed by type.code and columns follow channels, so both orders have to be kept.
  constexpr Kernel kernels[][std::size(channels)] = {
      {ResizeAntialiasKernel_8u_C1, ResizeAntialiasKernel_8u_C3, ResizeAntialiasKernel_8u_C4},
      {ResizeAntialiasKernel_16u_C1, ResizeAntialiasKernel_16u_C3, ResizeAntialiasKernel_16u_C4},
      {ResizeAntialiasKernel_32f_C1, ResizeAntialiasKernel_32f_C3, ResizeAntialiasKernel_32f_C4},
      {ResizeAntialiasKernel_16s_C1, ResizeAntialiasKernel_16s_C3, ResizeAntialiasKernel_16s_C4},
      {ResizeAntialiasKernel_64f_C1, ResizeAntialiasKernel_64f_C3, ResizeAntialiasKernel_64f_C4},
  };
  Random random;
  for (const Type& type : types)
    for (size_t i = 0; i < std::size(channels); ++i) {
      SCOPED_TRACE(testing::Message() << "type " << type.code << ", " << channels[i] << " channels");
      expectWorks(kernels[type.code][i], random, type, {Lanczos, true}, channels[i], false);
    }
}

// Slots 49 to 51 have several channels, 52 to 54 have one.
TEST(InteriorKernelTable, AlternativeLanczosClampsOnSourcesSmallerThanItsWindow) {
  const DefaultArithmetic arithmetic;
  // In the first two sizes only one side is shorter than the six lines of a window. The loop adds
  // all 25 sizes from 1 x 1 to 5 x 5.
  std::vector<ImageSize> sizes = {{8, 2}, {5, 8}};
  for (int i = 0; i < 25; ++i) sizes.push_back({1 + i % 5, 1 + i / 5});
  Random random;
  for (int i = 0; i < 6; ++i)
    for (const ImageSize size : sizes)
      for (const Placement guarded : {tight, atFront}) {
        const Scene scene = wholeScene(size, 1.3, 1.3);
        // i counts from slot 49: i % 3 gives 8u, 16u or 32f, and the first three slots take three
        // channels, the others one.
        const Samples src = noise(random, types[i % 3], size, i < 3 ? 3 : 1, guarded);
        const Samples dst(src.type, scene.canvas(), src.pixel, tight);
        ASSERT_EQ(InteriorKernelTable[49 + i](jobFor(scene, Lanczos, src, dst, src.pixel)), StatusOk);
        for (int c = 0; c < src.pixel; ++c)
          ASSERT_TRUE(followsFormulas(src, dst, scene, {Lanczos, false}, false, c))
              << describe(src.type, {Lanczos, false}, scene);
      }
}

// Random weights for the lines that a scene writes along an axis: as a kernel takes them, and as the reference does.
struct OwnWeights {
  // The weights lie one line after another, in the order of the taps, and the lines hold the same
  // numbers beside the positions they belong to.
  std::vector<double> records;
  std::vector<reference::Taps> lines;

  OwnWeights(Random& random, reference::Axis axis, const Mapping& mapping, InterpolationKind kind) {
    for (int i = 0; i < mapping.count; ++i)
      for (reference::Tap& tap : lines.emplace_back(axis.tapsOf(mapping.first + i, kind, false)).taps)
        tap.weight = records.emplace_back(random.real(-1, 2));
  }
};

TEST(InteriorKernelTable, DoubleKernelsApplyTheCallersWeightsUnchanged) {
  const DefaultArithmetic arithmetic;
  const struct {
    Kernel kernel;
    InterpolationKind kind;
    int channels;
  } cases[] = {{ResizeCubicInterior_64f_C1, CubicBC, 1},
               {ResizeCubicInterior_64f_Cn, CubicBC, 4},
               {ResizeLanczosInterior_64f_C1, Lanczos, 1},
               {ResizeLanczosInterior_64f_Cn, Lanczos, 3}};
  // By 2 the positions repeat every second column and by 0.75 every third row, so a kernel that
  // reused weights for equal positions would be caught.
  const Scene scene = wholeScene({9, 16}, 2, 0.75, 1, 2);  // its positions repeat, but its weights do not
  Random random;
  for (const auto& [kernel, kind, channels] : cases) {
    const Samples src = noise(random, types[Elem64f], scene.size, channels, odd);
    const Samples dst(src.type, scene.canvas(), channels, tight);
    Job job = jobFor(scene, kind, src, dst, channels);
    const OwnWeights across(random, {scene.size.width, scene.xFactor, scene.xShift}, job.across, kind);
    const OwnWeights down(random, {scene.size.height, scene.yFactor, scene.yShift}, job.down, kind);
    // The job only borrows the weights, so both OwnWeights have to live until the kernel returns.
    job.across.weights = across.records.data();
    job.down.weights = down.records.data();
    ASSERT_EQ(kernel(job), StatusOk);
    for (int c = 0; c < channels; ++c)
      for (int y = 0; y < job.down.count; ++y)
        for (int x = 0; x < job.across.count; ++x)
          ASSERT_NEAR(dst(job.across.first + x, job.down.first + y, c),
                      weightedSum(across.lines[x], down.lines[y], src.channel(c)), 1e-9)
              << "kind " << kind << " at " << x << ", " << y;
  }
}

TEST(InteriorKernelTable, AlternativeCubicsRoundHalvesAwayInEveryVariant) {
  // By half a pixel, destination 3 lies midway between columns 2 and 3. Catmull-Rom weighs columns
  // 1 to 4 by -1, 9, 9 and -1 sixteenths: (-1 + 18 + 27 - 4) / 16 = 2.5. Rounding to even would
  // give 2.
  const Scene scene = wholeScene({8, 4}, 1, 1, 0.5);
  const Samples src(types[Elem8u], scene.size, 1, tight), dst(types[Elem8u], scene.canvas(), 1, tight);
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 8; ++x) *src.at(x, y) = uint8_t(x);
  ResizeCubicAltInterior_8u_C1(jobFor(scene, CubicCatmullRom, src, dst, 1));
  EXPECT_EQ(dst(3, 1), 3);  // between 2 and 3
}

}  // namespace
}  // namespace tessel::VARIANT
