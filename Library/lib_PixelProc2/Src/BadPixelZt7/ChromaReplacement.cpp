/*
 * Replaces listed defects of a three-channel picture with colours estimated from their eight
 * neighbours. One entry point takes the defects whose neighbours are all usable, the other those
 * with some missing; both leave selection and writing to RepairSelected() and hand it the
 * calculation for one pixel. A pixel changes if its bad channels stand out from the neighbours or
 * if a repair of blue is forced. Results are written at once, so later defects in the list see
 * earlier repairs.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ChromaReplacement.h"

#include <algorithm>
#include <bit>
#include <cfloat>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/ColorCheck.h"
#include "Library/lib_PixelProc2/Src/BadPixelZt7/Neighbours.h"

namespace FPixelProc2 {

namespace {

struct Channel {
    uint32_t bit;  // in the code of bad channels
    float FColorFloat32::*value;
    NoiseModel ColorNoiseModel::*noise;
};
// The order has to stay red, green, blue, because the index into this table also serves as the
// channel number for Neighbours.
constexpr Channel kChannels[] = {{4, &FColorFloat32::r, &ColorNoiseModel::r},
                                 {2, &FColorFloat32::g, &ColorNoiseModel::g},
                                 {1, &FColorFloat32::b, &ColorNoiseModel::b}};
constexpr uint32_t kBlue = 1, kAll = 7;

// What the neighbours say about a pixel.
struct Surroundings {
    FColorFloat32 estimate, highest, lowest;
};

bool StandsOut(const FColorFloat32& pixel, const Surroundings& around, uint32_t bad, const ColorNoiseModel& noise,
               float factor) {
    // Only bad channels count, and their distances are summed. If red is 30 above the highest
    // neighbour and green 5 below it, that makes 25; with deviations of 4 each and a factor of 3
    // the tolerance is 24, so the pixel stands out.
    float above = 0, below = 0, tolerance = 0;
    for (auto [bit, value, model] : kChannels) {
        if (!(bad & bit)) continue;
        above += pixel.*value - around.highest.*value;
        below += around.lowest.*value - pixel.*value;
        tolerance += factor * (noise.*model).Deviation(pixel.*value);
    }
    return above >= tolerance || below >= tolerance;
}

// Bad channels lie as far from the good ones as they do in the estimate.
FColorFloat32 Rebuild(const FColorFloat32& pixel, const FColorFloat32& estimate, uint32_t bad) {
    // Without a good channel there is nothing to measure from, and the division below would be by
    // zero.
    if (bad == kAll) return estimate;
    FColorFloat32 rebuilt = pixel;
    for (const Channel& channel : kChannels) {
        if (!(bad & channel.bit)) continue;
        float sum = 0;
        for (const Channel& good : kChannels)
            if (!(bad & good.bit)) sum += pixel.*good.value + estimate.*channel.value - estimate.*good.value;
        // The mean over the good channels. With red 100, green 80 and an estimate of (90, 70, 50),
        // bad blue becomes (100 + 50 - 90 + 80 + 50 - 70) / 2 = 60.
        rebuilt.*channel.value = sum / static_cast<float>(3 - std::popcount(bad));
    }
    return rebuilt;
}

// Calls `repair(x, y, mask, bad channels)` for the selected defects; it answers the new pixel.
template <class Repair>
void RepairSelected(const FPixmapTemplate<FPixelClassFlt32RGB>& picture, std::span<const FBadPixelZt7> defects,
                    const DefectSelection& selection, const FPixmapTemplate<FPixelClass8Mono>* marks, bool isolated,
                    const Repair& repair) {
    for (size_t i = 0; i < defects.size(); ++i) {
        const FBadPixelZt7& defect = defects[i];
        FPoint at = selection.Place(defect);
        int x = at.GetX(), y = at.GetY();
        uint32_t mask = selection.Mask(i, defect.NeighbourMask());
        // A mask of 255 means that all eight neighbours are usable. `isolated` splits the list by
        // it, so that no defect is taken by both entry points under the same selection.
        if (mask == 0 || (mask == 255) != isolated || defect.DefectClass() < selection.badness) continue;
        // With 100 columns x runs from 2 to 98, which keeps the neighbours on both sides inside
        // the picture.
        if (x < 2 || x > picture.GetCols() - 2 || y < 2 || y > picture.GetRows() - 2) continue;
        if (marks && *marks->PixelAt(x, y)) continue;
        // A defect that names no channel counts as bad in all three.
        FColorFloat32 repaired = repair(x, y, mask, defect.ChannelCode() ? defect.ChannelCode() : kAll);
        if (IsFinite(repaired)) *picture.PixelAt(x, y) = repaired;
    }
}

// Channel by channel; a black `a` counts as none.
FColorFloat32 IsMax(const FColorFloat32& a, const FColorFloat32& b) {
    return a == FColorFloat32() ? b : FColorFloat32(std::max(a.r, b.r), std::max(a.g, b.g), std::max(a.b, b.b));
}
FColorFloat32 IsMin(const FColorFloat32& a, const FColorFloat32& b) {
    return a == FColorFloat32() ? b : FColorFloat32(std::min(a.r, b.r), std::min(a.g, b.g), std::min(a.b, b.b));
}

}  // namespace

void ReplaceBadPixelsSingleZt7(FPixmapTemplate<FPixelClassFlt32RGB>& picture, std::span<const FBadPixelZt7> defects,
                               const DefectSelection& selection, const FPixmapTemplate<FPixelClass8Mono>* marks,
                               const ColorNoiseModel& noise, const FColorMatrix& colors, bool forced,
                               uint32_t cameraType) {
    const ColorCheck check(colors);
    DefectSelection selected = selection;
    // Done on a copy, so the caller's selection stays. For this type the list is no longer thinned
    // out by the caller's `badness`.
    if (cameraType == 22) selected.badness = 0;
    RepairSelected(picture, defects, selected, marks, true, [&](int x, int y, uint32_t, uint32_t bad) {
        const FColorFloat32 pixel = *picture.PixelAt(x, y);
        Surroundings around;
        float alongRows = 0, alongColumns = 0;
        FColorFloat32 besides, aboveAndBelow;
        for (int c = 0; c < 3; ++c) {
            Neighbours n(picture, x, y, c);
            float FColorFloat32::*value = kChannels[c].value;
            // Summed over the channels, so that all three take their estimate from the same pair
            // of neighbours and the colour isn't mixed from two directions.
            alongRows += n.AlongRows();
            alongColumns += n.AlongColumns();
            besides.*value = (n[Neighbours::W] + n[Neighbours::E]) / 2;
            aboveAndBelow.*value = (n[Neighbours::N] + n[Neighbours::S]) / 2;
            around.highest.*value = *std::ranges::max_element(n);
            around.lowest.*value = *std::ranges::min_element(n);
        }
        around.estimate = alongRows < alongColumns ? besides : aboveAndBelow;
        // The tolerance is three times the deviation here, but once in ReplaceBadPixelsZt7(). A
        // forced repair skips this test, though only if blue is among the bad channels.
        if (!StandsOut(pixel, around, bad, noise, 3) && !(forced && bad & kBlue)) return pixel;

        std::array<FColorFloat32, 8> neighbours;
        for (size_t i = 0; i < neighbours.size(); ++i)
            neighbours[i] = *picture.PixelAt(x + Neighbours::kOffsets[i].x, y + Neighbours::kOffsets[i].y);
        return check.DoColorCheck(neighbours, Rebuild(pixel, around.estimate, bad));
    });
}

void ReplaceBadPixelsZt7(FPixmapTemplate<FPixelClassFlt32RGB>& picture, std::span<const FBadPixelZt7> defects,
                         const DefectSelection& selection, const FPixmapTemplate<FPixelClass8Mono>* marks,
                         const ColorNoiseModel& noise, bool forced) {
    RepairSelected(picture, defects, selection, marks, false, [&](int x, int y, uint32_t mask, uint32_t bad) {
        const FColorFloat32 pixel = *picture.PixelAt(x, y);
        // The bounds start at the opposite ends, so the first usable neighbour replaces them in
        // each channel.
        Surroundings around{{}, FColorFloat32(-FLT_MAX), FColorFloat32(FLT_MAX)};
        for (size_t i = 0; i < Neighbours::kOffsets.size(); ++i) {
            // Bit i of the mask stands for kOffsets[i]: a mask of 5 uses the offsets 0 and 2. Bits
            // above the eighth must be clear, or the count below would exceed the neighbours
            // summed here.
            if (!(mask >> i & 1)) continue;
            FColorFloat32 neighbour = *picture.PixelAt(x + Neighbours::kOffsets[i].x, y + Neighbours::kOffsets[i].y);
            around.estimate += neighbour;
            around.highest = IsMax(around.highest, neighbour);
            around.lowest = IsMin(around.lowest, neighbour);
        }
        int count = std::popcount(mask);
        if (count > 2) {
            // Taken out channel by channel, so the extremes may come from different neighbours.
            // Reds of 10, 20, 30 and 100 leave (160 - 110) / 2 = 25.
            around.estimate -= around.highest + around.lowest;
            count -= 2;
        }
        // The count is at least 1, as RepairSelected() skips an empty mask.
        around.estimate /= count;
        bool repairs = StandsOut(pixel, around, bad, noise, 1) || (forced && bad & kBlue);
        return repairs ? Rebuild(pixel, around.estimate, bad) : pixel;
    });
}

}  // namespace FPixelProc2
