#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/BilateralFilters.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "tests/Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/PlainBilateral.h"

namespace {

FColorFloat32 First(const Color8& c) { return {c.r[0], c.g[0], c.b[0]}; }

struct Case {
    int cols, rows;
    BFData settings;
};
const Case kCases[] = {{37, 21, {11, false, 0.5f, 0.3f}},
                       {41, 33, {31, false, 1.5f, 0.75f}},
                       {23, 70, {31, true, 0.1f, 0.3f}},
                       {5, 3, {15, false, 4, 0}}};

}  // namespace

TEST(BilateralFilter, ComesToTheSameBitsAsPixelByPixel) {
    const SensorNoise noise{FPixelProc2::kChromaNoise * 4.0, 32};
    const double frameRatio[15] = {1, 4};
    float frameKeys[15] = {1, 4};
    std::fill(frameKeys + 2, frameKeys + 15, std::numeric_limits<float>::max());
    const std::vector<double> taper(65536, 0.5);
    const PresentFrames frames = CalculateVarCurrent({frameKeys, frameRatio, taper.data(), taper.data()});
    for (const auto& [cols, rows, settings] : kCases) {
        SCOPED_TRACE(settings.m_iWindow);
        const ColorPicture source = Scene(cols, rows);
        ColorPicture result(cols, rows);

        BilateralFilterRGBZt7(result, source, noise, settings);
        EXPECT_TRUE(Same(result, ByPixel(cols, rows, [&](int x, int y) {
                             FColorFloat32 variance =
                                 First(noise.Estimate_Noise_Variance(AllColor8(*source.PixelAt(x, y))));
                             return PlainBilateral(source, x, y, variance, settings, false, false);
                         })));

        BilateralFilterRGBZt7(result, source, FPixelProc2::kComposedNoise, frames, settings);
        EXPECT_TRUE(Same(result, ByPixel(cols, rows, [&](int x, int y) {
                             FColorFloat32 color = *source.PixelAt(x, y);
                             color = {std::max(0.f, color.r), std::max(0.f, color.g), std::max(0.f, color.b)};
                             return PlainBilateral(source, x, y,
                                                   CalculateNoiseVar(color, FPixelProc2::kComposedNoise, frames),
                                                   settings, false, false);
                         })));
    }
}

TEST(BilateralFilter, AfterThePrefilterMixesTheNoiseOfMarkedPixelsAndUndoesTheGains) {
    const SensorNoise noise{FPixelProc2::kChromaNoise * 4.0, 32};
    for (const auto& [cols, rows, settings] : kCases) {
        const ColorPicture guide = Scene(cols, rows);
        const auto marks = Paint<FPixelClass8Mono>(cols, rows, Noise(0, 2));
        ColorPicture result(cols, rows);
        BilateralFilterRGBZt7UVPrefilter(result, guide, marks, noise, {1.5f, 1, 1.25f}, settings);
        EXPECT_TRUE(Same(result, ByPixel(cols, rows, [&](int x, int y) {
                             FColorFloat32 v = First(noise.Estimate_Noise_Variance(AllColor8(*guide.PixelAt(x, y))));
                             auto mix = [v](double r, double g, double b) {
                                 return static_cast<float>(r * v.r + g * v.g + b * v.b);
                             };
                             if (*marks.PixelAt(x, y) == 1)
                                 v = {mix(0.1440004023245225, 0.3828545816329895, 0.014439858093753227),
                                      mix(0.10394208867656735, 0.35594662117735154, 0.01666031421879885),
                                      mix(0.09933340423738898, 0.3828538306536156, 0.10021776990222239)};
                             Rgb color = PlainBilateral(guide, x, y, v, settings, true, true);
                             return Rgb{{color.r / 1.5f, color.g, color.b / 1.25f}};
                         })));
    }
}

TEST(BilateralFilter, ForPreviewsKnowsGainsThatWereApplied) {
    const SensorNoise noise{FPixelProc2::kChromaNoise * 4.0, 32};
    for (const auto& [cols, rows, settings] : kCases) {
        const ColorPicture source = Scene(cols, rows);
        const auto gains = Paint<FPixelClassFlt32Mono>(cols, rows, Noise(0.5, 2));
        ColorPicture result(cols, rows);
        BilateralFilterRGBZt7Preview(result, source, noise, &gains, nullptr, settings);
        EXPECT_TRUE(Same(
            result, ByPixel(cols, rows, [&](int x, int y) {
                const float undo = 1 / *gains.PixelAt(x, y);
                const FColorFloat32 color = *source.PixelAt(x, y);
                auto raw = [undo](float v) { return std::max(v, 0.f) * undo; };
                const FColorFloat32 v =
                    First(noise.Estimate_Noise_Variance(AllColor8({raw(color.r), raw(color.g), raw(color.b)})));
                const float square = undo * undo;
                return PlainBilateral(source, x, y, {v.r / square, v.g / square, v.b / square}, settings, true, false);
            })));
    }
}

TEST(BilateralFilter, StopsWhenCancelled) {
    const ColorPicture source = Scene(20, 20);
    ColorPicture result(20, 20);
    std::atomic<bool> cancel = true;
    BFData settings;
    settings.m_pCancel = &cancel;
    BilateralFilterRGBZt7(result, source, {FPixelProc2::kChromaNoise, 32}, settings);
    EXPECT_TRUE(Same(result, ColorPicture(20, 20)));
}
