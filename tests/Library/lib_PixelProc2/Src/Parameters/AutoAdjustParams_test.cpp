/*
 * Tests how calibration data, capture values and the sensor profile become the parameters of the
 * automatic adjustment. The camera type and the version of the data decide which form of the light
 * meter's readings is used, and entries with too many elements are refused with an exception.
 */
#include "Library/lib_PixelProc2/Src/Parameters/AutoAdjustParams.h"

#include <gmock/gmock.h>

#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Calibration.h"

namespace {

using FPixelProc2::AutoAdjustParams;

TEST(AutoAdjustParams, WhatTheCameraTells) {
    Calibration camera;
    camera.Put<uint16_t>("ImageDepth", {14})
        .Put<float>("AutoAdjustEXPCOMP", {-1, 3})
        .Put<float>("CaptureAperture", {4});
    camera.Put<float>("CaptureISO", {0})
        .Put<float>("HistPercent", {0.25f, 0.5f})
        .Put<uint8_t>("AFSensorInformation", {7});
    AutoAdjustParams params = SetUpAutoAdjustParamsZt6(camera, 250000, 0.5, 0.25, 23, kPellionProfile);
    // 14 bits reach 16383, and the white level lies 2048 below that. For the other profile further
    // down it is only 256 below: 16127.
    EXPECT_EQ(params.m_dWhiteLevel, 14335);
    EXPECT_EQ(params.m_dEVCompMin, -1);
    EXPECT_EQ(params.m_dEVCompMax, 3);
    // The shutter time is in microseconds: 0.25 s gives log2(1 / 0.25) = 2, and the aperture value
    // adds 4.
    EXPECT_DOUBLE_EQ(params.m_dCaptureEV, 6);
    EXPECT_EQ(params.m_uiHistSize, 2u);
    EXPECT_EQ(params.m_fHistPercent[1], 0.5f);
    EXPECT_EQ(params.m_ucAFSensorInfo[0], 7);
    EXPECT_EQ(params.m_dHeightRatio, 0.25);
    EXPECT_EQ(SetUpAutoAdjustParamsZt6(camera, 1, 1, 1, 24, kCorvelProfile).m_dWhiteLevel, 16127);
    // A shutter time of 0 has no logarithm to take, so the exposure value is 0.
    EXPECT_EQ(SetUpAutoAdjustParamsZt6(camera, 0, 1, 1, 24, kCorvelProfile).m_dCaptureEV, 0);
}

TEST(AutoAdjustParams, AmbientReadingsGoByTheSensor) {
    // A mean of 10 comes from the short list, where -50 and 250 count as 0: (0 + 10 + 0 + 30) / 4.
    // A mean of 50 comes from the map of 256, whose 200 is divided by 4. Where the version allows
    // neither, the mean is 120 and the least reading lies above the most, which no real reading
    // could cause.
    const struct {
        const SensorProfile& profile;
        uint32_t cameraType;
        std::vector<uint16_t> version;
        double mean;
        int16_t least, most;
    } cases[] = {
        {kPellionProfile, 22, {3, 0, 0}, 10, 0, 30},        {kPellionProfile, 23, {1, 0, 0}, 10, 0, 30},
        {kPellionProfile, 23, {3, 0, 0}, 50, 50, 50},       {kPellionProfile, 23, {0, 999, 0}, 120, 16960, -16960},
        {kCorvelProfile, 24, {1, 0, 0}, 10, 0, 30},         {kCorvelProfile, 24, {1, 0, 1}, 50, 50, 50},
        {kCorvelProfile, 23, {1, 0, 0}, 120, 16960, -16960}};
    for (const auto& [profile, cameraType, version, mean, least, most] : cases) {
        Calibration camera;
        camera.Put<uint16_t>("CamsysVersion", version).Put<int16_t>("AESensorValueAmbient", {-50, 10, 250, 30});
        camera.Put<uint8_t>("AESensorValueAmbient256", std::vector<uint8_t>(256, 200));
        const AutoAdjustParams params = SetUpAutoAdjustParamsZt6(camera, 1, 1, 1, cameraType, profile);
        EXPECT_EQ(params.m_dAESensorMean, mean) << cameraType << version[0];
        EXPECT_EQ(params.m_sAESensorMin, least) << cameraType << version[0];
        EXPECT_EQ(params.m_sAESensorMax, most) << cameraType << version[0];
        // Only the cases that read the short list have a least value of 0. There the rejected
        // readings keep their places as zeros.
        if (least == 0) {
            EXPECT_THAT(std::span(params.m_sAESensorAmbient).first(4), testing::ElementsAre(0, 10, 0, 30));
        }
    }
}

TEST(AutoAdjustParams, RefuseMoreThanTheyHold) {
    Calibration percentages, focus, readings;
    percentages.Put<float>("HistPercent", std::vector<float>(101));
    focus.Put<uint8_t>("AFSensorInformation", std::vector<uint8_t>(33));
    readings.Put<int16_t>("AESensorValueAmbient", std::vector<int16_t>(101));
    for (Calibration* camera : {&percentages, &focus, &readings}) {
        // Camera type 22 reads the short list of readings, so the overlong one is reached even
        // though no version is given.
        EXPECT_THROW(SetUpAutoAdjustParamsZt6(*camera, 1, 1, 1, 22, kPellionProfile), FException);
    }
}

}  // namespace
