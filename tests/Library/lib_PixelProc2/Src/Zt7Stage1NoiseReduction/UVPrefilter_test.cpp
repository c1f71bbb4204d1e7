/*
 * Checks the filter that smooths colour but keeps brightness, along with the mark it gives each
 * pixel, against a version for single pixels. That one gathers means and counts over a window,
 * leaves structured and bright coloured areas alone, and otherwise puts the mean chroma under the
 * pixel's own luma. The filter gets the unbalanced source and the gains, the reference a picture
 * that is already balanced.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/UVPrefilter.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Library/lib_PixelProc2/Src/Color/YuvConversion.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

namespace {

const SensorNoise kNoise{FPixelProc2::kChromaNoise * 4.0, 32};

// The conversions work in place on doubles. Rounding back to float after each one is part of the
// expected result.
Rgb Convert(void (*convert)(double&, double&, double&), const Rgb& color) {
    double a = color.r, b = color.g, c = color.b;
    convert(a, b, c);
    return {{static_cast<float>(a), static_cast<float>(b), static_cast<float>(c)}};
}

// One pixel of a white-balanced picture.
Rgb Plain(const ColorPicture& source, int x, int y, int radius, float largestGain, uint8_t& mark) {
    const Rgb own = *source.PixelAt(x, y);
    mark = 0;
    // Where the window does not fit, the pixel stays and its mark is 0. In the 1 x 4 picture that
    // is the case everywhere.
    if (std::min(x, y) < radius || x >= source.GetCols() - radius || y >= source.GetRows() - radius) return own;

    const Color8 variance = kNoise.Estimate_Noise_Variance(AllColor8(own));
    const float allowed[] = {variance.r[0], variance.g[0], variance.b[0]},
                pixels = static_cast<float>((2 * radius + 1) * (2 * radius + 1)), tap = 1 / pixels;
    float mean[3] = {}, yuv[3] = {};
    int far[3] = {};
    for (int dy = -radius; dy <= radius; ++dy)
        for (int dx = -radius; dx <= radius; ++dx) {
            const Rgb rgb = *source.PixelAt(x + dx, y + dy), other = Convert(RGB2YUV<double>, rgb);
            for (int c = 0; c < 3; ++c) {
                float apart = Channel(rgb, c) - Channel(own, c);
                far[c] += apart * apart > allowed[c];
                // Each value is weighted before it is added; dividing the finished sum could round
                // differently.
                mean[c] += tap * Channel(rgb, c);
                yuv[c] += tap * Channel(other, c);
            }
        }
    const float start = 200 * largestGain, width = 25 * largestGain;
    // Bright means a mean luma above six times the root of the constant term in the red noise
    // model.
    const bool bright = yuv[0] > static_cast<float>(6 * std::sqrt(kNoise.model.r.c0));
    auto nearOne = [](double ratio) { return ratio >= 0.95 && ratio <= 1.05; };
    // Grey means that red and green are within 5 percent of blue. Means below 1 are ruled out
    // first, which also keeps zero from being a divisor.
    const bool grey = bright && mean[0] >= 1 && mean[1] >= 1 && mean[2] >= 1 && nearOne(mean[0] / mean[2]) &&
                      nearOne(mean[1] / mean[2]);
    // For radius 1 these are 2 and 6 of 9 pixels: an area is structured if two channels have at
    // least 3 outliers, or one has at least 7. Dark and grey areas are smoothed regardless.
    const double some = pixels - std::ceil(0.66667 * pixels), many = std::ceil(0.6 * pixels);
    const int structured = (far[0] > some) + (far[1] > some) + (far[2] > some);
    if (bright && !grey && (structured >= 2 || std::max({far[0], far[1], far[2]}) > many)) return own;
    // Grey gets 2 at any brightness that counts as bright. Otherwise the limit is the middle of
    // the fade: with a gain of 1.5 it starts at 300, is 37.5 wide, and pixels above 318.75 stay as
    // they are.
    mark = grey ? 2 : yuv[0] > 0.5f * width + start ? 0 : 1;
    if (mark == 0) return own;

    const float luma = std::trunc(yuv[0]);
    // Since mark 1 ends at the middle of the fade, its weight does not drop below about half.
    const float weight = mark == 2 || luma <= start ? 1 : (start + width - luma) / width;
    // Only the chroma comes from the mean; the luma is the pixel's own.
    Rgb result = Convert(YUV2RGB<double>, {{Convert(RGB2YUV<double>, own).r, yuv[1], yuv[2]}});
    for (int c = 0; c < 3; ++c)
        Channel(result, c) = Channel(result, c) * weight + static_cast<float>(Channel(own, c) * (1.0 - weight));
    return result;
}

}  // namespace

TEST(UVPrefilter, ComesToTheSameBitsAsPixelByPixel) {
    const FColorFloat32 gains = {1.5f, 1, 1.25f};
    for (auto [cols, rows, noise, radius] : {std::tuple{43, 25, 40., 1},
                                             {8, 3, 5., 1},
                                             {33, 31, 300., 1},
                                             {1, 4, 10., 1},
                                             {43, 25, 40., 2},
                                             {43, 25, 40., 11}}) {
        ColorPicture source = Scene(cols, rows, noise), balanced(cols, rows), guide(cols, rows);
        // Greys and colours about where smoothed ones fade out.
        for (Rgb* p = source.begin(); p < source.begin() + source.Count() / 3; ++p)
            *p = FColorFloat32(p->g / 1.5f, p->g * 1.01f, p->g / 1.25f);
        for (Rgb* p = source.begin() + source.Count() / 2; p < source.end(); ++p)
            *p = FColorFloat32(p->r / 9, p->g / 6, p->b / 5);
        for (size_t i = 0; i < source.Count(); ++i)
            balanced.begin()[i] =
                FColorFloat32(source.begin()[i].r * 1.5f, source.begin()[i].g, source.begin()[i].b * 1.25f);
        Picture<FPixelClass8Mono> marks(cols, rows), expectedMarks(cols, rows);
        UV_ImageFilter(guide, marks, source, gains, kNoise, radius);
        // Working out the expected pixels also fills in the expected marks, so the marks can only
        // be compared afterwards.
        EXPECT_TRUE(Same(guide, ByPixel(cols, rows, [&, radius = radius](int x, int y) {
                             return Plain(balanced, x, y, radius, 1.5f, expectedMarks.PixelAt(x, y)->v);
                         })));
        EXPECT_TRUE(Same(marks, expectedMarks));
        // Makes sure that the larger pictures with radius 1 really contain all three marks, so
        // that no branch goes untested.
        for (int mark : {0, 1, 2})
            EXPECT_TRUE(cols < 30 || radius > 1 || std::count(marks.begin(), marks.end(), mark)) << mark;
    }
}
