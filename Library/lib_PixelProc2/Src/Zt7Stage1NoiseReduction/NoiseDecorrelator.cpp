/*
 * Pulls each pixel towards the mean colours of the 3 x 3 windows around it, the stronger the
 * better noise explains its distance from them. Measure fills one row of windows with their means,
 * variances and strictness; a ring per strip keeps such rows, since neighbouring rows of pixels
 * share them. NDCR then lets Pull ask the nine windows around a pixel in turn and halves each
 * answer into the result. Gains, if given, take the place of frames.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoiseDecorrelator.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/ForStrips.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/RowRing.h"

using namespace FPixelProc2;

namespace {

struct Tables {
    float weight[2048];       // by the distance from the mean
    float strictness[14385];  // by the brightness of the mean: how much a distance counts

    Tables() {
        int i = 0;
        // The factor is 1 / 255.875, the inverse of the scale in Pull, so an entry stands for e to
        // the power of minus the scaled distance; the last one, 2047, is about 0.0003.
        for (float& w : weight) w = Exp(static_cast<float>(i++) * -0.0039081583f);
        i = 0;
        // Runs from about 0.009 at black to about 1 at 14384, so the same distance counts far less
        // in the dark and pixels there are drawn harder to the mean.
        for (float& s : strictness) s = Power(static_cast<float>(i++) * 6.812652e-5f + 0.02f, 1.2f);
    }
};

// What is known of the windows around the pixels of a row.
constexpr int kMean = 0, kVariance = 3, kStrictness = 6, kPlanes = 7;

// Their noise, and how much distances count, where pixels were divided by gains since the noise model held.
void MeasureBeforeGains(PlanarRow& windows, const FPixelClassFlt32Mono* gains, int cols) {
    auto varianceAt = [](Float8 level, const NoiseModelOf<double>& noise) {
        return Abs8(InDoubles([&](Double4 v) { return noise.Variance(v); }, level));
    };
    for (int x = 0; x < cols; x += 8) {
        const Float8 gain = LoadFloat8(&gains[x].v, std::min(8, cols - x));
        const Color8 level = windows.At(kMean, x) * gain;
        windows.Set(kVariance, x,
                    {varianceAt(level.r, kChromaNoise.r), varianceAt(level.g, kChromaNoise.g),
                     varianceAt(level.b, kChromaNoise.b)});
        float* strictness = windows.Plane(kStrictness) + x;
        // Distances are measured on divided pixels; the square of the gain brings them back to the
        // scale of the variance: with gain 2 a distance of 10 was 20, its square 400 instead of
        // 100.
        StoreFloat8(strictness, LoadFloat8(strictness) * gain * gain);
    }
}

void Measure(PlanarRow& windows, const PaddedPlanes& planes, int cols, int y, const PresentFrames* frames,
             const FPixmapTemplate<FPixelClassFlt32Mono>* gains, const Tables& tables) {
    const NoiseModelOf<double>* const noise[3] = {&kChromaNoise.r, &kChromaNoise.g, &kChromaNoise.b};
    for (int x = 0; x < cols; x += 4) {
        Double4 brightness{};
        for (int c = 0; c < 3; ++c) {
            Double4 mean{};
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) mean += ToDouble4(LoadFloat4(planes.Row(c, y + dy) + x + dx));
            mean /= 9;
            brightness += mean;
            const Double4 variance = noise[c]->Variance(mean);
            StoreSamples(windows.Plane(kMean + c) + x, ToFloat4(mean));
            StoreSamples(windows.Plane(kVariance + c) + x, ToFloat4(variance < 0 ? -variance : variance));
        }
        const Int4 level = ToInt4(Limit(RoundHalfUp(brightness / 3), 0, 14384));
        for (int i = 0; i < 4; ++i) windows.Plane(kStrictness)[x + i] = tables.strictness[level[i]];
    }
    for (int x = 0; frames && x < cols; x += 8)
        windows.Set(kVariance, x, CalculateNoiseVar(windows.At(kMean, x), kComposedNoise, *frames));
    // Must follow the loops above, whose variance it replaces and whose strictness it scales, and
    // precede the copying of the ends.
    if (gains) MeasureBeforeGains(windows, gains->GetRowPtr(y), cols);
    // Beyond either end the last window stands again.
    for (int i = 0; i < kPlanes; ++i) {
        float* plane = windows.Plane(i);
        plane[-1] = plane[0];
        plane[cols] = plane[cols - 1];
    }
}

// Eight pixels as the windows at column x would have them.
Color8 Pull(const Color8& own, const PlanarRow& windows, int x, const Tables& tables) {
    const Color8 mean = windows.At(kMean, x), apart = own - mean;
    const Color8 distance = apart * apart / windows.At(kVariance, x);
    const Float8 strictness = LoadFloat8(windows.Plane(kStrictness) + x);
    // A distance of 1 at strictness 1 gives 256.375 and thus entry 256, a weight of about 0.37 for
    // the mean; large distances end at entry 2047.
    const Float8 step = (distance.g + distance.r + distance.b) * 255.875f * strictness + 0.5f;
    const Int8 entry = ToInt8(Max8(Min8(step, AllFloat8(2047)), Float8{}));
    const Float8 weight = Gather8(tables.weight, entry, ~Int8{});
    return own * (1 - weight) + mean * weight;
}

}  // namespace

void NDCR(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
          const PresentFrames* frames, const FPixmapTemplate<FPixelClassFlt32Mono>* gains) {
    static const Tables tables;
    const int cols = source.GetCols(), rows = source.GetRows();
    // Measuring the windows of row y - 1 reads pixels of row y - 2, hence the padding of 2.
    ForStrips(source, 2, [&](const PaddedPlanes& planes, int first, int last) {
        RowRing ring(kPlanes, cols);
        auto measure = [&](PlanarRow& windows, int y) {
            Measure(windows, planes, cols, y, gains ? nullptr : frames, gains, tables);
        };
        for (int y = first; y <= last; ++y) {
            const int top = std::max(y - 1, 0), bottom = std::min(y + 1, rows - 1);
            const PlanarRow* around[3];
            for (int i = top; i <= bottom; ++i) around[i - top] = &ring.Get(i, measure);
            for (int x = 0; x < cols; x += 8) {
                const Color8 own = {LoadFloat8(planes.Row(0, y) + x), LoadFloat8(planes.Row(1, y) + x),
                                    LoadFloat8(planes.Row(2, y) + x)};
                Color8 result = own;
                for (int i = top; i <= bottom; ++i) {
                    // A window at an edge of the picture holds the pixels there twice.
                    const int times = 1 + (i == y && y == 0) + (i == y && y == rows - 1);
                    for (int dx = -1; dx <= 1; ++dx) {
                        const Color8 pulled = Pull(own, *around[i - top], x + dx, tables);
                        // Order matters here: each step halves what came before, so the last
                        // window holds half of the result, the one before it a quarter, and the
                        // starting value 1 / 512 after nine steps.
                        for (int k = 0; k < times; ++k) result = pulled * AllFloat8(0.5f) + result * AllFloat8(0.5f);
                    }
                }
                StoreColor8(target.GetRowPtr(y) + x, result, std::min(8, cols - x));
            }
        }
    });
}
