#include "Library/lib_ImageProc/Src/FReqManager.h"

#include <gtest/gtest.h>

namespace {

TEST(FReqManager, CountsTheStripsOfAnOutput) {
    struct {
        SensorProfile const& profile;
        uint32_t mode, sizeMode;
        uint16_t columns, rows, capacityMiB;
        uint32_t strips, bitDepth;
    } const cases[] = {
        {kPellionProfile, MODE_OUTPUT_16, 1, 5424, 3616, 0, 1, 16},
        {kPellionProfile, MODE_OUTPUT_16, 1, 10848, 7232, 0, 5, 16},
        {kPellionProfile, MODE_OUTPUT_8, 4, 2704, 1808, 0, 1, 8},
        {kPellionProfile, MODE_OUTPUT_8_6, 4, 2704, 1809, 0, 2, 8},
        {kPellionProfile, MODE_OUTPUT_16_7, 3, 10848, 7232, 0, 1, 16},
        {kPellionProfile, MODE_OUTPUT_16, 1, 5424, 3616, 1, 1, 16},  // it never looks at the buffer
        {kPellionProfile, MODE_DEVELOP, 1, 10848, 7232, 0, 1, 8},
        {kCorvelProfile, MODE_OUTPUT_8, 1, 6192, 4128, 100, 1, 8},
        {kCorvelProfile, MODE_OUTPUT_16, 1, 6192, 4128, 100, 3, 16},
        {kCorvelProfile, MODE_OUTPUT_16, 1, 6192, 4128, 150, 1, 16},
        {kCorvelProfile, MODE_OUTPUT_8, 1, 6193, 4128, 100, 3, 8},
        {kCorvelProfile, MODE_OUTPUT_8, 4, 3088, 2057, 100, 2, 8},
    };
    stSurfacePointer surfaces[12];
    for (auto const& c : cases) {
        tagAdjustmentParameters record;
        record.uiImageSizeMode = c.sizeMode;
        record.usWidth = c.columns;
        record.usHeight = c.rows;
        unsigned char output;
        FReqManager manager(c.profile, &record, FRect(), c.mode, nullptr, c.capacityMiB, &output);
        ASSERT_TRUE(manager.SetupProcessRequest(surfaces, nullptr));
        FIPManagerRequest const& request = manager.GetRequest();
        EXPECT_EQ(request.m_uiStripCount, c.strips) << c.columns << " x " << c.rows << " in mode " << c.mode;
        EXPECT_EQ(request.m_uiOutputBitDepth, c.bitDepth);
        EXPECT_EQ(request.m_uiStripIndex, 0u);
    }
    InitiateCleanUp(0, E_FREE_DLL_WINDOW);
}

}  // namespace
