/*
 * Shared helpers for comparing colour pictures: they paint a test scene, build a picture from a
 * function of place and compare two pictures bit by bit. A typical test filters a Scene, builds
 * the expected picture with ByPixel and hands both to Same, which names the first pixel that
 * differs.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "tests/kit/Pictures.h"

using Rgb = FPixelClassFlt32RGB;
using ColorPicture = Picture<Rgb>;

inline float Channel(const Rgb& color, int channel) {
    return channel == 0 ? color.r : channel == 1 ? color.g : color.b;
}
inline float& Channel(Rgb& color, int channel) { return channel == 0 ? color.r : channel == 1 ? color.g : color.b; }

// The pixel, or that at the edge next to it.
inline const Rgb& Near(const ColorPicture& picture, int x, int y) {
    // For example, x = -2 reads column 0.
    return *picture.PixelAt(std::clamp(x, 0, picture.GetCols() - 1), std::clamp(y, 0, picture.GetRows() - 1));
}

// Noise on dark and bright stripes, with a few lights.
inline ColorPicture Scene(int cols, int rows, double noise = 40) {
    Noise grain(-noise, noise);
    ColorPicture picture = Paint<Rgb>(cols, rows, [&](int x, int y, int c) {
        // Stripes are 7 columns and 9 rows wide. Blue at (15, 10) gets 1800 + 400 + 120 + 30 =
        // 2350 before the grain. With the default noise, the darkest places can fall to -10.
        double level = x / 7 % 3 * 900 + y / 9 % 2 * 400 + c * 60 + 30;
        if (x % 13 == 5 && y % 11 == 4) level = 15000;
        return level + grain();
    });
    return picture;
}

// Makes every pixel of a picture from its place.
template <class Make>
ColorPicture ByPixel(int cols, int rows, const Make& make) {
    ColorPicture picture(cols, rows);
    // Goes row by row, which matters if `make` keeps a state between calls.
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) *picture.PixelAt(x, y) = make(x, y);
    return picture;
}

// Whether two pictures have the same bits; else where the first difference is.
template <class Pixel>
testing::AssertionResult Same(const Picture<Pixel>& actual, const Picture<Pixel>& expected) {
    // Runs over the size of `expected`, so `actual` must be at least as large.
    for (int y = 0; y < expected.GetRows(); ++y)
        for (int x = 0; x < expected.GetCols(); ++x) {
            const Pixel *a = actual.PixelAt(x, y), *e = expected.PixelAt(x, y);
            auto bytes = [](const Pixel* pixel) { return reinterpret_cast<const unsigned char*>(pixel); };
            // Comparing bytes makes a NaN equal to the same NaN, but tells 0 from -0.
            if (std::equal(bytes(a), bytes(a + 1), bytes(e))) continue;
            auto samples = [](const Pixel* pixel) {
                auto sample = reinterpret_cast<const typename Pixel::Sample*>(pixel);
                return std::vector<double>(sample, sample + sizeof(Pixel) / sizeof(typename Pixel::Sample));
            };
            return testing::AssertionFailure()
                   << "at (" << x << ", " << y << "): " << testing::PrintToString(samples(a)) << " instead of "
                   << testing::PrintToString(samples(e));
        }
    return testing::AssertionSuccess();
}
