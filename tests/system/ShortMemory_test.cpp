#include <dlfcn.h>
#include <gtest/gtest.h>

#include <fstream>

#include "VRF_ReadLib/cross/ImageProcess.h"
#include "tests/kit/MemoryShortage.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/SyntheticCamera.h"

namespace {

class ShortMemory : public testing::TestWithParam<uint32_t> {};
INSTANTIATE_TEST_SUITE_P(DataFormat, ShortMemory, testing::Values(37, 39));

// In the middle of a develop there is no memory any more, or none for large pieces, until its end. That is what it
// tells, and the next one makes its picture.
TEST_P(ShortMemory, EndsOneDevelop) {
    const TempFolder folder;
    const SyntheticCamera camera(GetParam());
    const std::vector<uint8_t> file = camera.Write(camera.Expose(PatchesScene(), 1));
    const std::string path = folder.Path("photo.vrf");
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), file.size());

    std::vector<uint8_t> right;
    auto endAt = [&](int64_t n, size_t least) {
        SCOPED_TRACE(testing::Message() << n << " of " << least << " bytes");
        ImageProcess driver;
        EXPECT_EQ(driver.initDll(folder.Path("Spill"), PRODUCT_DIR), 0);
        EXPECT_EQ(driver.setFile(path), 0);
        auto develop = [&] { return driver.process(E_BASE_CAPTURE, 1, E_DEVELOP_PREVIEW, 200, 150); };
        int answer;
        bool felt;
        {
            const MemoryShortage shortage(n, least);
            answer = develop();
            felt = shortage.WasFelt();
        }
        EXPECT_TRUE(answer == 0 || (answer == -4 && driver.failure() == E_ANSWER_NO_MEMORY)) << driver.failure();
        EXPECT_EQ(develop(), 0);
        const std::vector<uint8_t> picture(driver.getPreview().begin(), driver.getPreview().end());
        if (right.empty()) right = picture;
        EXPECT_EQ(picture, right);
        return felt;
    };
    for (const size_t least : {0, 16384}) {
        for (int64_t n = 1; endAt(n, least); n *= 2) {
        }
    }
}

// What is thrown while a library is being loaded leaves the loader locked for good.
TEST(ShortMemoryAtLoad, EndsNoLibrary) {
    ASSERT_TRUE(dlopen("libQt6Widgets.so.6", RTLD_NOW)) << dlerror();  // the toolkit's own affair
    for (const char* name :
         {"huffcodec", "surfacebroker", "Sensor/pellion_engine", "Sensor/corvel_engine", "vrf_import_plugin"}) {
        const std::string path = std::string(PRODUCT_DIR "/") + name + ".dylib";
        ASSERT_FALSE(dlopen(path.c_str(), RTLD_NOW | RTLD_NOLOAD)) << path;
        const MemoryShortage shortage(1);
        void* library = dlopen(path.c_str(), RTLD_NOW);
        EXPECT_TRUE(library && dlclose(library) == 0) << name;
    }
}

}  // namespace
