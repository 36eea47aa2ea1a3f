#include "correlation/normalised/outliers.h"

#include "core/fill.h"
#include "core/vector.h"

namespace tessel::VARIANT::correlation {
namespace {

// With its bias: from 0 for zero to 255 for what is not finite. In 16 bits, twice as many fit into a vector.
inline int16_t exponentOf(const float* pixel) { return uint16_t(load<uint32_t>(pixel) >> 16) >> 7 & 255; }

// From 2^64 on, a float cannot hold the square.
constexpr int Huge = 127 + 64;

// A factor of 256 above the geometric mean: images of whole numbers up to 255 have no outliers.
constexpr int OutlierDistance = 8;

struct Exponents {
  int largest = 0;
  int64_t sum = 0, count = 0;
};

// Of the pixels whose exponents lie strictly between the two.
Exponents exponentsBetween(int16_t low, int16_t high, Image<const float> pixels) {
  constexpr int chunk = 256;  // whose sum fits into 16 bits
  Exponents all;
  for (int y = 0; y < pixels.height; ++y)
    for (int first = 0; first < pixels.width; first += chunk) {
      int16_t largest = 0;
      uint16_t sum = 0, count = 0;
      for (int x = first; x < std::min(first + chunk, pixels.width); ++x) {
        const int16_t exponent = exponentOf(pixels[y] + x);
        const int16_t mask = -(exponent > low) & -(exponent < high);
        largest = greater<int16_t>(largest, exponent & mask);
        sum += exponent & mask;
        count -= mask;
      }
      all = {std::max<int>(all.largest, largest), all.sum + sum, all.count + count};
    }
  return all;
}

}  // namespace

Outliers::Outliers(float black) : black_(exponentOf(&black) - 1) {}

bool Outliers::findMore(const View<const float>& pixels) {
  const auto [largest, sum, count] =
      exponentsBetween(black_, limit_, pixels.isContiguous() ? pixels : pixels.transposed());
  if (largest >= Huge) limit_ = Huge;
  else if (count > 0 && (largest - OutlierDistance) * count >= sum) limit_ = largest - OutlierDistance + 1;
  else return false;
  return true;
}

bool Outliers::includes(const float* pixel) const { return exponentOf(pixel) >= limit_; }

void Outliers::zeroIn(Image<float> pixels) const {
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 0; x < pixels.width; ++x)
      if (includes(pixels[y] + x)) pixels[y][x] = 0;
}

RecomputedResults::RecomputedResults(ImageSize window, ImageSize largestBlock)
    : memory_(nullptr, WorkArea::Slack + WorkArea::bytesFor<float>(SafeSize(largestBlock.width) * largestBlock.height) +
                           WorkArea::bytesFor<int>(SafeSize(window.width) * 2 + largestBlock.width)) {
  if (!memory_) return;
  rows_ = rowsAt(memory_.take<float>(largestBlock.width * largestBlock.height), largestBlock.width);
  firstCleanRows_ = memory_.take<int>(window.width * 2 + largestBlock.width);
}

// Windows are counted by their bottom right pixels. An outlier at (x, y) is in those from there to before x plus the
// window's width and y plus its height. Going down, each column of windows keeps the row from which it is clean again.
void RecomputedResults::mergeInto(const Task& block, Outliers outliers) const {
  const auto& [image, window, origin, results] = block;
  zero(firstCleanRows_, origin.x + results.width);
  for (int y = 0; y < origin.y + results.height; ++y) {
    for (int x = 0, marked = 0; y < image.height && x < image.width; ++x) {
      if (!outliers.includes(image.at(x, y))) continue;
      for (marked = std::max(marked, x); marked < x + window.width; ++marked)
        firstCleanRows_[marked] = y + window.height;
    }
    if (y < origin.y) continue;
    for (int x = 0; x < results.width; ++x)
      if (y >= firstCleanRows_[origin.x + x]) store(results.at(x, y - origin.y), rows_[y - origin.y][x]);
  }
}

}  // namespace tessel::VARIANT::correlation
