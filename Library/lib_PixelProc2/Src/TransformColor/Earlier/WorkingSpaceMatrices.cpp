/*
 * Builds the matrices into and out of the working space by chaining conversions, of which the
 * rightmost acts first, with a mix whose rows sum to 1 and so leaves neutrals alone.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/Earlier/WorkingSpaceMatrices.h"

#include <algorithm>

namespace FPixelProc2 {

static FColorMatrix FromXYZ(FColorSpace space) { return FColorMatrixUtils::CreateColorSpaceWhitePoint(space, 1); }
static const FColorSpace kWorkingSpace = 11;

// Each channel gets this share of each of the others.
static FColorMatrix Mix(double share) {
    const double own = 1 - 2 * share;
    return {own, share, share, share, own, share, share, share, own};
}

FColorMatrix CalculateCAM2RIMMMatrix(const FColorMatrix& camera, const FColorFloat& white, double scale, double mix) {
    FColorMatrix matrix = FromXYZ(kWorkingSpace) * camera;
    FColorFloat neutral = matrix * white;
    const double least = neutral.Luminance() / 4;
    if (std::min({white.r, white.g, white.b}) >= 0 && least > 0) {
        // The floor keeps each factor at 4 or below: at luminance 1, a red of 0.1 counts as 0.25.
        neutral = {std::max(neutral.r, least), std::max(neutral.g, least), std::max(neutral.b, least)};
        matrix = FColorMatrix(FColorFloat(neutral.Luminance()) / neutral) * matrix;
    }
    return Mix(mix) * matrix * scale;
}

FColorMatrix CalculateROMM2FinalMatrix(FColorSpace space, double saturation) {
    // A saturation of 0.6 mixes with 1.2 on the diagonal and -0.1 elsewhere.
    return FromXYZ(space) * FColorMatrixUtils::CalculateInverse(FromXYZ(kWorkingSpace)) * Mix(-saturation / 6);
}

}  // namespace FPixelProc2
