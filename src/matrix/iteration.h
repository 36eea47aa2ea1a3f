// The implicit QL iteration with shifts, and its mirror image QR: one loop that runs in either direction.
#pragma once
#include "matrix/rotations.h"
#include "matrix/tridiagonal.h"

namespace tessel::VARIANT::matrix {

constexpr int MostSweeps = 30;  // for one value

// A coupling up to this magnitude counts as zero, unless the iteration gets stuck.
constexpr double StrictTolerance = 2 * Epsilon;

// Between large values that are nearly equal, rounding keeps a coupling from ever getting that small.
inline bool isRoundingError(double coupling, double value, double neighbour) {
  const double size = std::abs(value) + std::abs(neighbour);
  return size <= DBL_MAX && std::abs(coupling) <= Epsilon * size;
}

// Where many values are tiny beside the others, they and their couplings are all rounding errors of the large ones.
inline double toleranceRelativeToNorm(Tridiagonal matrix, int n) {
  double norm = std::abs(matrix.diagonal[n - 1]);
  for (int i = 0; i < n - 1; ++i) norm = greater(std::abs(matrix.diagonal[i]) + std::abs(matrix.couplings[i]), norm);
  return StrictTolerance * norm;
}

// Chases a bulge from `start` to `target`, which brings the coupling of the latter closer to zero. The step leads back
// from `target`; d is the diagonal, and e[i] couples i with i + step. False if a square overflows.
template <class Rotating>
bool sweep(Number* d, Line<double> e, int target, int start, int step, Rotating& rotating) {
  // The shift is the nearer eigenvalue of the two rows at the target; g is what the next rotation turns the bulge into.
  const double quotient = (d[target + step] - d[target]) / (2 * e[target]), root = std::sqrt(quotient * quotient + 1);
  double g = d[start] - d[target] + e[target] / (quotient - std::copysign(root, Epsilon - quotient));
  double sine = 1, cosine = 1, correction = 0;
  for (int i = start; i != target; i -= step) {
    const int next = i - step;
    const double bulge = sine * e[next], coupling = cosine * e[next];
    const double radius = std::sqrt(g * g + bulge * bulge);
    if (i != start) e[i] = radius;
    if (radius <= Epsilon) {  // the matrix falls apart here; what the last rotation did to the rest is still due
      e[next] = coupling;
      d[i] -= correction;
      return true;
    }
    if (radius > DBL_MAX) return false;  // sine and cosine would both be 0, and wipe out two vectors
    sine = bulge / radius;
    cosine = g / radius;
    const double corrected = d[i] - correction;
    const double mixed = (d[next] - corrected) * sine + (cosine + cosine) * coupling;
    correction = sine * mixed;
    d[i] = corrected + correction;
    g = cosine * mixed - coupling;
    rotating.add(i, {cosine, sine});
  }
  d[target] -= correction;
  e[target] = g;
  return true;
}

// Rotates the couplings away, and the rows of `vectors` along with them. The diagonal then holds the eigenvalues, in no
// order, and the rows their vectors. The values converge one by one, from the top or from the bottom; false if one
// fails to, even after the tolerance has been widened once.
template <class Rotating>
bool diagonalize(Tridiagonal matrix, Strips vectors, bool fromTop) {
  const int n = vectors.order();
  const int first = fromTop ? 0 : n - 1, last = n - 1 - first, step = fromTop ? 1 : -1;
  const Line<double> couplings{matrix.couplings.address(fromTop ? 0 : -1), matrix.couplings.stride};
  Rotating rotating(vectors, -step);
  double tolerance = StrictTolerance;
  const auto isNegligible = [&](double coupling) { return std::abs(coupling) <= tolerance; };
  for (int target = first; target != last; target += step)
    for (int sweeps = 0; !isNegligible(couplings[target]); ++sweeps) {
      if (sweeps == MostSweeps) {
        if (isRoundingError(couplings[target], matrix.diagonal[target], matrix.diagonal[target + step])) break;
        if (tolerance != StrictTolerance) return false;
        tolerance = toleranceRelativeToNorm(matrix, n);
        if (!(tolerance > StrictTolerance && tolerance <= DBL_MAX)) return false;
        if (isNegligible(couplings[target])) break;
        sweeps = 0;
      }
      int start = target + step;
      while (start != last && !isNegligible(couplings[start])) start += step;
      if (!sweep(matrix.diagonal, couplings, target, start, step, rotating)) return false;
      rotating.endSweep();
    }
  rotating.finish();
  return true;
}

}  // namespace tessel::VARIANT::matrix
