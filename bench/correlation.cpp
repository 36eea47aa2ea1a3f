/*
 * Times full convolution and normalised cross-correlation. The convolutions race a plain copy and
 * FFTW; the correlations race a copy or, where the image has black squares or NaNs, the same call
 * on plain noise. callOf turns a routine and its images into a repeatable call, and
 * FftwConvolution does its planning in its constructor, so that only the transforms and the
 * product fall within the race.
 */
#include <fftw3.h>

#include <cmath>

#include "routines.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

// The first length from n on that has no prime factor above 7.
int smoothLength(int n) {
  // With 11 the rest stays 11, so the search goes on to 12, whose factors 2, 2 and 3 leave 1. n
  // must be positive: 0 divides for ever.
  int rest = n;
  for (const int prime : {2, 3, 5, 7})
    while (rest % prime == 0) rest /= prime;
  return rest == 1 ? n : smoothLength(n + 1);
}

// A convolution as one writes it with FFTW: three transforms of the whole result, planned and allocated beforehand.
class FftwConvolution {
 public:
  // The width is made even by smoothing its half: 542 results give 271, which goes up to 280 and
  // so to 560. A row of a real transform has width / 2 + 1 complex values, hence the width + 2
  // floats of first_ and second_.
  explicit FftwConvolution(ImageSize results)
      : size_{2 * smoothLength((results.width + 1) / 2), smoothLength(results.height)},
        padded_(size_),
        first_({size_.width + 2, size_.height}),
        second_(first_.size()),
        forward_(fftwf_plan_dft_r2c_2d(size_.height, size_.width, padded_.data(), spectrum(first_), FFTW_MEASURE)),
        inverse_(fftwf_plan_dft_c2r_2d(size_.height, size_.width, spectrum(first_), padded_.data(), FFTW_MEASURE)) {}
  ~FftwConvolution() {
    fftwf_destroy_plan(forward_);
    fftwf_destroy_plan(inverse_);
  }

  // Although const, this overwrites padded_, first_ and second_, so one object can't serve two
  // calls at the same time.
  void run(const Noise<float>& image, const Noise<float>& kernel, const Noise<float>& dst) const {
    transform(image, first_);
    transform(kernel, second_);
    // FFTW doesn't normalise: forward and back multiplies the values by the number of elements.
    const float scale = 1 / (float(size_.width) * size_.height);
    float *a = first_.data(), *b = second_.data();
    // Real and imaginary parts alternate, so i moves by two. Both parts are computed before a[i]
    // is overwritten, as the second needs the old one.
    for (size_t i = 0; i < first_.bytes() / sizeof(float); i += 2) {
      const float re = a[i] * b[i] - a[i + 1] * b[i + 1], im = a[i] * b[i + 1] + a[i + 1] * b[i];
      a[i] = re * scale;
      a[i + 1] = im * scale;
    }
    // This inverse transform destroys its input, first_, which the next run fills anew.
    fftwf_execute(inverse_);
    for (int y = 0; y < dst.size().height; ++y) std::memcpy(dst.data(0, y), padded_.data(0, y), dst.step());
  }

 private:
  static fftwf_complex* spectrum(const Noise<float>& room) { return reinterpret_cast<fftwf_complex*>(room.data()); }

  // The zeros keep the circular convolution from wrapping round into the result. They are needed
  // before each transform, because padded_ still holds the previous image or result.
  void transform(const Noise<float>& from, const Noise<float>& to) const {
    std::memset(padded_.data(), 0, padded_.bytes());
    for (int y = 0; y < from.size().height; ++y) std::memcpy(padded_.data(0, y), from.data(0, y), from.step());
    // The plan was made with first_ as its output. This form of the call lets it write to second_
    // as well, which must be aligned alike.
    fftwf_execute_dft_r2c(forward_, padded_.data(), spectrum(to));
  }

  // The order of the fields matters: the arrays take their sizes from size_, and the plans are
  // made on the arrays.
  ImageSize size_;
  Noise<float> padded_, first_, second_;
  fftwf_plan forward_, inverse_;
};

struct Shapes {
  ImageSize image, kernel;

  std::string name() const {
    const auto nameOf = [](ImageSize size) { return std::to_string(size.width) + "x" + std::to_string(size.height); };
    return nameOf(image) + "-by-" + nameOf(kernel);
  }
};

// The images are held by reference and must outlive the returned call; the routine is held by
// value, as the parameter is gone by then.
Work callOf(decltype(&ConvFull_32f_C1R) routine, const Noise<float>& a, const Noise<float>& b,
            const Noise<float>& dst) {
  return [&, routine] {
    expectOk(routine(a.data(), a.step(), a.size(), b.data(), b.step(), b.size(), dst.data(), dst.step()));
  };
}

// Noise of which some pixels are replaced by a value, against plain noise.
void addAgainstNoise(const std::string& name, Shapes shapes, float value, bool (*isReplaced)(int x, int y)) {
  add("CrossCorrSame_NormLevel_32f_C1R/" + shapes.name() + "/" + name, [=](State& state) {
    const Noise<float> image(shapes.image), noise(shapes.image), tpl(shapes.kernel), dst(shapes.image);
    for (int y = 0; y < shapes.image.height; ++y)
      for (int x = 0; x < shapes.image.width; ++x)
        if (isReplaced(x, y)) *image.data(x, y) = value;
    race(state, callOf(CrossCorrSame_NormLevel_32f_C1R, image, tpl, dst),
         {{"noise", callOf(CrossCorrSame_NormLevel_32f_C1R, noise, tpl, dst)}});
  });
}

BENCHMARKS() {
  const Shapes convolutions[] = {{{512, 512}, {31, 31}},
                                 {{1024, 1024}, {63, 63}},
                                 {{2000, 1500}, {15, 15}},
                                 {FullHd, {3, 3}},
                                 {{100000, 1}, {1000, 1}}};
  for (const Shapes shapes : convolutions)
    add("ConvFull_32f_C1R/" + shapes.name(), [=](State& state) {
      const Noise<float> image(shapes.image), kernel(shapes.kernel);
      // The full result has a pixel wherever the two overlap at all: 512 and 31 give 542.
      const Noise<float> dst(
          {shapes.image.width + shapes.kernel.width - 1, shapes.image.height + shapes.kernel.height - 1});
      const FftwConvolution fftw(dst.size());
      race(state, callOf(ConvFull_32f_C1R, image, kernel, dst),
           {copyOf(dst.bytes()), {"FFTW", [&] { fftw.run(image, kernel, dst); }}});
    });

  const std::pair<std::string, decltype(&ConvFull_32f_C1R)> correlations[] = {
      {"CrossCorrSame_Norm_32f_C1R/", CrossCorrSame_Norm_32f_C1R},
      {"CrossCorrSame_NormLevel_32f_C1R/", CrossCorrSame_NormLevel_32f_C1R}};
  for (const auto& [name, routine] : correlations)
    for (const Shapes shapes : {Shapes{FullHd, {5, 5}}, {FullHd, {32, 32}}})
      add(name + shapes.name(), [shapes, routine = routine](State& state) {
        const Noise<float> image(shapes.image), tpl(shapes.kernel), dst(shapes.image);
        race(state, callOf(routine, image, tpl, dst), {copyOf(dst.bytes())});
      });

  // Black squares make a correlation look for outliers; NaNs make it compute twice.
  for (const Shapes shapes : {Shapes{FullHd, {5, 5}}, {FullHd, {32, 32}}}) {
    // The squares have sides of 70 pixels, and those on every third diagonal are black. Below, one
    // pixel in a hundred is NaN.
    addAgainstNoise("black-squares", shapes, 0, [](int x, int y) { return (x / 70 + y / 70) % 3 == 0; });
    addAgainstNoise("NaNs", shapes, NAN, [](int x, int y) { return x % 10 == 0 && y % 10 == 0; });
  }
}

}  // namespace
}  // namespace tessel::VARIANT
