/*
 * Estimates clipped channels in two passes. CreateRestoreMaps turns the saturation map into kinds
 * of areas, by which HPRestoration tells whether samples around a pixel agree with it; Restore
 * weighs them by distance and likeness. Where none agrees, a code in `remaining` can hand the
 * pixel on to RestoreSmallFeatures, which looks along its row and column for the nearest pixels
 * with code 0. Both passes share `remaining`, which must start as zeros, and both replace results
 * that aren't finite.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightPixelRestoration.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelSamples.h"
#include "Library/lib_Util/Src/FDebug.h"

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;
using Map = FPixmapTemplate<FPixelClass8Mono>;

namespace {

// Compares whole values, so a pixel that clips in blue alone has no kind and gives 0. All comes
// first because TwoClip holds for it too.
uint8_t GetArea(uint8_t clipped) {
    if (clipped == Clipped::All) return ClippedArea::All;
    if (clipped == Clipped::Red) return ClippedArea::Red;
    if (clipped == Clipped::Green) return ClippedArea::Green;
    return TwoClip(clipped) ? ClippedArea::TwoChannels : 0;
}

// Weighs colours by how much they are like the pixel, and drops those below the mean.
void KeepAlike(const FColorFloat32& pixel, int clipped, std::span<WeightedColor> colors) {
    float sum = 0;
    for (auto& [color, weight] : colors) {
        weight = static_cast<float>(weight * GetLikeness(pixel, clipped, color));
        sum += weight;
    }
    // The negation also drops weights that aren't numbers. For the weights 0.2, 0.4 and 0.9 the
    // mean is 0.5, and only the last is kept.
    for (auto& [color, weight] : colors)
        if (!(weight > sum / static_cast<float>(colors.size()))) weight = 0;
}

// If all weights are 0 this divides by zero, so callers must cope with a result that isn't finite.
FColorFloat32 GetMean(std::span<const WeightedColor> colors) {
    FColorFloat32 sum;
    float total = 0;
    for (const auto& [color, weight] : colors) {
        sum += color * FColorFloat32(weight);
        total += weight;
    }
    return sum / FColorFloat32(total);
}

// The colour of a clipped pixel by the highlight pixels around it.
FColorFloat32 Restore(const Image& image, int x, int y, uint8_t clipped, const Map& areas, bool defect,
                      uint8_t& remaining) {
    // For x = 20 and y = 6 these are 4, 8, 16 and 32, so the samples come from rows 6, 10, 2 and
    // 14 in columns 16 and 32.
    const int above = (y + 1) / 4 * 4, below = (y + 4) / 4 * 4, before = (x + 1) / 16 * 16, behind = (x + 16) / 16 * 16;
    const uint8_t bit = GetArea(clipped), own = *areas.PixelAt(x, y) & bit;
    std::array<WeightedColor, 8> colors;
    std::array<bool, 8> agree;
    size_t i = 0;
    for (int row : {above + 2, below + 2, above - 2, below + 6})
        for (int col : {before, behind}) {
            const int atX = std::min(col, image.GetCols() - 1), atY = std::clamp(row, 0, image.GetRows() - 1);
            const auto distance = static_cast<float>((atX - x) * (atX - x) + (atY - y) * (atY - y));
            // The distance is squared: 5 pixels away weighs exp(-25 / 50) = 0.61, 10 pixels away
            // exp(-2) = 0.14. At a defect all weights are 0.
            colors[i] = {*image.PixelAt(atX, atY), defect ? 0 : Exp(-distance / 50)};
            agree[i++] = (*areas.PixelAt(atX, atY) & bit) == own;
        }
    const bool someAgree = std::ranges::count(agree, true) > 0;
    if (clipped == Clipped::All) {
        remaining = kAllClipped;
        if (!someAgree) return *image.PixelAt(x, y);
        for (i = 0; i < colors.size(); ++i)
            if (!agree[i]) colors[i].weight = 0;
        return GetMean(colors);
    }
    // Only combinations without blue, the highest bit, are handed on. The estimate below is made
    // all the same and stays if the second pass finds no source.
    if (clipped < Clipped::Blue && !someAgree) remaining = clipped;
    const FColorFloat32 pixel = *image.PixelAt(x, y);
    KeepAlike(pixel, clipped, colors);
    return EstimateClipped(pixel, clipped, colors);
}

// A clipped pixel by the nearest ones above, below, left and right that need no restoration.
void RestoreByNearest(FPixelClassFlt32RGB& restored, const Image& image, int x, int y, Map& remaining) {
    std::vector<WeightedColor> colors;
    auto walk = [&](int dx, int dy) {
        // Stops at the first pixel with code 0. No code turns 0 during this pass, so pixels
        // restored by it don't become sources for others.
        for (int i = x + dx, j = y + dy; i >= 0 && i < image.GetCols() && j >= 0 && j < image.GetRows();
             i += dx, j += dy)
            if (*remaining.PixelAt(i, j) == 0) return colors.push_back({*image.PixelAt(i, j), 1});
    };
    walk(0, -1), walk(0, 1), walk(-1, 0), walk(1, 0);
    if (colors.empty()) return;

    const FColorFloat32 pixel = *image.PixelAt(x, y);
    const uint8_t clipped = *remaining.PixelAt(x, y);
    if (clipped == Clipped::All) {
        KeepAlike(pixel, 0, colors);
        const FColorFloat32 mean = GetMean(colors);
        // A clipped level can only be too low, so a mean that isn't higher in all channels is
        // refused. A mean that isn't a number fails the comparisons as well.
        if (mean.r > pixel.r && mean.g > pixel.g && mean.b > pixel.b)
            restored = mean;
        else
            *remaining.PixelAt(x, y) = kAllClipped;
        return;
    }
    KeepAlike(pixel, clipped, colors);
    const FColorFloat32 estimate = EstimateClipped(pixel, clipped, colors);
    if (clipped & Clipped::Red) restored.r = estimate.r;
    if (clipped & Clipped::Green) restored.g = estimate.g;
    if (clipped & Clipped::Blue) restored.b = estimate.b;
}

}  // namespace

void CreateRestoreMaps(const SaturationMap& saturation, Map& areas) {
    FDebugPrintf("CreateRestoreMaps(): Zt7 Highlight restoration creating maps.\n");
    const struct {
        uint8_t area;
        int neighbours;  // so many make a pixel part of it
    } kinds[] = {{ClippedArea::All, 8}, {ClippedArea::Red, 5}, {ClippedArea::Green, 8}, {ClippedArea::TwoChannels, 8}};
    // The outermost pixels aren't written, so `areas` must come zeroed. In row 1 at most five
    // neighbours count, so only the kind for red can spread to a pixel there.
    for (int y = 1; y < saturation.GetRows() - 1; ++y)
        for (int x = 1; x < saturation.GetCols() - 1; ++x) {
            uint8_t bits = GetArea(*saturation.PixelAt(x, y));
            for (const auto& kind : kinds) {
                auto holds = [&](uint8_t clipped) { return GetArea(clipped) == kind.area; };
                if (CountNeighbours(saturation, x, y, holds) >= kind.neighbours) bits |= kind.area;
            }
            *areas.PixelAt(x, y) = bits;
        }
}

void HPRestoration(Image& image, const SaturationMap& saturation, const Map& areas, Map& remaining, const Map& defects,
                   bool restores, float threshold, const FRect& area) {
    FDebugPrintf("HPRestoration(): Zt7 Highlights restoring now.\n");
    for (int y = std::max(area.GetTop(), 0); y < std::min(area.GetBottom(), image.GetRows()); ++y)
        for (int x = std::max(area.GetLeft(), 0); x < std::min(area.GetRight(), image.GetCols()); ++x) {
            FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
            if (!restores) {
                p = FColorFloat32(std::min(threshold, p.r), std::min(threshold, p.g), std::min(threshold, p.b));
                continue;
            }
            // Has to be read before `p` is overwritten. If red isn't a number, std::min gives the
            // threshold.
            const float fallback = std::min(threshold, p.r);
            const uint8_t clipped = *saturation.PixelAt(x, y);
            if (clipped != 0)
                p = Restore(image, x, y, clipped, areas, *defects.PixelAt(x, y) != 0, remaining.PixelAt(x, y)->v);
            for (float* channel : {&p.r, &p.g, &p.b})
                if (!std::isfinite(*channel)) *channel = fallback;
        }
}

void RestoreSmallFeatures(Image& target, const Image& image, const SaturationMap& saturation, Map& remaining) {
    constexpr int kEdge = 40;
    for (int y = kEdge; y < image.GetRows() - kEdge; ++y)
        for (int x = kEdge; x < image.GetCols() - kEdge; ++x) {
            const uint8_t clipped = *remaining.PixelAt(x, y);
            if (clipped == 0) continue;
            FPixelClassFlt32RGB& restored = *target.PixelAt(x, y);
            // Pixels with kAllClipped fail this test, as 17 is no combination of channel bits; for
            // them only the check for finite values remains.
            if (clipped == *saturation.PixelAt(x, y)) RestoreByNearest(restored, image, x, y, remaining);
            const FPixelClassFlt32RGB& before = *image.PixelAt(x, y);
            if (!std::isfinite(restored.r)) restored.r = before.r;
            if (!std::isfinite(restored.g)) restored.g = before.g;
            if (!std::isfinite(restored.b)) restored.b = before.b;
        }
}
