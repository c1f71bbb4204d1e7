// The last steps of a develop, on one core: what works on every pixel beside a copy or its plain form, and the tables
// that a slider changes.
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustMeasurement.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/Defringing.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/LensVignettingSim.h"
#include "Library/lib_PixelProc2/Src/Retinex/RetinexGainLUT.h"
#include "Library/lib_PixelProc2/Src/Retinex/RetinexMap.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/BezierCurve.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/GammaTables.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurve.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/ToneCurveEditor.h"
#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/TransformColor/PlainTransform.h"

using namespace FPixelProc2;

namespace {

constexpr int kWidth = 2712, kHeight = 1808;

// Areas of light and shadow, with some noise.
const Picture<FPixelClass48RGB>& Scene() {
    // Painted once; the first caller pays for it, which may be inside a timed loop.
    static const auto scene =
        Paint<FPixelClass48RGB>(kWidth, kHeight, [noise = Noise(0, 200)](int x, int y, int channel) mutable {
            // Squares of 40 pixels take turns between full light and 0.3 of it. The ramp ends at
            // 3.5 * (2711 + 1807) = 15813, so even with the noise the values stay below 16384. The
            // channels get 1, 0.8 and 0.6 of it.
            const double light = (x / 40 + y / 40) % 2 ? 1 : 0.3;
            return 3.5 * (x + y) * light * (1 - 0.2 * channel) + noise();
        });
    return scene;
}

// Runs `work` on one core and tells what it takes for each pixel of the scene.
template <class Work>
void PerPixel(benchmark::State& state, const Work& work) {
    // Lives through the loop, so all the work timed below stays on one core.
    OneCore core(true);
    for (auto _ : state) work();
    state.counters["s/pixel"] = benchmark::Counter(
        kWidth * kHeight, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void Copy(benchmark::State& state) {
    Picture<FPixelClass48RGB> output(kWidth, kHeight);
    PerPixel(state, [&] {
        std::copy_n(Scene().begin(), output.Count(), output.begin());
        benchmark::ClobberMemory();
    });
}

enum Way { Plain, Single, Composed };
// One body for three ways to make the same kind of output from the scene. The tables, matrices and
// settings are made before the loop, so their cost isn't counted.
void Transform(benchmark::State& state, Way way, bool adjusted) {
    const plain::Tables tables(false, 255);
    const OutputTables views = tables.Get();
    const auto retinex = Paint<FPixelClass16SMono>(kWidth, kHeight, Ramp(-4000, 2, 1));
    // The last argument must agree with the function called below, as the composed way takes its
    // own form of the matrices.
    const OutputMatrices matrices = GetOutputMatrices(0.3, 2, 3, way == Composed);
    const OutputSettings settings = {adjusted ? FColorFloat(1.1, 1, 0.9) : FColorFloat(1), false, false};
    Picture<FPixelClass24RGB> output(kWidth, kHeight);
    uint8_t bars[128];
    PerPixel(state, [&] {
        // Without adjustment the map is null, and the white gains above are 1 as well, so both
        // extras are switched together.
        const auto* map = adjusted ? &retinex : nullptr;
        if (way == Single) ProcessToOutput(Scene(), map, views, matrices, settings, output, bars);
        if (way == Composed) ProcessToOutputDRX(Scene(), map, views, matrices, settings, {}, output, bars);
        // The two fast ways are done here; what follows is the plain form, pixel by pixel.
        if (way != Plain) return;
        plain::PlainTransform transform{views, matrices, settings, nullptr, 255};
        for (size_t i = 0; i < output.Count(); ++i)
            output.begin()[i] = transform(Scene().begin()[i], map ? &map->GetBuffer()[i].v : nullptr);
    });
}

void Defringe(benchmark::State& state) {
    Picture<FPixelClass48RGB> output(kWidth, kHeight);
    PerPixel(state, [&] { Defringing(output, Scene(), {1, 0.33, 1, 0.5}, {1, 0.35, 1, 0.5}); });
}

void Vignetting(benchmark::State& state) {
    Picture<FPixelClass24RGB> output(kWidth, kHeight);
    // Gets no source picture: it works on the output itself, which goes from one iteration to the
    // next.
    PerPixel(state, [&] { LensVignettingSim(output, 0.8f, 0.3f, {kWidth, kHeight}, {}); });
}

void RetinexMap(benchmark::State& state) {
    const auto image = Paint<FPixelClassFlt32RGB>(
        kWidth, kHeight, [](int x, int y, int c) { return static_cast<double>(*(&Scene().PixelAt(x, y)->r + c)); });
    Picture<FPixelClass16SMono> map(kWidth, kHeight);
    // Scratch memory of 8 bytes for each pixel, allocated once and used by all iterations.
    std::vector<unsigned char> block(8ull * kWidth * kHeight);
    MEM_INFO memory(block.data(), block.size());
    PerPixel(state, [&] { GenerateRetinexLogGain(image, map, {}, memory, nullptr); });
}

void AutoAdjust(benchmark::State& state) {
    Zt7StageAutoProcParams params;
    // The whole scene is measured, so the time for each pixel refers to all of them.
    params.m_rcAnalysis = {0, 0, kWidth, kHeight};
    ComposedTones tones;
    // Uses the result, so that the compiler can't drop the call.
    PerPixel(state, [&] { benchmark::DoNotOptimize(SetUpAutoAdjustParams(Scene(), params, tones)); });
}

void ToneTable(benchmark::State& state) {
    OneCore core(true);
    // Three tables of 65536 entries end to end; the pointers below start at 0, 65536 and 131072.
    std::vector<uint16_t> entries(3 * 65536);
    const ToneParams params = {-1.19, 2.85, 3, 1.55, 0.078, 1 / 0.45, 0, 0, 1};
    // The first slider comes from the benchmark's argument, 0 or -2, and the others stay at 0.1.
    const ToneSliders sliders = {static_cast<double>(state.range(0)), 0.1, 0.1, 0.1};
    for (auto _ : state)
        GenerateZt6ToneCurve(16384, params, sliders, 16, {&entries[0], &entries[65536], &entries[2 * 65536], 65536},
                             false);
}

// One point after the other, for a tone table with an exposure of 0.
void Bezier(benchmark::State& state, bool plainly) {
    OneCore core(true);
    // 83 control points make a curve of degree 82.
    std::vector<float> control(83);
    Paint(control.data(), 83, 1, Ramp(0, 0.01));
    for (auto _ : state) {
        if (!plainly) {
            // One call yields the whole curve, where the plain form below works out 4097 points by
            // themselves.
            benchmark::DoNotOptimize(GetBezierCurve(control, 4097, 4096));
            continue;
        }
        // Both ends are included: i = 0 gives w = 0, the first control point, and i = 4096 gives w
        // = 1, the last.
        for (int i = 0; i < 4097; ++i) {
            std::vector<float> points = control;
            const float w = static_cast<float>(i) / 4096;
            // De Casteljau's scheme: each pass blends neighbours and leaves one point fewer, until
            // one remains. That takes 82 + 81 + ... + 1 = 3403 blends for one point of the curve.
            // The inner loop must go upwards, because points[k + 1] has to be still the old value
            // when points[k] is written.
            for (; points.size() > 1; points.pop_back())
                for (size_t k = 0; k + 1 < points.size(); ++k) points[k] = (1 - w) * points[k] + w * points[k + 1];
            benchmark::DoNotOptimize(points[0]);
        }
    }
}

template <class Make>
void Table(benchmark::State& state, const Make& make) {
    // No count for each pixel here: the size of a table doesn't depend on the picture.
    OneCore core(true);
    for (auto _ : state) make();
}
void EditorTable(benchmark::State& state) {
    std::vector<uint16_t> entries(3 * 65536);
    Table(state, [&] {
        // Three tables in one block again, one for each channel, each of 65536 entries.
        GenerateToneCurveEditorLut({&entries[0], &entries[65536], &entries[2 * 65536], 65536}, {{1}, {64, 128, 192}},
                                   2);
    });
}
void GammaTable(benchmark::State& state) {
    std::vector<uint16_t> entries(65536);
    Table(state, [&] { CreateGammaLUT_Zt6({entries.data(), 65536}, 2, 8); });
}
void RetinexTable(benchmark::State& state) {
    std::vector<int32_t> entries(65536);
    Table(state, [&] { GenerateRetinexGainLUT({entries.data(), 65536}, 0.7, 256); });
}

// CPU time is enough for these, as the work is held to one core.
BENCHMARK(Copy)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Transform, plain, Plain, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Transform, single, Single, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Transform, single_adjusted, Single, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Transform, composed, Composed, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Transform, composed_adjusted, Composed, true)->Unit(benchmark::kMillisecond);
BENCHMARK(Defringe)->Unit(benchmark::kMillisecond);
BENCHMARK(Vignetting)->Unit(benchmark::kMillisecond);
BENCHMARK(RetinexMap)->Unit(benchmark::kMillisecond);
BENCHMARK(AutoAdjust)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bezier, plain, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Bezier, fast, false)->Unit(benchmark::kMillisecond);
// Runs twice, as the cost may depend on the first slider.
BENCHMARK(ToneTable)->Arg(0)->Arg(-2)->Unit(benchmark::kMillisecond);
BENCHMARK(EditorTable)->Unit(benchmark::kMillisecond);
BENCHMARK(GammaTable)->Unit(benchmark::kMillisecond);
BENCHMARK(RetinexTable)->Unit(benchmark::kMillisecond);

}  // namespace
