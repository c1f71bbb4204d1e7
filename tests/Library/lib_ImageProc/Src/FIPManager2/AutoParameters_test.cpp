/*
 * Follows automatic settings from the stage that measures them to the caller's record and to the
 * finished picture. Meter takes the place of the measurement: it gives the same result every time,
 * counts the requests that ask for measuring, and notes the exposure with which stage 4 is run.
 * The tests develop through the engine's entries and compare these notes with what was asked for.
 */
#include <gtest/gtest.h>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/StandInExecutor.h"
#include "tests/kit/TempFolder.h"

namespace {

// Measures the same in every picture, and notes how often and with which exposures pictures are finished.
class Meter : public StandInExecutor {
public:
    // Static, as the engine makes its Meter through the factory and tests have no pointer to it.
    // Nothing resets the notes between tests: compare differences, look at the last one, or clear
    // them first.
    static inline int sm_iMeasured;
    static inline std::vector<double> sm_aExposures;  // a picture or part each
    static void Install() {
        sm_pFactory = []() -> FIIPEngine2* { return new Meter; };
    }

private:
    FAsync::State Process(FIPERequest& request) override {
        if (auto* stage = dynamic_cast<FIPERequestZt7StageAutoParam*>(&request)) {
            sm_iMeasured += stage->m_bMeasure;
            stage->m_Result = {0.75, -0.5, 0.3, 0.4, 0.1, 1.6, 0.2};
        }
        if (request.Type() == FIPERequest::Stage4) sm_aExposures.push_back(request.m_pJob->m_Values.m_dExposure);
        return StandInExecutor::Process(request);
    }
};

struct MeteredEngine {
    // The comma puts the factory in place before EngineUser is constructed. m_Library is declared
    // before `user` and therefore ready by then.
    MeteredEngine() : user((Meter::Install(), EntriesOf(m_Library))) {
        tagDllCapabilityData capability;
        EXPECT_EQ(user.engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str()), 0);
    }
    ~MeteredEngine() { Meter::Uninstall(); }
    MeteredEngine(const MeteredEngine&) = delete;

private:
    TempFolder m_Spill;
    EngineLibrary m_Library{kPellionProfile};

public:
    EngineUser user;
};

TEST(AutoParameters, TheCallerLearnsWhatWasMeasured) {
    // The caller's exposure is 2/10. The measured 0.75 is reported in every case, but the picture
    // is finished with it, as 0.8, only where the caller asks for it.
    const struct {
        bool monochrome, asksForIt;
        double finishedWith;
    } cases[] = {{false, false, 0.2}, {true, false, 0.2}, {false, true, 0.8}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.monochrome << c.asksForIt);
        MeteredEngine metered;
        EngineUser& user = metered.user;
        user.SetISO(1600);
        tagAdjustmentParameters record = user.record;
        record.usProcessMode = c.monochrome;
        record.usOrientation = 6;
        record.srColorExposure = record.srMonoExposure = {2, 10};
        record.bAutoFirstStrip = c.asksForIt;
        // 6 bytes a pixel for three channels of 16 bits, with some room around. The size has to be
        // taken before the request, which changes the record's width and height.
        std::vector<uint8_t> output(size_t{6} * (record.usWidth + 4) * (record.usHeight + 4) + 1024);
        const tagAdjustmentParameters sent = record;
        ASSERT_EQ(
            user.engine.requestProcess(&record, {-1, -1, -1, -1}, MODE_OUTPUT_16, user.raw.data(), EngineUser::GetBlock,
                                       EngineUser::ReturnBlock, EngineUser::Progress, 0, output.data()),
            0);
        const tagSRATIONAL exposure = c.monochrome ? record.srMonoExposure : record.srColorExposure;
        const tagSRATIONAL contrast = c.monochrome ? record.srMonoContrast : record.srColorContrast;
        // The record counts in tenths: 0.75 becomes 8 and -0.5 becomes -5. Only the group that
        // belongs to the process mode is looked at.
        EXPECT_EQ(exposure.iNumerator, 8);
        EXPECT_EQ(contrast.iNumerator, -5);
        EXPECT_EQ(record.usToneCurve3, 192);
        // At ISO 1600 the record comes back with a third of each side, not exchanged in spite of
        // the orientation. The crop keeps its old scale.
        EXPECT_EQ(record.usWidth, sent.usWidth / 3);
        EXPECT_EQ(record.usHeight, sent.usHeight / 3);
        EXPECT_EQ(record.usCropRight, sent.usCropRight);
        EXPECT_EQ(record.usCropBottom, sent.usCropBottom);
        EXPECT_EQ(Meter::sm_aExposures.back(), c.finishedWith);
    }
}

// After the first picture of a window only automatic develops are measured, each of them.
TEST(AutoParameters, MeasuresAgainOnlyWhenAskedTo) {
    MeteredEngine metered;
    EngineUser& user = metered.user;
    // The first picture is measured in any case, so it has to be over before the counting starts.
    ASSERT_EQ(user.Develop(MODE_OUTPUT_16), 0);
    using enum EAdjustmentParameters;
    const struct {
        bool automatic;
        // In the last case the caller tells only a new sharpness. The automatic mode it set
        // earlier still holds, so the picture is measured again.
        EAdjustmentParameters told;
    } cases[] = {{false, bAutoFirstStrip}, {true, bAutoFirstStrip}, {true, srColorSharpness}};
    for (const auto& [automatic, told] : cases) {
        SCOPED_TRACE(testing::Message() << automatic << " in field " << static_cast<int>(told));
        user.record.bAutoFirstStrip = automatic;
        user.SendOnly({told});
        const int before = Meter::sm_iMeasured;
        ASSERT_EQ(user.Develop(MODE_OUTPUT_16), 0);
        EXPECT_EQ(Meter::sm_iMeasured - before, automatic);
    }
}

// All parts of a large picture have the same look, though the caller tells its own settings with each of them.
TEST(AutoParameters, AllPartsAreDevelopedAsMeasured) {
    MeteredEngine metered;
    EngineUser& user = metered.user;
    user.record.usWidth = 6000;
    // One row more than the limit allows at this width, so the picture has to be split.
    user.record.usHeight = static_cast<uint16_t>(kPellionProfile.splitLimitFull / 6000 + 1);
    user.record.bAutoFirstStrip = 1;
    Meter::sm_aExposures.clear();
    ASSERT_EQ(user.Develop(MODE_OUTPUT_8), 0);
    EXPECT_EQ(Meter::sm_aExposures, std::vector<double>(user.strips, 0.8));
    // With a single strip the comparison above would say nothing about parts.
    EXPECT_GT(user.strips, 1u);
}

}  // namespace
