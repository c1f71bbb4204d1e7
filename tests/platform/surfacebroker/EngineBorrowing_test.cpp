/*
 * Drives ImageProcessingManager with a scripted engine and the surface broker, and reads the
 * broker's SurfaceTest record to see what is lent. Blocks stay lent from one editImage to the next
 * until finalizeEditingImage gives them back. The manager has a scope of its own, so that the
 * record can be read once more after its destructor.
 */
#include <gtest/gtest.h>

#include "VRF_ReadLib/cross/ImageProcessingManager.h"
#include "platform/surfacebroker/SurfaceTest.h"
#include "tests/kit/ScriptedEngine/ScriptedEngine.h"
#include "tests/kit/TempFolder.h"

namespace {

TEST(EngineBorrowing, EnginesBorrowThroughThePlugInAndGiveBack) {
    const TempFolder folder;
    ScriptedEngine engine(folder.Path("Sensor/engine.dylib"));
    engine->borrow = {420, 31};
    engine->steps = {{3, 5}, {0, 0}};
    const UnManagedDll library(folder.Path("Sensor/engine.dylib"));
    const UnManagedDll broker(PRODUCT_DIR "/surfacebroker.dylib");
    const SurfaceTestRecord& surfaces = *reinterpret_cast<SurfaceTestEntry*>(broker.Find("SurfaceTest"))();
    const auto progress = [](int) { return 0; };
    std::vector<uint8_t> output(10000);
    tagAdjustmentParameters record;

    int status;
    {
        ImageProcessingManager manager(PRODUCT_DIR "/", status);
        ASSERT_EQ(status, 0);
        ASSERT_EQ(manager.initSurface(), 0);
        for (auto [mode, answer] : {std::pair{5, 3}, {8, 0}})
            EXPECT_EQ(manager.editImage(library, record, {}, mode, nullptr, progress, output.data(), 10000), answer);
        EXPECT_EQ(output[54], EngineScript::Sample(0, 5, 0) & 255);  // the second strip
        EXPECT_EQ(surfaces.lent, 2);
        EXPECT_EQ(manager.finalizeEditingImage(library, 1, E_FREE_DLL_ALL), 0);
        EXPECT_EQ(surfaces.lent, 0);

        // The 420 is there and the 421 is not, so a count of 0 afterwards shows that a failed
        // request keeps nothing of what it got first.
        engine->borrow = {420, 421};  // more than there is
        EXPECT_EQ(manager.editImage(library, record, {}, 5, nullptr, progress, output.data(), 10000), -13);
        EXPECT_EQ(surfaces.lent, 0);

        engine->borrow = {31};
        EXPECT_EQ(manager.editImage(library, record, {}, 5, nullptr, progress, output.data(), 10000), 3);
    }
    // The last edit was not finalized, so its block of 31 was still out.
    EXPECT_EQ(surfaces.unreturned, 1);
}

}  // namespace
