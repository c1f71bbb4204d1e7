#include "Library/lib_PixelProc2/Src/FilmGrainFactory_Zt7/FilmGrain.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <ctime>

#include "Library/lib_PixelProc2/Src/Work/XorShift.h"
#include "tests/kit/Cores.h"
#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClass48RGB>;
using Plane = Picture<FPixelClass16SMono>;

// The coarsest grain.
Plane RawGrain(int cols, int rows, uint32_t left, uint32_t top, uint32_t seed) {
    constexpr uint32_t kSeeds[] = {521288629, 358562430, 599568567, 569038551, 21370582,
                                   431498043, 96426657,  335283838, 240979229, 405373459};
    Plane grain(cols, rows);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < cols; ++column) {
            const uint32_t x = left + static_cast<uint32_t>(column), y = top + static_cast<uint32_t>(row);
            const uint32_t a = kSeeds[(x + seed) % 10] / std::max(y + 1, 1u) + x + 123456789;
            const uint32_t b = x * y + kSeeds[(seed + y) % 10] / std::max(x + 1, 1u) + 362436069;
            const uint32_t share = FPixelProc2::XorShiftFixed(a, b) % 10000;
            const int value = share < 1250 ? -122 : share < 4723 ? -40 : share < 8310 ? 39 : 121;
            *grain.PixelAt(column, row) = static_cast<int16_t>(value * 1000);
        }
    return grain;
}

// Samples blended with their neighbours.
template <class Plane>
void PlainGaussian(const Plane& grain, float spread) {
    const int cols = grain.GetCols(), rows = grain.GetRows();
    const double side = std::exp(-1 / (2 * spread * spread)), sum = 1 + 2 * side;
    const auto a = static_cast<float>(side / sum), b = static_cast<float>(1 / sum);
    Picture<FPixelClassFlt32Mono> rowwise(cols, rows);
    for (int y = 0; y < rows; ++y)
        for (int x = 1; x < cols - 1; ++x)
            *rowwise.PixelAt(x, y) =
                a * *grain.PixelAt(x - 1, y) + b * *grain.PixelAt(x, y) + a * *grain.PixelAt(x + 1, y);
    for (int y = 1; y < rows - 1; ++y)
        for (int x = 1; x < cols - 1; ++x) {
            auto& sample = grain.PixelAt(x, y)->v;
            sample = static_cast<std::remove_reference_t<decltype(sample)>>(
                a * *rowwise.PixelAt(x, y - 1) + b * *rowwise.PixelAt(x, y) + a * *rowwise.PixelAt(x, y + 1));
        }
}

Plane PlainGrain(int cols, int rows, uint32_t left, uint32_t top, uint32_t seed) {
    Plane grain = RawGrain(cols, rows, left, top, seed);
    for (float spread : {0.55f, 0.2f}) PlainGaussian(grain, spread);
    auto blend = [&](int toX, int toY, int fewX, int fewY, int mostX, int mostY) {
        *grain.PixelAt(toX, toY) =
            static_cast<int16_t>(0.3f * *grain.PixelAt(fewX, fewY) + 0.7f * *grain.PixelAt(mostX, mostY));
    };
    for (int x = 0; x < cols && rows > 1; ++x) {
        blend(x, 0, x, 0, x, 1);
        blend(x, rows - 1, x, rows - 2, x, rows - 1);
    }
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
            const Plane plain =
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

    const auto grain = Paint<FPixelClass48SRGB>(2, 1, [](int x, int, int c) { return c < 2 ? 9 : x ? -5 : 2; });
    EXPECT_EQ(FindMeanofGrain(grain), -1.5f);
}

TEST(FilmGrain, TheOlderWayTakesTheSameSteps) {
    const auto image = Paint<FPixelClass48SRGB>(41, 30, Flat{5});
    const Plane plain = RawGrain(41, 30, 7, 9, 3);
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
    for (time_t start = before; start <= std::time(nullptr); ++start) {
        std::srand(static_cast<unsigned int>(start));
        for (int i = 0; i < 255; ++i) std::rand();
        found |= std::rand() == value && std::rand() == next;
    }
    EXPECT_TRUE(found);
}
