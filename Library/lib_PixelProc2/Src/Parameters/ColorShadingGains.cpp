/*
 * Builds red and blue gain grids by mixing the tables for three kinds of light. The mix comes
 * first: shares for the white balance itself and for "Auto", found by rules that depend on the
 * camera system's version, and a blend between them. Those weights then combine the sunlight,
 * fluorescent and incandescent tables of either channel. Two finished sets can be divided to get
 * the correction from one white balance to another. Missing shares or tables give an empty result,
 * which the division passes on.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ColorShadingGains.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Parameters/SpatialGains.h"
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"
#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using FPixelProc2::F2DTable;
using FPixelProc2::FGainGrid;

namespace {

// How much sunlight, fluorescent and incandescent light there is in a white balance's light.
constexpr std::array<float, 3> kSunlight = {1, 0, 0}, kFluorescent = {0, 1, 0}, kIncandescent = {0, 0, 1};

// Picks a single light instead of a mixture. The spans point to static arrays, so they stay valid
// after the return.
std::span<const float> CalcColorShadinFromWBGain(const FCamdata& data, const FUnicodeStr& whiteBalance) {
    FColorFloat gains = whiteBalance == "ColorTemp"
                            ? CalculateWBGainCCMatrixFromColorTemperature(
                                  std::trunc(GetFloatFromCamfile("ColorTempValue", data, 5400)), data)
                                  .m_cfGains
                            : GetFColorFloatFromCamfile(whiteBalance.GetASCIIString(), data, FColorFloat(1));
    // The reciprocal of the gains is the light's own colour: gains of 2, 1 and 1.6 give 0.5, 1 and
    // 0.625.
    const FColorFloat light = FColorFloat(1) / gains;
    const double sum = light.r + light.g + light.b;
    const FColorFloat place = CreatColorTempMatrix("AdjustWhitebalanceMatrix01", data)[0] *
                              FColorFloat((light.r - light.g) / sum, light.g / sum, 1);
    // Turns the ratio into a position on a scale with steps of 0.001876831. Up to about -0.0637 it
    // is sunlight, below about -0.0074 fluorescent, and above that incandescent.
    const double x = 1 + (place.r / place.b + 0.119995117) / 0.001876831;
    return x <= 31 ? kSunlight : x < 61 ? kFluorescent : kIncandescent;
}

struct LightMix {
    std::span<const float> own;        // of the white balance
    std::span<const float> automatic;  // of "Auto"
    float blend = 0;                   // the share of its own

    // A blend of 0 is all automatic, 1 all its own. With 0.25, shares of 0.8 automatic and 0.4 own
    // give 0.7.
    float GetWeight(size_t light) const { return automatic[light] * (1 - blend) + own[light] * blend; }
};

// The mix is empty when the calibration data lacks one of the ratios.
LightMix FindLightMix(const FCamdata& data, const FUnicodeStr& whiteBalance, bool asShot) {
    // The list maps a white balance to the name of the property with its shares, so a lookup takes
    // two steps.
    FPropList names(nullptr, "ColorShadingGainRatio");
    data.ReadPropList("ColorShadingGainRatio", &names);
    auto ratio = [&](const FUnicodeStr& setting, size_t least = 3) {
        return GetVectorFromCamfile<float>(names.GetStrPropValue(setting, "").GetASCIIString(), data, least);
    };
    const uint32_t version = GetCamsysVersionFromCamfile(data);
    const bool isAuto = whiteBalance == "Auto";
    LightMix mix{{}, ratio("Auto")};
    if (version <= 1000) {
        // Here the blend is stored as a fourth value behind the three shares, so a list of three
        // isn't enough.
        mix.own = ratio(whiteBalance, 4);
        if (!isAuto && !mix.own.empty()) mix.blend = mix.own[3];
    } else {
        // For versions 1001 to 3001 these two settings can have freely set gains. As shot, the
        // light is derived from the gains; chosen later, "Custom" takes the automatic shares,
        // while "ColorTemp" uses its listed ones.
        const bool free = version < 3002 && (whiteBalance == "ColorTemp" || whiteBalance == "Custom");
        mix.own = free && asShot                     ? CalcColorShadinFromWBGain(data, whiteBalance)
                  : free && whiteBalance == "Custom" ? GetVectorFromCamfile<float>("AutoColorShadingRatio", data, 3)
                                                     : ratio(whiteBalance);
        if (!isAuto) mix.blend = GetFloatFromCamfile("ColorShadingBlendRatio", data);
    }
    // Clears both halves together, so callers need to test just one of them.
    return mix.own.empty() || mix.automatic.empty() ? LightMix() : mix;
}

}  // namespace

std::optional<ColorShadingGains> GenerateColorShadingGainTables(const FCamdata& data, const FUnicodeStr& whiteBalance,
                                                                bool asShot) {
    FHiResTimer timer;
    timer.Start();
    const LightMix mix = FindLightMix(data, whiteBalance, asShot);
    if (mix.own.empty()) return {};
    FDebugPrintf(" - WB = %s", whiteBalance.GetASCIIString());
    FDebugPrintf(" - CSR(%.3f, %.3f, %.3f)", mix.own[0], mix.own[1], mix.own[2]);
    FDebugPrintf(" - CSBBlend = %.3f", mix.blend);

    auto blend = [&](const char* channel) {
        auto sunlight = ConvertGains(data, "SunlightColorShadingFactor", channel);
        auto fluorescent = ConvertGains(data, "FluorescentColorShadingFactor", channel);
        auto incandescent = ConvertGains(data, "IncandescentColorShadingFactor", channel);
        // The first blend already carries its two weights and so enters the second with 1.
        return BlendGains(BlendGains(sunlight, mix.GetWeight(0), fluorescent, mix.GetWeight(1)), 1, incandescent,
                          mix.GetWeight(2));
    };
    std::optional<FGainGrid> red = blend("R"), blue = blend("B");
    if (!red || !blue) return {};
    FDebugPrintf("InterpolateSpatialGainTables time: %f\n", timer.Elapsed());
    FDebugPrintf("Qd1/2 Pelion style interpolation of color shading gain tables succeeded.\n");
    return ColorShadingGains{std::move(*red), std::move(*blue)};
}

// Where the camera's gain was 0 nothing is left to correct.
static FGainGrid Divide(const F2DTable<const float>& chosen, const F2DTable<const float>& shot) {
    // The grid is sized by `shot` but the walk covers the length of `chosen`, so both must have
    // equal dimensions and rows without gaps. A chosen gain of 1.2 over a shot one of 1.5 gives
    // 0.8.
    FGainGrid quotient(shot.GetCols(), shot.GetRows());
    std::transform(chosen.GetRowPtr(0), chosen.GetRowPtr(chosen.GetRows()), shot.GetRowPtr(0), quotient.GetRowPtr(0),
                   [](float a, float b) { return b == 0 ? 1 : a / b; });
    return quotient;
}

std::optional<ColorShadingGains> GenerateCompensationColorShadingGainTables(
    const std::optional<ColorShadingGains>& shot, const std::optional<ColorShadingGains>& chosen) {
    if (!shot || !chosen) return {};
    return ColorShadingGains{Divide(chosen->red, shot->red), Divide(chosen->blue, shot->blue)};
}
