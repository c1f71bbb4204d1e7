#include <gtest/gtest.h>

#include <utility>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/StandInExecutor.h"
#include "tests/kit/TempFolder.h"

namespace {

struct Sensor {
    const SensorProfile* profile;
    uint32_t dataFormat;
};

class FurtherParts : public testing::TestWithParam<Sensor> {};
INSTANTIATE_TEST_SUITE_P(, FurtherParts, testing::Values(Sensor{&kPellionProfile, 37}, Sensor{&kCorvelProfile, 39}),
                         [](const auto& sensor) { return std::string(sensor.param.profile->name); });

// A caller sends the same record with each part of a large output. What has changed meanwhile, but stands in no label,
// is for the next picture.
TEST_P(FurtherParts, AreOnlyFinished) {
    TempFolder spill;
    EngineLibrary library(*GetParam().profile);
    StandInExecutor::Install();
    EngineUser user(EntriesOf(library), GetParam().dataFormat);
    tagDllCapabilityData capability;
    ASSERT_EQ(user.engine.initialize(ENGINE_HANDSHAKE, &capability, spill.Path().c_str()), 0);
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);

    using Field = EAdjustmentParameters;
    // Names the fields that the test changes later; the others aren't sent as changed.
    user.SendOnly({Field::usWidth, Field::usHeight, Field::usCroppedReadout, Field::srColorStage2B});
    const uint16_t width = std::exchange(user.record.usWidth, uint16_t{6000}), height = user.record.usHeight;
    // The smallest height at which 6000 columns exceed the profile's limit. A limit of 12000000
    // would give 2001 rows, which are 12006000 pixels.
    user.record.usHeight = static_cast<uint16_t>(GetParam().profile->splitLimitFull / 6000 + 1);
    std::vector<uint8_t> part(size_t{1500} * 18000 + 54);
    auto develop = [&](uint32_t mode, void* raw) {
        // A copy goes to the engine, so whatever it writes into the record doesn't reach the next
        // call.
        tagAdjustmentParameters sent = user.record;
        return user.engine.requestProcess(&sent, {-1, -1, -1, -1}, mode, raw, EngineUser::GetBlock,
                                          EngineUser::ReturnBlock, EngineUser::Progress, 0, part.data());
    };
    ASSERT_EQ(develop(MODE_OUTPUT_8, user.raw.data()), 3);
    const uint32_t runs = StandInExecutor::GetRunCount(FIPERequest::Stage3);
    ++user.record.srColorStage2B.iNumerator;
    // The next part needs no raw frame. An unchanged count shows that the new numerator didn't
    // start stage 3 again.
    EXPECT_EQ(develop(MODE_NEXT_STRIP, nullptr), 3);
    EXPECT_EQ(StandInExecutor::GetRunCount(FIPERequest::Stage3), runs);

    user.record.usWidth = width, user.record.usHeight = height;
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    // Copied, because the next Develop writes to the same output.
    const std::vector<uint8_t> next = user.output;
    // Without its kept pictures the window has to be computed afresh. Equal results mean that the
    // colour change made between the parts wasn't lost.
    user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, user.record.usWindowId, nullptr);
    user.SendEverything();
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    EXPECT_TRUE(user.output == next);
    StandInExecutor::Uninstall();
}

}  // namespace
