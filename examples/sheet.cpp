/*
 * Loads pictures as four samples a pixel and draws captioned tiles onto one RGB sheet. The
 * constructor lays out and paints the sheet, each add() fills the next cell, row by row, and
 * writePng() saves what has been drawn so far.
 */
#include "sheet.h"

#include <stdexcept>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_WRITE_IMPLEMENTATION
#include <stb/stb_easy_font.h>
#include <stb/stb_image.h>
#include <stb/stb_image_write.h>

namespace {

constexpr int Margin = 8, CaptionHeight = 26, FontScale = 2;
constexpr uint8_t Paper = 32, Ink = 235;

}  // namespace

Colour readPicture(const std::string& path) {
  ImageSize size;
  // The 4 makes stb return four samples a pixel whatever the file holds, so the copy below fits.
  uint8_t* const pixels = stbi_load(path.c_str(), &size.width, &size.height, nullptr, 4);
  if (!pixels) throw std::runtime_error("cannot read " + path + ": " + stbi_failure_reason());
  Colour picture(size);
  std::copy_n(pixels, picture.elements.size(), picture.at());
  stbi_image_free(pixels);
  return picture;
}

// A cell includes the margin to its right and below; the sheet adds the one at its left and top. 4
// x 3 tiles of 360 x 240 make cells of 368 x 274 and a sheet of 1480 x 830.
Sheet::Sheet(ImageSize tile, int columns, int rows)
    : cell_{tile.width + Margin, CaptionHeight + tile.height + Margin},
      columns_(columns),
      sheet_({Margin + columns * cell_.width, Margin + rows * cell_.height}) {
  std::ranges::fill(sheet_.elements, Paper);
}

void Sheet::add(const std::string& caption, const Colour& picture) {
  const int left = Margin + added_ % columns_ * cell_.width, top = Margin + added_ / columns_ * cell_.height;
  print(caption, left, top);
  for (int y = 0; y < picture.size.height; ++y)
    for (int x = 0; x < picture.size.width; ++x)
      std::copy_n(picture.at(x, y), 3, sheet_.at(left + x, top + CaptionHeight + y));
  ++added_;
}

// The font's letters are made of rectangles.
void Sheet::print(std::string text, int left, int top) {
  // Has the layout in which stb writes a vertex, 16 bytes.
  struct Corner {
    float x, y, z;
    uint8_t colour[4];
  };
  static Corner rectangles[1000][4];
  // Returns the number of rectangles; those that do not fit into the array are left out.
  const int count = stb_easy_font_print(0, 0, text.data(), nullptr, rectangles, sizeof rectangles);
  for (int i = 0; i < count; ++i) {
    const Corner &first = rectangles[i][0], &opposite = rectangles[i][2];
    for (int y = int(first.y) * FontScale; y < int(opposite.y) * FontScale; ++y)
      std::fill(sheet_.at(left + int(first.x) * FontScale, top + y),
                sheet_.at(left + int(opposite.x) * FontScale, top + y), Ink);
  }
}

void Sheet::writePng(const std::string& path) const {
  if (!stbi_write_png(path.c_str(), sheet_.size.width, sheet_.size.height, 3, sheet_.at(), sheet_.step()))
    throw std::runtime_error("cannot write " + path);
}
