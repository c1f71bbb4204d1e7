/*
 * Checks sharpening after a resize against a plain loop, bit for bit, and then with single pixels
 * that reach the limits. The plain loop raises or lowers the brightness of a pixel by its limited
 * difference from the 3 x 3 mean and scales all channels by the same ratio. Results must not
 * depend on the number of cores.
 */
#include "Library/lib_PixelProc2/Src/Sharpen/ResizeSharp.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "Library/lib_Util/Src/FRect.h"
#include "tests/kit/Cores.h"
#include "tests/kit/Pictures.h"

namespace {

template <class Pixel>
void PlainSharp(const Picture<Pixel>& image, float amount, float limit, float largest) {
    // The means must come from unsharpened neighbours, so the picture is copied before it is
    // changed in place.
    Picture<Pixel> before(image.GetCols(), image.GetRows());
    std::copy(image.begin(), image.end(), before.begin());
    auto brightness = [&](int x, int y) {
        const Pixel& p = *before.PixelAt(x, y);
        // Brightness is the plain sum of the channels, with negative samples counted as 0.
        return static_cast<float>(std::max<int>(p.r, 0) + std::max<int>(p.g, 0) + std::max<int>(p.b, 0));
    };
    // The outermost pixels stay as they are; a picture with two rows does not change at all.
    for (int y = 1; y < image.GetRows() - 1; ++y)
        for (int x = 1; x < image.GetCols() - 1; ++x) {
            float sum = 0;
            for (int i = 0; i < 9; ++i) sum += brightness(x + i % 3 - 1, y + i / 3 - 1);
            // The difference may be at most 35 percent of the brightness and never more than the
            // limit.
            const float here = brightness(x, y), most = std::min(0.35f * here, limit);
            const float detail = std::clamp(here - sum / 9, -most, most);
            // Black gets the ratio 0, which avoids a division by zero.
            const float ratio = here > 0 ? 1 + detail * amount / here : 0;
            auto sharpen = [&](auto v) {
                // The clamp comes before the cast, which cuts off the fraction and could not hold
                // larger values.
                return static_cast<typename Pixel::Sample>(std::clamp(std::max<int>(v, 0) * ratio, 0.f, largest));
            };
            Pixel& p = *image.PixelAt(x, y);
            p.r = sharpen(p.r), p.g = sharpen(p.g), p.b = sharpen(p.b);
        }
}

template <class Pixel>
void ExpectPlain(double low, double high, float largest) {
    for (FSize size : {FSize(43, 100), FSize(3, 33), FSize(2, 5), FSize(20, 2)}) {
        auto plain = Paint<Pixel>(size.GetCols(), size.GetRows(), Noise(low, high));
        PlainSharp(plain, 2, 1500, largest);
        OnManyCoresAndOne([&] {
            // Painted anew for each run because sharpening works in place; the same noise must
            // come out each time.
            auto image = Paint<Pixel>(size.GetCols(), size.GetRows(), Noise(low, high));
            ResizeSharp(image, 2);
            // Six bytes are three samples of 16 bits.
            EXPECT_EQ(std::memcmp(image.begin(), plain.begin(), 6 * image.Count()), 0) << size.GetCols();
        });
    }
}

}  // namespace

TEST(ResizeSharp, EqualsThePlainLoop) {
    ExpectPlain<FPixelClass48RGB>(0, 65535, 65535);
    ExpectPlain<FPixelClass48SRGB>(-3000, 32767, 32767);
}

TEST(ResizeSharp, RaisesALonePixelUpToTheLimit) {
    struct {
        FColorInt before;
        float limit;
        FColorInt after;
    } const cases[] = {{{1000, 1000, 1000}, kSharpLimit, {1350, 1350, 1350}},
                       {{1000, 1000, 1000}, kSharpLimit8Bit, {1031, 1031, 1031}},
                       {{60000, 0, 0}, kSharpLimit16Bit, {65535, 0, 0}},
                       {{0, 0, 0}, kSharpLimit, {0, 0, 0}}};
    for (const auto& c : cases) {
        Picture<FPixelClass48RGB> image(3, 3);
        *image.PixelAt(1, 1) = c.before;
        ResizeSharp(image, 1, c.limit);
        EXPECT_EQ(FColorInt(*image.PixelAt(1, 1)), c.after);
    }
}
