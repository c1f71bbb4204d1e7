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

constexpr int kCols = 139, kRows = 97;

// From black to white, with edges, noise and lone pixels; seen at each `step`-th pixel.
struct Scene {
    int step;
    Noise noise{-1, 1};
    double operator()(int x, int y, int channel) {
        const double level = 15000 * std::pow((x * step / 6 * 6 + y * step % 16 / 8 * 20) / 160.0, 3);
        const double lone = x % 23 == 11 && y % 17 == 3 ? 500 : 0;
        return level * (1 + 0.2 * channel) + lone + noise() * (10 + level / 50);
    }
};

class GPUStage2B : public testing::Test {
protected:
    GPUStage2B() {
        params.m_pScratch = scratch.data();
        params.m_uiScratchSize = scratch.size();
        params.m_pSatMapUp = satMapUp.data();
        params.m_uiSatMapUpSize = satMapUp.size();
        params.m_eImageSize = IMAGE_SIZE_MED;
        params.m_usColorMode = "Standard";
        params.m_fISOGain = 2;
        params.m_fLumaIndex = 2;
        params.m_fLumaNRstrength = 0.7f;
        params.m_fNoiseScaling = 1.2f;
        params.m_fResidualLevel = 3;
        params.m_fResidualSlider = 1.25f;
        params.m_fHighlightBlend = 0.5f;
        params.m_fSatThreshold = 9000;
    }

    std::vector<unsigned char> scratch = std::vector<unsigned char>(kCols * kRows * 10 + 50000);
    std::vector<unsigned char> satMapUp = std::vector<unsigned char>(kCols * kRows);
    Zt7Stage2BProcParams params;
};

// Tells how many samples differ by more than a code.
template <class Pixel>
int CountApart(const Picture<Pixel>& a, const Picture<Pixel>& b) {
    using Sample = typename Pixel::Sample;
    const auto *x = reinterpret_cast<const Sample*>(a.begin()), *y = reinterpret_cast<const Sample*>(b.begin());
    int apart = 0;
    for (size_t i = 0; i < a.Count() * sizeof(Pixel) / sizeof(Sample); ++i) apart += std::abs(x[i] - y[i]) > 1;
    return apart;
}

TEST_F(GPUStage2B, MakesThePictureOfTheProcessor) {
    using Params = Zt7Stage2BProcParams;
    struct {
        const char* what;
        void (*change)(Params&);
        bool composed = false;
    } const cases[] = {
        {"colours of half the plane's size", [](Params&) {}},
        {"second sensor", [](Params& p) { p.m_bAdaptiveResidual = true, p.m_fSatThreshold = 13000; }},
        {"portrait, high ISO", [](Params& p) { p.m_usColorMode = "Portrait", p.m_fISOGain = 10; }},
        {"preview", [](Params& p) { p.m_bReducedRes = true; }},
        {"binned", [](Params& p) { p.m_eImageSize = IMAGE_SIZE_LOW, p.m_uiISOReduction = 2; }},
        {"composed", [](Params&) {}, true},
        {"composed preview", [](Params& p) { p.m_bReducedRes = true; }, true},
    };
    OpenCLApp& app = TestGPU();
    const FrameSeries series;
    for (const auto& c : cases) {
        Params p = params;
        c.change(p);
        p.m_bComposed = c.composed;
        const int step = p.m_bReducedRes || p.m_eImageSize == IMAGE_SIZE_LOW ? 1 : 2, cols = kCols / step,
                  rows = kRows / step;
        const auto blue = Paint<FPixelClassFlt32Mono>(kCols, kRows, Scene{1});
        const auto preprocessed = Paint<FPixelClassFlt32RGB>(cols, rows, Scene{step});
        const auto stage1 = Paint<FPixelClassFlt32RGB>(cols, rows, Scene{step, Noise(-0.3, 0.3, 2)});
        const auto stage2 = Paint<FPixelClassFlt32RGB>(cols, rows, Scene{step, Noise(-0.2, 0.2, 3)});
        const auto saturation = Paint<FPixelClass8Mono>(cols, rows, Ramp(0, 250.0 / cols));
        p.m_pSatMapSrc = &saturation;

        const Picture<FPixelClass48RGB> expected(kCols, kRows), color(kCols, kRows);
        const Picture<FPixelClass16SMono> expectedSharpL(kCols, kRows), sharpL(kCols, kRows);
        const Stage2BImages images = {expected, expectedSharpL, preprocessed, stage1, stage2, blue};
        if (c.composed) {
            Zt7Stage2BMain(images, p, series.Get());
        } else {
            Zt7Stage2BMain(images, p);
        }
        const GPUStage device(app, "PNK2B");
        const GPUStage2BResult result =
            Zt7Stage2BMainOpenCL(app, device.Create("", "", stage1), device.Create("", "", stage2), preprocessed, blue,
                                 p, c.composed ? &series.Get() : nullptr);
        device.Download(result.color, color);
        device.Download(result.sharpL, sharpL);
        EXPECT_LE(CountApart(color, expected), 40) << c.what;  // a thousandth
        EXPECT_LE(CountApart(sharpL, expectedSharpL), 13) << c.what;
    }
}

TEST_F(GPUStage2B, ShortMemoryIsAFailureAndLeavesNothingOnTheDevice) {
    const Picture<FPixelClassFlt32RGB> colors(kCols / 2, kRows / 2);
    const Picture<FPixelClassFlt32Mono> blue(kCols, kRows);
    params.m_uiScratchSize = kCols * kRows * 6;  // the tables for enlarging don't fit
    EXPECT_THROW(Zt7Stage2BMainOpenCL(TestGPU(), {}, {}, colors, blue, params, nullptr), FExceptionLentMemory);
    EXPECT_EQ(PretendGPU().buffers, 0);
}

}  // namespace
