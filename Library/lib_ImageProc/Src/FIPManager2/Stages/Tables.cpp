/*
 * Names the lookup tables of the last stage and fills those that are not already there. The states
 * run in a fixed order: the two tone tables, then the retinex table, then the gamma pair. The tone
 * tables are made by an engine request and so need a waiting state, while the others are filled by
 * direct calls within their handlers. The text functions here write down the settings a table
 * depends on, and stage 4 uses the same texts for its picture.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_PixelProc2/Src/Parameters/OutputColors.h"
#include "Library/lib_PixelProc2/Src/Retinex/RetinexGainLUT.h"
#include "Library/lib_PixelProc2/Src/ToneLUT/GammaTables.h"

using namespace FPixelProc2;

// The tables that stage 4 works with: tone and tone-curve editor from the executor, the others made here. What an
// earlier request made for the same settings serves again.
std::vector<PictureRule> GetTables(const DevelopJob& job) {
    using enum EImage;
    // This flag appears in neither text, so the names of the two tone tables have to tell the
    // variants apart.
    const bool bnw = job.m_Settings.m_bBnW;
    auto table = [](EImage image, const char* name, const FString& settings) {
        return PictureRule{.image = image, .name = name, .surface = kSurface4, .settings = settings};
    };
    return {table(ToneLUT, bnw ? "-ToneLUT-BnW-" : "-ToneLUT-", ToneText(job)),
            table(ToneCurveEditorLUT, bnw ? "-ToneCurveEditorLUT-BnW-" : "-ToneCurveEditorLUT-", ToneCurveText(job)),
            table(RtnxLUT, "-RtnxLUT-", FString(",%g", job.m_Values.m_dRetinex)),
            table(GammaLUT, "-GammaLUT-", OutputText(job)), table(UngammaLUT, "-UngammaLUT-", "")};
}

// Covers everything that goes into the tone table's text. Whatever is added here also changes the
// settings of the stage 4 picture, since Stage4Rule appends the same text.
FString ToneText(const DevelopJob& job) {
    const StageValues& values = job.m_Values;
    return FString(",Shdw%g,Hilit%g,Contr%g,Expo%g,eColorMode%d,bField66Is3%d,bComposed%d", values.m_dShadows,
                   values.m_dHighlights, values.m_dContrast, values.m_dExposure, job.m_Settings.m_eColorMode,
                   job.m_Settings.m_bField66Is3, job.m_Settings.m_bComposed);
}

static FString ColorSpaceText(const DevelopJob& job) {
    return FString(",ColorSpace%d", static_cast<int>(job.m_Settings.m_uiColorSpace));
}

// Four regions, then how they are divided.
FString ToneCurveText(const DevelopJob& job) {
    const StageValues::ToneCurve& curve = job.m_Values.m_ToneCurve;
    // The amounts are stored from shadows to highlights but written the other way round. The
    // binding gives them names, so the order in the text does not depend on indexes.
    const auto& [shadows, darks, lights, highlights] = curve.m_adAmount;
    FString text(",Hl%g,Lt%g,Dk%g,Sd%g,Mode%d", highlights, lights, darks, shadows, curve.m_usMode);
    // The ends follow without names: 25, 50 and 75 add ",25,50,75".
    for (uint16_t end : curve.m_ausEnd) text += FString(",%d", end);
    return text + ColorSpaceText(job);
}

FString OutputText(const DevelopJob& job) {
    return FString(",OutFormat%d", static_cast<int>(job.m_Settings.m_uiOutFormat)) + ColorSpaceText(job);
}

// Places both tables and asks the engine for them unless both are already filled. If just one is
// missing, both are locked and made again, because a single engine request writes the pair.
void IPManager2::priMakeToneLUT() {
    if (!StartStage(87)) return;
    if (!m_Pictures.PlaceTable(EImage::ToneLUT, true, false)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeToneLUT:Cache allocation failed."};
    }
    if (!m_Pictures.PlaceTable(EImage::ToneCurveEditorLUT, true, false)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeToneLUT: Tone curve editor cache allocation failed."};
    }
    // Nothing is left to do, so the waiting state is passed over and the retinex table comes next.
    if (m_Pictures.IsFilled(EImage::ToneLUT) && m_Pictures.IsFilled(EImage::ToneCurveEditorLUT)) {
        m_uiState = STATE_RETINEX_LUT;
        return;
    }
    if (!LockOutputs({EImage::ToneLUT, EImage::ToneCurveEditorLUT}, false,
                     "priMakeToneLUT: waiting for someone else to process.\n")) {
        return;
    }
    auto request = std::make_unique<FIPERequestGenerateToneLUT>();
    request->m_pToneLUT = m_Pictures.EntriesOf<uint16_t>(EImage::ToneLUT);
    request->m_pToneCurveEditorLUT = m_Pictures.EntriesOf<uint16_t>(EImage::ToneCurveEditorLUT);
    PostStage(std::move(request));
}

void IPManager2::priWaitMakeToneLUT() {
    if (!StageEnded(88)) return;
    FinishStage(STATE_RETINEX_LUT, "priWaitMakeToneLUT");
    // The tones of a composition follow from its measured range, too.
    if (!m_Job.m_Settings.m_bComposed) m_Pictures.FinishTable(EImage::ToneLUT);
    m_Pictures.FinishTable(EImage::ToneCurveEditorLUT);
}

// The table is filled by a direct call, without lock or engine request. The state therefore moves
// on at once, and there is no waiting state for it.
void IPManager2::priMakeRetinexLUT() {
    if (!StartStage(88)) return;
    if (!m_Pictures.PlaceTable(EImage::RtnxLUT, false, true)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeRetinexLUT:Cache allocation failed."};
    }
    // A table found from an earlier request is kept as it is. Its settings text holds the retinex
    // strength, the one setting that goes into the call below.
    if (!m_Pictures.IsFilled(EImage::RtnxLUT)) {
        constexpr int kUnity = 256;
        GenerateRetinexGainLUT({m_Pictures.EntriesOf<int32_t>(EImage::RtnxLUT), OutputTables::kSize},
                               m_Job.m_Values.m_dRetinex, kUnity);
        m_Pictures.FinishTable(EImage::RtnxLUT);
    }
    m_uiState = STATE_GAMMA_LUT;
}

void IPManager2::priMakeGammaLUT() {
    if (!StartStage(89)) return;
    if (!m_Pictures.PlaceTable(EImage::GammaLUT, false, false)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeGammaLUT:Cache allocation failed."};
    }
    if (!m_Pictures.PlaceTable(EImage::UngammaLUT, false, false)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::priMakeGammaLUT:Cache allocation (of ungammalut) failed."};
    }
    // Both gamma tables are handled alike: one that is filled already is skipped, otherwise the
    // given function writes its entries and the table is marked as finished.
    auto fill = [&](EImage table, auto create, FColorSpace space, unsigned int bits) {
        if (m_Pictures.IsFilled(table)) return;
        create({m_Pictures.EntriesOf<uint16_t>(table), OutputTables::kSize}, space, bits);
        m_Pictures.FinishTable(table);
    };
    // 16 bits go with the 48-bit output of format 3 and 8 bits with the 24-bit output, matching
    // the pixel type that Stage4Rule picks.
    fill(EImage::GammaLUT, CreateGammaLUT_Zt6, m_Job.m_Settings.m_uiColorSpace,
         m_Job.m_Settings.m_uiOutFormat == 3 ? 16 : 8);
    // These arguments do not come from the job, which is why the table's settings text is empty.
    // If they ever depend on a setting, that text must name it.
    fill(EImage::UngammaLUT, CreateUngammaLUT_Zt6, 2, 16);
    // A quick display needs the same tables but continues with its own stage from here.
    m_uiState = m_Job.m_Settings.m_uiKind == MODE_QUICK_DISPLAY ? STATE_QUICK_DISPLAY : STATE_STAGE4;
}

// Hands out pointers into the placed tables and copies nothing, so the tables have to stay where
// they are until the stage that uses them has ended. The retinex entries are 32 bits wide, the
// others 16.
void IPManager2::LendTables(FinishingLUTs& tables) const {
    tables.m_pToneLUT = m_Pictures.EntriesOf<uint16_t>(EImage::ToneLUT);
    tables.m_pToneCurveEditorLUT = m_Pictures.EntriesOf<uint16_t>(EImage::ToneCurveEditorLUT);
    tables.m_pRtnxLUT = m_Pictures.EntriesOf<int32_t>(EImage::RtnxLUT);
    tables.m_pGammaLUT = m_Pictures.EntriesOf<uint16_t>(EImage::GammaLUT);
    tables.m_pUngammaLUT = m_Pictures.EntriesOf<uint16_t>(EImage::UngammaLUT);
}
