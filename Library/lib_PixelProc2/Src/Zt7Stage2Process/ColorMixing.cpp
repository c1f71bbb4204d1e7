#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/ColorMixing.h"

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

void XDoColorMixing(void* record) {
    auto band = static_cast<PixBandRecord*>(record);
    const auto& image = *static_cast<FPixmapTemplate<FPixelClass48RGB>*>(band->firstMap);
    FColorFloat weights = *static_cast<const FColorFloat*>(band->params);
    const auto sum = static_cast<float>(weights.r + weights.g + weights.b);
    if (sum == 0) weights = FColorFloat(1 / 3.0);
    if (sum != 1) weights /= weights.r + weights.g + weights.b;
    for (uint32_t y = band->firstRow; y <= band->lastRow; ++y) {
        FPixelClass48RGB* row = image.GetRowPtr(static_cast<int>(y));
        for (int x = 0; x < image.GetCols(); ++x) {
            double grey = row[x].r * weights.r + row[x].g * weights.g + row[x].b * weights.b;
            row[x].r = row[x].g = row[x].b = static_cast<uint16_t>(Limit(grey, 0.0, 65535.0));
        }
    }
}
