/*
 * Runs the whole restoration on a small picture with one patch that can be recovered and one that
 * can't, and checks both the pixels and the map of what is lost. Scene owns the picture, the map,
 * the working memory and the cancel flag that each call needs. The last test calls the step that
 * mixes in the colour of the highlight pixels on its own.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/Earlier/Zt7RestoreHighlightPixels.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

namespace {

constexpr int kSize = 96;

struct Scene {
    Picture<FPixelClassFlt32RGB> image;
    Picture<FPixelClass8Mono> map{kSize, kSize};
    // Declared before memory, which takes its pointer and size from here when it is initialized.
    std::vector<uint8_t> block = std::vector<uint8_t>(600000);
    MEM_INFO memory{block.data(), block.size()};
    std::atomic<bool> cancel = false;

    // Orange of several levels. In one place red clips, in another all channels.
    Scene()
        : image(Paint<FPixelClassFlt32RGB>(kSize, kSize, [](int x, int y, int channel) {
              if (x >= 66 && x < 70 && y >= 60 && y < 64) return 15000.0;
              // Red is 4 * level, at most 8396, so outside the two patches nothing comes near the
              // limit of 14000.
              const double level = 2000 + (7 * x + 13 * y) % 100;
              return channel == 0 ? (x >= 50 && x < 54 && y >= 50 && y < 54 ? 14500 : 4 * level) : level;
          })) {}
    void Restore(bool skips) {
        Zt7RestoreHighlightPixels(image, map, 14000, true, skips, {}, {10, 10, 80, 80}, &cancel, memory);
    }
    // The sum equals the number of pixels as long as marks are 1. The int start value keeps it
    // from wrapping at 256.
    int CountMarked() const { return std::accumulate(map.begin(), map.end(), 0); }
};

}  // namespace

TEST(Zt7RestoreHighlightPixels, RestoresRatiosAndMarksWhatIsLost) {
    Scene scene;
    scene.Restore(false);
    const FPixelClassFlt32RGB& pixel = *scene.image.PixelAt(51, 51);
    EXPECT_NEAR(pixel.r, 4 * pixel.g, 1);
    // Just the 4 x 4 patch where all channels clip. The red patch was restored and no longer
    // counts.
    EXPECT_EQ(scene.CountMarked(), 16);
    EXPECT_EQ(*scene.map.PixelAt(67, 61), 1);
}

TEST(Zt7RestoreHighlightPixels, StaysWhenSkippedCancelledOrShortOfMemory) {
    Scene skipped, cancelled, small;
    skipped.Restore(true);
    EXPECT_GT(skipped.CountMarked(), 16);
    cancelled.cancel = true;
    cancelled.Restore(false);
    // One byte less than 16 per pixel, which must throw before the picture is touched.
    small.memory.m_ullFree = 16 * kSize * kSize - 1;
    EXPECT_THROW(small.Restore(false), FException);
    for (const Scene* scene : {&skipped, &cancelled, &small}) EXPECT_EQ(scene->image.PixelAt(51, 51)->r, 14500);
}

// Reddish lights among grey highlight pixels.
TEST(Zt7RestoreHighlightPixels, BrightPixelsTakeTheColorOfHighlightPixels) {
    const struct {
        const char* what;
        float level;
        bool skips;
        float difference;  // of red and green
    } cases[] = {{"dark", 9000, false, 1000},
                 {"half way", 10678, false, 500},
                 {"bright", 12500, false, 0},
                 {"skipped", 12500, true, 1000}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Scene scene;
        scene.image = Paint<FPixelClassFlt32RGB>(kSize, kSize, [&](int x, int y, int channel) {
            // Grey 3000 at every sixteenth column and fourth row, and a red surplus of 1000
            // elsewhere.
            return x % 16 == 0 && y % 4 == 0 ? 3000 : c.level + (channel == 0 ? 1000 : 0);
        });
        HighlightMixing mixing;
        mixing.grid.SetHPSize(5, 23);
        Zt7KestaHighlightRestoration(scene.image, scene.map, mixing, c.skips, scene.memory);
        const FPixelClassFlt32RGB& pixel = *scene.image.PixelAt(41, 41);
        // The surplus shrinks as the level rises: all of it is left at 9000, half at 10678 and
        // nothing at 12500.
        EXPECT_NEAR(pixel.r - pixel.g, c.difference, 15);
        EXPECT_NEAR(pixel.g - pixel.b, 0, 15);
        // This pixel near the left border keeps its colour even at the bright level.
        EXPECT_EQ(scene.image.PixelAt(8, 41)->r, c.level + 1000);
    }
}
