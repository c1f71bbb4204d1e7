#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainTables.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

FGainGrid Grid(uint32_t cols, uint32_t rows, uint64_t seed) {
    FGainGrid grid(cols, rows);
    Noise gain(0.5, 2, seed);
    for (uint32_t i = 0; i < cols * rows; ++i) grid.GetRowPtr(0)[i] = static_cast<float>(gain());
    return grid;
}

// The gain of a place, worked out for itself: down the table by the place in the picture, and along the row from point
// to point. `first` is where the walk begins.
template <class T>
T GainAt(const GainTable& table, int cols, int rows, int first, int x, int y) {
    float row = static_cast<float>(y) / static_cast<float>(rows - 1) * static_cast<float>(table.GetRows() - 1);
    auto above = static_cast<uint32_t>(row), below = static_cast<uint32_t>(std::ceil(row));
    auto line = [&](int i) {
        float a = table.GetRowPtr(above)[i], b = table.GetRowPtr(below)[i];
        return a + (b - a) * (row - std::floor(row));
    };
    const auto points = static_cast<int>(table.GetCols());
    const T spacing = static_cast<T>(cols) / static_cast<T>(points - 1);
    int point = std::max(static_cast<int>(std::ceil(points * (static_cast<double>(first) / cols))) - 1, 0);
    T slope = (line(point + 1) - line(point)) / spacing;
    T gain = line(point) + slope * static_cast<T>(first - static_cast<int>(static_cast<T>(point) * spacing));
    T next = static_cast<T>(point + 1) * spacing;
    for (int i = first;; ++i) {
        if (static_cast<T>(i) >= next) {
            ++point;
            gain = line(point);
            slope = (line(point + 1) - line(point)) / spacing;
            next += spacing;
        }
        if (i == x) return gain;
        gain += slope;
    }
}

// A picture that is a window of a larger area has the gains of its place there.
TEST(GainTables, ColorShadingFollowsThePlace) {
    constexpr int kCols = 61, kRows = 38;
    const FRect whole(0, 0, kCols, kRows);
    const FGainGrid red = Grid(4, 3, 1), blue = Grid(7, 5, 2);
    for (const FRect& window : {whole, FRect(0, 10, 30, 21), FRect(23, 4, 41, 38)}) {
        SCOPED_TRACE(window.GetLeft());
        auto before = Paint<FPixelClassFlt32RGB>(window.GetCols(), window.GetRows(), Noise(0, 16383));
        auto image = Paint<FPixelClassFlt32RGB>(window.GetCols(), window.GetRows(), Noise(0, 16383));
        auto plane = Paint<FPixelClassFlt32Mono>(2 * window.GetCols(), 2 * window.GetRows(), Flat{100});
        if (window == whole) {
            ApplyColorShadingGain(image, red, blue);
            ApplyColorShadingGain(plane, blue);
        } else {
            ApplyColorShadingGain(image, red, blue, window, whole);
            ApplyColorShadingGain(
                plane, blue, {2 * window.GetLeft(), 2 * window.GetTop(), 2 * window.GetRight(), 2 * window.GetBottom()},
                {0, 0, 2 * kCols, 2 * kRows});
        }
        for (int y = 0; y < image.GetRows(); ++y)
            for (int x = 0; x < image.GetCols(); ++x) {
                const int left = window.GetLeft(), atX = left + x, atY = window.GetTop() + y;
                const FPixelClassFlt32RGB& old = *before.PixelAt(x, y);
                auto r = static_cast<float>(old.r * GainAt<double>(red, kCols, kRows, left, atX, atY));
                auto b = static_cast<float>(old.b * GainAt<double>(blue, kCols, kRows, left, atX, atY));
                ASSERT_EQ(FColorFloat32(*image.PixelAt(x, y)), FColorFloat32(r, old.g, b)) << x << " " << y;
                const float gain = GainAt<float>(blue, kCols, kRows, left, atX, atY);
                for (int i = 0; i < 4; ++i) ASSERT_EQ(*plane.PixelAt(2 * x + i % 2, 2 * y + i / 2), 100 * gain);
            }
    }
}

TEST(GainTables, SpatialGainsWorkOnAllChannels) {
    auto image = Paint<FPixelClassFlt32RGB>(10, 3, Flat{1});
    const float red[] = {1, 2, 3, 4}, green[] = {5}, blue[] = {7, 8};  // of one row, of one point, of two rows
    ApplySpatialGains(image, {red, 4, 1}, {green, 1, 1}, {blue, 1, 2});
    EXPECT_EQ(FColorFloat32(*image.PixelAt(0, 0)), FColorFloat32(1, 5, 7));
    EXPECT_EQ(FColorFloat32(*image.PixelAt(4, 1)), FColorFloat32(2, 5, 7.5f));  // the first one behind the second point
    EXPECT_FLOAT_EQ(image.PixelAt(5, 1)->r, 2.3f);
    EXPECT_EQ(image.PixelAt(9, 2)->b, 8);
}

// What the calibration data claims may be far from the picture.
TEST(GainTables, OddSizesStayInsideTheTable) {
    const FGainGrid gains = Grid(13, 16, 1);
    for (int rows : {1, 2, 3}) {
        auto image = Paint<FPixelClassFlt32RGB>(5, rows, Flat{1});
        auto plane = Paint<FPixelClassFlt32Mono>(5, rows, Flat{1});
        for (const FRect& reference : {FRect(0, 0, 5, rows), FRect(0, 0, 1, 1), FRect(0, 0, 90, 90), FRect()}) {
            for (const FRect& window : {FRect(0, 0, 5, rows), FRect(88, 88, 93, 88 + rows), FRect(-9, -9, -4, 0)}) {
                ApplyColorShadingGain(image, gains, gains, window, reference);
                ApplyColorShadingGain(plane, gains, window, reference);
            }
        }
        for (const auto& pixel : image) EXPECT_TRUE(std::isfinite(pixel.r) && std::isfinite(pixel.b));
        for (float sample : plane) EXPECT_TRUE(std::isfinite(sample));
    }
}

// On the grid the gain takes one step from pixel to pixel; its first row and column, and what lies near the far edges,
// stay as they are.
TEST(GainTables, GridFormsChangeBlueOfTheGrid) {
    SpecialPixInfo grid;
    grid.Set(2, 1, 16, 4, 0, 0);
    const float gains[] = {1, 2, 4};
    const GainTable table(gains, 3, 1);
    auto image = Paint<FPixelClassFlt32RGB>(80, 12, Flat{40});
    auto plane = Paint<FPixelClassFlt32Mono>(160, 24, Flat{40});
    ApplySpatialGainForBch(image, grid, table);
    ApplySpatialGainForBch(plane, grid, table);
    ApplySpatialGainForBch(image, SpecialPixInfo(), table);  // no grid
    for (int y = 0; y < 12; ++y)
        for (int x = 0; x < 80; ++x) {
            float expected = 40;
            if (y == 5 && x == 18) expected = 40;
            if (y == 5 && x == 34) expected = 41;
            if (y == 5 && x == 50) expected = 80;  // behind the second point, which is at 40
            ASSERT_EQ(FColorFloat32(*image.PixelAt(x, y)), FColorFloat32(40, 40, expected)) << x << " " << y;
            for (int i = 0; i < 4; ++i) ASSERT_EQ(*plane.PixelAt(2 * x + i % 2, 2 * y + i / 2), expected);
        }
}

}  // namespace
}  // namespace FPixelProc2
