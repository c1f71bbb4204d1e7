/*
 * Greys the highlight pixels that are too bright to have a colour, then finds, on several threads,
 * the rows and groups of eight pixels that hold clipped ones and stores a mean of highlight pixels
 * for each of these. A last pass on one thread blends the means into the picture from top left to
 * bottom right. The order matters: the means read the picture before it changes, while Rebuilt
 * reads neighbours that this last pass has already been through.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/ClippedHighlights.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelMeans.h"

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

namespace {

float ClipRamp(float level) { return std::clamp((level - kClipStart) / kClipRange, 0.0f, 1.0f); }

float BalancedMaximum(const FColorFloat32& c, const FColorFloat32& gain) {
    return std::max({gain.r * c.r, gain.g * c.g, gain.b * c.b});
}

// The colour taken towards grey of this white-balanced level.
FColorFloat32 TowardsGrey(const FColorFloat32& c, float level, float weight, const FColorFloat32& gain) {
    // Dividing by the gain puts the grey into sensor colours: level 20000 at a red gain of 2 gives
    // red 10000, which balances back to 20000.
    return {c.r * (1 - weight) + level * weight / gain.r, c.g * (1 - weight) + level * weight / gain.g,
            c.b * (1 - weight) + level * weight / gain.b};
}

// Where all around a pixel is much brighter than its highlight pixels, they missed the light: what was rebuilt before
// tells more.
FColorFloat32 Rebuilt(const Image& image, int x, int y, const FColorFloat32& mean, const FColorFloat32& gain) {
    FColorFloat32 least = *image.PixelAt(x, y);
    // OECVer3 keeps one pixel away from the picture's edges, so all nine pixels exist.
    for (int i = y - 1; i <= y + 1; ++i)
        for (int j = x - 1; j <= x + 1; ++j) {
            const FPixelClassFlt32RGB& p = *image.PixelAt(j, i);
            least = {std::min(least.r, p.r), std::min(least.g, p.g), std::min(least.b, p.b)};
        }
    // The mean is given up only if the least of the nine beats it in each channel and is over
    // twice as bright when balanced: above 10000 for a mean of 5000.
    if (!(least.r > mean.r && least.g > mean.g && least.b > mean.b) ||
        !(0.5f * BalancedMaximum(least, gain) > BalancedMaximum(mean, gain))) {
        return mean;
    }
    // These four come before the pixel in the order of the last pass; those to the right and below
    // still await their turn.
    FColorFloat32 best = *image.PixelAt(x - 1, y - 1);
    for (const FPixelClassFlt32RGB* near :
         {image.PixelAt(x, y - 1), image.PixelAt(x + 1, y - 1), image.PixelAt(x - 1, y)}) {
        if (BalancedMaximum(*near, gain) > BalancedMaximum(best, gain)) best = *near;
    }
    const FColorFloat32 own = *image.PixelAt(x, y);
    const float level = BalancedMaximum(own, gain);
    return level <= BalancedMaximum(best, gain) ? best : TowardsGrey(own, level, ClipRamp(level), gain);
}

float Brightest(const FPixelClassFlt32RGB& p) { return std::max({p.r, p.g, p.b}); }

}  // namespace

void OECVer3(Image& image, Image& highlightPixels, const FColorFloat32& wbGain, const FRect& area, MEM_INFO& memory) {
    // As many as the picture has.
    const int cols = std::min(highlightPixels.GetCols(), (image.GetCols() - 1) / kHighlightPixelCols);
    const int rows = std::min(highlightPixels.GetRows(), (image.GetRows() - 1) / kHighlightPixelRows);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            FPixelClassFlt32RGB& pixel = *highlightPixels.PixelAt(x, y);
            const float level = BalancedMaximum(pixel, wbGain);
            // Grey sets in at a balanced level of 44000 and is complete at 56000; at 50000 half
            // the colour is left.
            pixel = TowardsGrey(pixel, level, std::clamp((level - 44000) / 12000, 0.0f, 1.0f), wbGain);
        }

    // The means need the picture as it is now; then each pixel looks at those mended before it.
    const int left = std::max(area.GetLeft(), 1), right = std::min(area.GetRight(), image.GetCols() - 1);
    const int top = std::max(area.GetTop(), 1), bottom = std::min(area.GetBottom(), image.GetRows() - 1);
    // Also keeps a negative height from becoming a huge unsigned number of rows below.
    if (left >= right || top >= bottom) return;
    Scratch scratch(memory);
    auto means = scratch.CarveMap<FPixelClassFlt32RGB>(image.GetCols(), image.GetRows(),
                                                       "OECVer3(): Insufficient memory supplied\n");
    struct Span {
        int first = 0, end = 0;
    };
    std::vector<Span> clipped(static_cast<size_t>(image.GetRows()));  // where a row has clipped pixels
    ForRowBands(static_cast<uint32_t>(bottom - top), NumSysCores(), [&](int firstRow, int lastRow) {
        for (int y = top + firstRow; y <= top + lastRow; ++y)
            for (int x = left & ~7; x < right; x += 8) {
                const FPixelClassFlt32RGB* from = image.PixelAt(x, y);
                const int count = std::min(8, right - x);
                if (std::none_of(from, from + count, [](const auto& p) { return Brightest(p) > kClipStart; })) continue;
                MeanHighlightPixels(
                    image, x, y, count, highlightPixels, cols, rows,
                    [](Float8 distance, const Float8(&unlike)[3]) {
                        // The channel that fits worst decides, and the floor limits what it can
                        // do: an unlikeness of 40 lowers the exponent no more than one of 30.
                        const Float8 most = Max8(Max8(unlike[0], unlike[1]), unlike[2]);
                        return Exp8(distance + Max8(-most, AllFloat8(-25.3284f)));
                    },
                    means.PixelAt(x, y));
                Span& span = clipped[static_cast<size_t>(y)];
                // An end of 0 means that the row has no group yet, as a group ends at 1 or later.
                // Each row has its own span, so the threads share none.
                if (span.end == 0) span.first = std::max(x, left);
                span.end = x + count;
            }
    });
    for (int y = top; y < bottom; ++y)
        for (int x = clipped[static_cast<size_t>(y)].first; x < clipped[static_cast<size_t>(y)].end; ++x) {
            FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y);
            const float a = std::min((Brightest(pixel) - kClipStart) / kClipRange, 1.0f);
            // Spans also cover groups without clipped pixels, for which no mean was written. Their
            // pixels all end here, before the mean is read.
            if (!(a > 0)) continue;
            const FColorFloat32 to = Rebuilt(image, x, y, *means.PixelAt(x, y), wbGain);
            auto blend = [a](float from, float into) { return std::clamp(from * (1 - a) + into * a, 0.0f, 65535.0f); };
            pixel = FColorFloat32(blend(pixel.r, to.r), blend(pixel.g, to.g), blend(pixel.b, to.b));
        }
}
