// The energies of the windows, the pixels under the template, for a block of results. Sums over each column of a window
// slide down the image, and a window's sum is the difference of two prefix sums of these, all in double precision.
#pragma once
#include "core/memory.h"
#include "correlation/convolution/task.h"

namespace tessel::VARIANT::correlation {

// Energy is the sum of the squared distances from this level.
enum class Level { Zero, Mean };

struct Energies {
  Rows<float> ofWindows;
  double peak;  // the largest prefix sum of squares: rounding errors are in proportion to it
};

class WindowEnergies {
 public:
  WindowEnergies(ImageSize window, ImageSize largestBlock);

  explicit operator bool() const { return bool(memory_); }

  // A copy of the block's image, which the caller may change before it is measured.
  Image<float> copyPixels(const Task& block) const;

  // Uses that copy up. Outside it all is zero.
  template <Level level>
  Energies measure(ImageSize block) const;

 private:
  // For one row of windows: the sum of each column, and that of all columns before each.
  struct Sums {
    double *columns, *prefixes;
  };

  const ImageSize window_;
  const int stride_;
  WorkArea memory_;
  Rows<float> rows_{};
  Sums values_{}, squares_{};
};

}  // namespace tessel::VARIANT::correlation
