// What the reduction hands to the iteration: a symmetric matrix of three diagonals.
#pragma once
#include <cfloat>

#include "matrix/matrix.h"

namespace tessel::VARIANT::matrix {

// What the tolerances of a decomposition are made from. They are absolute, as long as it converges with them.
constexpr double Epsilon = 0x1p-52;

struct Tridiagonal {
  Number* diagonal;
  Line<double> couplings;  // element i is that between i and i + 1
};

}  // namespace tessel::VARIANT::matrix
