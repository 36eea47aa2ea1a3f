// A plan as a pipeline of rows. The image passes through it in vertical strips, each from top to bottom. Every window
// of the plan is a stage, with a ring buffer for the last rows of its sliding extreme. Each row of the source adds a
// row to every ring buffer, and then one to the result.
//
// The state knows pixels only by their size. It lies in one block of memory, with its arrays and buffers behind it.
#pragma once
#include "morphology/border.h"
#include "morphology/plan.h"

namespace tessel::VARIANT::morphology {

// All that depends on the kind of pixel and of extreme.
struct Kernels {
  RowJoiner joinRows;
  int samples;  // of a pixel
  void (*extendRow)(const std::byte* row, int width, std::byte* to, int before, int after);
};

template <class T, class Pixel>
constexpr int pixelBytesOf = sizeof(T) * Pixel::samples;

template <class Extreme, class T, class Pixel>
constexpr Kernels kernelsFor{joinRows<Extreme, T>, Pixel::samples, extendRow<pixelBytesOf<T, Pixel>>};

// What the mask finds at the edges of the source.
enum class Border {
  Present,     // the pixels beyond them
  InPlace,     // the same, in an image that is the destination too
  Replicated,  // the nearest pixel within them
};

// The images that a state is for.
struct Source {
  Border border;
  int pixelBytes;
  int width;     // at most
  int step = 0;  // matters only for Border::Present, where rows are read where they lie
};

// How such images are cut into vertical strips.
struct Strips {
  Source source;
  int columns;  // of the result in one strip, at most
};

class State {
 public:
  static SafeSize bytesFor(const Plan& plan, Strips strips);

  // The area's memory must stay where it is.
  static State& buildIn(WorkArea& area, const Plan& plan, Strips strips);
  static State& in(void* block);

  int maxWidth() const { return strips_.source.width; }

  void apply(const Kernels& kernels, Rows<const std::byte> src, Image<std::byte> dst);

 private:
  struct Ring;
  struct Tap;
  struct Stage;

  State(const Plan& plan, Strips strips, WorkArea& area);

  void applyToStrip(const Kernels& kernels, Image<const std::byte> src, Image<std::byte> dst, int left, int columns);
  void addPixels(const Kernels& kernels, Image<const std::byte> src, int x, int y, int count);
  void run(const Kernels& kernels, const Stage& stage, std::byte* to, int count);

  const ImageSize maskSize_;
  const AnchorPoint anchor_;
  const Strips strips_;
  const int windowCount_;
  Stage* const stages_;      // one for each window, then that of the mask
  const void** const rows_;  // room for the addresses of a stage's input rows
};

}  // namespace tessel::VARIANT::morphology
