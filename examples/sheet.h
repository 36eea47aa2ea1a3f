// What the demonstration needs besides the library: pictures from files, and sheets of captioned pictures to look at.
#pragma once
#include <tessel.h>

#include <algorithm>
#include <string>
#include <vector>

template <class T, int samples = 1>
struct Picture {
  ImageSize size;
  std::vector<T> elements;

  explicit Picture(ImageSize size) : size(size), elements(size_t(size.width) * size.height * samples) {}

  T* at(int x = 0, int y = 0) { return &elements[(size_t(y) * size.width + x) * samples]; }
  const T* at(int x = 0, int y = 0) const { return &elements[(size_t(y) * size.width + x) * samples]; }
  int32_t step() const { return size.width * samples * sizeof(T); }
  ImageRect all() const { return {0, 0, size.width, size.height}; }
};

using Colour = Picture<uint8_t, 4>;  // red, green, blue and one sample more

Colour readPicture(const std::string& path);

// Rows of tiles, each under its caption.
class Sheet {
 public:
  Sheet(ImageSize tile, int columns, int rows);

  void add(const std::string& caption, const Colour& picture);

  // Grey, where 0 is black and 255 white.
  template <class T>
  void add(const std::string& caption, const Picture<T>& picture) {
    Colour colour(picture.size);
    for (size_t i = 0; i < colour.elements.size(); ++i)
      colour.elements[i] = uint8_t(std::clamp<float>(picture.elements[i / 4], 0, 255));
    add(caption, colour);
  }

  void writePng(const std::string& path) const;

 private:
  void print(std::string text, int left, int top);

  ImageSize cell_;
  int columns_, added_ = 0;
  Picture<uint8_t, 3> sheet_;
};
