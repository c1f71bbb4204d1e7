/*
 * Gathers the exposure, histogram, focus and ambient values of a capture from its calibration data
 * into one fixed-size record. Lists are copied into arrays inside the record, so their lengths are
 * asserted before the copy. The white level, the capture's exposure value and the ambient
 * statistics are derived on the way.
 */
#include "Library/lib_PixelProc2/Src/Parameters/AutoAdjustParams.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Parameters/ExposureMeter.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

static constexpr char kUnit[] = "Library/lib_PixelProc2/Src/Parameters/AutoAdjustParams";

// Takes the readings by value, as it replaces outliers before they are stored and averaged.
static void SetAmbient(AutoAdjustParams& autoAdjust, std::vector<int> readings) {
    const size_t uiSensorValueAmbientSize = readings.size();
    F_ASSERT(kUnit, uiSensorValueAmbientSize <= kMaxSensorAmbient);
    // Both start beyond the accepted range of -40 to 240, so the first reading replaces them.
    // Without readings they stay, and the minimum is above the maximum.
    autoAdjust.m_sAESensorMin = 16960;
    autoAdjust.m_sAESensorMax = -16960;
    for (size_t i = 0; i < readings.size(); ++i) {
        // An outlier still counts, as 0: readings of 250, 30 and 50 give a minimum of 0 and a
        // maximum of 50.
        if (readings[i] < -40 || readings[i] > 240) readings[i] = 0;
        const int16_t value = autoAdjust.m_sAESensorAmbient[i] = static_cast<int16_t>(readings[i]);
        autoAdjust.m_sAESensorMin = std::min(autoAdjust.m_sAESensorMin, value);
        autoAdjust.m_sAESensorMax = std::max(autoAdjust.m_sAESensorMax, value);
    }
    autoAdjust.m_dAESensorMean = MeanAmbient(readings);
}

AutoAdjustParams SetUpAutoAdjustParamsZt6(const FCamdata& data, double exposureTime, double widthRatio,
                                          double heightRatio, uint32_t cameraType, const SensorProfile& profile) {
    AutoAdjustParams autoAdjust;
    std::span<const float> range = GetVectorFromCamfile<float>("AutoAdjustEXPCOMP", data, 2);
    // range[1] is read whenever the list isn't empty, so the call has to return nothing or at
    // least two values.
    autoAdjust.m_dEVCompMin = range.empty() ? -2 : range[0];
    autoAdjust.m_dEVCompMax = range.empty() ? 2 : range[1];
    autoAdjust.m_dExpEstimate = GetFloatFromCamfile("ExpEstimate", data);
    autoAdjust.m_dExpNet = GetFloatFromCamfile("ExpNet", data);
    autoAdjust.m_dHeadroom = GetFloatFromCamfile("AutoAdjustHeadroom", data, 1);
    // A depth of 12 gives 4095; a raw offset of 128 would leave 3967.
    autoAdjust.m_dWhiteLevel = std::exp2(GetUint16FromCamfile("ImageDepth", data, 12)) - 1 - profile.rawOffsetDefault;
    // Microseconds become seconds and the ISO counts in hundreds: 8000 and ISO 200 go in as 0.008
    // and 2.
    autoAdjust.m_dCaptureEV = ExposureValue(GetFloatFromCamfile("CaptureAperture", data, 8), exposureTime / 1000000,
                                            GetISOFromCamfile("CaptureISO", data) / 100);

    std::span<const float> percentages = GetVectorFromCamfile<float>("HistPercent", data);
    autoAdjust.m_uiHistSize = static_cast<uint32_t>(percentages.size());
    F_ASSERT(kUnit, autoAdjust.m_uiHistSize <= kMaxHistPercent);
    std::ranges::copy(percentages, autoAdjust.m_fHistPercent);
    std::span<const uint8_t> focus = GetVectorFromCamfile<uint8_t>("AFSensorInformation", data);
    const size_t uiSize = focus.size();
    F_ASSERT(kUnit, uiSize <= kMaxSensorInfo);
    std::ranges::copy(focus, autoAdjust.m_ucAFSensorInfo);
    const bool newest = cameraType == profile.cameraTypes[0];
    // A camera type that the profile doesn't serve gets an empty list, which leaves the extreme
    // starting values in minimum and maximum.
    SetAmbient(autoAdjust,
               profile.Serves(cameraType) ? GetAmbientReadingsFromCamfile(data, !newest) : std::vector<int>());

    autoAdjust.m_dEstimatedISODiffEV = GetFloatFromCamfile("EstimatedISODiffEV", data, 3);
    autoAdjust.m_dEstimatedISOFlashAmbient = GetFloatFromCamfile("EstimatedISOFlashAmbient", data, 8);
    autoAdjust.m_dLightLevel = GetFloatFromCamfile("AutoAdjustLightLevel", data, 7);
    autoAdjust.m_dEVdevAM = GetFloatFromCamfile("AutoAdjustEVdevAM", data, 1);
    autoAdjust.m_dHistMaxPerc = GetFloatFromCamfile("AutoAdjustHistMaxPerc", data, 0.98f);
    autoAdjust.m_dHistMaxRoom = GetFloatFromCamfile("AutoAdjustHistMaxRoom", data, 1.5f);
    autoAdjust.m_rcActiveArea = GetRectFromCamfile("ActiveImageArea", data);
    autoAdjust.m_dWidthRatio = widthRatio;
    autoAdjust.m_dHeightRatio = heightRatio;
    // The two mean colours aren't filled here and keep their defaults.
    return autoAdjust;
}
