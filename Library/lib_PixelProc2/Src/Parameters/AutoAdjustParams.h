#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"
#include "Library/lib_Util/Src/FRect.h"

class FCamdata;
struct SensorProfile;

namespace FPixelProc2 {

inline constexpr uint32_t kMaxHistPercent = 100;
inline constexpr uint32_t kMaxSensorInfo = 32;
inline constexpr uint32_t kMaxSensorAmbient = 100;

// What the automatic adjustment knows of a capture. Lies inside the record of a cached image.
struct AutoAdjustParams {
    double m_dEVCompMin = 0;  // range of the exposure proposal, EV
    double m_dEVCompMax = 0;
    double m_dExpEstimate = 0;
    double m_dExpNet = 0;
    double m_dHeadroom = 0;
    double m_dWhiteLevel = 0;  // largest sample above black
    double m_dCaptureEV = 0;
    float m_fHistPercent[kMaxHistPercent] = {};
    uint32_t m_uiHistSize = 0;
    uint8_t m_ucAFSensorInfo[kMaxSensorInfo] = {};
    int16_t m_sAESensorAmbient[kMaxSensorAmbient] = {};
    double m_dAESensorMean = 0;
    int16_t m_sAESensorMin = 0;
    int16_t m_sAESensorMax = 0;
    double m_dEstimatedISODiffEV = 0;
    double m_dEstimatedISOFlashAmbient = 0;
    double m_dLightLevel = 0;
    double m_dEVdevAM = 0;
    double m_dHistMaxPerc = 0;
    double m_dHistMaxRoom = 0;
    FRect m_rcActiveArea;
    double m_dWidthRatio = 0;  // of the developed picture and the sensor's
    double m_dHeightRatio = 0;
    FColorFloat m_cfColorA;  // the image's mean, once measured
    FColorFloat m_cfColorB;  // the mean around the picked point
};
static_assert(sizeof(AutoAdjustParams) == 840);

}  // namespace FPixelProc2

// What the calibration data tells. The exposure time is in microseconds; the two ratios compare the developed picture
// with the sensor's.
FPixelProc2::AutoAdjustParams SetUpAutoAdjustParamsZt6(const FCamdata& data, double exposureTime, double widthRatio,
                                                       double heightRatio, uint32_t cameraType,
                                                       const SensorProfile& profile);
