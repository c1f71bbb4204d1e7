/*
 * Develops the same inputs on the processor and on the device and compares the two pictures that
 * come out, the colours and the sharpness layer, for a list of changes to one basic job. The
 * fixture lends both sides the same scratch memory through the parameters, so the runs follow each
 * other and write their results elsewhere. A second test lends too little and expects an exception
 * with no buffer left on the device.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <vector>

#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Zt7Stage2BMain.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/FrameSeries.h"
#include "tests/kit/Pictures.h"
#include "tests/kit/TestGPU.h"

namespace {

// Both are odd, so a plane of half the size, 69 by 48, leaves out the last column and row.
constexpr int kCols = 139, kRows = 97;

// From black to white, with edges, noise and lone pixels; seen at each `step`-th pixel.
struct Scene {
    int step;
    Noise noise{-1, 1};
    double operator()(int x, int y, int channel) {
        // Integer division makes stairs 6 columns wide and 8 rows high in full-size pixels,
        // whatever the step: pixel (30, 4) at step 2 and (60, 8) at step 1 both give 15000 * (80 /
        // 160)^3 = 1875. The lone pixels below count in the plane's own pixels instead.
        const double level = 15000 * std::pow((x * step / 6 * 6 + y * step % 16 / 8 * 20) / 160.0, 3);
        const double lone = x % 23 == 11 && y % 17 == 3 ? 500 : 0;
        return level * (1 + 0.2 * channel) + lone + noise() * (10 + level / 50);
    }
};

class GPUStage2B : public testing::Test {
protected:
    GPUStage2B() {
        job.m_pProfile = &kPellionProfile;
        job.m_Settings.m_uiCameraType = 23;
        job.m_Settings.m_eImageSize = IMAGE_SIZE_MED;
        job.m_Capture.m_fISOGain = 2;
        job.m_Values.m_dLuma = 0.5;
        job.m_Values.m_dHighB = 0.5;
        job.m_Frames = series.Get();
        params.m_fLumaNRstrength = 0.7f;
        params.m_fNoiseScaling = 1.2f;
        params.m_fResidualLevel = 3;
        params.m_fResidualSlider = 1.25f;
        params.m_Scratch = {scratch.data(), scratch.size()};
        params.m_SatMapUp = {satMapUp.data(), satMapUp.size()};
    }

    std::vector<unsigned char> scratch = std::vector<unsigned char>(kCols * kRows * 10 + 50000);
    std::vector<unsigned char> satMapUp = std::vector<unsigned char>(kCols * kRows);
    const FrameSeries series;
    DevelopJob job;
    Zt7Stage2BProcParams params;
};

// Tells how many samples differ by more than a code.
template <class Pixel>
int CountApart(const Picture<Pixel>& a, const Picture<Pixel>& b) {
    using Sample = typename Pixel::Sample;
    // Reads the pixels as one run of samples, three to a pixel of colour. Samples narrower than
    // int are widened before the subtraction, so the difference of unsigned ones can't wrap.
    const auto *x = reinterpret_cast<const Sample*>(a.begin()), *y = reinterpret_cast<const Sample*>(b.begin());
    int apart = 0;
    for (size_t i = 0; i < a.Count() * sizeof(Pixel) / sizeof(Sample); ++i) apart += std::abs(x[i] - y[i]) > 1;
    return apart;
}

TEST_F(GPUStage2B, MakesThePictureOfTheProcessor) {
    using Job = DevelopJob;
    struct {
        const char* what;
        void (*change)(Job&);
    } const cases[] = {
        {"colours of half the plane's size", [](Job&) {}},
        {"second sensor", [](Job& j) { j.m_pProfile = &kCorvelProfile; }},
        {"older camera", [](Job& j) { j.m_Settings.m_uiCameraType = 22; }},
        {"portrait, high ISO",
         [](Job& j) { j.m_Settings.m_usColorModeName = "Portrait", j.m_Capture.m_fISOGain = 10; }},
        {"preview", [](Job& j) { j.m_Settings.m_bReducedImageProc = true; }},
        {"binned", [](Job& j) { j.m_Settings.m_eImageSize = IMAGE_SIZE_LOW, j.m_Geometry.m_uiISOReduction = 2; }},
        {"composed", [](Job& j) { j.m_Settings.m_bComposed = true; }},
        {"composed preview", [](Job& j) { j.m_Settings.m_bComposed = j.m_Settings.m_bReducedImageProc = true; }},
    };
    OpenCLApp& app = TestGPU();
    for (const auto& c : cases) {
        // The change is made to a copy of the fixture's job, so no case inherits from the one
        // before.
        Job changed = job;
        c.change(changed);
        // Previews and low sizes bring their colours at the full 139 by 97, the rest at half of
        // it; the blue plane is full-size either way.
        const int step = changed.m_Settings.m_bReducedImageProc || changed.m_Settings.IsLow() ? 1 : 2,
                  cols = kCols / step, rows = kRows / step;
        const auto blue = Paint<FPixelClassFlt32Mono>(kCols, kRows, Scene{1});
        const auto preprocessed = Paint<FPixelClassFlt32RGB>(cols, rows, Scene{step});
        const auto stage1 = Paint<FPixelClassFlt32RGB>(cols, rows, Scene{step, Noise(-0.3, 0.3, 2)});
        const auto stage2 = Paint<FPixelClassFlt32RGB>(cols, rows, Scene{step, Noise(-0.2, 0.2, 3)});
        const auto saturation = Paint<FPixelClass8Mono>(cols, rows, Ramp(0, 250.0 / cols));
        // The picture lives for one round only, so the pointer has to be set again in each.
        params.m_pSatMapSrc = &saturation;

        const Picture<FPixelClass48RGB> expected(kCols, kRows), color(kCols, kRows);
        const Picture<FPixelClass16SMono> expectedSharpL(kCols, kRows), sharpL(kCols, kRows);
        Zt7Stage2BMain({expected, expectedSharpL, preprocessed, stage1, stage2, blue}, changed, params);
        const GPUStage device(app, "PNK2B");
        const GPUStage2BResult result = Zt7Stage2BMainOpenCL(app, changed, device.Create("", "", stage1),
                                                             device.Create("", "", stage2), preprocessed, blue, params);
        device.Download(result.color, color);
        device.Download(result.sharpL, sharpL);
        EXPECT_LE(CountApart(color, expected), 40) << c.what;  // a thousandth
        // 13 of 139 * 97 = 13483 samples, again a thousandth; the colours have three times as
        // many.
        EXPECT_LE(CountApart(sharpL, expectedSharpL), 13) << c.what;
    }
}

TEST_F(GPUStage2B, ShortMemoryIsAFailureAndLeavesNothingOnTheDevice) {
    const Picture<FPixelClassFlt32RGB> colors(kCols / 2, kRows / 2);
    const Picture<FPixelClassFlt32Mono> blue(kCols, kRows);
    // 80898 bytes count as free, while the vector behind them keeps its 184830.
    params.m_Scratch.m_ullFree = kCols * kRows * 6;  // the tables for enlarging don't fit
    EXPECT_THROW(Zt7Stage2BMainOpenCL(TestGPU(), job, {}, {}, colors, blue, params), FExceptionLentMemory);
    EXPECT_EQ(PretendGPU().buffers, 0);
}

}  // namespace
