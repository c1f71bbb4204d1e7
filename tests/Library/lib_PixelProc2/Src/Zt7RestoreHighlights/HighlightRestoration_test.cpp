/*
 * Compares Zt7KestaHighlightRestoration2 with a plain model and with colours worked out
 * beforehand. Lights paints a repeatable picture, Run sends it through the restoration, and
 * Restore takes an equal picture through the steps one at a time: limit and balance, mark, correct
 * blooming, neutralize, undo the balance. Each step needs the whole picture that the one before
 * has finished. Further tests cover the rims of lights, a digital gain, NaN and unusable
 * calibration, and one calls the neutralization alone.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightRestoration.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Filters/Earlier/ConvolutionFilters.h"
#include "Library/lib_PixelProc2/Src/Filters/Median.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"
#include "tools/camera/CalibrationWriter.h"

namespace {

using Image = Picture<FPixelClassFlt32RGB>;
using Mask = Picture<FPixelClassFlt32Mono>;
using ByteMap = Picture<FPixelClass8Mono>;

// Patches of light, each with some noise; many of them clip in one channel or more.
Image Lights(int cols, int rows, uint64_t seed) {
    // A patch is 6 by 5 pixels and has a level of its own for each channel. The index stays within
    // the 3000 levels, as its largest value is 998 * 3 + 2 = 2996. The generators are local and
    // seeded, so equal arguments paint equal pictures.
    Noise level(0, 22000, seed), noise(-30, 30, seed + 1);
    std::vector<double> patches(3000);
    for (double& patch : patches) patch = level();
    return Paint<FPixelClassFlt32RGB>(
        cols, rows, [&](int x, int y, int c) { return patches[(x / 6 + y / 5 * 29) % 999 * 3 + c] + noise(); });
}

// Indexing the result counts on r, g and b lying one after the other in the pixel.
float* Channels(FPixelClassFlt32RGB& pixel) { return &pixel.r; }

// A whole pixel may lend its colour to a gap, a marked one gets filled, and a false one, which
// clips in too few channels to become grey, spoils the gaps it borders. Where a pixel would be
// both, marked wins.
constexpr float kWhole = 0, kMarked = 1, kFalse = 2;

// Fills the marked pixels between two others in a line of pixels; with no number where one of them is false.
void FillLine(const std::vector<FPixelClassFlt32RGB*>& line, const std::vector<float>& marks) {
    // The last pixel that isn't marked, or -1 until there is one. A gap at the start or the end of
    // the line lacks a second neighbour and keeps its values. With 100 at position 2 and 400 at 5,
    // position 3 gets 100 + 300 * 1 / 3 = 200.
    int before = -1;
    for (int i = 0; i < static_cast<int>(line.size()); ++i) {
        if (marks[i] == kMarked) continue;
        for (int k = before + 1; k < i && before >= 0; ++k)
            for (int c = 0; c < 3; ++c) {
                const bool isFalse = marks[before] == kFalse || marks[i] == kFalse;
                // A NaN start makes the whole sum NaN, whichever end was false, and
                // CorrectBlooming then leaves the pixel alone.
                const float from = isFalse ? NAN : Channels(*line[before])[c], to = Channels(*line[i])[c];
                Channels(*line[k])[c] =
                    from + (to - from) * static_cast<float>(k - before) / static_cast<float>(i - before);
            }
        before = i;
    }
}

// Scales the fill to the mean brightness of the image, so that it lends its colour but not its
// level. A fill mean of 95 over an image mean of 45 gives 50 / 100 = 0.5 for an offset of 0 and 55
// / 105 for one of 5. Pixels that weren't filled still equal the image and get a factor of 1; NaN
// stays NaN.
void MatchBrightness(Image& fill, const Image& image, float offset) {
    for (size_t i = 0; i < image.Count(); ++i) {
        FPixelClassFlt32RGB& f = fill.begin()[i];
        const FPixelClassFlt32RGB& p = image.begin()[i];
        const float a = (p.r + p.g + p.b) / 3 + 5, b = (f.r + f.g + f.b) / 3 + 5, factor = (a + offset) / (b + offset);
        f.r *= factor, f.g *= factor, f.b *= factor;
    }
}

// Fills the marks along the rows and down the columns, each in its own copy so that neither sees
// the result of the other. Both are joined by their root mean square: 300 and 400 give
// sqrt(125000), about 354.
void CorrectBlooming(Image& image, const Mask& marks) {
    const int cols = image.GetCols(), rows = image.GetRows();
    Image along(cols, rows), down(cols, rows);
    std::copy(image.begin(), image.end(), along.begin());
    std::copy(image.begin(), image.end(), down.begin());
    auto fill = [&](Image& target, int lines, int length, auto place) {
        for (int i = 0; i < lines; ++i) {
            std::vector<FPixelClassFlt32RGB*> line;
            std::vector<float> marked;
            for (int k = 0; k < length; ++k) {
                const FPoint at = place(i, k);
                line.push_back(target.PixelAt(at.GetX(), at.GetY()));
                marked.push_back(*marks.PixelAt(at.GetX(), at.GetY()));
            }
            FillLine(line, marked);
        }
    };
    fill(along, rows, cols, [&](int i, int k) { return FPoint(k, i); });
    fill(down, cols, rows, [&](int i, int k) { return FPoint(i, k); });
    MatchBrightness(along, image, 0);
    MatchBrightness(down, image, 5);
    for (size_t i = 0; i < image.Count(); ++i)
        for (int c = 0; c < 3 && marks.begin()[i] == kMarked; ++c) {
            const float h = Channels(along.begin()[i])[c], v = Channels(down.begin()[i])[c];
            // If either direction met a false pixel, the sum is NaN and the pixel keeps its
            // balanced value.
            if (!std::isnan(h + v)) Channels(image.begin()[i])[c] = std::sqrt((h * h + v * v) * 0.5f);
        }
}

// The restoration step by step over whole pictures, with a mask for everything.
void Restore(Image& image, const stNewhighlightData& capture, int greyFrom, bool corrects, ByteMap& saturationMap) {
    const int cols = image.GetCols(), rows = image.GetRows();
    const float g = capture.isoGain, limit = 14000 / g;
    // With the gains of Capture and an isoGain of 1, the channels clip at 21000, 14000 and 18200.
    const FColorFloat32 gain = capture.wbGain, clip = FColorFloat32(limit) * gain;
    // Adds up the 3 by 3 pixels around a place without checking bounds, so it may be called for
    // inner pixels only.
    auto sum = [&](const Mask& mask, int x, int y) {
        float all = 0;
        for (int i = 0; i < 9; ++i) all += *mask.PixelAt(x - 1 + i % 3, y - 1 + i / 3);
        return all;
    };

    Mask green(cols, rows), spread(cols, rows), clips(cols, rows), marks(cols, rows), partly(cols, rows);
    // This has to happen before the loop below limits and balances the image, since it looks at
    // the green that came in.
    for (size_t i = 0; i < image.Count(); ++i) green.begin()[i] = image.begin()[i].g >= 13000 / g * gain.g;
    const float kernel[25] = {0, 0, 0, 0, 0, 0, .25f, 1, .25f, 0, 0, 1, 1, 1, 0, 0, .25f, 1, .25f, 0};
    FImageProcFilters::QelConvFilter(&spread, &green, 5, kernel, 1);
    for (size_t i = 0; i < image.Count(); ++i) {
        // Rounds up, so that the slightest spread still shows: 0.25 becomes ceil(63.75) = 64, and
        // 1 or more becomes 255.
        saturationMap.begin()[i] = static_cast<uint8_t>(std::ceil(std::min<float>(spread.begin()[i], 1) * 255));
        FPixelClassFlt32RGB& p = image.begin()[i];
        p = FColorFloat32(std::min(p.r, limit), std::min(p.g, limit), std::min(p.b, limit)) * gain;
        // A limited channel is the same product of limit and gain as its clip level, so >= finds
        // it without a tolerance.
        const int clipped = (p.r >= clip.r) + (p.g >= clip.g) + (p.b >= clip.b);
        // For clip levels of 21000, 14000 and 18200 the grey is 18200. With greyFrom at 2, two
        // clipped channels are enough and the third loses its own value.
        if (clipped >= greyFrom) p = Median3(clip.r, clip.g, clip.b);
        clips.begin()[i] = clipped > 0;
        partly.begin()[i] = clipped > 0 && clipped < greyFrom;
    }

    const FRect& area = capture.activeArea;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            const FPixelClassFlt32RGB& p = *image.PixelAt(x, y);
            const FColorFloat32 color = capture.colorMatrix * FColorFloat32(p);
            const bool dark = std::trunc(std::min({color.r, color.g, color.b})) < 5000 / g;
            const bool inside = x > 0 && y > 0 && x < cols - 1 && y < rows - 1;
            // One to eight clipped pixels out of nine mean the border of a light, while nine mean
            // its inside, which isn't marked here. At the edge of the picture only the pixel
            // itself counts.
            const float around = inside ? sum(clips, x, y) : *clips.PixelAt(x, y);
            bool marked = dark && around >= 1 && around < 9;
            // The .01 keeps the ratios finite where green is 0.
            const float red = (p.r + .01f) / (p.g + .01f), blue = (p.b + .01f) / (p.g + .01f);
            const bool neutral = red >= .66f && red <= 1.5f && blue >= .66f && blue <= 1.5f;
            // The area may reach beyond the picture, so `inside` is needed as well before the four
            // neighbours are read.
            if (inside && x >= area.GetLeft() && x < area.GetRight() && y >= area.GetTop() && y < area.GetBottom() &&
                *green.PixelAt(x, y) == 0 && !neutral) {
                const int near[4][2] = {{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}};
                // At an isoGain and a green gain of 1, a neighbour at 14000 marks a pixel at 4500,
                // which is 9500 lower, but not one at 5500.
                for (auto [i, j] : near)
                    marked |= *green.PixelAt(i, j) == 1 && (image.PixelAt(i, j)->g - p.g) / gain.g > 9000 / g;
            }
            *marks.PixelAt(x, y) = marked ? kMarked : *partly.PixelAt(x, y) != 0 ? kFalse : kWhole;
        }
    // Must wait until the whole picture is marked, since a gap is filled from pixels further along
    // its row and column.
    if (corrects) CorrectBlooming(image, marks);

    const FColorMatrix inverse = FColorMatrixUtils::CalculateInverse(capture.colorMatrix);
    for (FPixelClassFlt32RGB& p : image) {
        // The weight rises from 0 at a mean of 11000 / g to 1 at 14500 / g; with g at 1, a mean of
        // 12750 gives 0.5.
        float w = std::clamp(((p.r + p.g + p.b) / 3 - 11000 / g) / (3500 / g), 0.0f, 1.0f);
        if (!corrects || p.b <= 14000 / g) w = 0;
        const FColorFloat32 q = inverse * FColorFloat32(p);
        p = FColorFloat32(p.r * (1 - w) + q.r * w, p.g * (1 - w) + q.g * w, p.b * (1 - w) + q.b * w) / gain;
    }
}

stNewhighlightData Capture(FRect area) {
    stNewhighlightData capture;
    capture.wbGain = {1.5f, 1, 1.3f};
    capture.colorMatrix = FColorMatrix(2.9, -2.9, 1, -1.6, 3.25, -0.65, 1.25, -5, 4.75);
    capture.activeArea = area;
    return capture;
}

class HighlightRestoration : public testing::Test {
protected:
    void Run(Image& image, const stNewhighlightData& capture, const SensorProfile& profile, ByteMap& saturationMap,
             ByteMap* dreMap = nullptr) {
        // The block is gone when this call returns, so nothing may hold on to memory taken from
        // it.
        std::vector<uint8_t> block(14 * image.Count() + 256);
        MEM_INFO memory(block.data(), block.size());
        Zt7KestaHighlightRestoration2(image, capture, calibration, profile, saturationMap, dreMap, memory);
    }
    // Has to stay declared before `calibration`, which takes its pointer and size, because members
    // are initialised in the order of their declaration.
    std::vector<uint8_t> data = CalibrationWriter().Matrix<float>("CaptureISO", {1}, {100}).Blocks();
    FCamdata calibration{data.data(), static_cast<unsigned int>(data.size())};
};

TEST_F(HighlightRestoration, EqualsTheStepsOneByOne) {
    struct {
        const SensorProfile& profile;
        bool correctsBlooming;
        float isoGain;
        // These two go to Restore alone and state what the profile and the switch should amount
        // to. The Pellion cases follow the switch; the Corvel case expects the correction although
        // it is off, and grey from two channels on.
        int greyFrom;
        bool corrects;
    } cases[] = {{kPellionProfile, true, 1, 3, true},
                 {kPellionProfile, false, 2, 3, false},
                 {kCorvelProfile, false, 1.6f, 2, true}};
    for (const auto& c : cases)
        for (FSize size : {FSize(83, 61), FSize(150, 97), FSize(9, 3), FSize(2, 2)}) {
            // The area runs past the right edge. At heights of 3 and 2 its bottom lies above its
            // top, so that it holds no pixel at all.
            stNewhighlightData capture = Capture({4, 3, size.GetCols() + 9, size.GetRows() - 1});
            capture.correctsBlooming = c.correctsBlooming;
            capture.isoGain = c.isoGain;
            Image image = Lights(size.GetCols(), size.GetRows(), 7),
                  expected = Lights(size.GetCols(), size.GetRows(), 7);
            ByteMap map(size.GetCols(), size.GetRows()), expectedMap(size.GetCols(), size.GetRows());
            Run(image, capture, c.profile, map);
            Restore(expected, capture, c.greyFrom, c.corrects, expectedMap);
            for (size_t i = 0; i < image.Count(); ++i) {
                ASSERT_EQ(FColorFloat32(image.begin()[i]), FColorFloat32(expected.begin()[i])) << i;
                ASSERT_EQ(map.begin()[i], expectedMap.begin()[i]) << i;
            }
        }
}

// What is left of a light that clips in some channels looks magenta, if it was yellow. Only grey ones lend their
// colour.
TEST_F(HighlightRestoration, OverexposedYellowKeepsItsOwnRim) {
    const struct {
        FColorFloat32 light;
        bool keeps;
    } cases[] = {{{20000, 20000, 8000}, true}, {{8000, 20000, 8000}, true}, {{20000, 20000, 14500}, false}};
    // At an isoGain of 1 the lights reach the limit of 14000 in two, one and three channels. Only
    // the last turns grey and so may change its rim.
    for (const auto& [light, keeps] : cases) {
        Image image = Paint<FPixelClassFlt32RGB>(30, 30, Flat{300});
        for (int y = 10; y < 20; ++y)
            for (int x = 10; x < 20; ++x) *image.PixelAt(x, y) = light;
        const FColorFloat32 rim = light * 0.5;
        for (int i = 10; i < 20; ++i) *image.PixelAt(9, i) = *image.PixelAt(i, 9) = rim;
        ByteMap saturation(30, 30);
        Run(image, Capture({1, 1, 29, 29}), kPellionProfile, saturation);
        // One point lies left of the light and one above it. Where the rim isn't kept, its green
        // has to move by at least 1.
        for (auto [x, y] : {std::pair(9, 15), {15, 9}})
            EXPECT_EQ(std::abs(image.PixelAt(x, y)->g - rim.g) < 1, keeps) << light.r << " " << light.b << ", " << x;
    }
}

TEST(Neutralization, ActsOnBrightBlue) {
    // The results fit a weight of (mean - 100) / 100, held between 0 and 1 and multiplied by the
    // strength, towards the doubled colour. A grey of 150 gets 0.5 and ends at 150 + 0.5 * 150 =
    // 225. Blue has to be above 50, so 50 itself changes nothing, and a mean of about 31 is too
    // dark.
    const struct {
        FColorFloat32 color;
        float strength;
        FColorFloat32 result;
    } cases[] = {{{200, 200, 200}, 1, {400, 400, 400}}, {{200, 200, 200}, 0.5f, {300, 300, 300}},
                 {{200, 200, 200}, 0, {200, 200, 200}}, {{150, 150, 150}, 1, {225, 225, 225}},
                 {{900, 900, 50}, 1, {900, 900, 50}},   {{1, 1, 90}, 1, {1, 1, 90}}};
    for (const auto& c : cases) {
        const auto image = Paint<FPixelClassFlt32RGB>(9, 2, [&](int, int, int i) { return (&c.color.r)[i]; });
        Image target(9, 2);
        NewNeutralizationKESTA_Pre(target, image, {FColorMatrix(FColorFloat(0.5)), 100, 100, 50, c.strength});
        for (int x : {0, 8}) EXPECT_EQ(FColorFloat32(*target.PixelAt(x, 1)), c.result);
        EXPECT_EQ(FColorFloat32(*image.PixelAt(0, 1)), c.color);
    }
}

TEST_F(HighlightRestoration, ADigitalGainLeavesRoomAboveTheLimit) {
    stNewhighlightData capture = Capture({0, 0, 32, 32});
    capture.digitalISOGain = {1, 1.2f, 1};
    auto image = Paint<FPixelClassFlt32RGB>(32, 32, [](int, int, int c) { return c == 1 ? 23900 : 9000; });
    ByteMap saturation(32, 32), dre(32, 32);
    Run(image, capture, kCorvelProfile, saturation, &dre);
    // With a green gain of 1.2 the result may pass 14000, and not even a green of 23900 counts as
    // saturated.
    EXPECT_GT(image.PixelAt(9, 9)->g, 14000);
    EXPECT_EQ(*dre.PixelAt(9, 9), 2);
    EXPECT_EQ(*saturation.PixelAt(9, 9), 0);

    // What doesn't clip stays, however bright its balanced blue is.
    auto whole = Paint<FPixelClassFlt32RGB>(32, 32, [](int, int, int c) { return 9000 + 2000 * c; });
    // The balanced blue is 13000 * 1.3 = 16900. The tolerance below leaves room for rounding when
    // the balance is applied and undone.
    Run(whole, capture, kCorvelProfile, saturation, &dre);
    EXPECT_NEAR(whole.PixelAt(9, 9)->r, 9000, 0.01);
    EXPECT_NEAR(whole.PixelAt(9, 9)->g, 11000, 0.01);
    EXPECT_NEAR(whole.PixelAt(9, 9)->b, 13000, 0.01);

    capture.digitalISOGain.g = 1;
    // By now the image holds the result of the first run, not the colours painted above.
    Run(image, capture, kCorvelProfile, saturation, &dre);
    EXPECT_EQ(*dre.PixelAt(9, 9), 0);
}

TEST_F(HighlightRestoration, AChannelThatIsNoNumberBecomesBlack) {
    auto image = Paint<FPixelClassFlt32RGB>(11, 3, Flat{300});
    // One pixel lies in the active area and one in the last column, outside it. Restore can't
    // serve as the model here, since std::min(NAN, limit) returns NaN, so the expected colours are
    // written out.
    image.PixelAt(4, 1)->g = image.PixelAt(10, 1)->b = NAN;
    ByteMap saturation(11, 3);
    Run(image, Capture({1, 1, 10, 2}), kPellionProfile, saturation);
    EXPECT_EQ(FColorFloat32(*image.PixelAt(4, 1)), FColorFloat32(300, 0, 300));
    EXPECT_EQ(FColorFloat32(*image.PixelAt(10, 1)), FColorFloat32(300, 300, 0));
}

TEST_F(HighlightRestoration, UnusableCalibrationDoesNoHarm) {
    stNewhighlightData capture = Capture({-5, -5, 900, 900});
    capture.colorMatrix = {};  // cannot be inverted
    auto image = Paint<FPixelClassFlt32RGB>(9, 9, Flat{13000});
    ByteMap saturation(9, 9);
    // The same image goes through all three runs, so each has to hand on 13000 unchanged to the
    // next.
    for (const FColorFloat32& gain : {FColorFloat32(1, 1, 2), FColorFloat32(), FColorFloat32(1, NAN, 1)}) {
        capture.wbGain = gain;
        Run(image, capture, kPellionProfile, saturation);
        for (const FPixelClassFlt32RGB& pixel : image) ASSERT_EQ(FColorFloat32(pixel), FColorFloat32(13000));
    }

    // Without a block to work in, the call has to throw instead of returning a result.
    MEM_INFO none;
    EXPECT_THROW(Zt7KestaHighlightRestoration2(image, capture, calibration, kPellionProfile, saturation, nullptr, none),
                 FExceptionPixelProc2);
}

}  // namespace
