/*
 * Fades pixels to grey along a brightness ramp. Blend does the arithmetic for one pixel; the two
 * entry points differ in where colours come from and go to. One rewrites a 16-bit image in place,
 * the other leaves its float image alone and writes one weighted value per pixel to a plane.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/Kesta_HN.h"

#include <algorithm>
#include <span>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace FPixelProc2 {

static double Sum(const FColorFloat& c) { return c.r + c.g + c.b; }

// `seen` is the colour as the ramp counts it.
static FColorFloat32 Blend(const FColorFloat& color, const FColorFloat& seen, const BrightnessRamp& ramp) {
    if (!(ramp.strength > 0)) return FColorFloat32(color);
    // With a start of 1000 and a range of 2000, brightness 2000 gives 0.5: half the colour stays
    // and half the grey is added, before strength mixes this with the original.
    const double weight = Limit((Sum(ramp.brightness * seen) - ramp.start) / ramp.range, 0.0, 1.0);
    const FColorFloat grey(weight * Sum(ramp.grey * seen));
    return FColorFloat32(color * (1 - ramp.strength)) + FColorFloat32(color * (1 - weight) + grey) * ramp.strength;
}

void Kesta_HN(FPixmapTemplate<FPixelClass48SRGB>& image, const BrightnessRamp& ramp, const FColorMatrix* colors) {
    auto whole = [](float value) { return static_cast<int16_t>(Limit(value, -32768.0f, 32767.0f)); };
    for (int y = 0; y < image.GetRows(); ++y)
        for (FPixelClass48SRGB& p : std::span(image.GetRowPtr(y), static_cast<size_t>(image.GetCols()))) {
            const FColorFloat32 color(p.r, p.g, p.b);
            // The matrix only steers weight and grey; what fades is the pixel as stored.
            const FColorFloat32 blended = Blend(color, colors ? *colors * color : color, ramp);
            p.r = whole(blended.r), p.g = whole(blended.g), p.b = whole(blended.b);
        }
}

void Kesta_HN(FPixmapTemplate<FPixelClassFlt32Mono>& plane, const FPixmapTemplate<FPixelClassFlt32RGB>& image,
              const BrightnessRamp& ramp, const FColorFloat32& weights, int firstRow, int lastRow) {
    auto limit = [](float value) { return Limit(value, 0.0f, 32767.0f); };
    // The last row is cut to the picture, the first is not, so it must not be negative.
    for (int y = firstRow; y <= std::min(lastRow, image.GetRows() - 1); ++y)
        for (int x = 0; x < image.GetCols(); ++x) {
            const FColorFloat32 color = *image.PixelAt(x, y), blended = Blend(color, color, ramp);
            *plane.PixelAt(x, y) =
                weights.r * limit(blended.r) + weights.g * limit(blended.g) + weights.b * limit(blended.b);
        }
}

}  // namespace FPixelProc2
