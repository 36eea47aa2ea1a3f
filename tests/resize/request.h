// Calls an export as a careful host does.
#pragma once
#include "routines.h"
#include "support/support.h"

namespace tessel::VARIANT {

constexpr ImageRect Everything{0, 0, INT32_MAX, INT32_MAX};

struct Request {
  uint32_t interpolation;
  double xFactor = 1, yFactor = 1, xShift = 0, yShift = 0;
  ImageRect srcRoi = {}, dstRoi = {};  // the whole images, unless given
  bool isBottomUp = false;             // the first row of both images comes last in memory
};

// Calls a routine with a guarded buffer of just the size that was told.
template <class T, class Routine>
Status call(Routine* routine, int samples, const test::Picture<T>& src, const test::Picture<T>& dst, Request r) {
  const ImageSize size{src.width() / samples, src.height()};
  if (!r.srcRoi.height) r.srcRoi = {0, 0, size.width, size.height};
  if (!r.dstRoi.height) r.dstRoi = {0, 0, dst.width() / samples, dst.height()};
  int32_t bytes = 0;
  ResizeGetBufSize(r.srcRoi, r.dstRoi, std::min(samples, 3), r.interpolation, &bytes);
  const test::Picture<uint8_t> buffer(std::max(bytes, 1));
  const auto firstRow = [&](const test::Picture<T>& image) {
    return image.data(0, r.isBottomUp ? image.height() - 1 : 0);
  };
  const int down = r.isBottomUp ? -1 : 1;
  return routine(firstRow(src), size, down * src.step(), r.srcRoi, firstRow(dst), down * dst.step(), r.dstRoi,
                 r.xFactor, r.yFactor, r.xShift, r.yShift, r.interpolation, buffer.data());
}

}  // namespace tessel::VARIANT
