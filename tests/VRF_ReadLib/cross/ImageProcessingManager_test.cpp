/*
 * Checks how ImageProcessingManager objects start and share the surface broker, and how they work
 * out the size of an output image. The broker's test record is read and changed directly, to
 * refuse keys and to see what was left unreturned. Managers live in inner blocks because the
 * moment at which the last one ends is part of what is tested.
 */
#include "VRF_ReadLib/cross/ImageProcessingManager.h"

#include <gtest/gtest.h>

#include "platform/surfacebroker/SurfaceTest.h"
#include "tests/kit/ScriptedEngine/ScriptedEngine.h"
#include "tests/kit/TempFolder.h"

namespace {

TEST(ImageProcessingManager, ManagersShareOneBroker) {
    const UnManagedDll broker(PRODUCT_DIR "/surfacebroker.dylib");
    SurfaceTestRecord& surfaces = *reinterpret_cast<SurfaceTestEntry*>(broker.Find("SurfaceTest"))();
    int status;
    {
        ImageProcessingManager missing("/no/such/folder/", status);
        EXPECT_EQ(status, 3);
        EXPECT_EQ(missing.initSurface(), 4);
    }
    surfaces.refuseKey = true;
    { ImageProcessingManager refused(PRODUCT_DIR "/", status); }
    EXPECT_NE(status, 0);

    surfaces.refuseKey = false;
    // A mark that no count can equal: it must survive the end of the second manager and be
    // overwritten only when the last one goes.
    surfaces.unreturned = -1;
    BorrowedSurface surface;
    {
        ImageProcessingManager first(PRODUCT_DIR "/", status);
        surfaces.refuseKey = true;  // nobody asks again
        {
            ImageProcessingManager second(PRODUCT_DIR "/", status);
            EXPECT_EQ(status, 0);
            EXPECT_EQ(second.initSurface(), 0);
        }
        EXPECT_EQ(surfaces.unreturned, -1);
        EXPECT_EQ(surface.Borrow(RawImageMegabytes, 0), 0);
        EXPECT_EQ(surface.Borrow(RawImageMegabytes, 0), 0);  // in place of the first
        EXPECT_NE(BorrowedSurface().Borrow(421, 0), 0);
        EXPECT_EQ(surface.Return(), 0);
    }
    EXPECT_EQ(surfaces.unreturned, 0);
    surfaces.refuseKey = false;
}

TEST(ImageProcessingManager, OutputHasRoomForHeaderAndPaddedRows) {
    const TempFolder folder;
    const ScriptedEngine engine(folder.Path("Sensor/engine.dylib"));
    const UnManagedDll library(folder.Path("Sensor/engine.dylib"));
    int status;
    ImageProcessingManager manager(PRODUCT_DIR "/", status);
    // Rows are padded to four bytes and 54 header bytes are added: 1001 * 3 = 3003 becomes 3004,
    // times 10 plus 54 is 30094. Mode 2 with orientation 6 swaps the sides, giving 1001 rows of 32
    // bytes; mode 4 does not. Empty pictures and sizes beyond an int32_t give -3 and leave the
    // size at 0.
    struct {
        int columns, rows;
        uint32_t mode;
        uint16_t orientation;
        int answer, size;
    } const cases[] = {
        {5424, 3616, 5, 1, 0, 117679158}, {1001, 10, 4, 6, 0, 30094},  {1001, 10, 2, 6, 0, 32 * 1001 + 54},
        {1001, 10, 2, 4, 0, 30094},       {0, 10, 4, 1, -3, 0},        {10, -1, 4, 1, -3, 0},
        {65535, 65535, 5, 1, -3, 0},      {INT32_MAX, 1, 5, 1, -3, 0},
    };
    for (const auto& [columns, rows, mode, orientation, answer, expected] : cases) {
        engine->columns = columns;
        engine->rows = rows;
        tagAdjustmentParameters record;
        record.usOrientation = orientation;
        int32_t size = 0;
        EXPECT_EQ(manager.getOutputImageSize(library, record, {}, mode, size), answer);
        EXPECT_EQ(size, expected) << columns << "x" << rows;
    }
}

}  // namespace
