/*
 * Checks the matrices that lead from camera colours to the working space and from there to the
 * output. They are judged by what they do to colours: a camera's white must become neutral, and
 * greys must survive more saturation.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/Earlier/WorkingSpaceMatrices.h"

#include <gtest/gtest.h>

using namespace FPixelProc2;

namespace {

// Each row sums to 1, so equal channels stay equal.
constexpr FColorMatrix kCamera(0.7, 0.2, 0.1, 0.3, 0.6, 0.1, 0.0, 0.1, 0.9);

void ExpectNear(const FColorMatrix& a, const FColorMatrix& b) {
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(a.m[i], b.m[i], 1e-9) << i;
}
void ExpectNear(const FColorFloat& a, const FColorFloat& b) {
    EXPECT_NEAR(a.r, b.r, 1e-9);
    EXPECT_NEAR(a.g, b.g, 1e-9);
    EXPECT_NEAR(a.b, b.b, 1e-9);
}

}  // namespace

TEST(WorkingSpaceMatrices, BringTheCamerasWhiteToANeutral) {
    const FColorMatrix plain = FColorMatrixUtils::CreateColorSpaceWhitePoint(11, 1) * kCamera;
    // A white with a negative or zero channel cannot be balanced; the matrix is then the plain
    // product.
    for (const FColorFloat& white : {FColorFloat(-1, 1, 1), FColorFloat(0, 0, 0)}) {
        ExpectNear(CalculateCAM2RIMMMatrix(kCamera, white, 1, 0), plain);
    }
    const FColorFloat white(0.8, 1, 0.7);
    // The neutral has the luminance of the unbalanced white, so balancing alters the colour but
    // not the lightness.
    const FColorFloat neutral((plain * white).Luminance());
    ExpectNear(CalculateCAM2RIMMMatrix(kCamera, white, 1, 0) * white, neutral);
    // The factor 2 doubles the result, while the mix of 0.1 does not show, since mixing equal
    // channels changes nothing.
    ExpectNear(CalculateCAM2RIMMMatrix(kCamera, white, 2, 0.1) * white, neutral * 2);

    // Unscaled colours show the mix: each channel is 0.8 of itself and 0.1 of each other one.
    const FColorFloat c = plain * white, mixed = CalculateCAM2RIMMMatrix(kCamera, FColorFloat(-1), 1, 0.1) * white;
    ExpectNear(mixed, {0.8 * c.r + 0.1 * (c.g + c.b), 0.8 * c.g + 0.1 * (c.r + c.b), 0.8 * c.b + 0.1 * (c.r + c.g)});
}

TEST(WorkingSpaceMatrices, SaturationKeepsNeutrals) {
    const FColorMatrix plain = CalculateROMM2FinalMatrix(3, 0), strong = CalculateROMM2FinalMatrix(3, 0.6);
    ExpectNear(plain * FColorMatrixUtils::CreateColorSpaceWhitePoint(11, 1),
               FColorMatrixUtils::CreateColorSpaceWhitePoint(3, 1));
    ExpectNear(strong * FColorFloat(0.4), plain * FColorFloat(0.4));
    // At 0.6 red becomes 1.2, -0.1, -0.1. These still sum to 1, which fits greys staying where
    // they are.
    ExpectNear(strong * FColorFloat(1, 0, 0), plain * FColorFloat(1.2, -0.1, -0.1));
}
