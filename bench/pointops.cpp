/*
 * Times histograms, linear look-up tables and the unpacking of single bits, mostly against a copy
 * of the image. The levels come from spaced, which divides a range evenly and includes both ends.
 * The look-up tables work in place, so each turn reads what the last one wrote, and their values
 * are chosen to keep the image noise. addEqualLevels instead races a routine against itself, with
 * and without a repeated level.
 */
#include "routines.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

// Five levels from 0 to 256 are 0, 64, 128, 192 and 256. The count must be at least 2, as the step
// divides by count - 1. Whole levels lose their fraction.
template <class Level>
std::vector<Level> spaced(int count, int first, int last) {
  std::vector<Level> levels(count);
  for (int k = 0; k < count; ++k) levels[k] = Level(first + double(last - first) * k / (count - 1));
  return levels;
}

template <class T, class Routine>
void addEvenHistogram(const std::string& name, Routine routine, ImageSize size) {
  add(name, [=](State& state) {
    const Noise<T> src(size);
    // 257 levels bound 256 bins. Both arrays are handed over without being filled.
    int32_t bins[256], levels[257];
    // The sum is computed as an int, so it doesn't wrap: 256 for bytes, 65536 for 16 bits.
    const int end = std::numeric_limits<T>::max() + 1;
    race(state, [&] { expectOk(routine(src.data(), src.step(), size, bins, levels, 257, 0, end)); },
         {copyOf(src.bytes())});
  });
}

// The lines turn the image into its negative, so that it stays noise.
template <class T, class Knot>
void addLookUp(const std::string& name, Status (*routine)(T*, int32_t, ImageSize, const Knot*, const Knot*, int32_t),
               ImageSize size, int count, int end) {
  add(name, [=](State& state) {
    const Noise<T> image(size);
    // For 5 knots up to 256, the levels 0, 64, 128, 192, 256 get the values 255, 191, 127, 63, -1.
    // A pixel p thus becomes 255 - p. The -1 belongs to level 256, which a byte never reaches.
    const auto levels = spaced<Knot>(count, 0, end), values = spaced<Knot>(count, end - 1, -1);
    race(state, [&] { expectOk(routine(image.data(), image.step(), size, values.data(), levels.data(), count)); },
         {copyOf(image.bytes())});
  });
}

// Levels of which two are equal, as quantiles often are, against levels that all differ.
void addEqualLevels(const std::string& name, int count, std::function<Status(const Noise<float>&, const float*)> call) {
  // The call takes the levels as a parameter, so that both sides of the race run the same code on
  // the same image.
  add(name + "/" + std::to_string(count) + " levels, two equal", [=](State& state) {
    const Noise<float> image({640, 240});
    const auto distinct = spaced<float>(count, 0, 256);
    auto twoEqual = distinct;
    // The first range becomes empty, from 0 to 0, and the second now starts at 0. The levels still
    // don't decrease.
    twoEqual[1] = twoEqual[0];
    race(state, [&] { expectOk(call(image, twoEqual.data())); },
         {{"none equal", [&] { expectOk(call(image, distinct.data())); }}});
  });
}

BENCHMARKS() {
  for (const ImageSize size : {ImageSize{32, 32}, FullHd}) {
    const std::string shape = "/" + std::to_string(size.width) + "x" + std::to_string(size.height);
    addEvenHistogram<uint8_t>("HistogramEven_8u_C1R" + shape, HistogramEven_8u_C1R, size);
    addEvenHistogram<uint16_t>("HistogramEven_16u_C1R" + shape, HistogramEven_16u_C1R, size);
    // The types of pixels and knots follow from the routine. The end is one above the largest
    // pixel.
    addLookUp("LUT_Linear_8u_C1IR" + shape, LUT_Linear_8u_C1IR, size, 5, 256);
    addLookUp("LUT_Linear_16u_C1IR" + shape, LUT_Linear_16u_C1IR, size, 5, 65536);
  }

  for (const int count : {2, 16, 256}) {
    const std::string levelCount = "/" + std::to_string(count) + " levels";
    addLookUp("LUT_Linear_32f_C1IR" + levelCount, LUT_Linear_32f_C1IR, FullHd, count, 256);
    add("HistogramRange_32f_C1R" + levelCount, [=](State& state) {
      const Noise<float> src(FullHd);
      const auto levels = spaced<float>(count, 0, 256);
      // There is one bin between two neighbouring levels, so 2 levels leave a single bin.
      std::vector<int32_t> bins(count - 1);
      const auto ours = [&] {
        expectOk(HistogramRange_32f_C1R(src.data(), src.step(), FullHd, bins.data(), levels.data(), count));
      };
      race(state, ours, {copyOf(src.bytes())});
    });
  }

  // The count here must agree with the one in the call and be one more than the bins.
  addEqualLevels("HistogramRange_32f_C1R", 4097, [](const Noise<float>& src, const float* levels) {
    int32_t bins[4096];
    return HistogramRange_32f_C1R(src.data(), src.step(), src.size(), bins, levels, 4097);
  });
  addEqualLevels("LUT_Linear_32f_C1IR", 257, [](const Noise<float>& image, const float* levels) {
    // The same array serves as values and as levels, so the lines map each level to itself.
    return LUT_Linear_32f_C1IR(image.data(), image.step(), image.size(), levels, levels, 257);  // it stays noise
  });

  for (const int offset : {0, 3})
    add("Convert_1u8u_C1R/from bit " + std::to_string(offset), [=](State& state) {
      // 1920 pixels take 240 bytes. From bit 3 on, a row ends at bit 1923 and reaches into one
      // more byte.
      const Noise<uint8_t> bits({FullHd.width / 8 + 1, FullHd.height}), dst(FullHd);
      const auto ours = [&] {
        expectOk(Convert_1u8u_C1R(bits.data(), bits.step(), offset, dst.data(), dst.step(), FullHd));
      };
      race(state, ours, {copyOf(dst.bytes())});
    });
}

}  // namespace
}  // namespace tessel::VARIANT
