#include "VRF_ReadLib/cross/VersionCheckManager.h"

#include <gtest/gtest.h>

#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"

namespace {

constexpr uint64_t Pellion = ProcessVersion(3, 1, 3, 0);
constexpr uint64_t Corvel = ProcessVersion(4, 0, 1, 0);
constexpr uint64_t Old = ProcessVersion(2, 9, 9, 9);
constexpr uint64_t Oldest = ProcessVersion(1, 9, 9, 9);
constexpr uint64_t Bitmap = ProcessVersion(0xFFFF, 0, 0, 0);

TEST(VersionCheckManager, EngineFollowsFromContainerAndProcessVersion) {
    struct {
        uint32_t fileVersion;
        uint64_t processVersion;
        uint64_t engine;  // 0: none
    } const cases[] = {
        {0x40000, Pellion, Pellion},
        {0x40000, ProcessVersion(3, 0, 0, 0), Pellion},
        {0x40000, ProcessVersion(3, 1, 3, 1), 0},
        {0x40000, Corvel, Corvel},
        {0x40001, ProcessVersion(4, 2, 0, 0), Corvel},
        {0x40000, ProcessVersion(2, 1, 1, 0), 0},
        {0x40000, Bitmap, 0},
        {0x30000, ProcessVersion(2, 1, 1, 0), Old},
        {0x20003, ProcessVersion(1, 2, 0, 0), Oldest},
        {0x20002, ProcessVersion(0, 1, 0, 0), Oldest},
        {0x20002, ClassImageProcessingConst::NoProcessVersion, 0},
        {0x20001, ProcessVersion(2, 0, 0, 0), 0},
        {0, Bitmap, Bitmap},
        {0, Pellion, 0},
    };
    for (const auto& [fileVersion, processVersion, expected] : cases) {
        uint64_t chosen = 0;
        for (uint64_t engine : {uint64_t{0}, Bitmap, Corvel, Old, Oldest, Pellion}) {
            if (chosen == 0 && ServesFile(engine, fileVersion, processVersion)) chosen = engine;
        }
        EXPECT_EQ(chosen, expected) << std::hex << fileVersion << " " << processVersion;
    }
}

}  // namespace
