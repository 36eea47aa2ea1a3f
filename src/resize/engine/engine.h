// The way from a job to its kernel. Kernels stand in a table, with a row for each element type and layout and a column
// for each family of methods. An export names its own row, so the linker drops the others; the two engines choose among
// all rows at run time.
//
// Whoever calls a kernel or an engine holds a DefaultArithmetic.
#pragma once
#include "resize/engine/job.h"

namespace tessel::VARIANT {
namespace resize {

enum Family { NearestFamily, LinearFamily, CubicFamily, LanczosFamily, SuperSamplingFamily, AntialiasFamily };

// Kinds without weights have no antialiased form.
constexpr Family familyOf(InterpolationKind kind, bool antialiased) {
  if (!hasWeights(kind)) return kind == Nearest ? NearestFamily : SuperSamplingFamily;
  if (antialiased) return AntialiasFamily;
  return kind == Linear ? LinearFamily : kind == Lanczos ? LanczosFamily : CubicFamily;
}

enum ElementType : uint32_t { Elem8u, Elem16u, Elem32f, Elem16s, Elem64f };

// The row of an export.
template <class T, class Pixel>
const Kernel* exportedRow();

// The alternative kernels, which no engine selects, round alike in every variant.
enum KernelSet { Selected, Alternative };

const Kernel* rowFor(KernelSet set, ElementType type, EngineLayout layout);

}  // namespace resize

// Any kind, type and layout. An unknown kind or type writes nothing, and so does super-sampling of 64f.
Status ResizeEngine(const resize::Job& job, resize::ElementType type);
Status ResizeAntialiasEngine(const resize::Job& job, resize::ElementType type);

}  // namespace tessel::VARIANT
