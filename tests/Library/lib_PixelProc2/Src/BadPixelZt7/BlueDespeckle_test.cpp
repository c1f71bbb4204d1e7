/*
 * Checks the removal of specks from the blue plane in two ways. Random specks go through a plain
 * loop and through the real routine, on many cores and on one, and must come out the same for
 * several areas. Then single specks in a flat plane show where the threshold lies when the noise
 * is taken directly, scaled by a plane of gains, or derived from several frames.
 */
#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueDespeckle.h"

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/PlainForms.h"
#include "tests/Library/lib_PixelProc2/Src/BadPixelZt7/Specks.h"

using namespace FPixelProc2;

TEST(BlueDespeckle, EqualsThePlainLoopInsideAnArea) {
    int changed = 0;
    // The last specks leave dark pixels beside some beyond the limit of 16383.
    constexpr struct {
        double level, speck;
    } pictures[] = {{150, 300}, {400, 300}, {800, 300}, {16300, 300}, {500, 60000}};
    for (const auto& p : pictures) {
        for (FRect area : {FRect(0, 0, 40, 60), FRect(5, 10, 9, 45), FRect(12, 12, 11, 20)}) {
            SCOPED_TRACE(testing::Message() << p.level << " " << area.GetLeft());
            auto paint = [&] { return Paint<FPixelClassFlt32Mono>(71, 103, Specks(p.level, 30, p.speck)); };
            // The plain loop fills expected although it is const: that protects the picture
            // object, not its pixels.
            const auto before = paint(), expected = paint();
            // The plain loop takes its bounds in pixels of the plane, twice the numbers of the
            // area: a left edge of 5 becomes 10.
            plain::DespeckleBlue(expected, kBluePlaneNoise,
                                 {2 * area.GetLeft(), 2 * area.GetTop(), 2 * area.GetRight(), 2 * area.GetBottom()});
            OnManyCoresAndOne([&] {
                // Painted inside the lambda because the routine works in place and a second run
                // must not start from cleaned pixels.
                auto plane = paint();
                DespeckleBlueZt7(plane, kBluePlaneNoise, 1, area, IMAGE_SIZE_HI);
                changed += ExpectSame(plane, expected, before);
            });
        }
    }
    // Without this the comparison would also pass if neither loop changed a pixel.
    EXPECT_GT(changed, 1000);
}

// A speck in a flat plane of 1000, where the noise is about 21.
TEST(BlueDespeckle, PullsSpecksOfTheWholePlaneByTheirNoise) {
    auto gainsOf = [](double specks, double others) {
        return Paint<FPixelClassFlt32Mono>(
            12, 7, [=](int x, int y, int) { return (x == 1 && y == 1) || (x == 10 && y == 5) ? specks : others; });
    };
    // The two places that differ are those where specks are put later, so the cases tell the gain
    // of the speck itself from the gain around it.
    const auto halves = gainsOf(0.5, 1), ones = gainsOf(1, 0.5);
    const double ratios[15] = {1, 1, 2};
    const float none[15] = {FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX,
                            FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX, FLT_MAX};
    float first[15], third[15];
    std::ranges::copy(none, first);
    std::ranges::copy(none, third);
    // The third key goes with the ratio 2, so 1028 is judged as 1028 / 2 = 514 with the noise
    // doubled.
    first[0] = third[2] = 1;
    const std::vector<double> weights(65536, 1);
    enum Form { Plain, Gains, Frames };
    // A plain speck of 1010 is only 10 off, within the noise of 21, and stays. At 1028 it is 28
    // off and goes, but with a gain of 0.5 that shrinks to 14 while the noise shrinks less.
    struct {
        float speck;
        Form form;
        const Picture<FPixelClassFlt32Mono>* gains;
        const float* keys;
        float expected;
    } cases[] = {
        {1100, Plain, nullptr, nullptr, 1000}, {900, Plain, nullptr, nullptr, 1000},
        {1010, Plain, nullptr, nullptr, 1010}, {1028, Gains, &ones, nullptr, 1000},
        {1028, Gains, &halves, nullptr, 1028},  // the noise of a level of 514, for a distance of 14
        {1100, Frames, nullptr, none, 1000},   {1028, Frames, nullptr, first, 1000},
        {-400, Frames, nullptr, first, 1000},  // below black the noise is that of black
        {1028, Frames, nullptr, third, 1028},  // twice the noise of 514
        {1040, Frames, nullptr, third, 1000},
    };
    for (const auto& c : cases) {
        // The first two places are opposite corners of the inside of the 12 by 7 plane. The third
        // lies in the edge column, where a speck has to stay.
        for (FPoint at : {FPoint(1, 1), FPoint(10, 5), FPoint(0, 3)}) {
            auto plane = Paint<FPixelClassFlt32Mono>(12, 7, Flat{1000});
            *plane.PixelAt(at.GetX(), at.GetY()) = c.speck;
            if (c.form == Frames)
                DespeckleBlueZt7(plane, kBluePlaneNoise, 1,
                                 CalculateVarCurrent({c.keys, ratios, weights.data(), weights.data()}));
            else
                DespeckleBlueZt7(plane, kBluePlaneNoise, 1, c.gains);
            EXPECT_EQ(*plane.PixelAt(at.GetX(), at.GetY()), at.GetX() == 0 ? c.speck : c.expected) << c.speck << c.form;
            EXPECT_EQ(*plane.PixelAt(5, 3), 1000);
        }
    }
}
