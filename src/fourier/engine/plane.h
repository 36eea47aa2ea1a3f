// The transform of a real image by the row-column method, in place. Columns go first: row k then holds the real parts
// of their coefficients k, a partner row the imaginary ones, and the two rows are transformed as one complex signal.
#pragma once
#include "core/image.h"
#include "fourier/engine/recombine.h"
#include "fourier/engine/transform.h"

namespace tessel::VARIANT::fourier {

// Transposes a square tile of floats: from(i) and to(i) point to its rows. It goes in strips of four columns, for which
// the registers suffice. Rows of eight are loaded in 128-bit halves, so that no shuffle has to cross them.
template <class V, class From, class To>
inline void copyTransposed(From from, To to) {
  if constexpr (!SeveralLanes<V>) {
    store(to(0), load(from(0)));
  } else {
    for (int c = 0; c < lanesOf<V>; c += 4) {
      const auto row = [=](int i) -> V {
        if constexpr (lanesOf<V> == 4) return load<V>(from(i));
        else return _mm256_loadu2_m128(from(i + 4) + c, from(i) + c);
      };
      const V evenLeft = interleaved<0>(row(0), row(2)), evenRight = interleaved<1>(row(0), row(2));
      const V oddLeft = interleaved<0>(row(1), row(3)), oddRight = interleaved<1>(row(1), row(3));
      store(to(c), interleaved<0>(evenLeft, oddLeft));
      store(to(c + 1), interleaved<1>(evenLeft, oddLeft));
      store(to(c + 2), interleaved<0>(evenRight, oddRight));
      store(to(c + 3), interleaved<1>(evenRight, oddRight));
    }
  }
}

constexpr int partnerRow(int k, int height) { return k ? height - k : height / 2; }

// The sides are powers of two; the width and half the height are at least as many as the lanes. There and back
// multiplies the pixels by their number.
template <class V>
struct Plane {
  static constexpr int Lanes = lanesOf<V>;

  int width, height;
  Rows<float> rows;
  Transform<V> transform;  // for the longer side

  // At least the columns from `first` to before `end`.
  void columnsForward(int first, int end) const {
    for (int c = first / Lanes * Lanes; c < end; c += Lanes) {
      const Columns columns = columnsFrom(c);
      transform.forward(
          height / 2, [=](int i) { return columns.read(2 * i, 2 * i + 1); }, transform.x);
      recombine<Forward>(height / 2, recombinationTwiddles(), transform.x, columns);
    }
  }
  void columnsInverse(int first, int end) const {
    for (int c = first / Lanes * Lanes; c < end; c += Lanes) {
      const Columns columns = columnsFrom(c);
      recombine<Inverse>(height / 2, recombinationTwiddles(), columns, transform.x);
      transform.inverse(height / 2, transform.x, [=](int i, Complex<V> v) { columns.write(2 * i, 2 * i + 1, v); });
    }
  }

  // The rows from k on, with their partners, to the lanes of transform.x and back. k is a multiple of the lanes below
  // half the height.
  void fetch(int k) const {
    forEachTile(k, [](auto inRows, auto inLanes) { copyTransposed<V>(inRows, inLanes); });
  }
  void put(int k) const {
    forEachTile(k, [](auto inRows, auto inLanes) { copyTransposed<V>(inLanes, inRows); });
  }

  // Of the rows that have been fetched. In lane 0 of k = 0, values 0 and width / 2 are pairs of real coefficients.
  void rowsForward(int k) const {
    transform.forward(width, transform.x, transform.x);
    if (k == 0) separateRealRows();
  }
  void rowsInverse(int k) const {
    if (k == 0) joinRealRows();
    transform.inverse(width, transform.x, transform.x);
  }

 private:
  // Neighbouring columns as signals whose real and imaginary parts lie in different rows.
  struct Columns {
    Rows<float> rows;
    int height;

    Complex<V> read(int reRow, int imRow) const { return {load<V>(rows[reRow]), load<V>(rows[imRow])}; }
    void write(int reRow, int imRow, Complex<V> value) const {
      store(rows[reRow], value.re);
      store(rows[imRow], value.im);
    }

    Complex<V> operator()(int k) const { return read(k, partnerRow(k, height)); }
    void operator()(int k, Complex<V> value) const { write(k, partnerRow(k, height), value); }
  };

  Columns columnsFrom(int c) const { return {rows.from(c, 0), height}; }

  // Calls visit(inRows, inLanes) with the two places of each tile of real or of imaginary parts.
  template <class Visit>
  [[gnu::flatten]] void forEachTile(int k, Visit visit) const {
    float *reRows[Lanes], *imRows[Lanes];
    for (int i = 0; i < Lanes; ++i) {
      reRows[i] = rows[k + i];
      imRows[i] = rows[partnerRow(k + i, height)];
    }
    Complex<V>* const x = transform.x.values;
    for (int c = 0, end = width; c < end; c += Lanes) {
      visit([&](int i) { return reRows[i] + c; }, [=](int j) { return reinterpret_cast<float*>(&x[c + j].re); });
      visit([&](int i) { return imRows[i] + c; }, [=](int j) { return reinterpret_cast<float*>(&x[c + j].im); });
    }
  }

  auto recombinationTwiddles() const {
    const Twiddle* table = transform.twiddles.table;
    const int stride = transform.twiddles.length / height;
    return [=](int k) { return table[k * stride].w1; };
  }

  // Rows 0 and height / 2 are two real signals in one. Half of each spectrum says it all: that of row 0 stays in front,
  // the other goes behind it, reversed and conjugate.
  void separateRealRows() const {
    const OneOf<V> x{transform.x.values};
    for (int k = 1; 2 * k < width; ++k) {
      const Complex<float> a = x(k), b = conjugate(x(width - k));
      x(k, scaled(a + b, 0.5f));
      x(width - k, conjugate(scaled(rotated(a - b), 0.5f)));
    }
  }
  void joinRealRows() const {
    const OneOf<V> x{transform.x.values};
    for (int k = 1; 2 * k < width; ++k) {
      const Complex<float> a = x(k), b = rotated(conjugate(x(width - k)));
      x(k, a - b);
      x(width - k, conjugate(a + b));
    }
  }
};

}  // namespace tessel::VARIANT::fourier
