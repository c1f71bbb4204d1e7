// Adds a frame to a composition: on one core beside the plain loop, and a full frame on all cores beside a copy of the
// raw frame.
#include "Library/lib_PixelProc2/Src/MXDCompose/MXDCompose.h"

#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/MXDCompose/Burst.h"
#include "tests/Library/lib_PixelProc2/Src/MXDCompose/PlainComposition.h"

namespace {

enum Form { Plain, Fast };
void Compose(benchmark::State& state, int cols, int rows, Form form) {
    Burst burst(cols, rows, 2);
    Paint(burst.m_FrameColor.begin(), cols, rows, Noise(-10, 10000));
    // Luma has twice the columns and rows of the color, so four samples for each color pixel.
    Paint(burst.m_FrameLuma.begin(), 2 * cols, 2 * rows, Noise(-10, 10000));
    burst.SetFrame(1, false, 1);
    // The first frame goes in before the clock starts, so the timed call meets a composition that
    // has already begun.
    MXDComposeWFA(burst);
    burst.SetFrame(2, state.range(0) == 1, 1);
    OneCore core(state.range(1) == 1);
    // Each iteration adds the same second frame again, without setting up the burst anew.
    for (auto _ : state) form == Plain ? plain::Compose(burst, 1, 1) : MXDComposeWFA(burst);
    // Counted for each pixel of luma, not of color.
    state.counters["s/bluepixel"] =
        benchmark::Counter(static_cast<double>(burst.m_Luma.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void CopyRaw(benchmark::State& state) {
    Picture<FPixelClass32RGBBBB> raw(2944, 1888), copy(2944, 1888);
    // Writes to the whole source before the loop, which then reads memory already in use.
    std::ranges::fill(raw, FPixelClass32RGBBBB{1, 1, 1, 1, 1, 1});
    for (auto _ : state) {
        std::ranges::copy(raw, copy.begin());
        benchmark::ClobberMemory();
    }
}

// The arguments are the name of the case and then those of Compose after state. Args gives "last"
// first and "onecore" second, in the order in which Compose reads range(0) and range(1).
#define BENCH(...) \
    BENCHMARK_CAPTURE(Compose, __VA_ARGS__)->ArgNames({"last", "onecore"})->Unit(benchmark::kMillisecond)->UseRealTime()
BENCH(plain, 600, 400, Plain)->Args({0, 1})->Args({1, 1});
BENCH(fast, 600, 400, Fast)->Args({0, 1})->Args({1, 1});
BENCH(full_frame, 2944, 1888, Fast)->Args({0, 0})->Args({1, 0});
BENCHMARK(CopyRaw)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
