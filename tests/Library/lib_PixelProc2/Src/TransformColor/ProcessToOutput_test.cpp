/*
 * Renders painted noise with ProcessToOutput and ProcessToOutputDRX and compares the result, pixel
 * by pixel, with a reference. Integer pictures go against PlainTransform, which also gathers the
 * sums that the 128 histogram bars are checked with; pictures of floats go against arithmetic
 * written out in the test. Both sides read the same tables and matrices, so a difference points to
 * the arithmetic. The last tests look at the edges: levels without a usable range, an output type
 * that is refused, and histograms of very large and very small pictures.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/ProcessToOutput.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/TransformColor/OutputFrames.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/Library/lib_PixelProc2/Src/TransformColor/PlainTransform.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;
using namespace plain;

namespace {

// Renders noise both ways and compares every pixel and the histogram.
template <class Pixel>
void CompareWithPlainTransform(const OutputSettings& settings, const ComposedLevels* levels, bool channelsDiffer,
                               bool withRetinex) {
    constexpr int kWhite = Pixel::Type() == FPixmap::RGB48 ? 65535 : 255, kCols = 613, kRows = 9;
    const auto image = Paint<FPixelClass48RGB>(kCols, kRows, Noise(0, 20000));
    const auto retinex = Paint<FPixelClass16SMono>(kCols, kRows, Noise(-9000, 9000));
    const Tables tables(channelsDiffer, kWhite);
    const OutputTables views = tables.Get();
    const OutputMatrices matrices = GetOutputMatrices(0.6, 2, 3, levels != nullptr);
    Picture<Pixel> output(kCols, kRows);
    uint8_t bars[128];
    if (levels)
        ProcessToOutputDRX(image, withRetinex ? &retinex : nullptr, views, matrices, settings, *levels, output, bars);
    else
        ProcessToOutput(image, withRetinex ? &retinex : nullptr, views, matrices, settings, output, bars);

    // Calling this object for a pixel also adds to its sums, so the loop must have visited the
    // whole picture before the bars can be checked.
    PlainTransform plain{views, matrices, settings, levels, kWhite};
    const int tolerance = levels ? 2 : 0;  // logarithms of another precision
    for (int y = 0; y < kRows; ++y)
        for (int x = 0; x < kCols; ++x) {
            const int16_t map = *retinex.PixelAt(x, y);
            const FColorInt wanted = plain(*image.PixelAt(x, y), withRetinex ? &map : nullptr);
            const Pixel got = *output.PixelAt(x, y);
            ASSERT_NEAR(got.r, wanted.r, tolerance) << x << ", " << y;
            ASSERT_NEAR(got.g, wanted.g, tolerance) << x << ", " << y;
            ASSERT_NEAR(got.b, wanted.b, tolerance) << x << ", " << y;
            if constexpr (Pixel::Type() == FPixmap::ARGB32) {
                ASSERT_EQ(got.a, 255);
            }
        }
    const int64_t samples = kCols * kRows * 3, tallest = *std::max_element(plain.sums.begin(), plain.sums.end());
    // The count that fills a bar is the tallest sum, held between 1/32 and 1/16 of the samples,
    // here 517 and 1034 of 16551. With a tallest sum of 800, a sum of 300 gives 300 * 128 / 800 =
    // 48.
    const int64_t full = std::max(samples / 32, std::min(samples / 16, tallest));
    for (size_t i = 0; i < 128; ++i)
        ASSERT_NEAR(bars[i], std::min(std::ceil(double(plain.sums[i]) * 128 / double(full)), 128.0), tolerance) << i;
}

// A picture of floats. Its tone curves rise up to the last sample, and those of green and blue go beyond the white of
// the red one; so do strong colours behind the matrix.
template <class Pixel>
void CompareFloatsWithPlainTransform(bool withRetinex) {
    constexpr int kWhite = Pixel::Type() == FPixmap::RGB48 ? 65535 : 255, kCols = 613, kRows = 9;
    const auto image = Paint<FPixelClassFlt32RGB>(kCols, kRows, Noise(-2000, 70000));
    const auto retinex = Paint<FPixelClass16SMono>(kCols, kRows, Noise(-9000, 9000));
    Tables tables(true, kWhite);
    // Red has the first 65536 entries, so the test on i splits it from green and blue: 50000 on
    // the editor's curve becomes 30000 in red and 40000 in the others.
    for (size_t i = 0; i < tables.tone.size(); ++i)
        tables.tone[i] = static_cast<uint16_t>(tables.editor[i] * (i < 65536 ? 3 : 4) / 5);
    std::vector<uint16_t> ungamma(65536);
    // A curve from 0 to 65534 that sags in the middle: 32768 gives 24576. The product outgrows 32
    // bits, so it relies on a 64-bit size_t.
    for (size_t i = 0; i < 65536; ++i) ungamma[i] = static_cast<uint16_t>(i * (i + 65536) / 131072);
    const OutputTables views = {tables.tone.data(), tables.editor.data(), tables.retinex.data(), tables.gamma.data(),
                                ungamma.data()};
    const OutputMatrices matrices = GetOutputMatrices(2, 2, 3, false);
    Picture<Pixel> output(kCols, kRows);
    ProcessToOutput(image, withRetinex ? &retinex : nullptr, views, matrices, FColorFloat(1.3, 1, 0.7), output);

    const double gains[] = {1.3, 1, 0.7};
    const int most = tables.tone[65535];
    for (size_t i = 0; i < output.Count(); ++i) {
        int v[3], wanted[3];
        for (int c = 0; c < 3; ++c) {
            // One cut behind the gain would not do the same: a gain of 0.7 could pull an overshoot
            // back into range before it is cut.
            v[c] = Cut(Cut((&image.begin()[i].r)[c]) * gains[c]);
            // The map value selects a factor in 256ths: 384 turns 1000 into 1500, and 256 leaves a
            // sample as it is. The result stops at 32766.
            if (withRetinex)
                v[c] = std::min(v[c] * views.m_Retinex[static_cast<uint32_t>(retinex.begin()[i].v)] >> 8, 32766);
            v[c] = ungamma[static_cast<size_t>(std::min<int>(views.m_Tone.GetChannel(c)[v[c]], most))];
        }
        for (int c = 0; c < 3; ++c) {
            // The matrix works in 4096ths, and 2048 rounds to the nearest: 0.5 times 3 is 2048 +
            // 2048 * 3 = 8192, and 8192 >> 12 is 2. Negative sums become 0 in the clamp before
            // they index the gamma table.
            int sum = 2048;
            for (int k = 0; k < 3; ++k) sum += CutHalfUp(matrices.m_mtxOutput.m[3 * c + k] * 4096) * v[k];
            wanted[c] = std::min<int>(tables.gamma[static_cast<size_t>(std::clamp(sum >> 12, 0, most))], kWhite);
        }
        const Pixel got = output.begin()[i];
        ASSERT_EQ(FColorInt(got.r, got.g, got.b), FColorInt(wanted[0], wanted[1], wanted[2])) << i;
    }
}

OutputSettings Monochrome(bool grain) { return {{1, -0.1, 0.2}, true, grain}; }

}  // namespace

TEST(ProcessToOutput, EqualsThePlainTransform) {
    CompareWithPlainTransform<FPixelClass24RGB>({}, nullptr, false, true);
    CompareWithPlainTransform<FPixelClass48RGB>({{1.3, 1, 0.7}, false, false}, nullptr, true, true);
    CompareWithPlainTransform<FPixelClass32ARGB>({}, nullptr, true, false);
    for (bool grain : {false, true}) {
        CompareWithPlainTransform<FPixelClass24RGB>(Monochrome(grain), nullptr, false, true);
        CompareWithPlainTransform<FPixelClass48RGB>(Monochrome(grain), nullptr, false, false);
    }
}

TEST(ProcessToOutput, ComposedPicturesEqualThePlainTransform) {
    const ComposedLevels levels = {100, 12000};
    CompareWithPlainTransform<FPixelClass48RGB>({{1.3, 1, 0.7}, false, false}, &levels, false, true);
    CompareWithPlainTransform<FPixelClass48RGB>({}, &levels, true, false);
    CompareWithPlainTransform<FPixelClass24RGB>(Monochrome(true), &levels, false, true);
}

TEST(ProcessToOutput, UselessLevelsOfACompositionLeaveItsScale) {
    const auto image = Paint<FPixelClass48RGB>(50, 9, Noise(0, 20000));
    const Tables tables(false, 65535);
    auto render = [&](const ComposedLevels& levels) {
        Picture<FPixelClass48RGB> output(50, 9);
        ProcessToOutputDRX(image, nullptr, tables.Get(), GetOutputMatrices(0, 2, 2, true), {}, levels, output, nullptr);
        return std::vector<FColorInt>(output.begin(), output.end());
    };
    // A high level equal to the low one, below it, or as far off as 70000 gives no range to scale
    // by; the picture must then equal one with a range of 16384 above the low level.
    for (double high : {100.0, 50.0, 70000.0}) EXPECT_EQ(render({100, high}), render({100, 100 + 16384})) << high;
}

TEST(ProcessToOutput, PicturesOfFloatsEqualThePlainTransform) {
    CompareFloatsWithPlainTransform<FPixelClass48RGB>(true);
    CompareFloatsWithPlainTransform<FPixelClass24RGB>(false);
    CompareFloatsWithPlainTransform<FPixelClass32ARGB>(true);
}

TEST(ProcessToOutput, AnUnknownOutputIsRefused) {
    const auto image = Paint<FPixelClass48RGB>(3, 2, Flat{100});
    const Tables tables(false, 255);
    Picture<FPixelClassFlt32RGB> output(3, 2);
    EXPECT_THROW(ProcessToOutput(image, nullptr, tables.Get(), GetOutputMatrices(0, 2, 2, false), {}, output, nullptr),
                 FExceptionPixelProc2);
}

TEST(ProcessToOutput, HistogramsOfAnySize) {
    // With 6400 samples the limits are 200 and 400, so 150 is measured against 200: 150 * 128 /
    // 200 = 96. In the large picture 19613184 * 128 no longer fits a signed 32-bit number. With 3
    // samples both limits divide down to 0, and the bar still has to be full.
    struct {
        int64_t samples;
        uint32_t inOneLevel;
        int bar;
    } const cases[] = {{5424 * 3616 * 3, 5424 * 3616, 128},  // one bar of a large picture holds many
                       {6400, 150, 96},                      // all are spread evenly
                       {3, 1, 128}};
    for (const auto& c : cases) {
        // Levels 64 and 65 share bar 32, and the three channels add up in it. 150 is split into 50
        // + 50 + 50; a lone 1 arrives through the remainder.
        LevelCounts levels = {};
        levels[0][64] = levels[1][64] = levels[2][65] = c.inOneLevel / 3;
        levels[0][65] = c.inOneLevel % 3;
        uint8_t bars[128];
        scalingHist(levels, c.samples, bars);
        EXPECT_EQ(bars[32], c.bar) << c.samples;
        EXPECT_EQ(bars[33], 0);
    }
}
