/*
 * Compares the threaded conversions between RGB and L*a*b* with plain per-pixel versions, exactly,
 * on noise of several ranges. Each direction exists for linear values and for values with a gamma,
 * scaled by the saturation level in the settings. The plain functions tell the two apart by their
 * scale alone.
 */
#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Library/lib_PixelProc2/Src/Parameters/LCEData.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

// Works in double and rounds to float once; the results are compared for equality, so the last bit
// counts.
float PowerOf(float x, float y) { return static_cast<float>(std::pow(static_cast<double>(x), static_cast<double>(y))); }

// One pixel at a time, by the definition of L*a*b*; a scale of 0 stands for linear values up to 16383.
FColorInt PlainLab(const FColorInt& rgb, float scale) {
    const int codes[] = {rgb.r, rgb.g, rgb.b};
    float linear[3];
    for (int i = 0; i < 3; ++i) {
        auto v = static_cast<float>(codes[i]);
        linear[i] = scale > 0 ? PowerOf(v / scale, 2.4f) : v / 16383;
    }
    const FColorFloat32 c = RGB2XYZ * FColorFloat32{linear[0], linear[1], linear[2]};
    // Dividing by the white point makes all three values about 1 for white, which puts greys at a*
    // = b* = 0.
    float xyz[3] = {c.r / 0.950456f, c.g, c.b / 1.088754f};
    // The cube root gives way to a straight line near black. Both meet at the limit: 7.787037 *
    // 0.008856452 + 0.13793103 is about 0.206897, the cube root of 0.008856452.
    for (float& t : xyz) t = t >= 0.008856452f ? PowerOf(t, 0.33333334f) : 7.787037f * t + 0.13793103f;
    // The linear factors follow the same rule with a scale of 16383: 16383 / 200 = 81.915. An L*
    // of 100 thus fills half the scale.
    float l = scale > 0 ? scale / 200 : 81.915f, a = scale > 0 ? scale / 600 : 27.305f;
    float b = scale > 0 ? scale / 300 : 54.61f;
    auto code = [](float v) { return static_cast<int>(std::clamp(v + 0.5f, 0.f, 65535.f)); };
    // a* and b* can be negative, so their zero is stored as 32767.
    return {code((116 * xyz[1] - 16) * l), code((xyz[0] - xyz[1]) * 500 * a + 32767),
            code((xyz[1] - xyz[2]) * 200 * b + 32767)};
}

FColorInt PlainRgb(const FColorInt& lab, float scale) {
    float l = scale > 0 ? 200 / scale : 0.012207776f, a = scale > 0 ? 600 / scale : 0.03662333f;
    float b = scale > 0 ? 300 / scale : 0.018311664f;
    float fy = (static_cast<float>(lab.r) * l + 16) / 116;
    float xyz[3] = {static_cast<float>(lab.g - 32767) * a / 500 + fy, fy,
                    static_cast<float>(lab.b - 32767) * -b / 200 + fy};
    // Undoes the two branches of PlainLab; the limit is the value at which they meet, and
    // 0.12841855 is 1 / 7.787037.
    for (float& t : xyz) t = t >= 0.20689656f ? t * t * t : (t - 0.13793103f) * 0.12841855f;
    xyz[0] *= 0.950456f, xyz[2] *= 1.088754f;
    const FColorFloat32 linear = XYZ2RGB * FColorFloat32{xyz[0], xyz[1], xyz[2]};
    auto code = [scale](float v) {
        v = scale > 0 ? PowerOf(v, 0.41666666f) * scale : v * 16383;
        v = std::min(v, scale > 0 ? 65535.f : 65534.f) + 0.5f;
        // A negative linear value makes the power NaN, which passes through std::min; the
        // comparison is then false and the code becomes 0.
        return v > 0 ? static_cast<int>(v) : 0;
    };
    return {code(linear.r), code(linear.g), code(linear.b)};
}

// Source and target are the same single pixel, so this also covers converting in place.
FColorInt Convert(void (*convert)(void*), const FColorInt& color, LCEData* settings = nullptr) {
    Picture<FPixelClass48RGB> picture(1, 1);
    *picture.begin() = color;
    DoThreadedPix(convert, &picture, &picture, 1, settings, 1);
    return *picture.begin();
}

}  // namespace

TEST(LabConversion, EqualsThePlainLoop) {
    LCEData settings;
    // Has to equal the scale in the MXD cases below, as the plain functions do not see the
    // settings.
    settings.m_fSaturationLevel = 28000;
    struct {
        void (*convert)(void*);
        FColorInt (*plain)(const FColorInt&, float);
        float scale;
    } const cases[] = {{rgb2lab_Image, PlainLab, 0},
                       {lab2rgb_Image, PlainRgb, 0},
                       {rgb2lab_Image_MXD, PlainLab, 28000},
                       {lab2rgb_Image_MXD, PlainRgb, 28000}};
    for (const auto& c : cases)
        for (double most : {300, 16383, 65535}) {
            // The largest range goes far beyond the linear white of 16383 and so reaches the upper
            // limits as well.
            auto source = Paint<FPixelClass48RGB>(301, 17, Noise(0, most));
            Picture<FPixelClass48RGB> target(301, 17);
            DoThreadedPix(c.convert, &target, &source, 17, &settings, 4);
            for (size_t i = 0; i < source.Count(); ++i)
                ASSERT_EQ(FColorInt(target.begin()[i]), c.plain(source.begin()[i], c.scale))
                    << (&c - cases) << ": " << source.begin()[i].r << ", " << source.begin()[i].g << ", "
                    << source.begin()[i].b;
        }
}

TEST(LabConversion, KnowsBlackWhiteAndTheLimits) {
    LCEData settings;
    settings.m_fSaturationLevel = 65535;
    // On paper white gives 100 * 81.915 + 0.5 = 8192; the computed value falls just short and is
    // cut to 8191.
    EXPECT_EQ(Convert(rgb2lab_Image, {16383, 16383, 16383}), FColorInt(8191, 32767, 32766));
    EXPECT_EQ(Convert(rgb2lab_Image, {0, 0, 0}), FColorInt(0, 32767, 32767));
    EXPECT_EQ(Convert(lab2rgb_Image, {0, 32767, 32767}), FColorInt(0, 0, 0));
    // The linear way back stops at 65534, the scaled one at 65535.
    EXPECT_EQ(Convert(lab2rgb_Image, {65535, 32767, 32767}), FColorInt(65534, 65534, 65534));
    EXPECT_EQ(Convert(lab2rgb_Image_MXD, {65535, 32767, 32767}, &settings), FColorInt(65535, 65535, 65535));
}
