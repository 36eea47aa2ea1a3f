// The kernels by name, and the table of the interpolating ones. Each writes the whole rectangle of its job, edges
// included, from a source of any size.
#pragma once
#include "resize/engine/engine.h"

namespace tessel::VARIANT {
namespace resize {

// Cn: three or four, as the job says. Three channels lie at the job's pixel stride.
constexpr int JobChannels = 0;

// Gives a set, family, type and channel count the plain signature of a Kernel, so that a name
// below is simply the address of an instance. rowFor() is no constant expression, so its results
// could not stand in a constexpr table; the instances can, and each looks up its row anew whenever
// it is called.
template <Family family, ElementType type, int channels, KernelSet set = Selected>
Status namedKernel(const Job& job) {
  // This layout only chooses the row: the job is passed on unchanged, with its own channel count.
  // The stride is the job's even where the name fixes the channels, so at a stride of 4 a C3 name
  // asks for {4, 3} and a C4 name for {4, 4}. The third member, planar, keeps its default of
  // false, whatever the job says. JobChannels can be 0 because no name stands for zero channels.
  const EngineLayout layout{job.layout.pixelStride, channels == JobChannels ? job.layout.channels : channels};
  // The family is the index into the row, so the enumerators of Family must keep the order of the
  // columns: LinearFamily is 1 and takes the second kernel. The job's kind is not read here; a
  // caller must pick a name that suits it, as familyOf() does for a kind. The entry is called
  // without a test for null, so a new name needs a row that has a kernel in that column.
  return rowFor(set, type, layout)[family](job);
}

}  // namespace resize

using resize::JobChannels, resize::namedKernel;
using enum resize::ElementType;
using enum resize::Family;
using enum resize::KernelSet;

// ---- The table ----

constexpr auto ResizeNearest_8u_C3 = namedKernel<NearestFamily, Elem8u, 3>;
constexpr auto ResizeNearest_16u_C3 = namedKernel<NearestFamily, Elem16u, 3>;
constexpr auto ResizeNearest_32f_C3 = namedKernel<NearestFamily, Elem32f, 3>;
constexpr auto ResizeNearest_16s_C3 = namedKernel<NearestFamily, Elem16s, 3>;
// C1 comes between C3 and C4, as in the table. For the first four element types a position there
// is four times the place of the channel group, plus the value of the type: 32f is 2 and C1 is the
// second group, so ResizeNearest_32f_C1 stands at 1 * 4 + 2 = 6.
constexpr auto ResizeNearest_8u_C1 = namedKernel<NearestFamily, Elem8u, 1>;
constexpr auto ResizeNearest_16u_C1 = namedKernel<NearestFamily, Elem16u, 1>;
constexpr auto ResizeNearest_32f_C1 = namedKernel<NearestFamily, Elem32f, 1>;
constexpr auto ResizeNearest_16s_C1 = namedKernel<NearestFamily, Elem16s, 1>;
constexpr auto ResizeNearest_8u_C4 = namedKernel<NearestFamily, Elem8u, 4>;
constexpr auto ResizeNearest_16u_C4 = namedKernel<NearestFamily, Elem16u, 4>;
constexpr auto ResizeNearest_32f_C4 = namedKernel<NearestFamily, Elem32f, 4>;
constexpr auto ResizeNearest_16s_C4 = namedKernel<NearestFamily, Elem16s, 4>;
// Elem64f is 4, and by the rule of the other types 64f_C3 would land on 0 * 4 + 4 = 4, the place
// of 8u_C1. So the 64f names close the block instead, at 12 to 14, and with C1 ahead of C3.
constexpr auto ResizeNearest_64f_C1 = namedKernel<NearestFamily, Elem64f, 1>;
constexpr auto ResizeNearest_64f_C3 = namedKernel<NearestFamily, Elem64f, 3>;
constexpr auto ResizeNearest_64f_C4 = namedKernel<NearestFamily, Elem64f, 4>;

// The same column as the plain linear names, but from the rows of the other set. One Cn name
// serves jobs of three and of four channels, since the row is looked up with the job's own count.
constexpr auto ResizeLinearAltInterior_8u_Cn = namedKernel<LinearFamily, Elem8u, JobChannels, Alternative>;
constexpr auto ResizeLinearAltInterior_16u_Cn = namedKernel<LinearFamily, Elem16u, JobChannels, Alternative>;
constexpr auto ResizeLinearAltInterior_32f_Cn = namedKernel<LinearFamily, Elem32f, JobChannels, Alternative>;
constexpr auto ResizeLinearAltInterior_16s_Cn = namedKernel<LinearFamily, Elem16s, JobChannels, Alternative>;
// Four types of Cn come first, so C1 begins four places into the block: 16s_C1 stands at 15 + 4 +
// 3 = 22, the last before the plain linear kernels.
constexpr auto ResizeLinearAltInterior_8u_C1 = namedKernel<LinearFamily, Elem8u, 1, Alternative>;
constexpr auto ResizeLinearAltInterior_16u_C1 = namedKernel<LinearFamily, Elem16u, 1, Alternative>;
constexpr auto ResizeLinearAltInterior_32f_C1 = namedKernel<LinearFamily, Elem32f, 1, Alternative>;
constexpr auto ResizeLinearAltInterior_16s_C1 = namedKernel<LinearFamily, Elem16s, 1, Alternative>;

constexpr auto ResizeLinearInterior_8u_Cn = namedKernel<LinearFamily, Elem8u, JobChannels>;
constexpr auto ResizeLinearInterior_16u_Cn = namedKernel<LinearFamily, Elem16u, JobChannels>;
constexpr auto ResizeLinearInterior_32f_Cn = namedKernel<LinearFamily, Elem32f, JobChannels>;
constexpr auto ResizeLinearInterior_16s_Cn = namedKernel<LinearFamily, Elem16s, JobChannels>;
constexpr auto ResizeLinearInterior_8u_C1 = namedKernel<LinearFamily, Elem8u, 1>;
constexpr auto ResizeLinearInterior_16u_C1 = namedKernel<LinearFamily, Elem16u, 1>;
constexpr auto ResizeLinearInterior_32f_C1 = namedKernel<LinearFamily, Elem32f, 1>;
constexpr auto ResizeLinearInterior_16s_C1 = namedKernel<LinearFamily, Elem16s, 1>;
// For C1 the rule of the other types still holds with 64f: 23 + 4 + 4 = 31. For Cn it would give
// 23 + 4 = 27, which is 8u_C1, so 64f_Cn follows at 32. That is why C1 precedes Cn for this type
// alone.
constexpr auto ResizeLinearInterior_64f_C1 = namedKernel<LinearFamily, Elem64f, 1>;
constexpr auto ResizeLinearInterior_64f_Cn = namedKernel<LinearFamily, Elem64f, JobChannels>;

// The column is shared by all cubic kinds, so a name does not tell which one is meant; that stays
// in the job's kind.
constexpr auto ResizeCubicAltInterior_8u_Cn = namedKernel<CubicFamily, Elem8u, JobChannels, Alternative>;
constexpr auto ResizeCubicAltInterior_16u_Cn = namedKernel<CubicFamily, Elem16u, JobChannels, Alternative>;
constexpr auto ResizeCubicAltInterior_32f_Cn = namedKernel<CubicFamily, Elem32f, JobChannels, Alternative>;
// Without 16s there are only three types to a group, and C1 begins three places in: 32f_C1 stands
// at 33 + 3 + 2 = 38. With the step of four that the linear blocks have, one would reach 39, a
// kernel of the selected set.
constexpr auto ResizeCubicAltInterior_8u_C1 = namedKernel<CubicFamily, Elem8u, 1, Alternative>;
constexpr auto ResizeCubicAltInterior_16u_C1 = namedKernel<CubicFamily, Elem16u, 1, Alternative>;
constexpr auto ResizeCubicAltInterior_32f_C1 = namedKernel<CubicFamily, Elem32f, 1, Alternative>;

// With 16s the step between Cn and C1 is four again: 8u_C1 stands at 39 + 4 = 43.
constexpr auto ResizeCubicInterior_8u_Cn = namedKernel<CubicFamily, Elem8u, JobChannels>;
constexpr auto ResizeCubicInterior_16u_Cn = namedKernel<CubicFamily, Elem16u, JobChannels>;
constexpr auto ResizeCubicInterior_32f_Cn = namedKernel<CubicFamily, Elem32f, JobChannels>;
constexpr auto ResizeCubicInterior_16s_Cn = namedKernel<CubicFamily, Elem16s, JobChannels>;
constexpr auto ResizeCubicInterior_8u_C1 = namedKernel<CubicFamily, Elem8u, 1>;
constexpr auto ResizeCubicInterior_16u_C1 = namedKernel<CubicFamily, Elem16u, 1>;
constexpr auto ResizeCubicInterior_32f_C1 = namedKernel<CubicFamily, Elem32f, 1>;
constexpr auto ResizeCubicInterior_16s_C1 = namedKernel<CubicFamily, Elem16s, 1>;
// As with linear, 64f_C1 comes first, at 39 + 4 + 4 = 47, and 64f_Cn after it. Such a job may
// bring its own weights in its mappings, four for each line, twice the reach of a cubic filter.
constexpr auto ResizeCubicInterior_64f_C1 = namedKernel<CubicFamily, Elem64f, 1>;
constexpr auto ResizeCubicInterior_64f_Cn = namedKernel<CubicFamily, Elem64f, JobChannels>;

// The Lanczos blocks repeat the shape of the cubic ones, 16 places on: 33 becomes 49 and 39
// becomes 55. A name added to one of them alone would break this distance.
constexpr auto ResizeLanczosAltInterior_8u_Cn = namedKernel<LanczosFamily, Elem8u, JobChannels, Alternative>;
constexpr auto ResizeLanczosAltInterior_16u_Cn = namedKernel<LanczosFamily, Elem16u, JobChannels, Alternative>;
constexpr auto ResizeLanczosAltInterior_32f_Cn = namedKernel<LanczosFamily, Elem32f, JobChannels, Alternative>;
constexpr auto ResizeLanczosAltInterior_8u_C1 = namedKernel<LanczosFamily, Elem8u, 1, Alternative>;
constexpr auto ResizeLanczosAltInterior_16u_C1 = namedKernel<LanczosFamily, Elem16u, 1, Alternative>;
constexpr auto ResizeLanczosAltInterior_32f_C1 = namedKernel<LanczosFamily, Elem32f, 1, Alternative>;

constexpr auto ResizeLanczosInterior_8u_Cn = namedKernel<LanczosFamily, Elem8u, JobChannels>;
constexpr auto ResizeLanczosInterior_16u_Cn = namedKernel<LanczosFamily, Elem16u, JobChannels>;
constexpr auto ResizeLanczosInterior_32f_Cn = namedKernel<LanczosFamily, Elem32f, JobChannels>;
constexpr auto ResizeLanczosInterior_16s_Cn = namedKernel<LanczosFamily, Elem16s, JobChannels>;
constexpr auto ResizeLanczosInterior_8u_C1 = namedKernel<LanczosFamily, Elem8u, 1>;
constexpr auto ResizeLanczosInterior_16u_C1 = namedKernel<LanczosFamily, Elem16u, 1>;
constexpr auto ResizeLanczosInterior_32f_C1 = namedKernel<LanczosFamily, Elem32f, 1>;
constexpr auto ResizeLanczosInterior_16s_C1 = namedKernel<LanczosFamily, Elem16s, 1>;
// These are the last two of the 65 entries, at 63 and 64. Weights that the caller brings are six
// for each line here, twice the reach of 3.
constexpr auto ResizeLanczosInterior_64f_C1 = namedKernel<LanczosFamily, Elem64f, 1>;
constexpr auto ResizeLanczosInterior_64f_Cn = namedKernel<LanczosFamily, Elem64f, JobChannels>;

// clang-format off
inline constexpr resize::Kernel InteriorKernelTable[] = {
    // 0: nearest
    ResizeNearest_8u_C3, ResizeNearest_16u_C3, ResizeNearest_32f_C3, ResizeNearest_16s_C3,
    ResizeNearest_8u_C1, ResizeNearest_16u_C1, ResizeNearest_32f_C1, ResizeNearest_16s_C1,
    ResizeNearest_8u_C4, ResizeNearest_16u_C4, ResizeNearest_32f_C4, ResizeNearest_16s_C4,
    ResizeNearest_64f_C1, ResizeNearest_64f_C3, ResizeNearest_64f_C4,
    // 15: alternative linear
    ResizeLinearAltInterior_8u_Cn, ResizeLinearAltInterior_16u_Cn,
    ResizeLinearAltInterior_32f_Cn, ResizeLinearAltInterior_16s_Cn,
    ResizeLinearAltInterior_8u_C1, ResizeLinearAltInterior_16u_C1,
    ResizeLinearAltInterior_32f_C1, ResizeLinearAltInterior_16s_C1,
    // 23: linear
    ResizeLinearInterior_8u_Cn, ResizeLinearInterior_16u_Cn,
    ResizeLinearInterior_32f_Cn, ResizeLinearInterior_16s_Cn,
    ResizeLinearInterior_8u_C1, ResizeLinearInterior_16u_C1,
    ResizeLinearInterior_32f_C1, ResizeLinearInterior_16s_C1,
    ResizeLinearInterior_64f_C1, ResizeLinearInterior_64f_Cn,
    // 33: alternative cubic
    ResizeCubicAltInterior_8u_Cn, ResizeCubicAltInterior_16u_Cn, ResizeCubicAltInterior_32f_Cn,
    ResizeCubicAltInterior_8u_C1, ResizeCubicAltInterior_16u_C1, ResizeCubicAltInterior_32f_C1,
    // 39: cubic
    ResizeCubicInterior_8u_Cn, ResizeCubicInterior_16u_Cn,
    ResizeCubicInterior_32f_Cn, ResizeCubicInterior_16s_Cn,
    ResizeCubicInterior_8u_C1, ResizeCubicInterior_16u_C1,
    ResizeCubicInterior_32f_C1, ResizeCubicInterior_16s_C1,
    ResizeCubicInterior_64f_C1, ResizeCubicInterior_64f_Cn,
    // 49: alternative Lanczos
    ResizeLanczosAltInterior_8u_Cn, ResizeLanczosAltInterior_16u_Cn, ResizeLanczosAltInterior_32f_Cn,
    ResizeLanczosAltInterior_8u_C1, ResizeLanczosAltInterior_16u_C1, ResizeLanczosAltInterior_32f_C1,
    // 55: Lanczos
    ResizeLanczosInterior_8u_Cn, ResizeLanczosInterior_16u_Cn,
    ResizeLanczosInterior_32f_Cn, ResizeLanczosInterior_16s_Cn,
    ResizeLanczosInterior_8u_C1, ResizeLanczosInterior_16u_C1,
    ResizeLanczosInterior_32f_C1, ResizeLanczosInterior_16s_C1,
    ResizeLanczosInterior_64f_C1, ResizeLanczosInterior_64f_Cn,
};
// clang-format on

// ---- Kernels without a place in the table ----

constexpr auto ResizeAntialiasKernel_8u_C1 = namedKernel<AntialiasFamily, Elem8u, 1>;
// One column serves linear, cubic and Lanczos alike when antialiased, so here, too, the job's kind
// must tell the filter. C3 and C4 fix the channel count for the choice of the row, where a Cn name
// would take the job's.
constexpr auto ResizeAntialiasKernel_8u_C3 = namedKernel<AntialiasFamily, Elem8u, 3>;
constexpr auto ResizeAntialiasKernel_8u_C4 = namedKernel<AntialiasFamily, Elem8u, 4>;
constexpr auto ResizeAntialiasKernel_16u_C1 = namedKernel<AntialiasFamily, Elem16u, 1>;
constexpr auto ResizeAntialiasKernel_16u_C3 = namedKernel<AntialiasFamily, Elem16u, 3>;
constexpr auto ResizeAntialiasKernel_16u_C4 = namedKernel<AntialiasFamily, Elem16u, 4>;
constexpr auto ResizeAntialiasKernel_32f_C1 = namedKernel<AntialiasFamily, Elem32f, 1>;
constexpr auto ResizeAntialiasKernel_32f_C3 = namedKernel<AntialiasFamily, Elem32f, 3>;
constexpr auto ResizeAntialiasKernel_32f_C4 = namedKernel<AntialiasFamily, Elem32f, 4>;
constexpr auto ResizeAntialiasKernel_16s_C1 = namedKernel<AntialiasFamily, Elem16s, 1>;
constexpr auto ResizeAntialiasKernel_16s_C3 = namedKernel<AntialiasFamily, Elem16s, 3>;
constexpr auto ResizeAntialiasKernel_16s_C4 = namedKernel<AntialiasFamily, Elem16s, 4>;
constexpr auto ResizeAntialiasKernel_64f_C1 = namedKernel<AntialiasFamily, Elem64f, 1>;
constexpr auto ResizeAntialiasKernel_64f_C3 = namedKernel<AntialiasFamily, Elem64f, 3>;
constexpr auto ResizeAntialiasKernel_64f_C4 = namedKernel<AntialiasFamily, Elem64f, 4>;

// One kernel finds out whether its areas are whole blocks.
constexpr auto ResizeSuperSamplingGeneral_8u_C1 = namedKernel<SuperSamplingFamily, Elem8u, 1>;
// The family has no weights to look up by kind: familyOf() leads here only from super-sampling,
// antialiased or not.
constexpr auto ResizeSuperSamplingGeneral_8u_C3 = namedKernel<SuperSamplingFamily, Elem8u, 3>;
constexpr auto ResizeSuperSamplingGeneral_8u_C4 = namedKernel<SuperSamplingFamily, Elem8u, 4>;
constexpr auto ResizeSuperSamplingGeneral_16u_C1 = namedKernel<SuperSamplingFamily, Elem16u, 1>;
constexpr auto ResizeSuperSamplingGeneral_16u_C3 = namedKernel<SuperSamplingFamily, Elem16u, 3>;
constexpr auto ResizeSuperSamplingGeneral_16u_C4 = namedKernel<SuperSamplingFamily, Elem16u, 4>;
constexpr auto ResizeSuperSamplingGeneral_32f_C1 = namedKernel<SuperSamplingFamily, Elem32f, 1>;
constexpr auto ResizeSuperSamplingGeneral_32f_C3 = namedKernel<SuperSamplingFamily, Elem32f, 3>;
constexpr auto ResizeSuperSamplingGeneral_32f_C4 = namedKernel<SuperSamplingFamily, Elem32f, 4>;
// The names end with 16s, in keeping with the engine, which writes nothing when it is asked to
// super-sample 64f.
constexpr auto ResizeSuperSamplingGeneral_16s_C1 = namedKernel<SuperSamplingFamily, Elem16s, 1>;
constexpr auto ResizeSuperSamplingGeneral_16s_C3 = namedKernel<SuperSamplingFamily, Elem16s, 3>;
constexpr auto ResizeSuperSamplingGeneral_16s_C4 = namedKernel<SuperSamplingFamily, Elem16s, 4>;

// These are second names for the same functions, not further instances: the addresses are equal,
// and comparing them cannot tell the two groups apart. A change to a General kernel therefore
// changes its Integral namesake as well.
constexpr auto ResizeSuperSamplingIntegral_8u_C1 = ResizeSuperSamplingGeneral_8u_C1;
constexpr auto ResizeSuperSamplingIntegral_8u_C3 = ResizeSuperSamplingGeneral_8u_C3;
constexpr auto ResizeSuperSamplingIntegral_8u_C4 = ResizeSuperSamplingGeneral_8u_C4;
constexpr auto ResizeSuperSamplingIntegral_16u_C1 = ResizeSuperSamplingGeneral_16u_C1;
constexpr auto ResizeSuperSamplingIntegral_16u_C3 = ResizeSuperSamplingGeneral_16u_C3;
constexpr auto ResizeSuperSamplingIntegral_16u_C4 = ResizeSuperSamplingGeneral_16u_C4;
constexpr auto ResizeSuperSamplingIntegral_32f_C1 = ResizeSuperSamplingGeneral_32f_C1;
constexpr auto ResizeSuperSamplingIntegral_32f_C3 = ResizeSuperSamplingGeneral_32f_C3;
constexpr auto ResizeSuperSamplingIntegral_32f_C4 = ResizeSuperSamplingGeneral_32f_C4;
constexpr auto ResizeSuperSamplingIntegral_16s_C1 = ResizeSuperSamplingGeneral_16s_C1;
constexpr auto ResizeSuperSamplingIntegral_16s_C3 = ResizeSuperSamplingGeneral_16s_C3;
constexpr auto ResizeSuperSamplingIntegral_16s_C4 = ResizeSuperSamplingGeneral_16s_C4;

}  // namespace tessel::VARIANT
