/*
 * Keeps a colour balance from changing how bright the picture is: the mean colour's luminance is
 * taken with and without the gains, and the gains are multiplied by the ratio. Stage 4 sums the
 * whole picture in threaded bands, while the other form works on an area and reuses a mean that
 * the caller keeps.
 */
#include "Library/lib_PixelProc2/Src/Parameters/GrayBalanceGains.h"

#include <atomic>

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/ImageMean.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"

template <class Pixel>
static void KeepBrightness(const FPixmapTemplate<Pixel>& image, FColorFloat32& gains) {
    if (gains == FColorFloat32(1)) return;
    std::atomic<int64_t> r = 0, g = 0, b = 0;
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        // A band sums in its own variables and adds to the shared atomics once, so that threads
        // don't contend for them at each pixel.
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
    // Luminance 1000 before and 1250 after scales the gains by 0.8. An empty picture fails the
    // test too, because its mean is NaN.
    if (after > 0) gains *= before / after;
}

void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48RGB>& image, FColorFloat32& gains) {
    KeepBrightness(image, gains);
}
void AdjustGrayBalanceGainsStage4QD(const FPixmapTemplate<FPixelClass48SRGB>& image, FColorFloat32& gains) {
    KeepBrightness(image, gains);
}

template <class Pixel>
void AdjustGrayBalanceGains(const FPixmapTemplate<Pixel>& image, const FRect& area, bool monochrome, FColorFloat& mean,
                            FColorFloat& gains) {
    if (gains == FColorFloat(1)) return;
    // NaN is measured anew as well. Channels above 0 are taken as they are, so the caller must
    // reset the mean when picture or area changes.
    if (!(mean.r > 0 && mean.g > 0 && mean.b > 0)) {
        FDebugPrintf("Image mean needed for Gray balance\n");
        mean = CalculateImageMean(image, area, monochrome);
    }
    const double after = (gains * mean).Luminance();
    if (after > 0) gains *= mean.Luminance() / after;
}
template void AdjustGrayBalanceGains(const FPixmapTemplate<FPixelClass48RGB>&, const FRect&, bool, FColorFloat&,
                                     FColorFloat&);
template void AdjustGrayBalanceGains(const FPixmapTemplate<FPixelClass48SRGB>&, const FRect&, bool, FColorFloat&,
                                     FColorFloat&);
