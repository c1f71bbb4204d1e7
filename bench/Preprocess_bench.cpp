// The first steps on a full frame, on one core; beside them a copy of the raw frame.
#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainTables.h"
#include "Library/lib_PixelProc2/Src/Preprocess/BlueMismatch.h"
#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"
#include "bench/BesideOpenCV.h"
#include "tools/camera/CalibrationWriter.h"

namespace {

constexpr int kFrameCols = 2944, kFrameRows = 1888;

// Holds references only, so making one for each iteration copies no pixels. The raw frame is
// const; the two targets are written by the steps.
struct Planes {
    const Picture<FPixelClass32RGBBBB>& raw;
    Picture<FPixelClassFlt32RGB>& chroma;
    Picture<FPixelClassFlt32Mono>& blue;
};

template <class Work>
void Measure(benchmark::State& state, const Work& work) {
    // The noise starts at 2048, the offset that the steps below take off, so the differences run
    // from 0 to 14335. As a static in a template, the picture exists once for each type of Work.
    static const auto raw = Paint<FPixelClass32RGBBBB>(kFrameCols, kFrameRows, Noise(2048, 16383));
    static auto chroma = Paint<FPixelClassFlt32RGB>(kFrameCols, kFrameRows, Flat{1});
    // Twice the columns and rows of the chroma, for the four blue samples in each raw pixel.
    static auto blue = Paint<FPixelClassFlt32Mono>(2 * kFrameCols, 2 * kFrameRows, Flat{1});
    OneCore core(true);
    // The targets aren't reset between iterations: a step that reads them finds what the last
    // iteration wrote.
    for (auto _ : state) work(Planes{raw, chroma, blue});
    // A pixel here is one of the raw frame, with all six of its samples.
    state.counters["s/pixel"] = benchmark::Counter(
        static_cast<double>(raw.Count()), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void CopyRaw(benchmark::State& state) {
    Picture<FPixelClass32RGBBBB> copy(kFrameCols, kFrameRows);
    Measure(state, [&](const Planes& planes) {
        std::copy(planes.raw.begin(), planes.raw.end(), copy.begin());
        // Keeps the compiler from dropping a copy that is not read.
        benchmark::ClobberMemory();
    });
}

void RemoveOffset(benchmark::State& state) {
    Measure(state, [](const Planes& planes) { removeOffset(planes.raw, planes.chroma, planes.blue, {2048, 1}); });
}

void ColumnGains(benchmark::State& state) {
    // Six gains for each column, one for each sample of a raw pixel: 6 * 2944 = 17664.
    std::vector<float> gains(6 * kFrameCols, 0.01f);
    std::vector<uint8_t> entries = CalibrationWriter().Matrix("ColumnGains_HI", {6, kFrameCols}, gains).Blocks();
    // Built outside the timed loop; entries stays alive beside it until the measurement ends.
    FCamdata data(entries.data(), static_cast<unsigned int>(entries.size()));
    Measure(state, [&](const Planes& planes) {
        applyCGCAndRemoveOffset(planes.raw, planes.chroma, planes.blue, data, {2048, 1});
    });
}

void AverageBlue(benchmark::State& state) {
    // Works on the planes alone; the raw frame isn't read.
    Measure(state, [](const Planes& planes) { AverageBlueAfterGain(planes.chroma, planes.blue); });
}

void ColorShading(benchmark::State& state) {
    FPixelProc2::FGainGrid gains(13, 16);
    // Fills all 208 entries from the start of row 0, which relies on the rows lying one after the
    // other in memory.
    std::fill_n(gains.GetRowPtr(0), 13 * 16, 1.0f);
    Measure(state, [&](const Planes& planes) {
        // Both steps together make one iteration, so the result is the cost of chroma and blue
        // combined.
        FPixelProc2::ApplyColorShadingGain(planes.chroma, gains, gains);
        FPixelProc2::ApplyColorShadingGain(planes.blue, gains);
    });
}

BENCHMARK(CopyRaw)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(RemoveOffset)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ColumnGains)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(AverageBlue)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(ColorShading)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
