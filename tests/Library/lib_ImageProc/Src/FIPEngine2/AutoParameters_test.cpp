#include <gtest/gtest.h>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

// Every picture of the preprocessing gets smaller at high ISO, and the active area stays in its corner.
TEST(AutoParameters, PicturesOfHighISOBecomeSmaller) {
    for (uint32_t dataFormat : {37, 39}) {
        SCOPED_TRACE(dataFormat);
        RealStages stages(dataFormat);
        stages.user.camera.captureISO = 1600;
        stages.Photograph(PatchesScene());
        std::vector<float> before, after;
        stages.Watch<FIPERequestZt7StageAutoParam>([&](FIPERequestZt7StageAutoParam& request, bool done) {
            const WorkGeometry& geometry = request.m_Geometry;
            const FRect active = geometry.OnWorkGrid(geometry.m_rcActive);
            ASSERT_EQ(request.m_uiBinning, 3u);
            const int factor = done ? 3 : 1;
            // In the middle of each patch of light.
            for (int i = 0; i < 12; ++i) {
                const int x = active.GetLeft() + active.GetCols() * (2 * (i % 4) + 1) / 8 / factor;
                const int y = active.GetTop() + active.GetRows() * (2 * (i / 4) + 1) / 6 / factor;
                auto& values = done ? after : before;
                values.push_back(request.m_pPreprocessImage->PixelAt(x, y)->g);
                values.push_back(*request.m_pPreprocessedBlue->PixelAt(2 * x, 2 * y));
                values.push_back(*request.m_pSatMap->PixelAt(x, y));
                values.push_back(*request.m_pGhostMap->PixelAt(x, y));
                values.push_back(*request.m_pRtnxMap->PixelAt(x, y));
            }
        });
        stages.Develop();
        ASSERT_EQ(before.size(), 60u);
        ASSERT_EQ(after.size(), 60u);
        for (size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 30) << i;
    }
}

}  // namespace
