/*
 * Sharpens noise on the device and on the processor under each of the shared settings, and lets no
 * sample end more than one code apart. The device overwrites the buffer it is given and the
 * processor fills a picture of its own, so both start from the same pixels.
 */
#include "Library/lib_OpenCLApp/Src/GPUSharpen.h"

#include <gtest/gtest.h>

#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"
#include "tests/Library/lib_OpenCLApp/Src/Texture.h"
#include "tests/Library/lib_PixelProc2/Src/Sharpen/SharpeningCases.h"
#include "tests/kit/TestGPU.h"

TEST(GPUSharpen, MakesTheProcessorsPicture) {
    constexpr int kCols = 45, kRows = 37;
    const GPUStage stage(TestGPU(), "PNK3");
    for (const SharpData& settings : SharpeningCases())
        for (double brightest : {100, 16383, 65535}) {
            // The peaks run from nearly black over 14 bits (16383) to the 16-bit maximum.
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
