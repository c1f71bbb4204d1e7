#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

FColorFloat MixingShares(const FColorFloat& weights) {
    const double sum = weights.r + weights.g + weights.b;
    const auto rounded = static_cast<float>(sum);
    if (rounded == 0) return FColorFloat(1 / 3.0);
    return rounded == 1 ? weights : weights / sum;
}

void XDoColorMixing(void* record) {
    auto band = static_cast<PixBandRecord*>(record);
    const auto& image = *static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->firstMap);
    const FColorFloat shares = MixingShares(*static_cast<const FColorFloat*>(band->params));
    for (uint32_t y = band->firstRow; y <= band->lastRow; ++y) {
        FPixelClass48RGB* row = image.GetRowPtr(static_cast<int>(y));
        for (int x = 0; x < image.GetCols(); ++x) {
            double grey = row[x].r * shares.r + row[x].g * shares.g + row[x].b * shares.b;
            row[x].r = row[x].g = row[x].b = static_cast<uint16_t>(Limit(grey, 0.0, 65535.0));
        }
    }
}
