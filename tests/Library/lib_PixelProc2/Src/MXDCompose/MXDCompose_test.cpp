/*
 * Checks the composition of an exposure series in two ways: against the plain loop on random
 * pictures, and on a small painted scene whose result can be worked out by hand. Each test fills a
 * Burst, feeds it frame by frame from the longest exposure to the shortest, and looks at the
 * pictures after the last one, when they are normalised and scaled. Further tests cover dark
 * search areas, refused input and the selector, which picks one frame for each pixel instead of
 * mixing them.
 */
#include "Library/lib_PixelProc2/Src/MXDCompose/MXDCompose.h"

#include <climits>

#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/Specks.h"
#include "tests/Library/lib_PixelProc2/Src/MXDCompose/Burst.h"
#include "tests/Library/lib_PixelProc2/Src/MXDCompose/PlainComposition.h"

TEST(MXDCompose, EqualsThePlainLoop) {
    const struct {
        int cols, rows, scale;
        // The pictures of 16 x 2 and 1 x 3 consist of border pixels alone, for which the plain
        // loop looks at no neighbours.
        float iso;
    } cases[] = {{37, 21, 2, 100}, {37, 21, 1, 400}, {16, 2, 2, 200}, {1, 3, 1, 100}};
    for (const auto& c : cases) {
        const int cols = c.cols, rows = c.rows, scale = c.scale;
        SCOPED_TRACE(testing::Message() << cols << " x " << rows << ", " << scale);
        Burst expected(cols, rows, scale);
        Burst burst(cols, rows, scale);
        // With 0 as the upper bound, row 0 stays out of the search for the maximum, so pixels
        // there may be brighter than the maximum found.
        expected.m_rcMaxArea = burst.m_rcMaxArea = {-1, 0, cols, rows};
        OnManyCoresAndOne([&] {
            // Frame 1 clears the sums, so this block can run again on the same pictures.
            for (unsigned int frame = 1; frame <= 3; ++frame) {
                // The shutter times are 1, 1/4 and 1/9, which makes the factors handed to the
                // plain loop 1, 4 and 9.
                const float shutter = 1 / static_cast<float>(frame * frame);
                for (Burst* each : {&expected, &burst}) {
                    Paint(each->m_FrameColor.begin(), cols, rows, Noise(-100, 14000 / frame, frame));
                    Paint(each->m_FrameLuma.begin(), scale * cols, scale * rows, Noise(-100, 70000 / frame, frame));
                    each->SetFrame(frame, frame == 3, shutter, c.iso);
                }
                plain::Compose(expected, 1 / static_cast<double>(shutter), c.iso / 100);
                MXDComposeWFA(burst);
            }
            EXPECT_GT(ExpectSame(burst.m_Color, expected.m_Color, burst.m_FrameColor), 0);
            ExpectSame(burst.m_Luma, expected.m_Luma, burst.m_Luma);
            ExpectSame(burst.m_ColorWeight, expected.m_ColorWeight, burst.m_ColorWeight);
            ExpectSame(burst.m_BlueWeight, expected.m_BlueWeight, burst.m_BlueWeight);
            ExpectSame(burst.m_SatMap, expected.m_SatMap, burst.m_SatMap);
        });
    }
}

// A dark wall with a lamp in it, in the light of the longest exposure. The lamp is clipped in that one, and red.
static double Scene(int x, int y, int channel) {
    const bool lamp = x >= 4 && x < 12 && y >= 4 && y < 8;
    return lamp ? std::array{60000, 30000, 15000}[static_cast<size_t>(channel)] : 40 + 5 * channel;
}

// The scene as a sensor sees it for a part of the time.
static void Expose(Burst& burst, double part, double gain) {
    // The sensor clips at 14000 / gain. At ISO 100 the lamp's red is cut from 60000 to 14000 in
    // the full exposure, but is 468.75 and whole in one of 1/128.
    auto expose = [&](int x, int y, int channel) { return std::min(Scene(x, y, channel) * part, 14000 / gain); };
    Paint(burst.m_FrameColor.begin(), 16, 12, expose);
    // The blue plane has 2 x 2 samples for each colour pixel, all of them with that pixel's blue.
    // The sizes are fixed, so the burst must be 16 x 12 with a scale of 2.
    Paint(burst.m_FrameLuma.begin(), 32, 24, [&](int x, int y, int) { return expose(x / 2, y / 2, 2); });
}

TEST(MXDCompose, TakesLightsFromTheShortestFrameAndShadowsFromTheLongest) {
    for (float iso : {100.f, 400.f, 1600.f}) {
        SCOPED_TRACE(iso);
        Burst burst(16, 12, 2);
        const double gain = iso / 100;
        for (unsigned int frame : {1, 3}) {  // the second one got lost
            const float part = frame == 1 ? 1 : 1 / 128.f;
            burst.SetFrame(frame, frame == 3, part, iso);
            Expose(burst, part, gain);
            MXDComposeWFA(burst);
        }
        const FColorFloat32 lamp = *burst.m_Color.PixelAt(8, 6), wall = *burst.m_Color.PixelAt(1, 1);
        // The brightest value, 60000, is brought to 9000, a scale of 0.15. Green becomes 30000 *
        // 0.15 = 4500, blue 2250 and the red of the wall 40 * 0.15 = 6.
        EXPECT_FLOAT_EQ(lamp.r, 9000);
        EXPECT_NEAR(lamp.g, 4500, 1);
        EXPECT_NEAR(lamp.b, 2250, 1);
        EXPECT_NEAR(wall.r, 40 * 9000 / 60000., 0.01);
        EXPECT_NEAR(*burst.m_Luma.PixelAt(17, 13), 2250, 1);
        EXPECT_EQ(*burst.m_SatMap.PixelAt(8, 6), 1);
        EXPECT_EQ(*burst.m_SatMap.PixelAt(1, 1), 0);

        const double scale = 9000 / 60000.;
        EXPECT_NEAR(burst.m_Factors[0], scale, 1e-5);
        // The slot of the lost frame keeps its mark.
        EXPECT_EQ(burst.m_Factors[1], std::numeric_limits<float>::max());
        EXPECT_NEAR(burst.m_Factors[2], 128 * scale, 1e-3);
        // The float list keeps the bare ratio of the exposures, while the other one includes the
        // scale: 128 * 0.15 = 19.2.
        EXPECT_EQ(burst.m_FloatFactors[2], 128);
    }
}

TEST(MXDCompose, NoiseBelowBlackDoesNotBecomeATint) {
    Burst burst(64, 64, 2);
    burst.SetFrame(1, true, 1);
    Paint(burst.m_FrameColor.begin(), 64, 64, Noise(-20, 20));
    *burst.m_FrameColor.PixelAt(5, 5) = 9000;
    MXDComposeWFA(burst);
    double sum = 0;
    for (const auto& pixel : burst.m_Color) sum += pixel.r;
    // The single pixel of 9000 sets the maximum, so the scale is 1 and the noise keeps its size.
    // Cutting negative samples off at 0 would lift the mean of the 64 * 64 = 4096 pixels clearly
    // above 0.
    EXPECT_NEAR((sum - 9000) / 4096, 0, 1);
}

TEST(MXDCompose, WithoutLightInTheAreaNothingIsScaled) {
    // The first area is empty, as its bounds are exclusive. In the second, left + 1 would overflow
    // an int. The third ends before the one lit pixel at (12, 10).
    for (FRect area : {FRect(0, 0, 1, 1), FRect(INT_MAX, INT_MIN, INT_MAX, INT_MAX), FRect(0, 0, 9, 9)}) {
        Burst burst(16, 12, 2);
        burst.SetFrame(1, true, 1);
        burst.m_rcMaxArea = area;
        *burst.m_FrameColor.PixelAt(12, 10) = 500;
        *burst.m_FrameLuma.PixelAt(24, 20) = 300;
        *burst.m_SatMap.PixelAt(2, 2) = 1;
        MXDComposeWFA(burst);
        EXPECT_FLOAT_EQ(burst.m_Color.PixelAt(12, 10)->g, 500);
        EXPECT_FLOAT_EQ(*burst.m_Luma.PixelAt(24, 20), 300);
        // A maximum of 0 must not become a divisor, so the factor stays 1.
        EXPECT_EQ(burst.m_Factors[0], 1);
        for (uint8_t mark : burst.m_SatMap) EXPECT_EQ(mark, 0);
    }
}

TEST(MXDCompose, RefusesFramesThatCannotBe) {
    const struct {
        unsigned int frame;
        float shutter;
    } cases[] = {{0, 1}, {16, 1}, {1, 0}, {1, -1}, {1, NAN}};
    for (auto [frame, shutter] : cases) {
        Burst burst(4, 4, 1);
        burst.SetFrame(frame, false, shutter);
        *burst.m_Color.PixelAt(1, 1) = 7;
        EXPECT_THROW(MXDComposeWFA(burst), FExceptionPixelProc2) << frame << " " << shutter;
        // The refusal must come before anything is written: the sum keeps its 7 and the slot its
        // mark.
        EXPECT_EQ(burst.m_Color.PixelAt(1, 1)->r, 7);
        EXPECT_EQ(burst.m_Factors[0], std::numeric_limits<float>::max());
    }
}

TEST(MXDCompose, TheSelectorTakesTheFirstFrameThatIsNotClipped) {
    Burst burst(16, 12, 2);
    burst.m_usSelectBase = 2;
    for (unsigned int frame : {1, 2}) {
        const float part = frame == 1 ? 1 : 1 / 8.f;
        burst.SetFrame(frame, frame == 2, part);
        Expose(burst, part, 1);
        MXDComposeMaxSelector(burst);
    }
    const struct {
        // The lamp covers columns 4 to 11. Column 3 touches it and goes to the second frame, while
        // column 2 still takes the first.
        int x, y, frame;
    } cases[] = {{1, 1, 1}, {2, 6, 1}, {3, 6, 2}, {8, 6, 2}};  // the lamp's neighbours count as clipped
    for (auto [x, y, frame] : cases) {
        EXPECT_EQ(*burst.m_SelectIdMap.PixelAt(x, y), 2 - frame) << x;
        // The second frame sees the lamp's red as 60000 / 8 = 7500, which times 8 is the maximum,
        // so the scale is again 0.15.
        const double scale = 9000 / (8 * 7500.0);
        EXPECT_NEAR(burst.m_Color.PixelAt(x, y)->b, Scene(x, y, 2) * scale, 0.01) << x;
        EXPECT_NEAR(*burst.m_Luma.PixelAt(2 * x, 2 * y + 1), Scene(x, y, 2) * scale, 0.01) << x;
    }
}
