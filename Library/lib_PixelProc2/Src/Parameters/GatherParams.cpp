/*
 * Fills ProcessingParams from the calibration data, the adjustment record and the sensor's
 * profile. ReadCapture settles ISO, F-number and time, SetColors chooses and checks gains and
 * matrices, and SetSensorGains corrects the gains for the sensor. Only then are the noise
 * parameters set up and the noise model scaled by the finished gains. The order matters, because
 * later steps multiply into values that earlier ones left in `params`. The setting name that
 * SetColors answers also decides whether the fluorescent correction applies.
 */
#include "Library/lib_PixelProc2/Src/Parameters/GatherParams.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Parameters/ExposureMeter.h"
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"
#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"

using FPixelProc2::ProcessingParams;

namespace {

constexpr FColorFloat kNeutral(1);

// A gain that is divided by later; neutral when it is missing or can't be one.
FColorFloat ReadGain(const char* name, const FCamdata& data) {
    FColorFloat gain = GetFColorFloatFromCamfile(name, data, kNeutral);
    ValidateWBGain(&gain, &kNeutral);
    return gain;
}

// Some ISO settings of the camera are other gains than their name says.
float MappedISO(float iso) {
    constexpr float kMapped[][2] = {{800, 666}, {1600, 1200}, {3200, 2133}, {6400, 4266}};
    for (auto [setting, gain] : kMapped) {
        // Only exact settings are replaced: 1600 becomes 1200, while 1000 passes unchanged.
        if (iso == setting) return gain;
    }
    return iso;
}

struct Capture {
    float m_fSettingISO;  // as set at the camera
    float m_fISO;
    double m_dFNumber;
    double m_dSeconds;
};
Capture ReadCapture(const FCamdata& data, const tagAdjustmentParameters& record) {
    // A zero F-number or time becomes 1; otherwise ExposureValue would find no finite result and
    // answer 0.
    auto orOne = [](double value) { return value == 0 ? 1 : value; };
    const float iso = GetISOFromCamfile("CaptureISO", data, record.uiIsoSpeed);
    return {iso, GetUint16FromCamfile("ISOrange", data) != 0 ? MappedISO(iso) : iso, orOne(RAT2FLOAT(record.rFNumber)),
            orOne(RAT2FLOAT(record.rExposureTime))};
}

// What the calibration data names for a white balance. `setting` becomes the name that it goes by there.
WhiteBalance ReadWhiteBalance(const FCamdata& data, const tagAdjustmentParameters& record, FUnicodeStr& setting,
                              bool blackAndWhite) {
    FPropList corrections(nullptr, "Qd1_WBColorCorrections"), gains(nullptr, "Qd1_WBGains");
    FPropList *pQd1_WBColorCorrections = &corrections, *pQd1_WBGains = &gains;
    data.ReadPropList("WhiteBalanceColorCorrections", pQd1_WBColorCorrections);
    data.ReadPropList("WhiteBalanceGains", pQd1_WBGains);
    F_ASSERT("Library/lib_PixelProc2/Src/Parameters/GatherParams",
             (pQd1_WBColorCorrections->GetPropPairs() != NULL) && (pQd1_WBGains->GetPropPairs() != NULL));
    // A name missing from the corrections gives way to its synonym before the gains are looked up,
    // so that both lists are asked for the same name and the caller learns it.
    FUnicodeStr correction = corrections.GetStrPropValue(setting, "");
    if (correction.IsEmpty()) {
        setting = GetWBSynonym(setting);
        correction = corrections.GetStrPropValue(setting, "");
    }
    constexpr uint16_t kColorTemperature = 11;
    if (!blackAndWhite && record.usWhiteBalance == kColorTemperature) {
        return CalculateWBGainCCMatrixFromColorTemperature(SRAT2FLOAT(record.srColorTemperature), data);
    }
    return {GetFColorFloatFromCamfile(gains.GetStrPropValue(setting, "").GetASCIIString(), data,
                                      blackAndWhite ? kNeutral : FColorFloat()),
            GetColorMatrixFromCamfile(correction.GetASCIIString(), data)};
}

// Turns each matrix into one that makes every colour grey.
void MakeGrey(FColorMatrix& chosen, FColorMatrix& automatic) {
    // Finds the colour that the chosen matrix sends to this white, before the loop overwrites that
    // matrix. Dividing by the largest channel takes out the ISO gain that the matrix already
    // holds. If the inversion leaves nothing finite, neutral takes its place.
    FColorFloat white = FColorMatrixUtils::CalculateInverse(chosen) * FColorFloat(0.3127, 0.329, 0.3583);
    white /= std::max({white.r, white.g, white.b});
    if (!IsFinite(white)) white = kNeutral;
    for (FColorMatrix* matrix : {&chosen, &automatic}) {
        const FColorFloat bright = *matrix * white;
        // Equal rows make the three channels come out equal, with green counting twice. `s` comes
        // from the matrix's own answer to white and so keeps its ISO gain.
        const double s = (bright.r + bright.g + bright.b) / 9;
        *matrix = {s, 2 * s, s, s, 2 * s, s, s, 2 * s, s};
    }
}

FColorFloat TemperatureGain(const FCamdata& data) {
    const FColorFloat gain = GetFColorFloatFromCamfile("TempGainFact", data, kNeutral);
    FDebugPrintf("TempGainFact = %g %g %g\n", gain.r, gain.g, gain.b);
    // Comparisons with NaN are false, so NaN passes this test and is left to IsFinite below;
    // infinity counts as outside.
    auto outside = [](double channel) { return channel < 0.5 || channel > 1.5; };
    const bool bad = outside(gain.r) || outside(gain.g) || outside(gain.b);
    if (!bad && IsFinite(gain)) return gain;
    FDebugPrintf("%s TempGainFact = %g %g %g\n", bad ? "BAD" : "NAN", gain.r, gain.g, gain.b);
    return kNeutral;
}

// The ISO whose noise the picture will have: one that was exposed too little is brightened later.
float EstimatedISO(const FCamdata& data, const Capture& capture, bool oldMeter) {
    const double estimate = GetFloatFromCamfile("ExpEstimate", data), net = GetFloatFromCamfile("ExpNet", data);
    const double difference = GetFloatFromCamfile("EstimatedISODiffEV", data, 3);
    const double flashAmbient = GetFloatFromCamfile("EstimatedISOFlashAmbient", data, 8);
    FDebugPrintf("ExpEstimate = %g, ExpNet = %g, EstimatedISOdiffEV = %g, EstimatedISOflashAmbient = %g\n", estimate,
                 net, difference, flashAmbient);
    const double reference = ExposureValue(capture.m_dFNumber, capture.m_dSeconds, capture.m_fISO / 100);
    FDebugPrintf("fEVrefISO = %g\n", reference);
    const double ambient = MeanAmbient(GetAmbientReadingsFromCamfile(data, oldMeter));
    FDebugPrintf("fMeanAmbient = %g\n", ambient);
    const double actual = (ambient - 48) / 8 + 5;
    FDebugPrintf("fEVactualISO = %g\n", actual);

    const double darker = reference - actual;
    double stops = estimate + net;
    // A scene much darker than the settings suggest, and below the flash limit, adds 3 stops at
    // most: with a reference of 9 EV, an actual 4 EV and limits of 3 and 8, `darker` is 5 and 3 is
    // added. Otherwise a negative reference adds the whole difference, whatever its sign.
    if (darker > difference && flashAmbient > actual) {
        stops += std::min(3.0, darker);
    } else if (reference < 0) {
        stops += darker;
    }
    // At ISO 100 a sum of -2 stops gives 100 / 2^-2 = 400. A positive sum would go below the
    // capture ISO, which the maximum below prevents.
    const float adjusted = static_cast<float>(capture.m_fISO / std::exp2(stops));
    FDebugPrintf("Exposure Adjusted CaptureISO = %g\n", adjusted);
    return std::max(capture.m_fISO, adjusted);
}

// The colours of the white balance and the references beside it. Answers the name of the setting in the calibration
// data. What is missing or damaged is replaced before anything is multiplied into it.
FUnicodeStr SetColors(ProcessingParams& params, const FCamdata& data, const tagAdjustmentParameters& record,
                      const FUnicodeStr& wbSetting, bool blackAndWhite) {
    // Monochrome borrows the colours of "Auto"; its matrices turn grey at the end, once they are
    // checked and scaled.
    const bool grey = wbSetting == "Monochrome";
    FUnicodeStr setting = grey ? "Auto" : wbSetting;
    auto [gains, matrix] = ReadWhiteBalance(data, record, setting, blackAndWhite);
    FColorMatrix autoMatrix = GetColorMatrixFromCamfile("AutoCCMatrix", data);
    // The automatic matrix goes first because it is the fallback for the chosen one.
    ValidateCCM(&autoMatrix, &autoMatrix);  // a built-in one takes its place
    ValidateCCM(&matrix, &autoMatrix);
    params.m_mtxWBColorCorrection = matrix * params.m_fISOGain;
    params.m_mtxAutoColorCorrection = autoMatrix * params.m_fISOGain;
    params.m_cfWBGains = gains;
    // ReadGain has already checked these, which lets them stand in for the chosen and the sunlight
    // gains below.
    params.m_cfAutoWBGains = ReadGain("AutoWBGain", data);
    params.m_cfSunlightWBGains = GetFColorFloatFromCamfile("SunlightWBGain", data, kNeutral);
    ValidateWBGain(&params.m_cfWBGains, &params.m_cfAutoWBGains);
    ValidateWBGain(&params.m_cfSunlightWBGains, &params.m_cfAutoWBGains);

    FDebugPrintf("WBGain and Matrix from Camfile:\n");
    FDebugPrintf("  WBGain = %g %g %g\n", params.m_cfWBGains.r, params.m_cfWBGains.g, params.m_cfWBGains.b);
    FDebugPrintf("  Matrix:\n");
    const double* m = params.m_mtxWBColorCorrection.m;
    for (int i = 0; i < 9; i += 3) FDebugPrintf("    %f %f %f\n", m[i], m[i + 1], m[i + 2]);
    if (grey) MakeGrey(params.m_mtxWBColorCorrection, params.m_mtxAutoColorCorrection);
    // May be a synonym by now, or come from "Auto" for Monochrome; GatherParams compares it with
    // "Fluorescent".
    return setting;
}

// Takes the gains to this sensor at its temperature, and green to 1. The sensor's own gain is in the noise of all
// cameras, but only in the colours of older ones.
void SetSensorGains(ProcessingParams& params, const FCamdata& data, const tagAdjustmentParameters& record,
                    const FColorFloat& fluorescentGain, const SensorProfile& profile, bool newCamera) {
    FColorFloat &gains = params.m_cfWBGains, &autoGains = params.m_cfAutoWBGains;
    FColorFloat& noiseGains = params.m_NoiseParams.m_cfNoiseWBGains;
    // Taken before any correction, with the lowest channel at 1: gains of 1, 0.5 and 0.75 give 2,
    // 1 and 1.5. The division by green below leaves these alone.
    noiseGains = gains / std::min({gains.r, gains.g, gains.b});
    const FColorFloat temperatureGain = TemperatureGain(data);
    for (FColorFloat* each : {&gains, &autoGains, &params.m_cfSunlightWBGains, &noiseGains}) *each *= temperatureGain;

    // Older cameras with data below version 2000 get the sensor's gain in colours and noise, but
    // not in the sunlight gains. Newer ones choose a gain by picture size for the noise alone;
    // sizes other than these two go without.
    if (!newCamera && GetCamsysVersionFromCamfile(data) < 2000) {
        const FColorFloat sensorGain = ReadGain("SensorAdjustmentGainFact", data);
        for (FColorFloat* each : {&gains, &autoGains, &noiseGains}) *each *= sensorGain;
    } else if (newCamera && record.uiImageSizeMode == IMAGE_SIZE_HI) {
        noiseGains *= ReadGain(profile.sensorGainFull, data);
    } else if (newCamera && record.uiImageSizeMode == IMAGE_SIZE_LOW) {
        noiseGains *= ReadGain(profile.sensorGainHalf, data);
    }
    // Corrects the chosen white balance alone; the noise gains are finished and don't see it.
    gains *= fluorescentGain;
    // Must come last, since the factors above can move green away from 1: 2, 0.5 and 1 become 4, 1
    // and 2.
    for (FColorFloat* each : {&gains, &autoGains, &params.m_cfSunlightWBGains}) *each /= each->g;
    FDebugPrintf("Adjusted WBGains = %g %g %g\n", gains.r, gains.g, gains.b);
    if (profile.hasDigitalISOGain) params.m_cfDigitalISOGain = ReadGain("DigitalISOGain", data);
}

}  // namespace

// Interpolates each channel's gain between the two F-numbers around `fNumber`; beyond the ends of
// the table the outermost gains hold. When the profile asks for the calibrated table, a failed
// read gives neutral gains and not the built-in ones.
FColorFloat FluorescentColorBaranceAdjustment(const FCamdata& data, float fNumber, const SensorProfile& profile) {
    // F-numbers, and the gains of red, green and blue that belong to them.
    constexpr float kBuiltIn[24] = {1.4f,     2,        2.8f,     4,        5.6f, 8,  //
                                    0.98495f, 0.99207f, 0.99644f, 0.99908f, 1,    1,  //
                                    1,        1,        1,        1,        1,    1,  //
                                    1.01282f, 1.00506f, 1.00153f, 1.00039f, 1,    1};
    std::span<const float> table = kBuiltIn;
    if (profile.calibratedFNumberGains) table = GetMatrixFromCamfile<float>("FnumberGainTable", data, {4, 6});
    if (table.empty()) {
        FDebugPrintf(" Error: failure to read \"F Number Gain Table\" data from camfile.\n");
        return kNeutral;
    }
    // Finds the first F-number not below the one asked for, 6 when there is none. The negated test
    // also sends a NaN `fNumber` to 6, and so to the last gain.
    size_t i = 0;
    while (i < 6 && !(table[i] >= fNumber)) ++i;
    auto gain = [&](size_t row) {
        const float* gains = &table[6 * row];
        if (i == 0) return gains[0];
        if (i == 6) return gains[5];
        const float low = table[i - 1], high = table[i];
        // F/2.4 lies half-way between 2 and 2.8, so the built-in red is the mean of 0.99207 and
        // 0.99644, 0.994255. `low` is below the F-number and `high` isn't, which keeps the divisor
        // above 0.
        return ((fNumber - low) * gains[i] + (high - fNumber) * gains[i - 1]) / (high - low);
    };
    FColorFloat gains(gain(1), gain(2), gain(3));
    ValidateWBGain(&gains, &kNeutral);
    return gains;
}

ProcessingParams GatherParams(const FCamdata& data, const tagAdjustmentParameters& record, const NoiseAmounts& amounts,
                              const FUnicodeStr& wbSetting, int camfileVersion, bool blackAndWhite,
                              const SensorProfile& profile) {
    FHiResTimer timer;
    timer.Start();
    ProcessingParams params;
    const Capture capture = ReadCapture(data, record);
    // With a mapped ISO 1600 this is 12 and not 16; SetColors scales both colour matrices by it.
    params.m_fISOGain = capture.m_fISO / 100;
    params.m_fShutterSpeed = capture.m_dSeconds;
    params.m_NoiseParams.m_fPGAGain = GetISOFromCamfile("SensorISO", data) / 100;
    FDebugPrintf("FNumber = %g, params.m_fShutterSpeed = %g, params.m_fISOGain = %g\n", capture.m_dFNumber,
                 params.m_fShutterSpeed, params.m_fISOGain);

    // An id of 0 in the profile makes every camera count as new.
    const bool newCamera =
        profile.newestCameraId == 0 || GetUint16FromCamfile("CAMERAID", data) == profile.newestCameraId;
    const FUnicodeStr setting = SetColors(params, data, record, wbSetting, blackAndWhite);
    const bool fluorescent = newCamera && setting.StrICmp("Fluorescent") == 0;
    const float fNumber = static_cast<float>(capture.m_dFNumber);
    SetSensorGains(params, data, record,
                   fluorescent ? FluorescentColorBaranceAdjustment(data, fNumber, profile) : kNeutral, profile,
                   newCamera);

    NoiseSource source;
    // Cameras that don't count as new are read with the old form of meter data.
    source.m_fEstimatedISO = EstimatedISO(data, capture, !newCamera);
    source.m_fCaptureISO = capture.m_fSettingISO;
    source.m_fISOGain = params.m_fISOGain;
    source.m_Amounts = amounts;
    source.m_eImageSize = static_cast<EImageSize>(record.uiImageSizeMode);
    source.m_iCamfileVersion = camfileVersion;
    source.m_bBnW = blackAndWhite;
    source.m_ullProcessVersion = record.ullProcessVersion;
    source.m_bNoiseArea = profile.noiseAreaFromCalibration;
    SetUpNoiseParamsZt6(params.m_NoiseParams, source, data);

    // From samples as they are to balanced ones.
    params.m_NoiseParams.m_dColorNoiseModel[0] *= FColorFloat(FColorFloat32(params.m_cfWBGains * params.m_cfWBGains));
    // Entry 0 takes the gain squared and entry 1 the gain once: a red gain of 2 multiplies them by
    // 4 and 2. Green stays, because SetSensorGains left its gain at 1.
    params.m_NoiseParams.m_dColorNoiseModel[1] *= FColorFloat(FColorFloat32(params.m_cfWBGains));
    timer.Stop();
    FDebugPrintf("GatherParams time: %f\n", timer.Interval());
    return params;
}
