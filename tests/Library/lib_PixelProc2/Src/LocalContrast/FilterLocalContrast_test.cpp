/*
 * Holds the local contrast filter to a plain loop, bit for bit, and checks the settings it derives
 * from type, level, size and style. PlainEnhance blurs the luma in two passes, takes the
 * difference from that blur as detail, and scales the three channels of a pixel by one ratio. The
 * remaining tests run the filter with its own derived settings on a step in lightness, and make
 * sure that it leaves the picture untouched without memory or after a cancel.
 */
#include "Library/lib_PixelProc2/Src/LocalContrast/FilterLocalContrast.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <numeric>

#include "tests/kit/Cores.h"
#include "tests/kit/Pictures.h"

namespace {

using Image = Picture<FPixelClass48RGB>;

// Zero bytes a pixel stand for no working memory at all: the buffer still exists, but its size is
// announced as 0.
void Enhance(const Image& image, const LCEData& settings, size_t bytesAPixel = 12) {
    std::vector<unsigned char> memory(image.Count() * bytesAPixel + 4096);
    MEM_INFO info(memory.data(), bytesAPixel ? memory.size() : 0);
    FPixelProc2::Zt7LCE(image, settings, info);
}
// Compares 6 bytes a pixel, three channels of 16 bits, and relies on rows without padding.
bool Same(const Image& a, const Image& b) { return std::memcmp(a.begin(), b.begin(), 6 * a.Count()) == 0; }

float Luma(const FPixelClass48RGB& p) { return 0.299f * p.r + 0.587f * p.g + 0.114f * p.b; }

// Pixel by pixel, with the source's luma filtered first along its rows, then down its columns.
void PlainEnhance(const Image& image, const Image& source, const LCEData& d, float strength) {
    // The number of taps is odd: 15 of them reach 7 pixels to either side.
    const int cols = image.GetCols(), rows = image.GetRows(), r = static_cast<int>(d.m_Kernel.size() / 2);
    std::vector<float> taps = d.m_Kernel;
    const float sum = std::accumulate(taps.begin(), taps.end(), 0.f);
    Picture<FPixelClass16Mono> luma(cols, rows), plane(cols, rows);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) *luma.PixelAt(x, y) = static_cast<uint16_t>(Luma(*source.PixelAt(x, y)));
    auto mean = [&](const auto& from, int x, int y, int stepX, int stepY) {
        float total = 0;
        for (int i = -r; i <= r; ++i) total += taps[i + r] / sum * *from.PixelAt(x + i * stepX, y + i * stepY);
        return total;
    };
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x) {
            // The filtered rows include rows - r, one more than the loop below changes, because
            // the column means read it. With 45 rows and r = 7, rows 7 to 38 are filtered and rows
            // 7 to 37 changed. Elsewhere the means take the unfiltered luma.
            const bool filtered = y >= r && y <= rows - r && x >= r && x < cols - r;
            *plane.PixelAt(x, y) =
                filtered ? static_cast<uint16_t>(std::floor(mean(luma, x, y, 1, 0) + 0.5f)) : luma.PixelAt(x, y)->v;
        }
    const float coring = d.m_fCoring * d.m_fScaleRatio, limit = d.m_fRatioLimit, most = d.m_fDetailLimit;
    // Both passes are complete before the first pixel changes, so image and source may be the same
    // picture. A border of r pixels stays as it was.
    for (int y = r; y < rows - r; ++y)
        for (int x = r; x < cols - r; ++x) {
            FPixelClass48RGB& p = *image.PixelAt(x, y);
            // The value comes from the image itself, the mean from the source, which may be a
            // different picture.
            const float value = Luma(p), detail = value - mean(plane, x, y, 0, 1);
            // Detail below the coring is dropped and the rest shrinks by it: with a coring of 3.3
            // * 8 = 26.4 and a strength of 0.4, a detail of 100 adds 73.6 * 0.4 = 29.44.
            const float size = std::max(std::abs(detail) - coring, 0.f) * strength;
            const float raised =
                std::max(value - most, std::min(value + most, value + (detail < 0 ? -size : size))) + 5;
            // The 5 in both numerator and denominator keeps the ratio finite for black and tames
            // it in the dark. With a limit of 0.1 it stays within 0.9 and 1.1.
            const float ratio = std::clamp(raised / (value + 5), 1 - limit, 1 + limit);
            // One ratio for the three channels keeps their proportions. The result is cut to a
            // whole number and ends at 65534, so even a strength of 0 turns 65535 into 65534.
            for (uint16_t* c : {&p.r, &p.g, &p.b}) *c = static_cast<uint16_t>(std::min(*c * ratio, 65534.f));
        }
}

}  // namespace

TEST(FilterLocalContrast, EqualsThePlainLoop) {
    // The last number is the strength the filter should reach from an amount of 0.4: sharpness
    // raises it or brings it down to 0, and the small image size takes it times the square root of
    // 1/2.
    struct {
        size_t taps;
        double sharpness;
        EImageSize size;
        float strength;
    } const cases[] = {
        {15, 0, IMAGE_SIZE_HI, 0.4f}, {7, 1, IMAGE_SIZE_LOW, 0.6f * 0.70710677f}, {5, -999, IMAGE_SIZE_HI, 0}};
    // With 15 taps the pictures of 14 and 9 columns have no pixel 7 away from both sides, so
    // nothing in them may change.
    for (const auto& c : cases)
        for (FSize size : {FSize(61, 45), FSize(14, 60), FSize(9, 9)}) {
            LCEData settings;
            settings.m_Kernel.assign(c.taps, 1);
            settings.m_fAmount = 0.4f;
            settings.m_fCoring = 3.3f;
            settings.m_fScaleRatio = 8;
            settings.m_fRatioLimit = 0.1f;
            settings.m_fDetailLimit = 400;
            settings.m_dSharpness = c.sharpness;
            settings.m_eImageSize = c.size;
            Image plain = Paint<FPixelClass48RGB>(size.GetCols(), size.GetRows(), Noise(0, 65535));
            PlainEnhance(plain, plain, settings, c.strength);
            OnManyCoresAndOne([&] {
                // The filter works in place, so each run needs a freshly painted picture; equal
                // arguments to Noise give equal pixels.
                Image image = Paint<FPixelClass48RGB>(size.GetCols(), size.GetRows(), Noise(0, 65535));
                Enhance(image, settings);
                EXPECT_TRUE(Same(image, plain)) << c.taps << ' ' << size.GetCols();
            });
            const Image source = Paint<FPixelClass48RGB>(size.GetCols(), size.GetRows(), Noise(0, 65535, 2));
            Image image = Paint<FPixelClass48RGB>(size.GetCols(), size.GetRows(), Noise(0, 65535));
            plain = Paint<FPixelClass48RGB>(size.GetCols(), size.GetRows(), Noise(0, 65535));
            PlainEnhance(plain, source, settings, c.strength);
            // The settings keep only a pointer, so the source has to outlive the call.
            settings.m_pLumaSource = &source;
            Enhance(image, settings);
            EXPECT_TRUE(Same(image, plain)) << c.taps << ' ' << size.GetCols();
        }
}

TEST(FilterLocalContrast, DerivesItsSettings) {
    struct {
        int type, level;
        float iso;
        EImageSize size;
        const char* style;
        size_t taps;
        float amount, coring, detail;
        // The first flag is the expected answer, the second the permission to halve. Permission
        // matters even where the answer is no: type 1 then expects an amount factor of 0.07
        // instead of 0.1.
        bool half, canHalve = true;
    } const cases[] = {
        {0, 3, 1, IMAGE_SIZE_HI, "", 101, 0.16f, 0, 1, true},
        {0, 3, 1, IMAGE_SIZE_HI, "", 201, 0.1f, 0, 1, false, false},
        {1, 5, 1, IMAGE_SIZE_HI, "", 101, 0.1f * 1.414f, 0, 3 * 1.414f, false, false},
        {2, 0, 1, IMAGE_SIZE_HI, "", 49, 0.1f * 0.7f, 0, 0.7f, false, false},
        {1, 5, 1, IMAGE_SIZE_HI, "", 101, 0.07f * 1.414f, 0, 3 * 1.414f, false},
        {2, 0, 8, IMAGE_SIZE_LOW, "Portrait", 13, 0.7f * 0.04f, 0.02f * 4 / 0.7f * 8, 0.7f, true},
        {4, 4, 1, IMAGE_SIZE_HI, "", 3, 1.414f * 1.2f * 0.8f, 0.8f * 4 / 1.2f, 2.4f, false},
        {9, 3, 1, IMAGE_SIZE_HI, "", 201, 0.1f, 0, 1, false},
    };
    for (const auto& c : cases) {
        LCEData settings;
        settings.m_usFilterType = static_cast<uint16_t>(c.type);
        settings.m_iLevel = c.level;
        settings.m_fScaleRatio = c.iso;
        settings.m_eImageSize = c.size;
        settings.m_usPictureStyle = c.style;
        EXPECT_EQ(SetupLCEParameters(settings, c.canHalve), c.half) << c.type;
        EXPECT_EQ(settings.m_Kernel.size(), c.taps) << c.type;
        EXPECT_FLOAT_EQ(settings.m_fAmount, c.amount) << c.type;
        EXPECT_FLOAT_EQ(settings.m_fCoring, c.coring) << c.type;
        EXPECT_FLOAT_EQ(settings.m_fDetailLimit, c.detail) << c.type;
    }
}

// A step in lightness stands out more afterwards, at half size (type 2) and at full size (type 3).
TEST(FilterLocalContrast, RaisesTheLightnessAlone) {
    for (uint16_t type : {2, 3}) {
        // Red carries the lightness here, and green and blue the color, which has to stay at
        // 32767.
        auto step = [](int x, int, int channel) { return channel ? 32767 : x < 60 ? 3000 : 4000; };
        Image image = Paint<FPixelClass48RGB>(121, 90, step);
        LCEData settings;
        settings.m_usFilterType = type;
        settings.m_iLevel = 6;
        Enhance(image, settings);
        // Two pixels past the step the bright side must rise; fifty pixels past it there is no
        // detail left to raise.
        EXPECT_GT(image.PixelAt(62, 45)->r, 4000) << type;
        EXPECT_NEAR(image.PixelAt(110, 45)->r, 4000, 2) << type;
        for (const FPixelClass48RGB& pixel : image) ASSERT_TRUE(pixel.g == 32767 && pixel.b == 32767);

        if (type != 2) continue;
        const Image source = Paint<FPixelClass48RGB>(121, 90, step);
        // The lightness of 9 must leave no trace: with a luma source, type 2 takes the lightness
        // from there entirely.
        Image dark = Paint<FPixelClass48RGB>(121, 90, [](int, int, int channel) { return channel ? 32767 : 9; });
        settings.m_pLumaSource = &source;
        Enhance(dark, settings);
        EXPECT_TRUE(Same(dark, image));
    }
}

TEST(FilterLocalContrast, LeavesThePictureAloneWithoutMemoryOrWhenCancelled) {
    const Image before = Paint<FPixelClass48RGB>(60, 40, Noise(0, 16000));
    Image image = Paint<FPixelClass48RGB>(60, 40, Noise(0, 16000));
    for (uint16_t type : {2, 3}) {
        LCEData settings;
        settings.m_usFilterType = type;
        Enhance(image, settings, 0);
        const std::atomic<bool> cancel = true;
        // Set only after the call without memory, so that each call has one reason to give up. The
        // comparison afterwards covers both.
        settings.m_pCancel = &cancel;
        Enhance(image, settings);
        EXPECT_TRUE(Same(image, before));
    }
}
