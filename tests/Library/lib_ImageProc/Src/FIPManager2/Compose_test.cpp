/*
 * Checks how an engine composes a series of frames, and that trouble on the way leaves no trace in
 * the result. The tests first compose an undisturbed series for reference, then repeat it with
 * cancels, failures, other windows or lost files, and compare the developed output byte by byte.
 * Compose answers 0 while frames are still to come and 2 once the series is whole; 1 means
 * cancelled, and negative answers are errors.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/StandInExecutor.h"
#include "tests/kit/TempFolder.h"

namespace {

struct Sensor {
    const SensorProfile* profile;
    uint32_t dataFormat;
    float iso;
};

// A series of three frames over an executor whose stages add numbers up: a frame that is lost, stale or counted twice
// shows in the output.
class Series : public testing::TestWithParam<Sensor> {
protected:
    Series()
        : m_Library(*GetParam().profile),
          user((StandInExecutor::Install(), EntriesOf(m_Library)), GetParam().dataFormat) {
        tagDllCapabilityData capability;
        EXPECT_EQ(user.engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str()), 0);
        user.SetISO(GetParam().iso);
        user.record.usWidth = 224;
        user.record.usHeight = 168;
    }
    ~Series() override { StandInExecutor::Uninstall(); }

    // Makes the window start anew, so that no composed series from before can pass for the one a
    // test is about to make.
    void Forget() { user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, user.record.usWindowId, nullptr); }
    std::vector<uint8_t> Develop() {
        EXPECT_EQ(user.Develop(MODE_PREVIEW), 0);
        return user.output;
    }
    // Forgets before and after: the reference owes nothing to earlier work, and the test that
    // asked for it begins without a series.
    std::vector<uint8_t> ComposeAfresh() {
        Forget();
        for (uint16_t frame = 1; frame <= 3; ++frame) EXPECT_EQ(user.Compose(frame, 3), frame < 3 ? 0 : 2);
        std::vector<uint8_t> picture = Develop();
        Forget();
        return picture;
    }

    TempFolder m_Spill;
    EngineLibrary m_Library;

public:
    EngineUser user;
};
// One sensor at low and one at high ISO, as high sensitivities take a path with smaller pictures.
INSTANTIATE_TEST_SUITE_P(, Series,
                         testing::Values(Sensor{&kPellionProfile, 37, 100}, Sensor{&kCorvelProfile, 39, 1600}),
                         [](const auto& sensor) { return std::string(sensor.param.profile->name); });

TEST_P(Series, SurvivesACancelAtEveryProgressReport) {
    const std::vector<uint8_t> whole = ComposeAfresh();
    int cancelled = 0;
    for (uint16_t frame = 1; frame <= 3; ++frame) {
        int answer = 1;
        // Cancels at the first report, then at the second, and so on, repeating the same frame
        // until a run ends before its turn comes. With `report` at 2 the function says no twice
        // and then yes, once.
        for (int report = 0; answer == 1; ++report) {
            EngineUser::sm_Cancel = [left = report]() mutable { return left-- == 0; };
            answer = user.Compose(frame, 3);
            EngineUser::sm_Cancel = nullptr;
            cancelled += answer == 1;
        }
        EXPECT_EQ(answer, frame < 3 ? 0 : 2);
    }
    // Makes sure that cancels really happened. Without progress reports the loops would end at
    // once and prove nothing.
    EXPECT_GE(cancelled, 12);
    EXPECT_EQ(Develop(), whole);
}

TEST_P(Series, SurvivesTroubleInEveryFrame) {
    const std::vector<uint8_t> whole = ComposeAfresh();
    for (uint16_t frame = 1; frame <= 3; ++frame) {
        for (uint32_t stage : {FIPERequest::ComposeSetup, FIPERequest::ComposeStage}) {
            // A planned failure strikes once: nobody takes it back, yet the same frame goes
            // through after both stages have failed.
            StandInExecutor::Plan(stage, StandInExecutor::Fail);
            EXPECT_EQ(user.Compose(frame, 3), -11);
        }
        EXPECT_EQ(user.Compose(frame, 3), frame < 3 ? 0 : 2);
    }
    EXPECT_EQ(Develop(), whole);
}

// Until it is whole, the window shows single frames.
TEST_P(Series, WaitsWhileOthersWork) {
    const std::vector<uint8_t> whole = ComposeAfresh(), single = Develop();
    // If a single frame looked like the whole series, the comparisons below could not tell them
    // apart.
    EXPECT_NE(whole, single);
    Forget();
    for (uint16_t frame = 1; frame <= 3; ++frame) {
        EXPECT_EQ(user.Compose(frame, 3), frame < 3 ? 0 : 2);
        // Another window develops between the frames. It must neither see the unfinished series
        // nor disturb it.
        user.record.usWindowId = 2;
        EXPECT_EQ(Develop(), single);
        user.record.usWindowId = 1;
        EXPECT_EQ(Develop(), frame < 3 ? single : whole) << frame;
    }
}

TEST_P(Series, IsComposedOnce) {
    const std::vector<uint8_t> whole = ComposeAfresh();
    for (uint16_t frame : {1, 2, 3}) user.Compose(frame, 3);
    const uint32_t runs = StandInExecutor::GetRunCount(FIPERequest::ComposeSetup);
    // A frame of a finished series is answered with 2 at once. The run count at the end shows that
    // nothing was composed again.
    EXPECT_EQ(user.Compose(1, 3), 2);
    user.raw.clear();  // nobody asks for frames any more
    // The exposure is changed and then set back: the kept series must serve both, and must not
    // itself take on the changed look.
    for (int32_t exposure : {3, 0}) {
        user.record.srColorExposure.iNumerator = exposure;
        const std::vector<uint8_t> picture = Develop();
        EXPECT_EQ(picture == whole, exposure == 0);
    }
    EXPECT_EQ(StandInExecutor::GetRunCount(FIPERequest::ComposeSetup), runs);
}

// An export keeps little of what it makes. Wherever it is cancelled, its window and others can go on.
TEST_P(Series, SurvivesCancelledExports) {
    const std::vector<uint8_t> whole = ComposeAfresh();
    // The cancel strikes at the same report in each export of a round. The loop goes on until the
    // last export gets through.
    for (int exports : {1, 2}) {
        int answer = 1;
        for (int report = 0; answer == 1; ++report) {
            SCOPED_TRACE(testing::Message() << exports << " cancelled at report " << report);
            for (uint16_t frame : {1, 2, 3}) user.Compose(frame, 3);
            for (int i = 0; i < exports; ++i) {
                EngineUser::sm_Cancel = [left = report]() mutable { return left-- == 0; };
                answer = user.Develop(MODE_OUTPUT_8);
                EngineUser::sm_Cancel = nullptr;
                // 1 is a cancel and expected here. Negative answers would be errors.
                ASSERT_GE(answer, 0);
            }
            if (exports == 2) {
                // Work in a second window in between may use what the cancelled exports left
                // behind, and must not spoil the first window's series.
                user.record.usWindowId = 2;
                Develop();
                user.record.usWindowId = 1;
            }
            EXPECT_EQ(Develop(), whole);
            Forget();
        }
    }
}

// High sensitivities make smaller pictures of it, as long as the caller doesn't ask for all that there is.
TEST_P(Series, KeepsAllItsPixels) {
    ComposeAfresh();
    for (uint16_t frame : {1, 2, 3}) user.Compose(frame, 3);
    const std::vector<uint8_t> usual = Develop();
    user.record.uiOption84 = 1;
    const std::vector<uint8_t> all = Develop();
    // At ISO 100 the option changes nothing, at 1600 it does. Setting it back brings the usual
    // picture again, so the series has kept what both need.
    EXPECT_EQ(all == usual, GetParam().iso < 800);
    user.record.uiOption84 = 0;
    EXPECT_EQ(Develop(), usual);
}

TEST_P(Series, RefusesFramesThatCannotBe) {
    for (auto [number, total] : {std::pair<uint16_t, uint16_t>(0, 3), {4, 3}, {16, 20}, {1, 0}})
        EXPECT_EQ(user.Compose(number, total), -2) << number;
    // The refused calls above have started no series, so a second frame has nothing to join.
    EXPECT_EQ(user.Compose(2, 3), -1) << "there is no first one";
    EXPECT_EQ(user.Compose(1, 3), 0);
    EXPECT_EQ(user.Compose(3, 3), 2) << "one may be missing";
}

// The next develop asks for the series again.
TEST_P(Series, IsMissedWhenItIsGone) {
    const std::vector<uint8_t> whole = ComposeAfresh();
    // With no memory for it, the series has to go to files in the spill folder, where this test
    // can delete it.
    FICache::Create()->SetMemBridgeMemory(0);
    for (uint16_t frame : {1, 2, 3}) user.Compose(frame, 3);
    user.record.usWindowId = 2;
    // The other window's work comes between, so that the first window's series has to be fetched
    // back when it is needed next.
    Develop();
    user.record.usWindowId = 1;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(m_Spill.Path()))
        if (entry.is_regular_file()) std::filesystem::remove(entry.path());
    // 4 tells the caller to send the frames again. Afterwards the same window composes and
    // develops as if nothing had been lost.
    EXPECT_EQ(user.Develop(MODE_PREVIEW), 4);
    for (uint16_t frame : {1, 2, 3}) EXPECT_EQ(user.Compose(frame, 3), frame < 3 ? 0 : 2);
    EXPECT_EQ(Develop(), whole);
    // The cache is shared with the tests that follow, so it gets memory again: 512 MiB.
    FICache::Create()->SetMemBridgeMemory(512 << 20);
}

}  // namespace
