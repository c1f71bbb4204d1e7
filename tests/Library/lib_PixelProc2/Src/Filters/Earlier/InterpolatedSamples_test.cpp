/*
 * Checks that fetching single interpolated samples gives the same values as enlarging the whole
 * picture by four and reading the pixel there. Both ways start from the same noise, and the kernel
 * is built for the same scale, so the results must be equal to the last bit. The form for display
 * pixels works with whole-number weights instead; it is compared with the 16-bit form, within a
 * tolerance of 1.
 */
#include "Library/lib_PixelProc2/Src/Filters/Earlier/InterpolatedSamples.h"

#include <gtest/gtest.h>

#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

// Places count sixteenths of a source pixel: column 8 of the enlarged picture is place 32, which
// is two source pixels in.
constexpr int kCols = 13, kRows = 11, kScale = 4, kPlace = 16 / kScale;
const FSize kEnlarged(52, 44);
const FRect kAll(0, 0, kCols, kRows), kAllEnlarged(0, 0, 52, 44);

// Calls `compare(x, y)` for the places of the enlarged picture that lie far enough inside.
template <class Compare>
void ForPlaces(const Compare& compare) {
    // Two source pixels stay free on each side. Two more columns are left out on the right because
    // the colour test reads up to x + 2: x ends at 41, so the last column read is 43.
    for (int y = 2 * kScale; y < kScale * (kRows - 2); ++y)
        for (int x = 2 * kScale; x < kScale * (kCols - 2) - 2; ++x) compare(x, y);
}

// Each channel is fetched from a place of its own.
template <class Pixel>
void CompareColors(double low, double high) {
    const auto source = Paint<Pixel>(kCols, kRows, Noise(low, high));
    Picture<Pixel> enlarged(kEnlarged.GetCols(), kEnlarged.GetRows());
    CropSizeRotateZt6(&source, kAll, kEnlarged, kEnlarged, kAllEnlarged, 0, false, &enlarged);
    const auto kernel = MakeInterpKernel(kScale, kScale);
    ForPlaces([&](int x, int y) {
        // Blue stays on row 9 while the other channels follow y, so a fetch that used one
        // channel's place for another would show.
        const FColorInt atX(kPlace * x, kPlace * (x + 1), kPlace * (x + 2)), atY(kPlace * y, kPlace * y, kPlace * 9);
        const auto color = GetInterpolatedRGB(source, atX, atY, kernel.get());
        ASSERT_EQ(color.r, enlarged.PixelAt(x, y)->r) << x << ' ' << y;
        ASSERT_EQ(color.g, enlarged.PixelAt(x + 1, y)->g) << x << ' ' << y;
        ASSERT_EQ(color.b, enlarged.PixelAt(x + 2, 9)->b) << x << ' ' << y;
    });
}

template <class Pixel>
void ComparePlanes(double low, double high) {
    const auto source = Paint<Pixel>(kCols, kRows, Noise(low, high));
    Picture<Pixel> enlarged(kEnlarged.GetCols(), kEnlarged.GetRows());
    CropSizeRotateMono(&source, kAll, kEnlarged, kEnlarged, kAllEnlarged, 0, &enlarged);
    const auto kernel = MakeInterpKernel(kScale, kScale);
    ForPlaces([&](int x, int y) {
        ASSERT_EQ(GetInterpolatedMono(source, kPlace * x, kPlace * y, kernel.get()), enlarged.PixelAt(x, y)->v);
    });
}

}  // namespace

TEST(InterpolatedSamples, AreThoseOfEnlargedPictures) {
    CompareColors<FPixelClass48RGB>(20000, 40000);
    CompareColors<FPixelClass48SRGB>(2000, 20000);
    CompareColors<FPixelClassFlt32RGB>(-1, 1);
    ComparePlanes<FPixelClass8Mono>(50, 200);
    ComparePlanes<FPixelClass16SMono>(-20000, 20000);
    ComparePlanes<FPixelClassFlt32Mono>(-1, 1);
}

TEST(InterpolatedSamples, OfDisplaysAreLimited) {
    const auto kernel = MakeInterpKernel(kScale, kScale);
    std::vector<int32_t> whole;
    // Weights in fixed point: 65536 stands for 1.
    for (int i = 0; i < 4096; ++i) whole.push_back(static_cast<int32_t>(std::lround(kernel[i] * 65536)));
    auto show = [](int x, int y, int channel) { return channel == 2 ? 90 : (x < 7) == (y < 5) ? 255 : 0; };
    const auto source = Paint<FPixelClass32ARGB>(kCols, kRows, show);
    // Channel c here is painted like channel c + 1 of the display pixel, whose channel 0 is no
    // colour. Green is thus the constant 90 in both pictures.
    const auto wide = Paint<FPixelClass48SRGB>(kCols, kRows, [&](int x, int y, int c) { return show(x, y, c + 1); });
    const FPixmap_Display display(source.begin(), kCols, kRows);
    ForPlaces([&](int x, int y) {
        const FColorInt atX(kPlace * x), atY(kPlace * y);
        const FColorInt color = GetInterpolatedRGB(display, atX, atY, whole.data());
        const FColorInt wanted = GetInterpolatedRGB(wide, atX, atY, kernel.get());
        // The wide picture can hold interpolated values below 0 or above 255 at the hard edges, so
        // they are clamped first. The 1 allows for the rounded weights.
        ASSERT_NEAR(color.r, std::clamp(wanted.r, 0, 255), 1) << x << ' ' << y;
        ASSERT_NEAR(color.g, 90, 1);
        ASSERT_EQ(color.b, color.r);
    });
}
