/*
 * Develops one photograph after a row of small setting changes, then develops the same settings
 * again with nothing carried over, and compares the pictures byte by byte. In the first pass the
 * engine is told only which field has changed, so it can go on from what it holds. In the second
 * pass the window is freed and all settings are sent before each picture. Both passes work on the
 * one record inside EngineUser, so each picture is kept with a copy of the record that made it.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

// Whoever works on a picture changes one setting after the other, and the engine begins where its pictures are still
// good. What is shown must be what the settings make of the raw file, whatever came before.

namespace {

struct Camera {
    const char* name;
    uint32_t dataFormat;
    uint16_t cameraType;
    // Test output then shows the camera by name and not as raw bytes.
    friend std::ostream& operator<<(std::ostream& out, const Camera& c) { return out << c.name; }
};

class SettingSteps : public testing::TestWithParam<Camera> {};
INSTANTIATE_TEST_SUITE_P(, SettingSteps,
                         testing::Values(Camera{"First", 37, 23}, Camera{"Older", 37, 22}, Camera{"Second", 39, 24}),
                         [](const auto& camera) { return camera.param.name; });

TEST_P(SettingSteps, LeaveNoTrace) {
    RealStages stages(GetParam().dataFormat, false, GetParam().cameraType);
    EngineUser& user = stages.user;
    tagAdjustmentParameters& record = user.record;
    user.camera.exposure = 2;
    user.camera.calibration.List("WhiteBalanceGains", {{"Auto", "AutoWBGain"}, {"Daylight", "DaylightGain"}})
        .List("WhiteBalanceColorCorrections", {{"Auto", "AutoCCMatrix"}, {"Daylight", "DaylightMatrix"}})
        .Matrix<float>("DaylightGain", {3}, {2.2f, 1, 1.3f})
        .Matrix<float>("DaylightMatrix", {3, 3}, {1.6f, -0.5f, -0.1f, -0.3f, 1.5f, -0.2f, 0, -0.4f, 1.4f});
    stages.Photograph(LakeScene(), 1);
    record.usWidth = 400, record.usHeight = 300;

    std::mt19937 random(1);
    using Field = EAdjustmentParameters;
    // Each change is an exclusive or, so doing it twice restores the old value: with ^= 3 a 1
    // becomes 2, then 1 again. The two white balance entries flip different bits and can therefore
    // be combined in either order.
    const struct {
        Field field;
        std::function<void()> change;
    } settings[] = {
        {Field::usWhiteBalance, [&] { record.usWhiteBalance ^= 3; }},  // automatic, daylight
        {Field::usWhiteBalance, [&] { record.usWhiteBalance ^= 8; }},  // monochrome
        {Field::bPreprocessOption1, [&] { record.bPreprocessOption1 ^= 1; }},
        {Field::usProcessMode, [&] { record.usProcessMode ^= 1; }},
        {Field::usOption89, [&] { record.usOption89 ^= 1; }},
        {Field::srChroma, [&] { record.srChroma.iNumerator ^= 1; }},
        {Field::srHighlightBlend, [&] { record.srHighlightBlend.iNumerator ^= 8; }},
        {Field::srColorSharpness, [&] { record.srColorSharpness.iNumerator ^= 8; }},
        {Field::usDefringeFlags, [&] { record.usDefringeFlags ^= 3; }},
        {Field::srToneCurveDarks, [&] { record.srToneCurveDarks.iNumerator ^= 8; }},
        {Field::uiImageHeaderWord2, [&] { record.uiImageHeaderWord2 ^= 1; }},
    };
    std::vector<size_t> steps;
    // Each index comes twice (0, 0, 1, 1 and so on), so each setting is changed and later changed
    // back, with others in between. The fixed seed repeats the same order on each run.
    for (size_t i = 0; i < 2 * std::size(settings); ++i) steps.push_back(i / 2);
    std::shuffle(steps.begin(), steps.end(), random);
    struct Shown {
        tagAdjustmentParameters record;
        std::vector<uint8_t> picture;
    };
    std::vector<Shown> shown;
    for (size_t step : steps) {
        // Developing comes before the change, so the first picture shows the untouched settings
        // and the last change is sent but not developed.
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        shown.push_back({record, user.output});
        const auto& [field, change] = settings[step];
        change();
        user.SendOnly({field});
    }
    for (const Shown& step : shown) {
        // The window has to be freed before the old record goes back in, or the engine could
        // answer from the picture before.
        user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, record.usWindowId, EngineUser::ReturnBlock);
        record = step.record;
        user.SendEverything();
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        EXPECT_TRUE(user.output == step.picture) << &step - shown.data();
    }
}

}  // namespace
