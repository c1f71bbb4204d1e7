#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

// Single values from between the pixels of a picture, for callers that go their own way through it; CropSizeRotate
// blends whole areas the same. Places count in sixteenths of a pixel. The 4 x 4 pixels around them must lie inside the
// picture: nothing is checked. `kernel` is what MakeInterpKernel gives.
namespace FPixelProc2 {

// Adds 4 x 4 samples up, `step` apart along a row. `corner` is the first of them.
template <class Sum, class Sample, class Weight>
Sum BlendSamples(const Sample* corner, ptrdiff_t step, ptrdiff_t line, int x, int y, const Weight* kernel) {
    const Weight* weight = kernel + ((y & 15) * 16 + (x & 15)) * 16;
    Sum sum = 0;
    for (int row = 0; row < 4; ++row)
        for (int col = 0; col < 4; ++col) sum += static_cast<Weight>(corner[row * line + col * step]) * *weight++;
    return sum;
}

// A sample of a float picture with three channels, or of a plane.
inline float GetInterpolatedSample32FRGB(const float* corner, ptrdiff_t line, int x, int y, const float* kernel) {
    return BlendSamples<float>(corner, 3, line, x, y, kernel);
}
template <class Sample>  // float, int16_t
float GetInterpolatedSample32FMono(const Sample* corner, ptrdiff_t line, int x, int y, const float* kernel) {
    return BlendSamples<float>(corner, 1, line, x, y, kernel);
}

template <class Pixel>  // 8Mono, 16SMono: int, cut off towards 0; Flt32Mono: float
auto GetInterpolatedMono(const FPixmapTemplate<Pixel>& plane, int x, int y, const float* kernel) {
    using Sample = typename Pixel::Sample;
    const Sample* corner = &plane.PixelAt((x >> 4) - 1, (y >> 4) - 1)->v;
    const auto line = static_cast<ptrdiff_t>(plane.GetBytesPerLine() / sizeof(Sample));
    if constexpr (std::is_same_v<Sample, float>)
        return GetInterpolatedSample32FMono(corner, line, x, y, kernel);
    else
        return static_cast<int>(BlendSamples<double>(corner, 1, line, x, y, kernel));
}

// A colour whose channels may each lie at a place of their own. Whole numbers are rounded but not limited.
template <class Pixel>  // 48RGB, 48SRGB: FColorInt; Flt32RGB: FColorFloat32
auto GetInterpolatedRGB(const FPixmapTemplate<Pixel>& image, const FColorInt& x, const FColorInt& y,
                        const float* kernel) {
    using Sample = typename Pixel::Sample;
    const auto line = static_cast<ptrdiff_t>(image.GetBytesPerLine() / sizeof(Sample));
    auto channel = [&](int c, int atX, int atY) {
        const Sample* corner = &image.PixelAt((atX >> 4) - 1, (atY >> 4) - 1)->r + c;
        if constexpr (Pixel::Type() == FPixmap::Flt32RGB)
            return GetInterpolatedSample32FRGB(corner, line, atX, atY, kernel);
        else
            return CutHalfUp(BlendSamples<double>(corner, 3, line, atX, atY, kernel));
    };
    const auto r = channel(0, x.r, y.r), g = channel(1, x.g, y.g), b = channel(2, x.b, y.b);
    if constexpr (Pixel::Type() == FPixmap::Flt32RGB)
        return FColorFloat32(r, g, b);
    else
        return FColorInt(r, g, b);
}

// The same for a display map. Its kernel holds whole numbers, of which 65,536 make a weight of 1.
inline FColorInt GetInterpolatedRGB(const FPixmap_Display& image, const FColorInt& x, const FColorInt& y,
                                    const int32_t* kernel) {
    auto channel = [&](int c, int atX, int atY) {
        const uint8_t* corner = &image.PixelAt((atX >> 4) - 1, (atY >> 4) - 1)->r + c;
        const auto sum = BlendSamples<int64_t>(corner, 4, image.GetBytesPerLine(), atX, atY, kernel);
        return static_cast<int>(std::clamp<int64_t>(sum >> 16, 0, 255));
    };
    return {channel(0, x.r, y.r), channel(1, x.g, y.g), channel(2, x.b, y.b)};
}

}  // namespace FPixelProc2
