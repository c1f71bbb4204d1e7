#include "Library/lib_PixelProc2/Src/TransformColor/Upsampling.h"

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Sharpen/ResizeSharp.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

constexpr char kNoMemory[] = "OriginalPellionUpsampling(): No memory\n";

// `target` gets the rows of the whole enlarged picture from `firstRow` on.
template <class Pixel>
void Enlarge(const FPixmapTemplate<Pixel>& source, const FSize& size, int firstRow, FPixmapTemplate<Pixel> target) {
    constexpr unsigned int kTaps = 4;
    std::vector<unsigned char> tables(GetResizeScratchSize({source.GetCols(), source.GetRows()}, size, false, kTaps));
    ResizeImage(static_cast<unsigned>(size.GetCols()), static_cast<unsigned>(size.GetRows()),
                static_cast<unsigned>(firstRow), static_cast<unsigned>(firstRow + target.GetRows() - 1), &target,
                &source, false, RESIZE_GAUSSIAN, kTaps, tables.data(), tables.size());
}

}  // namespace

EnlargedRows OriginalPellionUpsampling(const FPixmapTemplate<FPixelClass48RGB>& image,
                                       const FPixmapTemplate<FPixelClass16SMono>& retinex, const FSize& size,
                                       int firstRow, int rows, const EnlargementOptions& options, Scratch& scratch) {
    constexpr int kOverlap = 5;  // more than the sharpening sees
    const int first = std::max(firstRow - kOverlap, 0), end = std::min(firstRow + rows + kOverlap, size.GetRows());
    const int cols = size.GetCols();
    const auto band = scratch.CarveMap<FPixelClass48RGB>(cols, end - first, kNoMemory);
    const auto bandRetinex = scratch.CarveMap<FPixelClass16SMono>(cols, rows, kNoMemory);
    Enlarge(image, size, first, band);
    auto forRows = [](int count, auto change) {
        ForRowBands(static_cast<uint32_t>(count), NumSysCores(), [&](int firstOfBand, int lastOfBand) {
            for (int y = firstOfBand; y <= lastOfBand; ++y) change(y);
        });
    };
    if (options.grain) {
        // What the sharpening takes for blue.
        forRows(end - first, [&](int y) {
            for (int x = 0; x < cols; ++x) band.PixelAt(x, y)->b = band.PixelAt(x, y)->r;
        });
    }
    ResizeSharp(band, options.strongSharpen ? 2.0f : 1.0f);
    const FPixmapTemplate<FPixelClass48RGB> wanted(band.GetRowPtr(firstRow - first), cols, rows);
    if (options.grain) {
        // As fine as it was: the grain of the small picture, side by side.
        forRows(rows, [&](int y) {
            const FPixelClass48RGB* grain = image.GetRowPtr((firstRow + y) % image.GetRows());
            for (int x = 0; x < cols; ++x) wanted.PixelAt(x, y)->b = grain[x % image.GetCols()].b;
        });
    }
    Enlarge(retinex, size, firstRow, bandRetinex);
    return {wanted, bandRetinex};
}
