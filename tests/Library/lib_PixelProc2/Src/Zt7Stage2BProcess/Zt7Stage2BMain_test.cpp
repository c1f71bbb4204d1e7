/*
 * Runs Zt7Stage2BMain on small pictures and checks the output, the signed detail in sharpL and
 * what happens to inputs and memory. The fixture owns the buffers and lends them through job and
 * params, so a test changes a few settings and calls Run, or calls the function itself when its
 * inputs must differ. The fixture's colours have half the size of the output, while its blue plane
 * has the full size. Tests that compare two runs copy the first result before the second run
 * overwrites it.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Zt7Stage2BMain.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <new>
#include <vector>

#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestoredImage.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage2BProcess/PlainLuma.h"
#include "tests/kit/FrameSeries.h"
#include "tests/kit/Pictures.h"

namespace {

constexpr int kCols = 70, kRows = 98, kHalfCols = kCols / 2, kHalfRows = kRows / 2;
using ColorImage = FPixmapTemplate<FPixelClassFlt32RGB>;

class Stage2B : public testing::Test {
protected:
    Stage2B() {
        job.m_pProfile = &kPellionProfile;
        job.m_Settings.m_uiCameraType = 23;
        job.m_Capture.m_fISOGain = 1;
        job.m_Values.m_dLuma = 0.5;
        job.m_pCancel = &cancel;
        params.m_fNoiseScaling = 0.1f;
        params.m_fResidualLevel = 1;
        // params keeps pointers into the fixture's vectors, so a test must not resize them.
        params.m_Scratch = {scratch.data(), scratch.size()};
        params.m_SatMapUp = {satMapUp.data(), satMapUp.size()};
        params.m_pSatMapSrc = &saturation;
    }

    // The same colours serve as the preprocessed, the stage 1 and the stage 2 picture.
    void Run() { Zt7Stage2BMain({output, sharpL, colors, colors, colors, blue}, job, params); }
    // The output's pixels and its detail.
    std::vector<int> Result() const {
        // Widened to int, both pictures fit into one vector that compares with ==.
        std::vector<int> all;
        for (const FPixelClass48RGB& pixel : output) all.insert(all.end(), {pixel.r, pixel.g, pixel.b});
        for (const FPixelClass16SMono& pixel : sharpL) all.push_back(pixel);
        return all;
    }

    // Ten bytes for each pixel are not enough without the 20000 on top, as
    // ShortMemoryIsAFailureAndWritesNothing shows.
    std::vector<unsigned char> scratch = std::vector<unsigned char>(kCols * kRows * 10 + 20000);
    std::vector<unsigned char> satMapUp = std::vector<unsigned char>(kCols * kRows);
    std::atomic<bool> cancel = false;
    DevelopJob job;
    Zt7Stage2BProcParams params;
    Picture<FPixelClass8Mono> saturation{kHalfCols, kHalfRows};
    Picture<FPixelClassFlt32RGB> colors = Paint<FPixelClassFlt32RGB>(kHalfCols, kHalfRows, Ramp{500, 9, 4, 100});
    Picture<FPixelClassFlt32Mono> blue = Paint<FPixelClassFlt32Mono>(kCols, kRows, Noise(700, 1300));
    Picture<FPixelClass48RGB> output{kCols, kRows};
    Picture<FPixelClass16SMono> sharpL{kCols, kRows};
};

}  // namespace

TEST_F(Stage2B, GivesColoursTheBrightnessOfTheBluePlane) {
    std::ranges::fill(colors, [] {
        FPixelClassFlt32RGB p;
        return p = FColorFloat32(500, 400, 300);
    }());
    std::ranges::fill(blue, FPixelClassFlt32Mono{300});
    for (int y = 0; y < kRows; ++y)
        std::fill(blue.PixelAt(kCols / 2, y), blue.PixelAt(kCols, y), FPixelClassFlt32Mono{600});
    Run();
    EXPECT_EQ(FColorInt(*output.PixelAt(12, 50)), FColorInt(500, 400, 300));
    EXPECT_EQ(FColorInt(*output.PixelAt(4, 50)), FColorInt());  // the border
    const FPixelClass48RGB bright = *output.PixelAt(kCols - 12, 50);
    // With the 5 that PlainRestore adds on both sides the ratio is 605 / 305, or 1.98 and not 2,
    // which is one reason for the tolerance.
    EXPECT_NEAR(bright.b, 600, 12);
    EXPECT_NEAR(bright.r, 1000, 20);
    EXPECT_EQ(sharpL.PixelAt(12, 50)->v, 0);
    // The edge lies between columns 34 and 35, so the detail is positive on its bright side and
    // negative on its dark side.
    EXPECT_GT(sharpL.PixelAt(kCols / 2, 50)->v, 100);
    EXPECT_LT(sharpL.PixelAt(kCols / 2 - 1, 50)->v, -100);
}

// Each input differs from the others and from row to row. The blue plane's noise stays.
TEST_F(Stage2B, EqualsThePlainWayOnEveryRow) {
    auto colorsFrom = [](double low, double high, uint64_t seed) {
        return Paint<FPixelClassFlt32RGB>(kHalfCols, kHalfRows, Noise(low, high, seed));
    };
    const auto preprocessed = colorsFrom(600, 3000, 1), stage1 = colorsFrom(650, 2950, 2),
               stage2 = colorsFrom(900, 4000, 3);
    Paint(blue.begin(), kCols, kRows, Noise(1790, 1810));
    job.m_Geometry.m_uiISOReduction = 2;
    params.m_fResidualSlider = 1;
    for (const SensorProfile* profile : {&kPellionProfile, &kCorvelProfile}) {
        job.m_pProfile = profile;
        Zt7Stage2BMain({output, sharpL, preprocessed, stage1, stage2, blue}, job, params);

        Picture<FPixelClass48RGB> guide(kCols, kRows);
        ResizeImage(&guide, &preprocessed, true, RESIZE_CUBIC, 2, scratch.data(), scratch.size());
        std::vector<ResidualRow> rows(kRows, ResidualRow(kCols));
        for (int y = 5; y <= kRows - 5; ++y) {
            std::vector<float> own(kCols + 8);
            for (int x = 0; x < kCols; ++x) own[x] = *blue.PixelAt(x, y);
            // The blue row changes the guide before PlainRestore compares stage 1 with it, so this
            // has to come first.
            ApplyRawResidual(own.data(), kCols, guide.GetRowPtr(y));
            for (int x = 0; x < kCols; x += 8) {
                Color8 color{};
                Float8 ratio{};
                for (int i = 0; i < 8; ++i) {
                    // The last group starts at column 64 and reaches 71, past the last column 69.
                    // Skipped lanes keep 0, which is also what the border holds.
                    if (x + i < 5 || x + i >= kCols - 5) continue;
                    const PlainRestored restored =
                        PlainRestore(stage1, stage2, *guide.PixelAt(x + i, y), own[x + i], x + i, y, {false, 9000},
                                     profile->levelAdaptiveResidual);
                    color.r[i] = restored.color.r, color.g[i] = restored.color.g, color.b[i] = restored.color.b;
                    ratio[i] = restored.ratio;
                }
                rows[y].Set(x, color, ratio);
            }
        }
        const SharpL detail(1, 1, true);
        // Detail needs the rows above and below, so rows 0 and 97 are not compared.
        for (int y = 1; y < kRows - 1; ++y) {
            FPixelClass48RGB pixels[kCols];
            FPixelClass16SMono sharp[kCols];
            // 1.8 is the strength that goes with the settings above; other settings may need
            // another number here.
            ApplyResidual(rows[y], kCols, 1.8f, pixels);
            detail.PartialResidualCreateSharpL(rows[y - 1], rows[y], rows[y + 1], kCols, sharp);
            for (int x = 0; x < kCols; ++x) {  // the strength is worked out to another last bit
                const FPixelClass48RGB& pixel = *output.PixelAt(x, y);
                EXPECT_NEAR(pixel.r, pixels[x].r, 1) << x << ' ' << y;
                EXPECT_NEAR(pixel.g, pixels[x].g, 1) << x << ' ' << y;
                EXPECT_NEAR(pixel.b, pixels[x].b, 1) << x << ' ' << y;
            }
            EXPECT_EQ(std::memcmp(sharpL.GetRowPtr(y), sharp, sizeof sharp), 0) << y;
        }
    }
}

TEST_F(Stage2B, OnlyReadsItsInputsEvenInsideItsOutput) {
    const std::vector<FPixelClassFlt32Mono> before(blue.begin(), blue.end());
    Run();
    // Copied now, because the inputs of the second run are laid over the output.
    const std::vector<int> apart = Result();
    EXPECT_EQ(std::memcmp(before.data(), blue.GetBuffer(), blue.GetBytes()), 0);

    const ColorImage preprocessed(output.GetBuffer(), kHalfCols, kHalfRows);
    // Two half-size pictures of 35 x 49 pixels with 12 bytes each take 41160 bytes, just the 70 x
    // 98 x 6 of the output. The function must therefore have read its colours before it writes
    // over them.
    const ColorImage stage1(preprocessed.GetBuffer() + colors.Count(), kHalfCols, kHalfRows);
    std::copy(colors.begin(), colors.end(), preprocessed.GetBuffer());
    std::copy(colors.begin(), colors.end(), stage1.GetBuffer());
    Zt7Stage2BMain({output, sharpL, preprocessed, stage1, colors, blue}, job, params);
    EXPECT_EQ(Result(), apart);
}

TEST_F(Stage2B, ShortMemoryIsAFailureAndWritesNothing) {
    const std::vector<int> untouched = Result();
    params.m_Scratch.m_ullFree = kCols * kRows * 10;
    EXPECT_THROW(Run(), std::bad_alloc);
    params.m_Scratch = {};
    EXPECT_THROW(Run(), std::bad_alloc);
    cancel = true;
    // Scratch is still empty here, so returning without an exception shows that cancelling is
    // noticed before the lack of memory.
    Run();
    EXPECT_EQ(Result(), untouched);
}

TEST_F(Stage2B, DetailFadesInSaturatedPlacesIfThereIsRoomForTheirMap) {
    job.m_Values.m_dHighB = 1;
    Run();
    const std::vector<FPixelClass16SMono> full(sharpL.begin(), sharpL.end());
    for (int y = 0; y < kHalfRows; ++y) std::fill_n(saturation.GetRowPtr(y), kHalfCols / 2, FPixelClass8Mono{100});
    Run();
    auto at = [&](int x) { return 50 * kCols + x; };
    for (int x = 8; x < kCols - 8; ++x) {
        // The marked half ends near the middle once the map is enlarged, so the columns around it
        // are left out.
        if (std::abs(x - kCols / 2) < 8) continue;
        // A map value of 100 gives a factor of 0.415, and the cast cuts towards zero: detail of
        // 100 becomes 41.
        EXPECT_EQ(sharpL.begin()[at(x)],
                  x < kCols / 2 ? static_cast<int16_t>(full[at(x)] * (1 + static_cast<double>(100 * -0.0039f * 1.5f)))
                                : full[at(x)].v)
            << x;
    }
    // With one byte too few for the enlarged map there is no exception, unlike with scratch: the
    // detail just keeps its full strength.
    params.m_SatMapUp.m_ullFree--;
    Run();
    EXPECT_EQ(std::memcmp(full.data(), sharpL.GetBuffer(), sharpL.GetBytes()), 0);
}

// Previews and small files have colours of the plane's size.
TEST_F(Stage2B, PreviewsNeedNoEnlargement) {
    const auto same = Paint<FPixelClassFlt32RGB>(kCols, kRows, Flat{800});
    std::ranges::fill(blue, FPixelClassFlt32Mono{800});
    for (EImageSize size : {IMAGE_SIZE_LOW, IMAGE_SIZE_HI}) {
        job.m_Settings.m_eImageSize = size;
        job.m_Settings.m_bReducedImageProc = size == IMAGE_SIZE_HI;
        // The colours of stage 1 lie in the output's memory and beyond.
        std::vector<FPixelClassFlt32RGB> memory(same.begin(), same.end());
        // The output takes the first half of this memory, over the colours of stage 1, so the
        // memory is filled anew for each size.
        const FPixmapTemplate<FPixelClass48RGB> place(memory.data(), kCols, kRows);
        Zt7Stage2BMain({place, sharpL, same, ColorImage(memory.data(), kCols, kRows), same, blue}, job, params);
        // The outermost pixels count here too: without enlargement there is no black border.
        EXPECT_TRUE(std::all_of(place.GetBuffer(), place.GetBuffer() + kCols * kRows, [](const FPixelClass48RGB& p) {
            return p.r == 800 && p.g == 800 && p.b == 800;
        })) << size;
    }
}

TEST_F(Stage2B, CompositionsAreBrightenedInTheDark) {
    const FrameSeries series;
    job.m_Frames = series.Get();
    job.m_Settings.m_bComposed = true;
    Paint(colors.begin(), kHalfCols, kHalfRows, Flat{900});
    std::ranges::fill(blue, FPixelClassFlt32Mono{900});
    *blue.PixelAt(40, 20) = {924};  // noise of a composition, not of an exposure
    for (int i = 0; i < 4; ++i) *blue.PixelAt(40 + i % 2, 50 + i / 2) = {1100};
    params.m_fLumaNRstrength = 0.5f;
    Run();
    EXPECT_EQ(FColorInt(*output.PixelAt(20, 20)), FColorInt(3448));  // 9000 x 0.1 ^ (1 / 2.4)
    EXPECT_GT(output.PixelAt(40, 20)->b, 3460);
    // 900 and 1100 encode to 3448 and about 3749, whose middle is near 3599.
    EXPECT_NEAR(output.PixelAt(40, 50)->b, 3603, 10);  // half of the spot is left

    Picture<FPixelClass48RGB> quick(kHalfCols, kHalfRows);
    // The quick way gets neither blue plane nor params, only half-size colours, and must encode
    // them alike.
    Zt7Stage2BMainQuickDis(quick, colors, job);
    EXPECT_EQ(FColorInt(*quick.PixelAt(3, 3)), FColorInt(3448));
}

TEST_F(Stage2B, ASingleExposureCanHaveTheNoiseOfAComposition) {
    Paint(colors.begin(), kHalfCols, kHalfRows, Flat{900});
    std::ranges::fill(blue, FPixelClassFlt32Mono{900});
    *blue.PixelAt(20, 20) = {924};  // stands out by more than the noise of an exposure, by less than the other
    Run();
    EXPECT_EQ(FColorInt(*output.PixelAt(20, 20)), FColorInt(900));
    // This flag alone makes the difference: the same pixel comes out at 900 before and above 905
    // after. The job itself is not composed, so flat areas stay at 900 and are not brightened.
    job.m_bComposedNoise = true;
    Run();
    EXPECT_GT(output.PixelAt(20, 20)->b, 905);
    EXPECT_EQ(FColorInt(*output.PixelAt(40, 40)), FColorInt(900));

    // In a small file, too: spots that would stand out of an exposure are averaged, stronger ones stay.
    job.m_Settings.m_eImageSize = IMAGE_SIZE_LOW;
    job.m_Geometry.m_uiISOReduction = 2;
    params.m_fLumaNRstrength = 1;
    const auto same = Paint<FPixelClassFlt32RGB>(kCols, kRows, Flat{900});
    for (int i = 0; i < 4; ++i) {
        *blue.PixelAt(20 + i % 2, 50 + i / 2) = {980};
        *blue.PixelAt(50 + i % 2, 50 + i / 2) = {1100};
    }
    Zt7Stage2BMain({output, sharpL, same, same, same, blue}, job, params);
    EXPECT_NEAR(output.PixelAt(20, 50)->b, 900, 4);
    EXPECT_NEAR(output.PixelAt(50, 50)->b, 1100, 2);
}
