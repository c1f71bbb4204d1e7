/*
 * Checks single entries of the table that turns a signed map value into an integer gain, where 256
 * leaves a pixel unchanged.
 */
#include "Library/lib_PixelProc2/Src/Retinex/RetinexGainLUT.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_Util/Src/FException.h"

using namespace FPixelProc2;

TEST(RetinexGainLUT, GainsOfDarkAndBrightSurroundings) {
    struct {
        double strength;
        int16_t value;
        int gain;
    } const cases[] = {{0, -32768, 256}, {0, 5000, 256},      {1, 0, 256},     {1, 1024, 672},
                       {1, -1024, 97},   {1, 32767, 967},     {1, -32767, 68}, {1, -32768, 68},
                       {-1, 1024, 97},   {0.001, 32767, 256}, {5, -32767, 1}};
    for (const auto& c : cases) {
        std::vector<int32_t> gains(65536, -1);
        GenerateRetinexGainLUT({gains.data(), 65536}, c.strength, 256);
        // The table is indexed by the bits of the value, so -1024 is found at entry 64512.
        EXPECT_EQ(gains[static_cast<uint16_t>(c.value)], c.gain) << c.strength << ", " << c.value;
    }
    std::vector<int32_t> gains(32768);
    // A table without room for all 65536 values is refused.
    EXPECT_THROW(GenerateRetinexGainLUT({gains.data(), 32768}, 1, 256), FException);
}
