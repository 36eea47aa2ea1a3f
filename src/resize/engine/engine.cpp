// All kernels are compiled here, and only here. The linker drops those that no export reaches.
#include "resize/engine/engine.h"

#include "resize/antialias/antialias.h"
#include "resize/cubic/cubic.h"
#include "resize/engine/resample.h"
#include "resize/lanczos/lanczos.h"
#include "resize/nearest_linear/linear.h"
#include "resize/nearest_linear/nearest.h"
#include "resize/supersampling/supersampling.h"

namespace tessel::VARIANT {
namespace resize {
namespace {

// ---- Rows of kernels, in the order of the families ----

Status writeNothing(const Job&) { return StatusOk; }

template <class T, class Pixel>
constexpr Kernel superSampleKernel = superSample<T, Pixel>;
template <class Pixel>
constexpr Kernel superSampleKernel<double, Pixel> = writeNothing;

template <class T, class Pixel>
constexpr Kernel kernels[] = {
    copyNearest<BitsOf<T>, Pixel>,        interpolate<linearPasses<T, Pixel>>, interpolate<cubicPasses<T, Pixel>>,
    interpolate<lanczosPasses<T, Pixel>>, superSampleKernel<T, Pixel>,         antialias<T, Pixel>,
};

// Integers are mixed in fixed point, and all halves of a cubic go away from zero.
template <class T, class Pixel>
constexpr Kernel alternativeKernels[] = {
    kernels<T, Pixel>[NearestFamily],
    interpolate<fixedLinearPasses<T, Pixel>>,
    interpolate<cubicPasses<T, Pixel, Rounding::HalfAway>>,
    kernels<T, Pixel>[LanczosFamily],
};

template <class T, class Pixel>
const Kernel* rowOf(KernelSet set) {
  if constexpr (std::is_integral_v<T>) return set == Selected ? kernels<T, Pixel> : alternativeKernels<T, Pixel>;
  else return kernels<T, Pixel>;
}

template <class T>
const Kernel* rowOfType(KernelSet set, EngineLayout layout) {
  if (layout.channels == 1) return rowOf<T, C1>(set);
  if (layout.channels == 4) return rowOf<T, C4>(set);
  return layout.pixelStride == 4 ? rowOf<T, AC4>(set) : rowOf<T, C3>(set);
}

// ---- The engines ----

Status runOnPlanes(Kernel kernel, const Job& job) {
  const auto* const sources = job.source.as<const std::byte* const>().first;
  const auto* const destinations = job.destination.as<std::byte* const>().first;
  Job plane = job;
  for (int i = 0; i < (job.layout.channels == 4 ? 4 : 3); ++i) {
    plane.source.first = sources[i];
    plane.destination.first = destinations[i];
    if (const Status status = kernel(plane)) return status;
  }
  return StatusOk;
}

Status run(Job job, ElementType type, bool antialiased) {
  if (type > Elem64f || !isKind(job.kind)) return StatusOk;
  job.kind = lowered(job.kind, {job.across.size, job.down.size});
  const Family family = familyOf(job.kind, antialiased);
  if (job.layout.planar) return runOnPlanes(rowFor(Selected, type, EngineLayout{})[family], job);
  return rowFor(Selected, type, job.layout)[family](job);
}

}  // namespace

template <class T, class Pixel>
const Kernel* exportedRow() {
  return kernels<T, Pixel>;
}
template const Kernel* exportedRow<uint8_t, C1>();
template const Kernel* exportedRow<uint8_t, AC4>();
template const Kernel* exportedRow<uint16_t, C1>();
template const Kernel* exportedRow<uint16_t, AC4>();
template const Kernel* exportedRow<int16_t, C1>();
template const Kernel* exportedRow<float, C1>();

const Kernel* rowFor(KernelSet set, ElementType type, EngineLayout layout) {
  static constexpr decltype(&rowOfType<float>) byType[] = {rowOfType<uint8_t>, rowOfType<uint16_t>, rowOfType<float>,
                                                           rowOfType<int16_t>, rowOfType<double>};
  return byType[type](set, layout);
}

}  // namespace resize

Status ResizeEngine(const resize::Job& job, resize::ElementType type) { return resize::run(job, type, false); }

Status ResizeAntialiasEngine(const resize::Job& job, resize::ElementType type) { return resize::run(job, type, true); }

}  // namespace tessel::VARIANT
