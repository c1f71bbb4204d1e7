/*
 * Checks the steps that lead to a retinex map, then the map as a whole. Halving, despeckling and
 * enlarging are each compared exactly with a plain calculation or with the general resampler. The
 * tests of the whole map go through the fixture, which prefills the map and lends one block of
 * memory to the call, so a test can change the block's size before it asks for a map.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/RetinexMap.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

namespace {

using Rgb = FPixelClassFlt32RGB;

// Gives the three floats of a pixel as an array, so that channel c can be read as [c]; this relies
// on r, g and b lying one after another.
const float* Samples(const Picture<Rgb>& picture, int x, int y) { return &picture.PixelAt(x, y)->r; }

class RetinexMap : public testing::Test {
protected:
    void Make(const Picture<Rgb>& image, const FRect& area, const FPixelProc2::RetinexCapture& capture = {}) {
        // The odd prefill shows up any pixel that the call leaves unwritten.
        m_Map = Paint<FPixelClass16SMono>(image.GetCols(), image.GetRows(), Flat{12345});
        MEM_INFO memory(m_Block.data(), m_Block.size());
        MakeRetinexMap(m_Map, image, area, capture, memory, nullptr);
    }
    int At(int x, int y) const { return *m_Map.PixelAt(x, y); }

    // Twenty bytes for each pixel of a 301 x 201 picture; Make passes on whatever size the block
    // has at that moment.
    std::vector<unsigned char> m_Block = std::vector<unsigned char>(20 * 301 * 201);
    Picture<FPixelClass16SMono> m_Map = Picture<FPixelClass16SMono>(0, 0);
};

TEST_F(RetinexMap, HalfOfAPictureIsTheWeightedMeanOfItsPixels) {
    // The weights differ from each other, so a swapped row or column would change the sum. They
    // add up to 120 and are not normalised.
    const float kernel[4][4] = {{0, 1, 2, 3}, {4, 5, 6, 7}, {8, 9, 10, 11}, {12, 13, 14, 15}};
    const auto source = Paint<Rgb>(45, 33, Noise(-10, 1000));
    const auto target = Paint<Rgb>(22, 16, Flat{-1});
    const FRect area(2, 1, 19, 13);
    SimpleResize0p5(source, target, kernel, area);
    for (int i = 0; i < 22 * 16 * 3; ++i) {
        const int c = i % 3, x = i / 3 % 22, y = i / 3 / 22;
        // Target pixels outside the area must keep their -1. Inside, column 2 reads source columns
        // 3 to 6, and column 18 reads 35 to 38.
        const bool inside = x >= 2 && x < 19 && y >= 1 && y < 13;
        float sum = inside ? 0 : -1;
        for (int k = 0; k < 16 && inside; ++k)
            sum += Samples(source, 2 * x - 1 + k % 4, 2 * y - 1 + k / 4)[c] * kernel[k / 4][k % 4];
        ASSERT_EQ(Samples(target, x, y)[c], sum) << x << ", " << y;
    }
}

TEST_F(RetinexMap, SpecksStayWithinTheirNeighbours) {
    const auto source = Paint<Rgb>(45, 33, Noise(-10, 1000)), target = Paint<Rgb>(45, 33, Flat{-1});
    SimpleDespeckle(source, target, {0, 5, 45, 30});
    for (int i = 0; i < 45 * 33 * 3; ++i) {
        const int c = i % 3, x = i / 3 % 45, y = i / 3 / 45;
        float expected = Samples(source, x, y)[c];
        // The outermost columns lack neighbours and are copied although the area includes them.
        // Rows outside 5 to 29 are copied too, but rows 4 and 30 still serve as neighbours.
        if (x >= 1 && x < 44 && y >= 5 && y < 30) {
            std::vector<float> around;
            for (int k = 0; k < 9; ++k)
                if (k != 4) around.push_back(Samples(source, x - 1 + k % 3, y - 1 + k / 3)[c]);
            const auto [low, high] = std::ranges::minmax(around);
            expected = std::clamp(expected, low, high);
        }
        ASSERT_EQ(Samples(target, x, y)[c], expected) << x << ", " << y;
    }
}

TEST_F(RetinexMap, IsEnlargedAsByTheResampler) {
    constexpr int kCols = 45, kRows = 33;
    const auto half = Paint<FPixelClass16SMono>(kCols / 2, kRows / 2, Noise(-32768, 32767));
    auto expected = Paint<FPixelClassFlt32Mono>(2 * half.GetCols(), 2 * half.GetRows(), Flat{0});
    std::vector<unsigned char> tables(
        GetResizeScratchSize({half.GetCols(), half.GetRows()}, {kCols - 1, kRows - 1}, false, 2));
    ResizeImage(&expected, &half, false, RESIZE_CUBIC, 2, tables.data(), tables.size());
    const auto map = Paint<FPixelClass16SMono>(kCols, kRows, Flat{12345});
    EnlargeMap(half, map);
    for (int y = 0; y < kRows; ++y)
        for (int x = 0; x < kCols; ++x) {
            // The half picture of 22 x 16 gives 44 x 32 samples for a map of 45 x 33, so the last
            // column and row repeat the ones before them. The cast cuts towards zero and then
            // wraps: 32770 would become -32766.
            const float sample = *expected.PixelAt(std::min(x, kCols - 2), std::min(y, kRows - 2));
            ASSERT_EQ(*map.PixelAt(x, y), static_cast<int16_t>(static_cast<int>(sample))) << x << ", " << y;
        }
}

TEST_F(RetinexMap, IsHigherWhereThePictureIsDarkAndGoesOnBeyondTheActiveArea) {
    const FRect area(30, 20, 270, 180);
    Make(Paint<Rgb>(301, 201, [](int x, int, int) { return x < 150 ? 100 : 3000; }), area);
    EXPECT_GT(At(90, 100), At(210, 100) + 500);
    // Points outside the active area are compared with points a few pixels inside its nearest
    // corner or side: (0, 0) with (32, 22), as the area begins at (30, 20).
    for (auto [x, y, sameX, sameY] : {std::array{0, 0, 32, 22}, {300, 200, 266, 176}, {300, 100, 266, 100}})
        EXPECT_NEAR(At(x, y), At(sameX, sameY), 10);

    // An empty area is accepted as well, and a flat picture then gives 0 at all 60501 pixels, with
    // nothing left of the prefill.
    Make(Paint<Rgb>(301, 201, Flat{100}), {});
    EXPECT_EQ(std::ranges::count(m_Map, 0), 301 * 201);
}

// Noise is smoothed in single frames only: composing several has done so already.
TEST_F(RetinexMap, FollowsFineDetailOfComposedPictures) {
    auto measureDetail = [&](double divisor) {
        FPixelProc2::RetinexCapture capture;
        capture.m_dDivisor = divisor;
        Make(Paint<Rgb>(301, 201, Noise(950, 1050)), {30, 20, 270, 180}, capture);
        int detail = 0;
        // Adds up the differences between pixels two apart along row 100. Columns 50 to 250 lie
        // well within the area, so its borders do not count.
        for (int x = 50; x < 250; x += 2) detail += std::abs(At(x + 2, 100) - At(x, 100));
        return detail;
    };
    EXPECT_GT(measureDetail(1), 2 * measureDetail(0));
}

TEST_F(RetinexMap, SaysSoWhenMemoryIsShort) {
    // Seven bytes for each pixel are too few; the call has to throw instead of writing past the
    // block.
    m_Block.resize(7 * 301 * 201);
    EXPECT_THROW(Make(Paint<Rgb>(301, 201, Flat{100}), {30, 20, 270, 180}), FExceptionLentMemory);
}

}  // namespace
