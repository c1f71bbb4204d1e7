#include "Library/lib_OpenCLApp/Src/GPUSharpen.h"

#include <gtest/gtest.h>

#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"
#include "tests/Library/lib_OpenCLApp/Src/Texture.h"
#include "tests/kit/TestGPU.h"

TEST(GPUSharpen, MakesTheProcessorsPicture) {
    constexpr int kCols = 45, kRows = 37;
    SharpData colors, low, reduced, monochrome, composed;
    colors.m_fColorAmount = 1.5f;
    colors.m_fISOGain = 2;
    low.m_usImageSize = "LOW";
    low.m_dSharpness = -0.5;
    reduced.m_uiReduction = 2;
    reduced.m_fColorAmount = 0.7f;
    monochrome.m_bMonochrome = true;
    composed.m_bHalfStrength = true;
    const GPUStage stage(TestGPU(), "PNK3", "orange");
    for (const SharpData& settings : {colors, low, reduced, monochrome, composed})
        for (double brightest : {100, 16383, 65535}) {
            const auto image = Paint<FPixelClass48RGB>(kCols, kRows, Noise(0, brightest));
            const auto detail = Paint<FPixelClass16SMono>(kCols, kRows, Noise(-4000, 4000));
            const GPUBuffer color = stage.Create("test", "color", image), layer = stage.Create("test", "layer", detail);
            SharpenCorrZt7_GPU(stage, color, layer, {kCols, kRows}, settings);
            const Picture<FPixelClass48RGB> result(kCols, kRows), expected(kCols, kRows);
            stage.Download(color, result);
            SharpenZt7(image, detail, settings, FRect(0, 0, kCols, kRows), expected);
            EXPECT_EQ(Differing(result, expected, 1), 0) << brightest;
        }
}
