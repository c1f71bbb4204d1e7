/*
 * Counts the bright samples of every other row in parallel, then goes down these rows in order and
 * keeps for each odd column how many dark pixels beside highlights follow one another. The third
 * in a run repairs itself and the two before it, later ones just themselves. The second pass has
 * to stay sequential, since runs carry over from row to row.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/HighlightBlueMismatch.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace FPixelProc2 {

void HighlightBlueMismatch(FPixmapTemplate<FPixelClassFlt32Mono>& plane, uint32_t cameraType, const FRect& area) {
    const float bright = cameraType == 22 ? 13995 : 14295;
    constexpr float kDarkest = 2000;  // below the pixels above and below

    // Only odd rows and columns are affected, two columns inside the plane.
    const int left = std::max(2 * area.GetLeft() + 1, 3), right = std::min(2 * area.GetRight(), plane.GetCols() - 2);
    // Keeps a row above and below inside the plane: an area from 0 starts at row 1.
    const int top = std::max(2 * area.GetTop() + 1, 1), bottom = std::min(2 * area.GetBottom(), plane.GetRows() - 1);
    if (top >= bottom) return;

    // Most rows have no highlights. Repairs change only rows that were looked at before.
    std::vector<int> highlights(static_cast<size_t>(bottom));
    // `last` is included. Bands write separate entries of `highlights`, so they need no lock.
    ForRowBands(static_cast<uint32_t>(bottom - top + 1) / 2, NumSysCores(), [&](int first, int last) {
        for (int y = top + 2 * first; y <= top + 2 * last; y += 2) {
            const float* row = &plane.PixelAt(0, y)->v;
            int count = 0;
            for (int x = 0; x < plane.GetCols(); ++x) count += row[x] > bright;
            highlights[static_cast<size_t>(y)] = count;
        }
    });

    std::vector<int> hits(static_cast<size_t>(plane.GetCols()));  // one below the other, for each column
    for (int y = top; y < bottom; y += 2) {
        if (highlights[static_cast<size_t>(y)] == 0) {
            // After another row without highlights the runs are 0 already.
            if (y > top && highlights[static_cast<size_t>(y - 2)] > 0) std::ranges::fill(hits, 0);
            continue;
        }

        const float* row = &plane.PixelAt(0, y)->v;
        auto at = [&](int x, int up) -> float& { return plane.PixelAt(x, y - up)->v; };
        auto fill = [&](int x, int up) { at(x, up) = (at(x, up + 1) + at(x, up - 1)) * 0.5f; };
        for (int x = left; x < right; x += 2) {
            int& run = hits[static_cast<size_t>(x)];
            if (!(row[x - 2] > bright || row[x - 1] > bright)) {
                run = 0;
                continue;
            }
            float v = row[x], above = at(x, 1), below = at(x, -1);
            // With 5000 above and 5200 below, 4000 is a hit, but 3000 lies 2100 below their mean
            // and isn't.
            bool hit = row[x + 2] < bright && above < bright && below < bright && above > v && below > v &&
                       (above + below) * 0.5f - v < kDarkest;
            run = hit ? run + 1 : 0;
            // Fills read even rows, which are never written, so their order doesn't matter.
            if (run == 3) fill(x, 4), fill(x, 2);
            if (run >= 3) fill(x, 0);
        }
    }
}

}  // namespace FPixelProc2
