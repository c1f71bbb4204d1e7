// Converts a picture to L*a*b* and back; beside it a plain copy.
#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"

#include <benchmark/benchmark.h>

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "tests/kit/Pictures.h"

// Has the form of the conversions, so that it runs through the same threads and bands and differs
// from them just in the work on the pixels.
static void Copy(void* record) {
    auto band = static_cast<PixBandRecord*>(record);
    auto source = static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->secondMap);
    auto target = static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->firstMap);
    // lastRow belongs to the band, hence the <=.
    for (uint32_t y = band->firstRow; y <= band->lastRow; ++y)
        std::copy_n(source->GetRowPtr(static_cast<int>(y)), source->GetCols(), target->GetRowPtr(static_cast<int>(y)));
}

static void Convert(benchmark::State& state, PixBandFunc convert) {
    auto source = Paint<FPixelClass48RGB>(2712, 1808, Noise(0, 16383));
    Picture<FPixelClass48RGB> target(2712, 1808);
    LCEData settings(false);
    // Equals the upper bound of the noise in the source.
    settings.m_fSaturationLevel = 16383;
    // The conversion back gets the same noise as the one to L*a*b*, not its result: what counts
    // here is time, not color.
    for (auto _ : state) DoThreadedPix(convert, &target, &source, 1808, &settings, NumSysCores());
    // The flags multiply by the iterations, divide by the time and invert, which gives seconds for
    // one pixel: 10 ms for 2712 * 1808 = 4903296 pixels would show as about 2 ns.
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(target.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

// Real time, because the bands are spread over threads.
BENCHMARK_CAPTURE(Convert, copy, Copy)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Convert, to_lab, FPixelProc2::rgb2lab_Image)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Convert, from_lab, FPixelProc2::lab2rgb_Image)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Convert, to_lab_MXD, FPixelProc2::rgb2lab_Image_MXD)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Convert, from_lab_MXD, FPixelProc2::lab2rgb_Image_MXD)->UseRealTime()->Unit(benchmark::kMillisecond);
