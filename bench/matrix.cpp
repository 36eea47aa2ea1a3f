// Eigen gets its best form for each order: fixed sizes where they are small, and no allocation during the race. Like
// our routines, it stands behind a call that is not inlined.
#define EIGEN_ARCH_DEFAULT_NUMBER_OF_REGISTERS 8  // also in the stand-in
#include <Eigen/Eigenvalues>
#include <Eigen/LU>

#include "routines.h"
#include "support/race.h"

namespace tessel::VARIANT {
namespace {
using namespace bench;

// A call of the race itself would take as long as the smallest determinant; and with one matrix over and over, the
// processor would learn every branch. So a turn goes through several.
constexpr int matricesOfOrder(int n) { return n <= 6 ? 1000 : n <= 32 ? 16 : 2; }

// Symmetric, with elements from -1 to 1, one after the other.
Noise<double> matrices(int n) {
  Noise<double> all({n * n, matricesOfOrder(n)});
  for (int m = 0; m < matricesOfOrder(n); ++m) {
    Eigen::Map<Eigen::MatrixXd> a(all.data(0, m), n, n);
    a = ((a + a.transpose()).array() / 255 - 1).eval();
  }
  return all;
}

template <class Call>
Work withEach(const Noise<double>& matrices, Call call) {
  return [&matrices, call] {
    const auto [elements, count] = matrices.size();
    for (const double *a = matrices.data(), *end = a + elements * count; a != end; a += elements) call(a);
  };
}

template <int size>
struct Peer {
  using Square = Eigen::Matrix<double, size, size>;

  explicit Peer(int n) : n(n), lu(n), solver(n) {}

  [[gnu::noipa]] void determinant(const double* elements, double* result) {
    const Eigen::Map<const Square> a(elements, size > 0 ? size : n, size > 0 ? size : n);
    if constexpr (size == Eigen::Dynamic) *result = lu.compute(a).determinant();
    else *result = a.determinant();
  }
  [[gnu::noipa]] void decompose(const double* elements) { solver.compute(Eigen::Map<const Square>(elements, n, n)); }

  int n;
  Eigen::PartialPivLU<Square> lu;
  Eigen::SelfAdjointEigenSolver<Square> solver;
};

template <int size>
void addOrder(int n) {
  const std::string shape = std::to_string(matricesOfOrder(n)) + "_of_order_" + std::to_string(n);
  const int32_t down = n * sizeof(double), across = sizeof(double);

  add("Det_m_64f/" + shape, [=](State& state) {
    const Noise<double> all = matrices(n), buffer({n, n + 1});
    Peer<size> peer(n);
    double result;
    const auto ours = [=, &result, work = buffer.data()](const double* a) {
      return Det_m_64f(a, down, across, n, work, &result);
    };
    expectOk(ours(all.data()));
    race(state, withEach(all, ours),
         {{"Eigen", withEach(all, [&](const double* a) { peer.determinant(a, &result); })}});
  });

  add("EigenValuesVectorsSym_m_64f/" + shape, [=](State& state) {
    const Noise<double> all = matrices(n), buffer({n, n}), vectors({n, n}), values({n, 1});
    Peer<size> peer(n);
    const auto ours = [&](const double* a) {
      expectOk(
          EigenValuesVectorsSym_m_64f(a, down, across, buffer.data(), vectors.data(), down, across, values.data(), n));
    };
    race(state, withEach(all, ours), {{"Eigen", withEach(all, [&](const double* a) { peer.decompose(a); })}});
  });
}

BENCHMARKS() {
  addOrder<3>(3);
  addOrder<6>(6);
  addOrder<Eigen::Dynamic>(32);
  addOrder<Eigen::Dynamic>(128);
}

}  // namespace
}  // namespace tessel::VARIANT
