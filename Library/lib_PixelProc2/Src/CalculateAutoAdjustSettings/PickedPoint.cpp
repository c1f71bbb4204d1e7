/*
 * Leads from a picked point on the sensor to its place in the turned picture, to the mean colour
 * there and to the gains that make this colour grey. The three steps are separate functions that
 * share no state; the place found by the first is what the second takes.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/PickedPoint.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/ImageMean.h"
#include "Library/lib_Util/Src/FDebug.h"

std::optional<PictureOffset> NormalizeOffsetsAtPiker(float x, float y, const FRect& shown, int degrees) {
    const float cols = static_cast<float>(shown.GetCols()), rows = static_cast<float>(shown.GetRows());
    const float fromLeft = x - static_cast<float>(shown.GetLeft()), fromTop = y - static_cast<float>(shown.GetTop());
    const float toRight = cols - fromLeft, toBottom = rows - fromTop;
    // This also keeps the divisions below from meeting a size of 0.
    if (fromLeft < 0 || fromTop < 0 || toRight < 0 || toBottom < 0 || shown.IsEmpty()) return {};
    switch (degrees) {
        case 90:
            // Turning by 90 degrees swaps the axes, so each distance is divided by the side it
            // runs along. In an area of 400 x 300, a point 100 from the left on the top edge gets
            // X = 300 / 300 = 1 and Y = 100 / 400 = 0.25.
            return PictureOffset{toBottom / rows, fromLeft / cols};
        case 180:
            return PictureOffset{toRight / cols, toBottom / rows};
        case 270:
            return PictureOffset{fromTop / rows, toRight / cols};
        default:
            return PictureOffset{fromLeft / cols, fromTop / rows};
    }
}

FColorFloat CalculateMeanAround(const FPixmapTemplate<FPixelClass48RGB>& image, const PictureOffset& place,
                                FSize full) {
    constexpr int kReach = 4, kLeast = 3;
    struct Span {
        int first, end;
    };
    auto around = [](float offset, int size, int fullSize) {
        const int middle = static_cast<int>(offset * static_cast<float>(size));
        // At full size the reach is 4 and the span 8 pixels. A picture of 1000 columns out of 4000
        // gets a reach of 1, whose 2 pixels are too few, so 3 around the middle are taken.
        const int reach = static_cast<int>(int64_t{kReach} * size / std::max(fullSize, 1));
        const Span span =
            2 * reach < kLeast ? Span{middle - 1, middle - 1 + kLeast} : Span{middle - reach, middle + reach};
        return Span{std::max(span.first, 0), std::min(span.end, size)};
    };
    const Span columns = around(place.m_fX, image.GetCols(), full.GetCols());
    const Span rows = around(place.m_fY, image.GetRows(), full.GetRows());
    FDebugPrintf("Actual crop: y1: %d, y2 %d, x1: %d, x2 %d\n", rows.first, rows.end, columns.first, columns.end);
    return CalculateImageMean(image, {columns.first, rows.first, columns.end, rows.end}, false);
}

FColorFloat GetGrayBalanceGains(const FColorFloat& color, bool composed) {
    const double least = std::min({color.r, color.g, color.b});
    // Written as a negation so that a not-a-number here also leaves the colours alone.
    if (!(least > 0)) return FColorFloat(1);
    constexpr double kDecoding = 2.4;
    // The weakest channel keeps gain 1: 200, 100, 50 gives 0.25, 0.5, 1. In composed pictures the
    // quotient is decoded by the power, so 0.5 becomes about 0.19.
    auto gain = [&](double channel) { return composed ? std::pow(least / channel, kDecoding) : least / channel; };
    return {gain(color.r), gain(color.g), gain(color.b)};
}
