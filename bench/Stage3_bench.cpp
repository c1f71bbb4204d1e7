// What stage 3 costs for a whole picture, step by step, beside a plain copy of it.
#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/FilmGrain.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/FilterLocalContrast.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletLocalContrast.h"
#include "Library/lib_PixelProc2/Src/Sharpen/ResizeSharp.h"
#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Zt7Stage3Main.h"
#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Job.h"

namespace {

using Image = Picture<FPixelClass48RGB>;
const FRect kWhole(0, 0, kCols, kRows);
// Leaves out a border of 16 pixels on each side, so the active area differs from the whole picture
// as the filters receive it.
const FRect kActive(16, 16, kCols - 16, kRows - 16);

// Slopes with some noise: as much detail as photographs have.
const Image& Photo() {
    // The noise generator changes with each draw, hence the mutable lambda; painting once gives
    // the benchmarks the same picture.
    static const Image photo =
        Paint<FPixelClass48RGB>(kCols, kRows, [noise = Noise(-25, 25)](int x, int y, int c) mutable {
            // Two ramps, a step between channels and a checkerboard of 40 by 60 tiles. The lowest
            // value is 600 - 2 * 150 - 25 = 275 and the highest 600 + 699 * 12 + 499 * 9 + 900 +
            // 25 = 14404, so nothing drops below zero or leaves 16 bits.
            return 600 + x % 700 * 12 + y % 500 * 9 - 150 * c + (x / 40 + y / 60) % 2 * 900 + noise();
        });
    return photo;
}
const Picture<FPixelClass16SMono>& Detail() {
    static const auto detail = Paint<FPixelClass16SMono>(kCols, kRows, Noise(-100, 100));
    return detail;
}

// Gives a step a picture, a target and a block of memory, and times it for the core setting in the
// first argument. A step may write to the picture, as the local contrast filters do that get no
// target, so it receives a copy and Photo() stays the same for the next benchmark.
template <class Work>
void MeasureOnPhoto(benchmark::State& state, const Work& work) {
    const Image& photo = Photo();
    // Called for its side effect: it builds the detail plane now, which would otherwise count
    // towards the first sharpening.
    Detail();
    Image image = Paint<FPixelClass48RGB>(kCols, kRows, Flat{0});
    std::copy(photo.begin(), photo.end(), image.begin());
    std::vector<unsigned char> block(size_t{180} << 20);
    Measure<FPixelClass48RGB>(state, {kCols, kRows}, state.range(0), [&](const auto&, auto& target) {
        // The step gets this by reference and may change it, so each run starts with a new one
        // that spans the whole block.
        MEM_INFO memory(block.data(), block.size());
        work(image, target, memory);
        // Makes the compiler treat the written pixels as read, so that it cannot leave out the
        // writing.
        benchmark::ClobberMemory();
    });
}

void Copy(benchmark::State& state) {
    MeasureOnPhoto(state, [](const Image& image, const Image& target, MEM_INFO&) {
        std::copy(image.begin(), image.end(), target.begin());
    });
}

// Settings shared by both local contrast filters, so that they work on the same area.
LCEData LocalContrast() {
    LCEData settings;
    settings.m_rcActiveImage = kActive;
    settings.m_rcImageArea = kWhole;
    return settings;
}
void WaveletLocalContrast(benchmark::State& state) {
    MeasureOnPhoto(state, [](const Image& image, const Image&, MEM_INFO& memory) {
        FPixelProc2::Zt7LCE_DWT(image, LocalContrast(), memory);
    });
}
void FilterLocalContrast(benchmark::State& state) {
    LCEData settings = LocalContrast();
    // Fifteen equal weights.
    settings.m_Kernel.assign(15, 1);
    settings.m_fRatioLimit = 0.1f;
    settings.m_fDetailLimit = 20;
    MeasureOnPhoto(state, [&](const Image& image, const Image&, MEM_INFO& memory) {
        FPixelProc2::Zt7LCE(image, settings, memory);
    });
}
// The two benchmarks below differ only in the colour amount, so the gap between their times is the
// price of sharpening colour too.
void Sharpen(benchmark::State& state, float colorAmount) {
    SharpData settings;
    settings.m_fISOGain = 2;
    settings.m_fColorAmount = colorAmount;
    MeasureOnPhoto(state, [&](const Image& image, const Image& target, MEM_INFO&) {
        SharpenZt7(image, Detail(), settings, kWhole, target);
    });
}
void SharpenLuma(benchmark::State& state) { Sharpen(state, 0); }
void SharpenLumaAndColor(benchmark::State& state) { Sharpen(state, 1); }
void SharpenEnlarged(benchmark::State& state) {
    MeasureOnPhoto(state, [](const Image&, const Image& target, MEM_INFO&) { ResizeSharp(target, 1); });
}
void Grain(benchmark::State& state) {
    MeasureOnPhoto(state, [](const Image&, const Image& target, MEM_INFO&) { InsertGrains(target, {}, 0.5, 0.5, 0); });
}

void WholeStage(benchmark::State& state) {
    // The retinex input has half the width and height of the picture, its output the full size.
    Picture<FPixelClass16SMono> retinex(kCols / 2, kRows / 2), outputRetinex(kCols, kRows);
    Stage3Job job({kCols, kRows}, kActive);
    job.m_Values.m_dResidual = 0.5;
    job.m_Values.m_dSharpness = 1;
    // The parameters are derived from the job, so changes to its values belong above this line.
    Zt7Stage3ProcParams params = Stage3ParamsOf(job);
    MeasureOnPhoto(state, [&](Image& image, Image& target, MEM_INFO& memory) {
        // MeasureOnPhoto makes the memory anew for each run, so it can only be put into the
        // parameters here.
        params.m_Scratch = memory;
        Zt7Stage3Main(target, image, retinex, outputRetinex, Detail(), job, params);
    });
}

// MeasureOnPhoto reads the argument as its core setting, so a benchmark registered without it
// would have no range(0).
#define BENCH(work) BENCHMARK(work)->UseRealTime()->Unit(benchmark::kMillisecond)->ArgName("onecore")->Arg(1)->Arg(0)
BENCH(Copy);
BENCH(WaveletLocalContrast);
BENCH(FilterLocalContrast);
BENCH(SharpenLuma);
BENCH(SharpenLumaAndColor);
BENCH(SharpenEnlarged);
BENCH(Grain);
BENCH(WholeStage);

}  // namespace
