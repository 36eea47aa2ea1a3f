// Images of floats that can be looked at with rows and columns exchanged, and how pixels get from them into the
// library's own memory and back.
#pragma once
#include "core/image.h"
#include "core/loops.h"

namespace tessel::VARIANT::correlation {

template <class T>
struct View : Image<T> {
  ptrdiff_t pitch;  // the bytes from a pixel to the next in its row

  View(Image<T> image, ptrdiff_t pitch = sizeof(T)) : Image<T>(image), pitch(pitch) {}

  bool isDense() const { return pitch == sizeof(T); }
  T* at(int x, int y) const { return advanced((*this)[y], ptrdiff_t(size_t(x) * size_t(pitch))); }

  View part(ImageRect area) const { return {{at(area.x, area.y), this->step, {area.width, area.height}}, pitch}; }
  View transposed() const { return {{this->first, pitch, {this->height, this->width}}, this->step}; }
};

// Rows that follow each other at a distance of so many floats.
inline Rows<float> rowsAt(float* first, int floats) { return {first, floats * ptrdiff_t(sizeof(float))}; }

// What lies outside the image becomes zero.
void copyIn(const View<const float>& from, ImageRect window, Rows<float> to);

void copyOut(Rows<const float> from, const View<float>& to);

}  // namespace tessel::VARIANT::correlation
