// Takes the line pattern out of the blue plane: on one core beside the plain form, and from a full frame on all cores
// beside a copy of the plane.
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/BPatternCorrection.h"

#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7BPatternCorrection/PlainPattern.h"

namespace {

enum Form { Copy, Plain, Fast };
void Correct(benchmark::State& state, int cols, int rows, Form form) {
    // A quiet picture with the pattern in a part of its rows, or everywhere.
    const int part = static_cast<int>(state.range(0));
    auto show = [random = Noise(-1, 1), part](int x, int y, int) mutable {
        return (1000 + x / 10) * (1 + 0.01 * random()) * (y / 100 % 100 < part && y % 2 ? 1.05 : 1);
    };
    const plain::Plane before = Paint<FPixelClassFlt32Mono>(cols, rows, show);
    plain::Plane plane(cols, rows);
    std::vector<uint8_t> memory(8 * plane.Count() + 4096);
    OneCore core(state.range(1) == 1);
    for (auto _ : state) {
        if (form != Copy) state.PauseTiming();
        std::copy(before.begin(), before.end(), plane.begin());
        benchmark::ClobberMemory();
        if (form == Copy) continue;
        state.ResumeTiming();
        MEM_INFO lent(memory.data(), memory.size());
        form == Plain ? plain::CorrectPattern(plane, 1, 2) : BPatternCorrection(plane, 1, 2, lent);
    }
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(plane.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

#define BENCH(...)                          \
    BENCHMARK_CAPTURE(Correct, __VA_ARGS__) \
        ->ArgNames({"percent", "onecore"})  \
        ->Unit(benchmark::kMillisecond)     \
        ->UseRealTime()
BENCH(plain, 1200, 800, Plain)->Args({0, 1})->Args({100, 1});
BENCH(fast, 1200, 800, Fast)->Args({0, 1})->Args({100, 1});
BENCH(copy_of_a_frame, 5888, 3776, Copy)->Args({0, 1});
BENCH(full_frame, 5888, 3776, Fast)->Args({0, 0})->Args({10, 0})->Args({100, 0})->Args({0, 1});

}  // namespace
