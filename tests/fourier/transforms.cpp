// The transforms of signals and images against plain sums, and the life of their records.
#include <complex>
#include <functional>
#include <vector>

#include "fourier/front/last_pass.h"
#include "fourier/front/small_kernels.h"
#include "fourier/front/transforms_1d.h"
#include "fourier/front/transforms_2d.h"
#include "support/support.h"

namespace tessel::VARIANT {
namespace {
using namespace test;

using Number = std::complex<double>;
using Numbers = std::vector<Number>;
using Array = Picture<float>;

// forEachTrip picks from these modulo 4, so their number and that divisor must stay the same.
constexpr FftScaleFlag Flags[] = {ScaleForward, ScaleInverse, ScaleSqrt, NoScale};

// ---- The reference ----

Number unit(double turns) { return std::polar(1.0, -2 * std::numbers::pi * turns); }

// Whole numbers, which floats hold exactly.
Numbers noise(int n, bool real) {
  // The length is the seed, so a length has the same values in every run. Within the braces the
  // real part is drawn before the imaginary one.
  Random random(n);
  Numbers values(n);
  for (Number& value : values) value = {double(random.between(-99, 99)), real ? 0.0 : random.between(-99, 99)};
  return values;
}

// The sum over the even values, and the one over the odd values.
Numbers spectrumOf(const Numbers& x) {
  // The length must be a power of two, since each level halves it. A single value is its own
  // spectrum and ends the recursion.
  const size_t half = x.size() / 2;
  if (half == 0) return x;
  Numbers even(half), odd(half), spectrum(2 * half);
  for (size_t i = 0; i < x.size(); ++i) (i % 2 ? odd : even)[i / 2] = x[i];
  even = spectrumOf(even);
  odd = spectrumOf(odd);
  // The step is exp(-2 pi i / n) for n = 2 * half. With n = 4 that is unit(0.25), or -i.
  const Number step = unit(0.5 / half);
  Number twiddle = 1;
  for (size_t k = 0; k < half; ++k, twiddle *= step) {
    spectrum[k] = even[k] + odd[k] * twiddle;
    // Half a turn further on the twiddle factor only changes its sign, so one product serves both
    // halves.
    spectrum[k + half] = even[k] - odd[k] * twiddle;
  }
  return spectrum;
}

// Value i comes from the index with its bits mirrored: of 8 values, number 3 (011) is x[6] (110).
// Doing it twice restores the order, so the same function serves signals and spectra.
Numbers bitReversed(const Numbers& x) {
  Numbers values(x.size());
  for (size_t i = 0; i < x.size(); ++i) {
    size_t reversed = 0;
    for (size_t bit = 1; bit < x.size(); bit *= 2) reversed = 2 * reversed + bool(i & bit);
    values[i] = x[reversed];
  }
  return values;
}

// ScaleSqrt applies to both directions, ScaleForward and ScaleInverse each to their own, and
// NoScale to neither. For n = 16 and ScaleInverse the inverse gets 1/16 and the forward transform
// 1; ScaleSqrt gives 1/4 to both.
double scaleOf(FftScaleFlag flag, bool inverse, double n) {
  if (flag == ScaleSqrt) return 1 / std::sqrt(n);
  return flag == (inverse ? ScaleInverse : ScaleForward) ? 1 / n : 1;
}

// ---- Layouts: float i of an array ----

using Parts = std::function<double(int i)>;

double partOf(Number value, bool imaginary) { return imaginary ? value.imag() : value.real(); }

// The returned function keeps a reference to x, here and in the layouts below, so the vector must
// outlive it. Never pass a temporary.
Parts inTurn(const Numbers& x) {
  return [&](int i) { return partOf(x[i / 2], i % 2); };
}
// All real parts come first, then all imaginary parts, so an array of 2n floats splits at n.
Parts inPlanes(const Numbers& x) {
  return [&](size_t i) { return partOf(x[i % x.size()], i >= x.size()); };
}
Parts realParts(const Numbers& x) {
  return [&](int i) { return x[i].real(); };
}
// The imaginary part of value 0, and for even n that of value n/2, are zero for a real signal and
// are left out, so n floats suffice. For n = 8, float 0 is the real part of value 0, floats 1 and
// 2 are value 1, and float 7 is the real part of value 4.
Parts packed(const Numbers& x) {
  return [&](int i) { return partOf(x[(i + 1) / 2], i > 0 && i % 2 == 0); };
}
// Unlike in packed, the real part of value n/2 sits in float 1, where the zero imaginary part of
// value 0 would be. The other values stay at their places as pairs.
Parts inSmallKernelOrder(const Numbers& x) {
  return [&](int i) { return i == 1 ? x[x.size() / 2].real() : partOf(x[i / 2], i % 2); };
}

// A signal and its spectrum, and one of the ways from one to the other.
struct Trip {
  int n;
  bool inverse, inPlace;
  // The factor that the transform itself applies, as scaleOf gives it. What it does to the values
  // is gain().
  double scale;
  Placement where;

  // Runs transform(src, dst) on arrays of so many floats.
  void check(int floats, Parts signal, Parts spectrum, std::function<Status(const float*, float*)> transform) const {
    // Callers always name the signal first and the spectrum second. The direction decides which of
    // them is the input and which the expected result.
    const Parts from = inverse ? spectrum : signal, to = inverse ? signal : spectrum;
    const Array src(floats, 1, where, [&](int i, int) { return from(i); }), other(floats, 1, where);
    // In place, dst is src itself, so transform receives the same pointer twice and the input is
    // overwritten.
    const Array& dst = inPlace ? src : other;
    ASSERT_EQ(inHostileHost([&] { return transform(src.data(), dst.data()); }), StatusOk);
    ASSERT_TRUE(matches(
        dst, [&](int i, int) { return gain() * to(i); }, tolerance()));
  }

  // An inverse without scaling returns n times the signal, so its results grow by n * scale. The
  // reference spectrum is unscaled already, which leaves only the scale for the forward direction.
  double gain() const { return inverse ? n * scale : scale; }
  // The allowance follows the size of the results: the spectrum of noise grows with the root of n,
  // an unscaled inverse with n. For n = 1024 and scale 1 that is 0.0048 forward and 0.15 inverse.
  double tolerance() const { return 1.5e-4 * scale * (inverse ? n : std::sqrt(n)); }
};

// Every flag meets both directions. In place or not, and the placement, change by turns, and with the order.
void forEachTrip(int order, std::function<void(FftScaleFlag, const Trip&, bool withBuffer)> check) {
  for (int turn = 0; turn < 8; ++turn) {
    SCOPED_TRACE("order " + std::to_string(order) + ", turn " + std::to_string(turn));
    // Bit 0 of the turn is the direction, bit 1 in place or not, bit 2 the buffer. Turns 2m and 2m
    // + 1 share a flag, so it meets both directions. For order 5, turn 6 is (3 + 5) % 4 = 0:
    // ScaleForward, forward, in place and with a buffer.
    const FftScaleFlag flag = Flags[(turn / 2 + order) % 4];
    const bool inverse = turn % 2, inPlace = turn / 2 % 2, withBuffer = turn / 4;
    check(flag, {1 << order, inverse, inPlace, scaleOf(flag, inverse, 1 << order), placement(turn + order)},
          withBuffer);
  }
}

// ---- Signals ----

struct Kind {
  // The types are those of the real routines and serve both kinds, so a real routine and its
  // complex counterpart must keep the same signature.
  decltype(FftGetSizeReal_32f) getSize;
  decltype(FftInitReal_32f) init;
  decltype(FftSpecCreateReal_32f) create;
  decltype(FftSpecFreeReal_32f) free;
  decltype(FftWorkBufferSizeReal_32f) workSize;
  decltype(FftForwardReal_32f) forward, inverse;
  // The next order is refused with StatusBadFftOrder. This one is still accepted as an order,
  // though its work buffer may be too large to count.
  int longestOrder;
};

constexpr Kind RealKind{FftGetSizeReal_32f,        FftInitReal_32f,    FftSpecCreateReal_32f, FftSpecFreeReal_32f,
                        FftWorkBufferSizeReal_32f, FftForwardReal_32f, FftInverseReal_32f,    hasVectors ? 29 : 28};
constexpr Kind ComplexKind{FftGetSizeComplex_32fc,  FftInitComplex_32fc,           FftSpecCreateComplex_32fc,
                           FftSpecFreeComplex_32fc, FftWorkBufferSizeComplex_32fc, FftForwardComplex_32fc,
                           FftInverseComplex_32fc,  hasVectors ? 28 : 27};

// Exactly so many bytes at an odd address.
struct Bytes : Picture<uint8_t> {
  // The distance makes distance + count one less than a multiple of 64: 256 bytes get 63. For an
  // even count it is therefore odd. A count of 0 still gets one byte, so there is something to
  // point at.
  explicit Bytes(int count) : Picture(std::max(count, 1), 1, {.distance = (-count - 1) & 63}) {}
};

// A record and a work buffer in memory of the sizes that the query names.
class Record {
 public:
  Record(const Kind& kind, int order, FftScaleFlag flag, bool withBuffer) : withBuffer_(withBuffer) {
    // The -1 shows that the query really writes the 0 expected below. As no memory is needed for
    // the initialization, init gets a null pointer for it.
    int32_t specBytes = 0, initBytes = -1, workBytes = 0;
    EXPECT_EQ(kind.getSize(order, flag, 0, &specBytes, &initBytes, &workBytes), StatusOk);
    EXPECT_EQ(initBytes, 0);
    memory_ = Bytes(specBytes);
    work_ = Bytes(workBytes);
    // The record lies in memory_, which this object owns. The pointer in spec is good only as long
    // as this object is, and nothing has to be freed.
    EXPECT_EQ(inHostileHost([&] { return kind.init(&spec, order, flag, 0, memory_.data(), nullptr); }), StatusOk);
  }

  // A null buffer leaves it to the transform to find its own work memory.
  void* buffer() const { return withBuffer_ ? work_.data() : nullptr; }

  FftSpec* spec = nullptr;

 private:
  Bytes memory_{0}, work_{0};
  bool withBuffer_;
};

// Column 1 is i times column 0. Columns 2 and 3 are NaNs.
void checkColumnPair(const Trip& trip, const Numbers& from, const Numbers& to, const Record& record, bool planar) {
  // The input is a matrix of n rows with four complex values each, of which the transform may use
  // the first two. The NaNs in the others would spoil any result that they entered.
  const int n = trip.n;
  // The transform is linear, so the result of column 1 must also be i times that of column 0, and
  // one reference spectrum serves both. Columns that were swapped or mixed would show.
  const auto valueIn = [](const Numbers& x, int column, int row) { return x[row] * (column ? Number(0, 1) : 1); };
  const Array src(8 * n, 1, trip.where, [&](int i, int) {
    const int value = planar ? i % (4 * n) : i / 2;
    return value % 4 < 2 ? partOf(valueIn(from, value % 4, value / 4), planar ? i >= 4 * n : i % 2) : NAN;
  });
  const Array dst(4 * n, 1, trip.where);
  // The result, two columns of n values, takes half the room of the input. In place it lands in
  // the first 4n floats of src.
  float* const result = trip.inPlace ? src.data() : dst.data();
  const auto ofPlanes = trip.inverse ? FftColumnPairInversePlanar_32f : FftColumnPairForwardPlanar_32f;
  const auto ofPairs = trip.inverse ? FftColumnPairInverse_32fc : FftColumnPairForward_32fc;
  ASSERT_EQ(planar ? ofPlanes(src.data(), src.data(4 * n), result, record.spec, record.buffer())
                   : ofPairs(src.data(), result, record.spec, record.buffer()),
            StatusOk);
  // In place this brings the result to dst, where it is checked. Otherwise source and destination
  // are the same memory, which memmove allows and memcpy does not.
  std::memmove(dst.data(), result, 4 * n * sizeof(float));
  const auto expected = [&](int i, int) {
    // The result lists column 0 and then column 1, in groups of four real and four imaginary
    // parts. For n = 8, float 21 is in group 2 and is value 2 * 4 + 1 = 9: row 1 of column 1, and
    // with bit 4 set its imaginary part.
    const int value = i / 8 * 4 + i % 4;
    return trip.gain() * partOf(valueIn(to, value / n, value % n), i & 4);
  };
  ASSERT_TRUE(matches(dst, expected, trip.tolerance())) << (planar ? "planar columns" : "columns");
}

TEST(Signals, ComplexOnesInEveryLayout) {
  const LimitedHeap heap;
  for (int order = 0; order <= 11; ++order) {
    const int n = 1 << order;
    const Numbers x = noise(n, false), spectrum = spectrumOf(x);
    forEachTrip(order, [&](FftScaleFlag flag, const Trip& trip, bool withBuffer) {
      const Record record(ComplexKind, order, flag, withBuffer);
      trip.check(2 * n, inTurn(x), inTurn(spectrum), [&](const float* src, float* dst) {
        return (trip.inverse ? FftInverseComplex_32fc : FftForwardComplex_32fc)(src, dst, record.spec, record.buffer());
      });
      trip.check(2 * n, inPlanes(x), inPlanes(spectrum), [&](const float* src, float* dst) {
        const auto transform = trip.inverse ? FftMediumInversePlanar_32f : FftMediumForwardPlanar_32f;
        return transform(src, src + n, dst, dst + n, record.spec, record.buffer());
      });
      // At order 0 two columns make only 4 floats, half of a group of four real and four imaginary
      // parts. The return leaves only this trip, and the other trips still run.
      if (order == 0 || order > 9) return;
      for (const bool planar : {false, true})
        checkColumnPair(trip, trip.inverse ? spectrum : x, trip.inverse ? x : spectrum, record, planar);
    });
  }
}

TEST(Signals, PlanarOnesInBitReversedOrder) {
  for (const int order : {0, 5, 6, 9}) {
    const int n = 1 << order;
    const Numbers x = noise(n, false), spectrum = spectrumOf(x);
    const Numbers reversedX = bitReversed(x), reversedSpectrum = bitReversed(spectrum);
    forEachTrip(order, [&](FftScaleFlag flag, Trip trip, bool withBuffer) {
      const Record record(ComplexKind, order, flag, withBuffer);
      const auto passes = trip.inverse ? FftRadixPassesInversePlanar_32f : FftRadixPassesForwardPlanar_32f;
      // These passes know no separate destination, so every trip is made in place. The trip is
      // taken by value to allow the change.
      trip.inPlace = true;
      // The input is in bit-reversed order in both directions, and the result in natural order.
      // Only the side that is read is therefore reversed: the signal going forward, the spectrum
      // going back.
      trip.check(2 * n, inPlanes(trip.inverse ? x : reversedX), inPlanes(trip.inverse ? reversedSpectrum : spectrum),
                 [&](const float*, float* planes) { return passes(planes, planes + n, record.spec, record.buffer()); });
    });
  }
}

// For each four indices k: w^k, w^2k and w^3k, each as four real and four imaginary parts.
Array lastPassTwiddles(int quarter, int count) {
  // Each group of 24 floats covers four indices k, with 8 floats for each power. Float 37 is in
  // group 1 and has k = 4 + 1 = 5 and power 4 % 3 + 1 = 2, and bit 4 makes it the imaginary part
  // of w^10. The count must be a multiple of four to fill the groups.
  return {6 * count, 1, tight, [=](int i, int) {
            const int k = i / 24 * 4 + i % 4, power = i / 8 % 3 + 1;
            return partOf(unit(power * k / (4.0 * quarter)), i & 4);
          }};
}

TEST(Signals, TwoColumnPairsAndTheLastPassAreOneTransform) {
  for (const int order : {7, 8}) {
    const int n = 1 << order, quarter = n / 4;
    const Numbers x = noise(n, false), spectrum = spectrumOf(x);
    // The columns have a quarter of the length, hence order - 2. Without scaling one record serves
    // both directions, and the trip's scale is 1.
    const Record record(ComplexKind, order - 2, NoScale, false);
    const Array twiddles = lastPassTwiddles(quarter, quarter);
    for (const bool inverse : {false, true}) {
      SCOPED_TRACE(testing::Message() << "order " << order << ", inverse " << inverse);
      const Trip trip{n, inverse, false, 1, placement(order)};
      trip.check(2 * n, inTurn(x), inTurn(spectrum), [&](const float* src, float* dst) {
        const auto columns = inverse ? FftColumnPairInverse_32fc : FftColumnPairForward_32fc;
        const auto lastPass = inverse ? FftLastRadix4PassInverse_32fc : FftLastRadix4PassForward_32fc;
        const DefaultArithmetic arithmetic;
        // Read as rows of four, the signal has every fourth value in a column. A pair of columns
        // starts 2 values, or 4 floats, after the other, and its result fills n floats. Both pairs
        // must be done before the last pass, which combines all four quarters.
        for (const int pair : {0, 1}) columns(src + 4 * pair, dst + n * pair, record.spec, nullptr);
        lastPass(dst, dst, quarter, quarter, twiddles.data());
        return StatusOk;
      });
      const Array quarters(2 * n);
      trip.check(2 * n, inPlanes(x), inPlanes(spectrum), [&](const float* src, float* dst) {
        const auto columns = inverse ? FftColumnPairInversePlanar_32f : FftColumnPairForwardPlanar_32f;
        const auto lastPass = inverse ? FftLastRadix4PassInversePlanar_32f : FftLastRadix4PassForwardPlanar_32f;
        const DefaultArithmetic arithmetic;
        for (const int pair : {0, 1})
          columns(src + 2 * pair, src + n + 2 * pair, quarters.data(n * pair), record.spec, nullptr);
        // The last pass reads the quarters in groups of four and writes two separate planes, so
        // the result is already in the caller's layout.
        lastPass(quarters.data(), dst, dst + n, quarter, quarter, twiddles.data());
        return StatusOk;
      });
    }
  }
}

// Quarters of 12 values, of which 8 are combined.
TEST(Signals, TheLastPassStopsAtItsCount) {
  constexpr int Quarter = 12, Count = 8;
  const Numbers x = noise(4 * Quarter, false);
  // The input is in groups of four real and four imaginary parts, with the quarters one after
  // another, 12 values each.
  const Array src(8 * Quarter, 1, odd, [&](int i, int) { return partOf(x[i / 8 * 4 + i % 4], i & 4); }),
      dst(8 * Quarter);
  // There are twiddle factors for 8 indices only, so a pass that went on to the end of the quarter
  // would also read past them.
  FftLastRadix4PassForward_32fc(src.data(), dst.data(), Quarter, Count, lastPassTwiddles(Quarter, Count).data());
  const auto expected = [&](int i, int) -> double {
    const int k = i / 2;
    // The last 4 values of each quarter of dst must keep the filling that they had before the
    // call.
    if (k % Quarter >= Count) return Array::untouched();
    Number sum = 0;
    // Output k takes the value at k % 12 from each quarter q, turned by q * k / 48. For k = 12 and
    // q = 1 that is a quarter of a turn.
    for (int q = 0; q < 4; ++q) sum += x[q * Quarter + k % Quarter] * unit(q * k / (4.0 * Quarter));
    return partOf(sum, i % 2);
  };
  EXPECT_TRUE(matches(dst, expected, 1e-4));
}

TEST(Signals, RealOnes) {
  const LimitedHeap heap;
  for (int order = 0; order <= 11; ++order) {
    const Numbers x = noise(1 << order, true), spectrum = spectrumOf(x);
    forEachTrip(order, [&](FftScaleFlag flag, const Trip& trip, bool withBuffer) {
      const Record record(RealKind, order, flag, withBuffer);
      // Signal and packed spectrum both have n floats, so one count serves both directions, in
      // place or not.
      trip.check(trip.n, realParts(x), packed(spectrum), [&](const float* src, float* dst) {
        return (trip.inverse ? FftInverseReal_32f : FftForwardReal_32f)(src, dst, record.spec, record.buffer());
      });
    });
  }
}

TEST(Signals, SmallOnesWithoutRecord) {
  struct Kernels {
    // Both pairs are indexed by trip.inverse, so the forward kernel must come first.
    void (*unscaled[2])(const float*, float*), (*scaled[2])(const float*, float*, float);  // forward and inverse
  };
  // The order is a template argument. Expanding the indices 0 to 6 makes a table from which a loop
  // can choose at run time.
  constexpr auto complexKernels = withIndices<7>([]<int... order>() {
    return std::array{Kernels{{FftSmallForwardComplex_32fc<order>, FftSmallInverseComplex_32fc<order>},
                              {FftSmallForwardComplexScaled_32fc<order>, FftSmallInverseComplexScaled_32fc<order>}}...};
  });
  constexpr auto realKernels = withIndices<7>([]<int... order>() {
    return std::array{Kernels{{FftSmallForwardReal_32f<order>, FftSmallInverseReal_32f<order>},
                              {FftSmallForwardRealScaled_32f<order>, FftSmallInverseRealScaled_32f<order>}}...};
  });

  for (int order = 0; order <= 6; ++order)
    for (const bool real : {false, true}) {
      const Numbers x = noise(1 << order, real), spectrum = spectrumOf(x);
      const Kernels& kernels = (real ? realKernels : complexKernels)[order];
      forEachTrip(order, [&](FftScaleFlag flag, const Trip& trip, bool) {
        const auto transform = [&](const float* src, float* dst) {
          const DefaultArithmetic arithmetic;
          // The scaled kernels also run where the flag belongs to the other direction, with a
          // factor of 1.
          if (flag == NoScale) kernels.unscaled[trip.inverse](src, dst);
          else kernels.scaled[trip.inverse](src, dst, float(trip.scale));
          return StatusOk;
        };
        // The real kernels keep their spectrum in their own order, unlike the transforms with a
        // record, whose layout is packed.
        if (real) trip.check(trip.n, realParts(x), inSmallKernelOrder(spectrum), transform);
        else trip.check(2 * trip.n, inTurn(x), inTurn(spectrum), transform);
      });
    }
}

// The sum of any two values is beyond the floats, their mean is not.
TEST(Signals, ShortOnesDoNotOverflowBeforeTheyAreScaled) {
  // Two of these make 2^128, which is beyond the largest float, so scaling after the first
  // addition would be too late.
  constexpr double Huge = 0x1p127;
  for (const bool real : {false, true})
    for (int order = 1; order <= 6 + real; ++order)
      for (const bool inverse : {false, true}) {
        SCOPED_TRACE(testing::Message() << "real " << real << ", order " << order << ", inverse " << inverse);
        const int n = 1 << order;
        const Numbers constant(n, Huge);
        Numbers spike(n);
        spike[0] = inverse ? Huge : n * Huge;
        // The input is constant in both directions and the scaled result is Huge at index 0. Going
        // forward the spike holds n * Huge, which a double can represent and which the trip's gain
        // of 1 / n brings back to Huge. The inverse has a gain of n * 1 / n = 1, so there the
        // spike is Huge itself.
        const Numbers &x = inverse ? spike : constant, &spectrum = inverse ? constant : spike;

        const Kind& kind = real ? RealKind : ComplexKind;
        const Record record(kind, order, inverse ? ScaleInverse : ScaleForward, false);
        const auto transform = [&](const float* src, float* dst) {
          return (inverse ? kind.inverse : kind.forward)(src, dst, record.spec, nullptr);
        };
        const Trip trip{n, inverse, false, 1.0 / n, tight};
        if (real) trip.check(n, realParts(x), packed(spectrum), transform);
        else trip.check(2 * n, inTurn(x), inTurn(spectrum), transform);
      }
}

TEST(Signals, OfOneValueKeepItsBits) {
  // Arithmetic would make these NaNs quiet, so equal bits prove a plain copy.
  const auto signallingNan = [](int i, int) { return 0x7f800001u + i; };
  const auto check = [&](int floats, auto transform) {
    const Picture<uint32_t> src(floats, 1, odd, signallingNan), dst(floats);
    transform(reinterpret_cast<const float*>(src.data()), reinterpret_cast<float*>(dst.data()));
    return matches(dst, signallingNan);
  };
  // For a single value the factor 1 / sqrt(1) is 1, so even the scaling flag must not lead to a
  // multiplication.
  const Record real(RealKind, 0, ScaleSqrt, false), complex(ComplexKind, 0, ScaleSqrt, false);
  EXPECT_TRUE(check(1, [&](auto src, auto dst) { FftForwardReal_32f(src, dst, real.spec, nullptr); }));
  EXPECT_TRUE(check(2, [&](auto src, auto dst) { FftInverseComplex_32fc(src, dst, complex.spec, nullptr); }));
  EXPECT_TRUE(check(1, FftSmallInverseReal_32f<0>));
  EXPECT_TRUE(check(2, FftSmallForwardComplex_32fc<0>));
}

// Coefficient k of a spike at j is exp(-2 pi i j k / n). Where j and k are powers of two, that is a single twiddle
// factor, and each j finds it at another stage.
TEST(Signals, HaveExactQuartersOfTheCircle) {
  for (const bool real : {false, true})
    for (const int order : {2, 3, 4, 5, 6, 7, 10}) {
      const Kind& kind = real ? RealKind : ComplexKind;
      const Record record(kind, order, NoScale, false);
      const int n = 1 << order, partsPerValue = real ? 1 : 2;
      // A packed spectrum keeps only k up to n/2, and a real signal is tried with the spike at 1
      // alone, which asks for k = n/4.
      for (int j = 1; j <= (real ? 1 : n / 4); j *= 2) {
        const Array data(n * partsPerValue, 1, tight, [&](int i, int) { return i == j * partsPerValue; });
        ASSERT_EQ(kind.forward(data.data(), data.data(), record.spec, nullptr), StatusOk);
        // This makes j * k = n/4, a quarter of a turn. For n = 16 and j = 2 the coefficient is k =
        // 2.
        const int k = n / 4 / j;
        // Exactly -i is expected, with no tolerance, so a cosine of 6e-17 in a twiddle factor
        // would fail. In the packed spectrum value k starts one float earlier, at 2k - 1, which is
        // what subtracting real does.
        EXPECT_EQ(Number(data(2 * k - real), data(2 * k + 1 - real)), Number(0, -1))
            << "real " << real << ", order " << order << ", spike at " << j;
      }
    }
}

// The longest signal in a narrow matrix, and wide matrices of both shapes. A few spikes have a spectrum that is cheap
// to sum up, and that changes with every twiddle factor.
TEST(Signals, LongOnes) {
  const struct {
    bool real;
    int order;
  } cases[] = {{false, 16}, {false, 17}, {true, 19}};
  for (const auto& [real, order] : cases) {
    SCOPED_TRACE(order);
    const Kind& kind = real ? RealKind : ComplexKind;
    const int n = 1 << order, partsPerValue = real ? 1 : 2;
    const int spikes[] = {1, 778, n / 3, n / 2 + 30011, n - 2};
    // It fills the array and later serves as the expected result of the way back, since
    // ScaleInverse leaves the forward transform unscaled and makes the round trip return the
    // signal.
    const auto signalAt = [&](int i, int) {
      return i % partsPerValue == 0 && std::ranges::count(spikes, i / partsPerValue) ? 1.0f : 0.0f;
    };
    const Array data(n * partsPerValue, 1, odd, signalAt);
    const Record record(kind, order, ScaleInverse, true);

    ASSERT_EQ(kind.forward(data.data(), data.data(), record.spec, record.buffer()), StatusOk);
    // Value 0 of a packed spectrum has no pair of floats, so the test starts at 1, and it stops
    // before n/2 for the same reason. The step of 397 takes a sample of the values.
    for (int k = 1; k < (real ? n / 2 : n); k += 397) {
      Number expected = 0;
      // The product can exceed 31 bits, as in 65534 * 65000, hence the 64 bits. Only the remainder
      // modulo n matters, and it keeps the angle below one turn and thus precise.
      for (const int spike : spikes) expected += unit(double(int64_t(spike) * k % n) / n);
      ASSERT_LT(std::abs(Number(data(2 * k - real), data(2 * k + 1 - real)) - expected), 3e-6) << k;
    }
    ASSERT_EQ(kind.inverse(data.data(), data.data(), record.spec, record.buffer()), StatusOk);
    ASSERT_TRUE(matches(data, signalAt, 1e-6));
  }
}

// ---- The records of signals ----

TEST(SignalRecords, RefuseInTheirOrder) {
  // With no allocation granted, create must fail at line's end even for good arguments, after
  // every other check has passed.
  const LimitedHeap heap(0);
  for (const Kind& kind : {RealKind, ComplexKind}) {
    const int longest = kind.longestOrder;
    const struct {
      int order, flag;
      // The cases pin down the order of the checks. The query looks at the range 0 to 30, then at
      // the pointers, the flag, and last at its own longest order. init looks at the longest order
      // first, then at the memory, then at the flag.
      bool complete;  // or else without the last size, and without memory
      Status query, init;
    } cases[] = {
        {-1, 3, false, StatusBadFftOrder, StatusBadFftOrder},
        {31, 3, false, StatusBadFftOrder, StatusBadFftOrder},
        {30, 3, false, StatusNullPointer, StatusBadFftOrder},
        {4, 3, false, StatusNullPointer, StatusNullPointer},
        {longest + 1, 3, true, StatusBadFftFlag, StatusBadFftOrder},
        {longest + 1, NoScale, true, StatusBadFftOrder, StatusBadFftOrder},
        {longest, 0, true, StatusBadFftFlag, StatusBadFftFlag},
        {4, 16, true, StatusBadFftFlag, StatusBadFftFlag},
    };
    const Bytes memory(256);
    // The null pointer and the -1 must outlast all refusals, which shows that a refused call
    // writes nothing.
    FftSpec* spec = nullptr;
    int32_t size = -1;
    for (const auto& [order, flag, complete, query, init] : cases) {
      SCOPED_TRACE("order " + std::to_string(order) + ", flag " + std::to_string(flag));
      EXPECT_EQ(kind.getSize(order, flag, 0, &size, &size, complete ? &size : nullptr), query);
      EXPECT_EQ(kind.init(&spec, order, flag, 0, complete ? memory.data() : nullptr, nullptr), init);
      // A null place for the record is reported even when order and flag are bad as well.
      EXPECT_EQ(kind.init(nullptr, order, flag, 0, memory.data(), nullptr), StatusNullPointer);
      EXPECT_EQ(kind.create(complete ? &spec : nullptr, order, flag, 0), complete ? query : StatusNullPointer);
    }
    EXPECT_EQ(kind.create(&spec, 4, NoScale, 0), StatusOutOfMemory);
    EXPECT_EQ(size, -1);
    EXPECT_EQ(spec, nullptr);

    // The work buffer of the longest signals takes 2 GB with vectors, 1 GB without.
    EXPECT_EQ(kind.getSize(longest, NoScale, 0, &size, &size, &size), hasVectors ? StatusOutOfMemory : StatusOk);
    // hasVectors counts as 1 or 0, so this is one order less where the longest does not fit.
    EXPECT_EQ(kind.getSize(longest - hasVectors, NoScale, 0, &size, &size, &size), StatusOk);
    EXPECT_GT(size, 1 << 30);
  }
}

TEST(SignalRecords, ServeOnlyTheirKindAndOnlyWhileTheyLive) {
  for (const auto& [kind, other] : {std::pair{RealKind, ComplexKind}, {ComplexKind, RealKind}}) {
    // The single allocation goes to the record created below. A transform that then needs its own
    // work memory finds none.
    const LimitedHeap heap(1);
    const Array src(512), dst(512);
    FftSpec* spec = nullptr;
    int32_t queried = 0, bytes = 0;
    ASSERT_EQ(kind.create(&spec, 8, NoScale, 0), StatusOk);
    EXPECT_EQ(other.free(spec), StatusWrongSpec);
    EXPECT_EQ(other.workSize(spec, &bytes), StatusWrongSpec);
    EXPECT_EQ(other.workSize(spec, nullptr), StatusNullPointer);
    // The kind of the record is checked before the data pointers, which are null here.
    EXPECT_EQ(other.forward(nullptr, nullptr, spec, nullptr), StatusWrongSpec);
    EXPECT_EQ(kind.forward(src.data(), dst.data(), nullptr, nullptr), StatusNullPointer);
    EXPECT_EQ(kind.forward(nullptr, dst.data(), spec, nullptr), StatusNullPointer);
    EXPECT_EQ(kind.inverse(src.data(), nullptr, spec, nullptr), StatusNullPointer);
    // All arguments are good, but the buffer is null and the heap is used up.
    EXPECT_EQ(kind.inverse(src.data(), dst.data(), spec, nullptr), StatusOutOfMemory);
    EXPECT_EQ(kind.getSize(8, NoScale, 0, &bytes, &bytes, &queried), StatusOk);
    EXPECT_EQ(kind.workSize(spec, &bytes), StatusOk);
    EXPECT_EQ(bytes, queried);
    EXPECT_EQ(kind.free(spec), StatusOk);
    EXPECT_EQ(kind.free(nullptr), StatusNullPointer);

    // A short signal needs no heap. A record in the caller's memory ends with its release, or with a bad flag.
    const Record released(kind, 5, NoScale, false), spoilt(kind, 5, NoScale, false);
    EXPECT_EQ(kind.forward(src.data(), src.data(), released.spec, nullptr), StatusOk);
    // Columns need a complex record. With one, even this short order asks for work memory, unlike
    // the plain transform above.
    EXPECT_EQ(FftColumnPairForward_32fc(dst.data(), dst.data(), released.spec, nullptr),
              released.spec->kind == FftKindReal ? StatusWrongSpec : StatusOutOfMemory);
    EXPECT_EQ(kind.free(released.spec), StatusOk);
    // The memory of a live record is initialized again with a bad flag. The call is refused, and
    // the record that was there no longer counts as one.
    EXPECT_EQ(kind.init(&spec, 5, 3, 0, spoilt.spec, nullptr), StatusBadFftFlag);
    // The memory still belongs to the Record object after the release, so looking at the dead
    // record is within bounds.
    EXPECT_EQ(kind.forward(src.data(), dst.data(), released.spec, nullptr), StatusWrongSpec);
    EXPECT_EQ(kind.forward(src.data(), dst.data(), spoilt.spec, nullptr), StatusWrongSpec);
    EXPECT_TRUE(isUntouched(dst));
  }
}

// ---- Images ----

// F(i, k) is spectrum[i][k].
std::vector<Numbers> spectrumOf(const Numbers& pixels, int width, int height) {
  // Each row is transformed first and its values are dealt out to the columns, which are then
  // transformed in turn. All columns are kept, also those that a packed spectrum leaves out.
  std::vector<Numbers> columns(width);
  for (int y = 0; y < height; ++y) {
    const Numbers row = spectrumOf({pixels.begin() + y * width, pixels.begin() + (y + 1) * width});
    for (int i = 0; i < width; ++i) columns[i].push_back(row[i]);
  }
  for (Numbers& column : columns) column = spectrumOf(column);
  return columns;
}

// Where a float of a packed spectrum belongs: a part of F(i, k).
struct Coefficient {
  int i, k;
  bool imaginary, isReal;

  // Inner columns come in pairs: for width 8, x = 3 and x = 4 are the real and imaginary part of
  // F(2, y).
  Coefficient(int x, int y, int width, int height) : i((x + 1) / 2), k(y), imaginary(x % 2 == 0), isReal(false) {
    if (x > 0 && 2 * i != width) return;
    // The first column, and for an even width the last, hold spectra of real columns, packed
    // downwards as a signal is packed along its row. For 8 x 4, (7, 0) is the real F(4, 0), (7, 1)
    // and (7, 2) are the parts of F(4, 1), and (7, 3) is the real F(4, 2).
    k = (y + 1) / 2;
    isReal = k == 0 || 2 * k == height;
    imaginary = !isReal && y % 2 == 0;
  }
};

TEST(Images, OfEveryShape) {
  const LimitedHeap heap;
  const std::pair<int, int> shapes[] = {{0, 0}, {0, 1}, {1, 0}, {1, 1}, {0, 7}, {6, 0}, {2, 2}, {2, 3},
                                        {5, 2}, {1, 5}, {3, 4}, {4, 5}, {7, 4}, {3, 8}, {5, 6}};
  for (const auto& shape : shapes) {
    const int width = 1 << shape.first, height = 1 << shape.second;
    SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height));
    const Numbers pixels = noise(width * height, true);
    const std::vector<Numbers> spectrum = spectrumOf(pixels, width, height);
    const auto valueAt = [&](bool ofSpectrum, int x, int y) {
      const Coefficient c(x, y, width, height);
      return ofSpectrum ? partOf(spectrum[c.i][c.k], c.imaginary) : pixels[y * width + x].real();
    };

    // The orders add up, so the trip's n is the number of pixels, and scale, gain and tolerance
    // hold for images too.
    forEachTrip(shape.first + shape.second, [&](FftScaleFlag flag, const Trip& trip, bool withBuffer) {
      Fft2dSpec* spec = nullptr;
      int32_t bytes = 0;
      ASSERT_EQ(inHostileHost([&] { return Fft2dSpecCreate(&spec, shape.first, shape.second, flag, 0); }), StatusOk);
      ASSERT_EQ(Fft2dWorkSize(spec, &bytes), StatusOk);
      // The buffer has exactly the size that the record names.
      const Bytes work(bytes);
      const Array src(width, height, trip.where, [&](int x, int y) { return valueAt(trip.inverse, x, y); });
      const Array other(width, height, odd), &dst = trip.inPlace ? src : other;
      const auto transform = [&] {
        return (trip.inverse ? Fft2dInverse_32f : Fft2dForward_32f)(src.data(), src.step(), dst.data(), dst.step(),
                                                                    spec, withBuffer ? work.data() : nullptr);
      };
      EXPECT_EQ(inHostileHost(transform), StatusOk);
      EXPECT_TRUE(matches(
          dst, [&](int x, int y) { return trip.gain() * valueAt(!trip.inverse, x, y); }, trip.tolerance()));
      EXPECT_EQ(Fft2dSpecFree(spec), StatusOk);
    });
  }
}

TEST(Images, RecordsRefuseInTheirOrder) {
  const struct {
    int xOrder, yOrder, flag;
    Status status;
    // How often the heap is asked, where 0 means that the refusal comes before any attempt to
    // allocate.
    int requests;
  } cases[] = {
      {-1, 0, 3, StatusBadFftOrder, 0},
      {0, 31, 3, StatusBadFftOrder, 0},
      {30, 30, 3, StatusBadFftFlag, 0},
      {RealKind.longestOrder + 1, 0, NoScale, StatusBadFftOrder, 0},
      {0, ComplexKind.longestOrder + 1, NoScale, StatusBadFftOrder, 0},
      {RealKind.longestOrder, ComplexKind.longestOrder, NoScale, StatusOutOfMemory, 0},  // 31 bits cannot count it
      {0, 25, NoScale, StatusOutOfMemory, 1},                                            // only the heap is lacking
  };
  for (const auto& [xOrder, yOrder, flag, status, requests] : cases) {
    const LimitedHeap heap(0);
    Fft2dSpec* spec = nullptr;
    EXPECT_EQ(Fft2dSpecCreate(nullptr, xOrder, yOrder, flag, 0), StatusNullPointer);
    EXPECT_EQ(Fft2dSpecCreate(&spec, xOrder, yOrder, flag, 0), status) << xOrder << ", " << yOrder;
    // The count covers both calls, so the one with the null pointer must not ask either.
    EXPECT_EQ(heap.requests(), requests);
    EXPECT_EQ(spec, nullptr);
  }
}

TEST(Images, TransformsRefuseInTheirOrder) {
  // The record takes the only allocation, so the last call in the loop, with everything else in
  // order, fails for want of work memory.
  const LimitedHeap heap(1);
  const Array src(4, 4), dst(4, 4);
  Fft2dSpec *spec = nullptr, dead{};
  int32_t bytes = 0;
  ASSERT_EQ(Fft2dSpecCreate(&spec, 2, 2, NoScale, 0), StatusOk);
  for (const auto transform : {Fft2dForward_32f, Fft2dInverse_32f}) {
    EXPECT_EQ(transform(src.data(), 0, dst.data(), 0, nullptr, nullptr), StatusNullPointer);
    // The record is checked before the pointers, then the pointers before the steps, and memory is
    // asked for last.
    EXPECT_EQ(transform(nullptr, 0, nullptr, 0, &dead, nullptr), StatusWrongSpec);
    EXPECT_EQ(transform(nullptr, 0, dst.data(), 0, spec, nullptr), StatusNullPointer);
    EXPECT_EQ(transform(src.data(), 0, nullptr, 0, spec, nullptr), StatusNullPointer);
    EXPECT_EQ(transform(src.data(), 0, dst.data(), 16, spec, nullptr), StatusBadStep);
    EXPECT_EQ(transform(src.data(), 16, dst.data(), -16, spec, nullptr), StatusBadStep);
    EXPECT_EQ(transform(src.data(), 16, dst.data(), 16, spec, nullptr), StatusOutOfMemory);
  }
  EXPECT_EQ(SpectrumProduct_32f(src.data(), 0, nullptr, 0, 0, 0), StatusNullPointer);
  // The step is checked before the size, which is 0 here as well.
  EXPECT_EQ(SpectrumProduct_32f(src.data(), 16, dst.data(), 0, 0, 0), StatusBadStep);
  EXPECT_EQ(SpectrumProduct_32f(src.data(), 16, dst.data(), 16, 4, 0), StatusBadSize);
  EXPECT_TRUE(isUntouched(dst));

  EXPECT_EQ(Fft2dWorkSize(&dead, nullptr), StatusNullPointer);
  EXPECT_EQ(Fft2dWorkSize(&dead, &bytes), StatusWrongSpec);
  EXPECT_EQ(Fft2dSpecFree(&dead), StatusWrongSpec);
  EXPECT_EQ(Fft2dSpecFree(nullptr), StatusNullPointer);
  EXPECT_EQ(Fft2dSpecFree(spec), StatusOk);
}

TEST(Images, SpectraOfAnySizeMultiply) {
  Random random;
  for (const int width : {1, 2, 3, 4, 9, 10, 23})
    for (int height = 1; height <= 5; ++height) {
      const auto small = [&](int, int) { return random.between(-99, 99); };
      // b receives the product, so the expected values need the copy taken before the call.
      const Array a(width, height, placement(height), small), b(width, height, placement(width), small),
          before = b.copy();
      const auto product = [&](int x, int y) {
        const Coefficient c(x, y, width, height);
        // In these columns a value's two parts lie one above the other, elsewhere side by side.
        // For height 5, F(0, 2) is in rows 3 and 4.
        const bool downwards = c.i == 0 || 2 * c.i == width;
        const auto valueIn = [&](const Array& spectrum) -> Number {
          // A real coefficient is a single float and must be multiplied as one, without touching a
          // neighbour.
          if (c.isReal) return spectrum(x, y);
          if (downwards) return {spectrum(x, 2 * c.k - 1), spectrum(x, 2 * c.k)};
          return {spectrum(2 * c.i - 1, y), spectrum(2 * c.i, y)};
        };
        return partOf(valueIn(a) * valueIn(before), c.imaginary);
      };
      ASSERT_EQ(SpectrumProduct_32f(a.data(), a.step(), b.data(), b.step(), width, height), StatusOk);
      // No tolerance is needed: the parts are whole numbers up to 99, so a product's part is at
      // most 2 * 9801 = 19602, which floats hold exactly.
      ASSERT_TRUE(matches(b, product)) << width << " x " << height;
    }
}

}  // namespace
}  // namespace tessel::VARIANT
