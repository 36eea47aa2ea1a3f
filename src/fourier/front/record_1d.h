// The life of an FftSpec: the record that says how to transform real or complex signals of one length. Transforms only
// read it, so threads may share it. The flag is an FftScaleFlag; hints are ignored.
#pragma once
#include <new>

#include "core/arithmetic.h"
#include "fourier/front/kinds_and_scales.h"
#include "fourier/signal/four_step.h"

namespace tessel::VARIANT {

// Its tables follow it in the same block.
struct FftSpec {
  FftKindTag kind;
  int order;
  fourier::FourStepPlan plan;  // of a real signal: for half as many complex values
  int32_t workBytes = 0;
  fourier::Scales scales{};
  const fourier::Complex<float>* recombinationTwiddles = nullptr;  // of a real signal
  bool ownsBlock = false;
};

namespace fourier {

inline FourStepPlan planFor(FftKindTag kind, int order) {
  return FourStepPlan(kind == FftKindReal && order > 0 ? order - 1 : order);
}

inline int recombinationTwiddleCount(FftKindTag kind, int order) {
  return kind == FftKindReal ? (1 << order) / 4 + 1 : 0;
}

struct RecordSizes {
  SafeSize spec, work;

  bool fit() const { return spec.fits() && work.fits(); }
};

inline RecordSizes sizesFor(FftKindTag kind, int order) {
  const FourStepPlan plan = planFor(kind, order);
  const SafeSize tables =
      plan.tableBytes() + WorkArea::bytesFor<Complex<float>>(recombinationTwiddleCount(kind, order));
  const int scratch = plan.scratchValues();
  return {WorkArea::Slack + WorkArea::bytesFor<FftSpec>(1) + tables,
          scratch == 0 ? 0 : WorkArea::Slack + WorkArea::bytesFor<FourStepPlan::Value>(scratch)};
}

inline void computeTables(FftSpec& spec, int32_t flag, WorkArea& memory) {
  const DefaultArithmetic arithmetic;
  const double length = 1 << spec.order;
  spec.scales = {flag, length};
  spec.plan.computeTablesIn(memory);

  const int count = recombinationTwiddleCount(spec.kind, spec.order);
  Complex<float>* const recombinationTwiddles = memory.take<Complex<float>>(count);
  Powers powers(1 / length);
  for (int k = 0; k < count; ++k) recombinationTwiddles[k] = roundedRoot(powers.next());
  spec.recombinationTwiddles = recombinationTwiddles;
}

// The bytes of the record and of a transform's work buffer, wherever they begin. Initialisation needs none of its own.
// StatusBadFftOrder outside 0 to 30, StatusNullPointer, StatusBadFftFlag, StatusBadFftOrder above the variant's limit,
// StatusOutOfMemory where 31 bits cannot count them.
template <FftKindTag kind>
Status sizeQuery(int32_t order, int32_t flag, int32_t /*hint*/, int32_t* specBytes, int32_t* initBytes,
                 int32_t* workBytes) {
  if (!isOrder(order)) return StatusBadFftOrder;
  if (!specBytes || !initBytes || !workBytes) return StatusNullPointer;
  if (!isScaleFlag(flag)) return StatusBadFftFlag;
  if (order > longestOrder(kind)) return StatusBadFftOrder;
  const RecordSizes sizes = sizesFor(kind, order);
  if (!sizes.fit()) return StatusOutOfMemory;

  *specBytes = sizes.spec.value();
  *initBytes = 0;
  *workBytes = sizes.work.value();
  return StatusOk;
}

// Makes a record in the caller's memory. StatusNullPointer for spec, StatusBadFftOrder, StatusNullPointer for the
// memory, StatusBadFftFlag, StatusOutOfMemory as above. After the last two the memory holds a record of no kind.
template <FftKindTag kind>
Status initialise(FftSpec** spec, int32_t order, int32_t flag, int32_t /*hint*/, void* memory, void* /*initBuffer*/) {
  if (!spec) return StatusNullPointer;
  if (order < 0 || order > longestOrder(kind)) return StatusBadFftOrder;
  if (!memory) return StatusNullPointer;
  const RecordSizes sizes = sizesFor(kind, order);
  WorkArea block(memory, sizes.spec);
  FftSpec* const record = new (block.take<FftSpec>(1)) FftSpec{FftKindNone, order, planFor(kind, order)};
  if (!isScaleFlag(flag)) return StatusBadFftFlag;
  if (!sizes.fit()) return StatusOutOfMemory;

  record->kind = kind;
  record->workBytes = sizes.work.value();
  computeTables(*record, flag, block);
  *spec = record;
  return StatusOk;
}

// Makes one in memory of its own. StatusNullPointer, the statuses of the size query, StatusOutOfMemory.
template <FftKindTag kind>
Status create(FftSpec** spec, int32_t order, int32_t flag, int32_t hint) {
  if (!spec) return StatusNullPointer;
  int32_t specBytes, initBytes, workBytes;
  if (const Status status = sizeQuery<kind>(order, flag, hint, &specBytes, &initBytes, &workBytes)) return status;
  void* const block = AlignedAllocate(specBytes);
  if (!block) return StatusOutOfMemory;

  // Nothing is left to fail, and the block is aligned: the record is its beginning.
  initialise<kind>(spec, order, flag, hint, block, nullptr);
  (*spec)->ownsBlock = true;
  return StatusOk;
}

// A record in the caller's memory only loses its kind. StatusNullPointer, StatusWrongSpec.
template <FftKindTag kind>
Status release(FftSpec* spec) {
  if (const Status status = checkRecord(spec, kind)) return status;
  spec->kind = FftKindNone;
  if (spec->ownsBlock) AlignedRelease(spec);
  return StatusOk;
}

// As the size query says. StatusNullPointer, StatusWrongSpec.
template <FftKindTag kind>
Status workSize(const FftSpec* spec, int32_t* bytes) {
  return reportWorkBytes(spec, kind, bytes);
}

}  // namespace fourier

constexpr auto FftGetSizeReal_32f = fourier::sizeQuery<FftKindReal>;
constexpr auto FftInitReal_32f = fourier::initialise<FftKindReal>;
constexpr auto FftSpecCreateReal_32f = fourier::create<FftKindReal>;
constexpr auto FftSpecFreeReal_32f = fourier::release<FftKindReal>;
constexpr auto FftWorkBufferSizeReal_32f = fourier::workSize<FftKindReal>;

constexpr auto FftGetSizeComplex_32fc = fourier::sizeQuery<FftKindComplex>;
constexpr auto FftInitComplex_32fc = fourier::initialise<FftKindComplex>;
constexpr auto FftSpecCreateComplex_32fc = fourier::create<FftKindComplex>;
constexpr auto FftSpecFreeComplex_32fc = fourier::release<FftKindComplex>;
constexpr auto FftWorkBufferSizeComplex_32fc = fourier::workSize<FftKindComplex>;

}  // namespace tessel::VARIANT
