/*
 * Runs the benchmarks registered through add() as races and prints a line for each. race() gives
 * our routine and its rivals a Runner each, which first finds out how many calls fill a turn. The
 * best times then go to the benchmark library as one manual time and a counter for each rival, and
 * Reporter reads them back.
 */
#include "support/race.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

namespace tessel::bench {
namespace {

constexpr int Rounds = 25;

// Short work is repeated until the clock can tell. The first call of a turn only warms the caches.
class Runner {
 public:
  // Doubles the calls until a turn lasts a millisecond: work of 3 us ends at 512 calls, as 256
  // take 768 us. Only a reference is kept, so the work must outlive the Runner.
  explicit Runner(const Work& work) : work_(work) {
    constexpr double shortestTurn = 1e-3;
    while (takeTurn() * calls_ < shortestTurn) calls_ *= 2;
  }

  double takeTurn() {
    work_();
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < calls_; ++i) work_();
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / calls_;
    best_ = std::min(best_, seconds);
    return seconds;
  }
  double best() const { return best_; }

 private:
  const Work& work_;
  int calls_ = 1;
  double best_ = std::numeric_limits<double>::infinity();
};

// A line for each race: our time and the ratios.
class Reporter : public benchmark::BenchmarkReporter {
  bool ReportContext(const Context&) override { return true; }

  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      std::printf("%-56s %11.3f us", run.run_name.function_name.c_str(), run.real_accumulated_time * 1e6);
      for (const auto& [rival, ratio] : run.counters) std::printf("  %7.2f x %s", ratio.value, rival.c_str());
      std::printf("\n");
      std::fflush(stdout);
    }
  }
};

}  // namespace

void add(const std::string& name, std::function<void(State&)> benchmark) {
  benchmark::RegisterBenchmark(name.c_str(), std::move(benchmark))->UseManualTime()->Iterations(1);
}

void race(State& state, const Work& ours, const std::vector<Rival>& rivals) {
  std::vector<Runner> runners{Runner(ours)};
  for (const Rival& rival : rivals) runners.emplace_back(rival.work);
  for (auto _ : state) {
    for (int round = 0; round < Rounds; ++round)
      for (Runner& runner : runners) runner.takeTurn();
    state.SetIterationTime(runners[0].best());
  }
  // Runner 0 is ours, so rival i has runner i + 1. 2 us against 4 us gives 0.50. Counters are
  // keyed by name, so the rivals of a race need different ones.
  for (size_t i = 0; i < rivals.size(); ++i) state.counters[rivals[i].name] = runners[0].best() / runners[i + 1].best();
}

// The lambda shares ownership of both images, so they live as long as any copy of the work.
Rival copyOf(size_t bytes) {
  const ImageSize size{int32_t(bytes), 1};
  const auto from = std::make_shared<Noise<uint8_t>>(size), to = std::make_shared<Noise<uint8_t>>(size);
  return {"copy", [=] { std::memcpy(to->data(), from->data(), bytes); }};
}

void expectOk(Status status) {
  if (status >= StatusOk) return;
  std::fprintf(stderr, "A routine has failed with status %d.\n", int(status));
  std::exit(EXIT_FAILURE);
}

}  // namespace tessel::bench

int main(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  tessel::bench::Reporter reporter;
  // The call returns how many benchmarks matched, so a filter that matches none ends in failure.
  return benchmark::RunSpecifiedBenchmarks(&reporter) ? EXIT_SUCCESS : EXIT_FAILURE;
}
