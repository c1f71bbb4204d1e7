/*
 * Multiplies pixels by gains that vary over the picture, and separately sends the blue of pixels
 * on a regular grid through a curve. Both forms of ApplyGains end in one row loop: one brings a
 * finished row of gains, the other interpolates a row from three tables for each picture row.
 */
#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/ApplyGains.h"

#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/GainRows.h"

namespace FPixelProc2 {

namespace {

// `round` makes whole numbers, for pixels that hold them.
template <class Walk, class Pixel>
void MultiplyRow(std::span<Pixel> row, const std::vector<float> (&gains)[3], const FColorFloat& offset,
                 const FColorFloat& gain, double (*round)(double)) {
    const auto cols = static_cast<int>(row.size());
    if (cols == 0) return;
    Walk r = Walk::From(gains[0], cols, 0), g = Walk::From(gains[1], cols, 0), b = Walk::From(gains[2], cols, 0);
    for (int x = 0; x < cols; ++x) {
        Pixel& p = row[static_cast<size_t>(x)];
        // The offset comes off before the gains and is not put back: a pixel of 300 with offset
        // 100, table gain 1.5 and gain 2 becomes 600. Float pixels take this as it is, without
        // rounding or limits.
        const FColorFloat color = FColorFloat(r(x), g(x), b(x)) * gain * (FColorFloat(p.r, p.g, p.b) - offset);
        if constexpr (std::is_same_v<Pixel, FPixelClassFlt32RGB>) {
            p = FColorFloat32(color);
        } else {
            // Limiting has to come before the cast, which is undefined for a double outside the
            // range of int16_t.
            auto whole = [round](double v) { return static_cast<int16_t>(Limit(round(v), -32768.0, 32767.0)); };
            p.r = whole(color.r), p.g = whole(color.g), p.b = whole(color.b);
        }
    }
}

template <class Visit>
void ForGrid(int cols, int rows, const SpecialPixInfo& grid, const Visit& visit) {
    if (grid.IsEmpty()) return;
    const auto stepY = static_cast<int>(grid.stepY);
    // Stays one step away from both ends: with start 3, step 8 and 100 columns, x runs 11, 19 and
    // so on to 91. The signed step lets the end fall below 0 in a picture smaller than a step,
    // which then has no visits. Steps must be above 0 for the loops to end.
    for (int y = static_cast<int>(grid.startY) + stepY; y < rows - stepY; y += stepY)
        for (int x = static_cast<int>(grid.startX) + grid.stepX; x < cols - grid.stepX; x += grid.stepX) visit(x, y);
}

void LookUp(float& blue, const ChannelCurves& lut) {
    // The mask serves as the last index of the curve, so values beyond either end take the end
    // entry; fractions are cut, so 300.9 reads entry 300.
    blue = lut.GetChannel(2)[static_cast<uint32_t>(Limit(blue, 0.0f, static_cast<float>(lut.GetMask())))];
}

}  // namespace

template <class Pixel>
void ApplyGains(std::span<Pixel> row, std::span<const FColorFloat32> gainRow, const FColorFloat& outGain) {
    const std::vector<float> gains[] = {ChannelGains(gainRow, &FColorFloat32::r),
                                        ChannelGains(gainRow, &FColorFloat32::g),
                                        ChannelGains(gainRow, &FColorFloat32::b)};
    // Adding a half and cutting toward 0 makes 2.5 into 3 but -2.7 into -2, so below 0 this is not
    // rounding to the nearest.
    MultiplyRow<GainWalk<float, double>>(row, gains, {}, outGain, [](double v) { return std::trunc(v + 0.5); });
}
// The template's body is in this source file, so other files can link only to the pixel types
// instantiated here.
template void ApplyGains(std::span<FPixelClass48SRGB>, std::span<const FColorFloat32>, const FColorFloat&);
template void ApplyGains(std::span<FPixelClassFlt32RGB>, std::span<const FColorFloat32>, const FColorFloat&);

template <class Pixel>
void ApplyGains(FPixmapTemplate<Pixel>& image, const FColorFloat& offset, const GainTable* red, const GainTable* green,
                const GainTable* blue, const FColorFloat& gain) {
    constexpr float kOne = 1;
    const GainTable none(&kOne, 1, 1);
    // One missing table drops all three for a single gain of 1, so the channels are never
    // corrected unevenly; offset and `gain` still apply.
    if (!red || !green || !blue) red = green = blue = &none;
    std::vector<float> gains[3];
    for (int y = 0; y < image.GetRows(); ++y) {
        GetInterpolatedSpatialGainRow(*red, y, image.GetRows(), gains[0]);
        GetInterpolatedSpatialGainRow(*green, y, image.GetRows(), gains[1]);
        GetInterpolatedSpatialGainRow(*blue, y, image.GetRows(), gains[2]);
        MultiplyRow<GainWalk<double>>(std::span(image.GetRowPtr(y), static_cast<size_t>(image.GetCols())), gains,
                                      offset, gain, RoundHalfUp);
    }
}
template void ApplyGains(FPixmapTemplate<FPixelClass48SRGB>&, const FColorFloat&, const GainTable*, const GainTable*,
                         const GainTable*, const FColorFloat&);
template void ApplyGains(FPixmapTemplate<FPixelClassFlt32RGB>&, const FColorFloat&, const GainTable*, const GainTable*,
                         const GainTable*, const FColorFloat&);

void ApplyLUTForBch(FPixmapTemplate<FPixelClassFlt32RGB>& image, const ChannelCurves& lut, const SpecialPixInfo& grid) {
    ForGrid(image.GetCols(), image.GetRows(), grid, [&](int x, int y) { LookUp(image.PixelAt(x, y)->b, lut); });
}

void ApplyLUTForBch(FPixmapTemplate<FPixelClassFlt32Mono>& bluePlane, const ChannelCurves& lut,
                    const SpecialPixInfo& grid) {
    ForGrid(bluePlane.GetCols() / 2, bluePlane.GetRows() / 2, grid, [&](int x, int y) {
        // The plane has four blue samples for each grid place, so the grid counts blocks of 2 x 2:
        // place (11, 19) changes columns 22 and 23 in rows 38 and 39.
        for (int i = 0; i < 4; ++i) LookUp(bluePlane.PixelAt(2 * x + i % 2, 2 * y + i / 2)->v, lut);
    });
}

}  // namespace FPixelProc2
