// Fourier transforms against FFTW, whose plans are measured beforehand, and sines against the runtime's.
#include <fftw3.h>

#include "fourier/front/transforms_1d.h"
#include "fourier/front/transforms_2d.h"
#include "fourier/sine/sine.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

// FFTW's complex number is a pair of floats, real part first, so an array of floats can be passed
// as half as many complex numbers.
fftwf_complex* asComplex(const Noise<float>& floats) { return reinterpret_cast<fftwf_complex*>(floats.data()); }

// Planning overwrites the arrays: the rival has its own.
template <class MakePlan>
Rival fftw(int floats, MakePlan makePlan) {
  // Both arrays get this many floats, so the caller must give the larger of what input and output
  // need.
  const ImageSize size{floats, 1};
  const auto src = std::make_shared<Noise<float>>(size), dst = std::make_shared<Noise<float>>(size);
  // The arrays and the plan are shared with the returned call, which keeps them alive after this
  // function ends. The plan is destroyed with the last copy of that call.
  const std::shared_ptr<fftwf_plan_s> plan(makePlan(*src, *dst), fftwf_destroy_plan);
  // The noise must come after the planning, which would wipe it out. These transforms leave their
  // input as it is, so one filling lasts for the whole race.
  std::memcpy(src->data(), Noise<float>(size).data(), src->bytes());
  return {"fftw", [src, dst, plan] { fftwf_execute(plan.get()); }};
}

// The flag picks the functions that create, run and free the spec, and these three must belong
// together.
void raceSignal(State& state, bool real, int order) {
  const int n = 1 << order;
  FftSpec* spec = nullptr;
  expectOk((real ? FftSpecCreateReal_32f : FftSpecCreateComplex_32fc)(&spec, order, NoScale, 0));
  // n complex values take 2 * n floats. The real transform needs less: n floats go in, and FFTW's
  // layout has n + 2 come out, 130 for order 7.
  const Noise<float> src({2 * n, 1}), dst({2 * n, 1});
  // The size of the work buffer is known only once the spec has been created.
  const Noise<uint8_t> work({spec->workBytes, 1});
  const auto forward = real ? FftForwardReal_32f : FftForwardComplex_32fc;
  const auto plan = [=](const Noise<float>& from, const Noise<float>& to) {
    return real ? fftwf_plan_dft_r2c_1d(n, from.data(), asComplex(to), FFTW_MEASURE)
                : fftwf_plan_dft_1d(n, asComplex(from), asComplex(to), FFTW_FORWARD, FFTW_MEASURE);
  };
  race(state, [&] { forward(src.data(), dst.data(), spec, work.data()); }, {fftw(2 * n, plan)});
  // The timed call holds a bare pointer to the spec, so this has to wait until the race is over.
  expectOk((real ? FftSpecFreeReal_32f : FftSpecFreeComplex_32fc)(spec));
}

void raceImage(State& state, int order) {
  const int side = 1 << order;
  Fft2dSpec* spec = nullptr;
  expectOk(Fft2dSpecCreate(&spec, order, order, NoScale, 0));
  const Noise<float> src({side, side}), dst({side, side});
  const Noise<uint8_t> work({spec->workBytes, 1});
  const auto plan = [=](const Noise<float>& from, const Noise<float>& to) {
    return fftwf_plan_dft_r2c_2d(side, side, from.data(), asComplex(to), FFTW_MEASURE);
  };
  const auto ours = [&] { Fft2dForward_32f(src.data(), src.step(), dst.data(), dst.step(), spec, work.data()); };
  // FFTW writes side rows of side / 2 + 1 complex values. For a side of 64 that is 64 * 66 floats,
  // while our result gets 64 * 64.
  race(state, ours, {fftw(side * (side + 2), plan)});
  expectOk(Fft2dSpecFree(spec));
}

// VectorSin_32f only lends its type here; the routines to be timed must have the same signature.
void raceSines(State& state, decltype(VectorSin_32f) sines) {
  constexpr int Count = 1000;
  const Noise<float> src({Count, 1}), dst({Count, 1});
  const auto oneByOne = [&] {
    // The argument is a float, so this is the float overload, called once for each element.
    for (int i = 0; i < Count; ++i) *dst.data(i) = std::sin(*src.data(i));
  };
  race(state, [&] { sines(src.data(), dst.data(), Count); }, {{"sinf", oneByOne}});
}

BENCHMARKS() {
  // The orders are powers of two: 4 stands for 16 points, 14 for 16384.
  for (const int order : {4, 6, 7, 8, 9, 10, 11, 12, 14})
    add("FftForwardComplex_32fc/order" + std::to_string(order), [=](State& state) { raceSignal(state, false, order); });
  for (const int order : {7, 10, 13})
    add("FftForwardReal_32f/order" + std::to_string(order), [=](State& state) { raceSignal(state, true, order); });
  add("Fft2dForward_32f/64x64", [](State& state) { raceImage(state, 6); });
  add("Fft2dForward_32f/512x512", [](State& state) { raceImage(state, 9); });
  add("VectorSinDouble_32f/1000", [](State& state) { raceSines(state, VectorSinDouble_32f); });
  add("VectorSinSingle_32f/1000", [](State& state) { raceSines(state, VectorSinSingle_32f); });
  add("VectorSinShort_32f/1000", [](State& state) { raceSines(state, VectorSinShort_32f); });
}

}  // namespace
}  // namespace tessel::VARIANT
