#include <gtest/gtest.h>

#include <cmath>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

using Map = FPixmapTemplate<FPixelClassFlt32RGB>;

// Mean and deviation of red in the middle of a picture.
std::pair<double, double> Red(const Map& map) {
    double sum = 0, squares = 0, count = 0;
    for (int y = map.GetRows() / 4; y < map.GetRows() * 3 / 4; ++y) {
        for (int x = map.GetCols() / 4; x < map.GetCols() * 3 / 4; ++x) {
            const double red = map.PixelAt(x, y)->r;
            sum += red, squares += red * red, ++count;
        }
    }
    const double mean = sum / count;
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
            EXPECT_NEAR(mean, meanBefore, 0.005 * meanBefore);
            left.push_back(after / before);
        });
        for (int chroma : {0, 2, 4}) {
            stages.user.record.srChroma.iNumerator = chroma;
            stages.Develop();
        }
        ASSERT_EQ(left.size(), 3u);
        EXPECT_LT(left[1], c.most);
        // Monochrome pictures have no slider for colours.
        EXPECT_EQ(left[0] > left[1] && left[1] > left[2], !c.monochrome) << testing::PrintToString(left);
    }
}

}  // namespace
