/*
 * Tests how the readings of the light meter are obtained: a map of 16 x 16 is reduced to 11 x 7,
 * or a short list is taken as it is. The version of the data chooses between them, and their mean
 * falls back to 120 when there are none.
 */
#include "Library/lib_PixelProc2/Src/Parameters/ExposureMeter.h"

#include <gmock/gmock.h>

#include <cmath>

#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"

namespace {

TEST(ExposureMeter, MapIsResizedBetweenItsCorners) {
    std::array<uint8_t, 256> map;
    Noise noise(0, 255);
    for (uint8_t& value : map) value = static_cast<uint8_t>(noise());
    const std::array<uint8_t, 77> resized = ResizeImage_Map(map);
    for (int r = 0; r < 7; ++r) {
        for (int c = 0; c < 11; ++c) {
            // First and last samples fall on the corners of the map. The steps of 2.5 and 1.5 are
            // exact in binary, so the sum has no rounding error and can be cut to an integer and
            // compared exactly.
            const double y = r * 15 / 6.0, x = c * 15 / 10.0;
            double sum = 0;
            for (int j = 0; j < 16; ++j)
                for (int i = 0; i < 16; ++i) {
                    sum += map[16 * j + i] * std::max(0.0, 1 - std::abs(y - j)) * std::max(0.0, 1 - std::abs(x - i));
                }
            EXPECT_EQ(resized[11 * r + c], static_cast<int>(sum)) << r << " " << c;
        }
    }
}

TEST(ExposureMeter, ReadingsGoByTheCamera) {
    // The list keeps its negative reading: (-10 + 20 + 50) / 3 = 20. The map of 103 is divided by
    // 4 and cut to 25. The old form takes the list whatever the version, and a version of only two
    // numbers gives no readings.
    const struct {
        std::vector<uint16_t> version;
        bool oldForm;
        size_t count;
        double mean;
    } cases[] = {{{1, 0, 0}, false, 3, 20},
                 {{3, 1, 0}, false, 77, 25},
                 {{0, 9, 0}, false, 0, 120},
                 {{3, 1, 0}, true, 3, 20},
                 {{3, 1}, false, 0, 120}};
    for (const auto& [version, oldForm, count, mean] : cases) {
        Calibration camera;
        camera.Put<uint16_t>("CamsysVersion", version).Put<int16_t>("AESensorValueAmbient", {-10, 20, 50});
        camera.Put<uint8_t>("AESensorValueAmbient256", std::vector<uint8_t>(256, 103));
        const std::vector<int> readings = GetAmbientReadingsFromCamfile(camera, oldForm);
        EXPECT_EQ(readings.size(), count) << version[0];
        EXPECT_EQ(MeanAmbient(readings), mean) << version[0];
    }
    Calibration damaged;
    // A map without its 256 values is dropped as a whole.
    damaged.Put<uint16_t>("CamsysVersion", {3, 1, 0}).Put<uint8_t>("AESensorValueAmbient256", {1, 2, 3});
    EXPECT_TRUE(GetAmbientReadingsFromCamfile(damaged, false).empty());
}

}  // namespace
