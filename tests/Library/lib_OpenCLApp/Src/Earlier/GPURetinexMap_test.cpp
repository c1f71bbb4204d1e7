/*
 * Asks device and processor for the retinex map of one window of a picture. The processor sees
 * only the window's pixels, and outside the window the device's map has to go on with the nearest
 * sample of its edge.
 */
#include "Library/lib_OpenCLApp/Src/Earlier/GPURetinexMap.h"

#include <gtest/gtest.h>

#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "tests/kit/Pictures.h"
#include "tests/kit/TestGPU.h"

TEST(GPURetinexMap, IsThatOfTheWindowWithItsEdgeRepeated) {
    const auto image = Paint<FPixelClassFlt32RGB>(80, 60, Ramp(100, 30, 50));
    const FRect window(8, 4, 72, 50);
    std::vector<unsigned char> memory(1 << 20);
    MEM_INFO info(memory.data(), memory.size());
    const GPUStage stage(TestGPU(), "PNK3");
    const Picture<FPixelClass16SMono> map(80, 60), expected(64, 46);
    CreateRetinxMap(stage, stage.Create("test", "image", image), window, {}, info, map);
    FPixelProc2::GenerateRetinexLogGain(PartOf(image, window), expected, {}, info, nullptr);
    // A flat map would pass whatever the offsets, so opposite corners have to differ.
    EXPECT_NE(*expected.PixelAt(0, 0), *expected.PixelAt(63, 45));
    // Column 3 lies left of the window and takes its column 0; column 75 would be its column 67
    // and takes the last, 63.
    for (int y = 0; y < 60; ++y)
        for (int x = 0; x < 80; ++x)
            ASSERT_EQ(*map.PixelAt(x, y), *expected.PixelAt(std::clamp(x - 8, 0, 63), std::clamp(y - 4, 0, 45)))
                << x << ' ' << y;
}
