/*
 * Checks the gains that the chroma and luma corrections apply to phase detection pixels, using
 * small made-up calibrations. Gains rise in even steps or are constant, so an expected value tells
 * which entries were read and how they were blended. The luma tests look at the single pair of
 * kOneSite in a plane of 40 x 40; painted surroundings and a list of defects decide which way of
 * correcting is taken.
 */
#include "Library/lib_PixelProc2/Src/Zt7FPPDCorrection/Zt7FPPDCorrection.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <string>

#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"

using FPixelProc2::FBadPixelLumaZt7;

namespace {

// Evenly spaced values; without a step they are all the same.
std::vector<float> Knots(size_t count, float first, float step = 0) {
    std::vector<float> knots(count);
    for (size_t i = 0; i < count; ++i) knots[i] = first + step * static_cast<float>(i);
    return knots;
}

// With a single pair, (9, 12) and (9, 13), from where a search would leave the plane.
constexpr Readout kOneSite = {0, 0, {6, 16, 1, 4, 8, 1}, 0};

}  // namespace

// The gains rise by 1 from knot to knot, so the result shows the position on the curve. From x =
// 108 to x = 2820 there are 2712 / 8 = 339 grid steps, and with 17 steps to a knot the gain is 1 +
// 339 / 17, about 20.94. The cropped readout starts further along the curve, with 22 steps at x =
// 4.
TEST(PhaseDetect, LiftsTheGridOfTheChromaPicture) {
    struct {
        const SensorProfile& profile;
        const Readout& readout;
        FSize size;
        int x, y;
        float gain;
        bool onlyRedAndGreen = false;
    } cases[] = {
        {kPellionProfile, kPellionProfile.full, {2944, 1888}, 108, 232, 1},
        {kPellionProfile, kPellionProfile.full, {2944, 1888}, 2820, 1656, 1 + 339 / 17.0f},
        {kPellionProfile, kPellionProfile.full, {200, 240}, 108 + 8 * 8, 232, 1 + 8 / 17.0f},  // smaller than the grid
        {kPellionProfile, kPellionProfile.full, {200, 240}, 108 + 8 * 8, 232, 1 + 8 / 17.0f, true},
        {kCorvelProfile, kCorvelProfile.full, {3328, 2240}, 3212, 1944, 1 + 387 / 16.0f},
        {kCorvelProfile, kCorvelProfile.cropped, {200, 240}, 4, 96, 1 + 22 / 16.0f},
        {kCorvelProfile, kCorvelProfile.cropped, {2752, 1840}, 2748, 1744, 1 + 365 / 16.0f},
    };
    Calibration camera;
    for (const char* name : {"StillFPPDGain_R", "StillFPPDGain_G", "StillFPPDGain_B"})
        camera.Put<float>(name, Knots(26, 1, 1));
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.x << ", " << c.y);
        // Of a large picture few rows are touched, and only they take memory.
        const std::unique_ptr<void, void (*)(void*)> memory(
            std::calloc(size_t{1} * c.size.GetCols() * c.size.GetRows(), sizeof(FPixelClassFlt32RGB)), std::free);
        FPixmapTemplate<FPixelClassFlt32RGB> picture(memory.get(), c.size.GetCols(), c.size.GetRows());
        FPixelClassFlt32RGB &pixel = *picture.PixelAt(c.x, c.y), &right = *picture.PixelAt(c.x + 1, c.y),
                            &below = *picture.PixelAt(c.x, c.y + 1);
        // Starting from 1, each channel holds its bare gain afterwards. The pixels to the right
        // and below are off the grid and must stay 1.
        pixel = right = below = 1;
        Zt7FPPDCorrectionChroma(picture, camera, c.onlyRedAndGreen, c.profile, c.readout);
        EXPECT_FLOAT_EQ(pixel.r, c.gain);
        EXPECT_FLOAT_EQ(pixel.g, c.gain);
        EXPECT_FLOAT_EQ(pixel.b, c.onlyRedAndGreen ? 1 : c.gain);
        EXPECT_EQ(right.r, 1);
        EXPECT_EQ(below.r, 1);
    }
}

// Each table holds one constant, 1 + 50 (b - 1) + 100 angle + 10 r, so a result can be traced to
// its table. An illumination of 100, 85 or 60 picks r = 0, 1 or 2, and a missing entry acts like
// 85. 92 lies 8 / 15 of the way from 100 to 85, which gives 101 + 10 * 8 / 15, about 106.33. The
// steep angle of 32000 ends at the last table, 311.
TEST(PhaseDetect, BlendsGainsByIlluminationAndAngle) {
    struct {
        int illumination, angle;  // 0: no entry; the angle in 1/512 degrees
        float upper;              // the lower one has 100 more
    } cases[] = {{100, 563, 1},   {85, 563, 11}, {60, 563, 21}, {0, 2406, 111}, {92, 2406, 101 + 10 * 8 / 15.0f},
                 {85, 32000, 311}};
    for (const auto& c : cases) {
        Calibration camera;
        if (c.illumination)
            camera.Put<uint8_t>("RelativeIlluminanceForInCamera",
                                std::vector<uint8_t>(9, static_cast<uint8_t>(c.illumination)));
        camera.Put<int16_t>("ChiefRayAngleForInCamera", std::vector<int16_t>(9, static_cast<int16_t>(c.angle)));
        for (int b : {1, 3})
            for (int angle = 0; angle < 4; ++angle)
                for (int r = 0; r < 3; ++r)
                    camera.Put<float>(
                        "StillFPPDGain_B" + std::to_string(b) + "_C" + std::to_string(angle) + "_R" + std::to_string(r),
                        Knots(21, 1.0f + 50 * (b - 1) + 100 * angle + 10 * r));
        // Defects all around leave nothing but the gain.
        auto plane = Paint<FPixelClassFlt32Mono>(40, 40, Flat{1});
        // Row comes before column here, while PixelAt takes x first. These four are the left and
        // right neighbours of both pixels of the pair.
        std::vector<FBadPixelLumaZt7> defects;
        for (uint16_t row : {12, 13})
            for (uint16_t col : {8, 10}) defects.push_back({row, col, 2 << 8});
        Zt7FPPDCorrectionLuma(plane, defects, {2, kOneSite}, camera, kPellionProfile);
        EXPECT_NEAR(*plane.PixelAt(9, 12), c.upper, 0.05) << c.illumination << " " << c.angle;
        EXPECT_NEAR(*plane.PixelAt(9, 13), c.upper + 100, 0.05);
        // The pixel right below the pair is not part of it and keeps its value.
        EXPECT_EQ(*plane.PixelAt(9, 14), 1);
    }
}

// What becomes of a pair of 600 and 500, and how, at a gain of 2 for the upper and 3 for the lower pixel.
TEST(PhaseDetect, CorrectsPairsByTheirSurroundings) {
    Calibration camera;
    std::vector<float> factors(3 * 26);  // of the upper and the lower angle, and a constant
    // Angles at a height of 15: 1.5 and 3 degrees.
    std::fill_n(factors.begin(), 26, 1.0f);
    // The gain is the sum of each angle times its factor, plus the constant: 1.5 - 3 + 3.5 = 2 for
    // the upper pixel. Angles are in 1/512 degrees, so 512 and 1024 are 1 and 2 degrees, with 1.5
    // half way between.
    std::fill_n(factors.begin() + 26, 26, -1.0f);
    std::fill_n(factors.begin() + 52, 26, 3.5f);
    camera.Put<float>("StillFPPDGain_B1", {3, 26}, factors);
    // Only the constant changes for the lower pixel: 1.5 - 3 + 4.5 = 3.
    std::fill_n(factors.begin() + 52, 26, 4.5f);
    camera.Put<float>("StillFPPDGain_B3", {3, 26}, factors)
        .Put<int16_t>("UpperRayAngleForInCamera", {0, 512, 1024})
        .Put<int16_t>("LowerRayAngleForInCamera", {0, 1024, 2048})
        .Put<float>("FPPDTargetImageHeight", Knots(26, 15));

    auto flat = [](int, int, int) { return 1000.0; };
    auto columns = [](int x, int, int) { return 1000.0 + 300 * (x % 5); };
    auto slopes = [](int x, int y, int) { return 1000.0 + 300 * (x % 5) + 3 * y; };
    // In row 12 the neighbours are 1170 and 1230, and 600 * 2 = 1200 lies between them. In row 13
    // they are 1470 and 1530, around 500 * 3 = 1500. So the gain's result can stay as it is.
    auto rows = [](int x, int y, int) { return 1170.0 + 300 * (y % 2) + (x > 9 ? 60 : 0); };
    // The 60 keeps the remainder from going negative where y is greater than x. At (9, 12) it is
    // 57 % 6 = 3, hence 1060.
    auto falling = [](int x, int y, int) { return 1000.0 + 20 * ((x - y + 60) % 6); };
    auto rising = [](int x, int y, int) { return 1000.0 + 20 * ((x + y) % 6); };
    struct {
        const char* what;
        double (*show)(int, int, int);
        int defects;
        float upper, lower;
    } cases[] = {
        {"from above and below", flat, 0, 1000, 1000},
        {"along columns", columns, 0, 2200, 2200},
        {"along columns, a third of the way each", slopes, 0, 2236, 2239},
        {"gain, kept between the neighbours", rows, 0, 1200, 1500},
        {"along a falling line", falling, 0, 1060, 1040},
        {"along a rising line", rising, 0, 1060, 1080},
        {"like another place", columns, 1, 2200, 2200},
        {"gain alone", flat, 4, 1200, 1500},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // The pair is overwritten with 600 and 500, so the painted values expected there can only
        // come back from the surroundings or through the gain.
        auto plane = Paint<FPixelClassFlt32Mono>(40, 40, c.show);
        *plane.PixelAt(9, 12) = 600;
        *plane.PixelAt(9, 13) = 500;
        // A case takes the first few of these: one defect leaves three of the direct neighbours
        // usable, four leave none to left or right.
        const FBadPixelLumaZt7 around[] = {{12, 8, 0}, {12, 10, 0}, {13, 8, 0}, {13, 10, 0}};
        Zt7FPPDCorrectionLuma(plane, std::span(around).first(static_cast<size_t>(c.defects)), {0, kOneSite}, camera,
                              kCorvelProfile);
        EXPECT_FLOAT_EQ(*plane.PixelAt(9, 12), c.upper);
        EXPECT_FLOAT_EQ(*plane.PixelAt(9, 13), c.lower);
    }
}
