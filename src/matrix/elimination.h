// The general method for determinants.
#pragma once
#include "matrix/matrix.h"

namespace tessel::VARIANT::matrix {

// The determinant of any order, in a buffer of n * n doubles. It is 0 as soon as a pivot is as good as that, and when
// the last one is a NaN.
double byElimination(const Matrix<const double>& a, int n, double* buffer);

}  // namespace tessel::VARIANT::matrix
