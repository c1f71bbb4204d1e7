// What the work on highlights costs for each pixel of the chroma picture, beside a plain copy of it. Every run begins
// with such a copy.
#include <vector>

#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelRemoval.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightRestoration.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/PurpleFringe.h"
#include "bench/BesideOpenCV.h"
#include "tools/camera/CalibrationWriter.h"

namespace {

using Image = Picture<FPixelClassFlt32RGB>;

// Noise, darker and brighter by turns; one pixel in 25 clips.
const Image& Scene() {
    // Painted on the first call and shared from then on, at half of kCols and kRows, the size of
    // the chroma picture.
    static const Image scene =
        Paint<FPixelClassFlt32RGB>(kCols / 2, kRows / 2, [noise = Noise(-60, 60)](int x, int y, int c) mutable {
            // Bright patches of 40 by 40 lie in one tile out of five, the tiles being 90 by 90:
            // 1600 / (5 * 8100) is about 4%. There the channels start from 15000, 14100 and 13200.
            // Elsewhere a ramp climbs from 300 to 300 + 89 * 70 = 6530 across a tile.
            return (x / 90 + y / 90) % 5 == 0 && x % 90 < 40 && y % 90 < 40 ? 15000 - 900 * c + noise()
                                                                            : 300 + x % 90 * 70 + y % 9 + noise();
        });
    return scene;
}

template <class Work>
void MeasureOnScene(benchmark::State& state, const Work& work) {
    const Image& scene = Scene();
    // Scratch memory of 17 bytes for each pixel of the scene, allocated once so that the runs
    // don't pay for it.
    std::vector<uint8_t> block(17 * scene.Count());
    Measure<FPixelClassFlt32RGB>(state, Percent(50), state.range(0), [&](const Image&, Image& target) {
        // The work changes the target in place, so without a new copy a second run would start
        // from highlights that were already treated. The target must have room for as many pixels
        // as the scene.
        std::copy(scene.begin(), scene.end(), target.begin());
        // Built anew over the same block, so that a run starts with all of it, whatever the run
        // before took.
        MEM_INFO memory(block.data(), block.size());
        work(target, memory);
        // Makes the compiler treat the written pixels as read. Without it, a copy that nobody
        // looks at could be dropped.
        benchmark::ClobberMemory();
    });
}

void Copy(benchmark::State& state) {
    // Empty work leaves just the copy, the share to subtract from the other results.
    MeasureOnScene(state, [](Image&, MEM_INFO&) {});
}

void Restore(benchmark::State& state, const SensorProfile& profile, float digitalGain, bool highlightPixels) {
    std::vector<uint8_t> data = CalibrationWriter().Matrix<float>("CaptureISO", {1}, {100}).Blocks();
    const FCamdata calibration(data.data(), static_cast<unsigned int>(data.size()));
    Picture<FPixelClass8Mono> saturation(kCols / 2, kRows / 2), dre(kCols / 2, kRows / 2);
    stNewhighlightData capture;
    capture.wbGain = {1.5f, 1, 1.3f};
    // The numbers sum to 1 in threes, such as 2.9 - 2.9 + 1.
    capture.colorMatrix = FColorMatrix(2.9, -2.9, 1, -1.6, 3.25, -0.65, 1.25, -5, 4.75);
    capture.activeArea = {16, 16, kCols / 2 - 16, kRows / 2 - 16};
    capture.digitalISOGain.g = digitalGain;
    // Must outlive the runs below, because capture keeps a pointer to it.
    auto samples = Paint<FPixelClassFlt32RGB>(184, 453, Noise(0, 40000));
    // Blooming is corrected in just those cases that get no highlight pixels.
    capture.correctsBlooming = !highlightPixels;
    if (highlightPixels) capture.highlightPixels = &samples;
    MeasureOnScene(state, [&](Image& image, MEM_INFO& memory) {
        Zt7KestaHighlightRestoration2(image, capture, calibration, profile, saturation, &dre, memory);
    });
}
void RestoreLights(benchmark::State& state) { Restore(state, kPellionProfile, 1, false); }
void ExtendRange(benchmark::State& state) { Restore(state, kCorvelProfile, 1.2f, false); }
void RebuildFromHighlightPixels(benchmark::State& state) { Restore(state, kPellionProfile, 1, true); }

void TakeOffPurpleFringes(benchmark::State& state) {
    MeasureOnScene(state, [](Image& image, MEM_INFO& memory) {
        Zt7PurpleFringeCorr(image, {1.5f, 1, 1.3f}, {0, 0, kCols, kRows},
                            FColorMatrix(1.8, -0.7, -0.1, -0.2, 1.6, -0.4, 0, -0.6, 1.6), memory);
    });
}

// With ghosts at every highlight pixel, or with none.
void RemoveHighlightPixels(benchmark::State& state) {
    Picture<FPixelClassFlt32Mono> blue(kCols, kRows);
    Picture<FPixelClass8Mono> saturated(kCols / 2, kRows / 2), ghosts(kCols / 2, kRows / 2);
    MeasureOnScene(state, [&](Image& image, MEM_INFO& memory) {
        // The ghosts are painted within the timed work, since the copy of the scene has just wiped
        // those of the last run.
        if (state.range(1))
            for (int y = 4; y < kRows / 2 - 1; y += 4)
                for (int x = 16; x < kCols / 2 - 1; x += 16) {
                    *image.PixelAt(x, y) = 30000;
                    // Four blue samples belong to one chroma pixel: for x = 16, y = 4 they are
                    // columns 32 and 33 of rows 8 and 9.
                    for (int i = 0; i < 4; ++i) *blue.PixelAt(2 * x + i % 2, 2 * y + i / 2) = 30000;
                }
        Zt7HPRemoval(image, blue, saturated, ghosts, FPixelProc2::kChromaNoise, FPixelProc2::kBluePlaneNoise, false,
                     memory);
    });
}

// Real time, because without the limit to one core the work may run on threads whose CPU time the
// main thread doesn't show.
#define BENCH(work) BENCHMARK(work)->UseRealTime()->Unit(benchmark::kMillisecond)->ArgName("onecore")->Arg(1)->Arg(0)
BENCH(Copy);
BENCH(RestoreLights);
BENCH(ExtendRange);
BENCH(RebuildFromHighlightPixels);
BENCH(TakeOffPurpleFringes);
// Has a second argument, which BENCH can't pass; the product gives four runs.
BENCHMARK(RemoveHighlightPixels)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->ArgNames({"onecore", "ghosts"})
    ->ArgsProduct({{1, 0}, {0, 1}});

}  // namespace
