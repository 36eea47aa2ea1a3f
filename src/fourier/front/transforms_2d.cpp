// An image is copied to its destination and transformed there as a Plane. All that is left to do is the packing.
#include "fourier/front/transforms_2d.h"

#include <new>

#include "core/arithmetic.h"
#include "core/copy.h"
#include "core/memory.h"
#include "fourier/engine/plane.h"

namespace tessel::VARIANT {
namespace {
using namespace fourier;

// ---- Between the split order, in which a plane leaves a spectrum, and the packed one ----

// Moves a float from the order that the direction leaves to the one that it reaches.
template <Direction direction>
void movePart(float* packed, float* split, float factor = 1) {
  if (direction == Forward) store(packed, factor * load(split));
  else store(split, factor * load(packed));
}

// Split, two rows hold the real and the imaginary parts of F(i, k) for all i. Packed, the first holds the front half
// of them, and its partner the back half: as conjugates, these are F(i, -k).
template <Direction direction>
void reorderRows(float* row, float* partner, int width, float scale, float* scratch) {
  forEachVector<float>(width, [=]<class V>(int i) {
    storeAs<V>(scratch + i, load<V>(row + i));
    storeAs<V>(scratch + width + i, load<V>(partner + i));
  });

  // The copies stand for the order that is left, the rows for the one that is reached.
  float *front = row, *back = partner, *re = scratch, *im = scratch + width;
  if (direction == Inverse) {
    std::swap(front, re);
    std::swap(back, im);
  }

  movePart<direction>(front + width - 1, re + width / 2, scale);
  movePart<direction>(back + width - 1, im + width / 2, scale);
  movePart<direction>(front, re, scale);
  movePart<direction>(back, im, scale);
  for (int i = 1; i < width / 2; ++i) {
    movePart<direction>(front + 2 * i - 1, re + i, scale);
    movePart<direction>(front + 2 * i, im + i, scale);
  }
  for (int i = 1; i < width / 2; ++i) {
    movePart<direction>(back + 2 * i - 1, re + width - i, scale);
    movePart<direction>(back + 2 * i, im + width - i, -scale);
  }
}

// Split, the real parts of an outer column go down from its top and the imaginary ones up from its bottom.
template <Direction direction>
void reorderColumn(Rows<float> column, int height, float* scratch) {
  for (int k = 0; k < height; ++k) scratch[k] = load(column[k]);
  Rows<float> packed = column, split{scratch, sizeof(float)};
  if (direction == Inverse) std::swap(packed, split);

  for (int k = 1; k < height / 2; ++k) {
    movePart<direction>(packed[2 * k - 1], split[k]);
    movePart<direction>(packed[2 * k], split[height - k]);
  }
  movePart<direction>(packed[height - 1], split[height / 2]);
}

// The scratch holds two rows, or a column.
template <Direction direction>
void reorder(Image<float> spectrum, float scale, float* scratch) {
  const int width = spectrum.width, height = spectrum.height;
  const auto reorderOuterColumns = [=] {
    reorderColumn<direction>(spectrum, height, scratch);
    if (width > 1) reorderColumn<direction>(spectrum.from(width - 1, 0), height, scratch);
  };

  if (direction == Inverse) reorderOuterColumns();
  for (int k = 0; k < height / 2; ++k)
    reorderRows<direction>(spectrum[k], spectrum[partnerRow(k, height)], width, scale, scratch);
  if (direction == Forward) reorderOuterColumns();
}

// ---- The transforms ----

bool hasRoomForVectors(ImageSize size) { return std::min(size.width, size.height / 2) >= lanes<float>; }

SafeSize workBytesFor(ImageSize size) {
  const SafeSize values = SafeSize(std::max(size.width, size.height)) * (hasRoomForVectors(size) ? lanes<float> : 1);
  return WorkArea::Slack + 2 * WorkArea::bytesFor<Complex<float>>(values);
}

template <Direction direction, class V>
void transformInPlace(Image<float> image, const Fft2dSpec& spec, WorkArea& work) {
  const Signals<V> x{work.take<Complex<V>>(spec.twiddles.length)}, y{work.take<Complex<V>>(spec.twiddles.length)};
  const Plane<V> plane{image.width, image.height, image, {spec.twiddles, x, y}};
  const auto reorderSpectrum = [&] {
    reorder<direction>(image, spec.scales[direction], reinterpret_cast<float*>(x.values));
  };

  if constexpr (direction == Forward) plane.columnsForward(0, image.width);
  else reorderSpectrum();
  for (int k = 0; k < image.height / 2; k += lanesOf<V>) {
    plane.fetch(k);
    if constexpr (direction == Forward) plane.rowsForward(k);
    else plane.rowsInverse(k);
    plane.put(k);
  }
  if constexpr (direction == Forward) reorderSpectrum();
  else plane.columnsInverse(0, image.width);
}

template <Direction direction>
Status transformImage(Rows<const float> src, Rows<float> dst, const Fft2dSpec* spec, void* buffer) {
  if (const Status status = checkRecord(spec, FftKind2dReal)) return status;
  if (const Status status = checkArguments(src.first && dst.first, spec->size, src.step > 0 && dst.step > 0))
    return status;
  WorkArea work(buffer, spec->workBytes);
  if (!work) return StatusOutOfMemory;

  const DefaultArithmetic arithmetic;
  Image<float> image(dst, spec->size);
  if (src.first != dst.first) copyRegion<float>(src, dst, spec->size);
  if (image.height == 1) image = {dst.first, sizeof(float), {1, image.width}};  // a row is as good as a column
  if (image.height == 1) return StatusOk;                                       // a pixel is its own spectrum

  if (hasRoomForVectors(image.size())) transformInPlace<direction, Floats>(image, *spec, work);
  else transformInPlace<direction, float>(image, *spec, work);
  return StatusOk;
}

}  // namespace

Status Fft2dForward_32f(const float* src, int32_t srcStep, float* dst, int32_t dstStep, const Fft2dSpec* spec,
                        void* buffer) {
  return transformImage<Forward>({src, srcStep}, {dst, dstStep}, spec, buffer);
}

Status Fft2dInverse_32f(const float* src, int32_t srcStep, float* dst, int32_t dstStep, const Fft2dSpec* spec,
                        void* buffer) {
  return transformImage<Inverse>({src, srcStep}, {dst, dstStep}, spec, buffer);
}

// ---- The record ----

Status Fft2dSpecCreate(Fft2dSpec** spec, int32_t xOrder, int32_t yOrder, int32_t flag, int32_t /*hint*/) {
  if (!spec) return StatusNullPointer;
  if (!isOrder(xOrder) || !isOrder(yOrder)) return StatusBadFftOrder;
  if (!isScaleFlag(flag)) return StatusBadFftFlag;
  if (xOrder > longestOrder(FftKindReal) || yOrder > longestOrder(FftKindComplex)) return StatusBadFftOrder;

  const ImageSize size{1 << xOrder, 1 << yOrder};
  const int length = std::max(size.width, size.height);
  const SafeSize specBytes = WorkArea::bytesFor<Fft2dSpec>(1) + WorkArea::bytesFor<Twiddle>(Twiddles::countFor(length));
  const SafeSize workBytes = workBytesFor(size);
  if (!specBytes.fits() || !workBytes.fits()) return StatusOutOfMemory;
  void* const block = AlignedAllocate(specBytes.value());
  if (!block) return StatusOutOfMemory;

  const DefaultArithmetic arithmetic;
  WorkArea area(block, specBytes);
  Fft2dSpec* const record = area.take<Fft2dSpec>(1);  // the block is aligned: this is its beginning
  const Twiddles twiddles = Twiddles::computedIn(area.take<Twiddle>(Twiddles::countFor(length)), length);
  *spec = new (record)
      Fft2dSpec{FftKind2dReal, size, workBytes.value(), {flag, double(size.width) * size.height}, twiddles};
  return StatusOk;
}

Status Fft2dWorkSize(const Fft2dSpec* spec, int32_t* bytes) { return reportWorkBytes(spec, FftKind2dReal, bytes); }

Status Fft2dSpecFree(Fft2dSpec* spec) {
  if (const Status status = checkRecord(spec, FftKind2dReal)) return status;
  spec->kind = FftKindNone;
  AlignedRelease(spec);
  return StatusOk;
}

}  // namespace tessel::VARIANT
