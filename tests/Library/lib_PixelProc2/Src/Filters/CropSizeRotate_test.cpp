/*
 * Checks cropping, scaling and turning of pictures against a slow reference that works out one
 * pixel at a time. Compare runs a function over all geometries and asks Plain, with the weights
 * from MakeInterpKernel, for each expected sample; CompareColor and CompareMono add the rules for
 * rounding, limits and places outside. Further tests cover turning at equal sizes, the kernel
 * itself, and the variant that also applies a curve and makes luma.
 */
#include "Library/lib_PixelProc2/Src/Filters/CropSizeRotate.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

using namespace FPixelProc2;

namespace {

// `output` is the size of the whole picture after turning, and `crop` the part of it that is
// really made.
struct Geometry {
    FRect source;
    FSize output;
    FRect crop;
    unsigned int rotation;
};

// The plain way to one blended pixel: its place in 32-bit fixed point, then 16 products added one after the other.
struct Plain {
    uint32_t x, y;

    Plain(const Geometry& g, int col, int row) {
        // Odd quarter turns swap the sides, so the scales have to be taken from the swapped output
        // size. 450 / 90 is 5 and counts as turned.
        bool turned = g.rotation / 90 % 2;
        int cols = turned ? g.output.GetRows() : g.output.GetCols();
        int rows = turned ? g.output.GetCols() : g.output.GetRows();
        // The step is cut to a whole number, and the error adds up along the row, so the order of
        // the divisions matters: 61 columns on 150 give 26651, not 26651.3.
        auto stepX = static_cast<int>(65536 / (static_cast<double>(cols) / g.source.GetCols()));
        auto stepY = static_cast<int>(65536 / (static_cast<double>(rows) / g.source.GetRows()));
        int left = g.source.GetLeft() * 65536, right = g.source.GetX1() * 65536;
        int top = g.source.GetTop() * 65536, bottom = g.source.GetY1() * 65536;
        // The crop counts in the turned output, so it is added before columns and rows are mapped
        // to the source.
        col += g.crop.GetLeft(), row += g.crop.GetTop();
        switch (g.rotation % 360) {
            case 0:
                Set(left + col * stepX, top + row * stepY);
                break;
            case 90:
                // Going right in the output means going up in the source, and going down means
                // going right.
                Set(left + row * stepX, bottom - col * stepY);
                break;
            case 180:
                Set(right - col * stepX, bottom - row * stepY);
                break;
            default:
                Set(right - row * stepX, top + col * stepY);
        }
    }
    void Set(int newX, int newY) { x = static_cast<uint32_t>(newX), y = static_cast<uint32_t>(newY); }
    bool IsInside(const FPixmap& source) const {
        auto cols = static_cast<uint32_t>(source.GetCols()), rows = static_cast<uint32_t>(source.GetRows());
        // The kernel reaches one pixel back and two ahead. With 61 columns x has to be below 59,
        // so the last one read is 58 + 2 = 60. Places left of or above the picture were negative,
        // are huge as unsigned numbers and fail the upper test.
        return x >= 0x20000 && y >= 0x20000 && x >> 12 < cols * 16 - 32 && y >> 12 < rows * 16 - 32;
    }
    template <class Pixel>
    double Blend(const FPixmapTemplate<Pixel>& source, const float* kernel, int channel) const {
        using Sample = typename Pixel::Sample;
        // Samples are compared for equality, so the type of the sum and the order of adding are
        // part of the result: float for float samples, double for whole ones.
        std::conditional_t<std::is_same_v<Sample, float>, float, double> sum = 0;
        // There are 16 by 16 places within a pixel with 16 weights each. For x = 2.5 and y = 2.25
        // the weights start at (4 * 16 + 8) * 16 = 1152.
        const float* weight = kernel + ((y >> 12 & 15) * 16 + (x >> 12 & 15)) * 16;
        for (int row = -1; row < 3; ++row)
            for (int col = -1; col < 3; ++col) {
                auto pixel = source.PixelAt(static_cast<int>(x >> 16) + col, static_cast<int>(y >> 16) + row);
                float product = static_cast<float>(reinterpret_cast<const Sample*>(pixel)[channel]) * *weight++;
                sum += product;
            }
        return sum;
    }
};

// Unequal steps, both kernel shapes, enlarged and reduced, up to all edges of a 61 x 47 picture, each way round. Turned
// rows are worked on in pieces of 512 pixels, so one output is higher.
std::vector<Geometry> Geometries() {
    // Five turns, four outputs and two sources make 40 geometries. The crop starts at (3, 2) so
    // that a forgotten offset shows, and of 530 rows it still leaves 527, more than one piece.
    std::vector<Geometry> all;
    for (unsigned int rotation : {0, 90, 180, 270, 450})
        for (FSize output : {FSize(150, 110), FSize(110, 150), FSize(23, 19), FSize(61, 530)})
            for (FRect source : {FRect(0, 0, 61, 47), FRect(7, 5, 50, 44)})
                all.push_back({source, output, FRect(3, 2, output.GetCols(), output.GetRows() - 1), rotation});
    return all;
}

// Compares every sample of every geometry; `expected(plain, channel)` tells the value.
template <class Target, class Run, class Expected>
void Compare(Run run, Expected expected) {
    using Sample = typename Target::Sample;
    for (const Geometry& g : Geometries()) {
        // The 77 makes samples visible that the function leaves alone; CompareMono counts on it.
        auto target = Paint<Target>(g.crop.GetCols(), g.crop.GetRows(), Flat{77});
        run(g, &target);
        bool turned = g.rotation / 90 % 2;
        // The kernel depends on the scales before turning, hence the swapped sides again.
        auto kernel = MakeInterpKernel(
            static_cast<double>(turned ? g.output.GetRows() : g.output.GetCols()) / g.source.GetCols(),
            static_cast<double>(turned ? g.output.GetCols() : g.output.GetRows()) / g.source.GetRows());
        for (int y = 0; y < target.GetRows(); ++y)
            for (int x = 0; x < target.GetCols(); ++x)
                for (int c = 0; c < static_cast<int>(sizeof(Target) / sizeof(Sample)); ++c)
                    ASSERT_EQ(reinterpret_cast<Sample*>(target.PixelAt(x, y))[c],
                              static_cast<Sample>(expected(Plain(g, x, y), kernel.get(), c)))
                        << "rotation " << g.rotation << ", output " << g.output.GetCols() << ": " << x << ", " << y
                        << ", channel " << c;
    }
}

template <class Source, class Target>
void CompareColor(double low, double high, bool clamp, double least, double most) {
    auto source = Paint<Source>(61, 47, Noise(low, high));
    constexpr bool kWhole = std::is_integral_v<typename Target::Sample>;
    Compare<Target>(
        [&](const Geometry& g, auto* target) {
            double factor =
                CropSizeRotateZt6(&source, g.source, FSize(50, 9), g.output, g.crop, g.rotation, clamp, target);
            // The factor relates the width before turning to the 50 of the size passed in: 150 x
            // 110 gives 3 upright and 2.2 when turned.
            EXPECT_EQ(factor, (g.rotation / 90 % 2 ? g.output.GetRows() : g.output.GetCols()) / 50.0);
        },
        [&](const Plain& at, const float* kernel, int channel) -> double {
            // Outside, whole samples get 8000 in the first channel and 0 in the others; float
            // samples are 0 throughout.
            if (!at.IsInside(source)) return channel == 0 && kWhole ? 8000 : 0;
            double value = at.Blend(source, kernel, channel);
            // A half is added before the limits apply and the fraction is cut off towards zero, so
            // 2.7 becomes 3 but -2.7 becomes -2.
            return kWhole ? std::trunc(std::clamp(value + 0.5, least, most)) : std::clamp(value, least, most);
        });
}

template <class Source, class Target>
void CompareMono(double low, double high, int channel, double least, double most) {
    auto source = Paint<Source>(61, 47, Noise(low, high));
    constexpr bool kWhole = std::is_integral_v<typename Target::Sample>;
    Compare<Target>(
        [&](const Geometry& g, auto* target) {
            CropSizeRotateMono(&source, g.source, FSize(50, 9), g.output, g.crop, g.rotation, target);
        },
        [&](const Plain& at, const float* kernel, int c) -> double {
            // A plane fills a single channel of a color target; the others must keep what was
            // there.
            if (c != channel) return 77;
            if (at.IsInside(source)) {
                double value = std::clamp(at.Blend(source, kernel, 0), least, most);
                // Unlike in color, no half is added: 2.7 becomes 2.
                return kWhole ? std::trunc(value) : value;
            }
            // Outside, a float plane repeats the nearest edge pixel. Other targets get a fixed
            // value, 64 in 8 bits and 8000 elsewhere, float color included.
            if (!std::is_same_v<Target, FPixelClassFlt32Mono>) return sizeof(Target) == 1 ? 64 : 8000;
            return *source.PixelAt(std::clamp(static_cast<int>(at.x) >> 16, 0, 60),
                                   std::clamp(static_cast<int>(at.y) >> 16, 0, 46));
        });
}

}  // namespace

TEST(CropSizeRotate, ColorEqualsThePlainLoop) {
    CompareColor<FPixelClass48RGB, FPixelClass48RGB>(0, 65535, false, 0, 65535);
    CompareColor<FPixelClass48RGB, FPixelClass48RGB>(0, 65535, true, 0, 32767);
    CompareColor<FPixelClass48SRGB, FPixelClass48SRGB>(-32768, 32767, false, -32768, 32767);
    CompareColor<FPixelClass48SRGB, FPixelClass48SRGB>(-32768, 32767, true, 0, 32767);
    // Limits of 1e9 stand for none; with `clamp` set, the range is 0 to 32767 for each type.
    CompareColor<FPixelClassFlt32RGB, FPixelClassFlt32RGB>(-40000, 40000, false, -1e9, 1e9);
    CompareColor<FPixelClassFlt32RGB, FPixelClassFlt32RGB>(-40000, 40000, true, 0, 32767);
    CompareColor<FPixelClassFlt32RGB, FPixelClass48SRGB>(-40000, 40000, false, -32768, 32767);
    CompareColor<FPixelClassFlt32RGB, FPixelClass48SRGB>(-40000, 40000, true, 0, 32767);
}

TEST(CropSizeRotate, PlanesEqualThePlainLoop) {
    CompareMono<FPixelClass8Mono, FPixelClass8Mono>(0, 255, 0, 0, 255);
    CompareMono<FPixelClass16SMono, FPixelClass16SMono>(-32768, 32767, 0, -32768, 32767);
    CompareMono<FPixelClassFlt32Mono, FPixelClassFlt32Mono>(-1, 1, 0, -9, 9);
    // From here on the plane goes into the third channel of a color picture.
    CompareMono<FPixelClassFlt32Mono, FPixelClass48SRGB>(-40000, 40000, 2, -32768, 32767);
    CompareMono<FPixelClassFlt32Mono, FPixelClass48RGB>(-10000, 70000, 2, 0, 65535);
    CompareMono<FPixelClassFlt32Mono, FPixelClassFlt32RGB>(-1, 1, 2, -9, 9);
}

TEST(CropSizeRotate, TurnsWithoutScalingAtEqualSizes) {
    // 1 2 3
    // 4 5 6    inside a frame that must not show
    auto plane = Paint<FPixelClass16SMono>(5, 4, Flat{99});
    auto color = Paint<FPixelClass48RGB>(5, 4, Flat{99});
    for (int i = 0; i < 6; ++i) {
        *plane.PixelAt(1 + i % 3, 1 + i / 3) = static_cast<short>(i + 1);
        *color.PixelAt(1 + i % 3, 1 + i / 3) = FColorInt(i + 1, 50000, 0);
    }
    struct {
        unsigned int rotation;
        FSize size;
        std::vector<int> expected;
    } const cases[] = {{0, {3, 2}, {1, 2, 3, 4, 5, 6}},
                       {90, {2, 3}, {4, 1, 5, 2, 6, 3}},
                       {180, {3, 2}, {6, 5, 4, 3, 2, 1}},
                       {270, {2, 3}, {3, 6, 2, 5, 1, 4}}};
    for (const auto& c : cases) {
        // `inner` begins at (1, 1), past the frame, so that the loupe has to show the same six
        // pixels as the crop.
        FRect all(0, 0, c.size.GetCols(), c.size.GetRows()), inner(1, 1, 0, 0);
        Picture<FPixelClass16SMono> cut(c.size.GetCols(), c.size.GetRows()), loupe(c.size.GetCols(), c.size.GetRows());
        Picture<FPixelClass48RGB> colorCut(c.size.GetCols(), c.size.GetRows());
        CropSizeRotateMono(&plane, FRect(1, 1, 4, 3), c.size, c.size, all, c.rotation, &cut);
        DeleteMarginLoupeLuma(&plane, &loupe, all, inner, c.rotation);
        // At equal sizes the factor is 1, not 3 / 7 from the size passed in.
        EXPECT_EQ(CropSizeRotateZt6(&color, FRect(1, 1, 4, 3), FSize(7, 7), c.size, all, c.rotation, true, &colorCut),
                  1);
        EXPECT_EQ(std::vector<int>(cut.begin(), cut.end()), c.expected) << c.rotation;
        EXPECT_EQ(std::vector<int>(loupe.begin(), loupe.end()), c.expected) << c.rotation;
        for (int i = 0; i < 6; ++i) EXPECT_EQ(FColorInt(colorCut.begin()[i]), FColorInt(c.expected[i], 50000, 0));
    }
    Picture<FPixelClass16SMono> untouched(3, 2);
    // Here 360 is not taken as 0: nothing is written, and the picture is still zero when checked
    // below.
    DeleteMarginLoupeLuma(&plane, &untouched, FRect(0, 0, 3, 2), FRect(1, 1, 0, 0), 360);
    EXPECT_THROW(
        CropSizeRotateMono(&plane, FRect(1, 1, 4, 3), FSize(3, 2), FSize(3, 2), FRect(0, 0, 3, 2), 45, &untouched),
        FExceptionPixelProc2);
    EXPECT_EQ(std::vector<int>(untouched.begin(), untouched.end()), std::vector<int>(6));
}

TEST(CropSizeRotate, KernelFollowsTheFadedSinc) {
    struct {
        double x, y;
        bool radial;
    } const cases[] = {{1, 1.1, true}, {1.1, 1, false}, {0.9, 1, false}, {0.5, 0.5, true}, {0.3, 2, false}};
    // A sinc faded by a power of a cosine. The cosine is cut at 0 first, as a negative base with a
    // fractional exponent gives no number. The short value of pi is part of the expected weights.
    auto curve = [](double u, double v, double e, double d) {
        constexpr double kPi = 3.14159;
        return std::sin(kPi * u * d) / (kPi * u * d) * std::pow(std::max(0.0, std::cos(kPi * v * d)), e);
    };
    for (const auto& c : cases) {
        auto along = [&](double s, double other, double d) {
            // The larger of the two scales may go up to 1.1, the other one up to 0.8.
            s = std::min(s, s > other ? 1.1 : 0.8);
            return curve(std::min(0.94 * s, 1.0), 0.25 * std::min(std::pow(s, 0.25), 0.9), std::min(2 * s, 2.0), d);
        };
        double s = (c.x + c.y) / 2;
        auto kernel = MakeInterpKernel(c.x, c.y);
        for (int place = 0; place < 256; ++place) {
            double raw[16], sum = 0;
            for (int tap = 0; tap < 16; ++tap) {
                // Distances are taken from the middle of a sixteenth, so they are at least 1 / 32
                // and the sinc never divides by zero. For place 0 the four columns are 1.03125,
                // 0.03125, 0.96875 and 1.96875 away.
                double dx = std::abs(tap % 4 - 1 - (place % 16 + 0.5) / 16);
                double dy = std::abs(tap / 4 - 1 - (place / 16 + 0.5) / 16);
                raw[tap] = c.radial ? curve(std::min({0.86 * s, 0.43 * (s + 1), 0.88}),
                                            0.25 * std::min(std::pow(s, 0.25), 0.88),
                                            std::min(1.6, std::max(0.7, 1.6 * s)), std::hypot(dx, dy))
                                    : along(c.y, c.x, dy) * along(c.x, c.y, dx);
                sum += raw[tap];
            }
            // Dividing by the sum makes the 16 weights of a place add up to 1, which keeps flat
            // areas at their level.
            for (int tap = 0; tap < 16; ++tap) ASSERT_NEAR(kernel[place * 16 + tap], raw[tap] / sum, 1e-7);
        }
    }
}

TEST(CropSizeRotate, MoreLiftsGreenAndMakesLuma) {
    std::vector<short> twice(32768);
    // From 16384 on the double would no longer fit a short, so the curve stays at 32767.
    for (size_t i = 0; i < twice.size(); ++i) twice[i] = static_cast<short>(std::min<size_t>(2 * i, 32767));
    FLUTTemplate<short, FColorInt16> curve(twice.data(), 32768);
    auto source =
        Paint<FPixelClass48SRGB>(2, 1, [](int x, int, int channel) { return x == 0 && channel == 1 ? 1000 : 500; });
    Picture<FPixelClass48SRGB> target(2, 1);
    Picture<FPixelClass16SMono> luma(2, 1);
    FRect all(0, 0, 2, 1);
    CropSizeRotateMore(&source, all, FSize(2, 1), FSize(2, 1), all, 0, &curve, &target, &luma, 0.5, 21, 0);
    // 999 and more above: (1 + tanh(20.975)) x 10 for red and for blue, multiplied, halved.
    EXPECT_EQ(FColorInt(*target.PixelAt(0, 0)), FColorInt(1000, 2200, 1000));
    // Green is not above red and blue here, so just the curve acts.
    EXPECT_EQ(FColorInt(*target.PixelAt(1, 0)), FColorInt(1000, 1000, 1000));
    // Luma comes from the source before green is lifted: the weighted sum is 775 after rounding,
    // and the curve makes it 1550.
    EXPECT_EQ(*luma.PixelAt(0, 0), 2 * ((5734 * 500 + 9011 * 1000 + 1638 * 500 + 8192) >> 14));
}
