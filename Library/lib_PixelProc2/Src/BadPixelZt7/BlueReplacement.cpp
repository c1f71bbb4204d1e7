/*
 * Repairs listed defects of a blue plane in two passes that share a map of marks. The first fills
 * the map and then averages one of two opposite pairs of neighbours; the second averages what the
 * map leaves usable around the remaining defects. Both turn to FindMatch() where the neighbours
 * deviate too much from their mean. Results go straight into the plane, so later defects are
 * computed from earlier repairs, and with a map the first pass has to run before the second.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueReplacement.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/Neighbours.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/SearchWindow.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;
using Marks = FPixmapTemplate<FPixelClass8Mono>;
constexpr uint8_t kSound = 0, kRepaired = 1, kDefect = 2;  // in the map

// From where on surroundings count as textured: their mean deviation as a part of their mean.
constexpr float kEdgeThreshold = 0.05f, kEdgeThresholdOfFew = 0.025f;

// Without a map every pixel counts as sound, so averages and searches then leave out no defect.
uint8_t MarkAt(const Marks* marks, int x, int y) { return marks ? marks->PixelAt(x, y)->v : kSound; }

// Where a search around the pixel stays inside the plane.
bool HasWindow(const Plane& plane, FPoint at) {
    // With 100 columns x may run from 11 to 88; defects nearer to the border keep their value in
    // both passes.
    constexpr int kMargin = 11;
    return at.GetX() >= kMargin && at.GetX() < plane.GetCols() - kMargin && at.GetY() >= kMargin &&
           at.GetY() < plane.GetRows() - kMargin;
}

// The value of the pixel nearby whose surroundings match best; defects don't count.
float FindMatch(const Plane& plane, const Marks* marks, int x, int y, const std::array<float, 8>& weights, float none) {
    std::array<SearchWindow::Neighbour, 8> around;
    for (size_t i = 0; i < around.size(); ++i)
        around[i] = {Neighbours::kOffsets[i].x, Neighbours::kOffsets[i].y, weights[i]};
    auto match = SearchWindow(plane, x, y).FindMatch(around, [&](int dx, int dy) {
        // The pixel itself would match its own surroundings exactly, so it has to be left out.
        // Repaired pixels may be chosen, those still marked as defects may not.
        return (dx != 0 || dy != 0) && MarkAt(marks, x + dx, y + dy) != kDefect;
    });
    return match ? plane.PixelAt(x + match->GetX(), y + match->GetY())->v : none;
}

}  // namespace

void BadPixelDirectionalCorrectionSingleBlueZt7(Plane& plane, std::span<const FBadPixelLumaZt7> defects,
                                                const DefectSelection& selection, const Marks* marks) {
    if (!marks) return;
    MarkDefects(plane, defects, selection, [&](const FBadPixelLumaZt7& defect, int x, int y) {
        *marks->PixelAt(x, y) = defect.PixelKind() < FBadPixelLumaZt7::DarkPair ? kDefect : kSound;
    });

    int replaced = 0, searched = 0;
    for (size_t i = 0; i < defects.size(); ++i) {
        const FBadPixelLumaZt7& defect = defects[i];
        FPoint at = selection.Place(defect);
        if (!HasWindow(plane, at) || selection.Mask(i, defect.NeighbourMask()) != 255 ||
            defect.PixelKind() != FBadPixelLumaZt7::Ordinary || defect.DefectClass() < selection.badness)
            continue;
        int x = at.GetX(), y = at.GetY();
        const Neighbours n(plane, x, y);
        float value = n.AlongRows() < n.AlongColumns() ? (n[Neighbours::W] + n[Neighbours::E]) / 2
                                                       : (n[Neighbours::N] + n[Neighbours::S]) / 2;
        float mean = 0, deviation = 0;
        for (float neighbour : n) mean += neighbour;
        mean *= 0.125f;
        for (float neighbour : n) deviation += std::fabs(mean - neighbour);
        // Four neighbours of 90 and four of 110 have a mean of 100 and a mean deviation of 10; 0.1
        // is above the threshold, so a search follows. If all are zero, 0 / 0 gives NaN, the
        // comparison fails and the average stays.
        if (deviation * 0.125f / mean > kEdgeThreshold) {
            value = FindMatch(plane, marks, x, y, {1, 1, 1, 1, 1, 1, 1, 1}, value);
            ++searched;
        }
        *plane.PixelAt(x, y) = value;
        *marks->PixelAt(x, y) = kRepaired;
        ++replaced;
    }
    FDebugPrintf("BadPixelDirectionalCorrectionSingleBlueZt7: bpCount %d, bpRepCount %d; bpEdgeThr %g\n", replaced,
                 searched, kEdgeThreshold);
}

void ReplaceBadPixelsBlueZt7(Plane& plane, std::span<const FBadPixelLumaZt7> defects, const DefectSelection& selection,
                             const Marks* marks) {
    for (size_t i = 0; i < defects.size(); ++i) {
        const FBadPixelLumaZt7& defect = defects[i];
        FPoint at = selection.Place(defect);
        uint32_t mask = selection.Mask(i, defect.NeighbourMask());
        // The mask decides just whether this pass takes the defect; which neighbours count is read
        // from the map below.
        if (!HasWindow(plane, at) || mask == 0 || mask == 255 || defect.PixelKind() >= FBadPixelLumaZt7::DarkPair ||
            defect.DefectClass() < selection.badness)
            continue;
        int x = at.GetX(), y = at.GetY();
        if (MarkAt(marks, x, y) == kRepaired) continue;

        const Neighbours n(plane, x, y);
        std::array<float, 8> weights;
        float count = 0, sum = 0, low = FLT_MAX, high = -FLT_MAX, deviation = 0;
        for (size_t k = 0; k < n.size(); ++k) {
            weights[k] = MarkAt(marks, x + Neighbours::kOffsets[k].x, y + Neighbours::kOffsets[k].y) != kDefect;
            if (weights[k] == 0) continue;
            count += 1;
            sum += n[k];
            low = std::min(low, n[k]);
            high = std::max(high, n[k]);
        }
        // The extremes drop out while something remains: 10, 20, 30 and 90 give (150 - 10 - 90) /
        // 2 = 25, but 10 and 20 alone give 15.
        float value = count > 2 ? (sum - low - high) / (count - 2) : sum / count;
        // If all neighbours are defects, 0 / 0 gives NaN and the pixel keeps its value; the mean
        // is NaN too, which rules out the search below.
        if (!std::isfinite(value)) value = *plane.PixelAt(x, y);
        float mean = sum / count;
        for (size_t k = 0; k < n.size(); ++k) deviation += weights[k] * std::fabs(mean - n[k]);
        if (deviation / count / mean > kEdgeThresholdOfFew) value = FindMatch(plane, marks, x, y, weights, value);
        *plane.PixelAt(x, y) = value;
        // From here on the pixel counts as a usable neighbour for defects further down the list,
        // and a second entry for the same place is skipped.
        if (marks) *marks->PixelAt(x, y) = kRepaired;
    }
}

}  // namespace FPixelProc2
