/*
 * Photographs synthetic scenes, develops them through the real engine stages and measures the
 * bytes that come out. Some tests compare pixels with the light of the scene itself; others
 * compare two pictures that must agree, such as a preview before and after the engine's memory is
 * freed, or a window and the same part of the whole picture. The record in EngineUser carries
 * size, crop and orientation into each Develop, and user.output holds only the latest picture, so
 * sizes and pictures needed later are copied first.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

// What photographers see: the developed picture shows the scene, in its place and in its colours, however it is asked
// for.

namespace {

// The defaults describe a plain, uncropped, upright 16-bit picture, so a case names only what
// differs from it. Designated initialisers must keep the order of the fields here.
struct Asked {
    const char* name;
    uint32_t dataFormat = 37;
    bool low = false;
    uint32_t mode = MODE_OUTPUT_16;
    uint16_t orientation = 1;
    float iso = 100;
    uint16_t cropCols = 0;           // of the sensor; 0 is all
    int cropLeft = -1;               // -1: in the middle
    uint16_t width = 0, height = 0;  // 0: as large as the crop
    uint16_t cameraType = 0;
    friend std::ostream& operator<<(std::ostream& out, const Asked& a) { return out << a.name; }
};

// Where a place on the sensor is seen in the turned picture; both from 0 to 1.
std::pair<float, float> Seen(float x, float y, int orientation) {
    // With 6 the picture is turned clockwise: the sensor's top left corner (0, 0) is seen at (1,
    // 0), the top right. With 8 it goes to (0, 1), the bottom left.
    switch (orientation) {
        case 3:
            return {1 - x, 1 - y};
        case 6:
            return {1 - y, x};
        case 8:
            return {y, 1 - x};
        default:
            return {x, y};
    }
}

class TruePictures : public testing::TestWithParam<Asked> {};
INSTANTIATE_TEST_SUITE_P(
    , TruePictures,
    testing::Values(Asked{.name = "First"}, Asked{.name = "Second", .dataFormat = 39},
                    Asked{.name = "Cropped", .dataFormat = 41}, Asked{.name = "Older", .cameraType = 22},
                    Asked{.name = "Low", .low = true}, Asked{.name = "SecondLow", .dataFormat = 39, .low = true},
                    Asked{.name = "Turned", .orientation = 6},
                    Asked{.name = "TurnedBack8Bits", .dataFormat = 39, .mode = MODE_OUTPUT_8, .orientation = 8},
                    Asked{.name = "UpsideDownCrop", .orientation = 3, .cropCols = 600},
                    Asked{.name = "TurnedCrop", .orientation = 6, .cropCols = 600},
                    Asked{.name = "CropAtTheLeft", .cropCols = 600, .cropLeft = 0},
                    Asked{.name = "TurnedCropAtTheRight", .orientation = 8, .cropCols = 600, .cropLeft = 296},
                    Asked{.name = "HighISOCrop", .iso = 1600, .cropCols = 600, .cropLeft = 200},
                    Asked{.name = "Preview", .mode = MODE_PREVIEW, .width = 300, .height = 225},
                    Asked{.name = "PreviewOfCrop", .mode = MODE_PREVIEW, .cropCols = 600, .width = 200, .height = 224},
                    Asked{.name = "PreviewOfCropAtTheLeft",
                          .mode = MODE_PREVIEW,
                          .cropCols = 600,
                          .cropLeft = 0,
                          .width = 200,
                          .height = 224},
                    Asked{.name = "TallPreview", .mode = MODE_PREVIEW, .cropCols = 600, .width = 120, .height = 300},
                    Asked{.name = "Fitted", .dataFormat = 39, .mode = MODE_DEVELOP, .width = 300, .height = 225},
                    Asked{.name = "Enlarged", .width = 2000, .height = 1500},
                    Asked{
                        .name = "EnlargedTurnedCrop", .orientation = 6, .cropCols = 600, .width = 1500, .height = 1680},
                    Asked{.name = "HighISO", .iso = 1600}, Asked{.name = "SecondHighISO", .dataFormat = 39, .iso = 800},
                    Asked{.name = "HighISOPreview", .mode = MODE_PREVIEW, .iso = 1600, .width = 300, .height = 225}),
    [](const auto& asked) { return asked.param.name; });

TEST_P(TruePictures, ShowTheScene) {
    const Asked& asked = GetParam();
    RealStages stages(asked.dataFormat, asked.low, asked.cameraType);
    EngineUser& user = stages.user;
    user.camera.captureISO = user.camera.sensorISO = asked.iso;
    const Scene scene = PatchesScene();
    stages.Photograph(scene);

    tagAdjustmentParameters& record = user.record;
    // The record still holds the full sensor width here, and it is overwritten three lines below.
    // Crop and patch positions both need the old value. For a crop of 600 in a frame 896 wide, the
    // middle starts at (896 - 600) / 2 = 148 and ends at 748.
    const int cols = record.usWidth, cropCols = asked.cropCols ? asked.cropCols : cols;
    record.usCropLeft = static_cast<uint16_t>(asked.cropLeft < 0 ? (cols - cropCols) / 2 : asked.cropLeft);
    record.usCropRight = static_cast<uint16_t>(record.usCropLeft + cropCols);
    record.usWidth = asked.width ? asked.width : static_cast<uint16_t>(cropCols);
    if (asked.height) record.usHeight = asked.height;
    record.usOrientation = asked.orientation;
    const auto& version = user.camera.header.processVersion;
    record.ullProcessVersion = ProcessVersion(version[0], version[1], version[2], version[3]);
    ASSERT_EQ(user.Develop(asked.mode), 0);

    const bool wide = asked.mode == MODE_OUTPUT_16;
    FSize size(record.usWidth, record.usHeight);
    // From ISO 800 on, pictures other than previews come out at half size, and from ISO 1600 on at
    // a third, rounded down: 896 by 672 becomes 298 by 224. The record keeps the size that was
    // asked for, so the expected size is worked out here.
    if (asked.iso >= 800 && asked.mode != MODE_PREVIEW) {
        const int factor = asked.iso >= 1600 ? 3 : 2;
        size = FSize(size.GetCols() / factor, size.GetRows() / factor);
    }
    // Width and height in the record are those of the unturned picture, so a picture on its side
    // swaps them: 1500 by 1680 asked for with orientation 6 comes out 1680 wide and 1500 high.
    if (asked.orientation > 4 && asked.mode != MODE_PREVIEW) size = FSize(size.GetRows(), size.GetCols());
    // Lines are padded to a multiple of four bytes. The size check that follows also keeps the
    // pixel reads below within the output.
    const size_t line = (static_cast<size_t>(size.GetCols()) * (wide ? 6 : 3) + 3) & ~size_t{3};
    ASSERT_EQ(user.output.size(), line * static_cast<size_t>(size.GetRows()));

    // In small pictures local contrast reaches from patch to patch.
    const double allowed = size.GetCols() > 500 ? 2.5 : 8;
    int patches = 0;
    for (int i = 0; i < 12; ++i) {
        // The scene is sampled at the centres of a grid of four by three patches, far from their
        // borders. Patch 5 is in column 1 and row 1, so its centre is at (0.375, 0.5).
        const float x = (static_cast<float>(i % 4) + 0.5f) / 4, y = (static_cast<float>(i / 4) + 0.5f) / 3;
        // Turns a place in the frame into a place in the crop. With 600 of 896 columns from 148
        // on, x = 0.375 gives (336 - 148) / 600 = 0.31, while x = 0.125 gives a negative value and
        // is left out. Crops here take the full height, so y needs no such step.
        const float inCrop = (x * static_cast<float>(cols) - record.usCropLeft) / static_cast<float>(cropCols);
        const Light light = scene(x, y);
        const bool grey = light[0] == light[1] && light[1] == light[2];
        // The noise reduction of high sensitivities takes colour with it.
        if (inCrop < 0 || inCrop > 1 || (asked.iso > 400 && !grey)) continue;
        ++patches;
        const auto [u, v] = Seen(inCrop, y, asked.orientation);
        const auto column = static_cast<size_t>(u * static_cast<float>(size.GetCols()));
        const auto row = static_cast<size_t>(v * static_cast<float>(size.GetRows()));
        const uint8_t* pixel = &user.output[row * line + column * (wide ? 6 : 3)];
        for (int c = 0; c < 3; ++c) {
            // Of a 16-bit sample only the high byte is compared, which is the second of its two
            // bytes. Red, channel 0, is thus at byte 5 of a wide pixel and at byte 2 of a narrow
            // one.
            const int sample = wide ? pixel[2 * (2 - c) + 1] : pixel[2 - c];  // blue comes first
            EXPECT_NEAR(sample, 255 * light[c], allowed) << "patch " << i << ", channel " << c;
        }
    }
    // Without this, a case whose patches were all skipped would pass without having compared
    // anything.
    EXPECT_GE(patches, 4);
}

// Whatever the engine has shown before.
TEST(TruePreviews, ShowNothingElse) {
    for (uint32_t dataFormat : {37u, 39u}) {
        RealStages stages(dataFormat);
        stages.Photograph(PatchesScene());
        EngineUser& user = stages.user;
        tagAdjustmentParameters& record = user.record;
        record.srColorFillLight = {20, 10};
        record.usWidth = 300, record.usHeight = 225;
        // This picture is not looked at. It leaves the engine with results for another crop, size
        // and orientation, which must not show in the next one.
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        record.usOrientation = 6;
        record.usCropLeft = 300, record.usCropTop = 200, record.usCropBottom = 600;
        record.usWidth = 170, record.usHeight = 110;  // of other proportions than the crop
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        // A copy, since the next Develop replaces the output. After all memory is freed, the same
        // record must give the same bytes.
        const std::vector<uint8_t> later = user.output;
        ASSERT_EQ(user.engine.freeDllMemory(E_FREE_DLL_ALL, record.usWindowId, EngineUser::ReturnBlock), 0);
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        EXPECT_EQ(later, user.output) << dataFormat;
    }
}

TEST(TrueGreys, AreNeutralAndWhereTheyShouldBe) {
    for (uint32_t dataFormat : {37u, 39u}) {
        RealStages stages(dataFormat);
        stages.Photograph(RampScene());
        EngineUser& user = stages.user;
        ASSERT_EQ(user.Develop(MODE_OUTPUT_8), 0);
        const size_t cols = user.record.usWidth, rows = user.record.usHeight, line = (3 * cols + 3) / 4 * 4;
        ASSERT_EQ(user.output.size(), line * rows);
        // In a picture 896 wide this looks at columns 56, 112 and so on up to 840, leaving out the
        // darkest edge at column 0.
        for (size_t x = cols / 16; x < cols; x += cols / 16) {  // where the camera knows the tone curve best
            const uint8_t* pixel = &user.output[rows / 2 * line + 3 * x];
            // The ramp is taken at the middle of the pixel: column 56 of 896 should be 255 * 56.5
            // / 896, about 16.1. All three channels are held to this one value, which tests
            // brightness and neutrality together.
            const double grey = 255 * (static_cast<double>(x) + 0.5) / static_cast<double>(cols);
            for (int c = 0; c < 3; ++c) EXPECT_NEAR(pixel[c], grey, 2) << "at " << x << " of " << dataFormat;
        }
    }
}

// High sensitivities leave a smaller picture, with nothing around it.
TEST(TrueEdges, AreAsBrightAsTheMiddle) {
    for (uint32_t dataFormat : {37u, 39u}) {
        RealStages stages(dataFormat);
        EngineUser& user = stages.user;
        user.camera.captureISO = user.camera.sensorISO = 1600;
        stages.Photograph(FlatScene());
        ASSERT_EQ(user.Develop(MODE_OUTPUT_8), 0);
        // ISO 1600 leaves a third of each side. A line of 298 pixels has 894 bytes and is padded
        // to 896.
        const size_t cols = user.record.usWidth / 3, rows = user.record.usHeight / 3, line = (3 * cols + 3) / 4 * 4;
        ASSERT_EQ(user.output.size(), line * rows);
        auto green = [&](size_t x, size_t y) { return int{user.output[y * line + 3 * x + 1]}; };
        const int middle = green(cols / 2, rows / 2);
        // The four values in each direction give sixteen points, with the corners and the pixels
        // next to them among them, where a border left by the reduction would show first.
        for (size_t x : {size_t{0}, size_t{1}, cols / 2, cols - 1})
            for (size_t y : {size_t{0}, size_t{1}, rows / 2, rows - 1})
                EXPECT_NEAR(green(x, y), middle, 1) << x << ", " << y;
    }
}

// Loupes and zooms work on a window of the frame.
TEST(TrueWindows, ShowWhatTheWholePictureShows) {
    // The first entry spells out std::tuple so that the list has a type; the braces after it are
    // converted to that.
    for (const auto& [dataFormat, orientation, monochrome, iso] :
         {std::tuple(37, 1, false, 100.0f), {39, 6, false, 100.0f}, {37, 8, true, 100.0f}, {39, 6, false, 1600.0f}}) {
        SCOPED_TRACE(testing::Message() << dataFormat << ", orientation " << orientation << ", ISO " << iso);
        RealStages stages(static_cast<uint32_t>(dataFormat));
        EngineUser& user = stages.user;
        user.camera.captureISO = user.camera.sensorISO = iso;
        stages.Photograph(PatchesScene());
        tagAdjustmentParameters& record = user.record;
        record.usOrientation = static_cast<uint16_t>(orientation);
        record.usProcessMode = record.bGrain = monochrome;
        ASSERT_EQ(user.Develop(MODE_OUTPUT_8), 0);
        const std::vector<uint8_t> whole = user.output;
        // Windows are given in pixels of the finished picture, so at ISO 1600 the sides are
        // divided by three here as well. These are the sides before turning; cols below is the
        // width after it.
        const int sensorCols = record.usWidth / (iso < 800 ? 1 : 3), sensorRows = record.usHeight / (iso < 800 ? 1 : 3);
        const auto cols = static_cast<size_t>(orientation > 4 ? sensorRows : sensorCols);

        auto compare = [&](uint32_t mode, const FRect& asked, const FRect& seen) {
            // The window is written to both groups of fields, so the same helper serves the loupe
            // and the zoom.
            record.usZoomLeft = record.usOption122 = static_cast<uint16_t>(asked.GetLeft());
            record.usZoomTop = record.usOption123 = static_cast<uint16_t>(asked.GetTop());
            record.usZoomRight = record.usOption124 = static_cast<uint16_t>(asked.GetRight());
            record.usZoomBottom = record.usOption125 = static_cast<uint16_t>(asked.GetBottom());
            // A failed ASSERT leaves only this lambda, and the test goes on with the next window.
            ASSERT_EQ(user.Develop(mode), 0);
            const auto partCols = static_cast<size_t>(seen.GetCols()), rows = static_cast<size_t>(seen.GetRows());
            const size_t line = (3 * cols + 3) / 4 * 4, partLine = (3 * partCols + 3) / 4 * 4;
            ASSERT_EQ(user.output.size(), partLine * rows);
            double apart = 0;
            for (size_t y = 0; y < rows; ++y) {
                // The whole picture and the part have lines of different length, so each is
                // stepped through with its own. Padding bytes are not compared.
                const uint8_t* there = whole.data() + (static_cast<size_t>(seen.GetTop()) + y) * line +
                                       3 * static_cast<size_t>(seen.GetLeft());
                for (size_t i = 0; i < 3 * partCols; ++i) apart += std::abs(there[i] - user.output[y * partLine + i]);
            }
            // The mean difference per byte is what counts, so single pixels may be further apart,
            // but a window shifted or turned wrongly should not pass.
            EXPECT_LT(apart / static_cast<double>(3 * partCols * rows), 2)
                << "mode " << mode << " from " << asked.GetLeft();
        };
        record.srValue101 = {100, 1};
        // One in the middle, and those that end where the picture does.
        const int width = sensorCols / 3, height = sensorRows / 2;
        for (const FRect& part :
             {FRect(width / 3, height / 2, width / 3 + width, height / 2 + height), FRect(0, 0, width, height),
              FRect(sensorCols - width, sensorRows - height, sensorCols, sensorRows)}) {
            // A loupe is placed as the sensor lies, a zoom as the picture is seen.
            const int left = part.GetLeft(), top = part.GetTop(), right = part.GetRight(), bottom = part.GetBottom();
            // The same turn as in Seen, but for rectangles in pixels. In a frame of 896 by 672,
            // the part (0, 0, 298, 336) is seen at (336, 0, 672, 298) with orientation 6 and at
            // (0, 598, 336, 896) with 8. Its width and height change places.
            const FRect seen = orientation == 6   ? FRect(sensorRows - bottom, left, sensorRows - top, right)
                               : orientation == 8 ? FRect(top, sensorCols - right, bottom, sensorCols - left)
                                                  : part;
            compare(MODE_LOUPE, part, seen);
            compare(MODE_ZOOM, seen, seen);
        }
    }
}

}  // namespace
