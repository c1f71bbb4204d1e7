#include <gtest/gtest.h>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

namespace {

// An enlarged picture is made anew for each output, and there is no room for it twice. Any other one is kept: it has
// all its colours when the next output begins with it.
TEST(Stage4, TakesFringesAway) {
    for (int width : {400, 1200}) {
        SCOPED_TRACE(width);
        RealStages stages(37);
        EngineUser& user = stages.user;
        stages.Photograph(PatchesScene());
        user.record.usHeight = static_cast<uint16_t>(user.record.usHeight * width / user.record.usWidth);
        user.record.usWidth = static_cast<uint16_t>(width);
        uint64_t room = 0;
        stages.Watch<FIPERequestZt7Stage4>([&](FIPERequestZt7Stage4& request, bool done) {
            const WorkGeometry& geometry = request.m_pJob->m_Geometry;
            if (done || !geometry.IsEnlarged()) return;
            const auto pixels = static_cast<uint64_t>(width) * static_cast<uint64_t>(geometry.m_szDelivered.GetRows());
            room = request.m_Scratch.m_ullFree = request.m_Scratch.m_ullSize =
                pixels * (sizeof(FPixelClass48RGB) + sizeof(FPixelClass16SMono)) + 4096;
        });
        std::vector<uint8_t> pictures[2];
        for (uint16_t fringes : {3, 0, 3}) {
            user.record.usDefringeFlags = fringes;
            ASSERT_EQ(user.Develop(MODE_OUTPUT_8), 0);
            std::vector<uint8_t>& picture = pictures[fringes == 3];
            EXPECT_TRUE(picture.empty() || user.output == picture);
            picture = user.output;
            user.SendOnly({EAdjustmentParameters::usDefringeFlags});
        }
        EXPECT_FALSE(pictures[0] == pictures[1]);
        EXPECT_EQ(room != 0, width == 1200);
    }
}

}  // namespace
