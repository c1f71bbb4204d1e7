/*
 * Checks two ways of blending a fine picture with a coarse one of half its size against formulas
 * that are worked out pixel by pixel. The blends get the coarse picture as it is, while the
 * formulas read a copy that ResampleImage has doubled. Both sides are expected to match exactly,
 * so the order of operations and the places where doubles are rounded to floats are part of the
 * reference.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/ImageBlending.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"

namespace {

float Mean(const Rgb& c) { return (c.r + c.g + c.b) / 3; }
// Falls steeply from 1 at level 0 to 0 at 14343; at level 448 about 0.13 is left.
float Fade(double level) { return static_cast<float>(std::pow(1 - level / 14343, 64)); }
Rgb Mix(const Rgb& a, const Rgb& b, float part) {
    Rgb result;
    // The share of b is worked out in double and rounded once, before the sum. Doing it all in
    // float could change the last bit.
    for (int c = 0; c < 3; ++c)
        Channel(result, c) = Channel(a, c) * part + static_cast<float>(Channel(b, c) * (1 - double{part}));
    return result;
}

// How much a pixel differs from the mean of its neighbours.
float Texture(const ColorPicture& picture, int x, int y) {
    // Pixels on the border lack a full ring of neighbours and count as flat.
    if (x == 0 || y == 0 || x == picture.GetCols() - 1 || y == picture.GetRows() - 1) return 0;
    float around = 0, own = Mean(*picture.PixelAt(x, y));
    for (int i = 0; i < 9; ++i)
        if (i != 4) around += 0.125f * Mean(*picture.PixelAt(x + i % 3 - 1, y + i / 3 - 1));
    // Black on either side would make one of the ratios below divide by zero.
    if (around == 0 || own == 0) return 0;
    // Takes the larger of the two ratios, so brighter and darker surroundings count alike.
    // Surroundings of 105 around a pixel of 100 give 0.5, and from 10 percent on the texture is 1.
    return static_cast<float>(std::clamp((std::max(around / own, own / around) - 1) / 0.1, 0., 1.));
}

// The coarse size is rounded up, so that 45 x 37 becomes 23 x 19 and doubling it still covers the
// last column and row.
struct Pictures {
    ColorPicture fine, coarse, original, larger;

    Pictures(int cols, int rows)
        : fine(Scene(cols, rows)),
          coarse(Scene((cols + 1) / 2, (rows + 1) / 2, 5)),
          original(Scene(cols, rows, 90)),
          larger(cols, rows) {
        // Black pixels reach the guards against division by zero. The smallest picture here, 2 x
        // 9, has 18 pixels, so the range fits.
        std::fill(fine.begin() + 10, fine.begin() + 14, Rgb{});
        // Lights that noise reduction has lost.
        std::fill(original.begin() + original.Count() / 3, original.begin() + original.Count() / 2,
                  Rgb{{10000, 9500, 12500}});
        ResampleImage(larger, coarse, kDoubleSize);
    }
};

}  // namespace

TEST(ImageBlending, ByTextureComesToTheSameBitsAsPixelByPixel) {
    const FColorFloat32 weights = {0.75f, 0.875f, 1};
    for (auto [cols, rows, keepsLights] : {std::tuple{45, 37, true}, {45, 37, false}, {9, 4, true}, {2, 9, true}}) {
        const Pictures p(cols, rows);
        ColorPicture result(cols, rows);
        BlendByTexture(result, p.fine, p.coarse, p.original, keepsLights ? &weights : nullptr);
        EXPECT_TRUE(
            Same(result, ByPixel(cols, rows, [&, keepsLights = keepsLights](int x, int y) {
                     const Rgb own = *p.fine.PixelAt(x, y), old = *p.original.PixelAt(x, y);
                     // The border is taken from the fine picture, without any blending or lights.
                     if (x == 0 || y == 0 || x == p.fine.GetCols() - 1 || y == p.fine.GetRows() - 1) return own;
                     float texture = 0;
                     // The texture is spread over the neighbourhood with weights 1, 0.5 at the
                     // sides and 0.25 at the corners. They add up to 4, hence the clamp below; one
                     // fully textured pixel at a side is enough for 0.5.
                     for (int i = 0; i < 9; ++i)
                         texture += (i == 4 ? 1 : i % 2 ? 0.5f : 0.25f) * Texture(p.fine, x + i % 3 - 1, y + i / 3 - 1);
                     const float level = std::clamp(Mean(own), 1.f, 14343.f);
                     // The darker the pixel, the less its texture may hold on to the fine picture:
                     // at level 1 the limit is only about 0.0045.
                     const float detail = std::min(std::clamp(texture, 0.f, 1.f), 1 - Fade(std::floor(level + 0.5)));
                     // Where the original is bright, the fine picture stays. The painted lights
                     // have a mean of about 10667 and add 0.83.
                     const float bright = std::clamp((Mean(old) - 9000) / 2000, 0.f, 1.f);
                     const Rgb mixed = Mix(own, *p.larger.PixelAt(x, y), std::min(detail + bright, 1.f));
                     if (!keepsLights) return mixed;
                     auto highest = [](const Rgb& c) { return std::max({0.75f * c.r, 0.875f * c.g, c.b}); };
                     // The brighter of original and blend decides, so a light that was lost still
                     // counts. The painted lights reach 12500 in blue, which brings back at least
                     // half of the original.
                     const float light = std::max(highest(old), highest(mixed));
                     return Mix(old, mixed, std::clamp((light - 11000) / 3000, 0.f, 1.f));
                 })));
    }
}

TEST(ImageBlending, ByDifferenceComesToTheSameBitsAsPixelByPixel) {
    for (auto [cols, rows, least, factor, differencesCount] : {std::tuple{45, 37, 0.f, 1.f, true},
                                                               {9, 4, 0.5f, 1.f, true},
                                                               {10, 9, 0.25f, 0.75f, true},
                                                               {45, 37, 0.f, 1.f, false}}) {
        const Pictures p(cols, rows);
        ColorPicture result(cols, rows);
        BlendImages(result, p.fine, p.coarse, least, factor, differencesCount);
        EXPECT_TRUE(Same(
            result,
            ByPixel(cols, rows, [&, least = least, factor = factor, differencesCount = differencesCount](int x, int y) {
                const Rgb own = *p.fine.PixelAt(x, y), other = *p.larger.PixelAt(x, y);
                // Highest channels up to about 449 end at level 1, for which the next line gives
                // Fade(0) = 1, the full share for the coarse picture.
                const double level = std::clamp(std::max({own.r, own.g, own.b}) - 448.21875, 1., 14343.);
                float weight = Fade(std::floor(level + 0.5) - 1);
                // A coarse channel at zero or below can't serve as divisor, so there the level
                // alone decides.
                if (differencesCount && other.r > 0 && other.g > 0 && other.b > 0) {
                    auto apart = [&](int c) {
                        double d = std::abs(Channel(other, c) - Channel(own, c));
                        return static_cast<float>(d * std::sqrt(d)) / Channel(other, c);
                    };
                    // Differences count for nothing up to a coarse level of 200 and in full from
                    // 3000 on.
                    const float light = std::clamp(std::max({other.r, other.g, other.b}) - 200, 0.f, 2800.f);
                    const float difference = light / 2800 * (apart(0) + apart(1) + apart(2));
                    // The difference is capped at 3 and rounded to one of 1024 steps before tanh.
                    // A difference of 1.5 becomes step 512 and leaves about 0.095 of the weight,
                    // the largest one about 0.005.
                    const double step = std::floor(std::min(difference, 3.f) / 3 * 1023 + 0.5);
                    weight *= static_cast<float>(std::tanh(-3 * step / 1023)) + 1;
                }
                // The lower limit applies before the factor: with 0.25 and 0.75 the coarse share
                // lies between 0.1875 and 0.75.
                return Mix(other, own, std::max(weight, least) * factor);
            })));
    }
}
