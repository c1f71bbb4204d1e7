/*
 * Checks colour matrices from plain arithmetic up to the composed camera matrices. Products,
 * inverses, colour space and temperature matrices are pinned first, and the neutral matrices are
 * then compared with products of those same parts. The last tests cover the replacing of gains and
 * matrices that cannot be used.
 */
#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

#include "Library/lib_Util/Src/FException.h"

namespace {

using Utils = FColorMatrixUtils;

constexpr FColorMatrix kIdentity(1, 0, 0, 0, 1, 0, 0, 0, 1);
constexpr FColorMatrix kCamera(1.5, -0.25, 0.125, -0.5, 2, -0.75, 0.25, -1, 3);
constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

void ExpectNear(const FColorMatrix& actual, const FColorMatrix& expected, double tolerance = 1e-12) {
    for (int i = 0; i < 9; i++) EXPECT_NEAR(actual.m[i], expected.m[i], tolerance) << i;
}

TEST(FColorMatrix, MultipliesAndInverts) {
    FColorMatrix counting(1, 2, 3, 4, 5, 6, 7, 8, 9);
    // Elements run row by row: the first is 1 + 4 + 9 = 14, the second 1 * 4 + 2 * 5 + 3 * 6 = 32.
    EXPECT_EQ(counting * Utils::CalculateTranspose(counting), FColorMatrix(14, 32, 50, 32, 77, 122, 50, 122, 194));
    EXPECT_EQ(counting * FColorFloat(1, 10, 100), FColorFloat(321, 654, 987));
    EXPECT_EQ(Utils::CalculateDeterminant(FColorMatrix(2, 0, 1, 0, 3, 0, 1, 0, 4)), 21);
    ExpectNear(kCamera * Utils::CalculateInverse(kCamera), kIdentity);
}

TEST(FColorMatrix, KnowsSpacesAndWhitePoints) {
    EXPECT_EQ(Utils::CreateColorSpaceWhitePoint(0, 0), kIdentity);
    EXPECT_EQ(Utils::CreateColorSpaceWhitePoint(1, 1), Utils::CreateColorSpaceWhitePoint(2, 1));
    EXPECT_EQ(Utils::CreateColorSpaceWhitePoint(2, 1).m[0], 3.241);
    EXPECT_EQ(Utils::CreateColorSpaceWhitePoint(3, 0).m[0], 1.9625);
    EXPECT_EQ(Utils::CreateColorSpaceWhitePoint(11, 1).m[8], 0.9113);

    // The wording of the refusal depends on the white point, down to the capitals, and is compared
    // exactly.
    struct {
        FColorSpace space;
        FWhitePoint white;
        std::string why;
    } const refusals[] = {{12, 0, "CreateColorSpaceWhitePoint(): Unknown Color Space"},
                          {12, 1, "CreateColorSpaceWhitePoint(): Unknown color space"},
                          {0, 2, "CreateColorSpaceWhitePoint(): Unknown PCS white point"}};
    for (const auto& [space, white, why] : refusals) {
        try {
            Utils::CreateColorSpaceWhitePoint(space, white);
            // Reached only if nothing was thrown; without it a missing refusal would pass
            // unnoticed.
            ADD_FAILURE() << why;
        } catch (const FException& error) {
            EXPECT_EQ(error.Why(), why);
        }
    }
}

TEST(FColorMatrix, CorrectsByTemperature) {
    EXPECT_EQ(Utils::CreateColorTemp(5500), kIdentity);
    // Temperatures below 4000 are held at 4000.
    EXPECT_EQ(Utils::CreateColorTemp(3000), Utils::CreateColorTemp(4000));
    EXPECT_EQ(Utils::CreateColorTemp(9000).m[8], 0.7941);
    // Between 4000 and 4500 the matrix is interpolated: 4250 takes half of each, 4100 four fifths
    // of the first and one fifth of the second.
    EXPECT_NEAR(Utils::CreateColorTemp(4250).m[8], (1.5085 + 1.2773) / 2, 1e-12);
    EXPECT_NEAR(Utils::CreateColorTemp(4100).m[8], 1.5085 * 0.8 + 1.2773 * 0.2, 1e-7);
    EXPECT_THROW(Utils::CreateColorTemp(kNaN), FException);
}

TEST(FColorMatrix, MakesWhiteGrey) {
    FColorFloat gains(2, 1, 1.5);
    FColorMatrix sRGB = Utils::CreateColorSpaceWhitePoint(1, 1);
    // Either matrix has to send the gains themselves to a grey, whose level is three times the
    // luminance they have under the uncorrected product.
    for (const FColorMatrix& matrix : {Utils::MakeNeutralColorMatrix(kCamera, 1, 1, 0, 3, gains),
                                       Utils::MakeNeutralColorMatrix2(kCamera, 1, 3, gains, 0)}) {
        FColorFloat grey = matrix * gains;
        EXPECT_NEAR(grey.r, 3 * (sRGB * kCamera * gains).Luminance(), 1e-12);
        EXPECT_NEAR(grey.g, grey.r, 1e-12);
        EXPECT_NEAR(grey.b, grey.r, 1e-12);
    }
    // Nothing to make grey, or not wanted.
    ExpectNear(Utils::MakeNeutralColorMatrix(kCamera, 1, 1, 0, 3, {-1, 1, -1}), sRGB * kCamera * 3);
    // With a temperature given, the gains no longer matter; its matrix goes between the colour
    // space and the camera.
    ExpectNear(Utils::MakeNeutralColorMatrix(kCamera, 1, 1, 4000, 3, gains),
               sRGB * Utils::CreateColorTemp(4000) * kCamera * 3);
    ExpectNear(Utils::MakeNeutralColorMatrix2(kCamera, 1, 3, {-1, 1, 1}, 0), sRGB * kCamera * 3);
    // Each row still sums to 1.2 - 0.1 - 0.1 = 1, so this saturation leaves greys at their level.
    FColorMatrix saturated = Utils::MakeNeutralColorMatrix2(kIdentity, 0, 1, {-1, 1, 1}, 0.6);
    ExpectNear(saturated, {1.2, -0.1, -0.1, -0.1, 1.2, -0.1, -0.1, -0.1, 1.2});
}

TEST(FColorMatrix, ReplacesUnusableGains) {
    const FColorFloat def(7, 8, 9);
    // One bad channel replaces all three. A negative gain stays, while zero, NaN, infinity and
    // 1e-10 do not; 1e-9 is just large enough.
    struct {
        FColorFloat gains;
        bool stays;
    } const cases[] = {{{1.2, 1, 1.5}, true},     {{-2, 1, 1}, true},     {{1e-9, 1, 1}, true},
                       {{1e-10, 1, 1}, false},    {{1.2, 0, 1.5}, false}, {{1.2, kNaN, 1.5}, false},
                       {{1, 1, kInfinity}, false}};
    for (const auto& [gains, stays] : cases) {
        FColorFloat checked = gains;
        ValidateWBGain(&checked, &def);
        EXPECT_EQ(checked, stays ? gains : def) << gains.r << " " << gains.g << " " << gains.b;
    }
}

TEST(FColorMatrix, ReplacesUnusableMatrices) {
    FColorMatrix good = kCamera, damaged = kCamera, identity = kIdentity, none;
    damaged.m[4] = kNaN;
    ValidateCCM(&good, &kIdentity);
    EXPECT_EQ(good, kCamera);
    ValidateCCM(&damaged, &kCamera);
    EXPECT_EQ(damaged, kCamera);
    // An identity does not stay either: with a default-constructed matrix as the replacement, its
    // diagonal ends up running from 2.9063 to 4.7813.
    ValidateCCM(&identity, &none);
    EXPECT_EQ(identity.m[0], 2.9063);
    EXPECT_EQ(identity.m[8], 4.7813);
}

TEST(FColorFloat, FabsWorksByChannel) { EXPECT_EQ(fabs(FColorFloat(-1.5, 0, 2)), FColorFloat(1.5, 0, 2)); }

}  // namespace
