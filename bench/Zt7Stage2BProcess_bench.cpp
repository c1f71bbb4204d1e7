// What stage 2B spends on a pixel of the blue plane, on one core: its filters and the enlargement of the colours beside
// their plain forms, then the whole stage for a full frame, on one core and on all, beside a copy of the raw frame.
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Zt7Stage2BMain.h"

#include <algorithm>
#include <cstring>

#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BilateralFilterMono.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/HistBilateralFilter.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestoredImage.h"
#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage2BProcess/PlainLuma.h"

namespace {

using FPixelProc2::kBluePlaneNoise;

// Takes the pixels of a single iteration; the library accounts for the number of iterations and
// inverts the rate to seconds per pixel.
void CountPixels(benchmark::State& state, double pixels) {
    state.counters["s/pixel"] =
        benchmark::Counter(pixels, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

// A smooth picture with the noise of the sensor.
Picture<FPixelClassFlt32Mono> NoisyPlane(int cols, int rows, double level) {
    return Paint<FPixelClassFlt32Mono>(cols, rows, [level, noise = Noise(-1, 1)](int x, int, int) mutable {
        // A ramp that starts again every 512 columns and rises by just under a quarter: level 1000
        // runs from 1000 to about 1249.5.
        const double value = level * (1 + x % 512 / 2048.0);
        // The noise grows with the root of the brightness. At 1000 the root is about 21.2, and two
        // draws between -1 and 1 add up to 2 at most, so a pixel strays by no more than about 51.
        // The sum of two draws favours small deviations over large ones.
        return value + 1.2 * std::sqrt(20 + 0.43 * value) * (noise() + noise());
    });
}

// Measures a filter class on one tile. The tile is loaded before the loop, so its loading, which
// Outliers measures, is not part of the figure.
template <class Filter>
void Lanes(benchmark::State& state) {
    // Ten more columns and rows than the tile: a window of 11 reaches 5 pixels to each side, and
    // loading from (5, 5) leaves that margin all round.
    const auto plane = NoisyPlane(BlueTile::kCols + 10, BlueTile::kRows + 10, static_cast<double>(state.range(0)));
    BlueTile tile;
    tile.Load(plane, 5, 5, nullptr);
    const Filter filter(kBluePlaneNoise, 0.1f, 11);
    std::vector<float> clean(BlueTile::kCols * BlueTile::kRows);
    BlueFilter::Work work;
    for (auto _ : state) filter.Filter(tile, FRect(0, 0, BlueTile::kCols, BlueTile::kRows), work, clean.data());
    CountPixels(state, BlueTile::kCols * BlueTile::kRows);
}

// The filter is a template argument, so the compiler knows the function and can inline it.
template <float (*filter)(const PlainPlane&, int, int, int, float)>
void Plain(benchmark::State& state) {
    // With a margin of 5 on each side, 64 by 20 pixels remain for filtering, the 1280 that are
    // counted below.
    const auto plane = NoisyPlane(74, 30, static_cast<double>(state.range(0)));
    for (auto _ : state)
        for (int y = 5; y < 25; ++y)
            for (int x = 5; x < 69; ++x) benchmark::DoNotOptimize(filter(plane, x, y, 5, 0.1f));
    CountPixels(state, 64 * 20);
}

void Outliers(benchmark::State& state) {
    const auto plane = NoisyPlane(BlueTile::kCols + 10, BlueTile::kRows + 10, 1000);
    BlueTile tile;
    // Passes the noise model where Lanes passes null, and loads within the loop, because the
    // loading is what is measured here.
    for (auto _ : state) tile.Load(plane, 5, 5, &kBluePlaneNoise);
    CountPixels(state, BlueTile::kCols * BlueTile::kRows);
}

// Input shared by Restore and PlainRestoration. The stage 1 picture has half the width and height
// of the guide and the blue plane, so one of its pixels stands for two by two of theirs.
struct RestorationPictures {
    static constexpr int kCols = 1024, kRows = 40;
    Picture<FPixelClassFlt32RGB> stage1 = Paint<FPixelClassFlt32RGB>(kCols / 2, kRows / 2, Noise(100, 2000));
    Picture<FPixelClass48RGB> guide = Paint<FPixelClass48RGB>(kCols, kRows, Noise(100, 2000, 2));
    Picture<FPixelClassFlt32Mono> blue = Paint<FPixelClassFlt32Mono>(kCols, kRows, Noise(100, 2000, 3));
    ColorEncoding encoding{false, 9000};
};

void Restore(benchmark::State& state) {
    const RestorationPictures in;
    const RestorationWeights weights(state.range(0));
    // The same picture fills both places, which spares a second one; the input refers to these
    // locals and must not outlive them.
    const RestorationInput input{in.stage1, in.stage1, in.encoding, weights};
    const auto adders = GetRestorationAdders();
    // Looks for the adder with the wanted number of lanes among those on offer.
    const auto adder =
        std::ranges::find_if(adders, [&](const RestorationAdder& one) { return one.lanes == state.range(1); });
    // Must come before the adder is used below, as the end iterator points to nothing. The run is
    // then reported as skipped and the others go on.
    if (adder == adders.end()) return state.SkipWithError("not with this processor");
    RestoredImage restored(input, FSize(in.kCols, in.kRows), *adder);
    ResidualRow rows[2] = {ResidualRow(in.kCols), ResidualRow(in.kCols)};
    for (auto _ : state)
        for (int y = 6; y < in.kRows - 6; y += 2)
            restored.Restore(y, {in.guide.GetRowPtr(y), in.guide.GetRowPtr(y + 1)},
                             {&in.blue.GetRowPtr(y)->v, &in.blue.GetRowPtr(y + 1)->v}, {&rows[0], &rows[1]});
    CountPixels(state, in.kCols * (in.kRows - 12));
}

void PlainRestoration(benchmark::State& state) {
    const RestorationPictures in;
    // Restores row 8 alone, far enough from the edges of the 40 rows, and counts its 1024 pixels.
    for (auto _ : state)
        for (int x = 0; x < in.kCols; ++x)
            benchmark::DoNotOptimize(PlainRestore(in.stage1, in.stage1, *in.guide.PixelAt(x, 8), *in.blue.PixelAt(x, 8),
                                                  x, 8, in.encoding, state.range(0)));
    CountPixels(state, in.kCols);
}

// Twice the sides of the colour pictures, which are painted at 2944 by 1888 below.
constexpr int kFrameCols = 5888, kFrameRows = 3776;

void WholeStage(benchmark::State& state) {
    const auto colors = Paint<FPixelClassFlt32RGB>(kFrameCols / 2, kFrameRows / 2, Noise(800, 1000));
    const auto blue = NoisyPlane(kFrameCols, kFrameRows, 900);
    Picture<FPixelClass48RGB> output(kFrameCols, kFrameRows);
    Picture<FPixelClass16SMono> sharpL(kFrameCols, kFrameRows);
    std::vector<unsigned char> scratch(300 << 20);
    DevelopJob job;
    job.m_pProfile = &kPellionProfile;
    job.m_Settings.m_uiCameraType = 23;
    job.m_Capture.m_fISOGain = 1;
    job.m_Values.m_dLuma = 0.5;
    Zt7Stage2BProcParams params;
    params.m_fNoiseScaling = 0.1f;
    params.m_fResidualLevel = 16;
    params.m_Scratch = {scratch.data(), scratch.size()};
    // Set up after the pictures are painted, so that the painting can still use what cores it
    // likes; it has to stay alive for the whole loop.
    OneCore cores(state.range(0));
    // One colour picture serves as three inputs. The output and sharpL are written anew in each
    // run, so the runs do not build on each other.
    for (auto _ : state) Zt7Stage2BMain({output, sharpL, colors, colors, colors, blue}, job, params);
    CountPixels(state, static_cast<double>(output.Count()));
}

void CopyOfTheRawFrame(benchmark::State& state) {
    // Six bytes for each pixel, 133,398,528 in all, which still fits an int.
    std::vector<char> frame(kFrameCols * kFrameRows * 6), copy(frame.size());
    for (auto _ : state) {
        std::memcpy(copy.data(), frame.data(), frame.size());
        benchmark::ClobberMemory();
    }
    CountPixels(state, kFrameCols * kFrameRows);
}

BENCHMARK(Lanes<HistBilateralFilter>)->ArgName("level")->Arg(50)->Arg(1000)->Arg(8000);
BENCHMARK(Plain<PlainHistogramFilter>)->ArgName("level")->Arg(1000);
BENCHMARK(Lanes<BilateralFilterMonoZt7>)->ArgName("level")->Arg(1000);
BENCHMARK(Plain<PlainBilateralFilter>)->ArgName("level")->Arg(1000);
BENCHMARK(Outliers);
// Four runs, both weightings with 8 and with 16 lanes; Restore skips a lane count that the
// processor does not offer.
BENCHMARK(Restore)->ArgNames({"adaptive", "lanes"})->ArgsProduct({{0, 1}, {8, 16}});
BENCHMARK(PlainRestoration)->ArgName("adaptive")->Arg(0)->Arg(1);
BENCHMARK(CopyOfTheRawFrame)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(WholeStage)->ArgName("onecore")->Arg(1)->Arg(0)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
