/*
 * Copies pixels between views, whose rows and columns may be exchanged, and plain rows of floats.
 * On the way in, an area is split into the part inside the image, which is copied, and up to four
 * borders, which are zeroed.
 */
#include "correlation/convolution/view.h"

#include "core/copy.h"
#include "core/fill.h"
#include "core/vector.h"

namespace tessel::VARIANT::correlation {
namespace {

void copyPixels(View<const float> from, View<float> to) {
  if (from.isContiguous() && to.isContiguous()) return copyRegion<float>(from, to, to.size());
  // Pixels move as integers, which keeps the bits of every NaN.
  for (int y = 0; y < to.height; ++y)
    for (int x = 0; x < to.width; ++x) storeAs<uint32_t>(to.at(x, y), load<uint32_t>(from.at(x, y)));
}

void clear(Rows<float> rows, ImageRect area) {
  const ImageSize size{area.width, area.height};
  if (!isEmpty(size)) fillRegion<float>(0, rows.from(area.x, area.y), size);
}

}  // namespace

void copyIn(const View<const float>& from, ImageRect area, Rows<float> to) {
  // With area.x = -2, a width of 8 and 4 image columns, left is 2 and right is 6, so columns 0, 1,
  // 6 and 7 become zero.
  const int left = std::max(0, -area.x), right = std::min(area.width, from.width - area.x);
  const int top = std::max(0, -area.y), bottom = std::min(area.height, from.height - area.y);
  const ImageSize inside{right - left, bottom - top};
  // Without overlap, left may exceed the area's width, and the borders below would reach outside
  // it.
  if (isEmpty(inside)) return clear(to, {0, 0, area.width, area.height});

  clear(to, {0, 0, area.width, top});
  clear(to, {0, top, left, inside.height});
  copyPixels(from.part({area.x + left, area.y + top, inside.width, inside.height}),
             Image<float>(to.from(left, top), inside));
  clear(to, {right, top, area.width - right, inside.height});
  clear(to, {0, bottom, area.width, area.height - bottom});
}

void copyOut(Rows<const float> from, const View<float>& to) { copyPixels(Image<const float>(from, to.size()), to); }

}  // namespace tessel::VARIANT::correlation
