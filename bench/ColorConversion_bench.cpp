// Converts a picture between colour spaces on one core; beside it a plain copy, and OpenCV's conversion of as many
// pixels of floats.
#include "Library/lib_PixelProc2/Src/Color/Earlier/YuvConversion.h"
#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"
#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "bench/BesideOpenCV.h"

namespace {

const FSize kWhole(kCols, kRows);

// The yardstick for the conversions of the same pixel type: the least that reading and writing a
// whole picture costs.
template <class Pixel>
void Copy(benchmark::State& state) {
    MeasureCopy<Pixel>(state, kWhole, true);
}

// Converts `picture`, or what `before` has made of it.
template <class Pixel>
void Convert(benchmark::State& state, PixBandFunc convert, PixBandFunc before) {
    LCEData settings;
    // The same as the upper end of the noise that LargePicture paints.
    settings.m_fSaturationLevel = 16383;
    Picture<Pixel> source(kCols, kRows);
    // A copy of its own, as `before` works in place and the large picture is shared by all
    // benchmarks of this pixel type.
    std::copy(LargePicture<Pixel>().begin(), LargePicture<Pixel>().end(), source.begin());
    // Not timed, and free to use all cores: Measure sets the limit to one core only later.
    if (before) DoThreadedPix(before, &source, &source, kRows, &settings, NumSysCores());
    // Leaves aside the picture that Measure hands over and reads the prepared source.
    Measure<Pixel>(state, kWhole, true, [&](const Picture<Pixel>&, Picture<Pixel>& target) {
        DoThreadedPix(convert, &target, &source, kRows, &settings, 1);
    });
}
void Lab(benchmark::State& state, PixBandFunc convert, PixBandFunc before = nullptr) {
    Convert<FPixelClass48RGB>(state, convert, before);
}
void Yuv(benchmark::State& state, PixBandFunc convert) { Convert<FPixelClassFlt32RGB>(state, convert, nullptr); }

// A `before` below 0 means no preparation; 0 itself is a valid OpenCV code.
void OpenCV(benchmark::State& state, int code, int before = -1) {
    using Pixel = FPixelClassFlt32RGB;
    static const auto colors = Paint<Pixel>(kCols, kRows, Noise(0, 1));
    cv::Mat from(kRows, kCols, CV_32FC3, colors.begin());
    if (before >= 0) cv::cvtColor(from.clone(), from, before);
    Measure<Pixel>(state, kWhole, true, [&](const Picture<Pixel>&, Picture<Pixel>& target) {
        // Wraps the target's memory, so with a fitting size and type OpenCV writes straight into
        // it and the timing has no allocation.
        cv::Mat to(kRows, kCols, CV_32FC3, target.begin());
        cv::cvtColor(from, to, code);
    });
}

#define BENCH(work, name, ...) BENCHMARK_CAPTURE(work, name, __VA_ARGS__)->UseRealTime()->Unit(benchmark::kMillisecond)
BENCHMARK(Copy<FPixelClass48RGB>)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCH(Lab, to_lab, FPixelProc2::rgb2lab_Image);
// The LRGB codes take the values as linear, while the RGB codes used for the MXD pairs undo the
// sRGB curve first.
BENCH(OpenCV, to_lab, cv::COLOR_LRGB2Lab);
BENCH(Lab, from_lab, FPixelProc2::lab2rgb_Image, FPixelProc2::rgb2lab_Image);
BENCH(OpenCV, from_lab, cv::COLOR_Lab2LRGB, cv::COLOR_LRGB2Lab);
BENCH(Lab, to_lab_MXD, FPixelProc2::rgb2lab_Image_MXD);
BENCH(OpenCV, to_lab_MXD, cv::COLOR_RGB2Lab);
BENCH(Lab, from_lab_MXD, FPixelProc2::lab2rgb_Image_MXD, FPixelProc2::rgb2lab_Image_MXD);
BENCH(OpenCV, from_lab_MXD, cv::COLOR_Lab2RGB, cv::COLOR_RGB2Lab);
// The YUV pairs work on floats, so they get a copy of that pixel type to compare with.
BENCHMARK(Copy<FPixelClassFlt32RGB>)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCH(Yuv, to_yuv, XDoRGB2YUV);
BENCH(OpenCV, to_yuv, cv::COLOR_RGB2YUV);
BENCH(Yuv, from_yuv, XDoYUV2RGB);
BENCH(OpenCV, from_yuv, cv::COLOR_YUV2RGB);

}  // namespace
