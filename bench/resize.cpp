/*
 * Times the resizing routines for a table of interpolations and sizes, against a copy and, for one
 * channel, against zimg and libyuv. addCases makes the images, addPeers picks the libraries that
 * compute something comparable, and resizing binds our routine with its buffer. The rivals and our
 * call only refer to the images, which therefore have to live until race returns. addSqueeze
 * instead races a reduction to a very small width against a similar case of the same routine.
 */
#include <libyuv/scale.h>
#include <zimg.h>

#include "routines.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

// The signature that the resizing routines share, whatever the type of their pixels.
template <class T>
using Routine = Status(const T*, ImageSize, int32_t, ImageRect, T*, int32_t, ImageRect, double, double, double, double,
                       uint32_t, uint8_t*);

// interpolation may carry AntialiasFlag besides the kind. Only the pointer to the name is kept, so
// names should be literals.
struct Case {
  const char* name;
  uint32_t interpolation;
  ImageSize from, to;
};

constexpr ImageSize QuarterHd{960, 540}, Preview{800, 450};

const Case cases[] = {
    {"Nearest/x2", Nearest, QuarterHd, FullHd},
    {"Nearest/by2.4", Nearest, FullHd, Preview},
    {"Linear/x2", Linear, QuarterHd, FullHd},
    {"Linear/x1.5", Linear, {1280, 720}, FullHd},
    {"Linear/by2.4", Linear, FullHd, Preview},
    {"Cubic/x2", CubicCatmullRom, QuarterHd, FullHd},
    {"Lanczos/x2", Lanczos, QuarterHd, FullHd},
    {"Linear+antialias/by2.4", Linear | AntialiasFlag, FullHd, Preview},
    {"Cubic+antialias/by2.4", CubicCatmullRom | AntialiasFlag, FullHd, Preview},
    {"Lanczos+antialias/by2.4", Lanczos | AntialiasFlag, FullHd, Preview},
    {"SuperSampling/by2", SuperSampling, FullHd, QuarterHd},
    {"SuperSampling/by2.4", SuperSampling, FullHd, Preview},
    {"Linear/thumbnail", Linear, {64, 64}, {32, 32}},
    {"Lanczos+antialias/thumbnail", Lanczos | AntialiasFlag, {64, 64}, {32, 32}},
    {"SuperSampling/thumbnail", SuperSampling, {64, 64}, {32, 32}},
};

// Its graph is built beforehand, while we make our tables in every call.
template <class T>
Rival zimgRival(const Noise<T>& src, const Noise<T>& dst, uint32_t kind) {
  // The defaults come first, as they fill the whole struct; the lines after them set what differs.
  // The pixel type follows from the size of T, where four bytes mean float.
  const auto formatOf = [](ImageSize size) {
    zimg_image_format format;
    zimg_image_format_default(&format, ZIMG_API_VERSION);
    format.width = size.width;
    format.height = size.height;
    format.pixel_type = sizeof(T) == 1 ? ZIMG_PIXEL_BYTE : sizeof(T) == 2 ? ZIMG_PIXEL_WORD : ZIMG_PIXEL_FLOAT;
    return format;
  };
  const zimg_image_format from = formatOf(src.size()), to = formatOf(dst.size());
  zimg_graph_builder_params params;
  zimg_graph_builder_params_default(&params, ZIMG_API_VERSION);
  // Any kind other than Linear and Lanczos is taken as bicubic, so the caller must keep out those
  // without weights.
  params.resample_filter = kind == Linear    ? ZIMG_RESIZE_BILINEAR
                           : kind == Lanczos ? ZIMG_RESIZE_LANCZOS
                                             : ZIMG_RESIZE_BICUBIC;
  // The call shares ownership of the graph, which is freed with the last copy.
  const std::shared_ptr<zimg_filter_graph> graph(zimg_filter_graph_build(&from, &to, &params), zimg_filter_graph_free);
  size_t bytes = 0;
  // The size is asked for only if the graph could be built; a failure of either step ends up as a
  // status that is not Ok.
  expectOk(graph && zimg_filter_graph_get_tmp_size(graph.get(), &bytes) == 0 ? StatusOk : StatusInvalidArgument);
  const auto scratch = std::make_shared<Noise<uint8_t>>(ImageSize{int32_t(bytes), 1});
  // Only the first plane is filled in, as there is one channel. ZIMG_BUFFER_MAX says that the
  // buffer holds the whole image rather than a few lines used in turn.
  const zimg_image_buffer_const in{ZIMG_API_VERSION, {{src.data(), src.step(), ZIMG_BUFFER_MAX}}};
  const zimg_image_buffer out{ZIMG_API_VERSION, {{dst.data(), dst.step(), ZIMG_BUFFER_MAX}}};
  // The two structs are copied into the call, but the pixels they point to still belong to src and
  // dst.
  return {"zimg", [=] {
            zimg_filter_graph_process(graph.get(), &in, &out, scratch->data(), nullptr, nullptr, nullptr, nullptr);
          }};
}

// What is neither Nearest nor Linear gets the box filter, which averages as SuperSampling does.
Rival yuvRival(const Noise<uint8_t>& src, const Noise<uint8_t>& dst, uint32_t kind) {
  const auto filter = kind == Nearest  ? libyuv::kFilterNone
                      : kind == Linear ? libyuv::kFilterBilinear
                                       : libyuv::kFilterBox;
  return {"libyuv", [&src, &dst, filter] {
            libyuv::ScalePlane(src.data(), src.step(), src.size().width, src.size().height, dst.data(), dst.step(),
                               dst.size().width, dst.size().height, filter);
          }};
}

// The peers that compute the same for one channel. zimg antialiases every reduction.
template <class T>
void addPeers(const Case& c, const Noise<T>& src, const Noise<T>& dst, std::vector<Rival>& rivals) {
  // Without the flag, the kind can be compared with the plain constants; if that changed the
  // value, the flag was set.
  const uint32_t kind = c.interpolation & ~AntialiasFlag;
  const bool antialiased = kind != c.interpolation, hasWeights = kind != Nearest && kind != SuperSampling;
  // A plain reduction is left out, since zimg would antialias it: Linear/x2 gets this rival,
  // Linear/by2.4 only with the flag.
  if (hasWeights && (antialiased || c.to.width > c.from.width)) rivals.push_back(zimgRival(src, dst, kind));
  if constexpr (std::is_same_v<T, uint8_t>) {
    // This compares the value with its flag, so that antialiased Linear gets no libyuv.
    if (!hasWeights || c.interpolation == Linear) rivals.push_back(yuvRival(src, dst, kind));
  }
}

template <class T>
Work resizing(Routine<T>* routine, int samples, const Case& c, const Noise<T>& src, const Noise<T>& dst) {
  const ImageRect srcRoi{0, 0, c.from.width, c.from.height}, dstRoi{0, 0, c.to.width, c.to.height};
  // The factors are result over source: 1920 to 800 gives 0.41667, and 960 to 1920 gives 2.
  const double xFactor = double(c.to.width) / c.from.width, yFactor = double(c.to.height) / c.from.height;
  int32_t bytes;
  // The size depends on both rectangles, the samples and the interpolation, so these must be the
  // same as in the call below.
  expectOk(ResizeGetBufSize(srcRoi, dstRoi, samples, c.interpolation, &bytes));
  const auto buffer = std::make_shared<std::vector<uint8_t>>(bytes);
  // The case is copied, so it may be a temporary, while the images are held by reference. Copies
  // of the call share one buffer and must not run at the same time.
  return [=, &src, &dst] {
    expectOk(routine(src.data(), c.from, src.step(), srcRoi, dst.data(), dst.step(), dstRoi, xFactor, yFactor, 0, 0,
                     c.interpolation, buffer->data()));
  };
}

template <class T>
void addCases(const std::string& name, Routine<T>* routine, int samples) {
  for (const Case& c : cases)
    add(name + "/" + c.name, [=](State& state) {
      const Noise<T> src({c.from.width * samples, c.from.height}), dst({c.to.width * samples, c.to.height});
      // The larger of the two images sets the size of the copy, so that enlarging and reducing are
      // both measured against their greater amount of data.
      std::vector<Rival> rivals{copyOf(std::max(src.bytes(), dst.bytes()))};
      // The peers are set up for a single plane, so images with more samples race only the copy.
      if (samples == 1) addPeers(c, src, dst, rivals);
      race(state, resizing(routine, samples, c, src, dst), rivals);
    });
}

// Antialiasing where the width shrinks very much while the height grows. It should cost little more than a neighbour.
void addSqueeze(const std::string& name, Routine<uint8_t>* routine, int samples, Case squeeze, Case neighbour) {
  // Both cases are captured by value, since callers pass temporaries. Each gets images of its own,
  // as their sizes differ.
  add(name + "/antialias/" + squeeze.name, [=](State& state) {
    const auto noise = [=](ImageSize size) { return Noise<uint8_t>({size.width * samples, size.height}); };
    const auto src = noise(squeeze.from), dst = noise(squeeze.to);
    const auto otherSrc = noise(neighbour.from), otherDst = noise(neighbour.to);
    race(state, resizing(routine, samples, squeeze, src, dst),
         {{neighbour.name, resizing(routine, samples, neighbour, otherSrc, otherDst)}});
  });
}

BENCHMARKS() {
  addCases("ResizeSqrPixel_8u_C1R", ResizeSqrPixel_8u_C1R, 1);
  addCases("ResizeSqrPixel_16u_C1R", ResizeSqrPixel_16u_C1R, 1);
  addCases("ResizeSqrPixel_32f_C1R", ResizeSqrPixel_32f_C1R, 1);
  addCases("ResizeSqrPixel_8u_AC4R", ResizeSqrPixel_8u_AC4R, 4);

  constexpr uint32_t smooth = Lanczos | AntialiasFlag;
  constexpr ImageSize wide{20000, 60};
  // The neighbour has the same number of pixels on both sides, but its height shrinks and its
  // width grows.
  addSqueeze("ResizeSqrPixel_8u_C1R", ResizeSqrPixel_8u_C1R, 1,
             {"4000x300-to-16x3000", smooth, {4000, 300}, {16, 3000}}, {"transposed", smooth, {300, 4000}, {3000, 16}});
  // Both start from the same wide image and end at the same height, so just the width of the
  // result differs.
  addSqueeze("ResizeSqrPixel_8u_C1R", ResizeSqrPixel_8u_C1R, 1, {"20000x60-to-8x6000", smooth, wide, {8, 6000}},
             {"to-100x6000", smooth, wide, {100, 6000}});
  addSqueeze("ResizeSqrPixel_8u_AC4R", ResizeSqrPixel_8u_AC4R, 4, {"20000x60-to-100x6000", smooth, wide, {100, 6000}},
             {"to-800x6000", smooth, wide, {800, 6000}});
}

}  // namespace
}  // namespace tessel::VARIANT
