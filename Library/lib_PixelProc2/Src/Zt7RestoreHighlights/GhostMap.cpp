/*
 * Flattens highlight pixels that stand among ghosts, and the four pixels beside each, into their
 * surroundings. FillGhostMap should come first, because the removal also takes pixels that have
 * only the kManyGhosts bit. Zt7GhostRemoval counts the candidates that have company and gives up
 * if there are too few. Otherwise it goes over the picture twice, neighbours before centres,
 * changing the samples in place while the map is only read.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/GhostMap.h"

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FRect.h"

using Map = FPixmapTemplate<FPixelClass8Mono>;

namespace {

constexpr int kCols = kHighlightPixelCols, kRows = kHighlightPixelRows;

// A highlight pixel that is no ghost itself still qualifies when at least 7 around it are.
bool IsCandidate(const Map& map, int x, int y) { return *map.PixelAt(x, y) & (kGhost | kManyGhosts); }

// A source counts the more, the more it is like the pixel.
template <class Samples>
void EstimateFrom(const Samples& samples, int x, int y, const FPoint (&sources)[3]) {
    // The pixel's own values only set the weights; they are not part of the mean.
    const typename Samples::Values own = samples.Read(x, y);
    typename Samples::Values sum = {};
    float weights = 0;
    for (const FPoint& source : sources) {
        const typename Samples::Values other = samples.Read(source.GetX(), source.GetY());
        float difference = 0;
        for (int c = 0; c < Samples::kCount; ++c) difference += (own[c] - other[c]) * (own[c] - other[c]);
        // The 1 keeps equal values from dividing by zero. With one channel, 10 estimated from 10,
        // 11 and 13 gets weights 1, 0.5 and 0.1 and becomes 16.8 / 1.6 = 10.5.
        const float weight = 1 / (1 + difference);
        weights += weight;
        for (int c = 0; c < Samples::kCount; ++c) sum[c] += weight * other[c];
    }
    for (float& value : sum) value /= weights;
    samples.Write(x, y, sum);
}

// The sources are the diagonal pixels and one two steps out. None of them is written here and none
// is the highlight pixel, so the order of the four calls does not matter and the ghost's own light
// stays out.
template <class Samples>
void PullDownNeighbours(const Samples& samples, int x, int y) {
    EstimateFrom(samples, x, y - 1, {{x - 1, y - 1}, {x + 1, y - 1}, {x, y - 2}});
    EstimateFrom(samples, x - 1, y, {{x - 1, y - 1}, {x - 1, y + 1}, {x - 2, y}});
    EstimateFrom(samples, x + 1, y, {{x + 1, y - 1}, {x + 1, y + 1}, {x + 2, y}});
    EstimateFrom(samples, x, y + 1, {{x - 1, y + 1}, {x + 1, y + 1}, {x, y + 2}});
}

// Takes the pixel down to the mean of two neighbours, along the direction in which less happens.
template <class Samples>
void PullDown(const Samples& samples, int x, int y) {
    // Without a blue plane the first two values alone choose the direction, though all of them are
    // pulled down.
    constexpr int kCompared = Samples::kHasBluePlane ? Samples::kCount : 2;
    using Values = typename Samples::Values;
    const Values left = samples.Read(x - 1, y), right = samples.Read(x + 1, y);
    const Values above = samples.Read(x, y - 1), below = samples.Read(x, y + 1);
    const Values corners[2][2] = {{samples.Read(x - 1, y - 1), samples.Read(x + 1, y - 1)},
                                  {samples.Read(x - 1, y + 1), samples.Read(x + 1, y + 1)}};
    float vertical = 0, horizontal = 0;
    auto add = [](float& energy, float a, float b) { energy += (a - b) * (a - b); };
    for (int c = 0; c < kCompared; ++c)
        for (int i = 0; i < 2; ++i) {
            add(vertical, left[c], corners[i][0][c]);
            add(vertical, right[c], corners[i][1][c]);
            add(horizontal, above[c], corners[0][i][c]);
            add(horizontal, below[c], corners[1][i][c]);
        }
    const Values &a = horizontal <= vertical ? left : above, &b = horizontal <= vertical ? right : below;
    Values values = samples.Read(x, y);
    // The minimum lets a value only sink: between neighbours of 100 and 120, 300 becomes 110 but
    // 90 stays.
    for (int c = 0; c < Samples::kCount; ++c) values[c] = std::min(values[c], (a[c] + b[c]) * 0.5f);
    samples.Write(x, y, values);
}

}  // namespace

// The cell in the middle counts too, so a reach of 4 looks at 3 x 9 = 27 cells.
int CountAround(const Map& map, int x, int y, int reach, int bits) {
    int count = 0;
    for (int j = y - reach * kRows; j <= y + reach * kRows; j += kRows)
        for (int i = x - kCols; i <= x + kCols; i += kCols) {
            const int col = std::clamp(i, 0, map.GetCols() - 1), row = std::clamp(j, 0, map.GetRows() - 1);
            count += (*map.PixelAt(col, row) & bits) != 0;
        }
    return count;
}

bool FillGhostMap(Map& map) {
    const int cols = map.GetCols(), rows = map.GetRows();
    bool many = false;
    for (int y = kRows; y <= rows - 5; y += kRows)
        for (int x = kCols; x <= cols - 2; x += kCols) {
            // Only kGhost is counted, which this loop leaves alone, so marks set on earlier cells
            // cannot change later counts.
            const int count = CountAround(map, x, y, 4, kGhost);
            FPixelClass8Mono& cell = *map.PixelAt(x, y);
            if (count >= 2) cell = cell | kSomeGhosts;
            if (count >= 7) cell = cell | kManyGhosts, many = true;
        }
    return many;
}

template <class Samples>
void Zt7GhostRemoval(const Samples& samples, const Map& map) {
    const int cols = map.GetCols(), rows = map.GetRows();
    // The margin is five rows of highlight pixels, 4 apart, which is the reach of the count below.
    // So no count here runs over the edge.
    constexpr int kMargin = 20, kLeast = 100, kCompany = 4;
    int candidates = 0, confirmed = 0;
    if (rows > 2 * kMargin && cols > 2 * kMargin) {
        for (int y = kMargin; y < rows - kMargin; y += kRows)
            for (int x = 2 * kCols; x < cols - kMargin; x += kCols) {
                if (!IsCandidate(map, x, y)) continue;
                ++candidates;
                // The 1 is the pixel itself: it needs at least 5 others.
                confirmed += CountAround(map, x, y, 5, kGhost | kManyGhosts) - 1 > kCompany;
            }
    }
    FDebugPrintf(
        "Zt7GhostRemoval: ghostCountOrig %d, ghostCount %d; ghostMin %d; ghostMinTemp %d; bEnableGhostFix %d, [uiRows "
        "%d, uiCols %d] \n",
        candidates, confirmed, kLeast, kCompany, confirmed >= kLeast, rows, cols);
    // Pictures too small for the margins end here as well, with 0 confirmed. Beyond this point
    // even candidates without company are corrected.
    if (confirmed < kLeast) return;

    // No candidate reads what another one writes.
    auto forCandidates = [&](auto&& correct) {
        ForRowBands(static_cast<uint32_t>((rows + kRows - 1) / kRows), NumSysCores(), [&](int first, int last) {
            // `last` is inclusive. The limits leave room for the samples two pixels away that
            // PullDownNeighbours reads.
            for (int y = std::max(first, 1) * kRows; y <= last * kRows; y += kRows)
                for (int x = kCols; x < cols - 2 && y < rows - 2; x += kCols)
                    if (IsCandidate(map, x, y)) correct(samples, x, y);
        });
    };
    // PullDown measures against the four neighbours, so these must have lost the ghost's light
    // before.
    forCandidates(PullDownNeighbours<Samples>);
    forCandidates(PullDown<Samples>);
}

// The template is defined here, so another kind of samples needs its own line.
template void Zt7GhostRemoval(const FullSamples&, const Map&);
template void Zt7GhostRemoval(const ChromaSamples&, const Map&);
