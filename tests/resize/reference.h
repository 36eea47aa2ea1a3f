// Resizing as its formulas say, one destination sample at a time, in double precision.
#pragma once
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "core/variant.h"
#include "support/support.h"

namespace tessel::VARIANT::reference {

// The distance t must not be negative, since only the upper end of the kernel is tested. At 0 the
// quotient would be 0 / 0, so sinc gives its limit, 1.
inline double lanczos(double t) {
  const auto sinc = [](double x) { return x == 0 ? 1 : std::sin(std::numbers::pi * x) / (std::numbers::pi * x); };
  return t < 3 ? sinc(t) * sinc(t / 3) : 0;
}

inline double mitchellNetravali(double b, double c, double t) {
  if (t < 1) return ((12 - 9 * b - 6 * c) * t * t * t + (12 * b + 6 * c - 18) * t * t + 6 - 2 * b) / 6;
  return t < 2 ? ((-b - 6 * c) * t * t * t + (6 * b + 30 * c) * t * t - (12 * b + 48 * c) * t + 8 * b + 24 * c) / 6 : 0;
}

// Kinds without a case of their own reach the Lanczos code below the switch. Weights are not
// normalised here; tapsOf does that.
inline double weightAt(uint32_t kind, bool antialiased, double t) {
  switch (kind) {
    case Linear:
      return std::max(0.0, 1 - t);
    case CubicLagrange:
      return t < 1 ? (t + 1) * (t - 1) * (t - 2) / 2 : t < 2 ? (1 - t) * (t - 2) * (t - 3) / 6 : 0;
    case CubicBSpline:
      return mitchellNetravali(1, 0, t);
    case CubicCatmullRom:
      return mitchellNetravali(0, 0.5, t);
    case CubicBC:
      return mitchellNetravali(0.5, 0.3, t);
  }
  if (antialiased) return lanczos(t);
  // Without antialiasing, the kernel is read from float samples 0.01 apart and interpolated
  // linearly. For t = 1.237 that is sample 123 plus 0.7 of the step to sample 124.
  const auto sample = [](int i) -> double { return test::asStored(float(lanczos(i / 100.0))); };
  const int hundredths = int(t * 100);
  return sample(hundredths) + (sample(hundredths + 1) - sample(hundredths)) * (t * 100 - hundredths);
}

struct Tap {
  int line;
  double weight;
};

// What a destination line is made of.
struct Taps {
  std::vector<Tap> taps;
  bool atEdge = false;  // some lay beyond the image
};

struct Axis {
  int size;
  double factor, shift;

  // Inverts destination = source * factor + shift. With factor 2 and shift 1, x = 5 comes from 2.5
  // - 0.5 = 2.
  double positionOf(double x, double offset = 0) const { return x * (1 / factor) + (-(shift / factor) - offset); }

  Taps tapsOf(int x, uint32_t kind, bool antialiased) const {
    Taps result;
    double total = 0;
    const auto add = [&](int line, double weight) {
      // Lines beyond the image repeat its border line, so one line may occur in several taps. A
      // tap of weight 0 sets atEdge as well.
      result.taps.push_back({std::clamp(line, 0, size - 1), weight});
      result.atEdge |= line < 0 || line >= size;
      total += weight;
    };
    if (kind == Nearest) {
      add(int(positionOf(x + 0.5, 1e-10)), 1);
    } else if (kind == SuperSampling) {
      const double from = positionOf(x), to = positionOf(x + 1);
      for (int j = int(std::floor(from)); j < to; ++j) add(j, std::min(j + 1.0, to) - std::max(j + 0.0, from));
    } else {
      const double centre = positionOf(x + 0.5, antialiased ? 0 : 0.5);
      // Shrinking widens the kernel to take in the skipped pixels: factor 0.25 gives a stretch of
      // 4. Enlarging leaves it at 1.
      const double stretch = antialiased ? std::max(1.0, 1 / factor) : 1;
      const double radius = stretch * (kind == Linear ? 1 : kind == Lanczos ? 3 : 2);
      // The lower end is exclusive and the upper inclusive, so plain Linear gets exactly two taps
      // even at a whole centre, where the second weighs 0. fixedPointSum relies on both.
      for (int j = int(std::floor(centre - radius)) + 1; j <= centre + radius; ++j)
        add(j, weightAt(kind, antialiased, std::abs(j - centre) / stretch));
    }
    for (Tap& tap : result.taps) tap.weight /= total;
    return result;
  }
};

template <class ValueAt>
double weightedSum(const Taps& line, ValueAt&& valueAt) {
  double sum = 0;
  for (const Tap& tap : line.taps) sum += tap.weight * valueAt(tap.line);
  return sum;
}

template <class SampleAt>
double weightedSum(const Taps& across, const Taps& down, SampleAt&& sampleAt) {
  return weightedSum(down, [&](int y) { return weightedSum(across, [&](int x) { return sampleAt(x, y); }); });
}

// Linear interpolation with weights of 14 bits. So many fraction bits are kept between its two steps.
template <class SampleAt>
double fixedPointSum(const Taps& across, const Taps& down, int keptBits, SampleAt&& sampleAt) {
  const auto mix = [](const Taps& taps, auto valueAt, int shift) {
    // The small addend keeps a product just under a whole number from losing a unit to truncation.
    // The other weight is the remainder to 16384, so the two always add up exactly.
    const int64_t weight = int(taps.taps[1].weight * 16384 + 1e-7);
    const int64_t sum = (16384 - weight) * int(valueAt(taps.taps[0].line)) + weight * int(valueAt(taps.taps[1].line));
    return int((sum + (1 << (shift - 1))) >> shift);
  };
  // The two shifts total 28 bits whatever is kept. With 6 bits kept, the first step shifts by 8
  // and turns a constant 255 into 16320, and the second shifts by 20. At the upper or lower edge
  // both shift by 14.
  const int kept = down.atEdge ? 0 : keptBits;
  return mix(
      down,
      [&](int y) {
        return mix(
            across, [&](int x) { return sampleAt(x, y); }, 14 - kept);
      },
      14 + kept);
}

// ---- Whole pictures ----

struct Type {
  int bytes;
  double low, high;

  bool isInteger() const { return bytes < 4; }
};

template <class T>
constexpr Type typeOf = {sizeof(T), std::is_integral_v<T> ? double(std::numeric_limits<T>::min()) : -1000,
                         std::is_integral_v<T> ? double(std::numeric_limits<T>::max()) : 1000};

struct Method {
  InterpolationKind kind;
  bool antialiased;
};

// How a picture is resized, and which pixels that writes.
struct Scene {
  ImageSize size;
  double xFactor, yFactor, xShift, yShift;
  ImageRect written;

  // One column and one row more than the written area, so that there are pixels for which writes()
  // is false.
  ImageSize canvas() const { return {written.x + written.width + 1, written.y + written.height + 1}; }
  bool writes(int x, int y) const {
    return x >= written.x && x < written.x + written.width && y >= written.y && y < written.y + written.height;
  }
};

inline double toleranceOf(const Type& type, Method method) {
  if (method.kind == Nearest) return 0;
  // Rounding to a whole number may move a result by 0.5; the rest allows for error in the
  // arithmetic, about 0.066 for uint16_t.
  if (type.isInteger()) return 0.5 + type.high * 1e-6;
  return type.bytes == sizeof(float) ? 2e-3 : method.kind == Lanczos && !method.antialiased ? 2e-6 : 1e-9;
}

// Compares one channel of all that is written.
template <class SampleAt, class ResultAt>
testing::AssertionResult followsFormulas(const Type& type, Method method, const Scene& scene, bool inFixedPoint,
                                         SampleAt sampleAt, ResultAt resultAt) {
  const Axis across{scene.size.width, scene.xFactor, scene.xShift},
      down{scene.size.height, scene.yFactor, scene.yShift};
  const bool is16u = type.bytes == 2 && type.low == 0;
  const bool cutsOff = is16u && method.kind == Linear && !method.antialiased && variant >= VariantSse41;

  std::vector<Taps> rows;
  for (int i = 0; i < scene.written.height; ++i)
    rows.push_back(down.tapsOf(scene.written.y + i, method.kind, method.antialiased));
  for (int x = scene.written.x; x < scene.written.x + scene.written.width; ++x) {
    const Taps column = across.tapsOf(x, method.kind, method.antialiased);
    std::vector<double> sums(scene.size.height);  // of the source's rows
    // The horizontal sums depend on the column alone, so they are formed once and shared by all
    // destination rows.
    for (int y = 0; y < scene.size.height; ++y) sums[y] = weightedSum(column, [&](int x) { return sampleAt(x, y); });
    for (int y = scene.written.y; const Taps& row : rows) {
      double expected = inFixedPoint ? fixedPointSum(column, row, type.bytes == 1 ? 6 : 0, sampleAt)
                                     : weightedSum(row, [&](int y) { return sums[y]; });
      // A result that is cut off lies up to 1 below the exact sum. Moving the expectation to the
      // middle of that range lets the rounding tolerance serve: 10.7 becomes 10.2, which accepts
      // 10 but not 11.
      if (cutsOff && !inFixedPoint && !column.atEdge && !row.atEdge) expected -= 0.5;
      // Kernels with negative weights can overshoot the type's range. Clamping comes after the
      // subtraction above, so that an expected -0.5 becomes 0 again.
      if (type.isInteger()) expected = std::clamp(expected, type.low, type.high);
      if (!test::isNear(resultAt(x, y), expected, inFixedPoint ? 0 : toleranceOf(type, method)))
        return test::differsAt(x, y, resultAt(x, y), expected);
      ++y;
    }
  }
  return testing::AssertionSuccess();
}

}  // namespace tessel::VARIANT::reference
