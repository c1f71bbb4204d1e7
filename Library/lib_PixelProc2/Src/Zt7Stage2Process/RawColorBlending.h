#pragma once

#include <array>

#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"

using TanhLUT = std::array<float, 1024>;

// A curve that follows slope * i / scale for small i, bends to `amplitude` and fades to 0 at the end of the table.
// Taken off a value, it takes what is small and leaves what is large.
TanhLUT MakeTanhLUT(double amplitude, double slope, float scale);
// One for each channel. All fade as the one that bends last.
std::array<TanhLUT, 3> MakeTanhLUT(const FColorFloat& amplitude, const FColorFloat& slope, float scale);

// What the colour correction of a picture by that matrix works with, made before it looks at any pixel.
struct RawBlendingTables {
    RawBlendingTables(const DevelopJob& job, const FColorMatrix& matrix);

    FColorMatrix m_Matrix;
    static constexpr float kMostColor = 28672;  // of a composition

    bool m_bKeepsNegative;            // values below 0 are noise that belongs to what is there
    float m_fKnee;                    // up to this brightness pixels count as black
    float m_fBrightness;              // for levels of this picture
    std::array<float, 901> m_afKeep;  // how much a pixel keeps, by its brightness above the knee
    TanhLUT m_afShrink;
    PixAdaptLUT m_Exponents;
    // How much of its own colour a pixel keeps, by its hue: red, yellow, green, cyan, blue, magenta, red.
    static constexpr std::array<float, 7> kHueStrengths = {0, 0.7f, 1, 0.5f, 0, 1, 0};
    static constexpr float kShrinkScale = 16;
};

// The colour correction amplifies noise. So colours get it in full where they are bright or strong, while dark and pale
// ones keep more of what they were, and their small deviations are taken off.
class RawColorBlending : RawBlendingTables {
public:
    RawColorBlending(const DevelopJob& job, const FColorMatrix& matrix);

    Color8 RawBlendColorDQ(const Color8& color) const;
    // Of a composition, where `divisors` (above 0) tell how much brighter its pixels are than those of a single
    // exposure: then its colours are blended, too.
    Color8 RawBlendColorDQ(const Color8& color, Float8 divisors) const;

private:
    Color8 Blend(const Color8& color, Float8 brightest) const;
    Color8 ApplyGain(const Color8& color) const;

    enum class Way { Blend, MatrixOnly, GainOnly };
    Way m_eWay;
    float m_fISOGain;
};
