#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

// Separable: each sample comes from the same taps across and down.
static ColorPicture Plain(const ColorPicture& source, int cols, int rows, auto taps) {
    auto line = [&](int x, int sourceRow, int c) {
        float sum = 0;
        for (auto [at, weight] : taps(x)) sum += weight * Channel(Near(source, at, sourceRow), c);
        return sum;
    };
    return ByPixel(cols, rows, [&](int x, int y) {
        Rgb color = {};
        for (int c = 0; c < 3; ++c)
            for (auto [at, weight] : taps(y))
                Channel(color, c) += weight * line(x, std::clamp(at, 0, source.GetRows() - 1), c);
        return color;
    });
}

TEST(ResampleImage, HalvesAndDoublesAroundPixelCentres) {
    using Taps = std::vector<std::pair<int, float>>;
    auto half = [](int i) {
        return Taps{{2 * i - 1, 0.125f}, {2 * i, 0.375f}, {2 * i + 1, 0.375f}, {2 * i + 2, 0.125f}};
    };
    auto twice = [](int i) {
        return i % 2 ? Taps{{i / 2, 0.75f}, {i / 2 + 1, 0.25f}} : Taps{{i / 2 - 1, 0.25f}, {i / 2, 0.75f}};
    };
    for (auto [cols, rows] : {std::pair{19, 45}, {8, 9}, {1, 2}}) {
        const ColorPicture source = Scene(cols, rows);
        ColorPicture smaller((cols + 1) / 2 + 1, (rows + 1) / 2 + 1), larger(2 * cols - 1, 2 * rows + 1);
        ResampleImage(smaller, source, kHalfSize);
        EXPECT_TRUE(Same(smaller, Plain(source, smaller.GetCols(), smaller.GetRows(), half)));
        ResampleImage(larger, source, kDoubleSize);
        EXPECT_TRUE(Same(larger, Plain(source, larger.GetCols(), larger.GetRows(), twice)));
    }
}
