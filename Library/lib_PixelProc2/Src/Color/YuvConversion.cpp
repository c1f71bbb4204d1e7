/*
 * Converts a band of a float picture between RGB and YUV in place: both band functions hand a
 * pixel formula to one row loop, which works on `secondMap` alone and counts `lastRow` as part of
 * the band.
 */
#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

// Each result is a sum in double precision, from left to right.
template <class Convert>
static void ConvertRows(void* record, const Convert& convert) {
    auto band = static_cast<PixBandRecord*>(record);
    auto picture = static_cast<FPixmapTemplate<FPixelClassFlt32RGB>*>(band->secondMap);
    for (uint32_t y = band->firstRow; y <= band->lastRow; ++y) {
        FPixelClassFlt32RGB* row = picture->GetRowPtr(static_cast<int>(y));
        for (int x = 0; x < picture->GetCols(); ++x) {
            double a = row[x].r, b = row[x].g, c = row[x].b;
            convert(a, b, c);
            row[x].r = static_cast<float>(a);
            row[x].g = static_cast<float>(b);
            row[x].b = static_cast<float>(c);
        }
    }
}

void XDoRGB2YUV(void* record) {
    ConvertRows(record, [](double& r, double& g, double& b) {
        double y = 0.299 * r + 0.587 * g + 0.114 * b;
        double u = -0.14713 * r - 0.28886 * g + 0.436 * b;
        // Written last, as y and u need the old blue; the new r and g wait in y and u because this
        // sum still reads the old ones.
        b = 0.615 * r - 0.51499 * g - 0.10001 * b;
        r = y, g = u;
    });
}

void XDoYUV2RGB(void* record) {
    ConvertRows(record, [](double& y, double& u, double& v) {
        double r = y + 1.13983 * v;
        double g = y - 0.39465 * u - 0.5806 * v;
        // By now r and g have used the old v, while y and u must still be unchanged.
        v = y + 2.03211 * u;
        y = r, u = g;
    });
}
