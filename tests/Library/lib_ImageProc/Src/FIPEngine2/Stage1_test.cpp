/*
 * Checks the noise reduction of stage 1 on its real input and output pictures, caught by a watch
 * while the engine develops. One test compares the deviation of red before and after the stage for
 * several chroma settings. The other runs the stage a second time on an enlarged copy of its
 * input, and expects the same bytes wherever the picture is used later.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "Library/lib_ImageProc/Src/FIPEngine2/StageHandlers.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"
#include "tests/kit/Pictures.h"

namespace {

using Map = FPixmapTemplate<FPixelClassFlt32RGB>;

// Mean and deviation of red in the middle of a picture.
std::pair<double, double> Red(const Map& map) {
    double sum = 0, squares = 0, count = 0;
    // The middle half of the rows and columns, such as 25 to 74 of 100, keeps the picture's edges
    // out of the figures.
    for (int y = map.GetRows() / 4; y < map.GetRows() * 3 / 4; ++y) {
        for (int x = map.GetCols() / 4; x < map.GetCols() * 3 / 4; ++x) {
            const double red = map.PixelAt(x, y)->r;
            sum += red, squares += red * red, ++count;
        }
    }
    const double mean = sum / count;
    // The variance is the mean of the squares less the square of the mean: for 1 and 3 that is 5 -
    // 4 = 1. This measures noise only if the scene itself is flat.
    return {mean, std::sqrt(squares / count - mean * mean)};
}

TEST(Stage1, TakesOutAsMuchNoiseAsAskedFor) {
    const struct {
        uint32_t dataFormat;
        bool monochrome;
        double most;  // of the noise that is left, with the slider in the middle
    } cases[] = {{37, false, 0.5}, {39, false, 0.5}, {37, true, 0.9}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.dataFormat << (c.monochrome ? " monochrome" : ""));
        RealStages stages(c.dataFormat);
        stages.user.record.usProcessMode = c.monochrome;
        stages.Photograph(FlatScene(), 1);
        std::vector<double> left;
        stages.Watch<FIPERequestZt7Stage1>([&](FIPERequestZt7Stage1& request, bool done) {
            if (!done) return;
            const auto [meanBefore, before] = Red(*request.m_pPreprocessImage);
            const auto [mean, after] = Red(*request.m_pStage1OutImage);
            // Smoothing may lower the deviation, but it must not shift the brightness by more than
            // half a percent.
            EXPECT_NEAR(mean, meanBefore, 0.005 * meanBefore);
            left.push_back(after / before);
        });
        for (int chroma : {0, 2, 4}) {
            stages.user.record.srChroma.iNumerator = chroma;
            stages.Develop();
        }
        // The stage has to run once in each of the three develops. This must hold before the
        // ratios are read by index.
        ASSERT_EQ(left.size(), 3u);
        EXPECT_LT(left[1], c.most);
        // Monochrome pictures have no slider for colours.
        EXPECT_EQ(left[0] > left[1] && left[1] > left[2], !c.monochrome) << testing::PrintToString(left);
    }
}

// At high ISO the preprocessed pictures end before the raw frame does: no bit of the result depends on that. Means run
// farthest where all is flat.
TEST(Stage1, PicturesOfHighISONeedNoMoreThanTheirSurroundings) {
    // Without noise the scene is flat, the case where means reach farthest; with noise it is a
    // lake, which has contents of its own.
    for (const auto& [dataFormat, noise] : {std::pair(37, 0.0f), {37, 1.0f}, {39, 0.0f}}) {
        SCOPED_TRACE(testing::Message() << dataFormat << ", noise " << noise);
        RealStages stages(static_cast<uint32_t>(dataFormat));
        stages.user.camera.rows = 1024;
        stages.user.camera.captureISO = 6400;
        stages.Photograph(noise == 0 ? FlatScene() : LakeScene(), noise);
        int compared = 0;
        stages.Watch<FIPERequestZt7Stage1>([&](FIPERequestZt7Stage1& request, bool done) {
            if (!done) return;
            const Map &part = *request.m_pPreprocessImage, &quiet = *request.m_pStage1OutImage;
            const WorkGeometry& geometry = request.m_pJob->m_Geometry;
            const FSize size(part.GetCols(), part.GetRows()), frame = geometry.m_szWork;
            ASSERT_LT(size.GetCols(), frame.GetCols());
            ASSERT_LT(size.GetRows(), frame.GetRows());
            const Picture<FPixelClassFlt32RGB> whole(frame.GetCols(), frame.GetRows());
            for (int y = 0; y < size.GetRows(); ++y) {
                // The part goes to the upper left corner of a picture as large as the work frame.
                // RepeatEdge then fills the rest from the part's borders.
                std::copy_n(part.GetRowPtr(y), size.GetCols(), whole.GetRowPtr(y));
            }
            RepeatEdge(whole, Whole(size));
            Picture<FPixelClassFlt32RGB> wholeQuiet(frame.GetCols(), frame.GetRows());
            FIPERequestZt7Stage1 again;
            // Copying only the base keeps the job and the other common fields of the request,
            // while the two pictures are replaced by the large ones.
            static_cast<FIPERequest&>(again) = request;
            again.m_pPreprocessImage = &whole;
            again.m_pStage1OutImage = &wholeQuiet;
            priProcessZt7Stage1(again);

            constexpr int kLaterFilters = 16;
            const FRect active = geometry.OnWorkGrid(geometry.m_rcActive);
            // A quarter of the active area in each direction, and 16 pixels more for filters that
            // look beyond it. Pixels farther out may differ.
            const int right = active.GetLeft() + active.GetCols() / 4 + kLaterFilters;
            const int bottom = active.GetTop() + active.GetRows() / 4 + kLaterFilters;
            for (int y = 0; y < bottom; ++y) {
                // Counts the rows that agree bit for bit. The count is never reset, so it equals
                // `bottom` only if the stage runs once in this develop.
                compared += std::memcmp(quiet.GetRowPtr(y), wholeQuiet.GetRowPtr(y),
                                        static_cast<size_t>(right) * sizeof(FPixelClassFlt32RGB)) == 0;
            }
            EXPECT_EQ(compared, bottom);
        });
        EXPECT_EQ(stages.Develop(), 0);
        // Had the stage not run, none of the checks in the watch would have been made, and the
        // count would still be 0.
        EXPECT_GT(compared, 0);
    }
}

}  // namespace
