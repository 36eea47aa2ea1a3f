// Detection, the choice of a variant and the cache size, on processors that are made up.
#include <cpuid.h>

#include <map>

#include "core/runtime/dispatch.h"
#include "core/runtime/probes.h"
#include "support/support.h"

namespace tessel::test {
namespace {

// A processor as CPUID would describe it. The defaults give one that is recognised and has leaf 7
// but no feature bits and no caches, so a case names only what differs. The caches are the answers
// of leaf 4, one per subleaf.
struct Model {
  bool identifies = true, isOfKnownVendor = true;
  uint32_t highestLeaf = 7;
  Registers basic = {};      // leaf 1
  uint32_t structured = 0;   // EBX of leaf 7
  uint32_t extended = 0;     // ECX of leaf 0x80000001, which exists if that is not 0
  uint32_t savedStates = 7;  // x87, SSE and AVX
  Registers descriptors = {};
  std::vector<Registers> caches = {};
};

// While it lives, the library sees that processor, of which it knows nothing yet.
class MadeUpProcessor {
 public:
  static inline int questions;

  explicit MadeUpProcessor(const Model& model) {
    model_ = model;
    // Plain functions get no object, so the model they read has to be static. That allows one
    // MadeUpProcessor at a time.
    processor = {[] { return model_.identifies; }, cpuid, savedStates};
  }
  ~MadeUpProcessor() { processor = real_; }

 private:
  static Registers cpuid(uint32_t leaf, uint32_t subleaf) {
    EXPECT_TRUE(model_.identifies);
    ++questions;
    const uint32_t vendor = model_.isOfKnownVendor ? 0x756e6547 : 0x20202020;
    // Built anew on each call, since leaf 4 depends on the subleaf; past the last cache it answers
    // zeros, whose type 0 ends the list. Leaf 7 answers even if highestLeaf is lower, and leaf
    // 0x80000001 answers all ones if it does not exist, so code that skips the check of the
    // highest leaf finds features it must not report.
    const std::map<uint32_t, Registers> leaves = {
        {0, {model_.highestLeaf, vendor, 0x6c65746e, 0x49656e69}},
        {1, model_.basic},
        {2, model_.descriptors},
        {4, subleaf < model_.caches.size() ? model_.caches[subleaf] : Registers{}},
        {7, {0, model_.structured, 0, 0}},
        {0x20000001, {0, 0, 0, 2}},
        {0x80000000, {0x80000000 + (model_.extended != 0), 0, 0, 0}},
        {0x80000001, {0, 0, model_.extended ? model_.extended : ~0u, 0}},
    };
    return leaves.contains(leaf) ? leaves.at(leaf) : Registers{~0u, ~0u, ~0u, ~0u};  // real ones answer anything, too
  }
  static uint32_t savedStates() {
    EXPECT_TRUE(model_.basic.ecx & bit_OSXSAVE) << "a real processor would fault";
    return model_.savedStates;
  }

  static inline Model model_;
  // Initialised before the constructor's body runs, so it still holds the processor that the body
  // then replaces.
  const Processor real_ = processor;
};

constexpr uint32_t Sse41 = bit_SSE3 | bit_SSSE3 | bit_SSE4_1 | bit_MOVBE;
constexpr uint32_t Avx = Sse41 | bit_AVX | bit_OSXSAVE | bit_FMA;
// Bits of EBX in leaf 7, whereas the two masks above are for ECX of leaf 1.
constexpr uint32_t Avx2 = bit_AVX2 | bit_BMI | bit_BMI2;

constexpr Registers with(uint32_t ecx, uint32_t edx = bit_MMX | bit_SSE | bit_SSE2) { return {0, 0, ecx, edx}; }

TEST(Processor, GetsTheHighestVariantThatItCanRun) {
  // The later cases mostly take one requirement away from an AVX2 processor. With savedStates = 3
  // the AVX bit, 4, is missing, so the choice falls back to VariantSse41. With highestLeaf = 6 the
  // AVX2 bits are set in a leaf that does not exist, which leaves VariantAvx. An unknown vendor
  // costs a warning, not the variant.
  const struct {
    Model model;
    CodeVariant variant;
    Status status = StatusOk;
  } cases[] = {
      {{.identifies = false}, VariantGeneric, WarningProcessorNotRecognised},
      {{.basic = with(0, bit_MMX | bit_SSE)}, VariantGeneric},
      {{.basic = with(bit_MOVBE)}, VariantSse2},
      {{.basic = with(bit_SSSE3)}, VariantSsse3},
      {{.basic = with(bit_SSSE3 | bit_MOVBE)}, VariantSsse3Movbe},
      {{.basic = with(bit_SSE4_1)}, VariantSse41},
      {{.basic = with(Avx & ~bit_OSXSAVE), .structured = Avx2}, VariantSse41},
      {{.basic = with(Avx), .structured = Avx2, .savedStates = 3}, VariantSse41},
      {{.highestLeaf = 6, .basic = with(Avx), .structured = Avx2}, VariantAvx},
      {{.basic = with(Avx), .structured = Avx2 & ~bit_AVX2}, VariantAvx},
      {{.basic = with(Avx), .structured = Avx2 & ~bit_BMI}, VariantAvx},
      {{.basic = with(Avx), .structured = Avx2 & ~bit_BMI2}, VariantAvx},
      {{.basic = with(Avx & ~bit_FMA), .structured = Avx2}, VariantAvx},
      {{.basic = with(Avx), .structured = Avx2}, VariantAvx2},
      {{.isOfKnownVendor = false, .basic = with(Avx), .structured = Avx2}, VariantAvx2, WarningProcessorNotRecognised},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const MadeUpProcessor madeUp(c.model);
    ModuleDispatchIndex index = -1;
    EXPECT_EQ(chooseVariant(index), c.status);
    EXPECT_EQ(index, c.variant);
    // That the processor cannot be identified takes precedence over the null pointer.
    EXPECT_EQ(FeatureQuery(nullptr), c.model.identifies ? StatusNullPointer : WarningProcessorInfoUnavailable);
  }
}

TEST(Processor, HasItsFeaturesReadOnceAndOnlyFromLeavesThatExist) {
  // The first two cases differ in highestLeaf alone: 0xbefff less 0x06fff is 0xb8000, the features
  // that need leaf 7. The last two have family 0xb in bits 8 to 11 of EAX, and model 1 or 2 in
  // bits 4 to 7.
  const std::pair<Model, CpuFeatureMask> cases[] = {
      {{.basic = {0x6f0, 0, ~0u, ~0u}, .structured = ~0u}, 0xbefff},
      {{.highestLeaf = 6, .basic = {0x6f0, 0, ~0u, ~0u}, .structured = ~0u}, 0x06fff},
      {{.basic = {0xb10, 0, 0, 0}}, FeatureFamilyBExtension | FeatureFamilyBModel1},
      {{.basic = {0xb20, 0, 0, 0}}, FeatureFamilyBExtension},
  };
  for (const auto& [model, expected] : cases) {
    const MadeUpProcessor madeUp(model);
    // The first query must ask the processor; the second must give the same mask from memory.
    for (const bool isFirst : {true, false}) {
      CpuFeatureMask features = 0;
      madeUp.questions = 0;
      EXPECT_EQ(FeatureQuery(&features), StatusOk);
      EXPECT_EQ(features, expected);
      EXPECT_EQ(madeUp.questions > 0, isFirst);
    }
  }
}

TEST(Processor, HasEachFeatureByABitOfItsOwn) {
  Model model;
  const struct {
    // Refers into the model above, so writing a word changes what the next MadeUpProcessor copies.
    uint32_t& word;
    std::map<int, CpuFeatureMask> features;  // all other bits mean nothing by themselves
  } words[] = {
      {model.basic.edx, {{23, 0x1}, {25, 0x2}, {26, 0x4}}},
      {model.basic.ecx,
       {{0, 0x8},
        {9, 0x10},
        {22, 0x20},
        {19, 0x40},
        {20, 0x80},
        {28, 0x100},
        {25, 0x400},
        {1, 0x800},
        {30, 0x2000},
        {29, 0x4000}}},
      {model.structured, {{19, 0x10000}, {18, 0x20000}, {29, 0x80000}}},
      {model.extended, {{8, 0x40000}}},
  };
  for (const auto& [word, features] : words) {
    SCOPED_TRACE(features.begin()->second);
    for (int bit = 0; bit < 32; ++bit) {
      word = 1u << bit;
      const MadeUpProcessor madeUp(model);
      CpuFeatureMask found;
      EXPECT_EQ(FeatureQuery(&found), StatusOk);
      EXPECT_EQ(found, features.contains(bit) ? features.at(bit) : 0) << "bit " << bit;
    }
    // Otherwise bit 31 would stay set while the next word is tried.
    word = 0;
  }
}

TEST(Processor, HasItsLargestDataCacheFoundOnce) {
  enum { Data = 1, Instruction, Unified };
  const auto cache = [](uint32_t type, uint32_t kilobytes) {
    // Leaf 4 stores each factor less one: 8 ways, 1 partition, lines of 64 bytes, and the sets.
    // For 32 kilobytes that is 64 sets, and 8 * 64 * 64 = 32768 bytes.
    return Registers{type, 7 << 22 | 63, 2 * kilobytes - 1, 0};
  };
  // Leaf 4 decides where it exists, so descriptor 0x43 is ignored at the default highestLeaf.
  // Below that, leaf 2 counts only if its lowest byte is 1, and a register with bit 31 set, such
  // as 0x800000ec, is passed over. In the last case the instruction cache is larger but holds no
  // data, and the 256 that follows must not replace 8192.
  const struct {
    Model model;
    Status status;
    int32_t kilobytes = 0;
  } cases[] = {
      {{.identifies = false}, WarningProcessorInfoUnavailable},
      {{.highestLeaf = 1}, WarningProcessorInfoUnavailable},
      {{.isOfKnownVendor = false, .caches = {cache(Data, 32)}}, WarningProcessorInfoUnavailable},
      {{.highestLeaf = 3, .descriptors = {0x2c01, 0, 0x3d0000, 0x43}}, StatusOk, 512},
      {{.highestLeaf = 2, .descriptors = {0x3d000001, 0x800000ec, 0, 0}}, StatusOk, 384},
      {{.highestLeaf = 3, .descriptors = {0x2c01, 0, 0, 0}}, WarningCacheSizeNotFound},
      {{.highestLeaf = 3, .descriptors = {0x4302, 0, 0, 0}}, WarningCacheSizeNotFound},
      {{.descriptors = {0x4301, 0, 0, 0}}, WarningCacheSizeNotFound},
      {{.caches = {cache(Data, 32), cache(Instruction, 16384), cache(Unified, 8192), cache(Unified, 256)}},
       StatusOk,
       8192},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const MadeUpProcessor madeUp(c.model);
    int32_t size = -1;
    // Here the null pointer comes first even if the processor is not identified, unlike in
    // FeatureQuery.
    EXPECT_EQ(CacheSizeQuery(nullptr), StatusNullPointer);
    EXPECT_EQ(CacheSizeQuery(&size), c.status);
    EXPECT_EQ(size, c.kilobytes * 1024);
    madeUp.questions = 0;
    // Failures are remembered too, as a size of 0.
    EXPECT_EQ(GetCacheSize(), size);
    EXPECT_EQ(madeUp.questions, 0);
  }
}

TEST(Processor, DescribesItself) {
  const MadeUpProcessor madeUp({.basic = {0x1206a7, 4 << 16, bit_SSSE3 | bit_AVX, bit_SSE2 | 1 << 28},
                                .descriptors = {1, 2, 3, 4},
                                .caches = {{3u << 26, 0, 0, 0}}});
  ProcessorInfo info;
  FillProcessorInfo(&info);
  // EAX 0x1206a7 splits into family 6, model 0xa, stepping 7, extended family 1 and extended model
  // 2, the first five values.
  const ProcessorInfo expected{6, 0xa, 7, 1, 2, bit_SSE2 | 1 << 28, 0, 0, 1, 0, 1, 0, 0, 0, 1, 0, 1, 0, 4, {1, 4}};
  EXPECT_EQ(std::memcmp(&info, &expected, sizeof info), 0);
}

TEST(Processor, TheRealOneAgreesWithTheCompilersRuntime) {
  EXPECT_EQ(bestVariant() >= VariantSse2, bool(__builtin_cpu_supports("sse2")));
  EXPECT_EQ(bestVariant() >= VariantAvx, bool(__builtin_cpu_supports("avx")));
  // Stops the test here, because reading a counter that does not exist would fault.
  ASSERT_TRUE(HasTsc());
  EXPECT_NE(ReadTimeStampCounter(), 0u);
}

}  // namespace
}  // namespace tessel::test
