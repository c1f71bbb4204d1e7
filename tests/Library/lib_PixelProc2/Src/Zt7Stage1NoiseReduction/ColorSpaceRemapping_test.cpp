/*
 * Checks CSR on flat colours with a known outcome and on noise whose gains were divided out.
 * Fitting finds a colour that CSR should leave nearly alone, and the first test moves away from it
 * by a little or a lot. The second test runs CSR with and without a gain map and expects the same
 * picture once the gains are multiplied back.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/ColorSpaceRemapping.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Colors.h"
#include "tests/kit/FrameSeries.h"

// A colour in which a relation of green to red and one of red to green both hold.
static FColorFloat32 Fitting(float blue) {
    // Puts each relation into the other until both hold, which ends near a red of 0.70 and a green
    // of 0.84 for a blue of 1. Close to the end a round takes off only about a twentieth of the
    // error, so far fewer rounds would stop too early.
    double red = 1, green = 0;
    for (int i = 0; i < 200; ++i) {
        green = (-0.0886f * red + 0.6411f) * red + 0.4315f;
        red = (1.172f * green - 0.1164f) * green - 0.0234f;
    }
    return {static_cast<float>(red * blue), static_cast<float>(green * blue), blue};
}

TEST(ColorSpaceRemapping, PullsNoiseTowardsTheRelationsOfTheLayers) {
    const FColorFloat32 fitting = Fitting(3000);
    const FColorFloat gains = {1.5, 1, 1.25};
    // CSR is given the gains separately, so the colour has to fit only after they are applied.
    const FColorFloat32 source = fitting / FColorFloat32(gains);
    struct {
        const char* what;
        FColorFloat32 color;
        FColorFloat gains;
        // A red range of 0 to 1e9 leaves red open. Of 20 too much in green at least 14 must go,
        // while three times the green is too far off to be noise and has to stay. With a red gain
        // of 0, the colour that fits without any gains is expected to stay.
        float green[2], red[2];  // where they end, between two values
    } cases[] = {
        {"fits", source, gains, {source.g * 0.9999f, source.g * 1.0001f}, {source.r * 0.9999f, source.r * 1.0001f}},
        {"a little noise", {source.r, source.g + 20, source.b}, gains, {source.g - 1, source.g + 6}, {0, 1e9f}},
        {"far off", {source.r, source.g * 3, source.b}, gains, {source.g * 2.99f, source.g * 3.01f}, {0, 1e9f}},
        {"a black channel", {0, 70, 50}, gains, {70, 70}, {0, 0}},
        {"useless gains", fitting, {0, 1, 1}, {fitting.g * 0.9999f, fitting.g * 1.0001f}, {0, 1e9f}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ColorPicture picture = Paint<Rgb>(11, 9, [&](int, int, int i) {
            return i == 0 ? c.color.r : i == 1 ? c.color.g : c.color.b;
        });
        ColorPicture result(11, 9);
        CSR(result, picture, c.gains, FPixelProc2::kChromaNoise, nullptr);
        for (const Rgb& pixel : result) {
            EXPECT_GE(pixel.g, c.green[0]);
            EXPECT_LE(pixel.g, c.green[1]);
            EXPECT_GE(pixel.r, c.red[0]);
            EXPECT_LE(pixel.r, c.red[1]);
            EXPECT_EQ(pixel.b, c.color.b);
        }
    }
}

TEST(ColorSpaceRemapping, KnowsGainsThatWereTakenOut) {
    const ColorPicture picture = Paint<Rgb>(21, 13, Noise(50, 4000));
    // The gains are 8, 4, 2 and 1. Powers of two divide and multiply floats without rounding,
    // which is what allows comparing bits below.
    const auto gains =
        Paint<FPixelClassFlt32Mono>(21, 13, [](int x, int y, int) { return (x < 10 ? 4 : 1) * (y < 6 ? 2 : 1); });
    const auto divided = ByPixel(21, 13, [&](int x, int y) {
        const Rgb p = *picture.PixelAt(x, y);
        const float gain = *gains.PixelAt(x, y);
        return Rgb{{p.r / gain, p.g / gain, p.b / gain}};
    });
    const FrameSeries series;  // the gains count, not the frames
    const PresentFrames frames = CalculateVarCurrent(series.Get());
    ColorPicture expected(21, 13), result(21, 13);
    CSR(expected, picture, {1.5, 1, 1.25}, FPixelProc2::kChromaNoise, nullptr);
    CSR(result, divided, {1.5, 1, 1.25}, FPixelProc2::kChromaNoise, &frames, &gains);
    const auto multiplied = ByPixel(21, 13, [&](int x, int y) {
        // This covers columns 8 to 11 and rows 4 to 7, where a window reaching two pixels out
        // meets more than one gain. There the expected pixel stands in for the result, so these
        // places aren't compared.
        const bool severalGains = std::abs(x - 9.5) < 2 || std::abs(y - 5.5) < 2;  // in the window around the pixel
        const Rgb p = *result.PixelAt(x, y);
        const float gain = *gains.PixelAt(x, y);
        return severalGains ? *expected.PixelAt(x, y) : Rgb{{p.r * gain, p.g * gain, p.b * gain}};
    });
    EXPECT_TRUE(Same(multiplied, expected));
    // Without this, a CSR that merely copied its source would pass.
    EXPECT_FALSE(Same(result, picture));
}
