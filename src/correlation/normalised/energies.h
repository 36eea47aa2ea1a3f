// The energy of the pixels under a template, for a block of its places. Sums of columns slide down the image, and a
// window's sum is the difference of two running totals along them, all in double precision.
#pragma once
#include "core/memory.h"
#include "correlation/convolution/view.h"

namespace tessel::VARIANT::correlation {

// Energy is the sum of the squared distances from this level.
enum class Level { Zero, Mean };

class WindowEnergies {
 public:
  struct Block {
    Rows<float> energies;
    double inSight;  // the largest sum of squares under a row of windows, of which rounding errors are a share
  };

  WindowEnergies(ImageSize window, ImageSize largestBlock);

  explicit operator bool() const { return bool(memory_); }

  // The block counts the windows' top left corners. Outside the image all is zero.
  template <Level level>
  Block measure(const View<const float>& image, ImageRect block) const;

 private:
  // For one row of windows: the sum of each column, and that of all columns before each.
  struct Sums {
    double *columns, *before;
  };

  const ImageSize window_;
  const int stride_;
  WorkArea memory_;
  Rows<float> rows_{};
  Sums values_{}, squares_{};
};

}  // namespace tessel::VARIANT::correlation
