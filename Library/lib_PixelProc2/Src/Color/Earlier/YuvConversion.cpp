/*
 * Runs the per-pixel RGB and YUV conversions over one band of rows, so that bands can be handed to
 * different threads. Both entry points share one loop and differ only in the conversion passed to
 * it.
 */
#include "Library/lib_PixelProc2/Src/Color/Earlier/YuvConversion.h"

#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

template <class Convert>
static void ConvertRows(void* record, const Convert& convert) {
    // The record must be a PixBandRecord whose second map is a float RGB picture; lastRow is
    // included.
    auto band = static_cast<PixBandRecord*>(record);
    auto picture = static_cast<FPixmapTemplate<FPixelClassFlt32RGB>*>(band->secondMap);
    for (uint32_t y = band->firstRow; y <= band->lastRow; ++y) {
        FPixelClassFlt32RGB* row = picture->GetRowPtr(static_cast<int>(y));
        for (int x = 0; x < picture->GetCols(); ++x) {
            // The conversion changes its arguments, so it works on double copies that are narrowed
            // once.
            double a = row[x].r, b = row[x].g, c = row[x].b;
            convert(a, b, c);
            row[x].r = static_cast<float>(a);
            row[x].g = static_cast<float>(b);
            row[x].b = static_cast<float>(c);
        }
    }
}

void XDoRGB2YUV(void* record) { ConvertRows(record, RGB2YUV<double>); }
void XDoYUV2RGB(void* record) { ConvertRows(record, YUV2RGB<double>); }
