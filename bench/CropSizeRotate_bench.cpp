// Scales and turns a 16-bit colour picture; beside it a plain copy of as many output bytes, and OpenCV's resize with as
// many source pixels behind each output pixel.
#include "Library/lib_PixelProc2/Src/CropSizeRotate.h"

#include <benchmark/benchmark.h>

#include <cstring>

#include "tests/kit/Pictures.h"
#ifdef HAVE_OPENCV
#include <opencv2/imgproc.hpp>
#endif

namespace {

constexpr int kCols = 5424, kRows = 3616;

template <class Pixel>
Picture<Pixel> const& Source() {
    static auto picture = Paint<Pixel>(kCols, kRows, Noise(0, 16383));
    return picture;
}

FSize OutputSize(benchmark::State& state) {
    return {static_cast<int>(kCols * state.range(0) / 100), static_cast<int>(kRows * state.range(0) / 100)};
}

void SetPixels(benchmark::State& state, FSize const& size) {
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(size.GetCols()) * size.GetRows(),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void Copy(benchmark::State& state) {
    FSize size = OutputSize(state);
    Picture<FPixelClass48RGB> from(size.GetCols(), size.GetRows()), to(size.GetCols(), size.GetRows());
    for (auto _ : state) {
        std::memcpy(static_cast<void*>(to.begin()), from.begin(), to.GetBytes());
        benchmark::ClobberMemory();
    }
    SetPixels(state, size);
}

template <class Pixel>
void Scale(benchmark::State& state) {
    FSize size = OutputSize(state);
    auto rotation = static_cast<unsigned int>(state.range(1));
    FSize output = rotation % 180 ? FSize(size.GetRows(), size.GetCols()) : size;
    FRect all(0, 0, output.GetCols(), output.GetRows());
    Picture<Pixel> target(output.GetCols(), output.GetRows());
    for (auto _ : state) {
        if constexpr (sizeof(Pixel) == sizeof(typename Pixel::Sample))
            FPixelProc2::CropSizeRotateMono(&Source<Pixel>(), FRect(0, 0, kCols, kRows), size, output, all, rotation,
                                            &target);
        else
            FPixelProc2::CropSizeRotateZt6(&Source<Pixel>(), FRect(0, 0, kCols, kRows), size, output, all, rotation,
                                           true, &target);
    }
    SetPixels(state, size);
}

#ifdef HAVE_OPENCV
void OpenCV(benchmark::State& state) {
    FSize size = OutputSize(state);
    cv::Mat from(kRows, kCols, CV_16UC3, Source<FPixelClass48RGB>().begin()), to;
    for (auto _ : state) cv::resize(from, to, cv::Size(size.GetCols(), size.GetRows()), 0, 0, cv::INTER_CUBIC);
    SetPixels(state, size);
}
BENCHMARK(OpenCV)->UseRealTime()->Unit(benchmark::kMillisecond)->Arg(50)->Arg(80)->Arg(130);
#endif

BENCHMARK(Copy)->UseRealTime()->Unit(benchmark::kMillisecond)->Arg(50)->Arg(80)->Arg(130);
BENCHMARK(Scale<FPixelClass48RGB>)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->ArgsProduct({{50, 80, 100, 130}, {0, 90}});
BENCHMARK(Scale<FPixelClassFlt32RGB>)->UseRealTime()->Unit(benchmark::kMillisecond)->Args({80, 0});
BENCHMARK(Scale<FPixelClass16SMono>)->UseRealTime()->Unit(benchmark::kMillisecond)->Args({80, 0})->Args({80, 90});

}  // namespace
