#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/SharpData.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// The strength of the second step, from the user's sharpness and the default one. Both scales are the working picture's
// size by that of the whole image. Less sharpness counts by half of the default one; more does so only when it isn't
// added `inFull`.
float ComputeSharpenAmount(double sharpness, double defaultSharpness, double scaleX, double scaleY,
                           EImageSize imageSize, bool inFull = true);
float ColorSharpenAmount(const SharpData& settings, double defaultSharpness);

// How much detail counts by brightness: 15 factors for kLevelSteps. Writes both limits too.
void Initialize_ptsSharpenAmountFactor(double (&points)[15], SharpData& settings);

// What the first step of sharpening does with luma detail.
struct LumaSharpening {
    explicit LumaSharpening(SharpData settings);

    double m_adFactors[15];  // at kLevelSteps
    float m_fLevelScale;     // from the sum of a pixel's channels to these steps
    float m_fStrength = 1;   // by which all factors are multiplied
    float m_fLimit;          // detail counts up to this,
    float m_fCap;            // and up to this part of the luma
    float m_fLumaScale;      // by which the luma is multiplied before
    float m_fDarkest;        // up to this luma pixels stay as they are
};

// Sharpens a picture in two steps: the luma detail that stage 2B found is added, without a change of colour; then each
// channel is pushed away from the mean of the 3 x 3 pixels around it, where it differs by more than noise does.
//
// `part` of the result goes to the target, another picture. Where it reaches beyond the picture, the edge is repeated.
// The second step leaves the picture's outermost pixels out.
void SharpenZt7(const FPixmapTemplate<FPixelClass48RGB>& image, const FPixmapTemplate<FPixelClass16SMono>& sharpL,
                SharpData settings, const FRect& part, const FPixmapTemplate<FPixelClass48RGB>& target);
