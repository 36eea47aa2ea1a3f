/*
 * Compares dilation and erosion with a plain scan of the mask: extreme() derives an expected pixel
 * from the definition, and the routine's output has to equal it. Masks, sizes and sparse pictures
 * are drawn in sequence from a Random, so adding or moving a draw changes what later turns see.
 * One group of tests passes the mask with the call and reads real pixels around the region.
 * Another first builds a state, by allocation or inside a given block, and has the border
 * replicated. The last tests build states within small byte budgets and bound the memory that
 * large masks may take.
 */
#include <vector>

#include "morphology/builder.h"
#include "routines.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;
using morphology::applyWithBorder;
using morphology::Mask;
using morphology::Max;
using morphology::Min;

// Cells are stored row by row, size.width to a row, and a nonzero value means set. The anchor is a
// cell index counted from the top left corner.
struct TestMask {
  ImageSize size;
  AnchorPoint anchor;
  std::vector<uint8_t> cells;

  // The result points into cells, so it must not outlive this object or a change to the vector's
  // length.
  operator Mask() const { return {cells.data(), size, anchor}; }
  bool isBlank() const { return std::count(cells.begin(), cells.end(), 0) == ptrdiff_t(cells.size()); }

  // The extreme of pixelAt(column, row) over the set cells, both counted from the anchor.
  template <class PixelAt>
  auto extreme(bool largest, PixelAt pixelAt) const {
    // The first set cell replaces this value because found is still false. It survives only under
    // a blank mask, whose result is therefore the pixel at the anchor itself, which is what a
    // state built from a blank mask is expected to yield.
    auto extreme = pixelAt(0, 0);
    bool found = false;
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        if (!cells[y * size.width + x]) continue;
        const auto pixel = pixelAt(x - anchor.x, y - anchor.y);
        if (!found || (largest ? pixel > extreme : pixel < extreme)) extreme = pixel;
        found = true;
      }
    return extreme;
  }
};

// Full masks, a few rectangles, discs and noise, with anchors at the corners and anywhere. Some are blank.
TestMask randomMask(Random& random, ImageSize size) {
  // Yields an index from 0 to side - 1, so the anchor lies within the mask. With a side of 1 all
  // three choices are 0.
  const auto position = [&](int side) {
    const int choices[] = {0, side - 1, random.between(0, side - 1)};
    return random.oneOf(choices);
  };
  // The cells start at zero, so the mask is blank until a shape below sets some of them.
  TestMask mask{size, {position(size.width), position(size.height)}, std::vector<uint8_t>(areaOf(size))};
  // Set cells get varying nonzero values, because a routine has to treat 1 and 255 alike. Where
  // rectangles overlap, a cell is merely overwritten with another nonzero value.
  const auto set = [&](auto isSet) {
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x)
        if (isSet(x, y)) mask.cells[y * size.width + x] = random.between(1, 255);
  };
  const int kind = random.between(0, 3);
  if (kind == 0) set([](int, int) { return true; });
  if (kind == 1) set([&](int, int) { return random.between(0, 2) > 0; });
  // In a 6 by 6 mask the threshold is 36 / 4 = 9: cell (3, 3) gives 9 + 9 = 18 and is set, cell
  // (0, 3) gives 0 + 9 and is not. A 1 by 1 mask compares 0 with 0 and stays blank.
  if (kind == 2) set([&](int x, int y) { return x * (size.width - x) + y * (size.height - y) > areaOf(size) / 4; });
  // Drawing zero rectangles is one of the ways to a blank mask.
  for (int n = kind == 3 ? random.between(0, 3) : 0; n > 0; --n) {
    const int left = random.between(0, size.width - 1), right = random.between(left, size.width - 1);
    const int top = random.between(0, size.height - 1), bottom = random.between(top, size.height - 1);
    set([=](int x, int y) { return x >= left && x <= right && y >= top && y <= bottom; });
  }
  return mask;
}

struct Case {
  ImageSize roi, mask;
};

// Small masks, masks that take several passes across or down, masks larger than the image, several strips.
Case randomCase(Random& random, int turn, int pixelBytes = 1) {
  // These are upper limits, chosen by turn modulo 4. The sides are then drawn from 1 up to them,
  // so small cases turn up in all four kinds.
  const Case limits[] = {{{150, 9}, {6, 6}}, {{70, 6}, {90, 3}}, {{40, 12}, {3, 110}}, {{40, 8}, {30, 30}}};
  Case c = limits[turn % std::size(limits)];
  for (int* side : {&c.roi.width, &c.roi.height, &c.mask.width, &c.mask.height}) *side = random.between(1, *side);
  // Multiples of 20 are multiples of 4 too, so the wide images go with the first kind, the small
  // masks. Dividing by the pixel size keeps rows at about 8200 bytes: 16-byte pixels add 512
  // columns.
  if (turn % 20 == 0) c.roi.width += 8200 / pixelBytes;
  return c;
}

// The larger the mask, the fewer pixels stand out: else every window would hold the same extreme.
template <class T>
Picture<T> sparseNoise(Random& random, ImageSize size, const TestMask& mask, Placement where) {
  // About one pixel in rarity + 1 gets a random value and the others are 100. A 6 by 6 mask gives
  // 9, so one pixel in ten stands out and a full window holds three or four of them. Below four
  // cells rarity is 0 and all pixels are random.
  const int rarity = int(areaOf(mask.size) / 4);
  return {size.width, size.height, where,
          [&](int, int) { return random.between(0, rarity) ? 100 : random.value<T>(); }};
}

// ---- With a mask for each call ----

void expectPerCall(Random& random, ImageSize roi, const TestMask& mask, int turn) {
  // The kind of case repeats every four turns, so the direction changes only after four: turns 0
  // to 3 erode, 4 to 7 dilate. With turn % 2 a kind would always meet the same operation.
  const bool dilates = turn / 4 % 2;
  const auto routine = dilates ? Dilate_8u_C1R : Erode_8u_C1R;
  const auto [left, top] = mask.anchor;
  // Per-call routines read real neighbours, so the source is larger than the region by the mask's
  // size less one. A region of 150 by 9 under a 6 by 6 mask reads 155 by 14 pixels, and the region
  // starts at (left, top) in them.
  const ImageSize read{roi.width + mask.size.width - 1, roi.height + mask.size.height - 1};
  // The copy is taken before any call, so the in-place run starts from the same pixels in memory
  // placed differently.
  const auto src = sparseNoise<uint8_t>(random, read, mask, placement(turn)), both = src.copy(placement(turn + 1));
  const Picture<uint8_t> dst(roi.width, roi.height, placement(turn + 2));

  ASSERT_EQ(
      routine(src.data(left, top), src.step(), dst.data(), dst.step(), roi, mask.cells.data(), mask.size, mask.anchor),
      StatusOk);
  ASSERT_TRUE(matches(dst, [&](int x, int y) {
    return mask.extreme(dilates, [&](int dx, int dy) { return src(left + x + dx, top + y + dy); });
  })) << turn;

  // Source and destination are now the same pixels, so a result may overwrite a pixel that later
  // windows still need. The expected values come from dst, which has just been checked against the
  // definition.
  ASSERT_EQ(routine(both.data(left, top), both.step(), both.data(left, top), both.step(), roi, mask.cells.data(),
                    mask.size, mask.anchor),
            StatusOk);
  ASSERT_TRUE(matches(both,
                      [&](int x, int y) {
                        // Outside the region the picture has to keep its old pixels, including the
                        // margin that was read.
                        return isInside({x - left, y - top}, roi) ? dst(x - left, y - top) : src(x, y);
                      }))
      << "in place " << turn;
}

TEST(DilateAndErode, TakeTheExtremeUnderAnyMaskAlsoInPlace) {
  Random random;
  const LimitedHeap heap;
  for (int turn = 0; turn < 400; ++turn) {
    const Case c = randomCase(random, turn);
    const TestMask mask = randomMask(random, c.mask);
    // A blank mask is refused with StatusZeroMask by these routines, so there is no output to
    // compare.
    if (mask.isBlank()) continue;
    // An ASSERT inside the helper returns from the helper alone; this wrapper is what ends the
    // loop at the first failing turn.
    ASSERT_NO_FATAL_FAILURE(expectPerCall(random, c.roi, mask, turn));
  }
}

TEST(DilateAndErode, NeedNoHeapForMasksOfUpTo32Cells) {
  Random random;
  const ImageSize roi{2500, 2};
  // A mask side is at most 32 here, so 31 extra columns and rows cover the reach of any anchor.
  const auto src = random.picture<uint8_t>(roi.width + 31, roi.height + 31);
  const Picture<uint8_t> dst(roi.width, roi.height);
  const LimitedHeap heap(0);
  for (int turn = 0; turn < 64; ++turn) {
    const int height = turn % 32 + 1;
    // The integer division keeps the area at 32 cells or fewer: height 5 gives 6 by 5, which is 30
    // cells, and height 32 gives a single column. The 64 turns go through the heights twice.
    const TestMask mask = randomMask(random, {32 / height, height});
    if (mask.isBlank()) continue;
    const auto [left, top] = mask.anchor;
    ASSERT_EQ(Dilate_8u_C1R(src.data(left, top), src.step(), dst.data(), dst.step(), roi, mask.cells.data(), mask.size,
                            mask.anchor),
              StatusOk);
    ASSERT_TRUE(matches(dst, [&](int x, int y) {
      return mask.extreme(true, [&](int dx, int dy) { return src(left + x + dx, top + y + dy); });
    })) << turn;
  }
}

TEST(DilateAndErode, CheckInTheirOrderAndWriteNothing) {
  const Picture<uint8_t> src(6, 6), dst(4, 4);
  // The one set cell is the last of nine, so a search for set cells that stops early would take
  // this mask for a blank one.
  const uint8_t set[9] = {0, 0, 0, 0, 0, 0, 0, 0, 1}, blank[9] = {};
  // Most rows break several rules at once, and the status names the one that must be checked
  // first. The order is pointers, steps, region, mask size, blank mask, anchor, and last whether
  // the steps span the rows. A region 4 wide under a mask 3 wide reads 6 bytes a row, so a source
  // step of 5 is too small. In the last row that sum is INT32_MAX + 2, which must not wrap round
  // in 32 bits.
  const struct {
    Status status;
    int32_t srcStep, dstStep;
    ImageSize roi;
    Mask mask;
  } cases[] = {
      {StatusNullPointer, 0, 0, {0, 0}, {nullptr, {0, 0}, {}}},
      {StatusBadStep, 0, 4, {0, 0}, {set, {0, 0}, {}}},
      {StatusBadStep, 6, -4, {0, 0}, {set, {0, 0}, {}}},
      {StatusBadSize, 1, 1, {4, 0}, {set, {0, 0}, {}}},
      {StatusBadMaskSize, 1, 1, {4, 4}, {blank, {0, 3}, {}}},
      {StatusZeroMask, 1, 1, {4, 4}, {blank, {3, 3}, {3, 0}}},
      {StatusBadAnchor, 1, 1, {4, 4}, {set, {3, 3}, {3, 0}}},
      {StatusStepTooSmall, 5, 4, {4, 4}, {set, {3, 3}, {}}},
      {StatusStepTooSmall, 6, 3, {4, 4}, {set, {3, 3}, {}}},
      {StatusStepTooSmall, INT32_MAX, INT32_MAX, {INT32_MAX, 1}, {set, {3, 3}, {}}},
  };
  for (const auto routine : {Dilate_8u_C1R, Erode_8u_C1R}) {
    for (const auto& [status, srcStep, dstStep, roi, mask] : cases)
      EXPECT_EQ(routine(src.data(), srcStep, dst.data(), dstStep, roi, mask.cells, mask.size, mask.anchor), status);
    EXPECT_EQ(routine(nullptr, 0, dst.data(), 4, {4, 4}, set, {3, 3}, {}), StatusNullPointer);
    EXPECT_EQ(routine(src.data(), 0, nullptr, 4, {4, 4}, set, {3, 3}, {}), StatusNullPointer);
  }
  EXPECT_TRUE(isUntouched(dst));
}

TEST(Morphology, JoinsALargeSquareFromFewParts) {
  const std::vector<uint8_t> cells(255 * 255, 1);
  // The mask has 65025 set cells, so the limit of 32 holds only if the plan builds large parts out
  // of smaller ones or the like, not cell by cell.
  const morphology::Plan plan({cells.data(), {255, 255}, {}});
  EXPECT_LE(plan.partCount().value(), 32);
}

TEST(Morphology, SurvivesEveryFailureOfTheHeap) {
  const ImageSize roi{2000, 1}, size{40, 40};
  const std::vector<uint8_t> cells(areaOf(size), 1);
  const auto src = Random().picture<uint8_t>(roi.width + 39, 40);
  const Picture<uint8_t> dst(roi.width);
  MorphologyState* state = nullptr;
  // With 0 the first request for memory fails; with 1 the first is granted and a later one fails.
  // Both must end in StatusOutOfMemory, with dst unwritten and state still null.
  for (const int blocks : {0, 1}) {
    {
      const LimitedHeap heap(blocks);
      EXPECT_EQ(Erode_8u_C1R(src.data(), src.step(), dst.data(), dst.step(), roi, cells.data(), size, {}),
                StatusOutOfMemory);
    }
    // A new limit is set up here because the call above may have used up the granted block of its
    // own.
    const LimitedHeap heap(blocks);
    EXPECT_EQ(MorphologyInitAlloc_8u_C1R(roi.width, cells.data(), size, {}, &state), StatusOutOfMemory);
  }
  EXPECT_TRUE(isUntouched(dst));
  EXPECT_EQ(state, nullptr);
}

// ---- With a state ----

template <class T>
struct Format {
  using Apply = Status(const T*, int32_t, T*, int32_t, ImageSize, int32_t, MorphologyState*);

  // The number of T elements in a pixel. Regions and state widths count pixels, while the test
  // pictures are sized in elements, hence the products with it.
  int samples;
  Status (*reportSize)(int32_t, const Mask&, int32_t*);
  Status (*buildInPlace)(int32_t, const Mask&, MorphologyState*);
  Status (*allocate)(int32_t, const Mask&, MorphologyState**);
  Apply *dilate, *erode;
};

// Gathers the functions for one element type and channel layout into a table, so that the helpers
// below need only T as a parameter. Dilation is the border routine with Max, erosion the same with
// Min.
template <class T, class Layout, class Builder = MorphologyStateBuilder<T, Layout>>
constexpr Format<T> format{Layout::samples,
                           Builder::reportSize,
                           Builder::buildInPlace,
                           Builder::allocate,
                           applyWithBorder<Max, T, Layout>,
                           applyWithBorder<Min, T, Layout>};

template <class T>
void expectWithBorder(Random& random, const Format<T>& format, MorphologyState* state, const TestMask& mask,
                      ImageSize roi, bool dilates) {
  const int n = format.samples;
  // The source is no larger than the region, so whatever a window takes from beyond it has to come
  // from the replicated border.
  const auto src = sparseNoise<T>(random, {roi.width * n, roi.height}, mask, random.oneOf(placements));
  const Picture<T> dst(roi.width * n, roi.height, random.oneOf(placements));
  const auto routine = dilates ? format.dilate : format.erode;
  ASSERT_EQ(routine(src.data(), src.step(), dst.data(), dst.step(), roi, BorderKindReplicate, state), StatusOk);
  ASSERT_TRUE(matches(dst, [&](int x, int y) {
    return mask.extreme(dilates, [&](int dx, int dy) {
      // Clamping acts on the pixel index, and the channel is added afterwards, so that a border
      // pixel repeats within its own channel. With three samples, x = 1 and dx = -1, pixel -1
      // becomes 0 and element 0 * 3 + 1 is read.
      return src(std::clamp(x / n + dx, 0, roi.width - 1) * n + x % n, std::clamp(y + dy, 0, roi.height - 1));
    });
  }));
}

// Every other state is built in a block of exactly the reported size. Each serves its widest image, then another.
template <class T>
void expectStates(const Format<T>& format, int turns) {
  Random random(format.samples);
  // A failed ASSERT in expectWithBorder does not leave this loop, so the condition looks for
  // failures itself.
  for (int turn = 0; turn < turns && !testing::Test::HasFailure(); ++turn) {
    SCOPED_TRACE(testing::Message() << format.samples << " of " << sizeof(T) << " bytes, turn " << turn);
    const Case c = randomCase(random, turn, format.samples * sizeof(T));
    const TestMask mask = randomMask(random, c.mask);
    // Turns 0 to 3 allocate and turns 4 to 7 build in place, so each of the four kinds of case
    // meets both ways.
    const bool inPlace = turn / 4 % 2;
    int32_t bytes = 0;
    ASSERT_EQ(format.reportSize(c.roi.width, mask, &bytes), StatusOk);
    const Picture<uint8_t> block(bytes, 1, {.distance = turn % 16 * 4});
    // This address serves the turns that build in place. In the others allocate replaces it, and
    // the block goes unused.
    auto* state = reinterpret_cast<MorphologyState*>(block.data());
    const LimitedHeap heap;
    ASSERT_EQ(inPlace ? format.buildInPlace(c.roi.width, mask, state) : format.allocate(c.roi.width, mask, &state),
              StatusOk);

    // Counted once the state exists: applying it twice must not ask the heap for anything more.
    const int requests = heap.requests();
    // Any nonzero remainder dilates here, and the next call does the opposite, so a state has to
    // serve both operations. Turn 3 erodes first and then dilates an image at most 20 pixels wide
    // and 3 high.
    expectWithBorder(random, format, state, mask, c.roi, turn % 3);
    expectWithBorder(random, format, state, mask, {random.between(1, lesser(c.roi.width, 20)), 3}, turn % 3 == 0);
    EXPECT_EQ(heap.requests(), requests);
    EXPECT_TRUE(block.gapsAreUntouched());
    // A state built in place lives in block, which releases that memory itself.
    if (!inPlace) MorphologyFree(state);
  }
}

TEST(MorphologyState, ServesEveryFormatWithReplicatedBorders) {
  expectStates(format<uint8_t, C1>, 200);
  for (const auto& each : {format<uint8_t, C3>, format<uint8_t, C4>}) expectStates(each, 24);
  expectStates(format<uint16_t, C1>, 24);
  expectStates(format<int16_t, C1>, 24);
  // Wide images come at turns divisible by 20, so 21 turns are the fewest that reach two of them:
  // turn 0 allocates its state and turn 20 builds it in place.
  for (const auto& each : {format<float, C1>, format<float, C3>, format<float, C4>}) expectStates(each, 21);
}

TEST(MorphologyState, KeepsDenormalsAndBearsNansInAHostileHost) {
  const uint8_t cells[] = {1, 1};
  // The pictures hold bit patterns. Row 0 has the denormals 1 to 20 in rising order, so the larger
  // of a pixel and its left neighbour is the pixel itself, and flushing to zero would show. Row 1
  // is all NaN. Comparing as integers is needed because a NaN never equals itself as a float.
  const Picture<uint32_t> src(20, 2, tight, [](int x, int y) { return y ? 0x7FC00000 : 1 + x; }), dst(20, 2);
  MorphologyState* state;
  ASSERT_EQ((format<float, C1>.allocate(20, {cells, {2, 1}, {1, 0}}, &state)), StatusOk);
  inHostileHost([&] {
    return format<float, C1>.dilate(reinterpret_cast<float*>(src.data()), src.step(),
                                    reinterpret_cast<float*>(dst.data()), dst.step(), src.size(), BorderKindReplicate,
                                    state);
  });
  EXPECT_TRUE(matches(dst, src));
  MorphologyFree(state);
}

TEST(MorphologyState, IsRefusedInOrder) {
  const uint8_t cells[9] = {1, 1, 1};
  const auto wide = format<float, C4>;
  // The output pointer is null in all the calls below, yet only the last row, faultless otherwise,
  // is refused for it: that check comes last. A null mask precedes the width, and the sizes
  // precede the anchor. A mask without height yields StatusBadSize here, not the StatusBadMaskSize
  // of the per-call routines.
  const struct {
    Status status;
    int32_t width;
    Mask mask;
  } cases[] = {
      {StatusNullPointer, 0, {nullptr, {0, 0}, {}}}, {StatusBadSize, 0, {cells, {3, 3}, {3, 0}}},
      {StatusBadSize, 4, {cells, {3, 0}, {}}},       {StatusBadAnchor, 4, {cells, {3, 3}, {0, -1}}},
      {StatusNullPointer, 4, {cells, {3, 3}, {}}},
  };
  for (const auto& [status, width, mask] : cases) {
    EXPECT_EQ(MorphologyInitAlloc_8u_C1R(width, mask.cells, mask.size, mask.anchor, nullptr), status);
    EXPECT_EQ(wide.reportSize(width, mask, nullptr), status);
    EXPECT_EQ(wide.buildInPlace(width, mask, nullptr), status);
  }
  MorphologyState* state = nullptr;
  int32_t bytes = 0;
  EXPECT_EQ(MorphologyInitAlloc_8u_C1R(INT32_MAX, cells, {3, 3}, {}, &state), StatusOutOfMemory);
  // At 16 bytes a pixel, 1 << 28 pixels make 4 GiB, more than the int32_t result can express. The
  // size must be refused, and bytes must stay 0.
  EXPECT_EQ(wide.reportSize(1 << 28, {cells, {3, 3}, {}}, &bytes), StatusOutOfMemory);
  EXPECT_TRUE(!state && !bytes);
  EXPECT_EQ(MorphologyFree(nullptr), StatusNullPointer);
}

TEST(DilateBorderReplicate, ChecksInItsOrderAndWritesNothing) {
  const uint8_t cell = 1;
  const Picture<uint8_t> src(5, 2), dst(5, 2);
  MorphologyState* state;
  // The state is made for images up to 4 pixels wide, while the pictures have 5.
  ASSERT_EQ(MorphologyInitAlloc_8u_C1R(4, &cell, {1, 1}, {}, &state), StatusOk);
  const auto dilate = DilateBorderReplicate_8u_C1R;
  EXPECT_EQ(dilate(src.data(), 0, dst.data(), 0, {0, 0}, 0, nullptr), StatusNullPointer);
  EXPECT_EQ(dilate(src.data(), 0, dst.data(), 0, {5, 0}, 0, state), StatusBadSize);
  EXPECT_EQ(dilate(src.data(), 4, dst.data(), 5, {5, 2}, 0, state), StatusBadStep);
  EXPECT_EQ(dilate(src.data(), 5, dst.data(), -5, {5, 2}, 0, state), StatusBadStep);
  EXPECT_EQ(dilate(src.data(), 5, dst.data(), 5, {5, 2}, 0, state), StatusInvalidArgument);
  // With all else in order, the region of 5 is wider than the state allows. The call before shows
  // that the border kind is checked ahead of this.
  EXPECT_EQ(dilate(src.data(), 5, dst.data(), 5, {5, 2}, BorderKindReplicate, state), StatusBadSize);
  EXPECT_TRUE(isUntouched(dst));
  EXPECT_EQ(MorphologyFree(state), StatusOk);
}

// ---- Within a budget ----

// Small budgets take small masks through all that large masks meet: coarser plans, narrower strips, pixels alone.
TEST(Morphology, TakesTheSameExtremesWithinAnyBudget) {
  using namespace morphology;
  Random random;
  for (int turn = 1; turn < 100 && !HasFailure(); ++turn) {
    SCOPED_TRACE(turn);
    const ImageSize limits[] = {{90, 4}, {5, 130}, {30, 30}}, limit = limits[turn % std::size(limits)];
    const TestMask mask = randomMask(random, {random.between(1, limit.width), random.between(1, limit.height)});
    const ImageSize roi{random.between(1, 100), 3};
    int32_t bytes = 0;
    ASSERT_EQ((format<uint8_t, C1>.reportSize(roi.width, mask, &bytes)), StatusOk);
    // Builds a state by hand from the plan and strips it is given, in a block of just the size
    // bytesFor names, then applies it like any other. The block owns the memory, so nothing is
    // freed. The inner bytes hides the reported size outside.
    const auto expectExtremes = [&](const Plan& plan, Strips strips) {
      const SafeSize bytes = State::bytesFor(plan, strips);
      const Picture<uint8_t> block(bytes.value());
      WorkArea area(block.data(), bytes);
      State::buildIn(area, plan, strips);
      expectWithBorder(random, format<uint8_t, C1>, reinterpret_cast<MorphologyState*>(block.data()), mask, roi,
                       turn % 2);
      return StatusOk;
    };
    // The range runs from a third of what reportSize names up to all of it, so a plan has to be
    // found under tight budgets as well.
    const int budget = random.between(bytes / 3, bytes);
    EXPECT_EQ(withPlanWithin(budget, mask, {Border::Replicated, 1, roi.width}, expectExtremes), StatusOk);
  }
}

TEST(AtFullSpeed, MorphologyTakesAtMost32MegabytesAnd16BytesACell) {
  const auto disc = [](int x, int y) { return (x - 250) * (x - 250) + (y - 250) * (y - 250) <= 250 * 250; };
  const struct {
    int width;
    ImageSize size;
    bool (*isSet)(int x, int y);
  } cases[] = {
      {4000, {501, 501}, disc},
      {40000, {501, 501}, disc},
      {4000, {1001, 1001}, [](int x, int y) { return x <= y; }},
      {4000, {3, 20000}, [](int x, int y) { return x <= y % 3; }},
      {2, {1, 1000000}, [](int, int) { return true; }},
  };
  for (const auto& [width, size, isSet] : cases) {
    SCOPED_TRACE(testing::Message() << size.width << "x" << size.height << " on " << width);
    TestMask mask{size, {}, {}};
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) mask.cells.push_back(isSet(x, y));
    // For 501 by 501 cells this is 32,000,000 + 16 * 251,001 = 36,016,016 bytes. The image width
    // does not enter, so 40000 columns must fit the same bound as 4000.
    const int64_t bound = 32'000'000 + 16 * areaOf(size);

    int32_t stateBytes = 0;
    EXPECT_EQ((format<uint8_t, C1>.reportSize(width, mask, &stateBytes)), StatusOk);
    EXPECT_LE(stateBytes, bound);

    Random random;
    const auto src = sparseNoise<uint8_t>(random, {width + size.width - 1, size.height}, mask, tight);
    const Picture<uint8_t> dst(width);
    // The heap object is new for each call, so the returned total covers that single erosion. The
    // region is one row in both uses.
    const auto bytesToErodeInto = [&](const Picture<uint8_t>& to) {
      const LimitedHeap heap;
      EXPECT_EQ(
          Erode_8u_C1R(src.data(), src.step(), to.data(), to.step(), dst.size(), mask.cells.data(), mask.size, {}),
          StatusOk);
      return int64_t(heap.requestedBytes());
    };
    EXPECT_LE(bytesToErodeInto(dst), bound);
    // Scanning a mask of up to a million cells for each pixel would be slow, so samples stand for
    // the row: a width of 4000 gives steps of 201 and 20 pixels. A width of 2 gives steps of 1 and
    // checks both.
    for (int x = 0; x < width; x += width / 20 + 1)
      EXPECT_EQ(dst(x), mask.extreme(false, [&](int dx, int dy) { return src(x + dx, dy); })) << x;
    // This overwrites the first row of src, so it must follow the comparison above, which still
    // reads the original pixels. Working in place may take one more byte for each column and mask
    // row: 4000 * 501 = 2,004,000 in the first case.
    EXPECT_LE(bytesToErodeInto(src), bound + int64_t(width) * size.height);
    EXPECT_TRUE(matches(dst, src));
  }
}

}  // namespace
}  // namespace tessel::VARIANT
