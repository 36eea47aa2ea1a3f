// The cyclic convolution of a tile with a kernel of the same size, as the product of their spectra: what leaves the
// tile on one side comes in on the other.
#pragma once
#include "core/memory.h"
#include "fourier/engine/plane.h"

namespace tessel::VARIANT::correlation {

class CyclicConvolver {
 public:
  static constexpr ImageSize SmallestTile{std::max(2, lanes<float>), 2 * std::max(2, lanes<float>)};

  // The sides are powers of two.
  explicit CyclicConvolver(ImageSize size);

  // Of transforming the kernel and convolving so many tiles, in the unit of DirectConvolver::costOf().
  static double costOf(ImageSize size, double tiles);

  explicit operator bool() const { return bool(memory_); }
  Image<float> tile() const { return {plane_.rows, {plane_.width, plane_.height}}; }

  // What the tile holds becomes the kernel. Here and below, the tile must be zero beyond the used columns.
  void takeKernel(int usedColumns) const;

  // Convolves the tile in place. Only the columns from `first` to before `end` are transformed back.
  void convolve(int usedColumns, int first, int end) const;

 private:
  using Floats = fourier::Floats;

  fourier::Signals<Floats> spectrumOfRows(int k) const { return {spectrum_ + k / lanes<float> * plane_.width}; }
  void multiplyRows(int k) const;

  WorkArea memory_;
  fourier::Plane<Floats> plane_{};
  fourier::Complex<Floats>* spectrum_ = nullptr;  // the kernel's, divided by the tile's area
};

}  // namespace tessel::VARIANT::correlation
