/*
 * Checks how a job becomes the settings of stage 3: the rectangle of the picture in the working
 * image, the strength of sharpening and local contrast, and the variant number read from a
 * parameter text. The tests call only functions that derive settings; no pixels are processed.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Settings.h"

#include <gtest/gtest.h>

#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletSettings.h"
#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage3Process/Stage3Job.h"

TEST(Stage3Settings, FindThePictureInTheFrame) {
    constexpr FRect kNone, kWindow(64, 32, 224, 152);
    const struct {
        const char* what;
        FRect crop;
        uint32_t rotation, binning;
        FRect window, picture;
    } cases[] = {{"all of it", kNone, 0, 0, kNone, {10, 8, 150, 112}},
                 {"a crop", {20, 10, 120, 90}, 0, 0, kNone, {30, 18, 130, 98}},
                 {"one that reaches out", {100, 90, 180, 160}, 0, 0, kNone, {70, 42, 150, 112}},
                 {"of a turned picture", {10, 20, 90, 120}, 90, 0, kNone, {30, 18, 130, 98}},
                 {"of a binned one", {20, 10, 120, 90}, 0, 2, kNone, {20, 13, 70, 53}},
                 {"a window", {20, 10, 120, 90}, 0, 0, kWindow, {0, 0, 160, 120}}};
    for (const auto& c : cases) {
        Stage3Job job({160, 120}, {10, 8, 150, 112});
        // A crop counts from the corner of the active area: {20, 10, 120, 90} plus (10, 8) is {30,
        // 18, 130, 98}. One that reaches out keeps its size of 80 x 70 and is pushed back inside.
        // A turn by 90 swaps its axes, and binning halves the crop before the corner is added:
        // {10, 5, 60, 45} becomes {20, 13, 70, 53}. A window is taken whole.
        job.m_Geometry.m_rcTrim = c.crop;
        job.m_Settings.m_uiRotate = c.rotation;
        job.m_Geometry.m_uiISOReduction = c.binning;
        job.m_Settings.m_bZoom = !c.window.IsEmpty();
        job.m_Geometry.m_rcWindow = c.window;
        EXPECT_EQ(Stage3ParamsOf(job).rActiveImage, c.picture) << c.what;
    }
    // A preview has a frame of its own.
    Stage3Job preview({160, 120}, {10, 8, 150, 112});
    preview.m_Settings.m_bReducedImageProc = true;
    preview.m_Geometry.m_rcReducedKeep = FRect(0, 0, 80, 30);
    preview.m_Geometry.m_rcReducedActive = FRect(5, 2, 75, 28);
    const Zt7Stage3ProcParams params = Stage3ParamsOf(preview);
    EXPECT_EQ(params.rActiveImage, preview.m_Geometry.m_rcReducedActive);
    // 80 of 160 columns and 30 of 120 rows are left.
    EXPECT_EQ(params.m_dScaleX, 0.5);
    EXPECT_EQ(params.m_dScaleY, 0.25);
}

TEST(Stage3Settings, PortraitsNoisyPicturesAndCompositionsStaySofter) {
    // A gain of 16 lowers the amount from 1.5 to 0.3125, but binning brings it back above the
    // start, to 2. Monochrome has no colours to sharpen.
    const struct {
        const char* style;
        float gain;
        uint32_t binning;
        bool monochrome;
        float amount;  // of the sharpening of colours
    } cases[] = {{"Standard", 1, 0, false, 1.5f}, {"Portrait", 1, 0, false, 1.25f}, {"Standard", 16, 0, false, 0.3125f},
                 {"Standard", 16, 2, false, 2},   {"Portrait", 16, 2, false, 1.5f}, {"Standard", 1, 0, true, 0}};
    Stage3Job job({160, 120}, {10, 8, 150, 112});
    job.m_Values.m_dSharpness = 1;
    for (const auto& c : cases) {
        job.m_Settings.m_usColorModeName = c.style;
        job.m_Capture.m_fISOGain = c.gain;
        job.m_Geometry.m_uiISOReduction = c.binning;
        job.m_Settings.m_bBnW = c.monochrome;
        EXPECT_EQ(SharpeningOf(job, {}).m_fColorAmount, c.amount) << c.style << c.gain;
    }

    // The copies begin with the last row of the table, which is monochrome at gain 1.
    Stage3Job portrait = job, composed = job;
    job.m_Settings.m_bBnW = composed.m_Settings.m_bBnW = false;
    portrait.m_Settings.m_usColorModeName = "Portrait";
    composed.m_Settings.m_bComposed = true;
    auto contrast = [](const DevelopJob& of) {
        return WaveletSettings(LocalContrastOf(of, {}).front(), {160, 120}).m_Gains[0].gain;
    };
    auto detail = [](const DevelopJob& of) { return LumaSharpening(SharpeningOf(of, {})).m_adFactors[3]; };
    EXPECT_LT(contrast(portrait), contrast(job));
    EXPECT_LT(detail(composed), detail(job));
}

TEST(Stage3Settings, NumberMonochromePictures) {
    const struct {
        const char* text;
        bool monochrome;
        uint32_t variant;
    } cases[] = {{"0A9901234", true, 1234}, {"0A9901234", false, 1002},
                 {"SN9    42", true, 42},   {"7", true, 7},
                 {"99abcde", true, 1002},   {"", true, 1002}};
    // Only the last four characters count, so 9901234 gives 1234. Text that is no number there,
    // and a colour picture, get 1002.
    for (const auto& [text, monochrome, variant] : cases) {
        DevelopJob job;
        job.m_Settings.m_usParamText = text;
        job.m_Settings.m_bBnW = monochrome;
        EXPECT_EQ(Stage3ParamsOf(job).m_uiMonoVariant, variant) << text;
    }
}
