/*
 * Pins down the proposals for painted pictures: flat ones, ramps, coloured squares and odd sizes.
 * Each picture goes through the same pair of display tables together with an exposure already
 * given, and both the five slider values and the colour gains are compared.
 */
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/Earlier/CalculateAutoAdjustSettings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/ColorAdjustmentFunctions/Earlier/CCFilter.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

// A display that shows pixel values up to 4095 as they are, in steps of 16.
struct Tables {
    std::vector<short> forward, inverse;
    Tables() : forward(65536), inverse(65536) {
        // Entries from 0xF000 on stay 0; as signed 16-bit numbers these indices are -4096 to -1.
        // Those from 4095 to 0xEFFF all hold 4095.
        for (int i = 0; i < 0xF000; ++i) {
            forward[static_cast<size_t>(i)] = inverse[static_cast<size_t>(i)] = static_cast<short>(std::min(i, 4095));
        }
    }
};

// Squares of 20 x 20 pixels, each with one strong channel that changes from square to square: red
// at (0, 0), green at (20, 0), blue at (20, 20).
double Patches(int x, int y, int channel) { return (x / 20 + y / 20) % 3 == channel ? 3000 : 200; }

}  // namespace

TEST(CalculateAutoAdjustSettings, ProposalsForKnownPictures) {
    Tables tables;
    // The last picture, 31 columns wide, gets zeros throughout despite its given exposure of 1,
    // while 43 x 47 pixels are enough for proposals.
    const struct {
        Picture<FPixelClass48SRGB> image;
        double givenExposure;
        double exposure, contrast, shadow, highlight, saturation;
        FColorInt filter;
    } cases[] = {
        {Paint<FPixelClass48SRGB>(200, 150, Flat{0}), -2, 1.5, 0.6, 1.5, 1.5, 0.7, {0, 1, 2}},
        {Paint<FPixelClass48SRGB>(200, 150, Flat{1960}), 0, 0, 1.4, -0.3, 1.5, 0.7, {0, 1, 2}},
        {Paint<FPixelClass48SRGB>(200, 150, Ramp{0, 10, 8}), 0, 0.5, 0.1, 0.3, 0.6, 0.7, {0, 1, 2}},
        {Paint<FPixelClass48SRGB>(200, 150, Ramp{618, 3, 1}), 0, 0.8, 0.9, 0.3, 1.5, 0.7, {0, 1, 2}},
        {Paint<FPixelClass48SRGB>(200, 150, Ramp{2400, 3, 2, -1100}), 0.5, 0.1, 1.3, -0.2, 1.5, 0.5, {28, 19, 0}},
        {Paint<FPixelClass48SRGB>(200, 150, Patches), 0, 0.7, 0.5, 0, 1.4, -0.5, {0, 0, 1}},
        {Paint<FPixelClass48SRGB>(43, 47, Ramp{800, 20, 30, 300}), 0, -0.1, 1.2, -0.4, 1.5, 0.7, {0, 4, 7}},
        {Paint<FPixelClass48SRGB>(31, 150, Flat{100}), 1, 0, 0, 0, 0, 0, {0, 0, 0}},
    };
    for (const auto& c : cases) {
        FColorFloat gains;
        const AutoAdjustValues v = CalculateAutoAdjustSettings(c.image, {tables.forward.data(), 65536},
                                                               {tables.inverse.data(), 65536}, c.givenExposure, gains);
        const double expected[] = {c.exposure, c.contrast, c.shadow, c.highlight, c.saturation};
        const double proposed[] = {v.m_dExposure, v.m_dContrast, v.m_dShadow, v.m_dHighlight, v.m_dSaturation};
        // The proposals are whole tenths, so the tolerance only allows for the floating-point form
        // of such numbers.
        for (int i = 0; i < 5; ++i) EXPECT_NEAR(proposed[i], expected[i], 1e-9) << (&c - cases) << ' ' << i;
        // The expected filter is converted to gains first, as the function answers in gains.
        EXPECT_EQ(gains, CMYFilterToRGBGains(c.filter)) << (&c - cases);
    }
}
