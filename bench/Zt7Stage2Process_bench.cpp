// What stage 2 spends on a pixel of its picture, on one core, beside the plain form of each step; then the whole stage
// for a full frame, on one core and on all.
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Zt7Stage2NoiseReduction.h"

#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ChromaClip.h"
#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage2Process/PlainColors.h"

namespace {

constexpr int kFrameCols = 2944, kFrameRows = 1888;

// Steps that work on pictures of different sizes become comparable, since the figure is seconds
// per pixel.
void CountPixels(benchmark::State& state, double pixels) {
    state.counters["s/pixel"] =
        benchmark::Counter(pixels, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

// The job that all benchmarks here share, so that a fast step and its plain form get the same
// gains and profile.
DevelopJob Job() {
    DevelopJob job;
    job.m_pProfile = &kPellionProfile;
    job.m_Settings.m_uiCameraType = 23;
    job.m_Capture.m_cfWBGains = {1.5, 1, 1.3};
    job.m_Capture.m_fISOGain = job.m_Capture.m_NoiseParams.m_fPGAGain = 1;
    return job;
}

// Each group of three adds up to 1, as in 2.9 - 2.9 + 1, so a colour with three equal channels
// keeps its value when multiplied by the groups.
constexpr FColorMatrix kMatrix(2.9, -2.9, 1, -1.6, 3.3, -0.7, 1.3, -5, 4.7);

void Blend(benchmark::State& state) {
    auto row = Paint<FPixelClassFlt32RGB>(1024, 1, Noise(0, 500));
    Picture<FPixelClassFlt32RGB> target(1024, 1);
    // Built once outside the loop, so what it prepares from the job and the matrix is not timed.
    // The plain form gets both with every pixel.
    const RawColorBlending blending(Job(), kMatrix);
    for (auto _ : state)
        ForColor8(row.begin(), target.begin(), 1024,
                  [&](const Color8& color, int) { return blending.RawBlendColorDQ(color); });
    CountPixels(state, 1024);
}

void PlainBlending(benchmark::State& state) {
    const auto row = Paint<FPixelClassFlt32RGB>(1024, 1, Noise(0, 500));
    const DevelopJob job = Job();
    for (auto _ : state)
        for (const FPixelClassFlt32RGB& pixel : row) benchmark::DoNotOptimize(PlainBlend(pixel, job, kMatrix));
    CountPixels(state, 1024);
}

void Clip(benchmark::State& state) {
    const auto picture = Paint<FPixelClassFlt32RGB>(1024, 16, Noise(0, 500));
    Picture<FPixelClassFlt32RGB> target(1024, 16);
    // The last row is included: 0 to 15 are the 16 rows counted below.
    for (auto _ : state) YUVMedian(target, picture, 0, 15);
    CountPixels(state, 1024 * 16);
}

void PlainClipping(benchmark::State& state) {
    const auto picture = Paint<FPixelClassFlt32RGB>(1024, 16, Noise(0, 500));
    for (auto _ : state)
        for (int x = 0; x < 1024; ++x)
            for (int channel : {1, 2}) benchmark::DoNotOptimize(PlainClip(picture, x, 8, channel));
    CountPixels(state, 1024);
}

void WholeStage(benchmark::State& state) {
    const auto source = Paint<FPixelClassFlt32RGB>(kFrameCols, kFrameRows, Noise(0, 500));
    Picture<FPixelClassFlt32RGB> target(kFrameCols, kFrameRows);
    // Allocated before the loop and reused by each run, so that the stage's time does not include
    // finding memory.
    std::vector<unsigned char> scratch(target.GetBytes() + 1);
    const DevelopJob job = Job();
    Zt7Stage2ProcParams params;
    params.m_mtxColor = kMatrix;
    params.m_Scratch = MEM_INFO(scratch.data(), scratch.size());
    // An argument of 1 keeps the stage to one core for as long as this object lives, 0 leaves it
    // all of them.
    OneCore cores(state.range(0));
    for (auto _ : state) Zt7Stage2NoiseReduction(target, source, job, params);
    CountPixels(state, static_cast<double>(target.Count()));
}

BENCHMARK(Blend);
BENCHMARK(PlainBlending);
BENCHMARK(Clip);
BENCHMARK(PlainClipping);
BENCHMARK(WholeStage)->ArgName("onecore")->Arg(1)->Arg(0)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
