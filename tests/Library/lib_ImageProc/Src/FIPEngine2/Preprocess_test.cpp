/*
 * Runs the preprocessing stage on flat photographs whose raw samples are known or deliberately
 * spoiled. Photograph fills the raw buffer, a test may then alter samples in it, and Develop sends
 * it through the stages. The checks sit in callbacks around the stage; where they run after it, a
 * counter proves that they ran, since a stage that was skipped would otherwise pass unnoticed. The
 * last test calls the handler itself to see its exceptions.
 */
#include <gtest/gtest.h>

#include <utility>

#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

using Request = FIPERequestZt7PreprocessStage;

// The smallest and the largest sample of an area.
template <class Pixel>
std::pair<double, double> RangeIn(const FPixmapTemplate<Pixel>& map, const FRect& area, int channel = 0) {
    using Sample = typename Pixel::Sample;
    double low = 1e9, high = -1e9;
    for (int y = area.GetTop(); y < area.GetBottom(); ++y) {
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) {
            // Treats the pixel as a row of samples, so channel has to be below the number of
            // samples in a pixel; the single planes use the default of 0.
            const double sample = reinterpret_cast<const Sample*>(map.PixelAt(x, y))[channel];
            low = std::min(low, sample), high = std::max(high, sample);
        }
    }
    return {low, high};
}

struct Frame {
    uint32_t dataFormat;
    bool low;
    float sensorISO;
    uint16_t cameraType = 0;
};
class Preprocess : public testing::TestWithParam<Frame> {};
INSTANTIATE_TEST_SUITE_P(, Preprocess,
                         testing::Values(Frame{37, false, 200, 22}, Frame{37, true, 100, 22}, Frame{37, false, 100},
                                         Frame{37, false, 200}, Frame{37, true, 400}, Frame{39, false, 100},
                                         Frame{39, true, 200}, Frame{41, false, 400}),
                         [](const auto& frame) {
                             // Test names have to be unique. The first and the fourth frame differ
                             // in the camera type alone and become 37ISO200Older and 37ISO200.
                             return std::to_string(frame.param.dataFormat) + (frame.param.low ? "Low" : "") + "ISO" +
                                    std::to_string(static_cast<int>(frame.param.sensorISO)) +
                                    (frame.param.cameraType == 22 ? "Older" : "");
                         });

// The same light has the same level at any gain of the sensor, and an even grey stays even.
TEST_P(Preprocess, LeavesAnEvenGreyAsItWas) {
    RealStages stages(GetParam().dataFormat, GetParam().low, GetParam().cameraType);
    stages.user.camera.sensorISO = GetParam().sensorISO;
    stages.Photograph(FlatScene());
    int runs = 0;
    stages.Watch<Request>([&](Request& request, bool done) {
        if (!done) return;
        ++runs;
        // The colour picture and the maps lie on the work grid, the blue plane on the full one, so
        // each needs its own version of the active area.
        const FRect active = request.m_pJob->m_Geometry.m_rcActive,
                    colors = request.m_pJob->m_Geometry.OnWorkGrid(active);
        // In a flat scene any place will do for the reference; the first three samples there are
        // red, green and blue.
        const float* raw = &stages.user.raw[stages.user.raw.size() / 2];
        const float gain = GetParam().sensorISO / 100, black = stages.user.camera.blackLevel;
        for (int c = 0; c < 3; ++c) {
            const auto [low, high] = RangeIn(*request.m_pStagePreOutImage, colors, c);
            // Black goes first, then the gain: 400 above black at ISO 200, a gain of 2, must come
            // out as 200. Comparing high with low shows that the area stayed even.
            EXPECT_NEAR(low, (raw[c] - black) / gain, 0.01) << c;
            EXPECT_NEAR(high, low, 0.01) << c;
        }
        const auto [low, high] = RangeIn(*request.m_pStagePreOutBlue, active);
        EXPECT_NEAR(low, (raw[2] - black) / gain, 0.01);
        EXPECT_NEAR(high, low, 0.01);
        EXPECT_EQ(RangeIn(*request.m_pSatMap, colors), std::pair(0.0, 0.0));
        EXPECT_EQ(RangeIn(*request.m_pGhostMap, colors), std::pair(0.0, 0.0));
    });
    stages.Develop();
    EXPECT_EQ(runs, 1);
}

TEST(PreprocessFaults, HotPixelsGoAndClippedLightsAreMarked) {
    int runs = 0;
    for (uint32_t dataFormat : {37, 39}) {
        SCOPED_TRACE(dataFormat);
        RealStages stages(dataFormat);
        stages.Photograph(FlatScene());
        const int columns = stages.user.camera.columns / 2;
        // Six samples belong to each position: red, green, then two blue ones of the upper line
        // and two of the lower. The width is therefore half the camera's columns.
        auto pixel = [&](int x, int y) { return &stages.user.raw[size_t{6} * static_cast<size_t>(y * columns + x)]; };
        // Copied before the next line overwrites the same sample, as the repaired pixel is
        // compared with it.
        const float grey = *pixel(60, 60);
        // Sample 3 at (90, 70) is the right one of the upper blue pair, so it lands at (181, 140)
        // in the blue plane, inside the area checked below.
        pixel(60, 60)[0] = pixel(90, 70)[3] = 9000;
        // A block of 10 by 10 positions at full level. It is large enough to count as a real
        // light, so its middle is marked 255, while the lone bright pixel at (60, 60) is removed
        // and stays unmarked.
        for (int i = 0; i < 100; ++i) std::fill_n(pixel(100 + i % 10, 100 + i / 10), 6, 16383.0f);
        stages.Watch<Request>([&](Request& request, bool done) {
            if (!done) return;
            ++runs;
            EXPECT_NEAR(request.m_pStagePreOutImage->PixelAt(60, 60)->r, grey - stages.user.camera.blackLevel, 100);
            // If the largest value of the area equals its corner, nothing is left of the bright
            // spot.
            EXPECT_EQ(RangeIn(*request.m_pStagePreOutBlue, {170, 130, 190, 150}).second,
                      *request.m_pStagePreOutBlue->PixelAt(170, 130));
            EXPECT_EQ(*request.m_pSatMap->PixelAt(105, 105), 255);
            EXPECT_EQ(*request.m_pSatMap->PixelAt(60, 60), 0);
        });
        stages.Develop();
    }
    EXPECT_EQ(runs, 2);
}

// Wide apertures make every other line of the blue plane brighter.
TEST(PreprocessFaults, LinesOfWideAperturesGo) {
    const struct {
        uint32_t dataFormat;
        float aperture, left;  // the part of the lines' contrast that stays
    } cases[] = {{37, 2.8f, 0}, {37, 4.5f, 0.5f}, {37, 6, 1}, {39, 2.8f, 0}};
    for (auto [dataFormat, aperture, left] : cases) {
        SCOPED_TRACE(testing::Message() << dataFormat << " " << aperture);
        RealStages stages(dataFormat);
        // Has to be in the calibration before the photograph is taken and developed, since the
        // aperture decides how much of the lines is removed.
        stages.user.camera.calibration.Matrix<float>("CaptureAperture", {1}, {aperture});
        stages.Photograph(FlatScene());
        const float black = stages.user.camera.blackLevel;
        // Samples 4 and 5 form the lower blue line. They are raised by 5 percent of their light,
        // with the black level left out of the scaling.
        for (size_t i = 0; i < stages.user.raw.size(); ++i)
            if (i % 6 >= 4) stages.user.raw[i] = black + 1.05f * (stages.user.raw[i] - black);
        int runs = 0;
        // At 4.5 half of the contrast stays, so the brighter line may exceed the other by 0.05 *
        // 0.5 = 0.025; at 2.8 the lines vanish and at 6 they are untouched.
        stages.Watch<Request>([&, expected = 0.05 * left](Request& request, bool done) {
            if (!done) return;
            ++runs;
            const auto [low, high] = RangeIn(*request.m_pStagePreOutBlue, {170, 130, 190, 150});
            EXPECT_NEAR(high / low - 1, expected, 0.002);
        });
        stages.Develop();
        EXPECT_EQ(runs, 1);
    }
}

TEST(PreprocessFaults, EndsWithAReason) {
    RealStages stages(37);
    stages.Photograph(FlatScene());
    stages.Watch<Request>([&](Request& request, bool done) {
        if (done) return;
        // Without scratch memory the handler must throw. It is called directly because the engine
        // would turn the exception into an error code.
        const MEM_INFO lent = std::exchange(request.m_Scratch, {});
        EXPECT_THROW(priProcessZt7PreprocessStage(request), FExceptionLentMemory);
        request.m_Scratch = lent;
        const DevelopJob& job = *request.m_pJob;
        // A copy, so the real job keeps its camera type. The pointer has to be put back before
        // this copy goes out of scope, as the stage itself runs after the callback.
        DevelopJob foreign = job;
        foreign.m_Settings.m_uiCameraType = 13;
        request.m_pJob = &foreign;
        EXPECT_THROW(priProcessZt7PreprocessStage(request), StageFailure);
        request.m_pJob = &job;
        // With memory and job restored, the cancel flag is the only thing that keeps the stage
        // from completing, and Develop answers 1 for it.
        request.m_Status.m_bCancel = true;
    });
    EXPECT_EQ(stages.Develop(), 1);
}

}  // namespace
