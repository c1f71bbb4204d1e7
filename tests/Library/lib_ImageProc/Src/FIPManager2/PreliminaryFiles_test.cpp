#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/StandInExecutor.h"
#include "tests/kit/TempFolder.h"

namespace {

namespace fs = std::filesystem;

struct Sensor {
    const char* name;
    const SensorProfile* profile;
    uint32_t dataFormat;
    uint16_t cameraType;
    const char *map, *ending;  // of the names of files
};

class PreliminaryFiles : public testing::TestWithParam<Sensor> {
protected:
    PreliminaryFiles()
        : m_Library(*GetParam().profile),
          user((StandInExecutor::Install(), EntriesOf(m_Library)), GetParam().dataFormat) {
        tagDllCapabilityData capability;
        EXPECT_EQ(user.engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str()), 0);
        user.record.usCameraType = GetParam().cameraType;
        user.record.usWidth = 224;
        user.record.usHeight = 168;
    }
    ~PreliminaryFiles() override { StandInExecutor::Uninstall(); }

    void Name(const std::string& path) {
        // The record holds a bare pointer, so the text has to live in the fixture, and the pointer
        // is set again after each assignment because the string may have moved.
        m_sPath = path;
        user.record.pPreliminaryPath = m_sPath.data();
    }
    void Forget() {
        // Drops the window's pictures and the name, so that what follows starts from the raw frame
        // and not from memory or files.
        user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, user.record.usWindowId, nullptr);
        user.record.pPreliminaryPath = nullptr;
    }
    std::vector<uint8_t> Develop() {
        EXPECT_EQ(user.Develop(MODE_PREVIEW), 0);
        // With a name in the record the preview comes from the files; without one it comes from
        // the raw frame.
        return user.output;
    }
    std::map<std::string, uintmax_t> FilesAndSizes() {
        std::map<std::string, uintmax_t> files;
        // Looks at one level of the folder and takes the bare names, so a file too many fails the
        // comparison as surely as a missing one.
        for (const auto& entry : fs::directory_iterator(m_Folder.Path()))
            files[entry.path().filename()] = entry.file_size();
        return files;
    }

    TempFolder m_Spill, m_Folder;
    std::string m_sPath;
    EngineLibrary m_Library;

public:
    EngineUser user;
};
INSTANTIATE_TEST_SUITE_P(, PreliminaryFiles,
                         testing::Values(Sensor{"First", &kPellionProfile, 37, 23, "_GM", ""},
                                         Sensor{"Older", &kPellionProfile, 37, 22, "_GM", "_1"},
                                         Sensor{"Second", &kCorvelProfile, 39, 24, "_DREM", ""}),
                         [](const auto& sensor) { return sensor.param.name; });

constexpr uintmax_t kPixels = 512 * 384;  // of the colours

TEST_P(PreliminaryFiles, HoldThePreprocessedPicture) {
    const std::vector<uint8_t> picture = Develop();
    Forget();
    // A letter outside ASCII, a space and a percent sign have to arrive in the file names
    // unchanged.
    Name(m_Folder.Path("Söndag 1%"));
    ASSERT_EQ(user.Develop(MODE_PRELIMINARY_FILES), 0);
    const std::string name = "Söndag 1%", ending = GetParam().ending;
    // The sizes are bytes per pixel times 196608 pixels, so _PB with 16 bytes has 3145728. The
    // older sensor's ending comes last, as in _RI_1.
    const std::map<std::string, uintmax_t> expected = {{name + "_POI" + ending, 12 * kPixels},
                                                       {name + "_PB" + ending, 16 * kPixels},
                                                       {name + "_SM" + ending, kPixels},
                                                       {name + GetParam().map + ending, kPixels},
                                                       {name + "_RI" + ending, 2 * kPixels}};
    EXPECT_EQ(FilesAndSizes(), expected);

    // The files have to replace preprocessing, so its count must stay the same while the pictures
    // equal the one made from the raw frame.
    const uint32_t runs = StandInExecutor::GetRunCount(FIPERequest::PreprocessStage);
    for (int i = 0; i < 2; ++i) {  // the second one finds what the first one has read
        EXPECT_EQ(Develop(), picture);
        user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, nullptr);
    }
    EXPECT_EQ(StandInExecutor::GetRunCount(FIPERequest::PreprocessStage), runs);
    // Only the older sensor's are made when they are missing.
    Name(m_Folder.Path("other"));
    // No files have this name. The older sensor falls back on the raw frame and writes them, the
    // others answer -102 and write nothing.
    EXPECT_EQ(user.Develop(MODE_PREVIEW), GetParam().cameraType == 22 ? 0 : -102);
    EXPECT_EQ(fs::exists(m_sPath + "_RI" + ending), GetParam().cameraType == 22);
}

TEST_P(PreliminaryFiles, HoldACompositionWithItsWeights) {
    for (uint16_t frame : {1, 2}) user.Compose(frame, 2);
    const std::vector<uint8_t> picture = Develop();
    Forget();
    Name(m_Folder.Path("series"));
    for (uint16_t frame : {1, 2}) {
        // Checked before each frame, so it also shows that the first one of the two leaves no
        // file. The set is written with the last frame, which answers 2.
        EXPECT_TRUE(fs::is_empty(m_Folder.Path()));
        ASSERT_EQ(user.Compose(frame, 2, 4000, MODE_PRELIMINARY_FILES), frame == 2 ? 2 : 0);
    }
    EXPECT_EQ(Develop(), picture);
    // There is no ending here, not even for the older sensor, whose single frames have one. _SG
    // and _EA have fixed sizes that don't depend on the pixels.
    const std::map<std::string, uintmax_t> expected = {{"series_POI", 12 * kPixels},
                                                       {"series_PB", 16 * kPixels},
                                                       {"series_ScM", 4 * kPixels},
                                                       {"series_ScMB", 16 * kPixels},
                                                       {"series_SIO", kPixels},
                                                       {"series_SM", kPixels},
                                                       {"series_RI", 2 * kPixels},
                                                       {"series_SG", 120},
                                                       {"series_EA", 60},
                                                       {std::string("series") + GetParam().map, kPixels}};
    EXPECT_EQ(FilesAndSizes(), expected);

    user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, nullptr);
    const uint32_t runs = StandInExecutor::GetRunCount(FIPERequest::ComposeStage);
    EXPECT_EQ(Develop(), picture);
    EXPECT_TRUE(std::ranges::is_sorted(EngineUser::sm_aProgress));
    user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, nullptr);
    // The first frame already answers 2, since the finished composition is read from the files;
    // the compose stage must not run for it.
    EXPECT_EQ(user.Compose(1, 2), 2);
    EXPECT_EQ(StandInExecutor::GetRunCount(FIPERequest::ComposeStage), runs);
    EXPECT_EQ(Develop(), picture);

    // Whatever is wrong with a file, it is told, and the frames can be composed again.
    for (const auto& [name, size] : expected) {
        SCOPED_TRACE(name);
        const fs::path path = m_Folder.Path(name), aside = m_Folder.Path("aside");
        // The good file waits under a name that the engine doesn't ask for, in the same folder,
        // and is renamed back at the end of the round.
        fs::copy_file(path, aside, fs::copy_options::overwrite_existing);
        auto read = [&] {
            // Without this the composition would still be in memory, and the damage to the file
            // would go unnoticed.
            user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, nullptr);
            return user.Compose(1, 2);
        };
        for (uintmax_t other : {size - 1, size + 1}) {
            fs::resize_file(path, other);
            EXPECT_EQ(read(), -102);
            fs::copy_file(aside, path, fs::copy_options::overwrite_existing);
        }
        if (size == 120 || size == 60 || size == 12 * kPixels) {
            // The four bytes end at 60, so they fit even the smallest file and no size changes.
            // Opening for reading and writing keeps the rest of the file. The file of 120 bytes is
            // still accepted after this, the other two are refused for their contents.
            std::fstream(path, std::ios::binary | std::ios::in | std::ios::out).seekp(56).write("\xFF\xFF\xFF\xFF", 4);
            EXPECT_EQ(read(), size == 120 ? 2 : -102);
        }
        fs::remove(path);
        EXPECT_EQ(read(), -102);
        EXPECT_EQ(user.Develop(MODE_PREVIEW), -102);
        fs::rename(aside, path);
    }
    Name(m_Folder.Path("missing/series"));
    // The folder doesn't exist, but this shows with the last frame, because nothing is written
    // before it.
    for (uint16_t frame : {1, 2})
        EXPECT_EQ(user.Compose(frame, 2, 4000, MODE_PRELIMINARY_FILES), frame == 2 ? -101 : 0);
    Name(m_Folder.Path("series"));
    EXPECT_EQ(user.Compose(2, 2, 4000, MODE_PRELIMINARY_FILES), 2) << "the last frame can come again";
    EXPECT_EQ(Develop(), picture);
}

TEST_P(PreliminaryFiles, ShowWhatWasStoredLast) {
    const std::vector<uint8_t> single = Develop();
    Name(m_Folder.Path("a"));
    // A composition, a single frame and a composition again are stored under one name, so each
    // kind once replaces the other.
    for (bool composed : {true, false, true}) {
        SCOPED_TRACE(composed);
        ASSERT_EQ(composed ? user.Compose(1, 1, 4000, MODE_PRELIMINARY_FILES) : user.Develop(MODE_PRELIMINARY_FILES),
                  composed ? 2 : 0);
        // With equal times on all files, which of the two was stored last can't be told from their
        // dates.
        for (const auto& file : fs::directory_iterator(m_Folder.Path())) fs::last_write_time(file, {});  // as in a copy
        user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, nullptr);
        EXPECT_EQ(Develop() == single, !composed);
        user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, nullptr);
        // The older sensor's single frames have names of their own, so the composition is still there.
        EXPECT_EQ(user.Compose(1, 1), composed || GetParam().cameraType == 22 ? 2 : -102);
        user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, nullptr);
    }
    // The link leads into a folder that doesn't exist, so writing through it fails. The older
    // sensor answers -101 for this, the others 0.
    fs::create_symlink("missing/a", m_Folder.Path("a_Single"));  // which comes later can't be kept
    EXPECT_EQ(user.Develop(MODE_PRELIMINARY_FILES), GetParam().cameraType == 22 ? -101 : 0);
}

TEST_P(PreliminaryFiles, NeedAName) {
    // A missing name is refused when files are to be stored. An empty one is refused for a preview
    // and a composition as well, while a preview without a name is plain work on the raw frame.
    EXPECT_EQ(user.Develop(MODE_PRELIMINARY_FILES), -2);
    Name("");
    EXPECT_EQ(user.Develop(MODE_PREVIEW), -2);
    EXPECT_EQ(user.Compose(1, 2), -2);
}

}  // namespace
