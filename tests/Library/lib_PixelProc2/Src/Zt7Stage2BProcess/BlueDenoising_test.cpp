/*
 * Holds the two filters for the blue plane against plain loops that do the same sums pixel by
 * pixel, and checks how much of their result BlendNR takes. Clean sends a plane through
 * BlueDenoising with a given filter and the blending of AllOfIt, so its result shows the filter
 * alone. The BlendNR tests need no filter: they change a job and its parameters and read the
 * resulting amounts.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueDenoising.h"

#include <gmock/gmock.h>

#include <limits>
#include <numeric>

#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BilateralFilterMono.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/HistBilateralFilter.h"
#include "tests/Library/lib_PixelProc2/Src/Zt7Stage2BProcess/PlainLuma.h"
#include "tests/kit/Pictures.h"

using FPixelProc2::kBluePlaneNoise, FPixelProc2::kComposedBluePlaneNoise;

namespace {

// Settings that take the filter's result as it is.
BlendNR AllOfIt() {
    DevelopJob job;
    job.m_pProfile = &kCorvelProfile;
    job.m_Geometry.m_uiISOReduction = 2;
    Zt7Stage2BProcParams params;
    params.m_fLumaNRstrength = 1;
    return BlendNR(job, params);
}

Picture<FPixelClassFlt32Mono> Clean(const Picture<FPixelClassFlt32Mono>& plane, const BlueFilter& filter) {
    Picture<FPixelClassFlt32Mono> clean(plane.GetCols(), plane.GetRows());
    const BlendNR blending = AllOfIt();
    // The filtered plane arrives in pieces of rows, each with its place and length, and is put
    // together here. The other row that comes with it isn't needed.
    BlueDenoising(filter, blending, nullptr)
        .Run(plane, nullptr, [&](int x, int y, int count, const float*, const float* row) {
            std::copy_n(row, count, clean.PixelAt(x, y));
        });
    return clean;
}

// Noise around a step, and a few pixels at the ends of the scale.
Picture<FPixelClassFlt32Mono> NoisyStep(int cols, int rows, double level) {
    // 20 columns at the level and 20 at 0.6 of it take turns, with up to 20 percent of noise. For
    // a level of 40 that gives 14.2 to 43 after the 5 is taken off. The lambda is mutable because
    // it owns the noise and draws from it for each pixel.
    auto plane = Paint<FPixelClassFlt32Mono>(cols, rows, [level, noise = Noise(-0.2, 0.2)](int x, int, int) mutable {
        return (x % 40 < 20 ? level : 0.6 * level) * (1 + noise()) - 5;
    });
    plane.begin()[plane.Count() / 2] = 65535;
    return plane;
}

}  // namespace

TEST(BlueDenoising, FiltersAsThePlainLoopsDo) {
    // The first size needs four tiles. The other two are smaller than some windows: with 4 columns
    // and 11 taps no pixel has a whole window, so the plane has to come out as it was.
    for (int window : {11, 5, 3, 21})
        for (float level : {40.0f, 900.0f, 12000.0f})
            for (FSize size : {FSize(BlueTile::kCols + 27, BlueTile::kRows + 13), FSize(21, 12), FSize(4, 40)}) {
                const int half = window / 2, cols = size.GetCols(), rows = size.GetRows();
                const auto plane = NoisyStep(cols, rows, level);
                const auto histogram = Clean(plane, HistBilateralFilter(kBluePlaneNoise, 0.1f, window));
                const auto direct = Clean(plane, BilateralFilterMonoZt7(kBluePlaneNoise, 0.1f, window));
                for (int y = 0; y < rows; ++y)
                    for (int x = 0; x < cols; ++x) {
                        // The left border and the seam between the tiles are still compared.
                        if (x > 50 && x < BlueTile::kCols - 6) continue;  // more of the same
                        const float own = *plane.PixelAt(x, y);
                        // The window has to fit in at the left, the right and the top; the bottom
                        // differs between the filters.
                        const bool sides = x >= half && x < cols - half && y >= half;
                        // Compared without tolerance: the filter has to give the very floats of
                        // the plain loop, and the input where the window doesn't fit.
                        ASSERT_EQ(histogram.PixelAt(x, y)->v,
                                  sides && y < rows - half ? PlainHistogramFilter(plane, x, y, half, 0.1f) : own)
                            << window << " taps, " << x << ", " << y;
                        // The direct filter stops one column earlier and leaves out four rows at
                        // the bottom whatever the window. With 11 taps on 21 x 12 pixels the
                        // histogram filters columns 5 to 15 and rows 5 to 6, this one columns 5 to
                        // 14 and rows 5 to 7. In row 7 the window reaches one row below the plane.
                        ASSERT_EQ(direct.PixelAt(x, y)->v, sides && x < cols - half - 1 && y < rows - 4
                                                               ? PlainBilateralFilter(plane, x, y, half, 0.1f)
                                                               : own)
                            << window << " taps, " << x << ", " << y;
                    }
            }
}

TEST(BlueDenoising, KnowsGainsSparseWindowsAndCompositions) {
    const int cols = BlueTile::kCols + 27, rows = BlueTile::kRows + 13;
    const auto plane = NoisyStep(cols, rows, 900);
    *plane.PixelAt(100, 20) = {30000};  // like none of its window
    // Where no gain can be undone, the filter works as if it were 1.
    auto withGains = [&](double none, double negative) {
        return Paint<FPixelClassFlt32Mono>(cols, rows, [=, noise = Noise(0.5, 2)](int, int y, int) mutable {
            // Drawn even where it isn't used, so that both maps have the same gains in the
            // remaining rows.
            const double gain = noise();
            return y % 5 == 0 ? none : y % 5 == 1 ? negative : gain;
        });
    };
    const auto gains = withGains(0, -2), usable = withGains(1, 1);
    for (const PlainOptions& options :
         {PlainOptions{true}, {false, true}, {false, false, &usable}, {true, true, &usable}}) {
        BilateralFilterMonoZt7 filter(kBluePlaneNoise, 0.1f, 11, options.composed);
        filter.m_bSkipColumns = options.skipColumns;
        // The filter gets the map with 0 and -2, the plain loop the one with 1 in those places.
        // They agree only if the filter takes such gains for 1.
        if (options.gains) filter.m_pGainMap = &gains;
        const auto clean = Clean(plane, filter);
        // Five rows above and four below are left out, where the filter keeps the input. Of the
        // columns, 5 is the first to be filtered and cols - 7 the last.
        for (int y = 5; y < rows - 4; ++y)
            for (int x : {5, 100, 511, 512, 520, cols - 7})
                ASSERT_EQ(clean.PixelAt(x, y)->v, PlainBilateralFilter(plane, x, y, 5, 0.1f, options))
                    << x << ", " << y;
    }
}

TEST(BlueDenoising, KnowsTheNoiseOfACompositionFromItsFrames) {
    // Of the 15 places only the first stands for a frame; the others hold the largest float as
    // their ratio.
    std::vector<float> ratios(15, std::numeric_limits<float>::max());
    std::vector<double> exact(15), weights(65536, 1);
    ratios[0] = 1, exact[0] = 1;
    // Holds pointers into the vectors, which therefore have to outlive it and the filters made
    // from it.
    const FrameStatistics single = {ratios.data(), exact.data(), weights.data(), weights.data()};
    // A flat picture with one pixel that differs by three times the noise: the mean of its window takes it in, as the
    // boost for compositions is large.
    auto plane = Paint<FPixelClassFlt32Mono>(25, 25, Flat{1000});
    plane.PixelAt(12, 12)->Set(1080);
    const auto clean = Clean(plane, BilateralFilterMonoZt7(kComposedBluePlaneNoise, 1, 11, single));
    // All 121 pixels of the 11 x 11 window weigh nearly the same, so the 80 is spread over them:
    // 1000 + 80 / 121 = 1000.66.
    EXPECT_NEAR(clean.PixelAt(12, 12)->v, 1000 + 80 / 121.0, 0.01);

    // A frame of a hundredth of the light, whose noise counts 10,000 times as much, changes nothing.
    ratios[2] = 100, exact[2] = 100;
    // single points to the vectors, so a filter made from it now sees the second frame without
    // further ado.
    EXPECT_NEAR(Clean(plane, BilateralFilterMonoZt7(kComposedBluePlaneNoise, 1, 11, single)).PixelAt(12, 12)->v,
                clean.PixelAt(12, 12)->v, 0.01);
}

TEST(BlendNR, TakesMoreOfTheFilteredPlaneWhereTheSettingsSaySo) {
    DevelopJob job;
    job.m_pProfile = &kCorvelProfile;
    job.m_Capture.m_fISOGain = 1;
    job.m_Values.m_dLuma = 0.25;
    Zt7Stage2BProcParams params;
    params.m_fLumaNRstrength = 0.25f;
    // Makes a new BlendNR each time, so a change to the job or the parameters counts from the next
    // call on.
    auto blend = [&](float level) {  // of 16384, which stands for a saturated sample
        const float filtered = level * job.GetSaturationLevel() / 16384;
        // The unfiltered plane is 0, so what comes out, divided by the filtered value, is the part
        // taken of it. All eight lanes are equal, and any of them would do.
        return BlendNR(job, params).Blend(AllFloat8(0), AllFloat8(filtered))[3] / filtered;
    };
    EXPECT_NEAR(blend(100), 0.33, 1e-6);
    EXPECT_NEAR(blend(8192), 0.46, 1e-6);
    job.m_bComposedNoise = true;
    EXPECT_NEAR(blend(64), 0.05, 1e-6);
    EXPECT_NEAR(blend(1024), 0.4, 1e-6);
    // Each setting is put back before the next is tried, so that one change explains each new
    // amount. Only the style stays, and the reduced processing below is tried on top of it.
    job.m_bComposedNoise = false;
    job.m_Settings.m_bComposed = true;
    EXPECT_NEAR(blend(1024), 0.25, 1e-6);
    job.m_Settings.m_bComposed = false;
    job.m_Capture.m_fISOGain = 0.8f;
    EXPECT_NEAR(blend(100), 0.25, 1e-6);
    job.m_Capture.m_fISOGain = 1;
    job.m_Settings.m_usColorModeName = "Portrait";
    EXPECT_NEAR(blend(8192), 0.4, 1e-6);
    job.m_Settings.m_bReducedImageProc = true;
    params.m_fReduction = 0.4f;
    EXPECT_NEAR(blend(8192), 0.25, 1e-6);
}

TEST(BlendNR, StrengthFollowsStyleThenMonochromeThenLevel) {
    // The columns are the entries 0, 5, 8 and 14 of the amounts. Portrait comes before monochrome,
    // as the first row shows, but only in this spelling: "portrait" gets the amounts for
    // monochrome. The strength caps the amounts, and one of 3 counts no more than 1. Without style
    // or monochrome m_dLuma goes in steps, one of which begins at 0.5: 0.49 still gives 0.33 at
    // first.
    struct {
        const char* style;
        bool monochrome;
        float strength;
        double luma;
        double first, sixth, ninth, last;
    } const cases[] = {
        {"Portrait", true, 1, 0.5, 0.7, 0.7, 0.5, 0.5},
        {"Portrait", false, 0.1f, 0.5, 0.1f, 0.1f, 0.1f, 0.1f},
        {"Portrait", false, 3, 0.5, 1, 1, 1, 1},
        {"portrait", true, 1, 0.5, 0.6, 0.6, 0.5, 0.4},
        {"", false, 1, 0, 0, 0, 0, 0},
        {"", false, 1, 0.49, 0.33, 0.33, 0.34, 0.46},
        {"", false, 1, 0.5, 0.5, 0.5, 0.52, 0.7},
        {"", false, 1, 0.75, 0.62, 0.62, 0.64, 0.87},
        {"", false, 1, 1, 0.72, 0.72, 0.74, 1},
    };
    for (const auto& c : cases) {
        DevelopJob job;
        job.m_Settings.m_usColorModeName = c.style;
        job.m_Settings.m_bBnW = c.monochrome;
        job.m_Values.m_dLuma = c.luma;
        const BlendAmounts amounts = Initialize_ptsBlendNRLUT(job, c.strength);
        // ElementsAre compares exactly. The 0.1f in the cases is therefore the float that was
        // handed in as the strength, which differs from the double 0.1.
        EXPECT_THAT((std::array{amounts[0], amounts[5], amounts[8], amounts[14]}),
                    testing::ElementsAre(c.first, c.sixth, c.ninth, c.last))
            << c.style << " " << c.luma;
    }
}
