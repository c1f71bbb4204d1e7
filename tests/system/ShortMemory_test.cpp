#include <gtest/gtest.h>

#include <fstream>

#include "VRF_ReadLib/cross/ImageProcess.h"
#include "tests/kit/MemoryShortage.h"
#include "tests/kit/TempFolder.h"
#include "tools/camera/SyntheticCamera.h"

namespace {

class ShortMemory : public testing::TestWithParam<uint32_t> {};
INSTANTIATE_TEST_SUITE_P(DataFormat, ShortMemory, testing::Values(37, 39));

// In the middle of a develop there is no memory any more, until its end. The next one makes its picture.
TEST_P(ShortMemory, EndsOneDevelop) {
    const TempFolder folder;
    const SyntheticCamera camera(GetParam());
    const std::vector<uint8_t> file = camera.Write(camera.Expose(PatchesScene(), 1));
    const std::string path = folder.Path("photo.vrf");
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), file.size());

    std::vector<uint8_t> right;
    bool felt = true;
    for (int64_t n = 1; felt; n *= 2) {
        SCOPED_TRACE(n);
        ImageProcess driver;
        ASSERT_EQ(driver.initDll(folder.Path("Spill"), PRODUCT_DIR), 0);
        ASSERT_EQ(driver.setFile(path), 0);
        auto develop = [&] { return driver.process(E_BASE_CAPTURE, 1, E_DEVELOP_PREVIEW, 200, 150); };
        int answer;
        {
            const MemoryShortage shortage(n);
            answer = develop();
            felt = shortage.WasFelt();
        }
        EXPECT_TRUE(answer == -4 || answer == 0) << answer;
        ASSERT_EQ(develop(), 0);
        const std::vector<uint8_t> picture(driver.getPreview().begin(), driver.getPreview().end());
        if (n == 1) right = picture;
        EXPECT_EQ(picture, right);
    }
}

}  // namespace
