/*
 * Checks the older grain functions against the plain loops of PlainGrain.h, step by step on the
 * same picture: first the raw grain, then the smoothing. The grain lives in the blue channel,
 * while red and green have to stay as painted. The random start and the mean are tested on their
 * own.
 */
#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/Earlier/FilmGrain.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

#include "tests/Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/PlainGrain.h"

TEST(FilmGrain, TheOlderWayTakesTheSameSteps) {
    const auto image = Paint<FPixelClass48SRGB>(41, 30, Flat{5});
    const GrainPlane plain = RawGrain(41, 30, 7, 9, 3);
    auto expectPlain = [&] {
        for (size_t i = 0; i < image.Count(); ++i)
            ASSERT_EQ(FColorInt(image.begin()[i]), FColorInt(5, 5, plain.begin()[i])) << i;
    };
    buildGrain(image, {7, 9}, 1, 3);
    expectPlain();
    PlainGaussian(plain, 0.45f);
    AppyGaussian(image, 0.45f);
    expectPlain();

    struct {
        double size;
        uint32_t share;
        int value;
    } const cases[] = {{0, 0, -21},    {0.1, 9994, 19}, {0.1, 9995, 20}, {0.1, 9999, 20},
                       {0.9, 0, -130}, {1, 1249, -122}, {1, 1250, -40},  {9, 9999, 121}};
    // The share picks one of the grain values: at size 1 it changes from -122 to -40 between 1249
    // and 1250, as in RawGrain.
    for (const auto& c : cases) EXPECT_EQ(index_s(c.size, c.share), c.value) << c.size << ' ' << c.share;

    const auto plane = Paint<FPixelClassFlt32Mono>(21, 8, Noise(-1, 1)),
               wanted = Paint<FPixelClassFlt32Mono>(21, 8, Noise(-1, 1));
    AppyGaussian(plane, 0.45f);
    PlainGaussian(wanted, 0.45f);
    EXPECT_TRUE(std::equal(plane.begin(), plane.end(), wanted.begin()));
}

TEST(FilmGrain, RandomNumbersStartWithTheTime) {
    const time_t before = std::time(nullptr);
    const int value = settable(), next = std::rand();
    bool found = false;
    // The clock may tick during the call, so each second up to now is tried as the seed. The value
    // has to be the 256th number, after 255 dropped ones.
    for (time_t start = before; start <= std::time(nullptr); ++start) {
        std::srand(static_cast<unsigned int>(start));
        for (int i = 0; i < 255; ++i) std::rand();
        found |= std::rand() == value && std::rand() == next;
    }
    EXPECT_TRUE(found);
}

TEST(FilmGrain, HasAMean) {
    const auto grain = Paint<FPixelClass48SRGB>(2, 1, [](int x, int, int c) { return c < 2 ? 9 : x ? -5 : 2; });
    // Blue holds 2 and -5; the nines in red and green must not count.
    EXPECT_EQ(FindMeanofGrain(grain), -1.5f);
}
