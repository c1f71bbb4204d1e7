/*
 * Finds pixels along clipped areas that have taken on a wrong colour, and replaces them with
 * colours from farther off. PreBloomingCorr compares each row of the clip map with the rows around
 * it; it writes the saturation map and, if asked to, the marks. NewBloomingCorr needs those marks
 * complete, since it looks for the nearest unmarked pixels in all four directions, across bands of
 * rows too. It blends what it finds along the row and along the column.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/BloomingCorrection.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightRestoration.h"

using ClipMap = FPixmapTemplate<FPixelClass8Mono>;
using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

static const uint8_t* Row(const ClipMap& map, int y) { return reinterpret_cast<const uint8_t*>(map.GetRowPtr(y)); }
static uint8_t* WritableRow(const ClipMap& map, int y) { return reinterpret_cast<uint8_t*>(map.GetRowPtr(y)); }

// The saturation of a row, and what may bloom in it: kClips along the border of clipped areas, kGreenClips beside
// clipped green.
static void MakeSatMapX(const uint8_t* above, const uint8_t* row, const uint8_t* below, int cols, uint8_t* saturation,
                        uint8_t* border) {
    // The outermost columns aren't written, so they keep what the caller has put there.
    for (int x = 1; x < cols - 1; ++x) {
        uint8_t beside = above[x] | row[x - 1] | row[x + 1] | below[x];
        uint8_t any = beside | row[x] | above[x - 1] | above[x + 1] | below[x - 1] | below[x + 1];
        // Combined bit by bit: a kind of clipping is on the border if some of the nine pixels have
        // it but not all.
        uint8_t all = row[x] & above[x - 1] & above[x] & above[x + 1] & row[x - 1] & row[x + 1] & below[x - 1] &
                      below[x] & below[x + 1];
        int corners = (above[x - 1] & kGreenClips) + (above[x + 1] & kGreenClips) + (below[x - 1] & kGreenClips) +
                      (below[x + 1] & kGreenClips);
        border[x] = (any & ~all & kClips) | (beside & ~row[x] & kGreenClips);
        // Clipped green in the pixel or directly beside it saturates fully. At the corners alone
        // it counts by their number, capped to fit into a byte.
        saturation[x] = static_cast<uint8_t>((beside | row[x]) & kGreenClips ? 255 : std::min(64 * corners, 255));
    }
}

static bool IsNeutral(const FPixelClassFlt32RGB& pixel) {
    // The small addends keep black pixels from dividing by zero. Red 30 with green 20 is just
    // within the range; 32 is beyond it.
    const float red = (pixel.r + 0.01f) / (pixel.g + 0.01f), blue = (pixel.b + 0.01f) / (pixel.g + 0.01f);
    return red >= 0.66f && red <= 1.5f && blue >= 0.66f && blue <= 1.5f;
}

// Whether a pixel beside this one clips and is much brighter.
static bool IsOutshone(const Image& image, const ClipMap& clipMap, int x, int y, const stNewhighlightData& capture) {
    // The pixel needs a neighbour on all four sides. The difference is taken before white balance:
    // with a green gain of 2 and an isoGain of 3 it must exceed 6000.
    const float green = image.PixelAt(x, y)->g;
    auto outshines = [&](int nearX, int nearY) {
        return (Row(clipMap, nearY)[nearX] & kGreenClips) &&
               (image.PixelAt(nearX, nearY)->g - green) / capture.wbGain.g > 9000 / capture.isoGain;
    };
    return outshines(x - 1, y) || outshines(x + 1, y) || outshines(x, y - 1) || outshines(x, y + 1);
}

void PreBloomingCorr(const Image& image, const ClipMap& clipMap, const stNewhighlightData& capture,
                     ClipMap& saturationMap, const ClipMap* bloom) {
    const int cols = image.GetCols(), rows = image.GetRows();
    const FRect& area = capture.activeArea;
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        std::vector<uint8_t> border(static_cast<size_t>(cols));
        for (int y = first; y <= last; ++y) {
            // At the edge of the picture all that clips is border.
            std::transform(Row(clipMap, y), Row(clipMap, y) + cols, border.begin(),
                           [](uint8_t clips) { return clips & kClips; });
            uint8_t* saturation = WritableRow(saturationMap, y);
            if (y > 0 && y < rows - 1) {
                MakeSatMapX(Row(clipMap, y - 1), Row(clipMap, y), Row(clipMap, y + 1), cols, saturation, border.data());
            }
            // The outer two rows and columns never count as saturated. This has to follow
            // MakeSatMapX, which also writes the second column from either side. The minimum keeps
            // very narrow pictures in bounds.
            const int edge = y < 2 || y >= rows - 2 ? cols : std::min(2, cols);
            std::fill(saturation, saturation + edge, uint8_t{0});
            std::fill(saturation + cols - edge, saturation + cols, uint8_t{0});
            // Without a bloom map only the saturation is wanted.
            if (!bloom) continue;

            uint8_t* marks = WritableRow(*bloom, y);
            const bool active = y >= area.GetTop() && y < area.GetBottom();
            for (int x = 0; x < cols; ++x) {
                marks[x] = 0;
                if (border[x] == 0) continue;
                const FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y);
                // There are two ways to be marked. On the border of a clipped area a dark pixel is
                // enough, anywhere in the picture. Beside clipped green it must lie in the active
                // area, be coloured and have a much brighter clipped neighbour.
                marks[x] = (border[x] & kClips && IsDark(pixel, capture.colorMatrix, 5000 / capture.isoGain)) ||
                           (border[x] & kGreenClips && active && x >= area.GetLeft() && x < area.GetRight() &&
                            !IsNeutral(pixel) && IsOutshone(image, clipMap, x, y, capture));
            }
        }
    });
}

// The way from one unmarked pixel to the next along a row or column; without one of them there is none.
struct Gap {
    const FPixelClassFlt32RGB* before = nullptr;
    const FPixelClassFlt32RGB* behind = nullptr;
    int length = 0;
};

// The colour `at` steps into the gap, brought near the pixel's own brightness; the more `offset`, the less near.
static FColorFloat32 Fill(const FPixelClassFlt32RGB& pixel, const Gap& gap, int at, float offset) {
    // Without both ends the pixel's own colour stands in, so this direction pulls the result
    // towards what was there.
    if (!gap.before || !gap.behind) return pixel;
    const FColorFloat32 from = *gap.before, to = *gap.behind;
    const float step = static_cast<float>(at), length = static_cast<float>(gap.length);
    FColorFloat32 fill = {from.r + (to.r - from.r) * step / length, from.g + (to.g - from.g) * step / length,
                          from.b + (to.b - from.b) * step / length};
    const float own = pixel.r + pixel.g + pixel.b, filled = fill.r + fill.g + fill.b;
    // With no brightness on one side there is nothing to scale by, so the interpolated colour is
    // used as it is.
    if (own == 0 || filled == 0) return fill;
    const float a = own / 3 + 5, b = filled / 3 + 5;
    if (a == 0 || b == 0) return fill;
    // For mean brightnesses of 95 and 45, a is 100 and b is 50. Offset 0 scales by 2, offset 5 by
    // 105 / 55, about 1.91. The tests above keep b from being zero, which matters when the offset
    // is 0.
    const float factor = (a + offset) / (b + offset);
    return {fill.r * factor, fill.g * factor, fill.b * factor};
}

static float Mean(float a, float b) {
    // The root of the mean square leans towards the brighter value: 10 and 20 give 15.8, not 15.
    // It also drops the sign, and a result that isn't finite becomes 0.
    const float mean = std::sqrt((a * a + b * b) * 0.5f);
    return std::isfinite(mean) ? mean : 0;
}

// Only marked pixels are written and only unmarked ones read beside them, so all may happen in place and in any order.
void NewBloomingCorr(Image& image, const ClipMap& clipMap, const ClipMap& bloom) {
    const int cols = image.GetCols(), rows = image.GetRows();
    auto isFalse = [&](int x, int y) { return (Row(clipMap, y)[x] & kFalseColor) != 0; };
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        // Of each column the unmarked rows around the marked ones that it is in.
        std::vector<int> above(static_cast<size_t>(cols)), below(static_cast<size_t>(cols));
        for (int y = first; y <= last; ++y) {
            const uint8_t* marks = Row(bloom, y);
            // `end` becomes the first unmarked pixel behind a run, or x itself if that is
            // unmarked. Either way it needs no second look, so the loop goes on after it.
            for (int x = 0, end; x < cols; x = end + 1) {
                end = x;
                if (!marks[x]) continue;
                while (end < cols && marks[end]) ++end;
                Gap along;
                // A run from 5 to 7 lies between pixels 4 and 8, a way of 4 steps, and its pixels
                // are at steps 1 to 3. A run that touches the picture's edge has no such way.
                if (x > 0 && end < cols) along = {image.PixelAt(x - 1, y), image.PixelAt(end, y), end - x + 1};
                const bool isFalseAlong = along.length > 0 && (isFalse(x - 1, y) || isFalse(end, y));
                for (int i = x; i < end; ++i) {
                    // The rows are searched once at the top of each marked stretch and kept for
                    // the rows below it. The first row of a band has nothing kept and must search
                    // too; testing it first also avoids reading above row 0.
                    if (y == first || !Row(bloom, y - 1)[i]) {
                        for (above[i] = y - 1; above[i] >= 0 && Row(bloom, above[i])[i];) --above[i];
                        for (below[i] = y + 1; below[i] < rows && Row(bloom, below[i])[i];) ++below[i];
                    }
                    Gap down;
                    if (above[i] >= 0 && below[i] < rows) {
                        down = {image.PixelAt(i, above[i]), image.PixelAt(i, below[i]), below[i] - above[i]};
                    }
                    // Ends with false colour would spread it, so the pixel stays as it is. This
                    // must come after the search above, whose result the next row may need. The
                    // length is tested first because above and below may lie outside the picture.
                    if (isFalseAlong || (down.length > 0 && (isFalse(i, above[i]) || isFalse(i, below[i])))) continue;
                    FPixelClassFlt32RGB& pixel = *image.PixelAt(i, y);
                    // Both fills start from the pixel's old value, so neither may be written
                    // before the other is made. The offset of 5 makes the vertical one follow the
                    // old brightness less closely.
                    const FColorFloat32 h = Fill(pixel, along, i - x + 1, 0), v = Fill(pixel, down, y - above[i], 5);
                    pixel = FColorFloat32(Mean(h.r, v.r), Mean(h.g, v.g), Mean(h.b, v.b));
                }
            }
        }
    });
}
