/*
 * Estimates scene brightness in two ways: from the exposure settings, and from the meter's
 * readings in the calibration data. Newer maps of 16 by 16 are shrunk to 77 readings and scaled
 * down, so that MeanAmbient can treat both forms alike.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ExposureMeter.h"

#include <cmath>
#include <numeric>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"

double ExposureValue(double fNumber, double seconds, double isoGain) {
    // F/4 at 1/64 s with gain 4 gives log2(1024) - 2 = 8.
    const double ev = std::log2(fNumber * fNumber / seconds) - std::log2(isoGain);
    return std::isfinite(ev) ? ev : 0;
}

std::array<uint8_t, 77> ResizeImage_Map(std::span<const uint8_t, 256> map) {
    std::array<uint8_t, 77> resized;
    for (size_t i = 0; i < resized.size(); ++i) {
        // The reading lies at row 2.5 r and column 1.5 c: on a source point or half-way between two.
        size_t r = i / 11, c = i % 11;
        // Row 1 averages source rows 2 and 3; row 6 and column 10 take index 15 twice, the last
        // one that exists.
        size_t above = 5 * r / 2 * 16, below = (5 * r + 1) / 2 * 16, left = 3 * c / 2, right = (3 * c + 1) / 2;
        int sum = map[above + left] + map[above + right] + map[below + left] + map[below + right];
        resized[i] = static_cast<uint8_t>(sum / 4);
    }
    return resized;
}

std::vector<int> GetAmbientReadingsFromCamfile(const FCamdata& data, bool oldForm) {
    constexpr uint32_t kLastOldForm = 1000000;
    uint32_t version = GetCamsysVersionFromCamfile(data);
    if (oldForm || version == kLastOldForm) {
        std::span<const int16_t> readings = GetVectorFromCamfile<int16_t>("AESensorValueAmbient", data);
        return {readings.begin(), readings.end()};
    }
    std::span<const uint8_t> map = GetVectorFromCamfile<uint8_t>("AESensorValueAmbient256", data, 256);
    if (version < kLastOldForm || map.empty()) return {};
    std::vector<int> readings;
    // A map value of 192 becomes 48.
    for (uint8_t value : ResizeImage_Map(map.first<256>())) readings.push_back(value / 4);
    return readings;
}

double MeanAmbient(std::span<const int> readings) {
    // EstimatedISO turns 120 into (120 - 48) / 8 + 5 = 14 EV.
    constexpr double kOrdinaryScene = 120;
    if (readings.empty()) return kOrdinaryScene;
    return std::accumulate(readings.begin(), readings.end(), 0.0) / static_cast<double>(readings.size());
}
