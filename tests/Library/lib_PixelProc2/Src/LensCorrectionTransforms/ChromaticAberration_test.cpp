/*
 * Checks the correction of colour fringes, in which red and blue are fetched from shifted places
 * while green stays. The expected pictures come from the plain loop in PlainAberration.h, given
 * the picture's size, its position in the map and the range to correct. Further tests cover input
 * that must pass unchanged, the preparation that turns a lens profile and scales into coefficients
 * and a reach, and forms of the transform with other parameters.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"

#include <gtest/gtest.h>

#include "PlainAberration.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

CACorrectionData Lens(bool automatic, float redScale, float blueScale) {
    CACorrectionData ca;
    ca.m_bEnabled = true;
    ca.m_bAutomatic = automatic;
    ca.m_fRedScale = redScale;
    ca.m_fBlueScale = blueScale;
    ca.m_acfCoefficients[0] = {1.02, 0, 0.99};
    // The comma puts both assignments under the condition: a manual lens has just coefficient 0,
    // and index 2 is left at its default in both.
    if (automatic) ca.m_acfCoefficients[1] = {0.01, 0, -0.005}, ca.m_acfCoefficients[3] = {-0.002, 0, 0.001};
    return ca;
}

TEST(ChromaticAberration, TakesRedAndBlueFromWhereTheLensPutThem) {
    const struct {
        const char* name;
        FSize map;
        FRect active;  // in the frame
        FRect window;  // of a loupe
        uint32_t reduction;
        FSize picture;
        int left, top;  // of the picture in the map
        FRect range;    // what is corrected of the map
    } cases[] = {
        {"frame", {301, 90}, {20, 6, 281, 83}, {}, 1, {261, 77}, 20, 6, {20, 6, 281, 83}},
        {"picture at the edge of the frame", {60, 41}, {0, 0, 60, 41}, {}, 0, {60, 41}, 0, 0, {1, 1, 59, 40}},
        {"up to the last pixels", {60, 41}, {4, 2, 60, 41}, {}, 1, {56, 39}, 4, 2, {4, 2, 60, 41}},
        {"smaller by its ISO", {60, 41}, {6, 4, 56, 38}, {}, 2, {25, 17}, 6, 4, {6, 4, 31, 21}},
        {"loupe", {70, 50}, {20, 6, 281, 183}, {11, 101, 81, 151}, 1, {261, 177}, 9, -95, {9, 0, 69, 49}},
    };
    for (const auto& c : cases) {
        for (const CACorrectionData& ca : {Lens(true, 0.5f, 0), Lens(false, 4, 2)}) {
            DevelopJob job;
            job.m_Geometry.m_rcReducedActive = c.active;
            job.m_Geometry.m_rcHalfWindow = c.window;
            // The window counts just when a loupe is requested; the cases without one leave it
            // empty.
            job.m_Settings.m_bLoupeReq = !c.window.IsEmpty();
            const auto source = Paint<FPixelClassFlt32RGB>(c.map.GetCols(), c.map.GetRows(), Noise(0, 1000));
            Picture<FPixelClassFlt32RGB> target(c.map.GetCols(), c.map.GetRows());
            Picture<FPixelClassFlt32RGB> expected(c.map.GetCols(), c.map.GetRows());
            CACorrectionTransformZt7(target, source, job, ca, c.reduction);
            plain::CorrectAberration(expected, source, ca, c.picture, c.left, c.top, c.range);
            // Pixels outside the range are compared too. Green must be equal exactly, red and blue
            // within the error of interpolation.
            for (size_t i = 0; i < target.Count(); ++i) {
                const auto &a = target.begin()[i], &b = expected.begin()[i];
                ASSERT_TRUE(std::abs(a.r - b.r) < 1e-3f && a.g == b.g && std::abs(a.b - b.b) < 1e-3f)
                    << c.name << ", pixel " << i;
            }
        }
    }
}

TEST(ChromaticAberration, LeavesWhatItCannotCorrect) {
    const auto source = Paint<FPixelClassFlt32RGB>(9, 5, Noise(0, 1000));
    CACorrectionData still = Lens(false, 3, 3), damaged = Lens(true, 1, 1);
    // A coefficient of 1 moves nothing. The damaged lens has one huge coefficient and one that is
    // no number, which must not lead to reads at wild places.
    still.m_acfCoefficients[0] = {1, 0, 1};
    damaged.m_acfCoefficients[0].r = 1e300;
    damaged.m_acfCoefficients[0].b = NAN;
    // An empty area, one a single column wide, and the whole picture: each must give a bytewise
    // copy of the source with either lens.
    for (const FRect& active : {FRect(), FRect(4, 0, 5, 5), FRect(0, 0, 9, 5)}) {
        for (const CACorrectionData& ca : {still, damaged}) {
            DevelopJob job;
            job.m_Geometry.m_rcReducedActive = active;
            Picture<FPixelClassFlt32RGB> target(9, 5);
            CACorrectionTransformZt7(target, source, job, ca, 1);
            EXPECT_EQ(memcmp(target.begin(), source.begin(), source.GetBytes()), 0);
        }
    }
}

TEST(ChromaticAberration, ReachAndScales) {
    const FRect area(0, 0, 6000, 4000);
    // The expected reach is 0 when no correction is possible. The scales may come back changed:
    // red -2 is cut to -1.2 in one case.
    const struct {
        const char* name;
        bool automatic;
        float red, blue;
        const char* profile;
        float reach, redAfter, blueAfter;
    } cases[] = {
        {"no change by hand", false, 0, 0, nullptr, 1, 0, 0},
        // The corner moves by 0.0003 and by a share of 0.00029 for each step of the scale.
        {"red by hand", false, 2, 0, nullptr, 2, 2, 0},
        {"much blue by hand", false, 0, -100, nullptr, 125, 0, 0},
        {"a lens", true, 1, 1, "50 4 9 1.001 0 0 0 0.999 0 0 0", 3, 1, 1},
        {"a lens with strong fringes", true, 1, -1, "50 4 9 1.01 0 0 0 0.99 0 0 0", 30, 0, -1},
        {"too much of a small red", true, -2, 1, "50 4 9 0.991 0 0 0 1 0 0 0", 31, -1.2f, 1},
        {"no such lens", true, 1, 1, "", 0, 1, 1},
    };
    for (const auto& c : cases) {
        LensDetails lens;
        // These values match the first three numbers of the profiles, 50 4 9, which is how the
        // entry for the lens is found.
        lens.m_fFocalLength = 50, lens.m_fFNumber = 4, lens.m_fFocusDistance = 9;
        const std::string profile = c.profile ? std::string(13, '\n') + "1" + std::string(4, '\n') + c.profile : "";
        // The lens keeps a bare pointer, so the string has to live until the call below is done.
        if (c.profile) lens.m_pProfile = profile.c_str();
        CACorrectionData ca;
        ca.m_bEnabled = true;
        ca.m_bAutomatic = c.automatic;
        // Copies, because the call takes both scales by reference and may change them.
        float red = c.red, blue = c.blue;
        EXPECT_EQ(preCACorrectionTiled(area, red, blue, lens, ca), c.reach) << c.name;
        EXPECT_EQ(red, c.redAfter) << c.name;
        EXPECT_EQ(blue, c.blueAfter) << c.name;
        EXPECT_EQ(ca.m_bEnabled, c.reach != 0) << c.name;
    }
}

// All forms know the same lens.
TEST(ChromaticAberration, FormsThatNoStageCalls) {
    const CACorrectionData ca = Lens(true, 0.5f, 0);
    const FRect area(3, 2, 64, 43);
    const auto source = Paint<FPixelClassFlt32RGB>(70, 50, Noise(0, 1000));
    Picture<FPixelClassFlt32RGB> expected(70, 50), target(70, 50);
    // The tile begins at column 4, row 1 of the picture, so seen from the tile the picture begins
    // at -4, -1.
    plain::CorrectAberration(expected, source, ca, {61, 41}, -4, -1, {0, 0, 70, 50});
    CACorrectionTransformTiled(target, source, ca, {4, 1}, area);
    for (size_t i = 0; i < target.Count(); ++i) ASSERT_NEAR(target.begin()[i].r, expected.begin()[i].r, 1e-3) << i;

    auto whole = Paint<FPixelClass48SRGB>(70, 50, Ramp{-900, 30, 10});
    // This form works in place on whole numbers. The same ramp in floats gives the expected
    // picture, and 0.51 allows for rounding to the nearest whole number.
    CACorrectionTransform(whole, area, 0, 1 / 32., ca);
    const auto ramp = Paint<FPixelClassFlt32RGB>(70, 50, Ramp{-900, 30, 10});
    plain::CorrectAberration(expected, ramp, ca, {61, 41}, 3, 2, {3, 1, 64, 44});
    for (size_t i = 0; i < whole.Count(); ++i) ASSERT_NEAR(whole.begin()[i].b, expected.begin()[i].b, 0.51) << i;

    for (const bool automatic : {true, false}) {
        // Green goes in as 3 and must come out as 3 in both modes, although the corner's green is
        // 0.
        const FColorFloat corner(1.5, 0, 1.4), from = ScaleRaduis({1.1, 3, 0.9}, {1, 1, 1}, corner, automatic, 2, 4);
        const FColorFloat wanted = automatic ? FColorFloat(1.3, 3, 1.1) : FColorFloat(1.101373, 3, 0.897555);
        EXPECT_NEAR(from.r, wanted.r, 1e-6);
        EXPECT_EQ(from.g, wanted.g);
        EXPECT_NEAR(from.b, wanted.b, 1e-6);
    }
}

}  // namespace
