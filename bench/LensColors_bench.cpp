// The corrections of hues and of the lens's colours on the colours of a full frame: one core beside the plain form, and
// all cores beside a copy.
#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/MultiAxisCC.h"
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/PlainMultiAxis.h"
#include "tests/Library/lib_PixelProc2/Src/LensCorrectionTransforms/PlainAberration.h"
#include "tests/kit/Calibration.h"

namespace {

using Colors = Picture<FPixelClassFlt32RGB>;
constexpr int kColorCols = 2944, kColorRows = 1888;

template <class Work>
void Frame(benchmark::State& state, bool onOneCore, const Work& work) {
    // A static in a template exists once for each type of Work, so each benchmark body paints its
    // own picture and keeps it for later calls.
    static const Colors before = Paint<FPixelClassFlt32RGB>(kColorCols, kColorRows, Noise(0, 16383));
    Colors picture(kColorCols, kColorRows);
    // Work in place needs colors to start from. The picture isn't restored between iterations, so
    // the corrections of hues go on from what the last one left.
    std::copy_n(before.begin(), before.Count(), picture.begin());
    ShutDownPixWorkers();  // those that follow keep to the cores of this thread
    // Stands before the loop and lives until the function ends, so the choice of cores holds for
    // all iterations.
    OneCore cores(onOneCore);
    for (auto _ : state) work(before, picture);
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(picture.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void Copy(benchmark::State& state) {
    Frame(state, true, [](const Colors& from, Colors& to) { std::copy_n(from.begin(), from.Count(), to.begin()); });
}

void Hues(benchmark::State& state, bool onOneCore) {
    // Built once and kept, so its making is outside the timed loop; as a static it needs no
    // capture in the lambda.
    static Calibration camera;
    Frame(state, onOneCore, [](const Colors&, Colors& picture) { MultiAxisCC(picture, "Vivid", camera); });
}
void HuesPlain(benchmark::State& state) {
    // Made before the loop, so the plain form is timed on the pixels alone, while MultiAxisCC is
    // handed the calibration in each iteration.
    const auto matrices = plain::HueMatrices({std::vector<float>(21, 3), std::vector<float>(21, 1)});
    Frame(state, true, [&](const Colors&, Colors& picture) {
        for (FPixelClassFlt32RGB& pixel : picture) plain::CorrectHue(pixel, matrices);
    });
}

// Plain and OneCoreOnly both run on one core, so that their times can be compared directly; just
// AllCores lifts the limit.
enum Form { Plain, OneCoreOnly, AllCores };
void Aberration(benchmark::State& state, Form form, bool automatic) {
    DevelopJob job;
    // The same area goes to both forms, through the job to the fast one and as arguments to the
    // plain one. It measures 2944 - 200 = 2744 by 1888 - 80 = 1808.
    const FRect area = job.m_Geometry.m_rcReducedActive = FRect(100, 40, kColorCols - 100, kColorRows - 40);
    FPixelProc2::CACorrectionData ca;
    ca.m_acfCoefficients[0] = {1.0003, 0, 0.9997};
    ca.m_bAutomatic = automatic;
    ca.m_fRedScale = ca.m_fBlueScale = 1;
    Frame(state, form != AllCores, [&](const Colors& from, Colors& to) {
        // Returns here for both fast forms; the line below runs for Plain alone.
        if (form != Plain) return FPixelProc2::CACorrectionTransformZt7(to, from, job, ca, 1);
        plain::CorrectAberration(to, from, ca, {area.GetCols(), area.GetRows()}, area.GetLeft(), area.GetTop(), area);
    });
}

// Without UseRealTime the library reports the CPU time of the main thread. That suits the runs on
// one core, but the runs on all cores below need real time, since other threads share their work.
BENCHMARK(Copy)->Unit(benchmark::kMillisecond);
BENCHMARK(HuesPlain)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Hues, one_core, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Hues, all_cores, false)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Aberration, automatic_plain, Plain, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Aberration, automatic, OneCoreOnly, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Aberration, by_hand_plain, Plain, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Aberration, by_hand, OneCoreOnly, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Aberration, all_cores, AllCores, true)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
