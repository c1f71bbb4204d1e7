/*
 * Checks that clipped pixels get back the colour their surroundings suggest, on a painted picture
 * whose true values are known. Scene paints it, Clip damages and marks single pixels, Restore runs
 * the two steps in their order, and ExpectShade compares the result with what was painted. The
 * tests of small features call RestoreSmallFeatures directly and fill the map of remaining pixels
 * by hand, which HPRestoration otherwise writes.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/HighlightPixelRestoration.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/kit/Pictures.h"

namespace {

constexpr int kCols = 100, kRows = 90;
// Shade reaches at most 299 * 2 = 598, so a painted value never gets to this level by itself.
constexpr float kClip = 900;

// One colour at many levels.
double Shade(int x, int y, int channel) { return (200 + (7 * x + 13 * y) % 100) * (1 + channel * 0.5); }

struct Scene {
    Picture<FPixelClassFlt32RGB> image = Paint<FPixelClassFlt32RGB>(kCols, kRows, Shade);
    Picture<FPixelClass8Mono> saturation{kCols, kRows}, areas{kCols, kRows}, remaining{kCols, kRows};
    Picture<FPixelClass8Mono> defects{kCols, kRows};

    // Marks the pixel and also lifts the marked channels to 1800, so that map and picture agree. A
    // second call for the same pixel replaces its bits but doesn't bring back channels lifted
    // before.
    void Clip(int x, int y, int bits) {
        *saturation.PixelAt(x, y) = static_cast<uint8_t>(bits);
        FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
        if (bits & Clipped::Red) p.r = 2 * kClip;
        if (bits & Clipped::Green) p.g = 2 * kClip;
        if (bits & Clipped::Blue) p.b = 2 * kClip;
    }
    void Restore(bool restores = true) {
        // The areas must be made first, because HPRestoration takes them as input.
        CreateRestoreMaps(saturation, areas);
        HPRestoration(image, saturation, areas, remaining, defects, restores, kClip, {0, 0, kCols, kRows});
    }
    void ExpectShade(int x, int y) {
        const FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
        EXPECT_NEAR(p.r, Shade(x, y, 0), 0.01);
        EXPECT_NEAR(p.g, Shade(x, y, 1), 0.01);
        EXPECT_NEAR(p.b, Shade(x, y, 2), 0.01);
    }
};

}  // namespace

TEST(HighlightPixelRestoration, GivesClippedChannelsTheRatiosAround) {
    // Stops before All, so at least one channel is left from which the others can be derived.
    for (int bits = 1; bits < Clipped::All; ++bits)
        for (const FPoint at : {FPoint(40, 40), FPoint(3, 1), FPoint(kCols - 2, kRows - 2)}) {
            SCOPED_TRACE(testing::Message() << bits << " at " << at.GetX());
            Scene scene;
            scene.Clip(at.GetX(), at.GetY(), bits);
            scene.Restore();
            scene.ExpectShade(at.GetX(), at.GetY());
            // A pixel that never clipped must come out as it was painted.
            scene.ExpectShade(41, 41);
        }
}

TEST(HighlightPixelRestoration, KnowsWhereItCannotTell) {
    Scene scene;
    scene.Clip(40, 40, Clipped::Blue);
    *scene.defects.PixelAt(40, 40) = 1;
    scene.Clip(50, 41, Clipped::All);
    scene.Clip(55, 41, Clipped::Green);
    scene.Restore();
    // Shade has 200 for red and 400 for blue here, so equal values tell the defect case from a
    // restored ratio.
    EXPECT_EQ(scene.image.PixelAt(40, 40)->b, scene.image.PixelAt(40, 40)->r);
    EXPECT_EQ(*scene.remaining.PixelAt(50, 41), kAllClipped);
    EXPECT_EQ(scene.image.PixelAt(50, 41)->g, 2 * kClip);  // no highlight pixel clips
    // Green alone clips here, five columns from the wholly clipped pixel, and is reported with its
    // own bit instead of kAllClipped.
    EXPECT_EQ(*scene.remaining.PixelAt(55, 41), Clipped::Green);

    scene.Clip(60, 41, Clipped::Red);
    // Without restoring, the 1800 is only cut down to the clip level of 900.
    scene.Restore(false);
    EXPECT_EQ(scene.image.PixelAt(60, 41)->r, kClip);
}

// A light whose highlight pixels clip too, but less: it gets their mean.
TEST(HighlightPixelRestoration, WhollyClippedPixelsBecomeTheMean) {
    Scene scene;
    for (int y = 30; y < 60; ++y)
        for (int x = 20; x < 70; ++x) {
            scene.Clip(x, y, Clipped::All);
            // Must follow Clip, which would write 1800 here too. Columns 32, 48 and 64 get these
            // values, which still lie above 900.
            if (x % 16 == 0) *scene.image.PixelAt(x, y) = FColorFloat32(1000, 1100, 1200);
        }
    scene.Restore();
    EXPECT_NEAR(scene.image.PixelAt(40, 41)->g, 1100, 0.01);
}

TEST(HighlightPixelRestoration, SmallFeaturesFollowTheNearestSoundPixels) {
    const struct {
        const char* what;
        int x, bits;
        bool restored;
    } cases[] = {{"red", 45, Clipped::Red, true},
                 {"red and green", 45, Clipped::Red | Clipped::Green, true},
                 {"near the edge", 39, Clipped::Red, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Scene scene;
        scene.Clip(c.x, 45, c.bits);
        *scene.remaining.PixelAt(c.x, 45) = static_cast<uint8_t>(c.bits);
        auto before = Paint<FPixelClassFlt32RGB>(kCols, kRows, Flat{0});
        // The copy includes the clipped value, so the function gets a separate input that its
        // writes to the first picture can't change.
        std::copy(scene.image.begin(), scene.image.end(), before.begin());
        RestoreSmallFeatures(scene.image, before, scene.saturation, scene.remaining);
        if (c.restored)
            scene.ExpectShade(c.x, 45);
        else
            EXPECT_EQ(scene.image.PixelAt(c.x, 45)->r, 2 * kClip);
    }

    // At 2000 the pixel of 1000 is darker than its surroundings and takes their level. At 100 it
    // is already brighter, keeps its 1000 and is marked kAllClipped. The 2010 directly above
    // doesn't shift the result.
    for (float level : {100.0f, 2000.0f}) {  // of what lies around
        Scene scene;
        auto image = Paint<FPixelClassFlt32RGB>(kCols, kRows, Flat{level});
        *image.PixelAt(45, 44) = level + 10;
        *image.PixelAt(45, 45) = *scene.image.PixelAt(45, 45) = 1000.0f;
        *scene.saturation.PixelAt(45, 45) = *scene.remaining.PixelAt(45, 45) = Clipped::All;
        RestoreSmallFeatures(scene.image, image, scene.saturation, scene.remaining);
        EXPECT_NEAR(scene.image.PixelAt(45, 45)->g, level > 1000 ? level : 1000, 0.01);
        EXPECT_EQ(*scene.remaining.PixelAt(45, 45), level > 1000 ? 7 : kAllClipped);
    }
}

TEST(HighlightPixelRestoration, SmallFeaturesHaveNoValuesThatAreNoNumbers) {
    Scene scene;
    const auto image = Paint<FPixelClassFlt32RGB>(kCols, kRows, Flat{300});
    for (const FPoint at : {FPoint(45, 45), FPoint(46, 46)}) {
        *scene.remaining.PixelAt(at.GetX(), at.GetY()) = Clipped::Red;
        scene.image.PixelAt(at.GetX(), at.GetY())->b = NAN;
    }
    *scene.saturation.PixelAt(45, 45) = Clipped::Red;  // the other one is left alone but for this
    RestoreSmallFeatures(scene.image, image, scene.saturation, scene.remaining);
    // The 300 can only come from the second picture, since Shade has 400 and 440 for blue at these
    // two places.
    EXPECT_EQ(scene.image.PixelAt(45, 45)->b, 300);
    EXPECT_EQ(scene.image.PixelAt(46, 46)->b, 300);
}
