/*
 * Works out the noise reduction settings of a picture from its estimated ISO, its size, the
 * calibration data and the user's three sliders. Plain calibration values are stored first; then
 * two tables are read at the ISO by mixing the rows around it, and columns of the main one are
 * multiplied by factors of the slider steps. Later steps overwrite or multiply what earlier ones
 * stored, so the order of calls in SetUpNoiseParamsZt6 matters. Tables are looked at in place, so
 * the calibration data has to outlive the spans.
 */
#include "Library/lib_PixelProc2/Src/Parameters/NoiseParams.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Parameters/NoiseTables.h"
#include "Library/lib_PixelProc2/Src/Parameters/SliderSteps.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "interface/EngineInterface.h"

using FPixelProc2::NoiseParams;

namespace {

constexpr char kUnit[] = "Library/lib_PixelProc2/Src/Parameters/NoiseParams";
// The main ISO tables and the slider factors share this layout, so column n of one goes with
// column n of the other. Column 0 differs: an ISO in the ISO tables, a factor in the slider table.
constexpr unsigned int NUMSETTINGS = NoiseTables::kColumns;
using Settings = std::array<float, NUMSETTINGS>;

// A number of the calibration data as a whole one, cut towards 0.
int Whole(float value) { return static_cast<int>(Limit(value, -1e6f, 1e6f)); }

// The ISO table of that name: rows of settings, their ISOs ascending.
std::span<const float> ISOTable(const char* name, const FCamdata& data, const NoiseTables::Table& builtIn) {
    const FCamMatrix* matrix = data.FindMatrix(name, FCamMatrix::FLOAT32, 2, nullptr);
    if (!matrix) return builtIn;
    const unsigned int uiNumISOs = matrix->GetDimSize(0), uiNumSettings = matrix->GetDimSize(1);
    F_ASSERT(kUnit, uiNumSettings == NUMSETTINGS);
    F_ASSERT(kUnit, uiNumISOs < 20);
    std::span<const float> table(matrix->GetDataFLOAT32(), uiNumISOs * NUMSETTINGS);
    // Find needs two rows to mix and SetChroma takes the logarithm of the ISO, so a table with
    // fewer rows, or one whose first ISO isn't above 0, gives way to the built-in one.
    if (uiNumISOs < 2 || !(table[0] > 0)) return builtIn;
    for (size_t row = NUMSETTINGS; row < table.size(); row += NUMSETTINGS) {
        // Equal neighbours would make Find divide by 0. As a negated comparison the test turns
        // down a NaN as well.
        if (!(table[row] > table[row - NUMSETTINGS])) return builtIn;
    }
    return table;
}

// Where an ISO lies in a table, which it doesn't leave.
struct Place {
    float m_fISO;
    size_t m_uiRow;   // the row below
    float m_fWeight;  // of the row above
};
// Mixing is linear in the ISO. With the built-in rows, 600 lies midway between 400 and 800 and
// gives row 1 and weight 0.5; exactly 400 gives row 0 and weight 1.
Place Find(std::span<const float> table, float iso) {
    // The limit also ends the search below: the last row is never less than the ISO, so row + 1
    // stays inside the table.
    iso = Limit(iso, table.front(), table[table.size() - NUMSETTINGS]);
    size_t row = 0;
    while (table[(row + 1) * NUMSETTINGS] < iso) ++row;
    const float *low = &table[row * NUMSETTINGS], *high = low + NUMSETTINGS;
    return {iso, row, (iso - *low) / (*high - *low)};
}

Settings SettingsAt(std::span<const float> table, const Place& place) {
    const float *low = &table[place.m_uiRow * NUMSETTINGS], *high = low + NUMSETTINGS;
    Settings settings;
    for (size_t i = 0; i < NUMSETTINGS; ++i) settings[i] = (1 - place.m_fWeight) * low[i] + place.m_fWeight * high[i];
    return settings;
}

// What each slider step multiplies the settings by.
std::array<Settings, 5> SliderSteps(const FCamdata& data) {
    std::array<Settings, 5> steps = {};
    const float* factors = NoiseTables::kSliderSteps[0];
    if (const FCamMatrix* DenoisingSlidersStep =
            data.FindMatrix("DenoisingSlidersStep", FCamMatrix::FLOAT32, 2, nullptr)) {
        F_ASSERT(kUnit, DenoisingSlidersStep->GetDimSize(0) == 5);
        F_ASSERT(kUnit, DenoisingSlidersStep->GetDimSize(1) == 13);
        factors = DenoisingSlidersStep->GetDataFLOAT32();
    }
    for (size_t i = 0; i < 5 * NUMSETTINGS; ++i) steps[i / NUMSETTINGS][i % NUMSETTINGS] = factors[i];
    // A column 11 of nothing but ones, as in the built-in table, is replaced by a falling ramp
    // from 8/6 to 4/6. The built-in setting of 1.5 thus becomes 2 at step 0 and 1 at step 4.
    if (std::ranges::all_of(steps, [](const Settings& step) { return step[11] == 1; })) {
        for (int i = 0; i < 5; ++i) steps[static_cast<size_t>(i)][11] = static_cast<float>(8 - i) / 6;
    }
    return steps;
}

void SetFromCalibration(NoiseParams& params, const FCamdata& data) {
    auto flag = [&](const char* name, int def) { return GetInt16FromCamfile(name, data, def) != 0; };
    params.m_bSubSampleKernel = flag("SubSampleKernel", 1);
    params.m_iFixedValue = 12;
    params.m_fEdgeMapScale = GetFloatFromCamfile("EdgeMapScale", data, 1);
    params.m_fEdgeMapLinShift = GetFloatFromCamfile("EdgeMapLinShift", data, 10);
    params.m_bEdgeMapNoiseModel = flag("EdgeMapNoiseModel", 0);
    params.m_bEdgeMapDoMedianFilter = flag("EdgeMapDoMedianFilter", 1);
    params.m_bEdgeMapDoDirectionalFilter = flag("EdgeMapDoDirectionalFilter", 0);
    params.m_bEdgeMapDoSmoothEdge = flag("EdgeMapDoSmoothEdge", 1);
    params.m_bEdgeMapAccumulate = flag("EdgeMapAccumulate", 0);
    params.m_iLocalMeanIters = GetInt16FromCamfile("LocalMeanIters", data, 1);
    params.m_iResidualAnisoDiffIters2 = GetInt16FromCamfile("ResidualAnisoDiffIters2", data, 1);
    params.m_iFixedOne = 1;
    params.m_iResidualAnisoDiffK2 = GetInt16FromCamfile("ResidualAnisoDiffK2", data, 2);
    params.m_fAnisoLambda = GetFloatFromCamfile("AnisoLambda", data, 0.25f);
    params.m_fResidualAnisoDiffScaleNM = GetFloatFromCamfile("ResidualAnisoDiffScaleNM", data, 1);
    params.m_fResidualEpsilon = GetFloatFromCamfile("ResidualEpsilon", data, 5);
    params.m_iPermSizeHalf = GetScalarFromCamfile("PermSizeHalf", data, 4);
    params.m_fSharpenLimit = GetFloatFromCamfile("SharpenLimit", data, 0.25f);
    params.m_uiResetMode = GetUint16FromCamfile("ResetMode", data);
    params.m_uiFPNSuppression = GetUint16FromCamfile("FPNSuppression", data);
}

// Rows are the constant, linear and square terms, columns the three channels. A stored matrix
// replaces all nine built-in numbers or none. The scaled and the raw model start out equal here.
void SetColorNoiseModel(NoiseParams& params, const FCamdata& data) {
    constexpr FColorFloat kBuiltIn[3] = {{7.428315187914495, 10.099755224070439, 1.735415416250626},
                                         {0.053895495369036, 0.063376776093688, 0.126304867633964},
                                         {3.6466580339e-05, 6.2763824806e-05, 5.662401958e-05}};
    std::span<const float> stored = GetMatrixFromCamfile<float>("ColorNoiseModel", data, {3, 3});
    for (size_t row = 0; row < 3; ++row) {
        FColorFloat term = kBuiltIn[row];
        if (!stored.empty()) term = {stored[3 * row], stored[3 * row + 1], stored[3 * row + 2]};
        params.m_dColorNoiseModel[row] = params.m_dColorNoiseModelRaw[row] = term;
        params.m_fColorNoiseMean[row] = static_cast<float>((term.r + term.g + term.b) / 9);
    }
}

// The step indexes arrays of five, so it must be 0 to 4; the window then runs from 15 to 39 and
// stays odd. At step 2 and ISO 1600 a full-size picture gets 0.375 x 1.3333, about 0.5, a smaller
// one 0.625 x 1.2 = 0.75.
void SetDetail(NoiseParams& params, const NoiseSource& source, bool low, bool medium) {
    constexpr float kReduced[5] = {0.875f, 0.75f, 0.625f, 0.5f, 0.375f};
    constexpr float kFull[5] = {0.625f, 0.5f, 0.375f, 0.25f, 0.125f};
    const bool reduced = low || medium, noisy = source.m_fEstimatedISO >= 800;
    const int step = NoiseStep(source.m_Amounts.m_dDetail);
    params.m_uiSliderStep = static_cast<uint32_t>(step);
    params.m_iSliderWindow = 15 + 6 * step;
    params.m_fSliderFactor = (reduced ? kReduced : kFull)[step] * (!noisy ? 1 : reduced ? 1.2f : 1.3333f);
}

// The chroma slider sets the noise scaling; switched off, it leaves a little smoothing that grows with the ISO.
void SetChroma(NoiseParams& params, int step) {
    params.m_fNoiseScaling = static_cast<float>(step);
    if (step > 0) return;
    // t is 0 at ISO 100, 0.5 at 800 and 1 at 6400; at 800 alpha becomes 0.725, the strength 0.75
    // and the decay 0.965. m_fISO has to be set by now.
    const float t = std::log(params.m_fISO / 100) / std::log(64.0f);
    params.m_fAlpha = 0.8f - 0.15f * t;
    params.m_fEdgeMapScale = 1;
    params.m_fEdgeMapStrength = 0.8f - 0.1f * t;
    params.m_fLocalMeanDecay = 0.95f + 0.03f * t;
}

// Only two process versions have a table; any other gets 1. In kMonochrome2010, ISO 1200 at luma
// step 1 lies midway between 0.5 and 1 and gives 0.75.
float MonochromeScaling(uint64_t version, float iso, int lumaStep) {
    const bool first = version == ProcessVersion(2, 0, 0, 0);
    if (!first && version != ProcessVersion(2, 0, 1, 0)) return 1;
    const NoiseTables::MonochromeTable& table = first ? NoiseTables::kMonochrome2000 : NoiseTables::kMonochrome2010;
    const float* isos = NoiseTables::kMonochromeISOs;
    // Without the cap the search would run past the last ISO. The row of ISO 0 gives low ISOs a
    // lower neighbour, so j can start at 1.
    iso = std::min(iso, isos[NoiseTables::kMonochromeRows - 1]);
    size_t j = 1;
    while (isos[j] < iso) ++j;
    return (table[j][lumaStep] * (iso - isos[j - 1]) + table[j - 1][lumaStep] * (isos[j] - iso)) /
           (isos[j] - isos[j - 1]);
}

// Pictures are made smaller for the filters in steps of an eighth; nearly full size isn't worth more than none.
float FilterScale(float scale) {
    // Rounds to the nearest eighth, but not below three of them: 0.6 becomes 0.625 and 0.25
    // becomes 0.375. 0.95 rounds to 1 and then drops to 0.875, while 0.99 stays at 1.
    float eighths = std::max(0.375f, std::floor(scale * 8 + 0.5f) / 8);
    return scale < 0.984375f && eighths == 1 ? 0.875f : eighths;
}

}  // namespace

void SetUpNoiseParamsZt6(NoiseParams& params, const NoiseSource& source, const FCamdata& data) {
    const NoiseAmounts& amounts = source.m_Amounts;
    const bool low = source.m_eImageSize == IMAGE_SIZE_LOW, medium = source.m_eImageSize == IMAGE_SIZE_MED;
    FDebugPrintf(
        "SetUpNoiseParamsZt6: EstimatedISO = %g, CaptureISO = %g, fISOGain = %g, cNz = %g, lNz = %g, res = %s\n",
        source.m_fEstimatedISO, source.m_fCaptureISO, source.m_fISOGain, amounts.m_dChroma, amounts.m_dLuma,
        ImageSizeName(source.m_eImageSize));

    SetFromCalibration(params, data);
    SetColorNoiseModel(params, data);
    SetDetail(params, source, low, medium);
    params.m_fNoiseISOGain = source.m_fISOGain;
    if (source.m_bNoiseArea) {
        const FRect shield = GetRectFromCamfile("DarkShieldTop", data),
                    active = GetRectFromCamfile("ActiveImageArea", data);
        // Columns of the dark shield, rows of the active area. Without the flag the rectangle
        // keeps what the caller's struct held.
        params.m_rcNoiseArea.Set(shield.GetLeft(), active.GetTop(), shield.GetRight(), active.GetBottom());
    }

    // By ISO.
    FDebugPrintf("Camfile version is %d\n", source.m_iCamfileVersion);
    auto tableOf = [&](const char* name, const NoiseTables::Table& builtIn) {
        constexpr int kFirstWithTables = 3;
        return source.m_iCamfileVersion < kFirstWithTables ? builtIn : ISOTable(name, data, builtIn);
    };
    const std::span<const float> table = tableOf("ISONoiseSettings", low      ? NoiseTables::kLow
                                                                     : medium ? NoiseTables::kMedium
                                                                              : NoiseTables::kStandard);
    const Place place = Find(table, source.m_fEstimatedISO);
    FDebugPrintf("ISOWeight = %g\n", place.m_fWeight);
    const Settings main = SettingsAt(table, place);
    const std::span<const float> moreTable = tableOf("AdditionalISONoiseSettings", NoiseTables::kAdditional);
    // Looked up anew, because this table may have other rows than the main one, so neither row nor
    // weight carries over.
    const Place morePlace = Find(moreTable, source.m_fEstimatedISO);
    FDebugPrintf("ISOIndex = %d; Additional ISOWeight = %g\n", static_cast<int>(morePlace.m_uiRow),
                 morePlace.m_fWeight);
    const Settings more = SettingsAt(moreTable, morePlace);
    // The ISO as limited to the table: an estimate of 25600 counts as 12800 with the built-in
    // rows. SetChroma and MonochromeScaling work with this one.
    params.m_fISO = place.m_fISO;
    params.m_iISO = Whole(place.m_fISO);

    // By ISO and slider step.
    const std::array<Settings, 5> steps = SliderSteps(data);
    const int lumaStep = NoiseStep(amounts.m_dLuma), chromaStep = NoiseStep(amounts.m_dChroma);
    const Settings& luma = steps[static_cast<size_t>(lumaStep)];
    const Settings& chroma = steps[static_cast<size_t>(chromaStep)];
    params.m_fIsoCol1 = main[1];
    // The radius is rounded to the nearest whole number, multiplied by the chroma factor and cut;
    // 2r + 1 then keeps the size odd. A radius of 10 gives 21, or 15 with a factor of 0.75.
    params.m_iKernelSize = 2 * Whole(chroma[3] * static_cast<float>(Whole(2 * main[3] + 1) / 2)) + 1;
    params.m_fEdgeMapStrength = main[5];
    params.m_fLocalMeanDecay = main[6];
    // Has to follow the two lines above, whose values step 0 replaces, and precede the limits,
    // which hold for either source.
    SetChroma(params, chromaStep);
    params.m_fEdgeMapStrength = Limit(params.m_fEdgeMapStrength, 0.0f, 0.99f);
    params.m_fLocalMeanDecay = Limit(params.m_fLocalMeanDecay, 0.0f, 1.0f);
    params.m_fResidualAnisoDiffScaleNM *= luma[0];
    params.m_fIsoCol7 = main[7] * chroma[7];
    params.m_fIsoCol8 = std::max(0.0f, main[8] * chroma[8]);
    params.m_fIsoCol9 = Limit(main[9] * luma[9], 0.0f, 1.0f);
    params.m_fIsoCol10 = Limit(main[10] * chroma[10], 0.0f, 1.0f);
    params.m_fIsoCol11 = std::max(0.0f, main[11] * luma[11]);
    params.m_fIsoCol12 = std::max(0.0f, main[12] * chroma[12]);

    constexpr float kBlending[5] = {0, 0, 0, 0.25f, 0.5f};
    constexpr float kLumaValues[5] = {4, 6, 16, 16, 16};
    params.m_fResidualRCPS_Threshold = more[1];
    params.m_fResidualRCPS_ThresholdMap = more[2];
    // Strong luma steps add to the share the ISO gives, up to 1: at ISO 1600 the built-in 0.5
    // becomes 0.75 at step 3 and 1 at step 4.
    params.m_fResidualRCPS_Blending = Limit(more[3] + kBlending[lumaStep], 0.0f, 1.0f);
    params.m_fAddCol4 = more[4];
    params.m_fAddCol5 = more[5];
    params.m_iAddCol6 = more[6] > 0 ? Whole(more[6]) : 3;
    params.m_fLumaStepValue = kLumaValues[lumaStep];
    FDebugPrintf("Real Time Slider params [EstISO %g]: alpha %g; EM Scale %g; EM Strength %g; LM Decay %g\n",
                 params.m_fISO, params.m_fAlpha, params.m_fEdgeMapScale, params.m_fEdgeMapStrength,
                 params.m_fLocalMeanDecay);

    const float scale = main[2] * chroma[2];
    // At ISO 12800 the built-in numbers give 0.25, from which a medium picture gets 0.5 and a
    // standard one the 0.375 of FilterScale.
    params.m_fScale = FilterScale(medium ? std::max(0.5f, scale) : scale);
    params.m_bBnW = source.m_bBnW;
    // Comes last, as it replaces the scale and the chroma step stored before. With kMonochrome2010
    // a medium picture at ISO 1600 and luma step 2 gets 4 x 0.45 = 1.8.
    if (source.m_bBnW) {
        params.m_fScale = 1;
        params.m_fNoiseScaling = (low      ? 2.0f
                                  : medium ? 4.0f
                                           : 1.0f) *
                                 MonochromeScaling(source.m_ullProcessVersion, params.m_fISO, lumaStep);
    }
}
