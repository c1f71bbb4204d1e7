/*
 * Checks the treatment of the highlight pixels, which lie on a regular grid and have levels of
 * their own in the blue channel. GetHighlightPixelGrid reads the grid from the calibration data or
 * uses a default. ApplyLUTColorShadingGaintoHLPs then works on the grid in a fixed order: a curve
 * straightens the levels, spatial gains follow, the samples are copied out, and colour shading
 * comes last. Chroma picture and blue plane have to stay in step, at full and at low resolution.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/HighlightPixelLevels.h"

#include <gtest/gtest.h>

#include <array>

#include "tests/Library/lib_PixelProc2/Src/Parameters/GainGrids.h"
#include "tests/kit/Pictures.h"

namespace {

// Counts are what fits behind the start, rounded down: (2712 - 4) / 8 gives 338 and (1808 - 6) /
// 10 gives 180. For the first calibration, x and y are swapped in the entry, and the default grid
// starts at row 2. A step of 0, a step that is negative as a signed number (65520 is -16) or a
// start beyond the 1808 rows leads to the default.
TEST(HighlightPixelLevels, GridIsThatOfTheCalibrationData) {
    struct {
        std::vector<uint16_t> entry;
        bool firstCalibration;
        std::array<int64_t, 6> expected;
    } cases[] = {
        {{4, 6, 8, 10}, false, {4, 6, 8, 10, 338, 180}},
        {{4, 6, 8, 10}, true, {6, 4, 10, 8, 270, 225}},
        {{}, false, {0, 0, 16, 4, 169, 452}},
        {{}, true, {0, 2, 16, 4, 169, 451}},
        {{4, 6, 0, 10}, false, {0, 0, 16, 4, 169, 452}},
        {{4, 6, 65520, 10}, false, {0, 0, 16, 4, 169, 452}},  // backwards
        {{4, 2000, 8, 10}, false, {0, 0, 16, 4, 169, 452}},   // outside
    };
    for (const auto& c : cases) {
        Calibration camera;
        if (!c.entry.empty()) camera.Put("HighlightPixelsInfo", {2, 2}, c.entry);
        const auto grid = GetHighlightPixelGrid(camera, c.firstCalibration, 2712, 1808);
        EXPECT_EQ((std::array<int64_t, 6>{grid.startX, grid.startY, grid.stepX, grid.stepY, grid.countX, grid.countY}),
                  c.expected);
    }
}

struct Capture : HighlightPixelCapture {
    // A curve that halves what lies below the black level, as everything here does.
    Capture() {
        // Three curves of 16384 entries, all alike, each mapping a value to its half.
        std::vector<uint16_t> entries(3 * 16384);
        for (size_t i = 0; i < entries.size(); ++i) entries[i] = static_cast<uint16_t>(i % 16384 / 2);
        camera.Put("Curve", {3, 16384}, entries);
        curve = "Curve";
        rawOffset = 16384;
        gain = 2;
        gainBlue = true;
        // Three columns, at 0, 16 and 32, though a picture 50 wide has a fourth at 48.
        grid.Set(0, 0, 16, 4, 3, 3);
    }
    Calibration camera;
};

// A picture whose columns are no multiple of the grid's pitch: the last column of the grid counts, too.
TEST(HighlightPixelLevels, StraightenTheGridAndNothingElse) {
    Capture capture;
    auto chroma = Paint<FPixelClassFlt32RGB>(50, 11, Flat{1000});
    auto blue = Paint<FPixelClassFlt32Mono>(100, 22, Flat{1000});
    *blue.PixelAt(97, 9) = 2000;
    *blue.PixelAt(3, 3) = 9000;
    // Filled with -1, a value the correction doesn't produce here, so that samples left unwritten
    // can be told apart.
    auto samples = Paint<FPixelClassFlt32RGB>(2, 5, Flat{-1});
    ApplyLUTColorShadingGaintoHLPs(chroma, blue, samples, capture.camera, capture);
    for (int y = 0; y < 11; ++y)
        for (int x = 0; x < 50; ++x) {
            // Chroma pixel (48, 4) covers four blue samples, one of them 2000. Halved, they are
            // 500, 500, 500 and 1000, with a mean of 625, so the chroma value has to be formed
            // from the corrected plane.
            const bool grid = x % 16 == 0 && y % 4 == 0, last = x == 48 && y == 4;
            EXPECT_EQ(FColorFloat32(*chroma.PixelAt(x, y)), FColorFloat32(1000, 1000,
                                                                          last   ? 625
                                                                          : grid ? 500
                                                                                 : 1000))
                << x << " " << y;
            EXPECT_EQ(*blue.PixelAt(2 * x, 2 * y), grid ? 500 : 1000);
        }
    EXPECT_EQ(*blue.PixelAt(97, 9), 1000);
    // This sample is off the grid and is limited all the same: full samples of 14300 at a gain of
    // 2 end at 7150.
    EXPECT_EQ(*blue.PixelAt(3, 3), 7150);  // where samples are full
    EXPECT_EQ(samples.PixelAt(1, 1)->b, 500);
    // Samples leave out the first row and column of the grid, so three grid rows fill sample rows
    // 0 and 1, and row 2 keeps its -1.
    EXPECT_EQ(samples.PixelAt(1, 2)->b, -1);
    // With an empty grid nothing is straightened again: the sample stays at 500, where a second
    // pass would give 250.
    capture.grid = {};
    ApplyLUTColorShadingGaintoHLPs(chroma, blue, samples, capture.camera, capture);
    EXPECT_EQ(*blue.PixelAt(0, 0), 500);
}

// Spatial gains come before the samples are taken, colour shading after that. The first row and column have none.
TEST(HighlightPixelLevels, GainsFollowInOrder) {
    for (bool lowRes : {false, true}) {
        Capture capture;
        capture.lowRes = lowRes;
        // A curve that can't be found is skipped, which leaves the effect of the gains alone to be
        // seen.
        capture.curve = "none such";
        capture.whiteBalance = "Auto";
        PutGains(capture.camera, "SpatialGainsProps_0_INF", 1, 1, 2);
        PutGains(capture.camera, "SpatialGainsProps_0_MOD", 1, 1, 2);
        // All three factors are 3, so the result doesn't depend on how the ratio mixes them.
        PutGains(capture.camera, "SunlightColorShadingFactor", 1, 1, 3);
        PutGains(capture.camera, "FluorescentColorShadingFactor", 1, 1, 3);
        PutGains(capture.camera, "IncandescentColorShadingFactor", 1, 1, 3);
        capture.camera.Put<float>("SpatialGain_Fstop", {1})
            .List("ColorShadingGainRatio", {{"Auto", "Ratio"}})
            .Put<float>("Ratio", {1, 0, 0, 0});
        // At low resolution, the blue plane has the size of the chroma picture. Otherwise it is
        // twice as wide and high.
        const int scale = lowRes ? 1 : 2;
        auto chroma = Paint<FPixelClassFlt32RGB>(50, 11, Flat{100});
        auto blue = Paint<FPixelClassFlt32Mono>(50 * scale, 11 * scale, Flat{100});
        auto samples = Paint<FPixelClassFlt32RGB>(3, 2, Flat{-1});
        ApplyLUTColorShadingGaintoHLPs(chroma, blue, samples, capture.camera, capture);
        // 100 x 2 x 3 = 600 shows that both gains apply. The sample below holds 200, so it was
        // taken between the two. It belongs to grid point (16, 4), as the points of the first row
        // and column get no gain.
        EXPECT_EQ(chroma.PixelAt(16, 4)->b, 600);
        EXPECT_EQ(*blue.PixelAt(16 * scale, 4 * scale), 600);
        EXPECT_EQ(samples.PixelAt(0, 0)->b, 200);
        EXPECT_EQ(chroma.PixelAt(0, 4)->b, 100);
        EXPECT_EQ(*blue.PixelAt(17 * scale, 4 * scale), 100);
    }
}

}  // namespace
