/*
 * Checks how HighlightNeutralization pulls bright colours towards grey and how it finds the pixels
 * marked in a ghost map. Each row of the first table sets up a job, paints a flat 3 x 2 map and
 * sends one colour through all eight lanes. FindRebuilt goes first, because its marks are an input
 * of HighlightNeutralize. The second test looks at FindRebuilt alone, with picture sizes and map
 * rectangles that differ from the map.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/HighlightNeutralization.h"

#include <gtest/gtest.h>

#include <limits>

#include "tests/kit/Pictures.h"

namespace {

// The colour in before has no white balance yet: the gains are applied inside, so in the first row
// red 10000 with gain 2 comes out as 20000.
struct Case {
    const char* what;
    const SensorProfile* profile;
    float blend, sensorGain, digitalGain;
    bool bypass, composed, rebuilt;
    FColorFloat gains;
    FColorFloat32 before, after;
};

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

}  // namespace

TEST(HighlightNeutralization, TurnsBrightColoursGrey) {
    const SensorProfile *first = &kPellionProfile, *second = &kCorvelProfile;
    const FColorFloat one(1), grey(0, 1, 1);
    // Grey is the mean after the gains: for "red and green" (44000 + 21600 + 1) / 3 = 21867. A
    // partial effect goes part of the way, as in "between", where 44000 moves half way to the mean
    // of 38000. With a gain of 0 or NaN the colours come out as if the gains were 1.
    const Case cases[] = {
        {"below its levels", first, 0, 1, 1, false, false, false, {2, 1, 1}, {10000, 9000, 8000}, {20000, 9000, 8000}},
        {"between", first, 0, 1, 1, false, false, false, one, {44000, 38000, 32000}, {41000, 38000, 35000}},
        {"asked to begin early",
         first,
         0.5,
         1,
         1,
         true,
         false,
         false,
         one,
         {18500, 12500, 6500},
         {12500, 12500, 12500}},
        {"always early", second, 0.5, 1, 1, false, false, false, one, {12000, 9000, 6000}, {12000, 9000, 6000}},
        {"composed, at any gain", second, 0.5, 2, 2, false, true, true, one, {8000, 6000, 4000}, {7000, 6000, 5000}},
        {"sensor gain", first, 0, 2, 1, true, false, false, one, {6250, 4750, 3250}, {5500, 4750, 4000}},
        {"unusable gains", first, 0, 1, 1, true, true, false, grey, {8000, 6000, 4000}, {7000, 6000, 5000}},
        {"no number", first, 0, 1, 1, true, true, false, {1, kNaN, 1}, {8000, 6000, 4000}, {7000, 6000, 5000}},
        // With a digital gain each channel counts by the level at which it clips.
        {"by share", second, 0, 1, 1.5, false, false, false, one, {11000, 12000, 7000}, {11000, 12000, 7000}},
        {"rebuilt", second, 0, 1, 1.5, false, false, true, one, {11000, 12000, 7000}, {10000, 10000, 10000}},
        {"rebuilt, blended", second, 0.5, 1, 1.5, false, false, true, one, {11000, 12000, 7000}, {10500, 11000, 8500}},
        {"clipped", second, 0.5, 1, 1.5, false, false, false, one, {22000, 24000, 14000}, {20000, 20000, 20000}},
        {"red and green", second, 0, 1, 1.5, false, false, false, {2, 1, 1}, {22000, 21600, 1}, {21867, 21867, 21867}},
        {"yellow at a high gain", second, 0, 8, 1.5, false, false, false, one, {230, 199, 32}, {230, 199, 32}}};
    for (const Case& c : cases) {
        // A mark need not be 1: 4 counts as rebuilt as well.
        auto map = Paint<FPixelClass8Mono>(3, 2, Flat{c.rebuilt ? 4.0 : 0.0});
        DevelopJob job;
        job.m_pProfile = c.profile;
        job.m_Values.m_dHighB = c.blend;
        job.m_Capture.m_NoiseParams.m_fPGAGain = c.sensorGain;
        job.m_Capture.m_cfDigitalISOGain.b = c.digitalGain;
        job.m_Values.m_bHPByPass = c.bypass;
        job.m_Settings.m_bComposed = c.composed;
        job.m_Capture.m_cfWBGains = c.gains;
        Zt7Stage2ProcParams params;
        params.m_pGhostMap = &map;
        const HighlightNeutralization highlights(job, params, FSize(3, 2));
        std::vector<int32_t> rebuilt;
        // LoadInt8 reads eight entries, so the row must have that many even for three columns.
        // Without marks the lanes are 0 and the row is not read.
        const Int8 lanes = highlights.FindRebuilt(1, rebuilt) ? LoadInt8(rebuilt.data()) : Int8{};
        const Color8 result = highlights.HighlightNeutralize(
            {AllFloat8(c.before.r), AllFloat8(c.before.g), AllFloat8(c.before.b)}, lanes);
        // Lane 2 is the last real column of the three.
        EXPECT_NEAR(result.r[2], c.after.r, 0.01) << c.what;
        EXPECT_NEAR(result.g[2], c.after.g, 0.01) << c.what;
        EXPECT_NEAR(result.b[2], c.after.b, 0.01) << c.what;
    }
}

TEST(HighlightNeutralization, FindsRebuiltPixelsAtAnySizeAndPlace) {
    // A single mark at (5, 3) of 10 x 8.
    Picture<FPixelClass8Mono> map(10, 8);
    map.PixelAt(5, 3)->Set(1);
    DevelopJob job;
    job.m_pProfile = &kCorvelProfile;
    job.m_Capture.m_cfDigitalISOGain.r = 2;
    Zt7Stage2ProcParams params;
    params.m_pGhostMap = &map;
    auto marks = [&](FSize size) {
        // Built anew for each call, so the changes to params further down take effect.
        const HighlightNeutralization highlights(job, params, size);
        std::vector<std::pair<int, int>> found;
        std::vector<int32_t> row;
        for (int y = 0; y < size.GetRows(); ++y)
            if (highlights.FindRebuilt(y, row))
                for (int x = 0; x < size.GetCols(); ++x)
                    if (row[x]) found.emplace_back(x, y);
        return found;
    };
    using Places = std::vector<std::pair<int, int>>;
    EXPECT_EQ(marks(FSize(10, 8)), (Places{{5, 3}}));
    EXPECT_EQ(marks(FSize(4, 8)), (Places{{2, 3}}));                    // column 2 lies at 5.0
    EXPECT_EQ(marks(FSize(10, 16)), (Places{{5, 5}, {5, 6}, {5, 7}}));  // rows between two cells see both
    params.m_rcInGhostMap = FRect(4, 3, 8, 8);
    // Column 1 of the picture lies at 4 + 1 = 5 in the map and row 0 at 3, where the mark is.
    EXPECT_EQ(marks(FSize(4, 5)), (Places{{1, 0}}));
    params.m_rcInGhostMap = FRect(4, 3, 404, 503);
    EXPECT_EQ(marks(FSize(400, 500)), (Places{{1, 0}}));  // beyond the map lies its edge
    params.m_pGhostMap = nullptr;
    EXPECT_EQ(marks(FSize(4, 5)), Places());
}
