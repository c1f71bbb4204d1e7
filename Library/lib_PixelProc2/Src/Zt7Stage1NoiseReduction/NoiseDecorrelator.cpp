#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoiseDecorrelator.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/PaddedPlanes.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/RowRing.h"

using namespace FPixelProc2;

namespace {

struct Tables {
    float weight[2048];       // by the distance from the mean
    float strictness[14385];  // by the brightness of the mean: how much a distance counts

    Tables() {
        int i = 0;
        for (float& w : weight) w = Exp(static_cast<float>(i++) * -0.0039081583f);
        i = 0;
        for (float& s : strictness) s = Power(static_cast<float>(i++) * 6.812652e-5f + 0.02f, 1.2f);
    }
};

// The windows around the pixels of a row, a plane for each of their properties, with room beside the columns.
struct Windows {
    std::vector<float> mean[3], variance[3], strictness;

    explicit Windows(int cols) : strictness(static_cast<size_t>(cols + 24)) {
        for (int c = 0; c < 3; ++c) mean[c] = variance[c] = strictness;
    }
};
constexpr int kLeft = 8;  // the place of column 0

void Measure(Windows& windows, const PaddedPlanes& planes, int cols, int y, const PresentFrames* frames,
             const Tables& tables) {
    const NoiseModelOf<double>* const noise[3] = {&kChromaNoise.r, &kChromaNoise.g, &kChromaNoise.b};
    for (int x = 0; x < cols; x += 4) {
        const int at = kLeft + x;
        Double4 brightness{};
        for (int c = 0; c < 3; ++c) {
            Double4 mean{};
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) mean += ToDouble4(LoadFloat4(planes.Row(c, y + dy) + x + dx));
            mean /= 9;
            brightness += mean;
            Double4 variance = noise[c]->c0 + noise[c]->c1 * mean + noise[c]->c2 * mean * mean;
            StoreSamples(&windows.mean[c][at], ToFloat4(mean));
            StoreSamples(&windows.variance[c][at], ToFloat4(variance < 0 ? -variance : variance));
        }
        const Int4 level = ToInt4(Limit(RoundHalfUp(brightness / 3), 0, 14384));
        for (int i = 0; i < 4; ++i) windows.strictness[static_cast<size_t>(at + i)] = tables.strictness[level[i]];
    }
    for (int x = 0; frames && x < cols; x += 8) {
        const int at = kLeft + x;
        auto &mean = windows.mean, &variance = windows.variance;
        const Color8 v = CalculateNoiseVar(
            {LoadFloat8(&mean[0][at]), LoadFloat8(&mean[1][at]), LoadFloat8(&mean[2][at])}, kComposedNoise, *frames);
        StoreFloat8(&variance[0][at], v.r);
        StoreFloat8(&variance[1][at], v.g);
        StoreFloat8(&variance[2][at], v.b);
    }
    auto repeatEnds = [cols](std::vector<float>& plane) {
        plane[kLeft - 1] = plane[kLeft];
        plane[static_cast<size_t>(kLeft + cols)] = plane[static_cast<size_t>(kLeft + cols - 1)];
    };
    for (int c = 0; c < 3; ++c) repeatEnds(windows.mean[c]), repeatEnds(windows.variance[c]);
    repeatEnds(windows.strictness);
}

}  // namespace

void NDCR(const FPixmapTemplate<FPixelClassFlt32RGB>& target, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
          const PresentFrames* frames) {
    static const Tables tables;
    const int cols = source.GetCols(), rows = source.GetRows();
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        const PaddedPlanes planes(source, first, last, 1, 2);
        RowRing<Windows, 3> ring{Windows(cols)};
        auto measure = [&](Windows& windows, int y) { Measure(windows, planes, cols, y, frames, tables); };
        for (int y = first; y <= last; ++y) {
            const int top = std::max(y - 1, 0), bottom = std::min(y + 1, rows - 1);
            const Windows* around[3];
            for (int i = top; i <= bottom; ++i) around[i - top] = &ring.Get(i, measure);
            for (int x = 0; x < cols; x += 8) {
                const Color8 own = {LoadFloat8(planes.Row(0, y) + x), LoadFloat8(planes.Row(1, y) + x),
                                    LoadFloat8(planes.Row(2, y) + x)};
                Color8 result = own;
                for (int i = top; i <= bottom; ++i) {
                    // A window at an edge of the picture holds the pixels there twice.
                    const int times = 1 + (i == y && y == 0) + (i == y && y == rows - 1);
                    for (int dx = -1; dx <= 1; ++dx) {
                        const Windows& windows = *around[i - top];
                        const auto at = static_cast<size_t>(kLeft + x + dx);
                        auto load = [at](const std::vector<float>(&plane)[3]) {
                            return Color8{LoadFloat8(&plane[0][at]), LoadFloat8(&plane[1][at]),
                                          LoadFloat8(&plane[2][at])};
                        };
                        const Color8 mean = load(windows.mean), apart = own - mean;
                        const Color8 distance = apart * apart / load(windows.variance);
                        const Float8 step =
                            (distance.g + distance.r + distance.b) * 255.875f * LoadFloat8(&windows.strictness[at]) +
                            0.5f;
                        const Float8 weight = Gather8(tables.weight, ToInt8(Min8(step, AllFloat8(2047))), ~Int8{});
                        const Color8 pulled = own * (1 - weight) + mean * weight;
                        for (int k = 0; k < times; ++k)
                            result =
                                ForChannels([](Float8 a, Float8 b) { return 0.5f * a + 0.5f * b; }, pulled, result);
                    }
                }
                StoreColor8(target.GetRowPtr(y) + x, result, std::min(8, cols - x));
            }
        }
    });
}
