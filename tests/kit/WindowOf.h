#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "tests/kit/Pictures.h"

// For typed tests of windows and borders: random pictures, and where each of their pixels comes from.
template <class Pixel>
class WindowOf : public testing::Test {
protected:
    static Picture<Pixel> Random(int columns, int rows) { return Paint<Pixel>(columns, rows, Noise(0, 120)); }
    // Every pixel of `map` is the one that `source` answers for its place.
    template <class Source>
    static void Expect(const FPixmapTemplate<Pixel>& map, const Source& source) {
        using Sample = typename Pixel::Sample;
        auto samples = [](const Pixel* pixel) {
            const auto* first = reinterpret_cast<const Sample*>(pixel);
            return std::vector<Sample>(first, first + sizeof(Pixel) / sizeof(Sample));
        };
        for (int y = 0; y < map.GetRows(); ++y) {
            for (int x = 0; x < map.GetCols(); ++x) {
                ASSERT_EQ(samples(map.PixelAt(x, y)), samples(source(x, y))) << "at " << x << ", " << y;
            }
        }
    }
    // Where the border at x, or y, takes its value from.
    static int InPicture(int x, int first, int end, bool takesSecond) {
        if (x < first) return takesSecond && first + 1 < end ? first + 1 : first;
        return std::min(x, end - 1);
    }
};
using PixelsOfAStage = testing::Types<FPixelClassFlt32RGB, FPixelClassFlt32Mono, FPixelClass16SMono, FPixelClass8Mono>;
