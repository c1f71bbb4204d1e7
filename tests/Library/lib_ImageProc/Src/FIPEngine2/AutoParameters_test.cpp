/*
 * Runs the real stages on synthetic photographs and looks at the automatic parameters stage from
 * both sides. Watch calls back before and after the stage with the same request, so a callback can
 * collect the result or compare the pictures as they went in and came out. One test checks the
 * measured exposure, the other the shrinking at high ISO.
 */
#include <gtest/gtest.h>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

// What is measured of a picture tells how to get it to a mid grey, also when it was made smaller before.
TEST(AutoParameters, DarkPicturesAskForMoreExposure) {
    for (const auto& [dataFormat, iso] : {std::pair(37, 100), {39, 100}, {37, 1600}}) {
        SCOPED_TRACE(testing::Message() << dataFormat << " at ISO " << iso);
        RealStages stages(static_cast<uint32_t>(dataFormat));
        stages.user.camera.captureISO = static_cast<float>(iso);
        std::vector<double> exposures;
        stages.Watch<FIPERequestZt7StageAutoParam>([&](FIPERequestZt7StageAutoParam& request, bool done) {
            if (done) exposures.push_back(request.m_Result.m_dExposure);
        });
        for (float stops : {-2.0f, 0.0f, 1.0f}) {
            stages.user.camera.exposure = stops;
            stages.Photograph(PatchesScene());
            stages.user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, EngineUser::ReturnBlock);
            // Each photograph is developed twice, which puts its results at an even index and the
            // odd one after it. These may differ by 0.2 at most, while the photograph two stops
            // darker must ask for at least 0.5 more than the normal one.
            EXPECT_EQ(stages.Develop(), 0);
            EXPECT_EQ(stages.Develop(), 0);
        }
        ASSERT_EQ(exposures.size(), 6u);
        EXPECT_GT(exposures[0], exposures[2] + 0.5);
        EXPECT_GT(exposures[2], exposures[4]);
        for (size_t i = 0; i < 6; i += 2) EXPECT_NEAR(exposures[i], exposures[i + 1], 0.2);
    }
}

// Every picture of the preprocessing gets smaller at high ISO, and the active area stays in its corner.
TEST(AutoParameters, PicturesOfHighISOBecomeSmaller) {
    for (uint32_t dataFormat : {37, 39}) {
        SCOPED_TRACE(dataFormat);
        RealStages stages(dataFormat);
        stages.user.camera.captureISO = 1600;
        stages.Photograph(PatchesScene());
        std::vector<float> before, after;
        stages.Watch<FIPERequestZt7StageAutoParam>([&](FIPERequestZt7StageAutoParam& request, bool done) {
            const WorkGeometry& geometry = request.m_pJob->m_Geometry;
            const FRect active = geometry.OnWorkGrid(geometry.m_rcActive);
            ASSERT_EQ(request.m_uiBinning, 3u);
            // The stage replaces the pictures by ones a third as large. Only the distance within
            // the active area is divided, not its left and top: with 800 columns the first patch
            // centre moves from 100 to 33 behind the same left edge.
            const int factor = done ? 3 : 1;
            // In the middle of each patch of light.
            for (int i = 0; i < 12; ++i) {
                const int x = active.GetLeft() + active.GetCols() * (2 * (i % 4) + 1) / 8 / factor;
                const int y = active.GetTop() + active.GetRows() * (2 * (i / 4) + 1) / 6 / factor;
                auto& values = done ? after : before;
                values.push_back(request.m_pPreprocessImage->PixelAt(x, y)->g);
                // The blue plane has twice the columns and rows of the other pictures, hence the
                // doubled position.
                values.push_back(*request.m_pPreprocessedBlue->PixelAt(2 * x, 2 * y));
                values.push_back(*request.m_pSatMap->PixelAt(x, y));
                values.push_back(*request.m_pGhostMap->PixelAt(x, y));
                values.push_back(*request.m_pRtnxMap->PixelAt(x, y));
            }
        });
        stages.Develop();
        // Twelve patches with five values each. Equal indices mean the same patch and the same
        // picture, so the lists can be compared one by one.
        ASSERT_EQ(before.size(), 60u);
        ASSERT_EQ(after.size(), 60u);
        for (size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 30) << i;
    }
}

}  // namespace
