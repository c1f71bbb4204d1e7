/*
 * Checks sharpening against a slow reference that does the same arithmetic pixel by pixel.
 * PlainSharpen first scales all three channels of a pixel by one ratio taken from the detail
 * picture, then sharpens each channel on its own from the result. The first test wants SharpenZt7
 * to match it exactly for whole and partial areas. As the reference takes its curve from
 * Initialize_ptsSharpenAmountFactor, that comparison cannot judge the curve, so the last test
 * holds it against fixed numbers. The other two cover a shortage of memory and the strength of the
 * effect.
 */
#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>
#include <new>

#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"
#include "tests/Library/lib_PixelProc2/Src/Sharpen/SharpeningCases.h"
#include "tests/kit/Cores.h"
#include "tests/kit/MemoryShortage.h"
#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClass48RGB>;
using Detail = Picture<FPixelClass16SMono>;

// Both steps, pixel by pixel, of the whole picture.
Image PlainSharpen(const Image& image, const Detail& detail, SharpData d) {
    // The next call also sets m_fNoiseLimit and m_fDetailCap in d, so it has to come before limit
    // and cap are read. As d is a copy, the caller's settings stay unchanged.
    double points[15];
    Initialize_ptsSharpenAmountFactor(points, d);
    // Levels at which the 15 points lie: 0 and then each power of two from 2 to 16384, so point 10
    // belongs to level 1024.
    const int32_t indices[] = {0, 2, 4, 8, 16, 32, 64, 128, 256, 512, 1024, 2048, 4096, 8192, 16384};
    const PixAdaptLUT factors(points, indices, 15, 16384);
    const bool reduced = d.m_uiISOReduction >= 2;
    const float gain = reduced ? 1 : d.m_fISOGain, low = d.m_eImageSize == IMAGE_SIZE_LOW ? 0.70710677f : 1;
    // Without reduction the noise limit is divided by the gain: 4000 at a gain of 8 leaves 500.
    const float limit = reduced ? 6000 : d.m_fNoiseLimit / d.m_fISOGain, cap = reduced ? 0.35f : d.m_fDetailCap;
    const auto scale = static_cast<float>(std::sqrt((d.m_dScaleX + d.m_dScaleY) / 2));
    // The slider enters here with reduction alone: a setting of 1 gives 1 + 0.5 = 1.5, times the
    // root of the mean scale.
    const float strength = reduced ? low * (static_cast<float>(1 + 0.5 * d.m_dSharpness) * scale) : low;

    const int cols = image.GetCols(), rows = image.GetRows();
    Image luma(cols, rows), both(cols, rows);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            const FPixelClass48RGB& p = *image.PixelAt(x, y);
            // Detail counts in quarters, so an entry of 4000 stands for a change of 1000.
            const float found = *detail.PixelAt(x, y) * 0.25f;
            const float light = (0.299f * p.r + 0.587f * p.g + 0.114f * p.b) * (reduced ? 3 : 1);
            // The curve is read at about the mean of the channels divided by the gain: three times
            // 3000 at a gain of 2 is looked up at 1485.
            const float factor = factors.At(static_cast<float>(p.r + p.g + p.b) * (0.33f / gain)) * strength;
            float change = std::min(cap * light, std::min(limit, std::abs(found) * factor));
            // Colour pictures that are not composed keep their deepest shadows, up to a lightness
            // of 48, as they are.
            if (!d.m_bComposed && !d.m_bBnW && light <= 48) change = 0;
            // One ratio for all channels keeps their proportions. As change is at most cap *
            // light, the ratio stays within 1 - cap and 1 + cap; the 1.f prevents a division by
            // zero at black.
            const float ratio = 1 + std::copysign(change / std::max(1.f, light), found);
            auto sharpen = [ratio](uint16_t v) {
                const float raised = v * ratio;
                // A channel that would pass 65534 keeps its old value instead of being clipped:
                // 60000 * 1.2 = 72000 stays 60000. An old value of 65535 becomes 65534 then.
                return static_cast<uint16_t>(std::floor((raised > 65534 ? std::min<float>(v, 65534) : raised) + 0.5f));
            };
            *luma.PixelAt(x, y) = FPixelClass48RGB{{sharpen(p.r), sharpen(p.g), sharpen(p.b)}};
        }
    // The second step reads luma and writes both, so that no pixel sees neighbours that are
    // already changed. The copy supplies the border pixels, and the whole result when the colour
    // amount is 0.
    std::copy(luma.begin(), luma.end(), both.begin());
    auto sample = [](const Image& from, int x, int y, int c) -> uint16_t& {
        return reinterpret_cast<uint16_t*>(from.PixelAt(x, y))[c];
    };
    // The outermost rows and columns lack neighbours and are left out; in a picture of 2 by 2
    // nothing remains to be done.
    for (int y = 1; y < rows - 1 && d.m_fColorAmount > 0; ++y)
        for (int x = 1; x < cols - 1; ++x)
            for (int c = 0; c < 3; ++c) {
                float sum = 0;
                // i runs through the 3 by 3 neighbours row by row: 0 is the upper left one, 4 the
                // pixel itself, 8 the lower right one.
                for (int i = 0; i < 9; ++i) sum += sample(luma, x + i % 3 - 1, y + i / 3 - 1, c);
                const float v = sample(luma, x, y, c), difference = v - sum / 9;
                const float dark = 1 - std::floor(std::min(v / d.m_fISOGain, 16383.f) + 0.5f) / 16384;
                // The threshold falls from 400 at black to about 20 at the top; half way, with
                // dark = 0.5, it is 0.0625 * 380 + 20 = 43.75. The grouping of the factors decides
                // the float rounding, which matters as results are compared for equality.
                const float noise = dark * dark * (dark * dark) * 380 + 20;
                const float size = std::max(0.f, std::abs(difference) - noise);
                // What exceeds the threshold is held to 1200 and to a tenth of the value before
                // the amount multiplies it: at v = 5000 and an amount of 1.5 the change is at most
                // 750.
                const float change = std::min({size, 1200.f, 0.1f * v}) * d.m_fColorAmount;
                const float result = v + std::copysign(change, difference);
                sample(both, x, y, c) = static_cast<uint16_t>(std::floor(std::clamp(result, 0.f, 65534.f) + 0.5f));
            }
    return both;
}

}  // namespace

TEST(Sharpen, EqualsThePlainLoopForAnyPartOfThePicture) {
    int index = 0;
    for (const SharpData& settings : SharpeningCases()) {
        ++index;
        for (FSize size : {FSize(45, 37), FSize(9, 40), FSize(2, 2)}) {
            const int cols = size.GetCols(), rows = size.GetRows();
            // Settings at odd places get noise over the full range, those at even places a dark
            // picture up to 600, where the rules for shadows and small values take effect.
            const Image image = Paint<FPixelClass48RGB>(cols, rows, Noise(0, index % 2 ? 65535 : 600));
            const Detail detail = Paint<FPixelClass16SMono>(cols, rows, Noise(-4000, 4000));
            // Worked out once for the whole picture, so a part must come out as if it had been cut
            // from it, with no seams at its edges.
            const Image expected = PlainSharpen(image, detail, settings);
            for (FRect part :
                 {FRect(0, 0, cols, rows), FRect(-3, -2, cols + 5, rows + 1), FRect(cols / 3, 1, cols, rows)})
                OnManyCoresAndOne([&] {
                    const Image target(part.GetCols(), part.GetRows());
                    SharpenZt7(image, detail, settings, part, target);
                    for (int y = 0; y < part.GetRows(); ++y)
                        for (int x = 0; x < part.GetCols(); ++x) {
                            // Places outside the picture must show the nearest edge pixel: with a
                            // left edge of -3, the first three columns repeat column 0.
                            const int atX = std::clamp(x + part.GetLeft(), 0, cols - 1);
                            const int atY = std::clamp(y + part.GetTop(), 0, rows - 1);
                            ASSERT_EQ(FColorInt(*target.PixelAt(x, y)), FColorInt(*expected.PixelAt(atX, atY)))
                                << index << ": " << atX << ' ' << atY;
                        }
                });
        }
    }
}

TEST(Sharpen, NeedsMemoryForItsCurve) {
    const Image image = Paint<FPixelClass48RGB>(9, 9, Noise(0, 65535)), target(9, 9);
    const Detail detail = Paint<FPixelClass16SMono>(9, 9, Noise(-4000, 4000));
    // Comes after the pictures, so that their own memory is not affected. The failed allocation
    // has to reach the caller as std::bad_alloc.
    const MemoryShortage shortage(1, 65536);
    EXPECT_THROW(SharpenZt7(image, detail, SharpData(), FRect(0, 0, 9, 9), target), std::bad_alloc);
}

TEST(Sharpen, AmountsFollowTheSliderAndTheSize) {
    // The first two amounts are default plus slider, 2 + 1 = 3 and 2 - 1 = 1. A slider of 999
    // leaves the default, here 2 times the root of the scale 0.5. Low size multiplies by the root
    // of a half, medium size by its fourth root.
    struct {
        double sharpness, byDefault, scaleX, scaleY;
        EImageSize size;
        double amount;
    } const cases[] = {
        {1, 2, 1, 1, IMAGE_SIZE_HI, 3},
        {-1, 2, 1, 1, IMAGE_SIZE_HI, 1},
        {999, 2, 0.5, 0.5, IMAGE_SIZE_HI, 1.41421356},
        {-1000, 1000, 1, 1, IMAGE_SIZE_HI, 1},
        {0, 1, 1, 1, IMAGE_SIZE_LOW, 0.70710677},
        {0, 1, 1, 1, IMAGE_SIZE_MED, 0.8408964},
    };
    for (const auto& c : cases)
        EXPECT_FLOAT_EQ(ComputeSharpenAmount(c.sharpness, c.byDefault, c.scaleX, c.scaleY, c.size),
                        static_cast<float>(c.amount))
            << c.sharpness << c.size;
    // With false as the last argument the two numbers are multiplied, 2 * 3, not added.
    EXPECT_EQ(ComputeSharpenAmount(2, 3, 1, 1, IMAGE_SIZE_HI, false), 6);

    SharpData settings;
    settings.m_dSharpness = 0.5;
    settings.m_fISOGain = 4;
    // The slider gives 1 + 0.5 = 1.5, which is divided by the gain of 4; with reduction below, the
    // gain no longer counts.
    EXPECT_FLOAT_EQ(ColorSharpenAmount(settings, 1), 0.375f);
    settings.m_uiISOReduction = 2;
    EXPECT_FLOAT_EQ(ColorSharpenAmount(settings, 1), 1.5f);
}

TEST(Sharpen, TheFactorCurveFollowsLevelAndSlider) {
    // Packs the 15 points and the two limits that the call leaves in the settings into one array;
    // the last place stays 0. The slider is set to 0 first, so that each case changes a known
    // state.
    auto curve = [](auto change) {
        SharpData settings;
        settings.m_dSharpness = 0;
        change(settings);
        std::array<double, 18> result{};
        double points[15];
        Initialize_ptsSharpenAmountFactor(points, settings);
        std::copy_n(points, 15, result.begin());
        result[15] = settings.m_fNoiseLimit;
        result[16] = settings.m_fDetailCap;
        return result;
    };
    // A positive slider adds 1.25 per unit to the points, 1.15 becoming 2.4, while -1 halves them
    // to 0.575 and -999 brings them to 0. The Portrait style gives the same points as a slider of
    // -1.
    struct {
        std::array<double, 18> found;
        double dark, middle, last, limit, cap;
    } const cases[] = {
        {curve([](SharpData&) {}), 1.15, 1.4 * 1.15, 0.58, 2000, 0.35},
        {curve([](SharpData& d) { d.m_dSharpness = 1, d.m_fISOGain = 8; }), 2.4, 1.4 * 1.15 + 1.25, 1.83, 4000, 0.35},
        {curve([](SharpData& d) { d.m_dSharpness = -1; }), 0.575, 0.805, 0.29, 2000, 0.35},
        {curve([](SharpData& d) { d.m_dSharpness = -999; }), 0, 0, 0, 2000, 0.35},
        {curve([](SharpData& d) { d.m_bBnW = true, d.m_uiLevel = 6, d.m_dSharpness = 1; }), 3.15, 4.3, 2.85, 2000, 0.2},
        {curve([](SharpData& d) { d.m_usPictureStyle = "Portrait"; }), 0.575, 0.805, 0.29, 2000, 0.35},
        {curve([](SharpData& d) { d.m_uiISOReduction = 2, d.m_uiLevel = 6; }), 1.15, 1.15, 0.5, 2000, 0.35},
    };
    for (const auto& c : cases) {
        // Points 0, 10 and 14 are those of levels 0, 1024 and 16384.
        const double found[] = {c.found[0], c.found[10], c.found[14], c.found[15], c.found[16]};
        const double expected[] = {c.dark, c.middle, c.last, c.limit, c.cap};
        for (int i = 0; i < 5; ++i) EXPECT_NEAR(found[i], expected[i], 1e-4) << (&c - cases) << ' ' << i;
    }
}
