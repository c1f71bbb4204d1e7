// Resamples a picture to a part of its size; beside it a plain copy of the output, and OpenCV's resize with the same
// kernel.
#include "Library/lib_PixelProc2/Src/ResizeImage.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "tests/kit/Pictures.h"
#ifdef HAVE_OPENCV
#include <opencv2/imgproc.hpp>
#endif

namespace {

constexpr int kCols = 5424, kRows = 3616;

// Runs `work(source, target)` for an output of the size in percent that the first argument tells.
template <class Pixel, class Work>
void Measure(benchmark::State& state, Work const& work) {
    static auto const source = Paint<Pixel>(kCols, kRows, Noise(0, 16383));
    Picture<Pixel> target(static_cast<int>(kCols * state.range(0) / 100),
                          static_cast<int>(kRows * state.range(0) / 100));
    for (auto _ : state) work(source, target);
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(target.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

template <class Pixel>
void Copy(benchmark::State& state) {
    Measure<Pixel>(state, [](Picture<Pixel> const& source, Picture<Pixel>& target) {
        std::copy_n(source.begin(), target.Count(), target.begin());
        benchmark::ClobberMemory();
    });
}

template <class Pixel>
void Resize(benchmark::State& state) {
    auto method = static_cast<RESIZE_METHODS>(state.range(1));
    unsigned int taps = method == RESIZE_LINEAR ? 0 : 2;
    std::vector<unsigned char> scratch(1 << 20);
    Measure<Pixel>(state, [&](Picture<Pixel> const& source, Picture<Pixel>& target) {
        ResizeImage(&target, &source, false, method, taps, scratch.data(), scratch.size());
    });
}

#ifdef HAVE_OPENCV
template <class Pixel>
void OpenCV(benchmark::State& state) {
    using Sample = typename Pixel::Sample;
    constexpr int kType = CV_MAKETYPE(cv::DataType<Sample>::depth, sizeof(Pixel) / sizeof(Sample));
    int method = state.range(1) == RESIZE_LINEAR ? cv::INTER_LINEAR : cv::INTER_CUBIC;
    Measure<Pixel>(state, [=](Picture<Pixel> const& source, Picture<Pixel>& target) {
        cv::Mat from(kRows, kCols, kType, source.begin()),
            to(target.GetRows(), target.GetCols(), kType, target.begin());
        cv::resize(from, to, to.size(), 0, 0, method);
    });
}
#else
template <class Pixel>
void OpenCV(benchmark::State& state) {
    state.SkipWithError("not installed");
}
#endif

#define BENCH(work, ...)                 \
    BENCHMARK(work)                      \
        ->UseRealTime()                  \
        ->Unit(benchmark::kMillisecond)  \
        ->ArgNames({"percent", "cubic"}) \
        ->ArgsProduct({__VA_ARGS__})
#define BENCH_PIXEL(Pixel)                       \
    BENCH(Copy<Pixel>, {80}, {0});               \
    BENCH(Resize<Pixel>, {50, 80, 130}, {0, 1}); \
    BENCH(OpenCV<Pixel>, {50, 80, 130}, {0, 1})
BENCH_PIXEL(FPixelClass48RGB);
BENCH_PIXEL(FPixelClassFlt32RGB);
BENCH_PIXEL(FPixelClassFlt32Mono);
BENCH_PIXEL(FPixelClass16Mono);

}  // namespace
