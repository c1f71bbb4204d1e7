/*
 * Multiplies the colours of each pixel by a factor that falls with the distance from the centre of
 * the frame. The two settings become a reach and a power, and the squared places of columns and
 * rows are worked out beforehand, so that a pixel's squared distance is a single addition. The
 * map's pixel type picks the instance of Darken, which changes the picture in place in parallel
 * bands of rows.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/LensVignettingSim.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using namespace FPixelProc2;

namespace {

// The factor is exp(-0.8 * (reach * distance) ^ power). In the corner at full strength it is
// exp(-0.8), about 0.45, whatever the power.
struct Falloff {
    double m_dReach;  // 1 in the corner of the frame at full strength
    int m_iPower;

    // `square` is that of the distance from the centre, 1 at the middle of each side.
    double GetFactor(double square) const {
        square *= m_dReach * m_dReach;
        // Odd powers start from the root: for 5 the loop multiplies twice, which gives d * d² *
        // d². Even ones need no root.
        double power = m_iPower % 2 ? std::sqrt(square) : 1;
        for (int i = 1; i < m_iPower; i += 2) power *= square;
        return std::exp(-0.8 * power);
    }
};

// The places of pixels across the frame, -1 to 1, squared.
std::vector<double> SquaredPlaces(int count, int first, int frame) {
    std::vector<double> places;
    for (int i = 0; i < count; ++i) {
        // In a frame of 5 the places are -1, -0.5, 0, 0.5 and 1. The maximum avoids a division by
        // 0 in a frame of one pixel.
        const double place = (first + i) * 2.0 / std::max(frame - 1, 1) - 1;
        places.push_back(place * place);
    }
    return places;
}

template <class Pixel>
void Darken(const FPixmap& image, const Falloff& falloff, const FSize& frame, const FPoint& corner) {
    const std::vector<double> columns = SquaredPlaces(image.GetCols(), corner.GetX(), frame.GetCols()),
                              rows = SquaredPlaces(image.GetRows(), corner.GetY(), frame.GetRows());
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            auto pixel = static_cast<Pixel*>(image.GetRowPtr(y));
            for (double column : columns) {
                const double factor = falloff.GetFactor(column + rows[static_cast<size_t>(y)]);
                auto darken = [factor](auto& sample) {
                    // The factor is never above 1, so the sample can't overflow; its fraction is
                    // dropped.
                    sample = static_cast<std::remove_reference_t<decltype(sample)>>(sample * factor);
                };
                darken(pixel->r), darken(pixel->g), darken(pixel->b);
                ++pixel;
            }
        }
    });
}

}  // namespace

void FPixelProc2::LensVignettingSim(FPixmap& image, float strength, float steepness, const FSize& frame,
                                    const FPoint& corner) {
    // A strength of 0.34 counts as 0.3, and one below 0.05 as 0, which leaves the picture alone.
    // The power runs from 2 to 12; a higher one keeps the centre bright further out.
    auto steps = [](float amount) { return static_cast<int>(Limit(std::round(amount * 10), 0.f, 10.f)); };
    const Falloff falloff = {steps(strength) / 10.0 / std::sqrt(2.0), 2 + steps(steepness)};
    if (falloff.m_dReach == 0) return;
    switch (image.GetPixelType()) {
        case FPixmap::RGB48:
            return Darken<FPixelClass48RGB>(image, falloff, frame, corner);
        case FPixmap::RGB24:
            return Darken<FPixelClass24RGB>(image, falloff, frame, corner);
        case FPixmap::ARGB32:
            return Darken<FPixelClass32ARGB>(image, falloff, frame, corner);
        default:
            return;
    }
}
