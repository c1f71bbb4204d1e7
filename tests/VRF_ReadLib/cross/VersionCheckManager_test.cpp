/*
 * Checks which engine serves a file, and how the manager finds, starts and ends engine libraries.
 * Scripted engines are put into a temporary Sensor folder, and their lists of calls show what the
 * manager did with them. Managers in one process share their engines, so a test must let them go
 * out of scope before it looks at the closing calls.
 */
#include "VRF_ReadLib/cross/VersionCheckManager.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "tests/kit/ScriptedEngine/ScriptedEngine.h"
#include "tests/kit/TempFolder.h"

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
            // The first match stays, so an expected 0 means that none of the real engines took the
            // file.
            if (chosen == 0 && ServesFile(engine, fileVersion, processVersion)) chosen = engine;
        }
        EXPECT_EQ(chosen, expected) << std::hex << fileVersion << " " << processVersion;
    }
}

TEST(VersionCheckManager, LoadsEnginesByNameAndSharesThem) {
    const TempFolder folder;
    // b is made before a, and both claim the same version, so the choice of a further down follows
    // from the name. The folder called c.dylib and the text file must not disturb the search.
    const ScriptedEngine second(folder.Path("Sensor/b.dylib")), first(folder.Path("Sensor/a.dylib"));
    std::filesystem::create_directories(folder.Path("Sensor/c.dylib"));
    std::ofstream(folder.Path("Sensor/d.txt")) << "no library";
    first->capability.ullProcessVersion = second->capability.ullProcessVersion = Pellion;
    const std::string temporary = folder.Path("made/with/parents");
    std::filesystem::create_directories(temporary + "/of another process");
    std::ofstream(temporary + "/left behind") << "a picture";

    int status, sharedStatus;
    {
        // Both managers end with this block, before the engine's calls are counted: two managers,
        // but one handshake and one finalize.
        const VersionCheckManager manager(temporary, folder.Path("/"), status);
        const VersionCheckManager shared(temporary, folder.Path("/"), sharedStatus);
        EXPECT_EQ(status, 0);
        EXPECT_EQ(sharedStatus, 0);
        const ClassDllCapabilityData* engine = manager.selectDllCapabilityDataSub(0x40000, Pellion);
        ASSERT_TRUE(engine);
        EXPECT_EQ(engine, shared.selectDllCapabilityDataSub(0x40000, Pellion));
        // Loading the same path again gives the same addresses, which proves that a.dylib was
        // chosen.
        EXPECT_EQ(engine->library.Find("initialize"), UnManagedDll(folder.Path("Sensor/a.dylib")).Find("initialize"));
    }
    EXPECT_FALSE(std::filesystem::exists(temporary + "/left behind"));
    EXPECT_TRUE(std::filesystem::exists(temporary + "/of another process"));
    ASSERT_EQ(first->calls.size(), 2u);
    EXPECT_EQ(first->calls[0].key, ENGINE_HANDSHAKE);
    EXPECT_EQ(first->calls[0].spillFolder, temporary);
    EXPECT_EQ(first->calls[1].entry, "finalize");
}

TEST(VersionCheckManager, DeletesNothingWhereAllProgramsKeepFiles) {
    namespace fs = std::filesystem;
    const TempFolder system, open;
    // The sticky bit marks a folder that programs share without deleting each other's files; the
    // other folder gets its role through TMPDIR.
    fs::permissions(open.Path(), fs::perms::sticky_bit, fs::perm_options::add);
    const char* before = std::getenv("TMPDIR");
    setenv("TMPDIR", system.Path().c_str(), 1);
    for (const TempFolder* folder : {&system, &open}) {
        std::ofstream(folder->Path("picture")) << "of another program";
        int status;
        const VersionCheckManager manager(folder->Path(), folder->Path("/"), status);
        EXPECT_TRUE(fs::exists(folder->Path("picture")));
    }
    before ? setenv("TMPDIR", before, 1) : unsetenv("TMPDIR");
}

TEST(VersionCheckManager, LastLibraryDecidesAboutTheStart) {
    const TempFolder folder;
    auto start = [&] {
        int status;
        const VersionCheckManager manager("", folder.Path("/"), status);
        return status;
    };
    // There is no Sensor folder yet, so nothing can be loaded.
    EXPECT_EQ(start(), 3);

    const ScriptedEngine engine(folder.Path("Sensor/a.dylib")), refusing(folder.Path("Sensor/b.dylib"));
    refusing->initializeAnswer = -2;
    // a.dylib starts well, but b.dylib comes later by name, and its -2 is what counts. The
    // unloadable c.dylib then turns the answer into 3 in the same way.
    EXPECT_EQ(start(), -2);

    std::ofstream(folder.Path("Sensor/c.dylib")) << "no library";
    EXPECT_EQ(start(), 3);
}

}  // namespace
