/*
 * Runs the removal of ghost colours on painted pictures and compares the pixels with values worked
 * out here. One test checks how far the saturation drops for a given hue, one how the ghost map is
 * averaged around a pixel, and one which requests must leave a picture as it was. They share a
 * request that is set up so that the stage acts, and then change single settings of it.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/GhostColorRemoval.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

using GhostMap = Picture<FPixelClass8Mono>;

namespace {

// Keeps only the address of the map, so the map has to outlive the request and its copies.
struct Request {
    explicit Request(const GhostMap& map) {
        job.m_Settings.m_uiCameraType = 22;
        job.m_Values.m_bGCRemoval = true;
        job.m_Capture.m_cfWBGains = {2, 1, 1};
        params.m_pGhostMap = &map;
    }
    void Run(const ColorPicture& picture) const { Zt7GhostColorRemovalStage1(picture, job, params); }

    DevelopJob job;
    Zt7Stage1ProcParams params;
};

}  // namespace

TEST(GhostColorRemoval, TakesSaturationByHue) {
    GhostMap map = Paint<FPixelClass8Mono>(200, 100, Flat{255});
    struct {
        FColorFloat32 balanced;
        float left;  // of the saturation
    } cases[] = {{{0, 1000, 0}, 0.2f}, {{1000, 0, 0}, std::pow(5.f, -0.5f)}, {{0, 0, 1000}, 1}, {{700, 700, 700}, 1}};
    for (const auto& [color, left] : cases) {
        // Red is stored halved because the request carries a red gain of 2; the hue is judged on
        // the balanced colour.
        auto picture = Paint<Rgb>(50, 30, [c = color](int, int, int i) {
            return i == 0 ? c.r / 2 : i == 1 ? c.g : c.b;
        });
        Request(map).Run(picture);
        const float high = std::max({color.r, color.g, color.b});
        for (const Rgb& pixel : picture)
            for (int c = 0; c < 3; ++c) {
                const float was = c == 0 ? color.r : c == 1 ? color.g : color.b;
                // Lost saturation lifts the lower channels towards the highest. For {0, 1000, 0}
                // with 0.2 left, red and blue rise to 1000 - 1000 * 0.2 = 800, and red is stored
                // as 400.
                EXPECT_NEAR(Channel(pixel, c) * (c == 0 ? 2 : 1), high - (high - was) * left, 0.01);
            }
    }
}

TEST(GhostColorRemoval, FollowsTheDensityOfGhostsAroundAPixel) {
    const int cols = 321, rows = 150;
    GhostMap map(cols, rows);
    Noise random(0, 1);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) *map.PixelAt(x, y) = x > 200 && y < 90 && random() > 0.5 ? 253 : 0;
    // 13 x 13 places on the grid around one of them.
    auto density = [&](int col, int row) {
        float sum = 0;
        // The places lie 16 columns and 4 rows apart. Those beyond the border are clamped and so
        // count repeatedly, and column 0 and row 0 are never read.
        for (int i = 0; i < 169; ++i)
            sum += *map.PixelAt(std::clamp(col + (i % 13 - 6) * 16, 16, cols - 1),
                                std::clamp(row + (i / 13 - 6) * 4, 4, rows - 1));
        return sum / (169 * 255);
    };
    // Between grid points the density is interpolated: column 280 lies halfway between 272 and
    // 288, and row 43 three quarters of the way from 40 to 44. Pixel (0, 0) lies before the first
    // grid point and takes that one's density.
    struct {
        int x, y;
        float expected;
    } cases[] = {{0, 0, density(16, 4)},
                 {272, 40, density(272, 40)},
                 {280, 40, (density(272, 40) + density(288, 40)) / 2},
                 {272, 43, density(272, 40) / 4 + density(272, 44) * 3 / 4},
                 {320, 149, density(320, 148) * 3 / 4 + density(320, 152) / 4}};

    ColorPicture whole = Paint<Rgb>(cols, rows, [](int, int, int c) { return c == 1 ? 1000 : 0; });
    ColorPicture window = Paint<Rgb>(60, 30, [](int, int, int c) { return c == 1 ? 1000 : 0; });
    Request request(map);
    request.Run(whole);
    request.job.m_Settings.m_bLoupeReq = true;
    // The window is as large as the second picture, 60 x 30, and its pixel (30, 10) is (280, 40)
    // of the whole, so both must get the same blue.
    request.job.m_Geometry.m_rcHalfWindow = {250, 30, 310, 60};
    request.Run(window);
    for (const auto& [x, y, expected] : cases)
        EXPECT_NEAR(whole.PixelAt(x, y)->b, 800 * expected, 0.01) << x << ", " << y;
    EXPECT_EQ(window.PixelAt(30, 10)->b, whole.PixelAt(280, 40)->b);
}

TEST(GhostColorRemoval, LeavesPicturesAloneThatDoNotNeedIt) {
    GhostMap ghosts = Paint<FPixelClass8Mono>(40, 20, Flat{253}), none(40, 20);
    auto with = [&](auto change) {
        Request request(ghosts);
        change(request);
        return request;
    };
    // The requests differ from a working one in one point each: camera type, switch, missing map,
    // a red gain of zero, or another map.
    for (const Request& request : {with([](Request& r) { r.job.m_Settings.m_uiCameraType = 23; }),
                                   with([](Request& r) { r.job.m_Values.m_bGCRemoval = false; }),
                                   with([](Request& r) { r.params.m_pGhostMap = nullptr; }),
                                   with([](Request& r) { r.job.m_Capture.m_cfWBGains.r = 0; }), Request(none)}) {
        ColorPicture picture = Scene(40, 20);
        request.Run(picture);
        EXPECT_TRUE(Same(picture, Scene(40, 20)));
    }
}
