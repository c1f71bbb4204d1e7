// Filters a picture with a square kernel on one core; beside it a plain copy, and OpenCV's filter.
#include "Library/lib_PixelProc2/Src/Filters/Earlier/ConvolutionFilters.h"

#include <vector>

#include "bench/BesideOpenCV.h"

namespace {

const FSize kWhole(kCols, kRows);

// All weights are 0.1, so they add up to 0.9 for size 3 and to 2.5 for size 5. The result is no
// normalized blur; only the work per pixel matters here.
std::vector<float> Kernel(int64_t size) { return std::vector<float>(static_cast<size_t>(size * size), 0.1f); }

template <class Pixel>
void Copy(benchmark::State& state) {
    MeasureCopy<Pixel>(state, kWhole, true);
}

template <class Pixel>
void Filter(benchmark::State& state) {
    const std::vector<float> kernel = Kernel(state.range(0));
    Measure<Pixel>(state, kWhole, true, [&](const Picture<Pixel>& picture, Picture<Pixel>& target) {
        FImageProcFilters::QelConvFilter(&target, &picture, static_cast<unsigned int>(state.range(0)), kernel.data(),
                                         1);
    });
}

template <class Pixel>
void OpenCV(benchmark::State& state) {
    std::vector<float> kernel = Kernel(state.range(0));
    const auto size = static_cast<int>(state.range(0));
    // The channel count follows from the pixel's size: 12 bytes make three floats and thus
    // CV_32FC3, 4 bytes make CV_32FC1.
    constexpr int kType = CV_MAKETYPE(CV_32F, sizeof(Pixel) / sizeof(float));
    Measure<Pixel>(state, kWhole, true, [&](const Picture<Pixel>& picture, Picture<Pixel>& target) {
        // Both matrices are only headers over the pictures' own memory and take the rows to lie
        // without gaps. Since `to` already has the right size and type, filter2D writes straight
        // into the target and allocates no other.
        cv::Mat from(kRows, kCols, kType, picture.begin()), to(kRows, kCols, kType, target.begin());
        cv::filter2D(from, to, -1, cv::Mat(size, size, CV_32F, kernel.data()));
    });
}

#define BENCH(work) BENCHMARK(work)->UseRealTime()->Unit(benchmark::kMillisecond)
#define BENCH_PIXEL(Pixel)                \
    BENCH(Copy<Pixel>);                   \
    BENCH(Filter<Pixel>)->Arg(3)->Arg(5); \
    BENCH(OpenCV<Pixel>)->Arg(3)->Arg(5)
BENCH_PIXEL(FPixelClassFlt32RGB);
BENCH_PIXEL(FPixelClassFlt32Mono);

}  // namespace
