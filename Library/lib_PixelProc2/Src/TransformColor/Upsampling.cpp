/*
 * Enlarges a band of rows of a 48-bit picture, sharpens it in scratch memory and puts film grain
 * back at its old size. Both entry points go through MakeRows and differ in the enlarger they hand
 * it: one resizes image and retinex and returns views into the scratch memory, the other runs
 * super-resolution and copies the rows to the output. Where the third channel holds grain, red
 * stands in for it until sharpening is done, and the grain is then read from the small picture.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/Upsampling.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/SRCNN/ResampleOutputBySRCNN.h"
#include "Library/lib_PixelProc2/Src/Sharpen/ResizeSharp.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

using Image = FPixmapTemplate<FPixelClass48RGB>;

constexpr char kNoMemory[] = "Upsampling: No memory\n";

// Rows run at the same time and in no fixed order, so `change` may write only to its own row.
template <class Change>
void ForRows(int rows, const Change& change) {
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) change(y);
    });
}

// `target` gets the rows of the whole enlarged picture from `firstRow` on.
template <class Pixel>
void Enlarge(const FPixmapTemplate<Pixel>& source, const FSize& size, int firstRow, FPixmapTemplate<Pixel> target) {
    constexpr unsigned int kTaps = 4;
    std::vector<unsigned char> tables(GetResizeScratchSize({source.GetCols(), source.GetRows()}, size, false, kTaps));
    // The last row is inclusive: 60 rows from row 95 on end at 154. Flag and taps must match those
    // that sized the tables.
    ResizeImage(static_cast<unsigned>(size.GetCols()), static_cast<unsigned>(size.GetRows()),
                static_cast<unsigned>(firstRow), static_cast<unsigned>(firstRow + target.GetRows() - 1), &target,
                &source, false, RESIZE_GAUSSIAN, kTaps, tables.data(), tables.size());
}

// Red takes the place of film grain, which filters over all channels would take for light.
void CopyWithoutGrain(const Image& from, const Image& to) {
    ForRows(from.GetRows(), [&](int y) {
        for (int x = 0; x < from.GetCols(); ++x) {
            FPixelClass48RGB pixel = *from.PixelAt(x, y);
            // The pixel was copied beforehand, so `from` and `to` may be the same picture.
            pixel.b = pixel.r;
            *to.PixelAt(x, y) = pixel;
        }
    });
}

// The wanted rows, enlarged by `enlarge(band, first row)` and sharpened.
template <class Enlarger>
Image MakeRows(const Image& image, const FSize& size, int firstRow, int rows, const EnlargementOptions& options,
               float sharpLimit, Scratch& scratch, const Enlarger& enlarge) {
    constexpr int kOverlap = 5;  // more than the filters see beside a row
    // Rows 100 to 149 of 1000 are made as 95 to 154, so sharpening finds real neighbours at both
    // ends. At the picture's edges the overlap shrinks: from row 2 on, the band starts at 0.
    const int first = std::max(firstRow - kOverlap, 0), end = std::min(firstRow + rows + kOverlap, size.GetRows());
    const int cols = size.GetCols();
    const Image band = scratch.CarveMap<FPixelClass48RGB>(cols, end - first, kNoMemory);
    enlarge(band, first);
    if (options.grain) CopyWithoutGrain(band, band);
    ResizeSharp(band, options.strongSharpen ? 2.0f : 1.0f, sharpLimit);
    // A view into the band without the overlap: in the example it starts at band row 5.
    const Image wanted(band.GetRowPtr(firstRow - first), cols, rows);
    if (options.grain) {
        // As fine as it was: the grain of the small picture, side by side.
        ForRows(rows, [&](int y) {
            // Counted from the top of the whole picture, so the pattern doesn't depend on how
            // calls cut the rows: with 1000 source rows, output row 1003 takes row 3.
            const FPixelClass48RGB* grain = image.GetRowPtr((firstRow + y) % image.GetRows());
            for (int x = 0; x < cols; ++x) wanted.PixelAt(x, y)->b = grain[x % image.GetCols()].b;
        });
    }
    return wanted;
}

template <class Pixel>
void CopyResult(const Image& rows, const FPixmap& output, int most) {
    ForRows(output.GetRows(), [&](int y) {
        auto* to = static_cast<Pixel*>(output.GetRowPtr(y));
        for (int x = 0; x < output.GetCols(); ++x) {
            const FPixelClass48RGB& from = *rows.PixelAt(x, y);
            // Values are capped, not rescaled: for 8 bits 300 becomes 255.
            to[x] = FColorInt(std::min<int>(from.r, most), std::min<int>(from.g, most), std::min<int>(from.b, most));
        }
    });
}

}  // namespace

EnlargedRows OriginalPellionUpsampling(const Image& image, const FPixmapTemplate<FPixelClass16SMono>& retinex,
                                       const FSize& size, int firstRow, int rows, const EnlargementOptions& options,
                                       Scratch& scratch) {
    const Image enlarged = MakeRows(image, size, firstRow, rows, options, kSharpLimit, scratch,
                                    [&](const Image& band, int first) { Enlarge(image, size, first, band); });
    const auto enlargedRetinex = scratch.CarveMap<FPixelClass16SMono>(size.GetCols(), rows, kNoMemory);
    // Nothing filters the retinex afterwards, so it needs no overlap.
    Enlarge(retinex, size, firstRow, enlargedRetinex);
    return {enlarged, enlargedRetinex};
}

void CustomOutputProcess(const Image& image, const FSize& size, int firstRow, const EnlargementOptions& options,
                         Scratch& scratch, const FPixmap& output) {
    const FPixmap::Type type = output.GetPixelType();
    const bool wide = type == FPixmap::RGB48;
    Image colors = image;
    if (options.grain) {
        // A copy, because MakeRows still reads the grain from `image`.
        colors = scratch.CarveMap<FPixelClass48RGB>(image.GetCols(), image.GetRows(), kNoMemory);
        CopyWithoutGrain(image, colors);
    }
    const Image rows =
        MakeRows(image, size, firstRow, output.GetRows(), options, wide ? kSharpLimit16Bit : kSharpLimit8Bit, scratch,
                 [&](const Image& band, int first) { FPixelProc2::ResampleOutputBySRCNN(band, colors, first, type); });
    if (wide) CopyResult<FPixelClass48RGB>(rows, output, 65535);
    if (type == FPixmap::RGB24) CopyResult<FPixelClass24RGB>(rows, output, 255);
    if (type == FPixmap::ARGB32) CopyResult<FPixelClass32ARGB>(rows, output, 255);
}
