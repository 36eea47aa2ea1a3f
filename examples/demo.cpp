// demo PICTURE FOLDER: uses every family of the library on a picture, and writes two sheets of results into the folder.
#include <cstdio>
#include <random>
#include <stdexcept>

#include "sheet.h"

namespace {

constexpr ImageSize Tile{360, 240};

// The filters read around their region: they get a picture with a rim.
constexpr int Rim = 4;

void check(Status status) {
  if (status < StatusOk) throw std::runtime_error("the library has returned the status " + std::to_string(status));
}

// The middle of the picture, magnified by the factor.
Colour resized(const Colour& picture, ImageSize size, double factor, uint32_t interpolation) {
  Colour result(size);
  const double inPlace = interpolation & AntialiasFlag ? factor / 2 : 0;
  // Centres the magnified picture on the result: 360 columns at a factor of 6 become 2160, and a
  // shift of (360 - 2160) / 2 = -900 cuts off as many on either side.
  const double xShift = (size.width - factor * picture.size.width) / 2 + inPlace;
  const double yShift = (size.height - factor * picture.size.height) / 2 + inPlace;
  int32_t bytes;
  check(tessel41qoviResizeGetBufSize(picture.all(), result.all(), 4, interpolation, &bytes));
  std::vector<uint8_t> buffer(bytes);
  // AC4 never writes the fourth sample. It stays 0 from the Picture's constructor, and nothing
  // here or in Sheet uses it.
  check(tessel41qoviResizeSqrPixel_8u_AC4R(picture.at(), picture.size, picture.step(), picture.all(), result.at(),
                                           result.step(), result.all(), factor, factor, xShift, yShift, interpolation,
                                           buffer.data()));
  return result;
}

// The largest part of the picture that has this shape.
Colour fitted(const Colour& picture, ImageSize size, uint32_t interpolation) {
  // The larger ratio fills both sides, and the excess of the other is cut. 4000 x 3000 into 360 x
  // 240 takes 0.09, not 0.08: 270 rows, of which 15 are lost above and below.
  const double factor = std::max(1.0 * size.width / picture.size.width, 1.0 * size.height / picture.size.height);
  if (factor >= 1) interpolation &= ~AntialiasFlag;  // which would only cost the first pixels
  return resized(picture, size, factor, interpolation);
}

Sheet showResizing(const Colour& picture) {
  using Kind = std::pair<const char*, uint32_t>;
  // The picture, seven kinds and four reductions fill the 4 x 3 cells. One more tile needs one
  // more row here, as the sheet does not grow.
  Sheet sheet(Tile, 4, 3);
  const Colour whole = fitted(picture, Tile, Lanczos | AntialiasFlag);
  sheet.add("The picture", whole);
  for (const auto& [name, kind] :
       {Kind{"Nearest", Nearest}, Kind{"Linear", Linear}, Kind{"CubicLagrange", CubicLagrange},
        Kind{"CubicBSpline", CubicBSpline}, Kind{"CubicCatmullRom", CubicCatmullRom}, Kind{"CubicBC", CubicBC},
        Kind{"Lanczos", Lanczos}})
    sheet.add(std::string("x 6: ") + name, resized(whole, Tile, 6, kind));

  // Reductions, magnified again to show their pixels.
  for (const auto& [name, kind] :
       {Kind{"Linear", Linear}, Kind{"SuperSampling", SuperSampling},
        Kind{"Linear, antialiased", Linear | AntialiasFlag}, Kind{"Lanczos, antialiased", Lanczos | AntialiasFlag}})
    sheet.add(std::string("x 1/3: ") + name,
              fitted(fitted(whole, {Tile.width / 3, Tile.height / 3}, kind), Tile, Nearest));
  return sheet;
}

// The green samples, without so many pixels at each edge.
template <class T>
Picture<T> greyOf(const Colour& picture, int edge = 0) {
  Picture<T> grey({picture.size.width - 2 * edge, picture.size.height - 2 * edge});
  for (int y = 0; y < grey.size.height; ++y)
    for (int x = 0; x < grey.size.width; ++x) *grey.at(x, y) = picture.at(x + edge, y + edge)[1];
  return grey;
}

// A look-up table that makes all values equally frequent.
Picture<uint8_t> equalised(Picture<uint8_t> grey) {
  constexpr int bins = 32;
  int32_t counts[bins], levels[bins + 1], values[bins + 1] = {};
  // 33 levels from 0 to 256 lie 8 apart. The last is 256 and not 255, because a pixel equal to the
  // last level is neither counted nor mapped.
  check(tessel41qoviHistogramEven_8u_C1R(grey.at(), grey.step(), grey.size, counts, levels, bins + 1, 0, 256));
  for (int i = 0, below = 0; i < bins; ++i) {
    below += counts[i];
    // The share of pixels below level i + 1, scaled to 255; values[0] stays 0. If half of them are
    // below 128, values[16] is 127. The product fits an int up to 8,421,504 pixels.
    values[i + 1] = 255 * below / int(grey.elements.size());
  }
  check(tessel41qoviLUT_Linear_8u_C1IR(grey.at(), grey.step(), grey.size, values, levels, bins + 1));
  return grey;
}

// Starts Rim pixels inside the source, because the filter reads side / 2 pixels beyond the tile
// all around: with a rim of 4, a side may be at most 9. The library flips the kernel, which does
// not matter for symmetric taps.
Picture<int16_t> filtered(const Picture<int16_t>& rimmed, const std::vector<int32_t>& taps, int side, int divisor) {
  Picture<int16_t> result(Tile);
  check(tessel41qoviFilter_16s_C1R(rimmed.at(Rim, Rim), rimmed.step(), result.at(), result.step(), Tile, taps.data(),
                                   {side, side}, {side / 2, side / 2}, divisor));
  return result;
}

Picture<int16_t> median(const Picture<int16_t>& rimmed, int side) {
  Picture<int16_t> result(Tile);
  check(tessel41qoviFilterMedian_16s_C1R(rimmed.at(Rim, Rim), rimmed.step(), result.at(), result.step(), Tile,
                                         {side, side}, {side / 2, side / 2}));
  return result;
}

Picture<uint8_t> underDisc(const Picture<uint8_t>& rimmed, decltype(&tessel41qoviDilate_8u_C1R) operation) {
  const uint8_t disc[] = {0, 1, 1, 1, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1, 1, 1, 0};
  Picture<uint8_t> result(Tile);
  check(operation(rimmed.at(Rim, Rim), rimmed.step(), result.at(), result.step(), Tile, disc, {5, 5}, {2, 2}));
  return result;
}

// Needs no rim, because the library repeats the edge pixels itself. For a width of 360 and a mask
// 3 high the buffer has (8 * 360 + 80) * 3 + 32 = 8912 bytes.
Picture<float> maximum(const Picture<float>& grey, ImageSize mask) {
  Picture<float> result(grey.size);
  int32_t bytes;
  check(tessel41qoviFilterMaxGetBufferSize_32f_C1R(grey.size.width, mask, &bytes));
  std::vector<uint8_t> buffer(bytes);
  check(tessel41qoviFilterMaxBorderReplicate_32f_C1R(grey.at(), grey.step(), result.at(), result.step(), grey.size,
                                                     mask, {mask.width / 2, mask.height / 2}, buffer.data()));
  return result;
}

// A full convolution is larger than its image by the size of the kernel, less one.
Picture<float> shaken(const Picture<float>& grey) {
  constexpr int side = 15;
  Picture<float> path({side, side}), result(grey.size);
  for (int i = 0; i < side; ++i) *path.at(i, i) = 1.0f / side;
  // Only this part goes in, so that the result is as large as grey: 346 + 15 - 1 = 360 columns.
  // Beyond the part all counts as 0, so the first and last 14 rows and columns fade to black.
  const ImageSize part{grey.size.width - side + 1, grey.size.height - side + 1};
  check(tessel41qoviConvFull_32f_C1R(grey.at(), grey.step(), part, path.at(), path.step(), path.size, result.at(),
                                     result.step()));
  return result;
}

// Where the picture looks like a patch from its middle.
Picture<float> likeness(const Picture<float>& grey) {
  constexpr int reach = 12;
  const int x = grey.size.width / 2, y = grey.size.height / 2;
  Picture<float> result(grey.size);
  // The template is a window of grey itself, 25 x 25 pixels read with grey's step. Both sides of
  // grey must therefore be at least 25.
  check(tessel41qoviCrossCorrSame_NormLevel_32f_C1R(grey.at(), grey.step(), grey.size, grey.at(x - reach, y - reach),
                                                    grey.step(), {2 * reach + 1, 2 * reach + 1}, result.at(),
                                                    result.step()));
  const int best = int(std::ranges::max_element(result.elements) - result.elements.begin());
  std::printf("The patch around (%d, %d) matches best at (%d, %d), with a coefficient of %.4f.\n", x, y,
              best % grey.size.width, best / grey.size.width, result.elements[best]);
  for (float& coefficient : result.elements) coefficient *= 255;
  return result;
}

// How far each pixel lies along the direction in which the colours differ second most: what grey does not show.
Picture<float> secondComponent(const Colour& picture) {
  const size_t pixels = picture.elements.size() / 4;
  double mean[3] = {}, covariance[3][3] = {};
  const auto deviation = [&](size_t pixel, int c) { return picture.elements[4 * pixel + c] - mean[c]; };
  // The means must be complete before the next loop, since deviation() reads them by reference.
  for (size_t p = 0; p < pixels; ++p)
    for (int c = 0; c < 3; ++c) mean[c] += double(picture.elements[4 * p + c]) / pixels;
  for (size_t p = 0; p < pixels; ++p)
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) covariance[i][j] += deviation(p, i) * deviation(p, j) / pixels;

  double buffer[3 * 3], vectors[3][3], values[3];
  // Strides are in bytes: 24 from row to row and 8 from element to element. The loop above has
  // filled both triangles, as the routine requires.
  const Status status =
      tessel41qovmEigenValuesVectorsSym_m_64f(covariance[0], sizeof covariance[0], sizeof(double), buffer, vectors[0],
                                              sizeof vectors[0], sizeof(double), values, 3);
  if (status != StatusSingularMatrix) check(status);  // that of a grey picture is singular, and decomposed all the same
  std::printf("The colours vary by %.0f, %.0f and %.0f along their principal axes.\n", values[0], values[1], values[2]);

  Picture<float> result(picture.size);
  for (size_t p = 0; p < pixels; ++p) {
    double along = 0;
    // Values come in descending order and vectors in columns, so column 1 belongs to the second
    // largest.
    for (int c = 0; c < 3; ++c) along += deviation(p, c) * vectors[c][1];
    // The mean colour becomes middle grey. The sheet clamps to 0 and 255, so deviations from -64
    // to 63.5 keep their own shade.
    result.elements[p] = float(128 + 2 * along);
  }
  return result;
}

Sheet showAnalysis(const Colour& picture) {
  const Colour rimmed = fitted(picture, {Tile.width + 2 * Rim, Tile.height + 2 * Rim}, Lanczos | AntialiasFlag);
  const auto bytes = greyOf<uint8_t>(rimmed);
  const auto words = greyOf<int16_t>(rimmed);
  // These have no rim: the functions that take them deal with the edges themselves.
  const auto floats = greyOf<float>(rimmed, Rim);
  auto speckled = words;
  // The default seed gives the same speckles in each run. About one pixel in six turns black or
  // white.
  std::minstd_rand random;
  for (int16_t& pixel : speckled.elements)
    if (random() % 6 == 0) pixel = random() % 2 * 255;

  Sheet sheet(Tile, 4, 3);
  sheet.add("Green", floats);
  sheet.add("Histogram and look-up table", equalised(greyOf<uint8_t>(rimmed, Rim)));
  sheet.add("Filter: mean of 7 x 7", filtered(words, std::vector<int32_t>(49, 1), 7, 49));
  // The taps add up to 0, so even areas turn black. Results lie between -2040 and 2040, which 16
  // bits hold and the sheet clamps.
  sheet.add("Filter: edges", filtered(words, {-1, -1, -1, -1, 8, -1, -1, -1, -1}, 3, 1));
  // The median of a single pixel is that pixel, so this only cuts off the rim.
  sheet.add("With speckles", median(speckled, 1));
  sheet.add("Their median of 3 x 3", median(speckled, 3));
  sheet.add("Dilated", underDisc(bytes, tessel41qoviDilate_8u_C1R));
  sheet.add("Eroded", underDisc(bytes, tessel41qoviErode_8u_C1R));
  sheet.add("Maximum of 15 x 3", maximum(floats, {15, 3}));
  sheet.add("Convolved with a line", shaken(floats));
  sheet.add("Correlated with its middle", likeness(floats));
  sheet.add("Second colour eigenvector", secondComponent(fitted(picture, Tile, Linear | AntialiasFlag)));
  return sheet;
}

void write(const Sheet& sheet, const std::string& path) {
  sheet.writePng(path);
  std::printf("Look at %s\n", path.c_str());
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc != 3) throw std::runtime_error("usage: demo PICTURE FOLDER");
  const Colour picture = readPicture(argv[1]);
  std::printf("%s has %d x %d pixels.\n", argv[1], picture.size.width, picture.size.height);
  // Both sheets are finished before either is written, so a failure in one of them writes neither.
  const Sheet resizing = showResizing(picture), analysis = showAnalysis(picture);
  write(resizing, argv[2] + std::string("/resizing.png"));
  write(analysis, argv[2] + std::string("/analysis.png"));
} catch (const std::exception& error) {
  std::fprintf(stderr, "demo: %s\n", error.what());
  return 1;
}
