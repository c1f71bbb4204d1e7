// Repairs the sensor's defects: each large loop beside its plain form on one core, and all of them on a full frame
// beside a copy of it.
#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueDespeckle.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueReplacement.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ChromaDespeckle.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ChromaReplacement.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ClusterRepair.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/DarkPairs.h"
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/HighlightBlueMismatch.h"
#include "Library/lib_PixelProc2/Src/Zt7FPPDCorrection/Zt7FPPDCorrection.h"
#include "bench/BesideOpenCV.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/PlainForms.h"
#include "tests/kit/Calibration.h"

using namespace FPixelProc2;

namespace {

// Each three successive numbers add up to 1, as 2.9 - 1.4 - 0.5 does; taken as rows they leave
// grey unchanged.
const FColorMatrix kColors(2.9, -1.4, -0.5, -0.4, 1.9, -0.5, 0.1, -0.6, 1.5);

// Grey with some times the noise that the models expect.
template <class Pixel>
auto Grain(double level, double times) {
    const bool mono = sizeof(Pixel) == sizeof(float);
    const std::array models = {mono ? kBluePlaneNoise : kChromaNoise.r, kChromaNoise.g, kChromaNoise.b};
    // With even draws, each has a variance of 3.4 * 3.4 / 12, about 0.96, and the sum of three a
    // deviation of about 1.7. Divided by 1.7 that is a bell-like value of deviation 1 that stays
    // within 3, which is then scaled by the model's deviation at this level. The lambda is mutable
    // because it owns the generator.
    return [=, random = Noise(-1.7, 1.7)](int, int, int channel) mutable {
        double sum = random() + random() + random();
        return level + times * models[static_cast<size_t>(channel)].Deviation(level) * sum / 1.7;
    };
}

// Runs `work` on fresh copies of a picture; one core.
template <class Pixel, class Work>
void OnOneCore(benchmark::State& state, const Work& work) {
    // Holds until the function ends, so the timed loop runs under it from the first pass to the
    // last.
    OneCore core(true);
    const auto before =
        Paint<Pixel>(1200, 800, Grain<Pixel>(static_cast<double>(state.range(0)), static_cast<double>(state.range(1))));
    Picture<Pixel> picture(1200, 800);
    for (auto _ : state) {
        // The repairs work in place, so without a fresh copy the second pass would find a picture
        // that is already repaired. The copy is kept out of the time.
        state.PauseTiming();
        std::copy_n(before.begin(), before.Count(), picture.begin());
        state.ResumeTiming();
        work(picture);
    }
    // The rate counts the pixels of all iterations per second, and kInvert turns it into seconds
    // per pixel: 9.6 ms for a pass over 960,000 pixels shows as 10 ns.
    state.counters["s/pixel"] =
        benchmark::Counter(static_cast<double>(picture.Count()),
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

// InArea and Whole call the same function, once with an explicit area that covers the picture and
// once through the overload without one.
enum Form { Plain, InArea, Whole };
void Blue(benchmark::State& state, Form form) {
    const FRect all(0, 0, 1200, 800);
    OnOneCore<FPixelClassFlt32Mono>(state, [&](auto& plane) {
        if (form == Plain) plain::DespeckleBlue(plane, kBluePlaneNoise, all);
        if (form == InArea) DespeckleBlueZt7(plane, kBluePlaneNoise, 1, all, IMAGE_SIZE_LOW);
        if (form == Whole) DespeckleBlueZt7(plane, kBluePlaneNoise, 1);
    });
}

void Chroma(benchmark::State& state, bool plainly, bool longExposure) {
    OnOneCore<FPixelClassFlt32RGB>(state, [&](auto& picture) {
        if (plainly)
            plain::DespeckleChroma(picture, kChromaNoise, nullptr, kColors, longExposure);
        else
            DespeckleZt7(picture, kChromaNoise, 1, nullptr, kColors, longExposure);
    });
}

void DarkPairs(benchmark::State& state, bool plainly) {
    OnOneCore<FPixelClassFlt32Mono>(state, [&](auto& plane) {
        if (plainly)
            plain::DespeckleDarkPairs(plane, kBluePlaneNoise, 10);
        else
            DespeckleDarkPairsBlueZt7(plane, kBluePlaneNoise, 1, 10);
    });
}

// A cluster of 5 x 4 pixels, one of each 100 x 100.
void Clusters(benchmark::State& state, bool plainly) {
    constexpr int kMargin = 10;
    std::vector<uint16_t> table;
    std::vector<std::array<int, 3>> bad;
    // The clusters start at rows 50 to 750 and columns 50 to 1150, which makes 8 * 12 = 96 of
    // them, each far enough from the edges and from its neighbours for the margin of 10.
    for (int y = 50; y < 800; y += 100) {
        for (int x = 50; x < 1200; x += 100) {
            // Four words open a cluster: width in the low seven bits with the height above them (5
            // + 4 * 128 = 517), row, column, and the number of defects with the margin in the high
            // byte (20 + 10 * 256 = 2580).
            table.insert(table.end(),
                         {5 | 4 << 7, static_cast<uint16_t>(y), static_cast<uint16_t>(x), 20 | kMargin << 8});
            for (int i = 0; i < 20; ++i) {
                // One word for each defect, relative to the cluster's corner: row in the high
                // byte, column in the low one. For i = 7 that is row 1, column 2, so 258. The list
                // for the plain form gets the same defect in absolute coordinates, x first.
                table.push_back(static_cast<uint16_t>(i / 5 << 8 | i % 5));
                bad.push_back({x + i % 5, y + i / 5, 1});
            }
        }
    }
    OnOneCore<FPixelClassFlt32Mono>(state, [&](auto& plane) {
        if (!plainly) return RepairBadPixelClustersBlueZt7(plane, table, 0, 25, {});
        // `bad` holds the defects of one cluster after the other, 20 each, so the entry at i is
        // the corner of its cluster and the subspan covers exactly that cluster.
        for (size_t i = 0; i < bad.size(); i += 20)
            plain::RepairCluster<FPixelClassFlt32Mono, 5>(plane, bad[i][0], bad[i][1], 5, 4, kMargin,
                                                          std::span(bad).subspan(i, 20));
    });
}

#define BENCH(work, ...) \
    BENCHMARK_CAPTURE(work, __VA_ARGS__)->Unit(benchmark::kMillisecond)->ArgNames({"level", "noise"})
BENCH(Blue, plain, Plain)->Args({200, 1})->Args({400, 1})->Args({3000, 1});
BENCH(Blue, fast, InArea)->Args({200, 1})->Args({400, 1})->Args({3000, 1})->Args({3000, 6});
BENCH(Blue, whole, Whole)->Args({3000, 1});
BENCH(Chroma, plain, true, false)->Args({3000, 1});
BENCH(Chroma, fast, false, false)->Args({3000, 1})->Args({3000, 6});
BENCH(Chroma, long_exposure_plain, true, true)->Args({3000, 1});
BENCH(Chroma, long_exposure_fast, false, true)->Args({3000, 1})->Args({3000, 6});
BENCH(DarkPairs, plain, true)->Args({3000, 1});
BENCH(DarkPairs, fast, false)->Args({3000, 1})->Args({3000, 6});
BENCH(Clusters, plain, true)->Args({3000, 1});
BENCH(Clusters, fast, false)->Args({3000, 1});

// A full frame with its calibration data: some thousand defects, some hundred clusters, phase-detect pixels.
struct Frame {
    Frame() {
        // The fixed seed gives the same defects in every run, so that times can be compared.
        Noise random(0, 1, 5);
        // With draws from 0 to 1 the result stays between 0 and end - 1.
        auto below = [&](int end) { return static_cast<int>(random() * (end - 1)); };
        // One chroma and three luma defects for each of 1840 rows, so both lists are in ascending
        // order of rows. The luma plane has twice the rows and columns, hence 2 * row and the
        // wider range of columns; all defects keep at least 20 pixels from the edges.
        for (int row = 20; row < 1860; ++row) {
            // Every third row sets only the low five bits of the mask and the others all eight, so
            // the lists hold two kinds of entries.
            uint16_t mask = row % 3 ? 255 : 31;
            chroma.push_back({static_cast<uint16_t>(row), static_cast<uint16_t>(20 + below(2900)), mask});
            for (int i = 0; i < 3; ++i)
                luma.push_back({static_cast<uint16_t>(2 * row), static_cast<uint16_t>(20 + below(5800)), mask});
        }
        for (int i = 0; i < 250; ++i) {
            for (auto [table, scale] : {std::pair(&chromaClusters, 1), std::pair(&lumaClusters, 2)}) {
                // The same header as in Clusters, here 4 x 4 pixels with 8 defects and a margin of
                // 10. Values in braces are evaluated from left to right, so the row is always
                // drawn before the column and the tables stay reproducible.
                table->insert(table->end(), {4 | 4 << 7, static_cast<uint16_t>(scale * (30 + below(1800))),
                                             static_cast<uint16_t>(scale * (30 + below(2800))), 8 | 10 << 8});
                // The two tables pack a defect differently: chroma has the row from bit 10 and the
                // column from bit 4, luma has them from bit 8 and bit 0. For k = 5, row 1 and
                // column 1, that is 1040 and 257.
                for (int k = 0; k < 8; ++k)
                    table->push_back(static_cast<uint16_t>(scale == 1 ? k / 4 << 10 | k % 4 << 4 : k / 4 << 8 | k % 4));
            }
        }
        const std::vector<float> gains(21, 1.1f);
        for (const char* name : {"StillFPPDGain_R", "StillFPPDGain_G", "StillFPPDGain_B"})
            calibration.Put<float>(name, gains);
        // Counts through 2 * 4 * 3 names: B1 or B3, C0 to C3, R0 to R2. For i = 17 it is
        // StillFPPDGain_B3_C1_R2.
        for (int i = 0; i < 24; ++i)
            calibration.Put<float>("StillFPPDGain_B" + std::to_string(i / 12 * 2 + 1) + "_C" +
                                       std::to_string(i / 3 % 4) + "_R" + std::to_string(i % 3),
                                   gains);
        calibration.Put<float>("SensorAdjustmentGainFact_HI", {1, 1, 1});
    }

    std::vector<FBadPixelZt7> chroma;
    std::vector<FBadPixelLumaZt7> luma;
    std::vector<uint16_t> chromaClusters, lumaClusters;
    Calibration calibration;
};

void FullFrame(benchmark::State& state, bool repairs) {
    constexpr int kCols = 2944, kRows = 1888;
    // Static, because painting the full frames takes long: the copy and the repair benchmark share
    // these originals and never write to them.
    static Frame frame;
    static const auto chromaBefore = Paint<FPixelClassFlt32RGB>(kCols, kRows, Grain<FPixelClassFlt32RGB>(1500, 1));
    static const auto blueBefore =
        Paint<FPixelClassFlt32Mono>(2 * kCols, 2 * kRows, Grain<FPixelClassFlt32Mono>(1500, 1));
    Picture<FPixelClassFlt32RGB> chroma(kCols, kRows);
    Picture<FPixelClassFlt32Mono> blue(2 * kCols, 2 * kRows);
    auto copy = [&] {
        std::copy_n(chromaBefore.begin(), chroma.Count(), chroma.begin());
        std::copy_n(blueBefore.begin(), blue.Count(), blue.begin());
    };
    const DefectSelection selection{0, kPellionProfile.full};
    const FRect area(0, 0, kCols, kRows);
    // The first write to the new pictures happens here, outside the timed loop.
    copy();
    for (auto _ : state) {
        if (!repairs) {
            copy();
            continue;
        }
        state.PauseTiming();
        copy();
        // Fresh for each pass: BadPixelDirectionalCorrectionSingleBlueZt7 gets the marks first and
        // ReplaceBadPixelsBlueZt7 gets the same ones later, so these two have to keep their order
        // and must not see marks of an earlier pass.
        Picture<FPixelClass8Mono> marks(2 * kCols, 2 * kRows);
        state.ResumeTiming();
        Zt7FPPDCorrectionChroma(chroma, frame.calibration, false, kPellionProfile, kPellionProfile.full);
        ReplaceBadPixelsSingleZt7(chroma, frame.chroma, selection, nullptr, kChromaNoise, kColors, false, 23);
        ReplaceBadPixelsZt7(chroma, frame.chroma, selection, nullptr, kChromaNoise, false);
        DespeckleZt7(chroma, kChromaNoise, 1, nullptr, kColors, false);
        RepairBadPixelClustersZt7(chroma, frame.chromaClusters, 0, 25, nullptr, {});
        Zt7FPPDCorrectionLuma(blue, frame.luma, selection, frame.calibration, kPellionProfile);
        BadPixelDirectionalCorrectionSingleBlueZt7(blue, frame.luma, selection, &marks);
        DarkPixelPairOffsetBlueZt7(blue, frame.luma, selection, frame.calibration, kPellionProfile, 23);
        DespeckleDarkPairsBlueZt7(blue, kBluePlaneNoise, 1, 10);
        ReplaceBadPixelsBlueZt7(blue, frame.luma, selection, &marks);
        DespeckleBlueZt7(blue, kBluePlaneNoise, 1, area, IMAGE_SIZE_HI);
        RepairBadPixelClustersBlueZt7(blue, frame.lumaClusters, 0, 25, {});
        HighlightBlueMismatch(blue, 23, area);
    }
}

// Real time, since the processor time of the calling thread would leave out what other threads do.
BENCHMARK_CAPTURE(FullFrame, copy, false)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(FullFrame, repair, true)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
