/*
 * Multiplies channels of a picture by gains interpolated from coarse tables. For each row the
 * table is first interpolated vertically into a line of gains, and a GainWalk then runs along that
 * line from left to right. The public functions differ in what they feed into this: the channels,
 * the part of a larger area, or the places of a grid. A walk changes with each call, so it is made
 * anew for each row and channel.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainTables.h"

#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainWalk.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace FPixelProc2 {

namespace {

// A channel of a colour picture and its gains.
struct ChannelGains {
    // A pointer to member, so that one loop serves red, green and blue alike.
    float FPixelClassFlt32RGB::*channel;
    const GainTable& table;
};

void ApplyGains(FPixmapTemplate<FPixelClassFlt32RGB>& image, std::initializer_list<ChannelGains> channels,
                const FRect& window, const FRect& reference) {
    // An empty area has no size to spread the table over.
    if (reference.IsEmpty()) return;
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        // Each band has its own buffer, as bands may run at the same time.
        std::vector<float> line;
        for (int y = first; y <= last; ++y)
            for (const auto& [channel, table] : channels) {
                // Rows count from the top of the reference area: row 20 of a window that starts at
                // 100, within 481 rows and with 5 table rows, gives 120 / 480 * 4 = 1, the second
                // table row.
                InterpolateGainRow(table, TableRow<float>(table.GetRows(), window.GetTop() + y, reference.GetRows()),
                                   line);
                // The last of several points lies one past the last column of the area, whereas
                // the last table row falls on the last picture row.
                auto gain = GainWalk<double>::From(line, reference.GetCols(), window.GetLeft());
                FPixelClassFlt32RGB* row = image.GetRowPtr(y);
                // No column may be skipped, since each call moves the gain on by one column's
                // slope.
                for (int x = 0; x < image.GetCols(); ++x)
                    row[x].*channel = static_cast<float>(row[x].*channel * gain(window.GetLeft() + x));
            }
    });
}

FRect Whole(const FPixmap& image) { return {0, 0, image.GetCols(), image.GetRows()}; }

void MultiplyBlock(FPixmapTemplate<FPixelClassFlt32Mono>& plane, int x, int y, float gain) {
    // Chroma pixel (3, 5) covers columns 6 and 7 of rows 10 and 11.
    for (int row : {2 * y, 2 * y + 1})
        for (int col : {2 * x, 2 * x + 1}) *plane.PixelAt(col, row) = *plane.PixelAt(col, row) * gain;
}

// `multiply` gets the places of the grid in a picture of this size, and their gains.
template <class T, class Multiply>
void WalkGrid(int cols, int rows, const SpecialPixInfo& grid, const GainTable& table, const Multiply& multiply) {
    if (grid.IsEmpty()) return;
    std::vector<float> line;
    auto stepY = static_cast<int>(grid.stepY);
    // Places within one step of the far border are left out too: from 3 in steps of 8 with 100
    // rows, 11 to 91 are visited, but neither 3 nor 99.
    for (int y = static_cast<int>(grid.startY) + stepY; y < rows - stepY; y += stepY) {
        InterpolateGainRow(table, TableRow<float>(table.GetRows(), y, rows), line);
        auto gain = GainWalk<T>::From(line, cols, 0);
        // The gain depends on the number of calls, so the places are visited from left to right,
        // each once.
        for (int x = static_cast<int>(grid.startX) + grid.stepX; x < cols - grid.stepX; x += grid.stepX)
            multiply(x, y, gain(x));
    }
}

}  // namespace

void ApplyColorShadingGain(FPixmapTemplate<FPixelClassFlt32RGB>& image, const GainTable& red, const GainTable& blue,
                           const FRect& window, const FRect& reference) {
    ApplyGains(image, {{&FPixelClassFlt32RGB::r, red}, {&FPixelClassFlt32RGB::b, blue}}, window, reference);
}

void ApplyColorShadingGain(FPixmapTemplate<FPixelClassFlt32RGB>& image, const GainTable& red, const GainTable& blue) {
    ApplyColorShadingGain(image, red, blue, Whole(image), Whole(image));
}

void ApplySpatialGains(FPixmapTemplate<FPixelClassFlt32RGB>& image, const GainTable& red, const GainTable& green,
                       const GainTable& blue) {
    ApplyGains(image,
               {{&FPixelClassFlt32RGB::r, red}, {&FPixelClassFlt32RGB::g, green}, {&FPixelClassFlt32RGB::b, blue}},
               Whole(image), Whole(image));
}

void ApplyColorShadingGain(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const GainTable& blue, const FRect& window,
                           const FRect& reference) {
    // Both rectangles come in samples of the blue plane and are halved to chroma pixels; a left
    // edge of 5 becomes 2.
    const int cols = reference.GetCols() / 2, rows = reference.GetRows() / 2;
    const int left = window.GetLeft() / 2, top = window.GetTop() / 2;
    // Checked after halving, because a size of 1 becomes 0.
    if (cols <= 0 || rows <= 0) return;
    // Bands consist of chroma rows, so both sample rows of a block stay in one band. An odd last
    // row or column remains unchanged.
    ForRowBands(static_cast<uint32_t>(bluePlane.GetRows() / 2), NumSysCores(), [&](int first, int last) {
        std::vector<float> line;
        for (int y = first; y <= last; ++y) {
            InterpolateGainRow(blue, TableRow<float>(blue.GetRows(), top + y, rows), line);
            auto gain = GainWalk<float>::From(line, cols, left);
            for (int x = 0; x < bluePlane.GetCols() / 2; ++x) MultiplyBlock(bluePlane, x, y, gain(left + x));
        }
    });
}

void ApplyColorShadingGain(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const GainTable& blue) {
    ApplyColorShadingGain(bluePlane, blue, Whole(bluePlane), Whole(bluePlane));
}

void ApplySpatialGainForBch(FPixmapTemplate<FPixelClassFlt32RGB>& image, const SpecialPixInfo& grid,
                            const GainTable& blue) {
    WalkGrid<double>(image.GetCols(), image.GetRows(), grid, blue, [&](int x, int y, double gain) {
        FPixelClassFlt32RGB* pixel = image.PixelAt(x, y);
        pixel->b = static_cast<float>(pixel->b * gain);
    });
}

void ApplySpatialGainForBch(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const SpecialPixInfo& grid,
                            const GainTable& blue) {
    // The grid counts in chroma pixels, so the plane is presented at half its size; MultiplyBlock
    // doubles the places again.
    WalkGrid<float>(bluePlane.GetCols() / 2, bluePlane.GetRows() / 2, grid, blue,
                    [&](int x, int y, float gain) { MultiplyBlock(bluePlane, x, y, gain); });
}

}  // namespace FPixelProc2
