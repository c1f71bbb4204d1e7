/*
 * Finds thin lines that are slightly brighter or darker than their neighbours and pulls them
 * towards a smoothed copy of the plane. CorrectPattern drives it: it divides out the gain, takes
 * enlarged 2 x 2 means as the smooth plane and gathers a mask of structure from both directions,
 * which FindPattern hands to the refining step. The search knows upright lines only, so lines
 * across are handled on a transposed plane. The upright pass then starts from the plane the first
 * pass has changed, but with the smooth plane and the mask from before it.
 */
#pragma once

#include <cmath>
#include <functional>

#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/Morphology.h"
#include "Library/lib_PixelProc2/Src/Zt7BPatternCorrection/PatternLines.h"
#include "tests/kit/Pictures.h"

// The pattern correction step by step on whole maps, first for lines across, then for upright ones. For planes whose
// rows and columns are multiples of 4.
namespace plain {

using Plane = Picture<FPixelClassFlt32Mono>;
using Mask = Picture<FPixelClass8Mono>;

template <class Map>
Map Enlarge(const Map& map, int cols, int rows) {
    Map result(cols, rows);
    std::vector<uint8_t> scratch(GetResizeScratchSize({map.GetCols(), map.GetRows()}, {cols, rows}, true, 0) + 64);
    ResizeImage(&result, &map, true, RESIZE_LINEAR, 0, scratch.data(), scratch.size());
    return result;
}

// Means of blocks of pixels.
inline Plane Reduce(const Plane& plane, int width, int height) {
    // The divisions drop columns and rows that fill no whole block. With width 1 and height 4,
    // pixel (5, 2) is the mean of plane pixels (5, 8) to (5, 11).
    return Paint<FPixelClassFlt32Mono>(plane.GetCols() / width, plane.GetRows() / height, [&](int x, int y, int) {
        float sum = 0;
        for (int u = 0; u < width; ++u)
            for (int v = 0; v < height; ++v) sum += *plane.PixelAt(width * x + u, height * y + v);
        return sum / static_cast<float>(width * height);
    });
}

// Swaps columns and rows, a mirroring along the diagonal and not a rotation, so turning twice
// gives the map back.
template <class Map>
Map Turn(const Map& map) {
    Map result(map.GetRows(), map.GetCols());
    for (int y = 0; y < map.GetRows(); ++y)
        for (int x = 0; x < map.GetCols(); ++x) *result.PixelAt(y, x) = *map.PixelAt(x, y);
    return result;
}

// A view into the mask's own memory, writable although the mask comes in as const: the detectors
// fill their result rows through it. The mask must outlive the span.
inline std::span<uint8_t> Row(const Mask& map, int y) {
    return {&map.GetRowPtr(y)->v, static_cast<size_t>(map.GetCols())};
}

// Structure in lines of four rows, as wide as the plane.
inline Mask FindStructure(const Plane& plane, const Plane& smooth) {
    const Plane levels = Reduce(plane, 1, 4), smoothLevels = Reduce(smooth, 1, 4);
    Mask marks(levels.GetCols(), levels.GetRows());
    for (int y = 0; y < levels.GetRows(); ++y) {
        std::vector<float> contrast, level;
        for (int x = 0; x < levels.GetCols(); ++x) {
            const float v = *levels.PixelAt(x, y), s = *smoothLevels.PixelAt(x, y);
            // Levels under 200 count as having no contrast. The 1 keeps the divisor from being 0:
            // 300 against a smooth 199 gives 101 / 200 = 0.505.
            contrast.push_back(v >= 200 ? std::abs(v - s) / (s + 1) : 0);
            level.push_back(s);
        }
        DetectSmallScaleContrast1D(Row(marks, y), contrast, level);
    }
    return Enlarge(marks, plane.GetCols(), plane.GetRows());
}

// The upright lines of the pattern in lines of four rows, as wide as the plane. `among`: compare with the lines around.
inline Mask FindPattern(const Plane& plane, const Mask& structure, double low, double high, bool among) {
    const Plane levels = Reduce(plane, 1, 4);
    const int cols = levels.GetCols(), rows = levels.GetRows();
    // How far a pixel stands out from the mean of its left and right neighbours: 1100 between two
    // of 1000 gives 2200 / 2001 - 1, about 0.1. The outer columns lack a neighbour and count as
    // level.
    auto relief = [&](int x, int y) {
        if (x == 0 || x == cols - 1) return 0.0f;
        return 2 * *levels.PixelAt(x, y) / (*levels.PixelAt(x + 1, y) + *levels.PixelAt(x - 1, y) + 1) - 1;
    };
    auto sign = [&](int x, int y) { return (relief(x, y) > 0) - (relief(x, y) < 0); };
    Mask flags(cols, rows), marks(cols, rows), closed(cols, rows);
    for (int y = 1; y < rows - 1; ++y)
        for (int x = 1; x < cols - 1; ++x) {
            // A flag needs the same sign in the rows above and below, which makes 12 rows of the
            // plane, and another sign on either side, so the line is one column wide. Relief
            // outside low to high is no pattern.
            const int own = sign(x, y);
            const double size = std::abs(relief(x, y));
            *flags.PixelAt(x, y) = sign(x, y - 1) == own && sign(x, y + 1) == own && sign(x - 1, y) != own &&
                                   sign(x + 1, y) != own && size >= low && size < high && *levels.PixelAt(x, y) >= 200;
        }
    // Only flags in a run of at least three columns remain. Columns to the left are already
    // filtered when they are read, but that does no harm, as a run of three keeps each of its
    // members.
    if (among)
        for (int y = 0; y < rows; ++y)
            for (int x = 2; x < cols - 2; ++x) {
                const FPixelClass8Mono* f = flags.PixelAt(x, y);
                if (!((f[-2] && f[-1]) || (f[-1] && f[1]) || (f[1] && f[2]))) *flags.PixelAt(x, y) = 0;
            }
    // The refinement of several lines reads two rows on either side, so the outer two rows get no
    // marks from it.
    for (int y = among ? 2 : 0; y < rows - (among ? 2 : 0); ++y) {
        // Brings the structure mask, which has the plane's height, back to lines of four rows: one
        // marked row of the four is enough.
        std::vector<uint8_t> detail;
        for (int x = 0; x < cols; ++x)
            detail.push_back(*structure.PixelAt(x, 4 * y) || *structure.PixelAt(x, 4 * y + 1) ||
                             *structure.PixelAt(x, 4 * y + 2) || *structure.PixelAt(x, 4 * y + 3));
        if (among)
            RefineBPatternMulti(
                Row(marks, y),
                {Row(flags, y - 2), Row(flags, y - 1), Row(flags, y), Row(flags, y + 1), Row(flags, y + 2)}, detail,
                true);
        else
            RefineBPattern(Row(marks, y), Row(flags, y), detail, true);
    }
    ImageClean(marks);
    ImageClose3x3Cross(marks, closed);
    return Enlarge(closed, plane.GetCols(), plane.GetRows());
}

// Pulls flagged upright lines to the smooth plane.
inline void Pull(Plane& plane, const Plane& smooth, const Mask& flags, int margin, float strength) {
    // The plane is written while neighbours are still being read. Without this copy the second row
    // of a pair would see the first one already pulled.
    const Plane before = Paint<FPixelClassFlt32Mono>(plane.GetCols(), plane.GetRows(),
                                                     [&](int x, int y, int) { return *plane.PixelAt(x, y); });
    for (int y = margin; y < plane.GetRows() - margin; ++y)
        for (int x = margin; x < plane.GetCols() - margin; ++x) {
            int count = 0;
            for (int v = std::max(y - 1, 0); v <= std::min(y + 1, plane.GetRows() - 1); ++v)
                for (int u = std::max(x - 1, 0); u <= std::min(x + 1, plane.GetCols() - 1); ++u)
                    count += *flags.PixelAt(u, v);
            // Rows go in pairs, 6 with 7 and 7 with 6, and both get the same ratio, so the
            // difference between them isn't smoothed away. The number of rows must be even.
            const int partner = y ^ 1;
            const float ratio = 0.5f * (*smooth.PixelAt(x, y) + *smooth.PixelAt(x, partner)) /
                                (0.5f * (*before.PixelAt(x, y) + *before.PixelAt(x, partner)) + 1);
            // The weight grows with the flags in the 3 x 3 window. It is divided by 9 even where
            // the window is cut off at the border, so the pull is weaker there. At strength 1,
            // three flags and a ratio of 1.1 turn 999 into 666 + 366.3 = 1032.3.
            const float w = static_cast<float>(count) / 9 * strength, own = *before.PixelAt(x, y);
            *plane.PixelAt(x, y) = (1 - w) * own + w * own * ratio;
        }
}

inline void CorrectPattern(Plane& plane, float strength, float gain) {
    const int cols = plane.GetCols(), rows = plane.GetRows();
    // The fixed limit of 200 applies to levels without the gain, which must not be 0. The last
    // loop multiplies it in again.
    for (auto& pixel : plane) pixel = pixel / gain;
    const Plane smooth = Enlarge(Reduce(plane, 2, 2), cols, rows);
    Mask structure = FindStructure(plane, smooth);
    // The detector works along rows, so the turned planes show it the contrast along columns. The
    // result is turned back before the two masks are joined.
    const Mask columns = Turn(FindStructure(Turn(plane), Turn(smooth)));
    for (size_t i = 0; i < structure.Count(); ++i) structure.begin()[i].v |= columns.begin()[i];

    Plane turned = Turn(plane);
    Pull(turned, Turn(smooth), FindPattern(turned, Turn(structure), 0.015, 0.4, true), 0, strength);
    const Plane corrected = Turn(turned);
    std::copy(corrected.begin(), corrected.end(), plane.begin());
    Pull(plane, smooth, FindPattern(plane, structure, 0.02, 0.3, false), 2, strength);
    for (auto& pixel : plane) pixel = pixel * gain;
}

}  // namespace plain
