#pragma once

#include <algorithm>
#include <array>
#include <cfloat>
#include <limits>
#include <optional>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/Lanes.h"
#include "Library/lib_Util/Src/FRect.h"

// Looks around a pixel of the blue plane for one whose surroundings are most like its own, up to ten rows and columns
// away. A copy of the plane, with not-a-number outside the picture: what reaches there is like nothing.
class SearchWindow {
public:
    // A pixel of the surroundings, relative to the one in the middle. One of weight 0 doesn't count.
    struct Neighbour {
        int x, y;
        float weight;
    };

    SearchWindow(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, int x, int y) {
        for (auto& row : m_aSamples) std::ranges::fill(row, std::numeric_limits<float>::quiet_NaN());
        int left = std::max(x - kMiddle, 0), right = std::min(x + kMiddle, plane.GetCols() - 1);
        int top = std::max(y - kMiddle, 0), bottom = std::min(y + kMiddle + 1, plane.GetRows() - 1);
        for (int row = top; row <= bottom; ++row)
            std::copy_n(&plane.PixelAt(left, row)->v, right - left + 1, At(left - x, row - y));
    }

    // Where it lies, relative to the middle. Of equal ones it is the first, row by row. `counts(x, y)` can leave out
    // candidates.
    template <size_t Count, class Counts>
    std::optional<FPoint> FindMatch(const std::array<Neighbour, Count>& around, const Counts& counts) {
        std::optional<FPoint> match;
        float best = FLT_MAX;
        for (int y = -kReach; y <= kReach; ++y) {
            for (int x = -kReach; x <= kReach; x += 8) {
                Float8 costs{};
                for (const Neighbour& neighbour : around) {
                    Float8 difference =
                        LoadFloat8(At(x + neighbour.x, y + neighbour.y)) - *At(neighbour.x, neighbour.y);
                    costs += neighbour.weight * (difference * difference);
                }
                if (!Any8(costs < best)) continue;
                for (int i = 0; i < 8; ++i) {
                    if (!(costs[i] < best) || !counts(x + i, y)) continue;
                    best = costs[i];
                    match = FPoint(x + i, y);
                }
            }
        }
        return match;
    }

private:
    static constexpr int kReach = 10, kMiddle = kReach + 1;  // the surroundings of the farthest reach one further
    // Surroundings may reach two rows down. Vectors reach beyond the last column.
    static constexpr int kRows = 2 * kMiddle + 2, kCols = 32;
    float* At(int x, int y) { return &m_aSamples[y + kMiddle][x + kMiddle]; }

    std::array<std::array<float, kCols>, kRows> m_aSamples;
};
