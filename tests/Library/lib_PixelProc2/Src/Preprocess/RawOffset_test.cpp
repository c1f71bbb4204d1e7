/*
 * Checks the step from raw samples to a chroma picture and a blue plane. The black level is
 * subtracted, gains are applied and the result is limited from above. Raw pixels with four blue
 * samples spread them over a blue plane of twice the width and height and put their mean into the
 * chroma picture; those with one blue sample keep the size. A second function also applies a gain
 * for each column and channel, and leaves it out if the calibration entry doesn't fit the frame.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"

#include <gtest/gtest.h>

#include "tests/kit/Calibration.h"
#include "tests/kit/Pictures.h"

namespace {

constexpr float kNoLimit = 1e30f;

template <class Raw>
struct Planes {
    explicit Planes(const Picture<Raw>& raw)
        : chroma(raw.GetCols(), raw.GetRows()), blue(kScale * raw.GetCols(), kScale * raw.GetRows()) {}
    // Samples 0 to 3 lie in reading order in a 2 x 2 block: sample 3 of pixel (x, y) is at (2x +
    // 1, 2y + 1).
    float Blue(int x, int y, int sample) const {
        return *blue.PixelAt(kScale * x + sample % kScale, kScale * y + sample / kScale);
    }
    static constexpr int kScale = std::is_same_v<Raw, FPixelClass32RGBBBB> ? 2 : 1;
    Picture<FPixelClassFlt32RGB> chroma;
    Picture<FPixelClassFlt32Mono> blue;
};

template <class Raw>
void ExpectConverted(const RawScaling& scaling, float limit, float blueLimit) {
    const auto raw = Paint<Raw>(37, 21, Noise(0, 70000));
    Planes<Raw> out(raw);
    removeOffset(raw, out.chroma, out.blue, scaling);
    // There is no lower limit: samples below the black level come out negative and must stay so.
    // With an offset of 2048 and a gain of 0.5, a sample of 2046 becomes -1.
    auto convert = [&](float sample, double digital, float most) {
        float value = (sample - static_cast<float>(scaling.offset)) * scaling.gain;
        return static_cast<float>(std::min<double>(value * digital, most));
    };
    for (int y = 0; y < 21; ++y)
        for (int x = 0; x < 37; ++x) {
            auto in = reinterpret_cast<const float*>(raw.PixelAt(x, y));
            const bool four = out.kScale == 2;
            // Results are compared exactly, so the order of these float operations matters. The
            // limit applies to the mean, not to the four samples before it.
            const float mean = four ? 0.25f * in[2] + 0.25f * in[3] + 0.25f * in[4] + 0.25f * in[5] : in[2];
            const FColorFloat& digital = scaling.digitalISOGain;
            ASSERT_EQ(FColorFloat32(*out.chroma.PixelAt(x, y)),
                      FColorFloat32(convert(in[0], digital.r, limit), convert(in[1], digital.g, limit),
                                    convert(mean, digital.b, limit)));
            for (int i = 0; i < (four ? 4 : 1); ++i)
                ASSERT_EQ(out.Blue(x, y, i), convert(in[2 + i], digital.b, blueLimit)) << x << " " << y << " " << i;
        }
}

// The older sensor's blue plane ends where its samples are full, the newer one's pictures at 65535.
TEST(RawOffset, BlackBecomesZeroAndGainsApply) {
    // For the older sensor, the blue limit of 7150 is reached at 2048 + 14300 = 16348. For the
    // newer one, red reaches 65535 at 256 + 43690, since 43690 x 1.5 = 65535.
    const RawScaling older = {2048, 0.5f}, newer = {256, 1, {1.5f, 1, 2}, true};
    ExpectConverted<FPixelClass32RGBBBB>(older, kNoLimit, 7150);
    ExpectConverted<FPixelClassFlt32RGB>(older, kNoLimit, kNoLimit);
    ExpectConverted<FPixelClass32RGBBBB>(newer, 65535, 65535);
    ExpectConverted<FPixelClassFlt32RGB>(newer, 65535, 65535);
}

// The gains of eight strips are stored alternately: number j belongs to column `kColumn[j]`.
TEST(RawOffset, ColumnsGetTheirOwnGain) {
    // The even columns come first, then the odd ones, and both halves jump between the left and
    // right side: number 3 belongs to column 10.
    constexpr int kColumn[16] = {0, 8, 2, 10, 4, 12, 6, 14, 1, 9, 3, 11, 5, 13, 7, 15};
    std::vector<float> gains(6 * 20);  // for a wider frame
    for (int c = 0; c < 6; ++c)
        for (int j = 0; j < 16; ++j) {
            // Factors grow by 0.01 for each column and by 0.2 for each of the six channels. What
            // is stored is g = (1 - f) / (1 + f), which (1 - g) / (1 + g) turns back into f: a
            // factor of 1.05 is stored as about -0.0244.
            const double factor = 1 + 0.01 * kColumn[j] + 0.2 * c;
            gains[20 * c + j] = static_cast<float>((1 - factor) / (1 + factor));
        }
    // For g = -1 the divisor 1 + g is zero, so this column has to keep its red value of 1000.
    gains[8] = -1;  // of column 1: no factor at all
    Calibration camera;
    camera.Put("ColumnGains_HI", {6, 20}, gains);
    const auto raw = Paint<FPixelClass32RGBBBB>(16, 3, Flat{1100});
    const auto lowRes = Paint<FPixelClassFlt32RGB>(16, 3, Flat{1100});
    Planes<FPixelClass32RGBBBB> out(raw);
    Planes<FPixelClassFlt32RGB> lowResOut(lowRes);
    applyCGCAndRemoveOffset(raw, out.chroma, out.blue, camera, {100, 1});
    applyCGCAndRemoveOffset(lowRes, lowResOut.chroma, lowResOut.blue, camera, {100, 1});
    for (int x = 0; x < 16; ++x) {
        // The factor applies after the black level is taken off: column 5 gives (1100 - 100) x
        // 1.05 = 1050, while the other order would give 1055.
        const float red = x == 1 ? 1000 : 1000 + 10 * x;
        EXPECT_NEAR(out.chroma.PixelAt(x, 2)->r, red, 0.01);
        EXPECT_NEAR(out.chroma.PixelAt(x, 2)->g, 1200 + 10 * x, 0.01);
        // The mean of the four blue factors 1.4, 1.6, 1.8 and 2.0 is 1.7.
        EXPECT_NEAR(out.chroma.PixelAt(x, 2)->b, 1700 + 10 * x, 0.01);
        for (int i = 0; i < 4; ++i) EXPECT_NEAR(out.Blue(x, 2, i), 1400 + 200 * i + 10 * x, 0.01);
        EXPECT_NEAR(lowResOut.chroma.PixelAt(x, 2)->r, red, 0.01);
        // With a single blue sample, the first of the four blue gains is used.
        EXPECT_NEAR(lowResOut.Blue(x, 2, 0), 1400 + 10 * x, 0.01);
    }
}

TEST(RawOffset, UnfitColumnGainsAreLeftOut) {
    // In turn: five channels instead of six, fewer gains than columns, a width that doesn't divide
    // into eight equal strips, and a list without rows.
    struct {
        int cols;
        std::vector<uint32_t> sizes;
    } cases[] = {{16, {5, 16}}, {16, {6, 15}}, {12, {6, 16}}, {16, {96}}};
    for (const auto& c : cases) {
        Calibration camera;
        // A gain of 0.5 would mean a factor of 0.5 / 1.5, about 333 instead of 1000, so a table
        // used by mistake would show.
        camera.Put("ColumnGains_HI", c.sizes,
                   std::vector<float>(c.sizes[0] * (c.sizes.size() > 1 ? c.sizes[1] : 1), 0.5f));
        const auto raw = Paint<FPixelClass32RGBBBB>(c.cols, 2, Flat{1100});
        Planes<FPixelClass32RGBBBB> out(raw);
        applyCGCAndRemoveOffset(raw, out.chroma, out.blue, camera, {100, 1});
        for (const auto& pixel : out.chroma) EXPECT_EQ(FColorFloat32(pixel), FColorFloat32(1000));
    }
}

}  // namespace
