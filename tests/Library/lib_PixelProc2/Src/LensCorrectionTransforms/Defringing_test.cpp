/*
 * Checks Defringing on noise against a slow model that works one pixel at a time, then checks that
 * colours away from the fringe hues come through bit for bit. The model turns a pixel into hue,
 * saturation and value, lowers the saturation near two hues and turns it back. Its result is a
 * float, so the comparison allows a small tolerance.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/Defringing.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "Library/lib_PixelProc2/Src/Color/HsvConversion.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

// By way of hue, saturation and value.
FColorFloat32 PlainDefringe(const FPixelClass48RGB& pixel, const DefringeData& green, const DefringeData& magenta) {
    FColorFloat32 hsv =
        RGB2HSV({static_cast<float>(pixel.r), static_cast<float>(pixel.g), static_cast<float>(pixel.b)});
    auto weight = [&](const DefringeData& data, double hue, double width) {
        // More fuzziness makes the fade reach farther: at a width of 0.2 a fuzziness of 0.5 gives
        // (0.75 + 0.25) * 0.2 = 0.2, while 9 would give 2.75 and is cut to 0.99.
        const double reach = std::min(0.99, (1.5 * data.fuzziness + 0.25) * width);
        // Hue runs in a circle of length 1, so 0.95 and 0.05 lie 0.1 apart, not 0.9.
        double distance = std::fmod(std::abs(hsv.r - hue), 1);
        distance = std::min(distance, 1 - distance);
        return data.enable * std::max(1 - distance / reach, 0.0) * std::clamp(data.saturation, 0.0, 1.0);
    };
    // The stronger of the two weights counts, not their sum. Magenta's hue is given half a turn
    // off: 0.35 means 0.85.
    hsv.g *= static_cast<float>(1 - std::max(weight(green, green.hue, 0.2), weight(magenta, magenta.hue + 0.5, 0.15)));
    return HSV2RGB(hsv);
}

}  // namespace

TEST(Defringing, TakesColourNearTheHuesOfFringes) {
    const DefringeData off, green = {1, 0.33, 0.8, 0.5}, magenta = {1, 0.35, 1.7, 0}, wrapping = {1, 0.49, 0.5, 1},
                            wide = {1, 0.1, 1, 9};
    struct {
        DefringeData green, magenta;
    } const cases[] = {{green, off}, {off, magenta}, {green, magenta}, {off, wrapping}, {wide, off}};
    const auto image = Paint<FPixelClass48RGB>(301, 17, Noise(0, 65535));
    for (const auto& c : cases) {
        Picture<FPixelClass48RGB> output(301, 17);
        Defringing(output, image, c.green, c.magenta);
        for (size_t i = 0; i < image.Count(); ++i) {
            const FColorFloat32 wanted = PlainDefringe(image.begin()[i], c.green, c.magenta);
            const FPixelClass48RGB& got = output.begin()[i];
            ASSERT_NEAR(got.r, wanted.r, 1.1) << (&c - cases) << ": " << i;
            ASSERT_NEAR(got.g, wanted.g, 1.1) << (&c - cases) << ": " << i;
            ASSERT_NEAR(got.b, wanted.b, 1.1) << (&c - cases) << ": " << i;
        }
    }
}

TEST(Defringing, OtherHuesStayExactly) {
    auto image = Paint<FPixelClass48RGB>(64, 3, Ramp(100, 700, 9000, -3000));  // reds
    const auto before = Paint<FPixelClass48RGB>(64, 3, Ramp(100, 700, 9000, -3000));
    // The picture is source and target at once, so this covers work in place too.
    Defringing(image, image, {1, 1 / 3.0, 1, 0}, {0, 0, 1, 0});
    for (size_t i = 0; i < image.Count(); ++i)
        ASSERT_EQ(FColorInt(image.begin()[i]), FColorInt(before.begin()[i])) << i;
}
