#include "Library/lib_PixelProc2/Src/Parameters/GrayBalanceGains.h"

#include <atomic>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

template <class Pixel>
static void KeepBrightness(const FPixmapTemplate<Pixel>& image, FColorFloat32& gains) {
    if (gains == FColorFloat32(1)) return;
    std::atomic<int64_t> r = 0, g = 0, b = 0;
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        int64_t red = 0, green = 0, blue = 0;
        for (int y = first; y <= last; ++y) {
            const Pixel* row = image.GetRowPtr(y);
            for (int x = 0; x < image.GetCols(); ++x) red += row[x].r, green += row[x].g, blue += row[x].b;
        }
        r += red, g += green, b += blue;
    });
    const double count = static_cast<double>(image.GetRows()) * image.GetCols();
    const FColorFloat mean =
        FColorFloat(static_cast<double>(r), static_cast<double>(g), static_cast<double>(b)) / count;
    const float before = static_cast<float>(mean.Luminance());
    const float after = static_cast<float>((gains * mean).Luminance());
    if (after > 0) gains *= before / after;
}

void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48RGB>& image, FColorFloat32& gains) {
    KeepBrightness(image, gains);
}
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48SRGB>& image, FColorFloat32& gains) {
    KeepBrightness(image, gains);
}
