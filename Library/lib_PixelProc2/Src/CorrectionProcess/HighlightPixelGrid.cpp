/*
 * Applies gains to highlight pixels and copies these pixels between a picture and compact planes
 * of their own. The tables are tied to the row and column numbers of the highlight pixels and not
 * to the size of the picture, so the loops carry two pairs of numbers: i and j within the grid, x
 * and y for the picture. Extracting and rearranging share one walk for each layout, so with the
 * same grid and sizes a value returns to where it came from.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/HighlightPixelGrid.h"

#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainWalk.h"

namespace FPixelProc2 {

namespace {

constexpr int kGridCols = 184, kGridRows = 472;              // the sensor's highlight pixels
constexpr int kColsPerTableCol = 16, kRowsPerTableRow = 32;  // of that grid

// The gains that hold for a row of the grid.
void InterpolateGridRow(const GainTable& table, int row, std::vector<float>& line) {
    // Row 48 gives 1.5, midway between table rows 1 and 2. Rows past the end of the table take its
    // last row.
    InterpolateGainRow(table, static_cast<float>(row) / kRowsPerTableRow, line);
}

struct GridCorner {
    int x, y;          // in the picture
    int stepX, stepY;  // to its neighbours

    // Start and steps are scaled alike, so the grid keeps its shape.
    GridCorner(const SpecialPixInfo& grid, int scale)
        : x(scale * static_cast<int>(grid.startX)),
          y(scale * static_cast<int>(grid.startY)),
          stepX(scale * grid.stepX),
          stepY(scale * static_cast<int>(grid.stepY)) {}
};

// `copy` gets the place of each highlight pixel in the picture and its place among highlight pixels.
template <class Copy>
void ForHighlightPixels(int cols, int rows, GridCorner at, const FPixmap& pixels, const Copy& copy) {
    // Stops at whichever border comes first, that of `pixels` or that of the picture, so entries
    // without a place in the picture are not handed to `copy`.
    for (int j = 0, y = at.y; j < pixels.GetRows() && y < rows; ++j, y += at.stepY)
        for (int i = 0, x = at.x; i < pixels.GetCols() && x < cols; ++i, x += at.stepX) copy(x, y, i, j);
}

// Serves both directions. The references are const either way; `copy` decides which side is
// written.
template <class Copy>
void ForLumaSamples(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, const SpecialPixInfo& grid,
                    const HighlightPixelPlanes& pixels, const Copy& copy) {
    // The size of the first plane rules the loops, so the other three must be at least as large.
    ForHighlightPixels(plane.GetCols() / 2, plane.GetRows() / 2, GridCorner(grid, 2), pixels[0],
                       [&](int x, int y, int i, int j) {
                           // The low bit of k chooses the column and the high bit the row: 0 and 1
                           // lie side by side, 2 and 3 below them.
                           for (int k = 0; k < 4; ++k)
                               copy(*plane.PixelAt(x + k % 2, 2 * y + k / 2), *pixels[k].PixelAt(i, j));
                       });
}

}  // namespace

void ApplySpatialGainHPChroma(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid,
                              const GainTable& red, const GainTable& green, const GainTable& blue) {
    if (grid.IsEmpty()) return;
    std::vector<float> reds, greens, blues;
    GridCorner at(grid, 1);
    // j and y advance together: j chooses the gains, y the pixels.
    for (int j = 0, y = at.y; j < kGridRows && y < image.GetRows(); ++j, y += at.stepY) {
        InterpolateGridRow(red, j, reds);
        InterpolateGridRow(green, j, greens);
        InterpolateGridRow(blue, j, blues);
        // The walks count grid columns, so column 24 lies midway between points 1 and 2. Past the
        // last point a walk goes on with its last slope, unlike the rows, which stay at the
        // table's edge.
        GainWalk<double> r(reds, kColsPerTableCol), g(greens, kColsPerTableCol), b(blues, kColsPerTableCol);
        for (int i = 0, x = at.x; i < kGridCols && x < image.GetCols(); ++i, x += at.stepX) {
            FPixelClassFlt32RGB& pixel = *image.PixelAt(x, y);
            // Each walk must be asked exactly once per pixel, since each call moves it on. The
            // product is formed in double and then narrowed.
            pixel = FColorFloat32(FColorFloat(pixel) * FColorFloat(r(i), g(i), b(i)));
        }
    }
}

void ApplySpatialGainHPChroma2(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid,
                               const GainTable& red, const GainTable& green, const GainTable& blue) {
    // With steps of 1 the gains fall on adjacent pixels, at most 184 x 472 from the grid's start
    // on. The copy leaves the caller's grid as it was.
    SpecialPixInfo dense = grid;
    dense.stepX = 1;
    dense.stepY = 1;
    ApplySpatialGainHPChroma(image, dense, red, green, blue);
}

void ApplySpatialGainHPLuma(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const SpecialPixInfo& grid,
                            const GainTable& b0, const GainTable& b1, const GainTable& b2, const GainTable& b3) {
    if (grid.IsEmpty()) return;
    const GainTable* tables[] = {&b0, &b1, &b2, &b3};
    std::vector<float> lines[4];
    GridCorner at(grid, 1);
    // 2 * y + 1 is the lower sample row of a block, so a block cut off by the border is skipped;
    // the columns are treated likewise.
    for (int j = 0, y = at.y; j < kGridRows && 2 * y + 1 < bluePlane.GetRows(); ++j, y += at.stepY) {
        for (int k = 0; k < 4; ++k) InterpolateGridRow(*tables[k], j, lines[k]);
        for (int i = 0, x = at.x; i < kGridCols && 2 * x + 1 < bluePlane.GetCols(); ++i, x += at.stepX)
            for (int k = 0; k < 4; ++k) {
                FPixelClassFlt32Mono& sample = *bluePlane.PixelAt(2 * x + k % 2, 2 * y + k / 2);
                // Along the row the gain is not interpolated but changes in steps: columns 0 to 15
                // take the first entry, and column 40 takes the third. Past the end of the line
                // its last entry holds.
                sample = sample * lines[k][std::min<size_t>(i / kColsPerTableCol, lines[k].size() - 1)];
            }
    }
}

void ExtractHPFromLuma(HighlightPixelPlanes& pixels, const FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane,
                       const SpecialPixInfo& grid) {
    ForLumaSamples(bluePlane, grid, pixels, [](const auto& sample, auto& stored) { stored = sample; });
}

void RearrangeHPToBch(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const HighlightPixelPlanes& pixels,
                      const SpecialPixInfo& grid) {
    ForLumaSamples(bluePlane, grid, pixels, [](auto& sample, const auto& stored) { sample = stored; });
}

void ExtractHPFromChroma(FPixmapTemplate<FPixelClassFlt32RGB>& pixels,
                         const FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid) {
    // Takes over whole pixels, red and green included.
    ForHighlightPixels(image.GetCols(), image.GetRows(), GridCorner(grid, 1), pixels,
                       [&](int x, int y, int i, int j) { *pixels.PixelAt(i, j) = *image.PixelAt(x, y); });
}

void RearrangeHPToBch(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FPixmapTemplate<FPixelClassFlt32RGB>& pixels,
                      const SpecialPixInfo& grid) {
    // Writes back blue alone, so changes made to red and green in `pixels` do not reach the
    // picture.
    ForHighlightPixels(image.GetCols(), image.GetRows(), GridCorner(grid, 1), pixels,
                       [&](int x, int y, int i, int j) { image.PixelAt(x, y)->b = pixels.PixelAt(i, j)->b; });
}

}  // namespace FPixelProc2
