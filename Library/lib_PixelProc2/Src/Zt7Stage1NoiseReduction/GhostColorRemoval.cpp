/*
 * Lowers the saturation of pixels by how densely the ghost map is filled around them. Both entry
 * points go through Remove, which builds one density grid from the map and then works on bands of
 * rows in parallel: an interpolator per row tells the share of ghosts at each pixel, and the pixel
 * is changed in HSV. The grid is complete before the bands start and they only read it, so they
 * share it without locks.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/GhostColorRemoval.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/HsvConversion.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"

using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;

namespace {

// How many ghosts there are around each of those places: the mean of 13 x 13 samples, 1 where all are ghosts.
class GhostDensity {
public:
    // Cell 0 of either direction is never filled, as readers begin at cell 1; the two extra cells
    // leave room for the right and lower neighbours that interpolation reads.
    explicit GhostDensity(const FPixmapTemplate<FPixelClass8Mono>& map)
        : m_iCols(map.GetCols() / kGhostColStep + 2),
          m_iRows(map.GetRows() / kGhostRowStep + 2),
          m_aiSums(static_cast<size_t>(m_iCols) * static_cast<size_t>(m_iRows)) {
        auto place = [](int cell, int step, int size) { return std::min(std::max(cell, 1) * step, size - 1); };
        std::vector<int> columnSums(static_cast<size_t>(m_iCols) + 2 * kReach);
        for (int row = 1; row < m_iRows; ++row) {
            std::fill(columnSums.begin(), columnSums.end(), 0);
            for (int k = -kReach; k <= kReach; ++k) {
                const FPixelClass8Mono* samples = map.GetRowPtr(place(row + k, kGhostRowStep, map.GetRows()));
                for (int i = 0; i < m_iCols + 2 * kReach; ++i)
                    columnSums[static_cast<size_t>(i)] += samples[place(i - kReach, kGhostColStep, map.GetCols())];
            }
            for (int col = 1; col < m_iCols; ++col) {
                // Entry i of columnSums belongs to cell i - kReach, so the 13 entries from col on
                // cover the cells col - 6 to col + 6.
                const int* around = columnSums.data() + col;
                const int sum = std::accumulate(around, around + 2 * kReach + 1, 0);
                m_aiSums[Index(row, col)] = sum;
                m_bAny = m_bAny || sum > 0;
            }
        }
    }
    bool HasGhosts() const { return m_bAny; }

    // Between the places, for pixels of one row of the map.
    class Row {
    public:
        Row(const GhostDensity& density, float y) : m_Density(density), m_fY(y) {
            m_iCell = std::clamp(static_cast<int>(y / kGhostRowStep), 1, density.m_iRows - 2);
            const int nearest = static_cast<int>(std::floor(y + 0.5));
            m_fBelow = static_cast<float>(nearest - m_iCell * kGhostRowStep) / kGhostRowStep;
            m_fAbove = static_cast<float>((m_iCell + 1) * kGhostRowStep - nearest) / kGhostRowStep;
        }
        float At(float x) const {
            const int cell = std::clamp(static_cast<int>(x / kGhostColStep), 1, m_Density.m_iCols - 2);
            const int nearest = static_cast<int>(std::floor(x + 0.5));
            // The two parts add up to 1: at x = 36 the cell is 2, right is 4 / 16 and left is 12 /
            // 16.
            const float right = static_cast<float>(nearest - cell * kGhostColStep) / kGhostColStep;
            const float left = static_cast<float>((cell + 1) * kGhostColStep - nearest) / kGhostColStep;
            auto across = [&](int row) {
                const int* sums = &m_Density.m_aiSums[m_Density.Index(row, cell)];
                // Before the first place there is nothing to the left to mix with, and right would
                // be negative, so the first sum stands alone.
                return x < static_cast<float>(kGhostColStep)
                           ? static_cast<float>(sums[0])
                           : right * static_cast<float>(sums[1]) + left * static_cast<float>(sums[0]);
            };
            const float top = across(m_iCell);
            return (m_fY < kGhostRowStep ? top : top * m_fAbove + across(m_iCell + 1) * m_fBelow) / kAllGhosts;
        }

    private:
        const GhostDensity& m_Density;
        float m_fY;
        int m_iCell;
        float m_fAbove, m_fBelow;
    };

private:
    static constexpr int kReach = 6;
    static constexpr float kAllGhosts = 169 * 255;
    size_t Index(int row, int col) const {
        return static_cast<size_t>(row) * static_cast<size_t>(m_iCols) + static_cast<size_t>(col);
    }

    int m_iCols;
    int m_iRows;
    std::vector<int> m_aiSums;
    bool m_bAny = false;
};

// How much a hue suffers: full strength is 1, for green.
float CastAt(float hue) {
    constexpr struct {
        float hue, strength;
    } kHues[] = {{0, 0.5f},       {0.16666667f, 0.75f}, {0.33333334f, 1}, {0.5f, 0.25f},
                 {0.6666667f, 0}, {0.8333333f, 0},      {1, 0.5f}};
    // Each centre's weight falls to 0 at the next one, a sixth away, which makes this a linear
    // interpolation: hue 0.25 lies midway between the strengths 0.75 and 1 and gives 0.875.
    float sum = 0, weightSum = 0;
    for (const auto& [center, strength] : kHues) {
        float weight = 1 - std::min(1.f, 6 * std::abs(hue - center));
        sum += strength * weight;
        weightSum += weight;
    }
    return sum / (weightSum == 0 ? 1 : weightSum);
}

void Remove(const Picture& picture, const DevelopJob& job, const Zt7Stage1ProcParams& params, bool window) {
    if (!WantsGhostColorRemoval(job, params)) return;
    const GhostDensity density(*params.m_pGhostMap);
    if (!density.HasGhosts()) return;

    // Where a row or column of the picture lies in the map.
    auto place = [window](int at, int start, int size, int mapSize) {
        const auto map = static_cast<float>(mapSize);
        // In a window, position plus offset is the place in the map and the picture's size doesn't
        // matter; otherwise the position is scaled: row 300 of 1000 lies at 600 in a map of 2000
        // rows.
        return window ? std::clamp(static_cast<float>(at + start), 0.f, map)
                      : static_cast<float>(at) * (map / static_cast<float>(size));
    };
    const FPixmapTemplate<FPixelClass8Mono>& map = *params.m_pGhostMap;
    const FRect& area = job.m_Geometry.m_rcHalfWindow;
    const FColorFloat32 gains(job.m_Capture.m_cfWBGains);
    const int cols = picture.GetCols(), rows = picture.GetRows();
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            const GhostDensity::Row ghosts(density, place(y, area.GetTop(), rows, map.GetRows()));
            FPixelClassFlt32RGB* row = picture.GetRowPtr(y);
            for (int x = 0; x < cols; ++x) {
                const float part = ghosts.At(place(x, area.GetLeft(), cols, map.GetCols()));
                if (!(part > 0)) continue;
                // The hue is judged on colours multiplied by the gains; the same gains are divided
                // out again afterwards, so the picture keeps its scale.
                FColorFloat32 hsv = RGB2HSV(FColorFloat32(row[x]) * gains);
                // With part 0.5 and full strength, half the saturation stays whole and half falls
                // to a fifth: 0.5 + 0.1 = 0.6 of it.
                hsv.g = (1 - part) * hsv.g + Exp(-kGhostCast * CastAt(hsv.r)) * (hsv.g * part);
                const FColorFloat32 color = HSV2RGB(hsv) / gains;
                // Where the way there and back yields no finite number, the pixel keeps its old
                // value.
                if (IsFinite(color)) row[x] = color;
            }
        }
    });
}

}  // namespace

void Zt7GhostColorRemovalStage1(const Picture& picture, const DevelopJob& job, const Zt7Stage1ProcParams& params) {
    Remove(picture, job, params, job.m_Settings.IsWindow());
}

void Zt7GhostColorRemovalQuickDis(const Picture& picture, const DevelopJob& job, const Zt7Stage1ProcParams& params) {
    Remove(picture, job, params, false);
}
