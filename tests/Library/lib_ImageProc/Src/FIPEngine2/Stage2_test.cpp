/*
 * Marks a quarter of the picture in the ghost map just before stage 2 runs, and looks at the ratio
 * of red to blue in its output afterwards. Marked places must lose their colour and others keep
 * it, at full size and in previews, at low and at high ISO.
 */
#include <gtest/gtest.h>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

// With a digital gain, lights that were rebuilt from other channels turn grey. Their marks lie in the picture of the
// preprocessing, which is smaller at high ISO; previews have a size of their own.
TEST(Stage2, RebuiltLightsAreWhereTheyWere) {
    const struct {
        uint32_t mode;
        float iso;
    } cases[] = {{MODE_OUTPUT_16, 100}, {MODE_PREVIEW, 100}, {MODE_OUTPUT_16, 1600}, {MODE_PREVIEW, 1600}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << c.mode << " at ISO " << c.iso);
        RealStages stages(39);
        stages.user.camera.captureISO = c.iso;
        stages.user.record.srHighlightBlend = {0, 10};
        stages.Photograph(FlatScene({0.7f, 0.4f, 0.2f}));
        // At ISO 1600 the preprocessed picture has a third of the width and height, so the marks
        // have to be set on that smaller grid.
        const int factor = c.iso == 1600 ? 3 : 1;
        int seen = 0;
        DevelopJob job;
        stages.Watch<FIPERequestZt7Stage2>([&](FIPERequestZt7Stage2& request, bool done) {
            const WorkGeometry& geometry = request.m_pJob->m_Geometry;
            const FRect active = geometry.OnWorkGrid(geometry.m_rcActive);
            if (!done) {
                // The request gets a changed copy of the job. The copy is declared outside the
                // watch because the stage reads it after this call has returned.
                job = *request.m_pJob;
                job.m_Capture.m_cfDigitalISOGain = FColorFloat(2);
                request.m_pJob = &job;
                // The lower right quarter of the picture.
                const int right = active.GetLeft() + active.GetCols() / factor,
                          bottom = active.GetTop() + active.GetRows() / factor;
                // With 300 active rows and a factor of 3 the picture has 100 rows, of which the
                // last 50 are marked.
                for (int y = bottom - active.GetRows() / factor / 2; y < bottom; ++y)
                    for (int x = right - active.GetCols() / factor / 2; x < right; ++x)
                        const_cast<FPixelClass8Mono*>(request.m_pGhostMap->PixelAt(x, y))->Set(1);
                return;
            }
            FRect picture = geometry.m_rcReducedActive;
            if (c.mode != MODE_PREVIEW) {
                picture.SetCols(picture.GetCols() / factor);
                picture.SetRows(picture.GetRows() / factor);
            }
            auto redness = [&](double u, double v) {
                const auto* pixel =
                    request.m_pStage2OutImage->PixelAt(picture.GetLeft() + static_cast<int>(u * picture.GetCols()),
                                                       picture.GetTop() + static_cast<int>(v * picture.GetRows()));
                return pixel->r / pixel->b;
            };
            // The scene's 0.7 to 0.2 is a ratio of 3.5. Both of these points lie outside the
            // marked quarter, each beyond a different one of its two inner borders.
            EXPECT_GT(redness(0.4, 0.6), 3);
            EXPECT_GT(redness(0.6, 0.4), 3);
            EXPECT_LT(redness(0.6, 0.6), 2);
            EXPECT_LT(redness(0.9, 0.9), 2);
            ++seen;
        });
        EXPECT_EQ(stages.user.Develop(c.mode), 0);
        EXPECT_EQ(seen, 1);
    }
}

}  // namespace
