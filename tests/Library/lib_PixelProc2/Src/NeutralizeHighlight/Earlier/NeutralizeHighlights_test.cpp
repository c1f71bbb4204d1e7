/*
 * Checks the neutralising of clipped highlights in three steps: the thresholds derived from a
 * neutral colour and the saturation, their effect on single pixels, and the neutralizer that is
 * fed row by row and also changes pixels around a light. The last one works on a window of five
 * rows, so it needs further calls after the picture has ended.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/NeutralizeHighlights.h"

#include <gtest/gtest.h>

#include "tests/kit/Pictures.h"

namespace FPixelProc2 {
namespace {

TEST(NeutralizationValues, FollowTheNeutralColor) {
    const struct {
        FColorFloat neutral;
        // The numbers fit one rule. In the second case 8000 / 1.5 is the lowest quotient of
        // saturation and neutral; times 9/8 it is 6000, and times the neutral colour it gives the
        // ends. Each start lies half the smallest end lower, here 3000. The shares divide 4096 by
        // the neutral colour: 4096 * 2 / 4.5 = 1820. A channel of 0 gets no share and leaves the
        // others without a ramp.
        FColorInt saturation, start, end, share;
    } cases[] = {
        {FColorFloat(1), FColorInt(16000), FColorInt(9000), FColorInt(18000), FColorInt(1365)},
        {{2, 1, 1.5}, {16000, 16000, 8000}, {9000, 3000, 6000}, {12000, 6000, 9000}, {1820, 910, 1365}},
        {{0, 1, 1}, FColorInt(16000), {0, 18000, 18000}, {0, 18000, 18000}, {0, 2048, 2048}},
        {{0, 0, 0}, FColorInt(16000), {}, {}, {}},
    };
    for (const auto& c : cases) {
        const NeutralizationValues values = CalculateNeutralizationValues(c.neutral, c.saturation);
        EXPECT_EQ(values.start, c.start);
        EXPECT_EQ(values.end, c.end);
        EXPECT_EQ(values.share, c.share);
    }
    const struct {
        float early, late;
        // The end stays at 18000, so these starts lie at 0.9, 0.8, 0.6 and 0.4 of it.
        int start;
    } starts[] = {{1, 1, 16200}, {1, 0.5f, 14400}, {1.5f, 0.5f, 10800}, {3, 0.5f, 7200}};
    for (const auto& c : starts)
        EXPECT_EQ(CalculateNeutralizationValues(FColorFloat(1), FColorInt(16000), c.early, c.late).start,
                  FColorInt(c.start));
}

TEST(NeutralizeHighlights, LiftsTheOthersToTheBrightestChannel) {
    const struct {
        const char* what;
        // A pixel stays as it is while one channel is no higher than its start, 9000. From 18000
        // on, the darker channels rise fully to the brightest, which cannot exceed the 32767 of an
        // int16_t.
        FColorInt before, after;
    } cases[] = {{"one channel dark", {9000, 20000, 20000}, {9000, 20000, 20000}},
                 {"at the end", {20000, 18000, 19000}, {20000, 20000, 20000}},
                 {"half way", {13500, 14500, 13500}, {14062, 14500, 14062}},
                 {"at most what fits", {32767, 32767, 18000}, {32767, 32767, 32767}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Picture<FPixelClass48SRGB> image(1, 2);
        *image.PixelAt(0, 1) = {
            {static_cast<int16_t>(c.before.r), static_cast<int16_t>(c.before.g), static_cast<int16_t>(c.before.b)}};
        NeutralizeHighlightsImage(image, FColorFloat(1), FColorInt(16000));
        const FColorInt after = *image.PixelAt(0, 1);
        EXPECT_NEAR(after.r, c.after.r, 1);
        EXPECT_NEAR(after.g, c.after.g, 1);
        EXPECT_NEAR(after.b, c.after.b, 1);
    }
}

// Reddish pixels around a light that clips.
TEST(NeutralizeHighlights, RowByRowAlsoSmoothesTheSurroundings) {
    constexpr int kSize = 13, kLight = 6;
    const NeutralizationValues values = CalculateNeutralizationValues(FColorFloat(1), FColorInt(16000));
    for (bool light : {false, true})
        for (bool grey : {false, true}) {
            auto before = Paint<FPixelClass48SRGB>(kSize, kSize, Ramp{4000, 10, 30, -1000});
            auto image = Paint<FPixelClass48SRGB>(kSize, kSize, Ramp{4000, 10, 30, -1000});
            if (light) *image.PixelAt(kLight, kLight) = {{20000, 19000, 19500}};
            HighlightNeutralizer neutralizer(kSize, values, grey);
            // The newest row comes first, and rows outside the picture are null. Four extra turns
            // let the last row, 12, reach the fifth place.
            for (int y = 0; y < kSize + 4; ++y) {
                std::array<FPixelClass48SRGB*, 5> rows;
                for (int i = 0; i < 5; ++i) rows[i] = y - i >= 0 && y - i < kSize ? image.GetRowPtr(y - i) : nullptr;
                neutralizer.NeutralizeHighlightsRow(rows);
            }
            for (int y = 0; y < kSize; ++y)
                for (int x = 0; x < kSize; ++x) {
                    const int dx = std::abs(x - kLight), dy = std::abs(y - kLight);
                    // A light affects the 5 x 5 pixels around it except the four corners, 21 in
                    // all. Without it the picture stays below 9000 and nothing may change.
                    const bool changes = light && dx <= 2 && dy <= 2 && dx + dy < 4;
                    // `before` never had the light, so the light's own pixel counts as changed
                    // too.
                    const FColorInt was = *before.PixelAt(x, y), is = *image.PixelAt(x, y);
                    EXPECT_EQ(is != was, changes) << x << " " << y;
                    EXPECT_LE(is.r - is.b, was.r - was.b);
                }
        }
}

}  // namespace
}  // namespace FPixelProc2
