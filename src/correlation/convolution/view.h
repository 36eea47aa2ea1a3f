// Images of floats that can be looked at with rows and columns exchanged, and how pixels get from them into the
// library's own memory and back.
#pragma once
#include "core/image.h"
#include "core/loops.h"

namespace tessel::VARIANT::correlation {

template <class T>
struct View : Image<T> {
  ptrdiff_t pixelStep;  // the bytes from a pixel to the next in its row

  View(Image<T> image, ptrdiff_t pixelStep = sizeof(T)) : Image<T>(image), pixelStep(pixelStep) {}

  bool isContiguous() const { return pixelStep == sizeof(T); }
  T* at(int x, int y) const { return advanced((*this)[y], ptrdiff_t(size_t(x) * size_t(pixelStep))); }

  View part(ImageRect area) const { return {{at(area.x, area.y), this->step, {area.width, area.height}}, pixelStep}; }
  View transposed() const { return {{this->first, pixelStep, {this->height, this->width}}, this->step}; }
};

// Rows that follow each other at a distance of so many floats.
inline Rows<float> rowsAt(float* first, int floats) { return {first, floats * ptrdiff_t(sizeof(float))}; }

// The area may reach beyond the image: there it becomes zero.
void copyIn(const View<const float>& from, ImageRect area, Rows<float> to);

void copyOut(Rows<const float> from, const View<float>& to);

}  // namespace tessel::VARIANT::correlation
