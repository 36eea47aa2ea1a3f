// How factors are found: they are the column and the row of the largest tap, scaled so that they are exact if any are,
// and then checked against every tap.
#include "filter/linear/factors.h"

#include <bit>
#include <limits>

#include "core/scale.h"
#include "core/vector.h"

namespace tessel::VARIANT::linear {
namespace {

constexpr double Rounding = 0x1p-24;  // the largest relative error of one operation on floats

constexpr bool gainsByFactors(ImageSize size) {
  constexpr int SecondPass = 2;  // costs as much as so many taps
  const auto [width, height] = size;
  return width <= LongestFactor && height <= LongestFactor && width * height > width + height + SecondPass;
}

double magnitudeOf(double tap) { return std::fabs(tap); }

// A whole number whose product with a power of two is the tap's magnitude.
uint32_t significandOf(int32_t tap) { return tap < 0 ? -uint32_t(tap) : tap; }
uint32_t significandOf(float tap) {
  constexpr uint32_t LeadingOne = 1 << 23, Exponent = 0xff * LeadingOne;
  const auto bits = std::bit_cast<uint32_t>(tap);
  return bits % LeadingOne + (bits & Exponent ? LeadingOne : 0);
}

uint32_t greatestCommonDivisor(uint32_t a, uint32_t b) { return b ? greatestCommonDivisor(b, a % b) : a; }

// A power of two just above the sum of the taps' magnitudes, counted in units. It leaves room for the roundings of a
// pass, which may all go up.
double powerOfTwoAboveWeight(const Kernel<float>& factor, double unit) {
  constexpr double Room = 1 + LongestFactor * 2 * Rounding;
  double weight = 0;
  for (const float tap : factor) weight += magnitudeOf(tap);
  return 2 * powerOfTwoAtMost(weight / unit * Room);
}

// Such a kernel scales or copies pixels. One pass does that to their last digit, however small they are.
bool hasSingleTap(const Kernel<float>& kernel) {
  int count = 0;
  for (const float tap : kernel) count += tap != 0;
  return count == 1;
}

// By how much taps may differ from the products of their factors: whole ones not at all.
//
// A Gaussian that was normalised in single precision is a product only to within some roundings. Counted in roundings
// of the sum of all |tap * pixel|, one pass errs by at most width * height, and two passes by at most width + height
// plus what a tap is off. While that is no more than the difference, two passes keep the bound of one, on any image.
//
// Far from its middle, where its taps are faint, a Gaussian is off by more: a power with a large exponent magnifies the
// exponent's rounding. Taps below FLT_MIN have lost digits, or were flushed to zero.
class Tolerance {
 public:
  Tolerance(const Kernel<int32_t>&, double) {}

  Tolerance(const Kernel<float>& kernel, double largest) {
    if (!std::is_same_v<Real, float>) return;  // sums in double precision round too little to make room

    // Taps that all have digits to spare were not rounded, and one pass might not round at all.
    constexpr uint32_t LastDigits = 0xf;
    uint32_t digits = 0;
    for (const float tap : kernel) digits |= significandOf(tap);
    if (!(digits & LastDigits)) return;

    // Large kernels err far less than their bound allows, and shall go on doing so.
    const int most = kernel.count() - kernel.size.width - kernel.size.height;
    share_ = Rounding * std::min(most, 64);
    shareOfFaint_ = Rounding * std::min(most, 192);
    faintBelow_ = largest * 0x1p-32;
  }

  // False, too, where one is not finite.
  bool allows(double tap, double product) const {
    constexpr double AlmostADenormal = 0x1.ep-150;  // so that the smallest one does not vanish
    const double magnitude = magnitudeOf(tap), error = magnitudeOf(product - tap);
    if (magnitudeOf(product) >= faintBelow_) return error - share_ * magnitude <= 0;
    return error - shareOfFaint_ * magnitude <= (tap ? AlmostADenormal : std::numeric_limits<float>::min());
  }

 private:
  double share_ = 0, shareOfFaint_ = 0;  // of the tap, or of a faint one
  double faintBelow_ = 0;
};

template <class Tap>
bool areFactorsOf(const Kernel<Tap>& kernel, const Factors<Tap>& factors, const Tolerance& tolerance) {
  const Tap* tap = kernel.taps;
  for (const double down : factors.column())
    for (const double along : factors.row())
      if (!tolerance.allows(*tap++, down * along * factors.scale())) return false;
  return true;
}

}  // namespace

template <class Tap>
Factors<Tap>::Factors(const Kernel<Tap>& kernel) : size_(kernel.size) {
  found_ = gainsByFactors(size_) && find(kernel);
}

template <class Tap>
bool Factors<Tap>::find(const Kernel<Tap>& kernel) {
  if constexpr (std::is_floating_point_v<Tap>)
    if (hasSingleTap(kernel)) return false;

  const Rows<const Tap> taps{kernel.taps, ptrdiff_t(size_.width * sizeof(Tap))};
  int largest = 0;
  for (int i = 1; i < kernel.count(); ++i)
    if (magnitudeOf(kernel.taps[i]) > magnitudeOf(kernel.taps[largest])) largest = i;
  const int x = largest % size_.width, y = largest / size_.width;
  if (taps[y][x] == 0 || taps[y][x] == std::numeric_limits<Tap>::lowest()) return false;  // which has no negative

  for (int j = 0; j < size_.height; ++j) column_[j] = taps[j][x];
  reduceColumn();
  if constexpr (std::is_floating_point_v<Tap>)
    scale_ = Tap(powerOfTwoAboveWeight({taps[y], {size_.width, 1}}, magnitudeOf(column_[y])));
  for (int i = 0; i < size_.width; ++i) row_[i] = Tap(taps[y][i] / (double(column_[y]) * scale_));
  return areFactorsOf(kernel, *this, Tolerance(kernel, magnitudeOf(taps[y][x])));
}

// Takes out what its taps have in common. Floats also shrink, by a power of two.
template <class Tap>
void Factors<Tap>::reduceColumn() {
  uint32_t common = 0;
  for (const Tap tap : column()) common = greatestCommonDivisor(significandOf(tap), common);
  double divisor = common;
  if constexpr (std::is_floating_point_v<Tap>) divisor *= powerOfTwoAboveWeight(column(), common);
  for (int j = 0; j < size_.height; ++j) column_[j] = Tap(column_[j] / divisor);
}

template class Factors<int32_t>;
template class Factors<float>;

}  // namespace tessel::VARIANT::linear
