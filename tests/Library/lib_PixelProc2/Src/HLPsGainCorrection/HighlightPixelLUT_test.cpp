#include "Library/lib_PixelProc2/Src/HLPsGainCorrection/HighlightPixelLUT.h"

#include <gtest/gtest.h>

#include <cmath>

namespace FPixelProc2 {
namespace {

// Straight up to `knee`, then half as steep.
std::vector<uint16_t> Curve(int knee, size_t size = 16384) {
    std::vector<uint16_t> curve(size);
    for (int i = 0; i < static_cast<int>(size); ++i)
        curve[static_cast<size_t>(i)] = static_cast<uint16_t>(i < knee ? i : (i + knee) / 2);
    return curve;
}

TEST(HighlightPixelLUT, UndoesTheCaptureAndAppliesTheCamera) {
    constexpr int kStraight = 16384;
    struct {
        int knee;
        unsigned int offset, gain;
        int value, expected;
    } cases[] = {
        {kStraight, 0, 1, 5000, 5000},
        {kStraight, 0, 1, 16383, 16383},
        {kStraight, 0, 1, 30000, 16383},
        {kStraight, 2048, 4, 5000, 5000},  // a straight curve is the same at every gain
        {8000, 0, 1, 10000, 10000},
        {8000, 0, 1, 12191, 12191},  // the end of the curve; what is brighter stays there
        {8000, 0, 1, 14000, 12191},
        {8000, 0, 0, 10000, 10000},
        {8000, 0, 2, 12000, 10000},  // at twice the gain the knee is at 16000
        {8000, 0, 3, 12000, 10000},
        {4000, 0, 2, 9000, 7000},
        {4000, 0, 4, 9000, 6500},
        {4000, 0, 8, 9000, 6500},
        {8000, 1000, 1, 500, 500},  // below black
        {8000, 1000, 1, 9500, 9000},
        {8000, 40000, 1, 10000, 9000},
    };
    for (const auto& c : cases) {
        const std::vector<uint16_t> table = makeLUT(Curve(c.knee), c.offset, c.gain);
        ASSERT_EQ(table.size(), 32768u);
        EXPECT_NEAR(table[static_cast<size_t>(c.value)], c.expected, 1)
            << c.knee << " " << c.offset << " " << c.gain << " " << c.value;
    }
    EXPECT_EQ(makeLUT(Curve(0, 1), 0, 1)[100], 0);
    EXPECT_EQ(makeLUT(Curve(kStraight, 70000), 0, 1)[100], 100);
}

TEST(HighlightPixelLUT, ValuesStayInsideTheTable) {
    const std::vector<uint16_t> table = {10, 11, 12, 13};
    float values[] = {1.9f, -0.5f, -100, 3, 1e30f, NAN};
    applyLUT(values, table);
    const float expected[] = {11, 10, 10, 13, 13, 10};
    EXPECT_TRUE(std::equal(std::begin(values), std::end(values), expected));
}

}  // namespace
}  // namespace FPixelProc2
