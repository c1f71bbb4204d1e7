/*
 * Holds the bilateral filters to the exact bits of PlainBilateral, which is run for one pixel at a
 * time. The tests differ in where the noise of a pixel comes from: its colour, the frames of a
 * composition, marks, gains or a factor for brightness. Each writes that rule down as a small
 * function, hands it to Plain and compares the pictures with Same. A last test checks that a
 * cancelled filter writes nothing.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/BilateralFilters.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/PlainBilateral.h"

namespace {

// The estimates passed in here were made for a single colour, so the first entry of each channel
// is all that is needed.
FColorFloat32 First(const Color8& c) { return {c.r[0], c.g[0], c.b[0]}; }

// The whole picture; `varianceAt(color, x, y)` is the noise of a pixel.
template <class VarianceAt>
ColorPicture Plain(const ColorPicture& source, const BFData& settings, bool shrinksUp, bool shrinksDown,
                   const VarianceAt& varianceAt) {
    // The two flags tell the filters apart: BilateralFilterRGBZt7 is compared with both off, the
    // Preview with only shrinksUp, and the UVPrefilter with both on.
    return ByPixel(source.GetCols(), source.GetRows(), [&](int x, int y) {
        return PlainBilateral(source, x, y, varianceAt(*source.PixelAt(x, y), x, y), settings, shrinksUp, shrinksDown);
    });
}

struct Case {
    int cols, rows;
    BFData settings;
};
// No width is a multiple of 4 or 8, so a filter that takes pixels in groups has to deal with a
// remainder. The last picture is smaller than its window of 15 in both directions, so its windows
// reach over the edges everywhere.
const Case kCases[] = {{37, 21, {11, false, 0.5f, 0.3f}},
                       {41, 33, {31, false, 1.5f, 0.75f}},
                       {23, 70, {31, true, 0.1f, 0.3f}},
                       {5, 3, {15, false, 4, 0}}};
const SensorNoise kNoise{FPixelProc2::kChromaNoise * 4.0, 32};

}  // namespace

TEST(BilateralFilter, ComesToTheSameBitsAsPixelByPixel) {
    // Two frames are given. The remaining ratios are 0, and the remaining keys are set to the
    // largest float below.
    const double frameRatio[15] = {1, 4};
    float frameKeys[15] = {1, 4};
    std::fill(frameKeys + 2, frameKeys + 15, std::numeric_limits<float>::max());
    const std::vector<double> taper(65536, 0.5);
    const PresentFrames frames = CalculateVarCurrent({frameKeys, frameRatio, taper.data(), taper.data()});
    const PixAdaptLUT factors = MakeComposedNoiseAdaptLUT();  // these don't count for compositions
    for (const Case& c : kCases) {
        SCOPED_TRACE(c.settings.m_iWindow);
        const ColorPicture source = Scene(c.cols, c.rows);
        ColorPicture result(c.cols, c.rows);

        BilateralFilterRGBZt7(result, source, kNoise, c.settings);
        EXPECT_TRUE(Same(result, Plain(source, c.settings, false, false, [](const FColorFloat32& color, int, int) {
                             return First(kNoise.Estimate_Noise_Variance(AllColor8(color)));
                         })));

        auto composed = [&](const FColorFloat32& color, int, int) {
            // Scene goes down to 30 - 40 = -10, so negative channels do occur, and they have to
            // count as black for the noise.
            const FColorFloat32 level(std::max(0.f, color.r), std::max(0.f, color.g), std::max(0.f, color.b));
            return CalculateNoiseVar(level, FPixelProc2::kComposedNoise, frames);
        };
        BFData settings = c.settings;
        settings.m_pNoiseAdaptLUT = &factors;
        BilateralFilterRGBZt7(result, source, FPixelProc2::kComposedNoise, frames, settings);
        EXPECT_TRUE(Same(result, Plain(source, settings, false, false, composed)));
        // Takes the same frames as a pointer instead of a reference; the expected picture differs
        // only in shrinksUp.
        BilateralFilterRGBZt7Preview(result, source, {FPixelProc2::kComposedNoise, 32}, nullptr, &frames, settings);
        EXPECT_TRUE(Same(result, Plain(source, settings, true, false, composed)));
    }
}

TEST(BilateralFilter, AfterThePrefilterMixesTheNoiseOfMarkedPixelsAndUndoesTheGains) {
    for (const Case& c : kCases) {
        const ColorPicture guide = Scene(c.cols, c.rows);
        const auto marks = Paint<FPixelClass8Mono>(c.cols, c.rows, Noise(0, 2));
        ColorPicture result(c.cols, c.rows);
        BilateralFilterRGBZt7UVPrefilter(result, guide, marks, kNoise, {1.5f, 1, 1.25f}, c.settings);
        ColorPicture expected = Plain(guide, c.settings, true, true, [&](const FColorFloat32& color, int x, int y) {
            const FColorFloat32 v = First(kNoise.Estimate_Noise_Variance(AllColor8(color)));
            auto mix = [v](double r, double g, double b) { return static_cast<float>(r * v.r + g * v.g + b * v.b); };
            // Only a mark of exactly 1 mixes the channels. Variances of 100 in all three would
            // become about 54.1, 47.7 and 58.2.
            if (*marks.PixelAt(x, y) != 1) return v;
            return FColorFloat32(mix(0.1440004023245225, 0.3828545816329895, 0.014439858093753227),
                                 mix(0.10394208867656735, 0.35594662117735154, 0.01666031421879885),
                                 mix(0.09933340423738898, 0.3828538306536156, 0.10021776990222239));
        });
        // The gains are taken out after filtering, so the noise above is that of the guide as it
        // was given. This divides because multiplying by a rounded 1 / 1.5 could end in other
        // bits, and Same would notice. Green has a gain of 1.
        for (Rgb& pixel : expected) pixel.r /= 1.5f, pixel.b /= 1.25f;
        EXPECT_TRUE(Same(result, expected));
    }
}

TEST(BilateralFilter, KnowsGainsThatWereApplied) {
    for (const Case& c : kCases) {
        const ColorPicture source = Scene(c.cols, c.rows);
        // Some pixels have no gain that can be undone.
        const auto gains = Paint<FPixelClassFlt32Mono>(
            c.cols, c.rows, [noise = Noise(0.5, 2)](int x, int, int) mutable { return x % 5 < 2 ? -x % 5 : noise(); });
        auto varianceAt = [&](const FColorFloat32& color, int x, int y) {
            // The noise is estimated for the colour before its gain and then scaled by the square
            // of the gain. With a gain of 2, a value of 1000 is looked up as 500, and the variance
            // found is divided by 0.25. Gains of 0 or less count as 1.
            const float gain = *gains.PixelAt(x, y), undo = gain > 0 ? 1 / gain : 1, square = undo * undo;
            auto raw = [undo](float v) { return std::max(v, 0.f) * undo; };
            return First(kNoise.Estimate_Noise_Variance(AllColor8({raw(color.r), raw(color.g), raw(color.b)}))) /
                   FColorFloat32(square);
        };
        ColorPicture result(c.cols, c.rows);
        BFData settings = c.settings;
        const PixAdaptLUT factors = MakeComposedNoiseAdaptLUT();  // with gains they don't count
        settings.m_pNoiseAdaptLUT = &factors;
        BilateralFilterRGBZt7Preview(result, source, kNoise, &gains, nullptr, settings);
        EXPECT_TRUE(Same(result, Plain(source, settings, true, false, varianceAt)));

        // Set only now, so that the Preview above had the gains from its argument, while this
        // filter finds them in the settings. Both must follow the same rule for the noise.
        settings.m_pGainMap = &gains;
        BilateralFilterRGBZt7(result, source, kNoise, settings);
        EXPECT_TRUE(Same(result, Plain(source, settings, false, false, varianceAt)));
    }
}

TEST(BilateralFilter, AllSmoothByBrightnessAndOneSkipsColumns) {
    constexpr int32_t kLevels[] = {0, 512, 2048};
    constexpr double kFactors[] = {1, 0.5, 0};
    const PixAdaptLUT factors(kFactors, kLevels, 3, 2048);
    // Dividing by the factor means that 0.5 doubles the variance and so smooths more.
    auto varianceAt = [&](const FColorFloat32& color, int, int) {
        return First(kNoise.Estimate_Noise_Variance(AllColor8(color))) / FColorFloat32(factors.At(color));
    };
    for (const Case& c : kCases) {
        SCOPED_TRACE(c.settings.m_iWindow);
        const ColorPicture source = Scene(c.cols, c.rows);
        BFData settings = c.settings;
        settings.m_bSkipColumns = true;
        settings.m_pNoiseAdaptLUT = &factors;
        ColorPicture result(c.cols, c.rows);
        BilateralFilterRGBZt7(result, source, kNoise, settings);
        EXPECT_TRUE(Same(result, Plain(source, settings, false, false, varianceAt)));

        // Serves for the expected pictures only. The next two filters are still told to skip
        // columns, but have to come out as if they hadn't been.
        BFData allColumns = settings;
        allColumns.m_bSkipColumns = false;
        BilateralFilterRGBZt7Preview(result, source, kNoise, nullptr, nullptr, settings);
        EXPECT_TRUE(Same(result, Plain(source, allColumns, true, false, varianceAt)));
        // No pixel is expected to count as marked in a new mask, and gains of 1 leave nothing to
        // undo, so Plain needs no further step here.
        BilateralFilterRGBZt7UVPrefilter(result, source, Picture<FPixelClass8Mono>(c.cols, c.rows), kNoise, {1, 1, 1},
                                         settings);
        EXPECT_TRUE(Same(result, Plain(source, allColumns, true, true, varianceAt)));
    }
}

TEST(BilateralFilter, StopsWhenCancelled) {
    const ColorPicture source = Scene(20, 20);
    ColorPicture result(20, 20);
    // Set before the filter starts, so the result has to stay just as a new picture is, without a
    // single row written.
    std::atomic<bool> cancel = true;
    BFData settings;
    settings.m_pCancel = &cancel;
    BilateralFilterRGBZt7(result, source, {FPixelProc2::kChromaNoise, 32}, settings);
    EXPECT_TRUE(Same(result, ColorPicture(20, 20)));
}
