#include "Qel_Zt7_DLL/EngineLibrary.h"

#include <gtest/gtest.h>
#include <sys/prctl.h>

#include <cstring>
#include <filesystem>
#include <random>
#include <utility>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/MemoryShortage.h"
#include "tests/kit/Process.h"
#include "tests/kit/StandInExecutor.h"
#include "tests/kit/TempFolder.h"
#include "tests/kit/TestGPU.h"

namespace {

using Field = EAdjustmentParameters;

// The data format goes to the EngineUser, apart from the profile, so one profile can be tried with
// several formats.
struct Sensor {
    const SensorProfile* profile;
    uint32_t dataFormat;
};

// Both engines over an executor whose stages add their inputs up: a stale or moved intermediate shows in the output.
class Engine : public testing::TestWithParam<Sensor> {
protected:
    Engine()
        : m_Library(*GetParam().profile),
          user((StandInExecutor::Install(), EntriesOf(m_Library)), GetParam().dataFormat) {
        EXPECT_EQ(Start(), 0);
        PretendGPU();
        user.record.usWidth = 224;
        user.record.usHeight = 168;
    }
    ~Engine() override { StandInExecutor::Uninstall(); }

    int Start() { return user.engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str()); }
    // The engine forgets everything, as if its process were new.
    void StartAgain() {
        // The blocks are handed back while the engine still runs; only then is it ended and
        // started anew.
        EXPECT_EQ(user.engine.freeDllMemory(E_FREE_DLL_ALL, user.record.usWindowId, EngineUser::ReturnBlock), 0);
        EXPECT_EQ(user.engine.finalize(), 0);
        EXPECT_EQ(Start(), 0);
    }
    // The engine forgets the window, but keeps the memory that it has.
    void Forget() {
        // This kind gives no block back, so no function is needed to take one.
        EXPECT_EQ(user.engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, user.record.usWindowId, nullptr), 0);
    }
    // Makes the reference picture from the record as it stands, and starts the engine once more so
    // that nothing of that run is left for the caller's next develop. A new engine knows no
    // settings: after SendOnly a test has to call SendEverything before this.
    std::vector<uint8_t> DevelopAfresh(uint32_t mode) {
        StartAgain();
        EXPECT_EQ(user.Develop(mode), 0);
        std::vector<uint8_t> fresh = user.output;
        StartAgain();
        return fresh;
    }

    // Declared first and so destroyed last: the folder is still there when the library goes.
    TempFolder m_Spill;
    EngineLibrary m_Library;

public:
    EngineUser user;
    tagDllCapabilityData capability = {};
};
INSTANTIATE_TEST_SUITE_P(, Engine,
                         testing::Values(Sensor{&kPellionProfile, 37}, Sensor{&kCorvelProfile, 39},
                                         Sensor{&kCorvelProfile, 41}),
                         [](const auto& sensor) {
                             // The format belongs to the name, since one profile appears twice.
                             return std::string(sensor.param.profile->name) + std::to_string(sensor.param.dataFormat);
                         });

TEST_P(Engine, TellsThatMemoryOrThreadsAreShort) {
    // The fixture has already started the engine, so it is ended first and the shortage meets a
    // real start.
    EXPECT_EQ(user.engine.finalize(), 0);
    {
        const MemoryShortage shortage(1);
        EXPECT_EQ(user.engine.initialize(ENGINE_HANDSHAKE, &capability, ""), -14);
    }
    EXPECT_EQ(Start(), 0);

    {
        // The shortage ends with this block. The same engine, not started again, must then
        // develop.
        const ThreadShortage shortage;
        EXPECT_EQ(user.Develop(MODE_PREVIEW), -13);
    }
    EXPECT_EQ(user.Develop(MODE_PREVIEW), 0);
}

TEST_P(Engine, SurvivesACancelAtEveryProgressReport) {
    const std::vector<uint8_t> fresh = DevelopAfresh(MODE_PREVIEW);
    int reports = 0;
    // Each round cancels one report later than the round before. The loop ends with the first
    // answer 0, when the picture was finished before the countdown reached its report.
    for (int answer = 1; answer == 1; ++reports) {
        // True only on the call after as many as "left" have passed: with 0 the very first report
        // cancels, with 2 the third.
        EngineUser::sm_Cancel = [left = reports]() mutable { return left-- == 0; };
        answer = user.Develop(MODE_PREVIEW);
        EXPECT_TRUE(answer == 0 || answer == 1);
        EngineUser::sm_Cancel = nullptr;
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        ASSERT_EQ(user.output, fresh) << "after a cancel at report " << reports;
        // Without this, the next round would find finished intermediates and report less often, so
        // cancels in the early stages would no longer be tried.
        Forget();
    }
    // Guards the loop itself: if it ended early, hardly any cancel would have been tried.
    EXPECT_GT(reports, 15);
}

// Caller, executor and row bands, for the thread sanitizer.
class EngineThreads : public Engine {};
INSTANTIATE_TEST_SUITE_P(, EngineThreads, testing::Values(Sensor{&kPellionProfile, 37}, Sensor{&kCorvelProfile, 39}));

TEST_P(EngineThreads, HandRequestsOver) {
    // Nothing is forgotten between the requests, so each one takes over what the last one left,
    // cancelled or not. Whether a cancel comes in time depends on the number of reports, hence
    // both answers are accepted.
    for (int reports : {3, 100, 12, 100}) {
        EngineUser::sm_Cancel = [left = reports]() mutable { return left-- == 0; };
        int answer = user.Develop(MODE_PREVIEW);
        EXPECT_TRUE(answer == 0 || answer == 1);
    }
}

TEST_P(Engine, ReportsProgressThatOnlyGrows) {
    // The second preview finds the intermediates of the first, and its progress must still begin
    // near 0 and never fall.
    for (uint32_t mode : {MODE_PREVIEW, MODE_PREVIEW, MODE_DEVELOP}) {
        ASSERT_EQ(user.Develop(mode), 0);
        EXPECT_LE(EngineUser::sm_aProgress.front(), 2);
        EXPECT_TRUE(std::is_sorted(EngineUser::sm_aProgress.begin(), EngineUser::sm_aProgress.end()));
    }
}

TEST_P(Engine, SurvivesTroubleInEveryStage) {
    const std::vector<uint8_t> fresh = DevelopAfresh(MODE_PREVIEW);
    constexpr uint32_t stages[] = {
        FIPERequest::PreprocessStage, FIPERequest::StageAutoParam, FIPERequest::Stage1,
        FIPERequest::Stage2,          FIPERequest::Stage2B,        FIPERequest::Stage3,
        FIPERequest::GenerateToneLUT, FIPERequest::Stage4,         FIPERequest::GPUCombineStageParam};
    // A stage that fails gives -11, an exception of either sort -14, and a cancel 1. A stage that
    // waits forever ends only through the caller's cancel, so it answers 1 too.
    struct {
        StandInExecutor::Trouble trouble;
        int answer;
    } const troubles[] = {{StandInExecutor::Fail, -11},
                          {StandInExecutor::Throw, -14},
                          {StandInExecutor::ThrowOther, -14},
                          {StandInExecutor::Cancel, 1},
                          {StandInExecutor::WaitForever, 1}};
    for (uint32_t stage : stages) {
        for (auto [trouble, answer] : troubles) {
            SCOPED_TRACE(testing::Message() << "trouble " << trouble << " in stage " << stage);
            // The combined stage runs only when the GPU is asked for, and the other stages are to
            // be met on the processor.
            user.record.bUseGpu = stage == FIPERequest::GPUCombineStageParam;
            StandInExecutor::Plan(stage, trouble);
            EngineUser::sm_Cancel = StandInExecutor::IsWaitingForever;
            EXPECT_EQ(user.Develop(MODE_PREVIEW), answer);
            EngineUser::sm_Cancel = nullptr;
            ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
            ASSERT_EQ(user.output, fresh);
            // Makes the next round run every stage again, so that the planned one is reached.
            Forget();
        }
    }
}

TEST_P(Engine, RefusesWhatItCannotDevelop) {
    // What the cases spoil is put back from these copies after each of them.
    const tagAdjustmentParameters good = user.record;
    const std::vector<float> raw = user.raw;
    const std::vector<uint8_t> calibration = user.calibration;
    // Each case spoils one thing and names the exact answer. The mode is the preview unless the
    // trouble exists only in another one, such as a loupe or a part that was never begun.
    struct {
        const char* what;
        int answer;
        std::function<void()> spoil;
        uint32_t mode = MODE_PREVIEW;
    } const cases[] = {
        {"a window that cannot be", -1, [&] { user.record.usWindowId = 4; }},
        {"settings of which most are missing", -13, [&] { user.SendOnly({Field::srColorExposure}); }},
        {"no calibration data", -2, [&] { user.record.pCalibrationData = nullptr; }},
        {"empty calibration data", -14, [&] { std::fill(user.calibration.begin(), user.calibration.end(), 0); }},
        {"calibration data without areas", -2,
         [&] {
             // These blocks can be read but hold nothing except one matrix; zeros overwrite the
             // rest of the old data, so no area is left to be found.
             std::vector<uint8_t> other = CalibrationWriter().Matrix<float>("CaptureISO", {1}, {100}).Blocks();
             std::fill(std::copy(other.begin(), other.end(), user.calibration.begin()), user.calibration.end(), 0);
         }},
        {"another maker's sensor", -4, [&] { user.record.usCameraType = 7; }},
        {"an output that is too large", -2, [&] { user.record.usWidth = EngineLibrary::kMaxWidth + 1; }, MODE_DEVELOP},
        {"an output without size", -2, [&] { user.record.usHeight = 0; }},
        {"a loupe that is larger than the output", -2,
         [&] { user.record.usZoomRight = user.record.usZoomBottom = 200; }, MODE_LOUPE},
        {"no picture", -1, [&] { user.raw.clear(), user.raw.shrink_to_fit(); }},
        {"a part that was never begun", -1, [] {}, MODE_NEXT_STRIP},
        {"files without a name", -2, [] {}, MODE_PRELIMINARY_FILES},
        {"too little memory", -13, [] { EngineUser::sm_iBlocks = 5; }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // A new engine has no earlier settings or pictures that could hide what is missing.
        StartAgain();
        c.spoil();
        EXPECT_EQ(user.Develop(c.mode), c.answer);
        // A refused request has borrowed either nothing or all blocks, never just some of them.
        EXPECT_TRUE(EngineUser::sm_iLent == 0 || EngineUser::sm_iLent == EngineUser::sm_iBlocks);
        user.record = good;
        user.raw = raw;
        // Copied into the storage that is already there, because the record points at it.
        std::copy(calibration.begin(), calibration.end(), user.calibration.begin());
        EngineUser::sm_iBlocks = 6;
        // The same engine must work at once when everything is in order again.
        EXPECT_EQ(user.Develop(MODE_PREVIEW), 0);
    }
}

// The caller's record shows what a preview and a loupe made of the size, and nothing else that happened to it.
TEST(EngineLibrary, FitsWhatIsAskedFor) {
    struct Size {
        int columns, rows;
    };
    // A preview is limited to 2712 x 1808 on the first profile and 3096 x 2064 on the second, with
    // the sides swapped for a turned picture. One side sets the scale and fractions are dropped:
    // 2000 x 3000 is limited by its rows, and 2000 * 1808 / 3000 gives 1205. A loupe is rounded
    // down to even sizes, 1001 to 1000. The large outputs keep their odd sizes.
    struct {
        const SensorProfile& profile;
        uint32_t mode;
        uint16_t orientation;
        Size asked, fitted;
    } const cases[] = {
        {kPellionProfile, MODE_PREVIEW, 1, {5424, 3616}, {2712, 1808}},
        {kPellionProfile, MODE_PREVIEW_11, 6, {3616, 5424}, {1808, 2712}},
        {kPellionProfile, MODE_PREVIEW, 1, {3000, 3000}, {2712, 2712}},  // by one side only
        {kPellionProfile, MODE_PREVIEW, 1, {2000, 3000}, {1205, 1808}},
        {kCorvelProfile, MODE_PREVIEW, 1, {6192, 4128}, {3096, 2064}},
        {kCorvelProfile, MODE_PREVIEW, 3, {3096, 4000}, {1597, 2064}},
        {kCorvelProfile, MODE_PREVIEW, 8, {2065, 3096}, {2064, 3094}},
        {kCorvelProfile, MODE_PREVIEW, 1, {3096, 2064}, {3096, 2064}},
        {kPellionProfile, MODE_LOUPE, 1, {1001, 700}, {1000, 700}},
        {kCorvelProfile, MODE_LOUPE_3, 6, {1000, 701}, {1000, 700}},
        {kPellionProfile, MODE_DEVELOP, 6, {5423, 3615}, {5423, 3615}},
        {kPellionProfile, MODE_OUTPUT_16, 6, {5423, 3615}, {5423, 3615}},
    };
    for (const auto& c : cases) {
        EngineLibrary engine(c.profile);
        tagDllCapabilityData capability;
        ASSERT_EQ(engine.initialize(ENGINE_HANDSHAKE, &capability, nullptr), 0);
        tagAdjustmentParameters record;
        record.usOrientation = c.orientation;
        record.usWidth = static_cast<uint16_t>(c.asked.columns);
        record.usHeight = static_cast<uint16_t>(c.asked.rows);
        // Values of no other use here: they must come back unchanged, which the comparison of all
        // bytes shows.
        record.usCropLeft = 1;
        record.usCropRight = 9;
        tagAdjustmentParameters expected = record;
        expected.usWidth = static_cast<uint16_t>(c.fitted.columns);
        expected.usHeight = static_cast<uint16_t>(c.fitted.rows);
        auto bytes = [](const tagAdjustmentParameters& r) {
            return std::string_view(reinterpret_cast<const char*>(&r), sizeof r);
        };
        // Lends no block, so the request ends with -13, after the size has been fitted but before
        // a picture is needed. That is why null will do for the raw data and the output.
        auto lendNothing = [](int, void**, uint32_t*) { return 1; };
        EXPECT_EQ(engine.requestProcess(&record, {}, c.mode, nullptr, lendNothing, nullptr, nullptr, 0, nullptr), -13);
        EXPECT_TRUE(bytes(record) == bytes(expected))
            << c.asked.columns << " x " << c.asked.rows << " became " << record.usWidth << " x " << record.usHeight;
    }
}

TEST_P(Engine, NeedsItsKeyAndItsBeginning) {
    // Neither a missing nor a wrong key is accepted. The engine started by the fixture can still
    // be ended afterwards, and from then on it refuses to develop and borrows nothing.
    EXPECT_EQ(user.engine.initialize(nullptr, &capability, nullptr), -2);
    EXPECT_EQ(user.engine.initialize("Fieldlight", &capability, nullptr), -2);
    EXPECT_EQ(user.engine.finalize(), 0);
    EXPECT_EQ(user.Develop(MODE_PREVIEW), -1);
    EXPECT_EQ(EngineUser::sm_iLent, 0);
}

TEST_P(Engine, DevelopsTheSameInMoreMemory) {
    const std::vector<uint8_t> fresh = DevelopAfresh(MODE_PREVIEW);
    // Twice the usual six blocks. The picture must not depend on how much room there was to keep
    // intermediates, and the engine must go on holding all twelve.
    EngineUser::sm_iBlocks = 12;
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(user.Develop(MODE_PREVIEW), 0);
        EXPECT_EQ(user.output, fresh);
    }
    EXPECT_EQ(EngineUser::sm_iLent, 12);
}

// What a slider costs: its own stage and those behind it, from the intermediates that are still good.
TEST_P(Engine, RunsOnlyTheStagesThatAChangeConcerns) {
    using R = FIPERequest;
    auto bits = [](std::initializer_list<uint32_t> stages) {
        uint32_t all = 0;
        for (uint32_t stage : stages) all |= 1u << stage;
        return all;
    };
    // Each set adds one stage to those behind it, from the output back to the first stage, so a
    // row below names the earliest stage that its field concerns. The tone table stands apart,
    // since exposure renews it without touching stage 3.
    const uint32_t output = bits({R::Stage4}), newTones = bits({R::GenerateToneLUT}),
                   stage3 = output | bits({R::Stage3}), stage2B = stage3 | bits({R::Stage2B}),
                   stage2 = stage2B | bits({R::Stage2}), stage1 = stage2 | bits({R::Stage1}),
                   everything = stage1 | bits({R::PreprocessStage});
    tagAdjustmentParameters& record = user.record;
    // The rows build on each other: a change stays in the record while later rows run. The last
    // row marks a field without changing it and still costs the output stage. The preprocessing
    // option concerns everything on one profile and only stage 3 and the output on the other.
    struct {
        Field field;
        std::function<void()> change;
        uint32_t stages;
    } const cases[] = {
        {Field::srColorExposure, [&] { record.srColorExposure.iNumerator = 5; }, output | newTones},
        {Field::srColorFillLight, [&] { record.srColorFillLight.iNumerator = 5; }, output},
        {Field::srColorSharpness, [&] { record.srColorSharpness.iNumerator = 5; }, stage3},
        {Field::usOrientation, [&] { record.usOrientation = 3; }, stage3},
        {Field::srColorLuma, [&] { record.srColorLuma.iNumerator = 3; }, stage2B},
        {Field::usWhiteBalance, [&] { record.usWhiteBalance = 2; }, stage2},
        {Field::usColorMode, [&] { record.usColorMode = 4; }, stage2 | newTones},
        {Field::bPreprocessOption1, [&] { record.bPreprocessOption1 = 1; },
         GetParam().profile == &kCorvelProfile ? stage3 : everything},
        {Field::srChroma, [&] { record.srChroma.iNumerator = 3; }, stage1},
        {Field::usCropRight, [&] { record.usCropRight = 400; }, stage1},
        {Field::srColorExposure, [] {}, output},
    };
    const tagAdjustmentParameters unchanged = record;
    for (uint32_t mode : {MODE_PREVIEW, MODE_DEVELOP}) {
        // Starts the second mode from the same values, so that its changes are real changes again.
        record = unchanged;
        ASSERT_EQ(user.Develop(mode), 0);
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << "field " << static_cast<int>(c.field) << ", mode " << mode);
            // Moving the crop costs a preview everything from stage 1 on, but a full develop only
            // stage 3 and the output.
            bool cropped = mode == MODE_DEVELOP && c.field == Field::usCropRight;
            uint32_t before[R::TypeCount], ran = 0;
            for (uint32_t i = 0; i < R::TypeCount; ++i) before[i] = StandInExecutor::GetRunCount(i);
            c.change();
            user.SendOnly({c.field});
            ASSERT_EQ(user.Develop(mode), 0);
            // Sets one bit for each stage whose counter moved, to compare with the sets above. It
            // does not tell how often a stage ran.
            for (uint32_t i = 0; i < R::TypeCount; ++i) ran |= (StandInExecutor::GetRunCount(i) != before[i]) << i;
            EXPECT_EQ(ran, cropped ? stage3 : c.stages);
            const std::vector<uint8_t> changed = user.output;
            // By the last row all changes of the table have come together, so one comparison with
            // a fresh engine covers them all. It also leaves a new engine for the next mode.
            if (&c == std::end(cases) - 1) {
                user.SendEverything();
                EXPECT_EQ(changed, DevelopAfresh(mode));
            }
        }
    }
}

// Whatever was developed, cancelled or failed before, with whichever settings: the picture is that of a fresh engine.
TEST_P(Engine, ShowsNoTraceOfWhatCameBefore) {
    // The fixed seed makes each run draw the same sequences, so a failure can be repeated.
    std::mt19937 random(7);
    // Gives a number from 0 up to, but not including, count.
    auto draw = [&](int count) { return static_cast<int>(random() % static_cast<uint32_t>(count)); };
    tagAdjustmentParameters& record = user.record;
    struct {
        Field field;
        std::function<void()> change;
    } const settings[] = {
        {Field::usProcessMode, [&] { record.usProcessMode = static_cast<uint16_t>(draw(4) == 0); }},
        {Field::usWhiteBalance, [&] { record.usWhiteBalance = static_cast<uint16_t>(draw(4) * 2 + 5); }},
        {Field::srColorTemperature, [&] { record.srColorTemperature.iNumerator = 5000 + draw(3); }},
        {Field::bPreprocessOption1, [&] { record.bPreprocessOption1 = static_cast<uint8_t>(draw(2)); }},
        {Field::srChroma, [&] { record.srChroma.iNumerator = draw(3); }},
        {Field::usColorMode, [&] { record.usColorMode = static_cast<uint16_t>(draw(3) + 1); }},
        {Field::srHighlightBlend, [&] { record.srHighlightBlend.iNumerator = draw(3); }},
        {Field::srColorLuma, [&] { record.srColorLuma.iNumerator = draw(3); }},
        {Field::srColorStage2B, [&] { record.srColorStage2B.iNumerator = draw(3); }},
        {Field::srColorSharpness, [&] { record.srColorSharpness.iNumerator = draw(3); }},
        {Field::usOrientation, [&] { record.usOrientation = static_cast<uint16_t>(draw(2) * 2 + 1); }},
        {Field::srColorExposure, [&] { record.srColorExposure.iNumerator = draw(3); }},
        {Field::srToneCurveDarks, [&] { record.srToneCurveDarks.iNumerator = draw(3); }},
        {Field::bUseGpu, [&] { record.bUseGpu = static_cast<uint8_t>(draw(2)); }},
    };
    constexpr uint32_t modes[] = {MODE_PREVIEW, MODE_PREVIEW, MODE_PREVIEW, MODE_DEVELOP, MODE_OUTPUT_16};
    for (int sequence = 0; sequence < 10; ++sequence) {
        SCOPED_TRACE(testing::Message() << "sequence " << sequence);
        // Either 6 or 12 blocks, so both a tight and a roomy memory occur.
        EngineUser::sm_iBlocks = draw(2) * 6 + 6;
        user.SetISO(draw(3) == 0 ? 1600 : 200);
        user.SendEverything();
        uint32_t mode = MODE_PREVIEW;
        for (int step = 0; step < 7; ++step) {
            mode = modes[draw(5)];
            // On average every fourth step has a stage that fails, and independently every fourth
            // one a cancel within the first twenty reports.
            if (draw(4) == 0) StandInExecutor::Plan(static_cast<uint32_t>(draw(9)), StandInExecutor::Fail);
            if (draw(4) == 0) EngineUser::sm_Cancel = [left = draw(20)]() mutable { return left-- == 0; };
            // Measuring may write its findings into the record; the settings that were sent are
            // put back, so that the develop and the later reference use the same ones.
            const tagAdjustmentParameters sent = record;
            if (draw(3) == 0) user.Measure(static_cast<E_SELF_ADJ>(draw(6)), modes[draw(5)], draw(800), draw(600));
            record = sent;
            // The answer is not checked, since a planned failure or a cancel may have spoiled the
            // request.
            user.Develop(mode);
            EngineUser::sm_Cancel = nullptr;
            // Takes back a failure whose stage did not run; otherwise it would strike one of the
            // next requests.
            StandInExecutor::Plan(0, StandInExecutor::None);
            // The 14 is the number of rows above and has to change with them.
            const auto &first = settings[draw(14)], &second = settings[draw(14)];
            first.change();
            second.change();
            // The settings are changed after the develop, so those of the last step reach the
            // engine only with the develop that is compared.
            user.SendOnly({first.field, second.field});
        }
        ASSERT_EQ(user.Develop(mode), 0);
        const std::vector<uint8_t> after = user.output;
        user.SendEverything();
        ASSERT_TRUE(after == DevelopAfresh(mode)) << "mode " << mode;
    }
}

TEST_P(Engine, AsksTheGPUForTheStagesThatItCanRun) {
    const std::vector<uint8_t> fresh = DevelopAfresh(MODE_PREVIEW);
    auto runs = [] {
        return std::pair(StandInExecutor::GetRunCount(FIPERequest::GPUCombineStageParam),
                         StandInExecutor::GetRunCount(FIPERequest::Stage1));
    };
    // Counts only grow, so all later checks are made against these two.
    const auto [onGPU, onProcessor] = runs();
    user.record.bUseGpu = 1;
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    EXPECT_EQ(user.output, fresh);
    EXPECT_EQ(runs(), std::pair(onGPU + 1, onProcessor));
    for (Field field : {Field::srColorExposure, Field::srColorSharpness}) {  // only the second concerns it
        // Both values are in the record each time, but only the marked one counts. In the first
        // round the new sharpness is therefore not seen yet and the GPU stage does not run; in the
        // second it runs once more.
        user.record.srColorExposure.iNumerator = user.record.srColorSharpness.iNumerator = 5;
        user.SendOnly({field});
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        EXPECT_EQ(runs(), std::pair(onGPU + 1 + (field == Field::srColorSharpness), onProcessor));
    }

    // Without its context the engine has to look for a device again and finds none. It then runs
    // the stages on the processor and still answers 0: the GPU count stays and the other one grows
    // by one.
    openCLApp.CleanContext();
    PretendGPU().noDevice = true;
    user.SendOnly({Field::srColorSharpness});
    user.record.srColorSharpness.iNumerator = 3;
    EXPECT_EQ(user.Develop(MODE_PREVIEW), 0);
    EXPECT_EQ(runs(), std::pair(onGPU + 2, onProcessor + 1));
    PretendGPU().noDevice = false;
    // This is no shortage but a bad request: the GPU is asked for without its information, so
    // there is no way round over the processor.
    user.record.pGpuInfo = nullptr;
    EXPECT_EQ(user.Develop(MODE_PREVIEW), -2);
}

// The intermediates of real frames leave little of the lent memory.
TEST_P(Engine, FindsRoomForFullFrames) {
    StartAgain();
    // A second user of the same engine, with frames of real size; the start before it made the
    // engine give back the blocks of the small one.
    EngineUser camera(user.engine, GetParam().dataFormat, SyntheticCamera::Frame::Real);
    StandInExecutor::Rest(true);
    for (uint32_t mode : {MODE_DEVELOP, MODE_PREVIEW, MODE_OUTPUT_16, MODE_DEVELOP}) {
        camera.SendEverything();
        EXPECT_EQ(camera.Develop(mode), 0) << "mode " << mode;
    }
    camera.record.bUseGpu = 1;
    EXPECT_EQ(camera.Develop(MODE_OUTPUT_16), 0) << "on the GPU";
    for (int frame : {1, 2}) {  // each is looked at before the next one comes
        // The first of two frames answers that it is done, the last one that the picture is
        // composed.
        EXPECT_EQ(camera.Compose(static_cast<uint16_t>(frame), 2), frame == 1 ? E_ANSWER_DONE : E_ANSWER_COMPOSED);
        EXPECT_EQ(camera.Develop(MODE_PREVIEW), 0) << "of frame " << frame;
    }
    StandInExecutor::Rest(false);
}

// A large output comes in parts that, put together, are the whole.
TEST_P(Engine, DeliversALargeOutputInParts) {
    const uint32_t limit = GetParam().profile->splitLimitFull;
    user.record.usWidth = 6000;
    // The smallest number of rows at which 6000 columns exceed the limit, so the output must be
    // split.
    user.record.usHeight = static_cast<uint16_t>(limit / 6000 + 1);
    user.record.uiImageSizeMode = 1;
    ASSERT_EQ(user.Develop(MODE_OUTPUT_16), 0);
    // A part has 1500 rows and the last one what remains, hence the rounding up.
    EXPECT_EQ(user.strips, (user.record.usHeight + 1499u) / 1500);
    const std::vector<uint8_t> parts = user.output;
    tagAdjustmentParameters none = user.record;
    // After the last part there is no next one.
    EXPECT_EQ(
        user.engine.requestProcess(&none, {-1, -1, -1, -1}, MODE_NEXT_STRIP, user.raw.data(), EngineUser::GetBlock,
                                   EngineUser::ReturnBlock, EngineUser::Progress, 0, user.output.data()),
        -1);
    // This size mode delivers the output in one piece, which must equal the joined parts byte for
    // byte.
    user.record.uiImageSizeMode = 3;
    ASSERT_EQ(user.Develop(MODE_OUTPUT_16), 0);
    EXPECT_EQ(user.strips, 1u);
    EXPECT_TRUE(user.output == parts);
}

TEST_P(Engine, NeverWritesBeyondASmallBuffer) {
    user.record.usWidth = 3000;
    user.record.usHeight = 2000;
    ASSERT_EQ(user.Develop(MODE_OUTPUT_8), 0);
    const std::vector<uint8_t> whole = user.output;
    // The picture needs 3000 * 2000 * 3 = 18,000,000 bytes and 14 MiB are 14,680,064. A profile
    // that splits by the buffer delivers two parts, the other one refuses.
    user.capacityMiB = 14;
    if (GetParam().profile->splitByBuffer) {
        EXPECT_EQ(user.Develop(MODE_OUTPUT_8), 0);
        EXPECT_EQ(user.strips, 2u);
        EXPECT_TRUE(user.output == whole);
    } else {
        EXPECT_EQ(user.Develop(MODE_OUTPUT_8), -14);
    }
}

// However narrow the picture and what the caller has room for. Behind that lies a page that nobody may touch.
TEST_P(Engine, WritesNoMoreThanWasAskedFor) {
    tagAdjustmentParameters& record = user.record;
    record.usZoomLeft = record.usZoomTop = record.usOption122 = record.usOption123 = 0;
    // A part of 16 x 16 fits even into the pictures that are only 60 wide or high.
    record.usZoomRight = record.usZoomBottom = record.usOption124 = record.usOption125 = 16;
    record.srValue101 = {100, 1};
    for (const FSize& picture : {FSize(880, 60), FSize(60, 640)}) {
        // The active area names its last column and row: 880 columns from 64 on end at 943.
        user.camera.active = {64, 48, 63 + picture.GetCols(), 47 + picture.GetRows()};
        record.usCropRight = static_cast<uint16_t>(picture.GetCols());
        record.usCropBottom = static_cast<uint16_t>(picture.GetRows());
        for (float iso : {100.0f, 800.0f}) {
            user.SetISO(iso);
            for (uint16_t orientation : {1, 6}) {
                record.usOrientation = orientation;
                // Long and thin outputs, once lying and once standing, for each picture, ISO and
                // orientation.
                for (const auto& [width, height] : {std::pair(800, 16), {16, 800}}) {
                    record.usWidth = static_cast<uint16_t>(width);
                    record.usHeight = static_cast<uint16_t>(height);
                    for (uint32_t mode : {MODE_PREVIEW, MODE_DEVELOP, MODE_LOUPE, MODE_OUTPUT_16, MODE_ZOOM}) {
                        EXPECT_EQ(user.Develop(mode), 0) << "mode " << mode;
                    }
                    // The next size starts without the intermediates of this one.
                    Forget();
                }
            }
        }
    }
}

// Of an odd size, a loupe shows the whole 2 x 2 blocks of the sensor. That is what must fit, whichever way round the
// size of a turned picture is told.
TEST_P(Engine, ShowsALoupeThatFitsOnceItIsEven) {
    tagAdjustmentParameters& record = user.record;
    // It has 102 columns, from 3 to 105. Whole blocks of two begin at 4 and end at 104, which
    // leaves 100.
    constexpr FRect part(3, 0, 105, 70);
    // Asked for with 101 columns, the size becomes 100 and the trimmed part fits. A part from 2 to
    // 104 already lies on whole blocks, keeps its 102 columns and is refused. With orientation 6
    // both 101 x 70 and 70 x 101 are accepted and show 70 x 100; an upright picture does not take
    // the swapped size.
    struct {
        uint16_t orientation;
        FSize asked;
        FRect part;
        FSize shown;  // empty when it is refused
    } const cases[] = {
        {1, {101, 70}, part, {100, 70}}, {1, {101, 71}, {3, 3, 105, 75}, {100, 70}},
        {1, {100, 70}, part, {}},        {1, {101, 70}, {2, 0, 104, 70}, {}},
        {6, {101, 70}, part, {70, 100}}, {6, {70, 101}, part, {70, 100}},
        {8, {70, 100}, part, {}},        {1, {70, 101}, part, {}},
    };
    for (const auto& c : cases) {
        record.usOrientation = c.orientation;
        record.usWidth = static_cast<uint16_t>(c.asked.GetCols());
        record.usHeight = static_cast<uint16_t>(c.asked.GetRows());
        record.usZoomLeft = static_cast<uint16_t>(c.part.GetLeft());
        record.usZoomTop = static_cast<uint16_t>(c.part.GetTop());
        record.usZoomRight = static_cast<uint16_t>(c.part.GetRight());
        record.usZoomBottom = static_cast<uint16_t>(c.part.GetBottom());
        const bool fits = c.shown != FSize();
        EXPECT_EQ(user.Develop(MODE_LOUPE), fits ? 0 : -2) << &c - cases;
        // Rows are filled up to a multiple of 4 bytes: 70 columns take 210 bytes and so 212. A
        // refused loupe leaves the output empty.
        EXPECT_EQ(user.output.size(), static_cast<size_t>((c.shown.GetCols() * 3 + 3) / 4 * 4 * c.shown.GetRows()))
            << &c - cases;
    }

    record.usOrientation = 1;
    record.usWidth = record.usHeight = 0;  // there is room for the part
    // Room for the whole part behind the 54 bytes that come before the rows: 102 columns take 306
    // bytes, filled up to 308, for 70 rows.
    std::vector<uint8_t> room(54 + 308 * 70);
    EXPECT_EQ(user.engine.requestProcess(&record, {}, MODE_LOUPE, user.raw.data(), EngineUser::GetBlock,
                                         EngineUser::ReturnBlock, EngineUser::Progress, 0, room.data()),
              0);
}

// What a request does not change, the next one finds: neither a wish that cannot be met nor one that is not served
// costs anything.
TEST_P(Engine, KeepsItsPicturesWhenItRefuses) {
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    // The three are a point outside the picture, files without a name and missing calibration
    // data. The last one puts the pointer back before it returns, so that the next develop can
    // work.
    const std::function<int()> refused[] = {
        [&] { return user.Measure(E_SELF_ADJ_GRAY_BALANCE, MODE_PREVIEW, 65535, 1); },
        [&] { return user.Develop(MODE_PRELIMINARY_FILES); },
        [&] {
            user.record.pCalibrationData = nullptr;
            const int answer = user.Develop(MODE_PREVIEW);
            user.record.pCalibrationData = user.calibration.data();
            return answer;
        },
    };
    const uint32_t before = StandInExecutor::GetRunCount(FIPERequest::Stage3);
    for (const auto& refuse : refused) {
        user.SendOnly({});
        EXPECT_LT(refuse(), 0);
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        // The marked fields are empty, so stage 3 would run again only if a refusal had thrown its
        // picture away.
        EXPECT_EQ(StandInExecutor::GetRunCount(FIPERequest::Stage3), before) << &refuse - refused;
    }
}

// Whichever spill file somebody tidies away, its picture is made again.
TEST_P(Engine, GoesOnWithoutASpillFile) {
    // Leaves the cache no memory of its own, so that pictures go to files in the spill folder. The
    // usual amount is set again at the end.
    FICache::Create()->SetMemBridgeMemory(0);
    std::vector<uint8_t> fresh[2];
    // One reference for each of the two values between which the loop switches.
    for (int value : {0, 1}) {
        user.record.srHighlightBlend.iNumerator = value;
        fresh[value] = DevelopAfresh(MODE_PREVIEW);
    }
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    user.SendOnly({Field::srHighlightBlend});
    size_t files = 1;
    // The list of files is read again in each round, since a develop may write new ones; starting
    // with 1 only lets the loop begin. Round i removes the file at place i in sorted order.
    for (size_t i = 0; i < files; ++i) {
        std::vector<std::filesystem::path> paths;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(m_Spill.Path())) {
            if (entry.is_regular_file()) paths.push_back(entry.path());
        }
        std::sort(paths.begin(), paths.end());
        files = paths.size();
        std::filesystem::remove(paths.at(i));
        // Switches between 0 and 1, so each develop needs other pictures than the one before and
        // has to go back to what was kept.
        const int value = user.record.srHighlightBlend.iNumerator ^= 1;
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0) << paths[i];
        ASSERT_EQ(user.output, fresh[value]) << paths[i];
    }
    // Shows that there really were files to remove.
    EXPECT_GT(files, 8u);
    FICache::Create()->SetMemBridgeMemory(512 << 20);
}

// At high ISO the picture is made smaller once, and still shows all of the scene.
TEST_P(Engine, BinsPicturesOfHighISO) {
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    const std::vector<uint8_t> whole = user.output;
    user.SetISO(1600);
    const std::vector<uint8_t> binned = DevelopAfresh(MODE_PREVIEW);
    ASSERT_EQ(binned.size(), whole.size());
    size_t alike = 0;
    // The difference is taken as a signed byte, so it wraps: 250 and 5 count as 11 apart, not 245.
    // Eight in ten bytes have to be that close.
    for (size_t i = 0; i < whole.size(); ++i) alike += std::abs(static_cast<int8_t>(whole[i] - binned[i])) < 16;
    EXPECT_GT(alike, whole.size() * 8 / 10);

    const std::vector<uint8_t> output = DevelopAfresh(MODE_DEVELOP);
    for (int i = 0; i < 2; ++i) {  // the second one measures and develops what the first one has made
        ASSERT_EQ(user.Develop(MODE_DEVELOP), 0);
        EXPECT_EQ(user.output, output);
    }
}

// Settings that reached the engine with a request that came to nothing still count for the next one.
TEST_P(Engine, ForgetsNoChangeOfARefusedRequest) {
    // The ways in which a request can come to nothing: no next part, an empty output, an unknown
    // measurement and a cancel. Each puts back what it spoiled, so that only the changed setting
    // remains.
    const std::function<void()> refused[] = {
        [&] { EXPECT_EQ(user.Develop(MODE_NEXT_STRIP), -1); },
        [&] {
            user.record.usHeight = 0;
            EXPECT_EQ(user.Develop(MODE_PREVIEW), -2);
            user.record.usHeight = 168;
        },
        [&] { EXPECT_EQ(user.Measure(static_cast<E_SELF_ADJ>(6), MODE_PREVIEW, 1, 1), -4); },
        [&] {
            EngineUser::sm_Cancel = [] { return true; };
            EXPECT_EQ(user.Develop(MODE_PREVIEW), 1);
            EngineUser::sm_Cancel = nullptr;
        },
    };
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    for (const auto& refuse : refused) {
        ++user.record.srColorStage2B.iNumerator;
        user.SendOnly({Field::srColorStage2B});
        refuse();
        // The next request marks nothing, so stage 2B can run only if the engine has remembered
        // the change from the refused one. It must run exactly once.
        user.SendOnly({});
        const uint32_t before = StandInExecutor::GetRunCount(FIPERequest::Stage2B);
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        EXPECT_EQ(StandInExecutor::GetRunCount(FIPERequest::Stage2B), before + 1);
    }
}

// What changed while another view was developed or measured has changed in this one too.
TEST_P(Engine, ChangesEveryViewOfAPicture) {
    // The change travels with a request for another view, and only afterwards is the preview asked
    // for, with nothing marked.
    const std::function<int()> detours[] = {[&] { return user.Develop(MODE_OUTPUT_16); },
                                            [&] { return user.Measure(E_SELF_ADJ_GRAY_BALANCE, MODE_OUTPUT_16, 9, 9); },
                                            [&] { return user.Measure(E_SELF_ADJ_AUTO, MODE_DEVELOP); }};
    for (const auto& detour : detours) {
        SCOPED_TRACE(&detour - detours);
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        ++user.record.srColorStage2B.iNumerator;
        // Kept because a measurement may write into the record; the preview is to be made from the
        // settings as they were sent.
        const tagAdjustmentParameters asked = user.record;
        user.SendOnly({Field::srColorStage2B});
        ASSERT_EQ(detour(), 0);
        user.record = asked;
        user.SendOnly({});
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        const std::vector<uint8_t> after = user.output;
        user.SendEverything();
        EXPECT_TRUE(after == DevelopAfresh(MODE_PREVIEW));
    }
}

TEST_P(Engine, ForgetsAPictureWithItsSettings) {
    EngineUser::sm_iBlocks = 12;  // enough to keep everything
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    // The samples change in place, without a word to the engine. A picture kept in spite of the
    // call below would show the old ones.
    for (float& sample : user.raw) sample += 3000;
    ASSERT_EQ(user.engine.freeDllMemory(E_FREE_DLL_CACHE, user.record.usWindowId, nullptr), 0);
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    const std::vector<uint8_t> after = user.output;
    EXPECT_TRUE(after == DevelopAfresh(MODE_PREVIEW));
}

// A measurement costs only the stages that it needs, and the next develop none of them again.
TEST_P(Engine, MeasuresWhatIsThere) {
    using R = FIPERequest;
    auto runs = [](std::initializer_list<uint32_t> stages) {
        uint32_t all = 0;
        for (uint32_t stage : stages) all += StandInExecutor::GetRunCount(stage);
        return all;
    };
    // Measures without lasting effect on the record, then marks nothing, so that a stage in the
    // following develop can run only because the engine finds its picture missing.
    auto measure = [&](uint32_t kind) {
        const tagAdjustmentParameters asked = user.record;
        EXPECT_EQ(user.Measure(static_cast<E_SELF_ADJ>(kind), MODE_PREVIEW, 9, 9), 0);
        user.record = asked;
        user.SendOnly({});
    };
    // The automatic measurement needs the preprocessed picture but not stage 1. The develop after
    // it runs stage 1, yet must not preprocess again, so that counter grows by one in all.
    const uint32_t preprocessed = runs({R::PreprocessStage}), developed = runs({R::Stage1});
    measure(E_SELF_ADJ_AUTO);
    EXPECT_EQ(runs({R::Stage1}), developed);
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    EXPECT_EQ(runs({R::PreprocessStage}), preprocessed + 1);

    // From here on a finished preview exists, and no kind of measurement, nor the develop after
    // it, may run one of these stages.
    const uint32_t all = runs({R::StageAutoParam, R::Stage1, R::Stage3});
    for (uint32_t kind : {E_SELF_ADJ_AUTO, E_SELF_ADJ_AUTO_AT_POINT, E_SELF_ADJ_GRAY_BALANCE, E_SELF_ADJ_DEFRINGE}) {
        measure(kind);
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    }
    EXPECT_EQ(runs({R::StageAutoParam, R::Stage1, R::Stage3}), all);
}

// A caller marks what has changed; its buffers may lie elsewhere each time.
TEST_P(Engine, FollowsOnlyThePointersOfTheCall) {
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    user.SendOnly({Field::srColorExposure});
    // The calibration data is not marked as changed, but its pointer is still needed in each call,
    // so null is refused.
    user.record.pCalibrationData = nullptr;
    EXPECT_EQ(user.Develop(MODE_PREVIEW), -2);
    std::vector<uint8_t> moved = user.calibration;
    // The old place now holds zeros, so the develop succeeds only if it reads the data at the new
    // one.
    std::fill(user.calibration.begin(), user.calibration.end(), 0);
    user.record.pCalibrationData = moved.data();
    EXPECT_EQ(user.Develop(MODE_PREVIEW), 0);
}

// A strip that was cancelled is the next one again.
TEST_P(Engine, LosesNoStrip) {
    user.record.usWidth = 6000;
    user.record.usHeight = static_cast<uint16_t>(GetParam().profile->splitLimitFull / 6000 + 1);
    ASSERT_EQ(user.Develop(MODE_OUTPUT_8), 0);
    const std::vector<uint8_t> whole = user.output;
    // The second strip must not be the last one, since it is expected to answer 3 below.
    ASSERT_GT(user.strips, 2u);

    std::vector<uint8_t> strip(whole.size());
    // Asks for a single strip with its own copy of the record, whereas Develop collects all of
    // them.
    auto develop = [&](uint32_t mode) {
        tagAdjustmentParameters sent = user.record;
        return user.engine.requestProcess(&sent, {-1, -1, -1, -1}, mode, user.raw.data(), EngineUser::GetBlock,
                                          EngineUser::ReturnBlock, EngineUser::Progress, 0, strip.data());
    };
    // A strip has 1500 rows of 6000 columns with three bytes each.
    const size_t stripBytes = size_t{1500} * 18000;
    auto cancelled = [&](uint32_t mode) {
        EngineUser::sm_Cancel = [] { return true; };
        EXPECT_EQ(develop(mode), 1);
        EngineUser::sm_Cancel = nullptr;
    };
    cancelled(MODE_OUTPUT_8);
    // The first strip was cancelled, so the output has not begun and there is nothing to go on
    // with.
    EXPECT_EQ(develop(MODE_NEXT_STRIP), -1) << "there is no first one";
    EXPECT_EQ(develop(MODE_OUTPUT_8), 3);
    cancelled(MODE_NEXT_STRIP);
    EXPECT_EQ(develop(MODE_NEXT_STRIP), 3);
    // Had the cancelled strip been counted, the third one would lie here instead of the second.
    // The rows begin 54 bytes into the buffer.
    EXPECT_TRUE(std::equal(whole.begin() + stripBytes, whole.begin() + 2 * stripBytes, strip.begin() + 54));
}

// Memory that the caller did not take back is used again, with new blocks beside it.
TEST_P(Engine, GoesOnWithABlockThatWasNotTakenBack) {
    ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
    // Static, because the callback is a lambda without captures.
    static int refusals;
    refusals = 1;
    user.engine.freeDllMemory(E_FREE_DLL_ALL, user.record.usWindowId, [](void* block, uint32_t info) {
        // Refuses only the first block: the counter is 1 just once and sinks from then on.
        return refusals-- == 1 ? -1 : EngineUser::ReturnBlock(block, info);
    });
    EXPECT_EQ(EngineUser::sm_iLent, 1);
    EXPECT_EQ(user.Develop(MODE_PREVIEW), 0);
    // The block that stayed behind and five new ones; a leak would show as seven.
    EXPECT_EQ(EngineUser::sm_iLent, 6);
}

TEST_P(Engine, ForgetsWhatItIsToldTo) {
    // After forgetting, a request that marks nothing lacks its settings and answers -13; otherwise
    // it works. Lent tells how many of the six blocks the engine still holds, so forgetting and
    // giving back are checked apart. An unknown kind such as 5 answers 0 and changes nothing.
    struct {
        int kind;
        uint16_t window;
        bool forgets;
        int lent;
    } const cases[] = {{E_FREE_DLL_WINDOW, 1, true, 0},
                       {E_FREE_DLL_WINDOW, 2, false, 6},  // it never borrowed
                       {E_FREE_DLL_ALL, 1, true, 0},
                       {E_FREE_DLL_CACHE, 1, true, 6},
                       {E_FREE_DLL_NOTHING, 1, false, 6},
                       {E_FREE_DLL_WINDOW_KEEP_BLOCKS, 1, true, 6},
                       {5, 1, false, 6}};
    const std::vector<uint8_t> fresh = DevelopAfresh(MODE_PREVIEW);
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "kind " << c.kind << ", window " << c.window);
        user.SendEverything();
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        EXPECT_EQ(user.engine.freeDllMemory(static_cast<E_FREE_DLL>(c.kind), c.window, EngineUser::ReturnBlock), 0);
        EXPECT_EQ(EngineUser::sm_iLent, c.lent);
        user.SendOnly({});
        EXPECT_EQ(user.Develop(MODE_PREVIEW), c.forgets ? -13 : 0);
        user.SendEverything();
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        EXPECT_EQ(user.output, fresh);
    }
}

// Whoever asks while a develop runs waits for it, or hears that nobody will answer.
TEST_P(Engine, QueuesWhatComesMeanwhile) {
    for (bool ends : {false, true}) {
        FIPManagerRequest second;
        bool submitted = false;
        // Called from within the running develop, so the second request comes while the first is
        // being worked on. It is submitted once, and false lets the develop go on.
        EngineUser::sm_Cancel = [&] {
            if (!std::exchange(submitted, true)) FIPManager::CreatePool()->Request(&second);
            return false;
        };
        ASSERT_EQ(user.Develop(MODE_PREVIEW), 0);
        EngineUser::sm_Cancel = nullptr;
        // Ending the engine before the waiting request is served must finish it with an error;
        // otherwise the loop below would wait forever.
        if (ends) StartAgain();
        while (second.m_Status.IsBusy()) FIPManager::CreatePool()->Idle();
        EXPECT_EQ(second.m_Status.IsComplete(), !ends);
        EXPECT_EQ(second.m_Status.ErrorCode(), ends ? ERROR_BUSY : ERROR_NONE);
    }
}

TEST_P(Engine, DevelopsAThousandPreviewsWithoutGrowing) {
    prctl(PR_SET_THP_DISABLE, 1, 0, 0, 0);  // the system makes large pages of small ones when it likes
    size_t threads = 0, peaks[2] = {};
    for (int i = 0; i < 1000; ++i) {
        if (i % 50 == 0) user.SendEverything();
        // Every seventh round is cancelled after up to 19 reports. In the others the countdown
        // starts at -1 and never meets 0.
        EngineUser::sm_Cancel = [left = i % 7 == 0 ? i % 20 : -1]() mutable { return left-- == 0; };
        user.record.srColorExposure.iNumerator = i % 20;
        user.record.srColorSharpness.iNumerator = i / 3 % 20;
        int answer = user.Develop(MODE_PREVIEW);
        ASSERT_TRUE(answer == 0 || answer == 1) << answer;
        user.SendOnly({Field::srColorExposure, Field::srColorSharpness});
        // The first 200 rounds are left out, since threads and memory may still grow until then.
        if (i == 200) threads = ThreadCount();
        // The first peak covers the rounds 200 to 599, the second those from 600 on. Steady growth
        // would lift the second above the first by more than the 4 MiB allowed.
        if (i >= 200) peaks[i >= 600] = std::max(peaks[i >= 600], ResidentBytes());
    }
    EXPECT_EQ(ThreadCount(), threads);
    EXPECT_LE(peaks[1], peaks[0] + (4 << 20));
    prctl(PR_SET_THP_DISABLE, 0, 0, 0, 0);
}

TEST_P(Engine, LeavesTheHostNoFreeMemory) {
    // A hundred million bytes in all, of which finalize has to give at least eighty million back
    // to the system.
    std::vector<std::unique_ptr<char[]>> blocks(1000);
    for (auto& block : blocks) block = std::make_unique<char[]>(100'000);
    const size_t full = ResidentBytes();
    blocks.erase(blocks.begin(), blocks.end() - 1);  // the last one keeps the heap as long as it is
    EXPECT_EQ(user.engine.finalize(), 0);
    // Where the resident size cannot be read and is 0, nothing is demanded.
    EXPECT_LE(ResidentBytes() + (full ? 80'000'000 : 0), full);
}

}  // namespace
