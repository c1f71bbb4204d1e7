/*
 * Checks that InsertGrains writes the same blue as a plain loop, on many cores and on one, that
 * the grain depends on the place and not on the picture, and that RemoveGrains undoes it.
 * PlainGrain builds the expected samples from RawGrain, two smoothing passes and a blend along the
 * edges.
 */
#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/FilmGrain.h"

#include <gtest/gtest.h>

#include "tests/Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/PlainGrain.h"
#include "tests/kit/Cores.h"

namespace {

using Image = Picture<FPixelClass48RGB>;

GrainPlane PlainGrain(int cols, int rows, uint32_t left, uint32_t top, uint32_t seed) {
    GrainPlane grain = RawGrain(cols, rows, left, top, seed);
    for (float spread : {0.55f, 0.2f}) PlainGaussian(grain, spread);
    auto blend = [&](int toX, int toY, int fewX, int fewY, int mostX, int mostY) {
        *grain.PixelAt(toX, toY) =
            static_cast<int16_t>(0.3f * *grain.PixelAt(fewX, fewY) + 0.7f * *grain.PixelAt(mostX, mostY));
    };
    // Smoothing leaves the border as it was, so it is blended here, in place. The top row takes
    // 0.7 of its inner neighbour, the bottom row 0.3.
    for (int x = 0; x < cols && rows > 1; ++x) {
        blend(x, 0, x, 0, x, 1);
        blend(x, rows - 1, x, rows - 2, x, rows - 1);
    }
    // This has to follow the rows: corners are blended a second time, from samples already changed
    // above.
    for (int y = 0; y < rows && cols > 1; ++y) {
        blend(0, y, 0, y, 1, y);
        blend(cols - 1, y, cols - 1, y, cols - 2, y);
    }
    return grain;
}

}  // namespace

TEST(FilmGrain, EqualsThePlainLoop) {
    for (FSize size : {FSize(41, 90), FSize(2, 2), FSize(5, 3), FSize(1, 1), FSize(1, 9)})
        for (FPoint origin : {FPoint(0, 0), FPoint(-1, 700), FPoint(5000, -7)}) {
            const int cols = size.GetCols(), rows = size.GetRows();
            // Negative origins wrap around to large unsigned numbers, so -1 becomes 4294967295 and
            // the next column is 0.
            const GrainPlane plain =
                PlainGrain(cols, rows, static_cast<uint32_t>(origin.GetX()), static_cast<uint32_t>(origin.GetY()), 28);
            OnManyCoresAndOne([&] {
                const Image image = Paint<FPixelClass48RGB>(cols, rows, Flat{500});
                InsertGrains(image, origin, 1, 1, 28);
                for (size_t i = 0; i < image.Count(); ++i)
                    ASSERT_EQ(FColorInt(image.begin()[i]),
                              FColorInt(500, 500, static_cast<uint16_t>(plain.begin()[i] + 32767)))
                        << cols << ' ' << i;
            });
        }
}

TEST(FilmGrain, IsTheSameInAWindowAndStaysAroundTheMiddle) {
    for (double size : {0.0, 0.1, 0.3}) {
        const Image whole(80, 60), window(30, 20);
        InsertGrains(whole, {0, 0}, size, 0.5, 0);
        InsertGrains(window, {40, 30}, size, 0.5, 0);
        double mean = 0;
        // Three pixels at each edge are left out, since smoothing there depends on where the
        // picture ends.
        for (int y = 3; y < 17; ++y)
            for (int x = 3; x < 27; ++x) {
                ASSERT_EQ(window.PixelAt(x, y)->b, whole.PixelAt(40 + x, 30 + y)->b);
                mean += window.PixelAt(x, y)->b / (14.0 * 24);
            }
        EXPECT_NEAR(mean, 32767, 2000) << size;
    }
}

TEST(FilmGrain, IsRemoved) {
    const Image image = Paint<FPixelClass48RGB>(9, 5, Flat{700});
    InsertGrains(image, {}, 0.5, 0.5, 0);
    RemoveGrains(image);
    for (const FPixelClass48RGB& pixel : image) EXPECT_EQ(pixel.b, 700);
}
