#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

#include <benchmark/benchmark.h>

#include <thread>

namespace {

constexpr uint32_t kBands = 8;

// Keeps a processor busy for about this many thousand steps.
void Work(int64_t thousands) {
    for (int64_t i = 0; i < thousands * 1000; i++) benchmark::DoNotOptimize(i);
}

void Pool(benchmark::State& state) {
    for (auto _ : state) ForRowBands(kBands, kBands, [&](int, int) { Work(state.range(0)); });
}

void ThreadsOfTheirOwn(benchmark::State& state) {
    for (auto _ : state) {
        std::thread threads[kBands];
        for (std::thread& thread : threads) thread = std::thread(Work, state.range(0));
        for (std::thread& thread : threads) thread.join();
    }
}

void OneThread(benchmark::State& state) {
    for (auto _ : state) {
        for (uint32_t i = 0; i < kBands; i++) Work(state.range(0));
    }
}

// One row in eight takes ten times as long, and they lie together. As many bands as threads wait for the slowest.
constexpr int kRows = 1024;
constexpr auto UnequalRows = [](int first, int last) {
    for (int y = first; y <= last; ++y) Work(y < kRows / 8 ? 10 : 1);
};
void ManyBands(benchmark::State& state) {
    for (auto _ : state) ForRowBands(kRows, kBands, UnequalRows);
}
void BandForEachThread(benchmark::State& state) {
    constexpr int rows = kRows / static_cast<int>(kBands);
    for (auto _ : state) {
        ForRowBands(kBands, kBands, [](int first, int last) { UnequalRows(first * rows, (last + 1) * rows - 1); });
    }
}
BENCHMARK(ManyBands)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(BandForEachThread)->UseRealTime()->Unit(benchmark::kMillisecond);

// Empty bands show the cost of a call that follows another one; the others what is left of it beside work of 30 us,
// 300 us and 3 ms a band.
BENCHMARK(Pool)->Arg(0)->Arg(100)->Arg(1000)->Arg(10000)->UseRealTime();
BENCHMARK(ThreadsOfTheirOwn)->Arg(0)->Arg(100)->Arg(1000)->Arg(10000)->UseRealTime();
BENCHMARK(OneThread)->Arg(0)->Arg(100)->Arg(1000)->Arg(10000)->UseRealTime();

}  // namespace
