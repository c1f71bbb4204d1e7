// Reduces the colour noise of a full picture: the stage on one core and on all, beside a copy of the raw frame, and its
// steps on one core, beside a bilateral filter that goes pixel by pixel.
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"

#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/ColorSpaceRemapping.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/ImageBlending.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/LocalMean.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoiseDecorrelator.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/UVPrefilter.h"
#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/PlainBilateral.h"
#include "tests/kit/FrameSeries.h"

namespace {

// Both sides are even, so Halve and Blend can work with a picture of exactly half the size, 1472
// by 944.
constexpr int kColorCols = 2944, kColorRows = 1888;
const FColorFloat32 kGains = {1.5f, 1, 1.25f};
const SensorNoise kNoise{FPixelProc2::kChromaNoise * 4.0, 32};

// Runs `work()` and tells the time for each of so many pixels.
template <class Work>
void Time(benchmark::State& state, bool onOneCore, double pixels, const Work& work) {
    // Has to stand before the workers are shut down, and as a named object it lasts until the
    // measuring is over.
    OneCore cores(onOneCore);
    ShutDownPixWorkers();  // new ones keep to the same cores
    work();                // the first run also finds memory for all
    for (auto _ : state) work();
    // The library multiplies the pixels by the iterations, divides by the time and inverts the
    // result, which gives seconds per pixel. For the full 2944 by 1888 picture, 5,558,272 pixels,
    // a run of 10 ms comes out at about 1.8 ns.
    state.counters["s/pixel"] =
        benchmark::Counter(pixels, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

const ColorPicture& Source() {
    // Painted on the first call and shared by the benchmarks after that. It is handed out as
    // const, so a step needs a picture of its own to write to.
    static const ColorPicture picture = Scene(kColorCols, kColorRows);
    return picture;
}

void CopyRawFrame(benchmark::State& state) {
    const std::vector<char> frame(133'000'000, 1);
    std::vector<char> copy(frame);
    // Divides by the pixels of the colour picture and not by the bytes copied, so that the figure
    // stands directly beside that of Stage.
    Time(state, true, kColorCols * kColorRows, [&] {
        std::copy(frame.begin(), frame.end(), copy.begin());
        benchmark::ClobberMemory();
    });
}

// The values travel as plain numbers through the benchmark's first argument, and Stage casts them
// back.
enum Kind { LowISO, HighISO, Composed, BlackAndWhite };

void Stage(benchmark::State& state) {
    // 262,144,000 bytes, taken once before the clock starts, so that the stage is not charged for
    // finding them.
    std::vector<unsigned char> scratch(250 << 20);
    ColorPicture out(kColorCols, kColorRows);
    const auto kind = static_cast<Kind>(state.range(0));
    const FrameSeries frames;
    DevelopJob job;
    job.m_Settings.m_bComposed = kind == Composed;
    job.m_Frames = frames.Get();
    // Only HighISO gets the gain of 8; the three other kinds run with 2.
    job.m_Capture.m_fISOGain = kind == HighISO ? 8 : 2;
    job.m_Capture.m_NoiseParams.m_fNoiseScaling = 1;
    job.m_Capture.m_cfWBGains = job.m_Capture.m_cfSunlightWBGains = kGains;
    Zt7Stage1ProcParams params;
    params.m_Score = {0, 0, {0.1f, 0.5f}, 0.5f};
    params.m_Scratch = MEM_INFO(scratch.data(), scratch.size());
    // One call below serves both functions, which the conditional can only yield as one pointer if
    // their signatures agree.
    const auto stage = kind == BlackAndWhite ? Zt7Stage1NoiseReductionMono : Zt7Stage1NoiseReduction;
    Time(state, state.range(1), kColorCols * kColorRows, [&] { stage(out, Source(), job, params); });
}

// In a full picture, its half size and a preview.
void BilateralFilter(benchmark::State& state) {
    // The window chooses the case: 11 goes over the full picture, 31 over one of half the width
    // and height with a higher weight threshold, and 19 over the full picture with m_bShrinkWindow
    // set.
    const int shrink = static_cast<int>(state.range(0)) == 31 ? 2 : 1;
    BFData settings;
    settings.m_iWindow = static_cast<int>(state.range(0));
    settings.m_bShrinkWindow = settings.m_iWindow == 19;
    settings.m_fNoiseScaling = 0.1f;
    settings.m_fWeightThreshold = shrink == 2 ? 0.75f : 0.3f;
    const ColorPicture source = Scene(kColorCols / shrink, kColorRows / shrink);
    ColorPicture out(source.GetCols(), source.GetRows());
    const Picture<FPixelClass8Mono> marks(source.GetCols(), source.GetRows());
    // Counts the pixels of this source, 1,389,568 for window 31 and 5,558,272 for the others, so
    // the three cases compare per pixel.
    Time(state, true, static_cast<double>(source.Count()),
         [&] { BilateralFilterRGBZt7UVPrefilter(out, source, marks, kNoise, kGains, settings); });
}

void BilateralFilterPixelByPixel(benchmark::State& state) {
    BFData settings;
    settings.m_iWindow = static_cast<int>(state.range(0));
    settings.m_fNoiseScaling = 0.1f;
    // Only 8000 pixels, but since the result is given per pixel it can still be read beside that
    // of the full pictures.
    const ColorPicture source = Scene(100, 80);
    Time(state, true, static_cast<double>(source.Count()), [&] {
        // Nobody reads the filtered picture, so without DoNotOptimize the compiler could drop the
        // work.
        benchmark::DoNotOptimize(ByPixel(100, 80, [&](int x, int y) {
            return PlainBilateral(source, x, y, {300, 300, 300}, settings, true, true);
        }));
    });
}

// Runs one step on one core from the shared source into a picture allocated before the clock
// starts. Helpers such as a coarse picture or a map are made by the caller, outside the step, for
// the same reason.
template <class Step>
void MeasureStep(benchmark::State& state, const Step& step) {
    ColorPicture out(kColorCols, kColorRows);
    Time(state, true, kColorCols * kColorRows, [&] { step(out, Source()); });
}

void Prefilter(benchmark::State& state) {
    const Picture<FPixelClass8Mono> marks(kColorCols, kColorRows);
    MeasureStep(state, [&](auto& out, auto& in) { UV_ImageFilter(out, marks, in, kGains, kNoise); });
}
void EdgeMapAndLocalMean(benchmark::State& state) {
    const Picture<FPixelClassFlt32Mono> map(kColorCols, kColorRows);
    MeasureStep(state, [&](auto& out, auto& in) {
        // LocalMean takes the map that this call fills, so the order is fixed and the two are
        // timed as one.
        Zt7CreateEdgeMap(map, in, kNoise.model, 11, 3);
        LocalMean(out, map, 0.9f);
    });
}
void Blend(benchmark::State& state) {
    const ColorPicture coarse = Scene(kColorCols / 2, kColorRows / 2);
    const FColorFloat32 weights = {1, 1, 1};
    MeasureStep(state, [&](auto& out, auto& in) {
        // An argument of 1 measures BlendByTexture, 0 measures BlendImages; both get the same fine
        // and coarse pictures.
        state.range(0) ? BlendByTexture(out, in, coarse, in, &weights) : BlendImages(out, in, coarse, 0, 1);
    });
}
void Halve(benchmark::State& state) {
    const ColorPicture half(kColorCols / 2, kColorRows / 2);
    // The result goes to the half picture and the offered target stays unused. The time is still
    // divided by the pixels of the full source, four for each one written.
    MeasureStep(state, [&](auto&, auto& in) { ResampleImage(half, in, kHalfSize); });
}
void RemapColors(benchmark::State& state) {
    MeasureStep(state, [](auto& out, auto& in) { CSR(out, in, kGains, FPixelProc2::kChromaNoise, nullptr); });
}
void Decorrelate(benchmark::State& state) {
    MeasureStep(state, [](auto& out, auto& in) { NDCR(out, in, nullptr); });
}

// Real time, because the processor time of the calling thread would leave out what the workers do.
#define BENCH(work) BENCHMARK(work)->UseRealTime()->Unit(benchmark::kMillisecond)
BENCH(CopyRawFrame);
// Each of the four kinds runs on one core and then on all, eight runs together.
BENCH(Stage)->ArgNames({"kind", "onecore"})->ArgsProduct({{LowISO, HighISO, Composed, BlackAndWhite}, {1, 0}});
BENCH(BilateralFilterPixelByPixel)->ArgName("window")->Arg(11)->Arg(31);
BENCH(BilateralFilter)->ArgName("window")->Arg(11)->Arg(31)->Arg(19);
BENCH(Prefilter);
BENCH(EdgeMapAndLocalMean);
BENCH(Blend)->ArgName("texture")->Arg(1)->Arg(0);
BENCH(Halve);
BENCH(RemapColors);
BENCH(Decorrelate);

}  // namespace
