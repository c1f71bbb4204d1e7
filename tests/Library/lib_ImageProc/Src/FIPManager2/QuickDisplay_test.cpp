/*
 * Checks that a quick display shows the right picture after other work came between, after a
 * cancelled preview and after a spill file was lost. Painter takes the place of the engine's
 * processing: it paints the preprocessed picture and its map with the first raw sample, and notes
 * what a quick display is made from. Work gives each window a sample of its own, so the noted
 * value tells whose picture was shown. ExpectShown ties these together and leaves the user sending
 * everything again.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <utility>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/FIPEngine2.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/TempFolder.h"

namespace {

// Preprocesses a raw frame to a picture of its first sample, and notes what quick displays are made from.
class Painter : public FIPEngine2 {
public:
    // Static, because the engine gets its Painter from the factory and the tests have no other way
    // to it.
    static inline float sm_fShown;
    static inline int sm_iMap;
    static void Install() {
        sm_pFactory = []() -> FIIPEngine2* { return new Painter; };
    }
    static void Uninstall() { sm_pFactory = nullptr; }

private:
    FAsync::State Process(FIPERequest& request) override {
        if (auto* stage = dynamic_cast<FIPERequestZt7PreprocessStage*>(&request)) {
            // The raw frame is read as floats and one sample stands for all of it, so a test
            // changes the picture by changing raw[0].
            const float sample = *reinterpret_cast<const float*>(stage->m_pRawImage);
            auto& picture = *stage->m_pStagePreOutImage;
            std::fill_n(&picture.GetBuffer()->r, picture.GetBytes() / sizeof sample, sample);
            auto& map = *stage->m_pGhostMap;
            // The map has one byte per pixel. The tests use whole numbers up to 41, which come
            // through the cast unchanged.
            std::fill_n(map.GetBuffer(), map.GetBytes(), static_cast<uint8_t>(sample));
        } else if (auto* display = dynamic_cast<FIPERequestZt7StageQuickDis*>(&request)) {
            // The picture has one colour, so the place is free to choose as long as it lies within
            // the small picture. A map of -1 says that none was given. Other requests complete
            // without any work.
            sm_fShown = display->m_pInImage->PixelAt(500, 300)->r;
            sm_iMap = display->m_pGhostMap ? *display->m_pGhostMap->PixelAt(500, 300) : -1;
        }
        return FAsync::Complete;
    }
};

class PaintedPictures : public testing::Test {
protected:
    explicit PaintedPictures(uint32_t dataFormat)
        : m_Library(dataFormat >= 39 ? kCorvelProfile : kPellionProfile),
          user((Painter::Install(), EntriesOf(m_Library)), dataFormat, SyntheticCamera::Frame::Real) {
        tagDllCapabilityData capability;
        EXPECT_EQ(user.engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str()), 0);
        user.record.usWidth = 900;
        user.record.usHeight = 600;
    }
    ~PaintedPictures() override { Painter::Uninstall(); }

    // Each window shows a picture of its own.
    int Work(uint16_t window, uint32_t mode) {
        user.record.usWindowId = window;
        // Window 2 gets 12 while m_fLight is 10. This is also written for a quick display, where
        // raw[0] then serves as the expected value.
        user.raw[0] = m_fLight + static_cast<float>(window);
        return mode == MODE_QUICK_DISPLAY ? user.DisplayQuickly() : user.Develop(mode);
    }
    int CancelAt(int report, uint16_t window, uint32_t mode) {
        // Counts the questions down: with 0 the first is answered with yes, with 2 the third. Past
        // that the counter is negative and the answer is no again.
        EngineUser::sm_Cancel = [left = report]() mutable { return left-- == 0; };
        const int answer = Work(window, mode);
        EngineUser::sm_Cancel = nullptr;
        return answer;
    }
    void ExpectShown(uint16_t window) {
        // Nothing is marked as sent for the display, so it has to live on what the engine already
        // knows. The comparison holds as long as m_fLight is the one the window was developed
        // with.
        user.SendOnly({});
        EXPECT_EQ(Work(window, MODE_QUICK_DISPLAY), 0);
        EXPECT_FLOAT_EQ(Painter::sm_fShown, user.raw[0]);
        EXPECT_EQ(Painter::sm_iMap, user.raw[0]);
        user.SendEverything();
    }
    void ForgetAll() { user.engine.freeDllMemory(E_FREE_DLL_ALL, 1, EngineUser::ReturnBlock); }

    float m_fLight = 10;
    TempFolder m_Spill;
    EngineLibrary m_Library;

public:
    EngineUser user;
};

class QuickDisplay : public PaintedPictures, public testing::WithParamInterface<uint32_t> {
protected:
    QuickDisplay() : PaintedPictures(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(, QuickDisplay, testing::Values(37, 39));

// Once a picture was developed, it can be displayed quickly.
TEST_P(QuickDisplay, OutlivesWhatComesBetween) {
    const struct {
        const char* what;
        std::function<void()> happens;
    } cases[] = {
        {"previews of others",
         [&] {
             for (uint16_t window : {0, 2, 3}) EXPECT_EQ(Work(window, MODE_PREVIEW), 0);
             for (uint16_t window : {0, 2, 3}) ExpectShown(window);
         }},
        {"a preview that is cancelled at once",
         [&] {
             EXPECT_EQ(Work(2, MODE_PREVIEW), 0);
             EXPECT_EQ(CancelAt(0, 1, MODE_PREVIEW), 1);
         }},
        {"a series of which a frame is missing",
         [&] {
             // These go to window 1, which the last Work has set. The third frame doesn't come, so
             // the series stays open when the display is asked for.
             EXPECT_EQ(user.Compose(1, 3), 0);
             EXPECT_EQ(Work(1, MODE_PREVIEW), 0);
             EXPECT_EQ(user.Compose(2, 3), 0);
         }},
    };
    for (int blocks : {6, 12}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << c.what << ", " << blocks << " blocks");
            // Everything is given back before the number of blocks changes, so the engine has to
            // fetch its blocks anew with the new number.
            ForgetAll();
            EngineUser::sm_iBlocks = blocks;
            ASSERT_EQ(Work(1, MODE_OUTPUT_8), 0);
            c.happens();
            ExpectShown(1);
        }
    }
}

TEST_P(QuickDisplay, ShowsTheFrameOfASeriesThatWasDevelopedLast) {
    EngineUser::sm_iBlocks = 12;
    for (uint16_t frame : {1, 2}) {
        // The light becomes 20 and then 40, so the frames show 21 and 41, and a picture left over
        // from the first frame would be noticed in the second round.
        m_fLight *= 2;
        EXPECT_EQ(user.Compose(frame, 3), 0);
        ASSERT_EQ(Work(1, MODE_PREVIEW), 0);
        ExpectShown(1);
        // ExpectShown has switched back to sending everything, so this is set again for the second
        // frame.
        user.SendOnly({});
    }
}

TEST_P(QuickDisplay, ComesWithThePreviewAfterACancelledOne) {
    int answer = 1;
    // Cancels one report later each time. The loop ends when the preview has fewer reports than
    // that and finishes with 0, so the cancellation has been tried at each report before.
    for (int report = 0; answer == 1; ++report) {
        SCOPED_TRACE(testing::Message() << "cancelled at report " << report);
        ForgetAll();
        user.SendEverything();
        answer = CancelAt(report, 1, MODE_PREVIEW);
        user.SendOnly({});
        ASSERT_EQ(Work(1, MODE_PREVIEW), 0);
        ExpectShown(1);
    }
}

// Whichever spill file of an export somebody tidies away, the next preview mends it.
TEST_P(QuickDisplay, IsRefusedWhenPartOfItIsGone) {
    // With no memory for the cache, what it keeps has to go to files, which the test can then
    // remove one by one.
    FICache::Create()->SetMemBridgeMemory(0);
    // Starts at 1 to enter the loop; the first pass puts in the real number.
    size_t files = 1, refused = 0;
    for (size_t i = 0; i < files; ++i) {
        ForgetAll();
        user.SendEverything();
        for (uint16_t window : {1, 2}) ASSERT_EQ(Work(window, MODE_OUTPUT_8), 0);
        std::vector<std::filesystem::path> paths;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(m_Spill.Path())) {
            if (entry.is_regular_file()) paths.push_back(entry.path());
        }
        // As they were written: their names count them.
        std::ranges::sort(paths, {}, [](const auto& path) { return std::pair(path.native().size(), path); });
        files = paths.size();
        std::filesystem::remove(paths.at(i));
        user.SendOnly({});
        const int answer = Work(1, MODE_QUICK_DISPLAY);
        // Either the display is refused with -17 or it comes with the right map. A display with a
        // wrong map or none is an error.
        EXPECT_TRUE(answer == -17 || (answer == 0 && Painter::sm_iMap == user.raw[0])) << paths[i];
        refused += answer == -17;
        ASSERT_EQ(Work(1, MODE_PREVIEW), 0);
        ExpectShown(1);
    }
    // Over all the files, just two are needed so much that losing one stops the display.
    EXPECT_EQ(refused, 2u);
    // The cache is shared with the tests that follow, so it gets memory again.
    FICache::Create()->SetMemBridgeMemory(512 << 20);
}

// Its frame fits both readouts of the sensor, and the small picture has a size of its own for each.
class CroppedFrame : public PaintedPictures {
protected:
    CroppedFrame() : PaintedPictures(41) {}
};

TEST_F(CroppedFrame, IsDisplayedAsEitherReadout) {
    for (uint16_t frames : {0, 2}) {
        SCOPED_TRACE(testing::Message() << frames << " frames composed");
        ForgetAll();
        user.SendEverything();
        // With 0 frames this does nothing and a plain frame is tested. With 2, usCroppedReadout is
        // still 1 from the round before, and the composition is then developed as both readouts.
        for (uint16_t frame = 1; frame <= frames; ++frame) EXPECT_GE(user.Compose(frame, frames), 0);
        for (uint16_t cropped : {0, 1}) {
            user.record.usCroppedReadout = cropped;
            ASSERT_EQ(Work(1, MODE_OUTPUT_8), 0);
            user.SendOnly({});
            EXPECT_EQ(Work(1, MODE_QUICK_DISPLAY), 0);
            // The readout changes in the next pass, and the export has to be told of it.
            user.SendEverything();
        }
    }
}

}  // namespace
