/*
 * Compares quick displays with the previews of the same settings, and checks their size, their
 * edges and what they leave for the next develop. A picture has to be developed before
 * DisplayQuickly has anything to show; until then it returns -17. Develop and DisplayQuickly both
 * deliver into user.output, so a test copies the first result before asking for the second. Watch
 * looks into the requests as the stages run, before and after each of them, to see sizes, maps and
 * the stages that took part.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <cstring>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"

// A quick display shows at once what the next preview will show.

namespace {

// Whatever is moved, turned or stretched is seen in its colours.
Light Waves(float x, float y) {
    // About 13 waves across and 9 down, so a shift of a few pixels changes red or green. Blue
    // rises steadily from left to right and tells one wave from the next.
    return {0.5f + 0.2f * std::sin(80 * x), 0.5f + 0.2f * std::sin(60 * y), 0.4f + 0.2f * x};
}

// The crop is in pixels of the unturned picture, while width and height are those of the result
// after turning. A crop of {904, 0, 4520, 3616} is 3616 square and becomes 500 by 500.
struct View {
    FRect crop;  // empty: all of the picture
    uint16_t orientation;
    uint16_t width, height;
};

struct File {
    const char* name;
    uint32_t dataFormat;
    std::vector<View> views;
    bool low = false;
    uint16_t cameraType = 0;
    float iso = 100;
    bool monochrome = false;
    bool composed = false;
    friend std::ostream& operator<<(std::ostream& out, const File& f) { return out << f.name; }
};

// How far two pictures lie apart when one is moved.
double Apart(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b, const FSize& size, int moveX, int moveY) {
    // Also the largest move that may be asked for: with a margin of 3 and a move of -3, reading
    // begins at line or column 0, and with 3 it ends at the last one.
    constexpr int kMargin = 3;
    // The line is padded to 4 bytes, so 1021 columns take 3064 instead of 3063.
    const ptrdiff_t line = (3 * size.GetCols() + 3) / 4 * 4, inside = 3 * (size.GetCols() - 2 * kMargin);
    double sum = 0;
    for (int y = kMargin; y < size.GetRows() - kMargin; ++y) {
        const uint8_t *there = a.data() + y * line + 3 * kMargin,
                      *here = b.data() + (y + moveY) * line + 3 * (kMargin + moveX);
        for (int i = 0; i < inside; ++i) sum += std::abs(there[i] - here[i]);
    }
    return sum / static_cast<double>(inside) / (size.GetRows() - 2 * kMargin);
}

class QuickDisplays : public testing::TestWithParam<File> {};
INSTANTIATE_TEST_SUITE_P(
    , QuickDisplays,
    testing::Values(File{"First",
                         37,
                         {{{}, 1, 1024, 682},
                          {{}, 6, 682, 1024},
                          {{}, 3, 300, 200},
                          {{0, 644, 5424, 2972}, 1, 1024, 440},
                          {{904, 0, 4520, 3616}, 8, 500, 500},
                          {{100, 0, 3716, 3616}, 1, 500, 500}}},
                    File{"Second", 39, {{{}, 1, 1024, 682}, {{}, 8, 400, 600}, {{0, 324, 6192, 3804}, 1, 1024, 576}}},
                    File{"Cropped", 41, {{{}, 1, 1024, 682}, {{}, 1, 150, 100}}},
                    File{"Low", 37, {{{4, 0, 2708, 1808}, 1, 1021, 682}}, true},
                    File{"SecondLow", 39, {{{0, 0, 3088, 2056}, 1, 1022, 680}}, true},
                    File{"Older", 35, {{{}, 1, 1024, 682}}, false, 22},
                    File{"HighISO", 37, {{{}, 1, 1024, 682}}, false, 0, 1600},
                    File{"SecondHighISO", 39, {{{}, 1, 1024, 682}}, false, 0, 800},
                    File{"Monochrome", 37, {{{}, 6, 682, 1024}}, false, 0, 100, true},
                    File{"Composed", 37, {{{}, 1, 1024, 682}}, false, 0, 400, false, true},
                    File{"SecondComposed", 39, {{{}, 8, 682, 1024}}, false, 0, 800, false, true}),
    [](const auto& file) { return file.param.name; });

TEST_P(QuickDisplays, ShowWhatAPreviewShows) {
    const File& file = GetParam();
    RealStages stages(file.dataFormat, file.low, file.cameraType, SyntheticCamera::Frame::Real);
    EngineUser& user = stages.user;
    user.camera.captureISO = user.camera.sensorISO = file.iso;
    tagAdjustmentParameters& record = user.record;
    // Set for colour and for monochrome, since the files of both kinds run through this test.
    record.srColorFillLight = record.srMonoFillLight = {5, 10};
    for (uint16_t frame : {1, 2}) {
        // Only a composed file takes the second frame, which has an eighth of the exposure time.
        if (frame == 2 && !file.composed) break;
        user.camera.exposureTime = frame == 1 ? 4000 : 500;
        stages.Photograph(Waves);
        if (file.composed) {
            ASSERT_EQ(user.Compose(frame, 2), frame == 2 ? 2 : 0);
        }
    }
    // Taken before the loop, because the views overwrite width and height in the record with the
    // sizes they ask for.
    const FRect all(0, 0, record.usWidth, record.usHeight);
    record.usProcessMode = file.monochrome;
    for (const View& view : file.views) {
        SCOPED_TRACE(testing::Message() << view.width << " x " << view.height << ", orientation " << view.orientation);
        const FRect& crop = view.crop.IsEmpty() ? all : view.crop;
        record.usCropLeft = static_cast<uint16_t>(crop.GetLeft());
        record.usCropTop = static_cast<uint16_t>(crop.GetTop());
        record.usCropRight = static_cast<uint16_t>(crop.GetRight());
        record.usCropBottom = static_cast<uint16_t>(crop.GetBottom());
        record.usOrientation = view.orientation;
        record.usWidth = view.width;
        record.usHeight = view.height;
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        const std::vector<uint8_t> preview = user.output;
        ASSERT_EQ(user.DisplayQuickly(), 0);
        ASSERT_EQ(user.output.size(), preview.size());
        // A preview has more local contrast.
        auto apart = [&](int x, int y) { return Apart(preview, user.output, {view.width, view.height}, x, y); };
        // Being nearer in place than after a move of 3 either way limits the offset. A display 2
        // pixels off would come within 1 of the preview when moved, and fail; one that is 1 off
        // would end up 2 away, and pass.
        const double inPlace = apart(0, 0);
        EXPECT_LT(inPlace, 8);
        // So it is a pixel off at most: previews are made smaller together with their border.
        for (int move : {-3, 3}) {
            EXPECT_LT(inPlace, apart(move, 0));
            EXPECT_LT(inPlace, apart(0, move));
        }
    }
}

TEST(QuickDisplay, FitsIntoItsBox) {
    RealStages stages(37, false, 0, SyntheticCamera::Frame::Real);
    EngineUser& user = stages.user;
    stages.Photograph(FlatScene());
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    FSize delivered;
    // Reads the size from the request, as the output alone is a row of bytes and does not tell its
    // shape.
    stages.Watch<FIPERequestZt7StageQuickDis>([&](auto& request, bool) {
        delivered = FSize(request.m_pOutImage->GetCols(), request.m_pOutImage->GetRows());
    });
    // Neighbouring cases expect different sizes, so one left over from the case before cannot
    // pass. The box is not simply filled: 1000 by 667 is delivered as asked, but 1000 by 900 gives
    // 866 by 578.
    const struct {
        FSize asked;
        uint16_t orientation;
        FSize delivered;
    } cases[] = {{{5424, 3616}, 1, {1024, 682}},
                 {{1000, 667}, 3, {1000, 667}},
                 {{1000, 900}, 1, {866, 578}},
                 {{900, 1000}, 8, {578, 866}}};
    for (const auto& c : cases) {
        user.record.usWidth = static_cast<uint16_t>(c.asked.GetCols());
        user.record.usHeight = static_cast<uint16_t>(c.asked.GetRows());
        user.record.usOrientation = c.orientation;
        EXPECT_EQ(user.DisplayQuickly(), 0);
        EXPECT_EQ(delivered, c.delivered) << c.asked.GetCols() << " x " << c.asked.GetRows();
    }
}

// Also where the picture is smaller than the display's own frame.
TEST(QuickDisplay, HasNothingOfOldMemoryAtItsEdges) {
    RealStages stages(37, false, 0, SyntheticCamera::Frame::Real);
    EngineUser& user = stages.user;
    SyntheticCamera::Area& active = user.camera.active;
    // Takes 12 pixels off every side of the active area. This has to happen before the shot, which
    // is made with it.
    active.left += 12, active.top += 12, active.right -= 12, active.bottom -= 12;
    stages.Photograph(FlatScene());
    user.record.usWidth = 1024, user.record.usHeight = 682;
    user.record.srColorFillLight = {1, 1};
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    stages.Watch<FIPERequestZt7StageQuickDis>([](auto& request, bool done) {
        // Fills the free scratch memory just before the stage runs, so whatever it reads there
        // without writing first appears in the picture.
        if (!done) std::memset(request.m_Scratch.m_pStart, 0x7F, request.m_Scratch.m_ullFree);
    });
    ASSERT_EQ(user.DisplayQuickly(), 0);
    // A flat scene should give nearly equal samples, edges included. At 1024 columns a line has
    // 3072 bytes, a multiple of 4, so no padding gets among them.
    const auto [darkest, brightest] = std::ranges::minmax(user.output);
    EXPECT_LT(brightest - darkest, 5);
}

// Restored lights and ghosts are known from a map of the whole frame, which an export leaves behind, too.
TEST(QuickDisplay, ShowsTheSameWhateverWasDeveloped) {
    for (const auto& [dataFormat, cameraType] : {std::pair(35u, uint16_t{22}), {39u, uint16_t{24}}}) {
        SCOPED_TRACE(cameraType);
        RealStages stages(dataFormat, false, cameraType, SyntheticCamera::Frame::Real);
        EngineUser& user = stages.user;
        user.camera.calibration.Matrix<float>("DigitalISOGain", {3}, {1.3f, 1.3f, 1.3f});
        user.camera.exposure = 2;
        stages.Photograph(LakeScene());
        user.record.srHighlightBlend = {5, 10};
        user.record.usOption89 = 1;
        bool hasMap = false;
        stages.Watch<FIPERequestZt7StageQuickDis>([&](auto& request, bool) {
            const FPixmapTemplate<FPixelClass8Mono>* map = request.m_pGhostMap;
            // A missing map and one of zeros alone both count as none. The stage is seen twice,
            // before and after it runs, and the later look stays.
            hasMap = map && std::any_of(map->GetRowPtr(0), map->GetRowPtr(map->GetRows() - 1),
                                        [](uint8_t value) { return value != 0; });
        });
        std::vector<uint8_t> displays[2];
        for (uint32_t mode : {MODE_PREVIEW, MODE_OUTPUT_8}) {
            ASSERT_EQ(user.Develop(mode), 0);
            ASSERT_EQ(user.DisplayQuickly(), 0);
            EXPECT_TRUE(hasMap) << mode;
            displays[mode == MODE_OUTPUT_8] = user.output;
            // Frees the window's memory after each round, so the display that follows the export
            // cannot lean on what the preview left there.
            user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, EngineUser::ReturnBlock);
        }
        EXPECT_TRUE(displays[0] == displays[1]);
    }
}

// Whoever moves a slider sees quick displays first, and then a preview that is soon ready and as right as without them.
TEST(QuickDisplay, LeavesThePreviewWhatItNeeds) {
    for (const auto& [dataFormat, mode] : {std::pair(37u, MODE_PREVIEW), {39u, MODE_OUTPUT_8}}) {
        SCOPED_TRACE(dataFormat);
        RealStages stages(dataFormat, false, 0, SyntheticCamera::Frame::Real);
        EngineUser& user = stages.user;
        stages.Photograph(Waves);
        EXPECT_EQ(user.DisplayQuickly(), -17) << "nothing was developed yet";
        if (mode == MODE_PREVIEW) user.record.usWidth = 1400, user.record.usHeight = 933;
        ASSERT_EQ(user.Develop(mode), 0);

        std::vector<uint32_t> stagesRun;
        // Watching the base type catches the stages of any kind. Noting them when done lists each
        // run once instead of twice.
        stages.Watch<FIPERequest>([&](FIPERequest& request, bool done) {
            if (done) stagesRun.push_back(request.Type());
        });
        std::vector<uint8_t> before;
        for (int exposure : {0, 5, 10}) {
            user.record.srColorExposure = {exposure, 10};
            user.SendOnly({EAdjustmentParameters::usWidth, EAdjustmentParameters::srColorExposure});
            ASSERT_EQ(user.DisplayQuickly(), 0);
            // Each exposure, 0, 0.5 and 1, has to change the display. The first is compared with
            // an empty picture, so there it is enough that something was delivered.
            EXPECT_NE(user.output, before);
            before = user.output;
            EXPECT_EQ(EngineUser::sm_aProgress, std::vector(EngineUser::sm_aProgress.size(), 61166));
        }
        // Forgets the stages of the displays, so that the list holds just those of the following
        // develop. If a display had spoilt earlier results, more than the last stage would have to
        // run again.
        stagesRun.clear();
        user.SendOnly({EAdjustmentParameters::usWidth});
        ASSERT_EQ(user.Develop(mode), 0);
        EXPECT_EQ(stagesRun, std::vector<uint32_t>{FIPERequest::Stage4});  // the tones are made
        const std::vector<uint8_t> developed = user.output;
        user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, EngineUser::ReturnBlock);
        user.SendEverything();
        EXPECT_EQ(user.DisplayQuickly(), -17) << "that was another file";
        ASSERT_EQ(user.Develop(mode), 0);
        // The picture made from kept results has to equal, byte for byte, the one developed anew
        // after the memory was freed.
        EXPECT_TRUE(developed == user.output);
    }
}

}  // namespace
