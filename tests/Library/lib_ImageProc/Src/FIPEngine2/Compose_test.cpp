/*
 * Follows one grey through a series of two exposures and the development after it, and checks its
 * level behind each stage. Every case varies format, ISO and sensor gain, yet the expected levels
 * from the composed picture on are the same constants. The callback sees all requests, finds out
 * the type of each and compares the picture that this stage made.
 */
#include <gtest/gtest.h>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

// A mid grey, and a corner that is 6.9 times as bright.
constexpr double kGrey = 1190;  // its light; white is 16383
Light Scene(float x, float y) {
    return x > 0.8f && y > 0.8f ? Light{0.943f, 0.943f, 0.943f} : Light{0.475f, 0.475f, 0.475f};
}

template <class Pixel>
void ExpectGrey(const FPixmapTemplate<Pixel>* map, double red, double green, double blue) {
    SCOPED_TRACE(Pixel::Type());
    // A quarter across and half way down lies in the grey, well clear of the bright corner that
    // starts at 0.8 both ways.
    const Pixel& pixel = *map->PixelAt(map->GetCols() / 4, map->GetRows() / 2);
    EXPECT_NEAR(pixel.r, red, 0.02 * red);
    EXPECT_NEAR(pixel.g, green, 0.02 * green);
    EXPECT_NEAR(pixel.b, blue, 0.02 * blue);
}

// Once the brightest spot is 9000, neither the camera's sensitivity nor its gain is seen any more.
TEST(Compose, HandsOneGreyFromStageToStage) {
    const struct {
        uint32_t dataFormat;
        float iso, sensorISO;
        uint16_t cameraType;
    } cases[] = {{37, 400, 200, 23}, {37, 100, 100, 22}, {39, 400, 100, 24}, {39, 200, 400, 24}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.dataFormat << " at ISO " << c.iso);
        RealStages stages(c.dataFormat, false, c.cameraType);
        EngineUser& user = stages.user;
        user.camera.captureISO = c.iso;
        user.camera.sensorISO = c.sensorISO;
        int stagesSeen = 0;
        stages.Watch<FIPERequest>([&](FIPERequest& request, bool done) {
            if (!done) return;
            // Counts before the type is looked at, so stages without a branch and the first frame
            // of the series are included.
            ++stagesSeen;
            if (auto* frame = dynamic_cast<FIPERequestZt7ComposeSetup*>(&request)) {
                // Proportional to exposure time and inverse to ISO: at ISO 400 and a time of 4000
                // it is 1190 / 400 * 4000 / 40 = 297.5. The sensor's own ISO does not appear, as
                // its gain must be gone by now.
                const double light = kGrey / c.iso * user.camera.exposureTime / 40;
                ExpectGrey(frame->m_pStageComposeSetupRGB, light / 1.5, light, light / 1.3);
            } else if (auto* series = dynamic_cast<FIPERequestZt7ComposeStage*>(&request)) {
                if (!series->m_bLastFrame) return;
                // The corner at 9000 puts the grey at 9000 / 6.9, about 1300. Red and blue are
                // still lower by the same 1.5 and 1.3 as in the single frame, 867 and 1000; stage
                // 2 evens them out.
                ExpectGrey(series->m_pStageComposeOutImage, 867, 1300, 1000);
                EXPECT_NEAR(*series->m_pStageComposeBlue->PixelAt(300, 300), 1000, 10);
                EXPECT_NEAR(series->m_Capture.m_adExposureRatio[1], 8 * series->m_Capture.m_adExposureRatio[0], 1e-3);
            } else if (auto* stage1 = dynamic_cast<FIPERequestZt7Stage1*>(&request)) {
                ExpectGrey(stage1->m_pStage1OutImage, 867, 1300, 1000);
            } else if (auto* stage2 = dynamic_cast<FIPERequestZt7Stage2*>(&request)) {
                ExpectGrey(stage2->m_pStage2OutImage, 1300, 1300, 1300);
            } else if (auto* stage2B = dynamic_cast<FIPERequestZt7Stage2B*>(&request)) {
                ExpectGrey(stage2B->m_pStage2BOutImage, 4015, 4015, 4015);
            } else if (auto* stage3 = dynamic_cast<FIPERequestZt7Stage3*>(&request)) {
                ExpectGrey(stage3->m_pOutImage, 4015, 4015, 4015);
            } else if (auto* stage4 = dynamic_cast<FIPERequestZt7Stage4*>(&request)) {
                // The output is held as a general pixmap, and the cast is right only for a picture
                // with 48 bits per pixel.
                ExpectGrey(static_cast<FPixmapTemplate<FPixelClass48RGB>*>(stage4->m_pOutImage), 38200, 38200, 38200);
            }
        });
        for (uint16_t frame : {1, 2}) {
            // The first frame is exposed eight times as long as the second, which is the factor
            // between the two exposure ratios above. The callback reads the time through a
            // reference, so it has to be set before the frame is composed.
            user.camera.exposureTime = frame == 1 ? 4000 : 500;
            stages.Photograph(Scene);
            EXPECT_EQ(user.Compose(frame, 2), frame == 1 ? 0 : 2);
        }
        user.SendOnly({});
        EXPECT_EQ(stages.Develop(), 0);
        // Two stages for each of the two frames, then six while developing.
        EXPECT_EQ(stagesSeen, 2 * 2 + 6);
    }
}

}  // namespace
