/*
 * Writes synthetic raw files, opens them with ImageProcess and develops them for each purpose. The
 * fixture builds a folder of links that looks like an installation, from which the driver loads
 * its libraries. The tests then compare repeated develops byte by byte, check which libraries are
 * loaded, and watch the memory of the process over a long session with cancelled develops.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "VRF_ReadLib/cross/ImageProcess.h"
#include "tests/kit/Process.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/SyntheticCamera.h"

namespace {

namespace fs = std::filesystem;

// The whole way from a raw file to a picture: container, decoders, memory broker and both engines, whose stages only
// add numbers up.
class FileToPicture : public testing::Test {
protected:
    FileToPicture() {
        for (const char* name : {"huffcodec.dylib", "surfacebroker.dylib"})
            fs::create_symlink(fs::path(PRODUCT_DIR) / name, m_Folder.Path(name));
        fs::create_symlink(fs::path(PELLION_STANDIN).parent_path(), m_Folder.Path("Sensor"));
        EXPECT_EQ(driver->initDll(m_Folder.Path("Spill"), m_Folder.Path()), 0);
    }

    std::string Write(uint32_t dataFormat, bool low = false, bool preview = true) {
        SyntheticCamera camera(dataFormat, SyntheticCamera::Frame::Tiny, low);
        camera.preview = preview;
        std::vector<uint8_t> file = camera.Write(camera.Expose(PatchesScene(), 1));
        std::string path =
            m_Folder.Path(std::to_string(dataFormat) + (low ? "low" : "") + (preview ? "" : "plain") + ".vrf");
        // The stream is a temporary, so the file is closed and complete before its path is
        // returned.
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), file.size());
        return path;
    }
    std::vector<uint8_t> Develop(E_DEVELOP_PURPOSE purpose, float fillLight = 0) {
        EXPECT_EQ(driver->process(E_BASE_CAPTURE, fillLight, purpose), 0);
        auto output = purpose == E_DEVELOP_PREVIEW ? driver->getPreview()
                      : purpose == E_DEVELOP_16BIT ? driver->get16bitRGB()
                                                   : driver->getBitmap();
        return {output.begin(), output.end()};
    }

    TempFolder m_Folder;

public:
    // Declared after the folder and therefore destroyed before it, while the links and the spill
    // path still exist.
    std::unique_ptr<ImageProcess> driver = std::make_unique<ImageProcess>();
};

TEST_F(FileToPicture, DevelopsFilesOfBothSensorsInTurn) {
    struct {
        std::string path;
        std::vector<uint8_t> preview = {}, wide = {}, bitmap = {};
    } files[] = {{Write(37)}, {Write(39)},      {Write(37, true)}, {Write(37, false, false)},
                 {Write(41)}, {Write(35, true)}};
    for (int round = 0; round < 3; ++round) {
        for (auto& file : files) {
            SCOPED_TRACE(file.path);
            ASSERT_EQ(driver->setFile(file.path), 0);
            std::vector<uint8_t> preview = Develop(E_DEVELOP_PREVIEW), wide = Develop(E_DEVELOP_16BIT),
                                 bitmap = Develop(E_DEVELOP_BITMAP);
            // Three channels of two bytes make 6 bytes a pixel, and each row ends with its
            // padding.
            EXPECT_EQ(wide.size(), driver->developedHeight * (size_t{driver->developedWidth} * 6 + driver->rowPadding));
            // The first round only records. The two after it show that the files in between left
            // nothing behind in the driver.
            if (round == 0) file.preview = preview, file.wide = wide, file.bitmap = bitmap;
            EXPECT_TRUE(preview == file.preview && wide == file.wide && bitmap == file.bitmap);
        }
    }
}

TEST_F(FileToPicture, LeavesNoLibraryLoaded) {
    ASSERT_EQ(driver->setFile(Write(37)), 0);
    Develop(E_DEVELOP_PREVIEW);
    const char* const libraries[] = {"huffcodec", "surfacebroker", "Sensor/pellion_standin", "Sensor/corvel_standin"};
    auto isLoaded = [&](const char* name) {
        // With RTLD_NOLOAD dlopen finds a library only if it is loaded already, but it still adds
        // a reference. Without the dlclose this check would itself keep the library in memory.
        void* library = dlopen(m_Folder.Path(std::string(name) + ".dylib").c_str(), RTLD_NOW | RTLD_NOLOAD);
        return library && dlclose(library) == 0;
    };
    // Checked while the driver lives as well, or a wrong name would pass the test below unnoticed.
    for (const char* name : libraries) EXPECT_TRUE(isLoaded(name)) << name;
    driver.reset();
    for (const char* name : libraries) EXPECT_FALSE(isLoaded(name)) << name;
}

// A user who opens pictures, moves the slider, and is impatient.
TEST_F(FileToPicture, KeepsItsSizeThroughThousandsOfDevelops) {
    const std::string paths[] = {Write(37), Write(39)};
    size_t peaks[2] = {};
    static int reportsLeft;
    for (int i = 0; i < 2000; ++i) {
        if (i % 100 == 0) {
            ASSERT_EQ(driver->setFile(paths[i / 100 % 2]), 0);
        }
        // Every fifth develop is cancelled at a report that moves on each time: the first at i =
        // 0, the second at i = 5, up to the 25th at i = 120, then the first again. From -1 the
        // count only falls and never meets 0. A develop with fewer reports than that finishes, so
        // both answers are allowed.
        reportsLeft = i % 5 == 0 ? i / 5 % 25 : -1;
        driver->progress = [](int) { return reportsLeft-- == 0 ? 1 : 0; };
        int answer = driver->process(E_BASE_DEFAULT, static_cast<float>(i % 30) / 10, E_DEVELOP_PREVIEW);
        ASSERT_TRUE(answer == 0 || answer == 1) << answer;
        // The first 400 develops may still grow. The peaks of 400 to 1199 and of 1200 to 1999 are
        // then compared, each over four turns of both files, with 4 MiB to spare.
        if (i >= 400) peaks[i >= 1200] = std::max(peaks[i >= 1200], ResidentBytes());
    }
    EXPECT_LE(peaks[1], peaks[0] + (4 << 20));
}

}  // namespace
