/*
 * Builds lens profiles as text and checks which coefficients SelectLens takes from them for a
 * given focal length, f-number and focus distance. Rows differ in their first red coefficient, so
 * that one number tells which row was chosen or how two were mixed. Other tests feed it damaged or
 * cut texts, and settings under which the profile is passed over and the two scales decide
 * instead.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/LensProfile.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

using namespace FPixelProc2;

namespace {

// A row that its first red coefficient tells from the others.
std::string Row(const char* setting, const char* red) {
    // After the three numbers of the setting come four coefficients for red and four for blue. The
    // tab and the decimal comma are there on purpose: the reader has to cope with both.
    return std::string(setting) + " " + red + " 0.1\t0,2 0.3 0.5 0.01 0.02 0.03";
}

std::string Profile(const std::vector<std::string>& rows, const char* lineEnd = "\n", int announced = 99) {
    std::string text;
    for (int line = 1; line <= 17; ++line) text += (line == 14 ? std::to_string(announced) : "3") + lineEnd;
    for (const std::string& row : rows) text += row + lineEnd;
    return text;
}

CACorrectionData Select(const char* profile, float focalLength, float fNumber, float distance) {
    LensDetails lens;
    lens.m_fFocalLength = focalLength, lens.m_fFNumber = fNumber, lens.m_fFocusDistance = distance;
    lens.m_pProfile = profile;
    CACorrectionData ca;
    ca.m_bAutomatic = true;
    SelectLens(lens, 1, 1, ca);
    return ca;
}

TEST(LensProfile, TheRowNearestToTheCapture) {
    // The cases expect the row at the given distance or the next greater one, so 2 leads to 9.
    // Between two focal lengths the coefficients are mixed: 19.775 lies a quarter of the way from
    // 17 to 28.1, which gives 0.04 + 0.02 / 4 = 0.045. A distance beyond the last row leaves the
    // coefficient at 0.
    const std::string profile =
        Profile({Row("17 2.8 1", "0.01"), Row("17 2.8 9", "0.02"), Row("17 4 1", "0.03"), Row("17 4 9", "0.04"),
                 Row("28.1 4 1", "0.05"), Row("28.1 4 9", "0.06"), Row("28.1 8 9", "0.07"), Row("50 4 1", "0.09"),
                 Row("50 4 9", "0.10"), Row("50 4.4 9", "0.11"), Row("50 8 9", "0.12")});
    // As a float 4294967295 becomes 4294967296, which must still find the row written with the
    // smaller number.
    const std::string infinite = Profile({Row("50 4 9", "0.1"), Row("50 4 4294967295", "0.2")});
    // At 25 the mix is 1 + 0.3 / 4 = 1.075 and is kept. At 29 it would be 1.135, which is refused
    // in favour of the nearer row; 30, exactly halfway, goes to the longer focal length.
    const std::string steep = Profile({Row("20 4 9", "1"), Row("40 4 9", "1.3")});
    const struct {
        const char* name;
        const std::string& profile;
        float focalLength, fNumber, distance;
        double red;
    } cases[] = {
        {"exactly a row", profile, 28.1f, 4, 1, 0.05},
        {"the next distance", profile, 17, 2.8f, 2, 0.02},
        {"the f-number below", profile, 17, 5.6f, 0.5f, 0.03},
        {"a quarter of the way between two focal lengths", profile, 19.775f, 4, 5, 0.045},
        {"the longer one may have an f-number just above", profile, 39.05f, 4, 2, (0.06 + 0.11) / 2},
        {"shorter than all", profile, 8, 4, 1, 0.03},
        {"far shorter than all", profile, 1, 4, 1, 0.03},
        {"longer than all", profile, 300, 8, 1, 0.12},
        {"farther than all", profile, 17, 4, 10, 0},
        {"at infinity, as EXIF writes it", infinite, 50, 4, 4294967295.f, 0.2},
        {"plausible between", steep, 25, 4, 9, 1.075},
        {"implausible between, nearer to the shorter", steep, 29, 4, 9, 1},
        {"implausible between, nearer to the longer", steep, 30, 4, 9, 1.3},
    };
    for (const auto& c : cases) {
        const CACorrectionData ca = Select(c.profile.c_str(), c.focalLength, c.fNumber, c.distance);
        EXPECT_NEAR(ca.m_acfCoefficients[0].r, c.red, 1e-6) << c.name;
    }
    const CACorrectionData ca = Select(profile.c_str(), 17, 4, 9);
    const FColorFloat expected[] = {{0.04, 0, 0.5}, {0.1, 0, 0.01}, {0.2, 0, 0.02}, {0.3, 0, 0.03}};
    for (int k = 0; k < 4; ++k) {
        EXPECT_DOUBLE_EQ(ca.m_acfCoefficients[k].r, expected[k].r);
        EXPECT_DOUBLE_EQ(ca.m_acfCoefficients[k].b, expected[k].b);
    }
}

TEST(LensProfile, TextsOfAllKinds) {
    // 0.5 and 0.25 are exact in binary, so the results can be compared without a tolerance.
    const std::string row = Row("50 4 9", "0.5"), later = Row("50 4 10", "0.25");
    const struct {
        const char* name;
        std::string profile;
        // With one row announced the second is not read, and the first ends at distance 1, short
        // of 9. The damaged rows have too few numbers, a letter, or values too large for their
        // type; once they are skipped, the row at distance 10 is the next one.
        double red;
    } cases[] = {{"carriage returns", Profile({row}, "\r\n"), 0.5},
                 {"more rows than announced", Profile({Row("50 4 1", "0.3"), row}, "\n", 1), 0},
                 {"damaged rows",
                  Profile({"50 4 9 0.6", "50 4 9 x 1 1 1 1e999 1 1 1", Row("50 4 1e39", "0.7"), "", later}), 0.25},
                 {"only a part of the header", "3\n3\n3", 0},
                 {"nothing", "", 0}};
    for (const auto& c : cases) EXPECT_EQ(Select(c.profile.c_str(), 50, 4, 9).m_acfCoefficients[0].r, c.red) << c.name;
}

TEST(LensProfile, WithoutAProfileTheScalesDecide) {
    const std::string profile = Profile({Row("50 4 9", "0.5")});
    // Three ways to do without a profile: automatic is off, the mode is not 0, or there is no
    // text. Only the sign of a scale then matters: 0.1 and 2 both give 1.0003, -0.1 and -2 give
    // 0.9997, and 0 gives 1.
    const struct {
        bool automatic;
        uint32_t mode;
        const char* profile;
        float redScale, blueScale;
        FColorFloat size;
    } cases[] = {{false, 0, profile.c_str(), 0.1f, -0.1f, {1.0003, 0, 0.9997}},
                 {true, 1, profile.c_str(), -2, 0, {0.9997, 0, 1}},
                 {true, 0, nullptr, 0, 2, {1, 0, 1.0003}}};
    for (const auto& c : cases) {
        LensDetails lens;
        lens.m_uiMode = c.mode;
        lens.m_pProfile = c.profile;
        CACorrectionData ca;
        ca.m_bAutomatic = c.automatic;
        // A leftover from an earlier selection, which has to be cleared.
        ca.m_acfCoefficients[1] = {3, 3, 3};
        SelectLens(lens, c.redScale, c.blueScale, ca);
        EXPECT_EQ(ca.m_acfCoefficients[0], c.size);
        EXPECT_EQ(ca.m_acfCoefficients[1], FColorFloat());
    }
}

}  // namespace
