// Resamples a picture to a part of its size, on one core and on all; beside it a plain copy of the output, and OpenCV's
// resize with the same kernel.
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"

#include <vector>

#include "bench/BesideOpenCV.h"

namespace {

template <class Pixel>
void Copy(benchmark::State& state) {
    MeasureCopy<Pixel>(state, Percent(state.range(0)), state.range(2));
}

template <class Pixel>
void Resize(benchmark::State& state) {
    auto method = static_cast<RESIZE_METHODS>(state.range(1));
    unsigned int taps = method == RESIZE_LINEAR ? 0 : 2;
    std::vector<unsigned char> scratch(1 << 20);
    Measure<Pixel>(state, Percent(state.range(0)), state.range(2),
                   [&](const Picture<Pixel>& picture, Picture<Pixel>& target) {
                       ResizeImage(&target, &picture, false, method, taps, scratch.data(), scratch.size());
                   });
}

template <class Pixel>
void OpenCV(benchmark::State& state) {
    MeasureOpenCV<Pixel>(state, Percent(state.range(0)), state.range(2), state.range(1));
}

#define BENCH(work, ...)                            \
    BENCHMARK(work)                                 \
        ->UseRealTime()                             \
        ->Unit(benchmark::kMillisecond)             \
        ->ArgNames({"percent", "cubic", "onecore"}) \
        ->ArgsProduct({__VA_ARGS__, {1, 0}})
#define BENCH_PIXEL(Pixel)                           \
    BENCH(Copy<Pixel>, {80}, {0});                   \
    BENCH(Resize<Pixel>, {25, 50, 80, 130}, {0, 1}); \
    BENCH(OpenCV<Pixel>, {25, 50, 80, 130}, {0, 1})
BENCH_PIXEL(FPixelClass48RGB);
BENCH_PIXEL(FPixelClassFlt32RGB);
BENCH_PIXEL(FPixelClassFlt32Mono);
BENCH_PIXEL(FPixelClass16Mono);

}  // namespace
