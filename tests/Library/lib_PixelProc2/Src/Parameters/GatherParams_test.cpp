/*
 * Tests how calibration data, the record of the capture and the chosen white balance are gathered
 * into processing parameters. Gains and matrix are looked up by the name of the setting, with
 * "Auto" as the fallback; corrections for temperature and sensor go into the gains, and the ISO
 * gain goes into the matrices. The noise parameters are derived from the resulting gains. Since
 * the first entry of a name wins, each test puts its special entries before it calls Rest().
 */
#include "Library/lib_PixelProc2/Src/Parameters/GatherParams.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Calibration.h"

namespace {

using FPixelProc2::ProcessingParams;

// The first element, 0.5, is what the tests look at: it is 1 in the sunlight matrix, and any gain
// in the matrix shows as a multiple of it.
const std::vector<float> kMatrix = {0.5f, 0.25f, 0.125f, 0.25f, 0.5f, 0.25f, 0.125f, 0.25f, 0.5f};

void ExpectColor(const FColorFloat& color, const FColorFloat& expected, const char* what) {
    EXPECT_NEAR(color.r, expected.r, 1e-6) << what;
    EXPECT_NEAR(color.g, expected.g, 1e-6) << what;
    EXPECT_NEAR(color.b, expected.b, 1e-6) << what;
}

// A camera that knows three settings: the matrix of "Auto" lacks nothing, "Sunlight" has its own, and "Shade" names
// entries that the calibration data doesn't have.
struct Camera : Calibration {
    Camera() {
        List("WhiteBalanceColorCorrections", {{"Auto", "AutoCCMatrix"}, {"Sunlight", "SunMatrix"}, {"Shade", "None"}});
        List("WhiteBalanceGains", {{"Auto", "AutoWBGain"}, {"Sunlight", "SunlightWBGain"}, {"Shade", "None"}});
    }
    // Later entries of a name count for nothing, so a test puts its own ones first.
    Camera& Rest() {
        std::vector<float> sun = kMatrix;
        sun[0] = 1;
        Put<float>("AutoCCMatrix", {3, 3}, kMatrix).Put<float>("SunMatrix", {3, 3}, sun);
        Put<float>("AutoWBGain", {4, 2, 1}).Put<float>("SunlightWBGain", {3, 2, 6}).Put<float>("CaptureISO", {100});
        return *this;
    }
    ProcessingParams Gather(const char* setting, const SensorProfile& profile = kPellionProfile,
                            bool blackAndWhite = false) {
        return GatherParams(*this, m_Record, {0.5, 0.5, 0.5}, setting, 3, blackAndWhite, profile);
    }
    tagAdjustmentParameters m_Record;
};

TEST(GatherParams, ColorsOfTheWhiteBalance) {
    // "Daylight" is in neither list and gets what "Sunlight" has. "Shade" is listed, but its
    // entries don't exist, so it ends up with the gains and matrix of "Auto".
    const struct {
        const char* setting;
        FColorFloat gains;
        double first;  // element of the matrix
    } cases[] = {{"Auto", {2, 1, 0.5}, 0.5},
                 {"Sunlight", {1.5, 1, 3}, 1},
                 {"Daylight", {1.5, 1, 3}, 1},
                 {"Shade", {2, 1, 0.5}, 0.5}};
    Camera camera;
    camera.Rest();
    for (const auto& [setting, gains, first] : cases) {
        const ProcessingParams params = camera.Gather(setting);
        ExpectColor(params.m_cfWBGains, gains, setting);
        ExpectColor(params.m_cfAutoWBGains, {2, 1, 0.5}, setting);
        ExpectColor(params.m_cfSunlightWBGains, {1.5, 1, 3}, setting);
        EXPECT_EQ(params.m_mtxWBColorCorrection.m[0], first) << setting;
        // Noise sees the smallest gain as 1, and its model belongs to balanced samples.
        const double least = std::min({gains.r, gains.g, gains.b});
        // For "Auto" the smallest gain is 0.5, so noise sees {4, 2, 1}. The model below is scaled
        // by the gains before that division: in red by 4, 2 and 1 for its three terms.
        ExpectColor(params.m_NoiseParams.m_cfNoiseWBGains, gains / least, setting);
        const FColorFloat* raw = params.m_NoiseParams.m_dColorNoiseModelRaw;
        ExpectColor(params.m_NoiseParams.m_dColorNoiseModel[0], raw[0] * gains * gains, setting);
        ExpectColor(params.m_NoiseParams.m_dColorNoiseModel[1], raw[1] * gains, setting);
        ExpectColor(params.m_NoiseParams.m_dColorNoiseModel[2], raw[2], setting);
    }
}

TEST(GatherParams, MonochromeMakesEveryColorGrey) {
    Camera camera;
    camera.Rest();
    const ProcessingParams params = camera.Gather("Monochrome");
    ExpectColor(params.m_cfWBGains, {2, 1, 0.5}, "gains of Auto");
    for (const FColorMatrix& matrix : {params.m_mtxWBColorCorrection, params.m_mtxAutoColorCorrection}) {
        // The channels differ widely, so they can only come out equal if all rows of the matrix
        // are the same. Green weighs twice as much as red.
        const FColorFloat grey = matrix * FColorFloat(1000, 200, 30);
        EXPECT_GT(grey.r, 0);
        EXPECT_EQ(grey, FColorFloat(grey.r));
        EXPECT_EQ(matrix.m[1], 2 * matrix.m[0]);
    }
}

// The matrices carry the ISO gain, whatever they come from: a later stage takes it out again.
TEST(GatherParams, ISOGain) {
    // The gain is the ISO divided by 100, with the field of the record standing in when the
    // capture ISO is 0. In range 1 high values are lowered: 16 to 12, 8 to 6.66 and 32 to 21.33,
    // while 2 stays. Without a usable ISO the gain is 1.
    const struct {
        float captureISO;
        uint32_t field;
        uint16_t range;
        float gain;
    } cases[] = {{1600, 0, 0, 16},     {1600, 0, 1, 12},     {200, 0, 1, 2}, {0, 400, 0, 4},       {800, 0, 1, 6.66f},
                 {3200, 0, 1, 21.33f}, {0, 6400, 1, 42.66f}, {0, 0, 0, 1},   {-INFINITY, 0, 0, 1}, {NAN, 0, 0, 1}};
    for (const auto& [captureISO, field, range, gain] : cases) {
        for (const char* setting : {"Auto", "Shade"}) {
            Camera camera;
            camera.Put<float>("CaptureISO", {captureISO}).Put<uint16_t>("ISOrange", {range});
            camera.Rest().m_Record.uiIsoSpeed = field;
            const ProcessingParams params = camera.Gather(setting);
            EXPECT_FLOAT_EQ(params.m_fISOGain, gain) << captureISO;
            EXPECT_FLOAT_EQ(static_cast<float>(params.m_mtxWBColorCorrection.m[0]), gain / 2) << captureISO;
            EXPECT_FLOAT_EQ(static_cast<float>(params.m_mtxAutoColorCorrection.m[0]), gain / 2) << captureISO;
        }
    }
}

TEST(GatherParams, DamagedEntriesAreReplaced) {
    // Gains with a zero or NaN become 1 in all channels, and a damaged factor is ignored as a
    // whole. A temperature factor of 1.5 is still accepted, 1.6 is not. A sensor factor of 2 in
    // green gives {2, 2, 0.5}, which is divided by green again: {1, 1, 0.25}.
    const struct {
        const char* entry;
        std::vector<float> elements;
        FColorFloat gains;
    } cases[] = {{"AutoWBGain", {0, 1, 1}, {1, 1, 1}},
                 {"AutoWBGain", {NAN, 1, 1}, {1, 1, 1}},
                 {"TempGainFact", {1.6f, 1, 1}, {2, 1, 0.5}},
                 {"TempGainFact", {1, NAN, 1}, {2, 1, 0.5}},
                 {"TempGainFact", {1.5f, 1, 1}, {3, 1, 0.5}},
                 {"SensorAdjustmentGainFact", {1, 0, 1}, {2, 1, 0.5}},
                 {"SensorAdjustmentGainFact", {1, 2, 1}, {1, 1, 0.25}}};
    for (const auto& [entry, elements, gains] : cases) {
        Camera camera;
        camera.Put<float>(entry, elements);
        camera.Rest();
        ExpectColor(camera.Gather("Auto").m_cfWBGains, gains, entry);
    }

    Camera warm;
    warm.Put<float>("TempGainFact", {1.25f, 1, 1});
    warm.Rest();
    // The factor applies to the sunlight gains too, even when "Auto" is chosen: 1.5 * 1.25.
    ExpectColor(warm.Gather("Auto").m_cfSunlightWBGains, {1.875, 1, 3}, "sunlight on a warm sensor");

    Camera bare;  // has the lists, and nothing that they name
    const ProcessingParams params = bare.Gather("Auto");
    ExpectColor(params.m_cfWBGains, {1, 1, 1}, "nothing");
    // A built-in matrix steps in for the missing one.
    EXPECT_GT(FColorMatrixUtils::CalculateDeterminant(params.m_mtxAutoColorCorrection), 1);

    Calibration none;
    none.Put<float>("CaptureISO", {100});
    // Entries that are missing can be replaced, but without the lists themselves there is nothing
    // to look up, and gathering fails.
    EXPECT_THROW(GatherParams(none, {}, {}, "Auto", 3, false, kPellionProfile), FException);
}

// Which cameras have their sensor's gain in the colours, which only in the noise, and at which image size.
TEST(GatherParams, SensorGains) {
    // Each entry below has its own factor in red, so the result tells which one was used. Camera
    // 40 with the first profile takes _HI at size 1 and _LOW at size 4, for noise only; camera 7
    // takes the plain entry for both. The other profile reads the BR_3COL entries, again for noise
    // only. At size 3 no factor applies.
    const struct {
        const SensorProfile& profile;
        uint16_t cameraId;
        uint32_t size;
        double colors, noise;  // factor in red
    } cases[] = {{kPellionProfile, 40, 1, 1, 1.25},   {kPellionProfile, 40, 4, 1, 1.5}, {kPellionProfile, 40, 3, 1, 1},
                 {kPellionProfile, 7, 1, 1.75, 1.75}, {kCorvelProfile, 7, 1, 1, 2},     {kCorvelProfile, 40, 4, 1, 2.5},
                 {kCorvelProfile, 40, 3, 1, 1}};
    for (const auto& [profile, cameraId, size, colors, noise] : cases) {
        Camera camera;
        camera.Put<uint16_t>("CAMERAID", {cameraId});
        camera.Put<float>("SensorAdjustmentGainFact_HI", {1.25f, 1, 1});
        camera.Put<float>("SensorAdjustmentGainFact_LOW", {1.5f, 1, 1});
        camera.Put<float>("SensorAdjustmentGainFact", {1.75f, 1, 1});
        camera.Put<float>("SensorAdjustmentGainFact_BR_3COL_HI_RGBave", {2, 1, 1});
        camera.Put<float>("SensorAdjustmentGainFact_BR_3COL_LOW_RGBave", {2.5f, 1, 1});
        camera.Put<float>("DigitalISOGain", {1.5f, 1, 2});
        camera.Rest().m_Record.uiImageSizeMode = size;
        const ProcessingParams params = camera.Gather("Auto", profile);
        EXPECT_DOUBLE_EQ(params.m_cfWBGains.r, 2 * colors) << profile.name << cameraId << " " << size;
        // Without a sensor factor the red noise gain is 2 / 0.5 = 4.
        EXPECT_DOUBLE_EQ(params.m_NoiseParams.m_cfNoiseWBGains.r, 4 * noise) << profile.name << cameraId << " " << size;
        ExpectColor(params.m_cfDigitalISOGain, &profile == &kCorvelProfile ? FColorFloat(1.5, 1, 2) : FColorFloat(1),
                    profile.name);
    }
}

TEST(GatherParams, FluorescentGainsByFNumber) {
    Calibration camera;
    // The first row holds the f-numbers; the next three hold red from 1, green from 7 and blue
    // from 13. Only the second profile reads them. 4.8 lies halfway between 4 and 5.6, so red is
    // halfway between 2 and 3. Outside the table the nearest column counts.
    std::vector<float> table = {2.8f, 4, 5.6f, 8, 11, 16};
    for (int i = 0; i < 18; ++i) table.push_back(static_cast<float>(1 + i));
    camera.Put<float>("FnumberGainTable", {4, 6}, table);
    const struct {
        const SensorProfile& profile;
        float fNumber;
        FColorFloat gains;
    } cases[] = {{kPellionProfile, 1.4f, {0.98495, 1, 1.01282}},
                 {kPellionProfile, 1.7f, {0.98851, 1, 1.00894}},
                 {kPellionProfile, 9, {1, 1, 1}},
                 {kPellionProfile, NAN, {1, 1, 1}},
                 {kCorvelProfile, 1.4f, {1, 7, 13}},
                 {kCorvelProfile, 4.8f, {2.5, 8.5, 14.5}},
                 {kCorvelProfile, 8, {4, 10, 16}},
                 {kCorvelProfile, 22, {6, 12, 18}}};
    for (const auto& [profile, fNumber, gains] : cases) {
        ExpectColor(FluorescentColorBaranceAdjustment(camera, fNumber, profile), gains, profile.name);
    }
    Calibration without;
    without.Put<float>("FnumberGainTable", {4, 5}, std::vector<float>(20, 2));
    ExpectColor(FluorescentColorBaranceAdjustment(without, 4, kCorvelProfile), {1, 1, 1}, "of another size");
}

// Noise is reduced for the ISO that the shadows show. Without readings of the meter the scene counts as 14 EV.
TEST(GatherParams, EstimatedISO) {
    // Every stop that the estimate is below zero doubles the ISO: -2 turns 200 into 800. The
    // capture of one second lacks 13 EV to 14 and adds nothing, the one of 16 s lacks 17 and adds
    // four stops: 800 * 16. With a flash threshold of 20 the scene of 14 EV needs flash, and 6400
    // drops by three stops to 800.
    const struct {
        float estimate, flashAmbient;
        uint32_t seconds, fNumber;
        float iso;
    } cases[] = {{0, 8, 1, 1, 200},        // as exposed
                 {-2, 8, 1, 1, 800},       // two stops too dark
                 {1, 8, 1, 1, 200},        // never below the capture ISO
                 {-2, 8, 16, 1, 12800},    // a capture of -3 EV: what is missing to 14 counts
                 {-5, 20, 1, 1024, 800},   // one of 21 EV makes up for three stops
                 {-5, 8, 1, 1024, 6400}};  // but in light that needs no flash
    for (const auto& [estimate, flashAmbient, seconds, fNumber, iso] : cases) {
        Camera camera;
        camera.Put<float>("CaptureISO", {200}).Put<float>("ExpEstimate", {estimate});
        camera.Put<float>("EstimatedISOFlashAmbient", {flashAmbient});
        camera.Rest().m_Record.rExposureTime = {seconds, 1};
        // The f-number is twice the value of the case, so 1 s at f/2 and ISO 200 is log2(4) - 1 =
        // 1 EV.
        camera.m_Record.rFNumber = {fNumber * 2, 1};
        EXPECT_EQ(camera.Gather("Auto").m_NoiseParams.m_fISO, iso) << estimate << " " << seconds;
    }
}

}  // namespace
