/*
 * Measures a picture's channels and writes the result to the debug print. Both public overloads go
 * through one template, which visits the pixels inside the margin and sees each as whole numbers,
 * by the conversion that fits its pixel type.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ReportStatsX.h"

#include <algorithm>

#include "Library/lib_Util/Src/FDebug.h"

static FColorInt WholeColor(const FPixelClassFlt32RGB& pixel) { return FColorInt(FColorFloat32(pixel)); }
static FColorInt WholeColor(const FPixelClass48SRGB& pixel) { return pixel; }

template <class Pixel>
static void Report(const char* label, const FPixmapTemplate<Pixel>& image, int margin) {
    if (FDebugPrintf("***** %s; ", label) == 0) return;
    FColorFloat least(1000), most(-1000), sum;
    for (int y = margin; y < image.GetRows() - margin; ++y) {
        for (int x = margin; x < image.GetCols() - margin; ++x) {
            const FColorFloat color(WholeColor(*image.PixelAt(x, y)));
            least = {std::min(least.r, color.r), std::min(least.g, color.g), std::min(least.b, color.b)};
            most = {std::max(most.r, color.r), std::max(most.g, color.g), std::max(most.b, color.b)};
            sum += color;
        }
    }
    // Negative sizes count as 0, and the divisor is at least 1, so a margin that leaves no pixels
    // can't divide by zero. A picture of 100 x 80 with a margin of 10 has 80 * 60 = 4800 pixels.
    const double rows = std::max(0, image.GetRows() - 2 * margin), cols = std::max(0, image.GetCols() - 2 * margin);
    const FColorFloat mean = sum / std::max(1.0, rows * cols);
    FDebugPrintf("cfMinPix = %g %g %g; \ncfMaxPix = %g %g %g; cfAvgPix = %g %g %g\n", least.r, least.g, least.b, most.r,
                 most.g, most.b, mean.r, mean.g, mean.b);
}

void ReportStatsX(const char* label, const FPixmapTemplate<FPixelClassFlt32RGB>& image, int margin) {
    Report(label, image, margin);
}
void ReportStatsX(const char* label, const FPixmapTemplate<FPixelClass48SRGB>& image, int margin) {
    Report(label, image, margin);
}
