/*
 * Limits the chroma of a pixel to the range its neighbours span, working in YUV. The constructor
 * joins the caller's colour matrix with the fixed ones, so that DoColorCheck needs one
 * multiplication each way.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/ColorCheck.h"

#include <algorithm>

namespace FPixelProc2 {

static constexpr FColorMatrix kToYuv(0.299, 0.587, 0.114, -0.14713, -0.28886, 0.436, 0.615, -0.51499, -0.10001);
static constexpr FColorMatrix kFromYuv(1, 0, 1.13983, 1, -0.39465, -0.5806, 1, 2.03211, 0);

// The way back undoes the steps in reverse: YUV to compared colours, then the inverse of `colors`.
ColorCheck::ColorCheck(const FColorMatrix& colors)
    : m_ToYuv(kToYuv * colors), m_FromYuv(FColorMatrixUtils::CalculateInverse(colors) * kFromYuv) {}

FColorFloat32 ColorCheck::DoColorCheck(std::span<const FColorFloat32> neighbours, const FColorFloat32& pixel) const {
    if (neighbours.empty()) return pixel;
    FColorFloat32 low = m_ToYuv * neighbours[0], high = low, yuv = m_ToYuv * pixel;  // Y, U, V in r, g, b
    for (const FColorFloat32& neighbour : neighbours.subspan(1)) {
        FColorFloat32 other = m_ToYuv * neighbour;
        low.g = std::min(low.g, other.g), high.g = std::max(high.g, other.g);
        low.b = std::min(low.b, other.b), high.b = std::max(high.b, other.b);
    }
    // With neighbours' U from -0.02 to 0.05, a U of 0.2 becomes 0.05. A single neighbour passes on
    // its chroma exactly.
    yuv.g = std::min(std::max(yuv.g, low.g), high.g);
    yuv.b = std::min(std::max(yuv.b, low.b), high.b);
    FColorFloat32 checked = m_FromYuv * yuv;
    return IsFinite(checked) ? checked : pixel;
}

}  // namespace FPixelProc2
