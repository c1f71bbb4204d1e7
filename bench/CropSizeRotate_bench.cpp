// Cuts, scales and turns a picture; beside it a plain copy of the output, and OpenCV's resize with as many source
// pixels behind each output pixel.
#include "Library/lib_PixelProc2/Src/CropSizeRotate.h"

#include <benchmark/benchmark.h>

#include <algorithm>

#include "tests/kit/Pictures.h"
#ifdef HAVE_OPENCV
#include <opencv2/imgproc.hpp>
#endif

namespace {

constexpr int kCols = 5424, kRows = 3616;

// Runs `work(source, size, target)` for an output of the size in percent that the first argument tells, turned by the
// second.
template <class Pixel, class Work>
void Measure(benchmark::State& state, Work const& work) {
    static auto const source = Paint<Pixel>(kCols, kRows, Noise(0, 16383));
    FSize size(static_cast<int>(kCols * state.range(0) / 100), static_cast<int>(kRows * state.range(0) / 100));
    if (state.range(1) % 180) size = FSize(size.GetRows(), size.GetCols());
    Picture<Pixel> target(size.GetCols(), size.GetRows());
    for (auto _ : state) work(source, size, target);
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(target.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

template <class Pixel>
void Copy(benchmark::State& state) {
    Measure<Pixel>(state, [](Picture<Pixel> const& source, FSize, Picture<Pixel>& target) {
        std::copy_n(source.begin(), target.Count(), target.begin());
        benchmark::ClobberMemory();
    });
}

template <class Pixel>
void Scale(benchmark::State& state) {
    auto rotation = static_cast<unsigned int>(state.range(1));
    Measure<Pixel>(state, [=](Picture<Pixel> const& source, FSize size, Picture<Pixel>& target) {
        FRect all(0, 0, size.GetCols(), size.GetRows()), from(0, 0, kCols, kRows);
        if constexpr (sizeof(Pixel) == sizeof(typename Pixel::Sample))
            FPixelProc2::CropSizeRotateMono(&source, from, size, size, all, rotation, &target);
        else
            FPixelProc2::CropSizeRotateZt6(&source, from, size, size, all, rotation, true, &target);
    });
}

#ifdef HAVE_OPENCV
template <class Pixel>
void OpenCV(benchmark::State& state) {
    using Sample = typename Pixel::Sample;
    constexpr int kType = CV_MAKETYPE(cv::DataType<Sample>::depth, sizeof(Pixel) / sizeof(Sample));
    Measure<Pixel>(state, [](Picture<Pixel> const& source, FSize size, Picture<Pixel>& target) {
        cv::Mat from(kRows, kCols, kType, source.begin()), to(size.GetRows(), size.GetCols(), kType, target.begin());
        cv::resize(from, to, to.size(), 0, 0, cv::INTER_CUBIC);
    });
}
#else
template <class Pixel>
void OpenCV(benchmark::State& state) {
    state.SkipWithError("not installed");
}
#endif

#define BENCH(work, ...)                  \
    BENCHMARK(work)                       \
        ->UseRealTime()                   \
        ->Unit(benchmark::kMillisecond)   \
        ->ArgNames({"percent", "turned"}) \
        ->ArgsProduct({__VA_ARGS__})
BENCH(Copy<FPixelClass48RGB>, {80}, {0});
BENCH(Scale<FPixelClass48RGB>, {50, 80, 100, 130}, {0, 90});
BENCH(OpenCV<FPixelClass48RGB>, {50, 80, 130}, {0});
BENCH(Scale<FPixelClassFlt32RGB>, {50, 80}, {0});
BENCH(OpenCV<FPixelClassFlt32RGB>, {50, 80}, {0});
BENCH(Scale<FPixelClass16SMono>, {50, 80}, {0, 90});
BENCH(OpenCV<FPixelClass16SMono>, {50, 80}, {0});

}  // namespace
