/*
 * Flags the channels that reach the clip level at or around each pixel, then goes through the
 * picture row by row and reworks, in place, the pixels whose red flag is set. For such a pixel the
 * flags at eight grid places become weighted estimates, which first stand in for the clipped
 * channels and then tell how far the result disagrees with them; that amount steers the
 * neutralizing. Both maps are finished before the first pixel changes, so repairs don't alter what
 * counts as clipped. The estimates are modified from step to step, so the order of the calls
 * matters.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/Zt7RestoreHighlights.h"

#include <algorithm>
#include <cfloat>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/SingleColors.h"
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/Window.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/UsableGain.h"

namespace FPixelProc2 {

namespace {

constexpr float kClip = 14300;

int GetCode(const FPixelClassFlt32RGB& p) {
    return (p.r >= kClip ? Clipped::Red : 0) | (p.g >= kClip ? Clipped::Green : 0) | (p.b >= kClip ? Clipped::Blue : 0);
}

// Which channels clip at or around each pixel. Highlight pixels count as clipped.
void FillClippedMap(const FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClass24RGB>& clipped) {
    for (int y = 0; y < image.GetRows(); ++y)
        for (int x = 0; x < image.GetCols(); ++x) {
            // Bit 0 is unpacked as red, bit 1 as green and the rest as blue: code 5 gives (1, 0,
            // 1).
            int code = GetCode(*image.PixelAt(x, y));
            if (x > 0 && y > 0 && x < image.GetCols() - 1 && y < image.GetRows() - 1)
                ForWindow(image, x, y, [&](int i, int j) { code |= GetCode(*image.PixelAt(i, j)); });
            *clipped.PixelAt(x, y) = FColorInt(code & 1, code >> 1 & 1, code >> 2);
        }
    // Has to come after the loop, which would overwrite these flags.
    ForHighlightPixels(image, [&](int x, int y) { *clipped.PixelAt(x, y) = FColorInt(1); });
}

// Blue and red differences in parts of the luma.
FColorFloat GetChroma(const FColorFloat32& color) {
    FColorFloat c(ClippingData(color, 0));
    RGB2YUV(c.r, c.g, c.b);
    // The conversion works in place, so c.r now holds the luma. Black would otherwise divide by 0.
    const double luma = c.r == 0 ? 0.1 : c.r;
    return {0, c.g / luma, c.b / luma};
}

}  // namespace

HighlightEstimates CalcHPParam(const FPixmapTemplate<FPixelClass24RGB>& clipped, const SpecialPixInfo& grid, int x,
                               int y, float& leastWeight) {
    // The steps are exchanged: columns count in those of the grid's rows. An empty record has none.
    const int stepX = std::max(static_cast<int>(grid.stepY), 1), stepY = std::max(grid.stepX, 1);
    // Rounds down and up to the grid: with a step of 16, x = 50 gives 48 and 64, while x = 48
    // gives 48 twice.
    const int left = x / stepX * stepX, right = (x + stepX - 1) / stepX * stepX;
    const int above = y / stepY * stepY, below = (y + stepY - 1) / stepY * stepY;
    HighlightEstimates estimates;
    size_t i = 0;
    for (int row : {above, below})
        for (int col : {left, right, left - stepX, right - stepX}) {
            const FPixelClass24RGB& c =
                *clipped.PixelAt(std::clamp(col, 0, clipped.GetCols() - 1), std::clamp(row, 0, clipped.GetRows() - 1));
            // Measured to the unclamped grid place, even if the flags come from the picture's
            // edge. The weight is 1 at distance 0 and about 0.37 at a squared distance of 50.
            const int distance = (col - x) * (col - x) + (row - y) * (row - y);
            estimates[i++] = {FColorFloat32(c.r, c.g, c.b), Exp(static_cast<float>(-distance) / 50)};
        }
    // A quarter of the mean of entries 3 and 7, the column right - stepX in both rows: weights of
    // 0.8 and 0.4 give 0.15.
    leastWeight = (estimates[3].weight + estimates[7].weight) * 0.125f;
    return estimates;
}

void CorrectSaturatedPixel(FColorFloat32& pixel, int clipped, HighlightEstimates& estimates, float leastWeight) {
    // Likeness goes into this copy's weights only; the caller's estimates keep theirs and get just
    // the raised colours.
    HighlightEstimates used = estimates;
    float total = 0;
    for (auto& [color, weight] : used) {
        if (clipped != Clipped::All) {
            weight = static_cast<float>(weight * GetLikeness(pixel, clipped, color));
            if (!(weight > leastWeight)) weight = 0;
        }
        total += weight;
    }
    // Comes after the likeness, which has to see the unraised flags, and before the early return,
    // as CalcHconfidence reads these colours next. With only red clipped, (0, 0, 1) becomes (0,
    // 0.1, 1).
    for (size_t i = 0; i < used.size(); ++i) {
        FColorFloat32& c = estimates[i].color;
        auto raise = [&](float& value, int bit) {
            if (value == 0 && (clipped == Clipped::All || !(clipped & bit))) value = 0.1f;
        };
        raise(c.r, Clipped::Red), raise(c.g, Clipped::Green), raise(c.b, Clipped::Blue);
        used[i].color = c;
    }
    if (!(total > 0)) return;
    if (clipped != Clipped::All) {
        pixel = EstimateClipped(pixel, clipped, used);
        return;
    }
    pixel = {};
    // A weighted mean of reciprocals: a flag of 1 adds its share once, a raised 0.1 ten times.
    for (const auto& [color, weight] : used) pixel += FColorFloat32(weight / total) / color;
}

float CalcHconfidence(const FColorFloat32& pixel, HighlightEstimates& estimates) {
    const FColorFloat own = GetChroma(pixel);
    double least = DBL_MAX;
    for (auto& [color, weight] : estimates) {
        color = ClippingData(color, 0);
        const FColorFloat difference = GetChroma(color) - own;
        least = std::min(least, difference.g * difference.g + difference.b * difference.b);
    }
    // Reaches 1 at a squared distance of 0.001; 0.00025 gives 0.25.
    return static_cast<float>(std::min(least / 0.001, 1.0));
}

void Zt7RestoreHighlights(FPixmapTemplate<FPixelClassFlt32RGB>& image, FPixmapTemplate<FPixelClass8Mono>& saturated,
                          const FColorFloat32& gains, const SpecialPixInfo& grid) {
    constexpr int kEdge = 21;
    const int cols = image.GetCols(), rows = image.GetRows();
    std::vector<FPixelClass24RGB> flags(static_cast<size_t>(cols) * static_cast<size_t>(rows));
    FPixmapTemplate<FPixelClass24RGB> clipped(flags.data(), cols, rows);
    FillClippedMap(image, clipped);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) *saturated.PixelAt(x, y) = GetCode(*image.PixelAt(x, y)) != 0;

    const FColorFloat32 usable = UsableGain(gains), balance = usable / FColorFloat32(DetectMinValue(usable));
    float amount = 0;  // stays from pixel to pixel
    // With 100 rows y runs from 21 to 77. Pictures with fewer than 44 rows or columns keep their
    // pixels, though `saturated` is filled.
    for (int y = kEdge; y < rows - kEdge - 1; ++y)
        for (int x = kEdge; x < cols - kEdge - 1; ++x) {
            if (!clipped.PixelAt(x, y)->r) continue;
            FColorFloat32 pixel = *image.PixelAt(x, y);
            const int code = GetCode(*image.PixelAt(x, y));
            float leastWeight;
            HighlightEstimates estimates = CalcHPParam(clipped, grid, x, y, leastWeight);
            if (code != 0) CorrectSaturatedPixel(pixel, code, estimates, leastWeight);
            // Pixels that clip in no channel or in all of them reuse the amount of the last partly
            // clipped one, possibly from an earlier row. Splitting the loop among threads would
            // therefore change the result.
            if (code != 0 && code != Clipped::All) amount = CalcHconfidence(pixel, estimates);
            NeutralizeFailingPixel(pixel, amount, balance);
            *image.PixelAt(x, y) = pixel;
        }
}

}  // namespace FPixelProc2
