/*
 * Filters a colour picture with 3 x 3 matrices found from overlapping windows, in three passes.
 * The first fills `means` with local averages and clears `target`; the second adds each window's
 * filtered pixels to `target`; the third turns the sums into averages and puts back pixels that
 * mustn't change. `image` is read in all three passes, so `target` and `means` must be separate
 * pictures.
 */
#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/CovarianceDenoising.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/ColRowOffsetCorrection/PseudoInverse.h"
#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

// The three belong together: a window is 2 * 12 + 1 = 25 wide, steps of 5 put 5 windows over a
// pixel in each direction, and 5 * 5 makes 25.
constexpr int kReach = 12, kStep = 5, kWindows = 25;  // so many cover a pixel

FColorFloat32 Limited(const FColorFloat32& c, float most) {
    return {std::min(c.r, most), std::min(c.g, most), std::min(c.b, most)};
}

// The products of all pairs of channels.
FColorMatrix GetProducts(const FColorFloat32& c) {
    return FColorMatrix(c.r * c.r, c.r * c.g, c.r * c.b, c.g * c.r, c.g * c.g, c.g * c.b, c.b * c.r, c.b * c.g,
                        c.b * c.b);
}

// Takes from the colours around (x, y) what they have in common with their fine detail.
FColorMatrix GetFilter(const Image& image, const Image& means, int x, int y, float most) {
    constexpr FColorMatrix kIdentity(FColorFloat(1));
    // The diagonal starts at 0.01 for each of the 625 pixels, 6.25 in all. This keeps the sum
    // invertible when the window is black or its channels are proportional.
    FColorMatrix colors = kIdentity * (0.01 * (2 * kReach + 1) * (2 * kReach + 1)), detail;
    for (int j = y - kReach; j <= y + kReach; ++j)
        for (int i = x - kReach; i <= x + kReach; ++i) {
            const FColorFloat32 color = Limited(*image.PixelAt(i, j), most);
            colors = colors + GetProducts(color);
            detail = detail + GetProducts(color - Limited(*means.PixelAt(i, j), most));
        }
    // The products are symmetric, so it doesn't matter whether the nine values are read by rows or
    // by columns.
    const auto inverse = CalculatePseudoInv({3, 3, {colors.m, colors.m + 9}});
    if (!inverse) {
        FDebugPrintf("CovarianceDenoising(): No inverse found\n");
        return kIdentity;
    }
    FColorMatrix inverted;
    std::ranges::copy(inverse->values, inverted.m);
    // Without detail the filter is the identity and colours pass unchanged. The larger the share
    // of detail, the more is taken away: with one channel, detail 2 against 8 leaves a factor of
    // 0.75.
    const FColorMatrix filter = kIdentity + detail * inverted * -1;
    const bool finite = std::all_of(filter.m, filter.m + 9, [](double v) { return std::isfinite(v); });
    return finite ? filter : kIdentity;
}

}  // namespace

void CovarianceDenoising(Image& target, const Image& image, Image& means, float divisor, float exponent) {
    const auto most = static_cast<float>(2 * std::exp2(static_cast<double>(exponent)) / divisor);
    const int cols = image.GetCols(), rows = image.GetRows();
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            FColorFloat32 sum;
            // Coordinates are clamped, so edge pixels count repeatedly: at a corner the pixel
            // itself is taken four times.
            for (int i = 0; i < 9; ++i)
                sum += Limited(
                    *image.PixelAt(std::clamp(x - 1 + i % 3, 0, cols - 1), std::clamp(y - 1 + i / 3, 0, rows - 1)),
                    most);
            *means.PixelAt(x, y) = sum / FColorFloat32(9);
            *target.PixelAt(x, y) = 0.0f;
        }

    // Centres keep 12 pixels from the edges, so no window reaches outside the picture.
    for (int y = kReach; y < rows - kReach; y += kStep)
        for (int x = kReach; x < cols - kReach; x += kStep) {
            const FColorMatrix filter = GetFilter(image, means, x, y, most);
            for (int j = y - kReach; j <= y + kReach; ++j)
                for (int i = x - kReach; i <= x + kReach; ++i) {
                    FPixelClassFlt32RGB& pixel = *target.PixelAt(i, j);
                    pixel = FColorFloat32(pixel) + filter * FColorFloat32(*image.PixelAt(i, j));
                }
        }

    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            const FColorFloat32 old = *image.PixelAt(x, y);
            FPixelClassFlt32RGB& pixel = *target.PixelAt(x, y);
            const FColorFloat32 mean = FColorFloat32(pixel) / FColorFloat32(kWindows);
            // One channel above the limit brings back all three, so that the colour of a bright
            // pixel isn't shifted.
            if (old.r > most || old.g > most || old.b > most || !IsFinite(mean))
                pixel = old;
            else
                pixel = FColorFloat32(std::max(mean.r, 0.0f), std::max(mean.g, 0.0f), std::max(mean.b, 0.0f));
        }
}

}  // namespace FPixelProc2
