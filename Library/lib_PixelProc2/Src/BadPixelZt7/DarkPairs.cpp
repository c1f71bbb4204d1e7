#include "Library/lib_PixelProc2/Src/BadPixelZt7/DarkPairs.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <mutex>
#include <utility>
#include <vector>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/OrderStatistics.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

// A pixel and the one below it, among what lies around them.
class Pair {
public:
    // `at` is the upper one, `line` the way to the lower one.
    Pair(const float* at, ptrdiff_t line) : m_pAt(at), m_llLine(line) {}

    // Whether all but one of the pixels around either are brighter.
    bool IsDarkAmongMany(const NoiseModel& noise, float threshold) const {
        for (int dy : {0, 1}) {
            const float own = At(0, dy), tolerance = threshold * noise.Deviation(own);
            int others = 0;
            for (int y = dy - 5; y <= dy + 5; ++y) {
                for (int x = -5; x <= 5; ++x) others += (x != 0 || (y != 0 && y != 1)) && !(At(x, y) - own > tolerance);
                if (others > 1) return false;
            }
        }
        return true;
    }

    // The upper or the lower pixel, made from those across it in the direction that varies less.
    float Fill(int dy) const {
        float block[9];
        short count = 0;
        for (int y = dy - 1; y <= dy + 1; ++y)
            for (int x = -1; x <= 1; ++x) block[count++] = At(x, y);

        float down = Bend(2, 0, 0, 1) + Bend(-2, 0, 0, 1), across = Bend(0, -2, 1, 0) + Bend(0, 2, 1, 0);
        float filled = std::fabs(across) >= std::fabs(down) ? (At(0, dy - 2) + At(0, dy + 2)) * 0.5f
                                                            : (At(-2, dy) + At(2, dy)) * 0.5f;
        return std::min(filled, FindThirdMax(block, count));
    }

private:
    float At(int x, int y) const { return m_pAt[y * m_llLine + x]; }
    // How far a pixel lies off the line between its neighbours on either side.
    float Bend(int x, int y, int stepX, int stepY) const {
        return 2 * At(x, y) - At(x - stepX, y - stepY) - At(x + stepX, y + stepY);
    }

    const float* m_pAt;
    ptrdiff_t m_llLine;
};

}  // namespace

void DarkPixelPairOffsetBlueZt7(Plane& plane, std::span<const FBadPixelLumaZt7> defects,
                                const DefectSelection& selection, const FCamdata& data, const SensorProfile& profile,
                                uint32_t cameraType) {
    const bool newest = cameraType == profile.cameraTypes[0];
    std::span<const float> gains =
        GetVectorFromCamfile<float>(newest ? profile.sensorGainFull : "SensorAdjustmentGainFact", data, 3);
    if (gains.empty()) return;
    DefectMap unsound(plane);
    MarkDefects(plane, defects, selection, [&](const FBadPixelLumaZt7& defect, int x, int y) {
        if (defect.PixelKind() < FBadPixelLumaZt7::DarkPair) unsound.Set(x, y);
    });
    MarkDefects(plane, defects, selection, [&](const FBadPixelLumaZt7& defect, int x, int y) {
        if (defect.PixelKind() != FBadPixelLumaZt7::DarkPair || defect.NeighbourMask() == 0) return;
        float brightest = -FLT_MAX;
        for (int row = y - 1; row <= y + 1; ++row)
            for (int col = x - 1; col <= x + 1; ++col)
                brightest = std::max(brightest, unsound.At(col, row) ? 0 : plane.PixelAt(col, row)->v);
        FPixelClassFlt32Mono& pixel = *plane.PixelAt(x, y);
        pixel = std::min(brightest, pixel + static_cast<float>(defect.DarkPairOffset()) * gains[2]);
    });
}

void DespeckleDarkPairsBlueZt7(Plane& plane, const NoiseModel& noise, float threshold, float least) {
    FHiResTimer timer;
    timer.Start();
    const int cols = plane.GetCols(), rows = plane.GetRows();
    const ptrdiff_t line = plane.GetBytesPerLine() / static_cast<ptrdiff_t>(sizeof(float));
    if (cols < 6) return;  // the lanes would see what lies behind the plane
    // Pairs are few, and each is judged by the plane as it was.
    std::vector<std::pair<FPixelClassFlt32Mono*, float>> fills;
    std::mutex lock;
    auto searchRow = [&](int y) {
        for (int x = 2; x < cols - 2; x += 8) {  // behind the end of a row the lanes see the next one
            const float* at = &plane.PixelAt(x, y)->v;
            const Float8 upper = LoadFloat8(at), lower = LoadFloat8(at + line);
            Float8 around = Min8(LoadFloat8(at - line), LoadFloat8(at + 2 * line));
            for (int dy = -1; dy <= 2; ++dy)
                for (int dx : {-1, 1}) around = Min8(around, LoadFloat8(at + dy * line + dx));
            Int8 dark = (around - upper > least) & (around - lower > least);
            if (!Any8(dark)) continue;
            const Float8 noiseOfUpper = Sqrt8(noise.Variance(Abs8(upper))),
                         noiseOfLower = Sqrt8(noise.Variance(Abs8(lower)));
            dark &= (around - upper > threshold * noiseOfUpper) & (around - lower > threshold * noiseOfLower) &
                    (Abs8(upper - lower) < 3 * noiseOfUpper);
            if (!Any8(dark)) continue;
            for (int i = 0; i < std::min(8, cols - 2 - x); ++i) {
                if (dark[i] == 0) continue;
                Pair pair(at + i, line);
                bool hasWindows = x + i >= 5 && x + i < cols - 5 && y >= 5 && y < rows - 6;
                if (hasWindows && !pair.IsDarkAmongMany(noise, threshold)) continue;
                std::lock_guard guard(lock);
                for (int dy : {0, 1}) fills.emplace_back(plane.PixelAt(x + i, y + dy), pair.Fill(dy));
            }
        }
    };
    // Upper pixels lie in even rows, the last ones four rows before the end.
    ForRowBands(static_cast<uint32_t>(std::max(rows / 2 - 2, 0)), NumSysCores(), [&](int first, int last) {
        for (int i = first; i <= last; ++i) searchRow(2 * i + 2);
    });
    for (auto [pixel, value] : fills) *pixel = value;
    FDebugPrintf("DespeckleDarkPairsBlueZt7() Time: %gs\n", timer.Elapsed());
}

}  // namespace FPixelProc2
