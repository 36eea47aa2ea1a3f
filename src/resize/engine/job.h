// What every kernel is given: two whole images, and which lines of the destination to make from which of the source.
// A line is a column or a row: both axes are treated alike.
#pragma once
#include "core/image.h"
#include "core/memory.h"

namespace tessel::VARIANT::resize {

// ---- Kinds ----

constexpr bool isCubic(uint32_t kind) { return CubicLagrange <= kind && kind <= CubicBC; }
constexpr bool hasWeights(uint32_t kind) { return kind == Linear || isCubic(kind) || kind == Lanczos; }
constexpr bool isKind(uint32_t kind) { return hasWeights(kind) || kind == Nearest || kind == SuperSampling; }

// The radius of a kind's filter, in pixels.
constexpr int reachOf(InterpolationKind kind) { return kind == Linear ? 1 : kind == Lanczos ? 3 : 2; }

// An image too small for the taps of a kind is resized with the next smaller one.
constexpr InterpolationKind lowered(InterpolationKind kind, ImageSize source) {
  const auto exceeds = [=](int taps) { return taps > source.width || taps > source.height; };
  if (kind == Lanczos && exceeds(2 * reachOf(kind))) kind = CubicLagrange;
  if (isCubic(kind) && exceeds(2 * reachOf(kind))) kind = Linear;
  return kind;
}

// ---- Jobs ----

// One axis: the destination lines to write, and where they lie in the source.
struct Mapping {
  int size;          // of the source
  int first, count;  // in the destination
  double inverse;    // of the factor: source lines per destination line
  double origin;     // the source position of the destination's edge

  // For the cubic and Lanczos kernels of 64f, if not null: the caller's own weights, 4 or 6 for each line to write.
  const double* weights = nullptr;

  // The source position of the centre of the i-th line, less an offset.
  double position(int i, double offset) const { return (first + i + 0.5) * inverse + (origin - offset); }
};

// A planar image is an array of pointers to its three or four planes.
struct EngineLayout {
  int pixelStride = 1, channels = 1;
  bool planar = false;
};

struct Job {
  Rows<const std::byte> source;
  Rows<std::byte> destination;
  Mapping across, down;  // the columns and the rows
  InterpolationKind kind;
  double superSampleArea;  // of a source pixel, in destination pixels
  void* buffer;
  int32_t bufferSize;
  EngineLayout layout;

  template <class T>
  Image<const T> sourceImage() const {
    return {source.as<const T>(), {across.size, down.size}};
  }

  // The rectangle to write, for pixels of so many samples.
  template <class T>
  Image<T> target(int samples) const {
    return {destination.as<T>().from(across.first * samples, down.first), {across.count, down.count}};
  }

  // The caller's buffer, or memory from the allocator where that is too small.
  WorkArea workArea(SafeSize bytes) const { return {bytes <= bufferSize ? buffer : nullptr, bytes}; }
};

// A kernel does a job by one method, for one element type and one layout.
using Kernel = Status (*)(const Job&);

}  // namespace tessel::VARIANT::resize
