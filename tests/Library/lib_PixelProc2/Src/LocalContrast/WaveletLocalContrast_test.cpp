/*
 * Tests the wavelet form of local contrast by its effect, against a plain rebuild of its steps,
 * and at its limits. Enhancement carries the settings and working memory for a picture, and the
 * tests adjust them before calling Apply, which changes the picture in place. The rebuild converts
 * to lightness, strengthens the details level by level, sharpens the smallest picture, and
 * converts back. Further tests cover the gains by themselves, flat pictures of awkward sizes,
 * equal results on one core and many, and giving up without a trace.
 */
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletLocalContrast.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletSettings.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "tests/kit/Cores.h"
#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClass48RGB>;

// Settings that cover the whole picture unless a test narrows them, together with 8 MiB to work
// in. The object can be applied repeatedly, and the picture is passed anew each time.
struct Enhancement {
    explicit Enhancement(const Image& image) : memory(size_t{8} << 20) {
        settings.m_rcActiveImage = settings.m_rcImageArea = FRect(0, 0, image.GetCols(), image.GetRows());
    }
    void Apply(const Image& image) {
        // Built for each call, since a test may resize the memory in between, which can move it.
        MEM_INFO info(memory.data(), memory.size());
        FPixelProc2::Zt7LCE_DWT(image, settings, info);
    }
    LCEData settings;
    std::vector<unsigned char> memory;
};

bool Same(const Image& a, const Image& b) { return std::memcmp(a.begin(), b.begin(), 6 * a.Count()) == 0; }

// Waves of brown light, 16 pixels long.
double Waves(int x, int y, int channel) {
    // Red swings between 3600 and 4400, green is 3/4 of it and blue 1/2, a proportion the test of
    // colors relies on.
    return (4000 + 400 * std::sin(x * M_PI / 8) * std::sin(y * M_PI / 8)) * (1 - 0.25 * channel);
}
// The standard deviation of green within the area, as a measure of texture: the root of the mean
// square less the square of the mean. Right and bottom are exclusive.
double Spread(const Image& image, const FRect& area) {
    double sum = 0, squares = 0, count = area.GetCols() * area.GetRows();
    for (int y = area.GetTop(); y < area.GetBottom(); ++y)
        for (int x = area.GetLeft(); x < area.GetRight(); ++x) {
            double value = image.PixelAt(x, y)->g;
            sum += value, squares += value * value;
        }
    return std::sqrt(squares / count - sum / count * (sum / count));
}

}  // namespace

TEST(WaveletLocalContrast, RaisesTextureAndKeepsColors) {
    const Image source = Paint<FPixelClass48RGB>(200, 140, Waves);
    // The inner area keeps 20 pixels away from the edge of the active one, so the edge does not
    // disturb the measurement.
    const FRect active(20, 10, 180, 130), inner(40, 30, 160, 110);
    // The first case must beat the source by 5 percent, and each later one its predecessor, so the
    // order of the cases matters.
    double least = 1.05 * Spread(source, inner);
    struct {  // from little to much
        int level;
        EImageSize size;
        const char* style;
    } const cases[] = {{0, IMAGE_SIZE_HI, ""},
                       {3, IMAGE_SIZE_LOW, ""},
                       {3, IMAGE_SIZE_HI, "Portrait"},
                       {3, IMAGE_SIZE_HI, ""},
                       {6, IMAGE_SIZE_HI, ""}};
    for (const auto& c : cases) {
        Image image = Paint<FPixelClass48RGB>(200, 140, Waves);
        Enhancement enhancement(image);
        enhancement.settings.m_rcActiveImage = active;
        enhancement.settings.m_iLevel = c.level;
        enhancement.settings.m_eImageSize = c.size;
        enhancement.settings.m_usPictureStyle = c.style;
        enhancement.Apply(image);
        EXPECT_GT(Spread(image, inner), least) << c.level << c.size << c.style;
        least = Spread(image, inner);
        for (int y = 0; y < 140; ++y)
            for (int x = 0; x < 200; ++x) {
                const FPixelClass48RGB &now = *image.PixelAt(x, y), &then = *source.PixelAt(x, y);
                const bool inside = x >= 20 && x < 180 && y >= 10 && y < 130;
                // Inside, a pixel may change by at most 35 percent; outside the active area a
                // difference of 4 is allowed.
                ASSERT_NEAR(now.g, then.g, inside ? 0.35 * then.g : 4) << x << ' ' << y;
                // Blue began as half of red, and has to stay so within 5 percent.
                ASSERT_NEAR(now.b, now.r * 0.5, 0.05 * now.b) << x << ' ' << y;
            }
    }
    EXPECT_LT(least, 2 * Spread(source, inner));
}

// Only the conversions and the wavelet itself are those of the product.
TEST(WaveletLocalContrast, EqualsThePlainWay) {
    // Six halvings lead from 192 by 128 to 3 by 2, the size of the smallest picture sharpened
    // below.
    constexpr int kCols = 192, kRows = 128;
    const FRect area(7, 5, kCols - 3, kRows - 2);
    for (bool composed : {false, true}) {
        // Noise, and lights in the dark, which reach the limits.
        auto show = [noise = Noise(0, 9000)](int x, int y, int) mutable {
            return x < 100 ? noise() : x % 7 == 3 && y % 5 == 2 ? 9000 : 100;
        };
        const Image image = Paint<FPixelClass48RGB>(kCols, kRows, show),
                    expected = Paint<FPixelClass48RGB>(kCols, kRows, show);
        Enhancement enhancement(image);
        LCEData& settings = enhancement.settings;
        settings.m_rcActiveImage = area;
        settings.m_bWindow = true;
        settings.m_iLevel = 6;
        settings.m_bComposed = composed;
        settings.m_fSaturationLevel = 9000;
        enhancement.Apply(image);

        using namespace FPixelProc2;
        // Converts the rows of the area in place. Between the two conversions the red channel
        // holds the lightness.
        auto convert = [&](PixBandFunc function) {
            auto picture = const_cast<Image*>(&expected);
            DoThreadedPixZoom(function, picture, picture, static_cast<uint32_t>(area.GetBottom()), &settings, 1,
                              static_cast<uint32_t>(area.GetTop()));
        };
        convert(composed ? rgb2lab_Image_MXD : rgb2lab_Image);
        const WaveletSettings own(settings, {kCols, kRows});
        // Apply has finished with this memory, so the rebuild can use it for its own levels.
        MEM_INFO memory(enhancement.memory.data(), enhancement.memory.size());
        Scratch scratch(memory);
        const WaveletLevels levels = CarveWaveletLevels(kCols, kRows, scratch, "");
        Do_DWT_forward(
            [&](int y, float* row) {
                for (int x = 0; x < kCols; ++x)  // around the area its edge is repeated
                    row[x] = expected
                                 .PixelAt(std::clamp(x, area.GetX0(), area.GetX1()),
                                          std::clamp(y, area.GetY0(), area.GetY1()))
                                 ->r;
            },
            [&](int level, float* details, int count) {
                // What a detail gains counts in full up to the threshold and by the factor
                // `beyond` above it. With a gain of 1.5, a threshold of 20 and a factor of 0.1, a
                // detail of -100 would gain 50, of which 20 + 3 count, so it becomes -123.
                const auto& [gain, threshold, beyond] = own.m_Gains[level];
                for (int i = 0; i < count; ++i) {
                    const float size = std::abs(details[i]), added = (gain - 1) * size;
                    const float counts = std::min(added, threshold) + std::max(added - threshold, 0.f) * beyond;
                    details[i] += std::copysign(counts, details[i]);
                }
            },
            levels);
        float smallest[2][3], sharp[2][3] = {};
        // Sharpening reads the neighbours of each value, so it works from a copy and writes back
        // only when all six sums are done.
        for (int i = 0; i < 6; ++i) smallest[i / 3][i % 3] = *levels.back().PixelAt(i % 3, i / 3);
        for (int i = 0; i < 6; ++i)
            for (int k = 0; k < 9; ++k)
                sharp[i / 3][i % 3] +=
                    own.m_Sharpening[k] *
                    smallest[std::clamp(i / 3 + k / 3 - 1, 0, 1)][std::clamp(i % 3 + k % 3 - 1, 0, 2)];
        for (int i = 0; i < 6; ++i) *levels.back().PixelAt(i % 3, i / 3) = {sharp[i / 3][i % 3]};
        Do_DWT_backward(levels, [&](int y, const float* row) {
            if (y < area.GetTop() || y >= area.GetBottom()) return;
            for (int x = area.GetLeft(); x < area.GetRight(); ++x) {
                uint16_t& lightness = expected.PixelAt(x, y)->r;
                const auto before = static_cast<float>(lightness);
                // The new lightness stays within 35 percent of the old: 4000 may end anywhere from
                // 2600 to 5400.
                lightness = static_cast<uint16_t>(std::lround(std::clamp(row[x], 0.65f * before, 1.35f * before)));
            }
        });
        // Has to be the inverse of the conversion chosen above, or the colors would not come back.
        convert(composed ? lab2rgb_Image_MXD : lab2rgb_Image);
        for (size_t i = 0; i < image.Count(); ++i)  // rounding may differ by a step of lightness
            ASSERT_NEAR(image.begin()[i].g, expected.begin()[i].g, 8) << composed << ' ' << i;
    }
}

TEST(WaveletLocalContrast, PortraitsAndSmallFilesGainLess) {
    auto gainsOf = [](EImageSize size, const char* style) {
        LCEData settings;
        settings.m_eImageSize = size;
        settings.m_usPictureStyle = style;
        return WaveletSettings(settings, {9, 9}).m_Gains;
    };
    const auto full = gainsOf(IMAGE_SIZE_HI, ""), portrait = gainsOf(IMAGE_SIZE_HI, "Portrait"),
               low = gainsOf(IMAGE_SIZE_LOW, "Portrait");
    for (size_t i = 0; i < 6; ++i) {
        // Portraits keep half of the gain beyond 1 on the finest level and 0.9 of it on the
        // others.
        EXPECT_NEAR(portrait[i].gain - 1, (i ? 0.9 : 0.5) * (full[i].gain - 1), 1e-6) << i;
        // The small size halves the gain on all levels and takes the place of the portrait's
        // factors: the finest level keeps 0.5, not 0.25.
        EXPECT_NEAR(low[i].gain - 1, 0.5 * (full[i].gain - 1), 1e-6) << i;
    }
}

TEST(WaveletLocalContrast, BeyondTheHighestLevelDetailsGainALittleMore) {
    LCEData strongest, beyond;
    strongest.m_iLevel = 6, beyond.m_iLevel = 7;
    // Level 7 is not held to 6: the gains still grow, but by no more than 0.055.
    const double more[] = {0.055, 0.05, 0.045, 0.04, 0.045, 0.03};  // from the finest on
    for (size_t i = 0; i < 6; ++i)
        EXPECT_NEAR(
            WaveletSettings(beyond, {9, 9}).m_Gains[i].gain - WaveletSettings(strongest, {9, 9}).m_Gains[i].gain,
            more[i], 1e-6);
}

TEST(WaveletLocalContrast, LeavesFlatPicturesOfAnySizeFlat) {
    // Sizes that halve evenly and sizes that do not, one with a side shorter than 64, and a single
    // pixel. A flat picture has no details to raise, so only rounding in the conversions may show.
    for (FSize size : {FSize(101, 75), FSize(64, 64), FSize(130, 31), FSize(1, 1)})
        for (bool window : {false, true}) {
            Image image = Paint<FPixelClass48RGB>(size.GetCols(), size.GetRows(), Flat{4000});
            Enhancement enhancement(image);
            enhancement.settings.m_bWindow = window;
            enhancement.settings.m_iLevel = 6;
            enhancement.Apply(image);
            for (const FPixelClass48RGB& pixel : image) ASSERT_NEAR(pixel.g, 4000, 3) << size.GetCols() << window;
        }
}

TEST(WaveletLocalContrast, GivesTheSameBitsOnAnyNumberOfCores) {
    for (bool composed : {false, true}) {
        Image first = Paint<FPixelClass48RGB>(301, 187, Noise(0, 20000));
        Enhancement enhancement(first);
        enhancement.settings.m_bComposed = composed;
        enhancement.settings.m_fSaturationLevel = 9000;
        enhancement.Apply(first);
        // The same Enhancement serves all runs, so what an earlier one left in the working memory
        // must not affect the result either.
        OnManyCoresAndOne([&] {
            Image again = Paint<FPixelClass48RGB>(301, 187, Noise(0, 20000));
            enhancement.Apply(again);
            EXPECT_TRUE(Same(again, first));
        });
    }
}

TEST(WaveletLocalContrast, LeavesThePictureAloneWithoutMemoryOrWhenCancelled) {
    const Image before = Paint<FPixelClass48RGB>(200, 140, Noise(0, 16000));
    Image image = Paint<FPixelClass48RGB>(200, 140, Noise(0, 16000));
    Enhancement enhancement(image);
    // 262144 bytes are about 9 for each of the 28000 pixels, too few for the wavelet. The filter
    // must notice this before it has changed the picture.
    enhancement.memory.resize(4 * 256 * 256);
    enhancement.Apply(image);
    EXPECT_TRUE(Same(image, before));

    const std::atomic<bool> cancel = true;
    // Enough memory again, so that the cancel is the only reason left to stop.
    enhancement.memory.resize(size_t{8} << 20);
    enhancement.settings.m_pCancel = &cancel;
    enhancement.Apply(image);
    EXPECT_TRUE(Same(image, before));
}
