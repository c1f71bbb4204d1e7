#include "Library/lib_ImageProc/Src/FReqManager.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <initializer_list>
#include <new>
#include <span>

#include "Library/lib_ImageProc/Src/FBitMapWriter.h"
#include "Library/lib_PixelProc2/Src/Parameters/StageValues.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

constexpr uint32_t kStripRows = 1500;

FUnicodeStr WindowLabel(const char* tag, uint16_t windowId) {
    FUnicodeStr label;
    label.Format("%s,WindowId:%d", tag, windowId);
    return label;
}
constexpr char kParameterSet[] = "-ParameterSet-";
constexpr char kSaveProgress[] = "-SaveProgress-";

void ClearRecord(tagAdjustmentParameters& record) { std::memset(static_cast<void*>(&record), 0, sizeof record); }

using Field = EAdjustmentParameters;

constexpr Field kToneCurve[] = {Field::srToneCurveHighlights, Field::srToneCurveLights, Field::srToneCurveDarks,
                                Field::srToneCurveShadows,    Field::usToneCurveMode,   Field::usToneCurve1,
                                Field::usToneCurve2,          Field::usToneCurve3,      Field::usToneCurve4};
constexpr Field kColorSliders[] = {Field::srColorContrast,   Field::srColorShadow,    Field::srColorHighlight,
                                   Field::srColorSaturation, Field::srColorSharpness, Field::srColorFillLight};
constexpr Field kMonoSliders[] = {Field::srMonoContrast, Field::srMonoShadow, Field::srMonoHighlight,
                                  Field::srMonoSharpness, Field::srMonoFillLight};

// Copies fields from one record to another, and marks them there.
void TakeFields(tagAdjustmentParameters& record, const tagAdjustmentParameters& from, std::span<const Field> fields) {
    for (Field field : fields) {
        SetFieldPresents(record, field);
        switch (field) {
#define FIELD(number, type, name, ...) \
    case Field::name:                  \
        record.name = from.name;       \
        break;
#include "interface/AdjustmentFields.inc"
        }
    }
}
void TakeFields(tagAdjustmentParameters& record, const tagAdjustmentParameters& from,
                std::initializer_list<Field> fields) {
    TakeFields(record, from, std::span(fields.begin(), fields.size()));
}

}  // namespace

FReqManager::FReqManager(const EngineRules& rules, tagAdjustmentParameters* record, const FRect& rectangle,
                         uint32_t mode, void* rawImage, uint16_t capacityMiB, void* output)
    : m_Rules(rules),
      m_pRecord(record),
      m_rcImage(rectangle),
      m_uiMode(mode),
      m_pRawImage(static_cast<unsigned char*>(rawImage)),
      m_ullCapacity(uint64_t{capacityMiB} << 20),
      m_pOutput(static_cast<unsigned char*>(output)),
      m_pPool(FIPManager::CreatePool()),
      m_pCache(FICache::Create()) {
    ClearRecord(m_Request.m_Result);
}

FReqManager::~FReqManager() {
    for (int count = 0; m_Request.m_Status.IsBusy(); ++count) {
        FDebugPrintf("---FReqManager::~FReqManager() looping until idle. [%d]\n", count);
        m_Request.m_Status.m_bCancel = true;
        m_pPool->Idle();
    }
    // The window's objects keep the reference they were made with until the window is cleaned up.
    if (m_pParameterSet) m_pParameterSet->RemoveRef();
    if (m_pStripRecord) m_pStripRecord->RemoveRef();
}

bool FReqManager::MergeIntoSet(bool foundFromAny) {
    FUnicodeStr label = WindowLabel(kParameterSet, m_pRecord->usWindowId);
    m_pParameterSet = m_pCache->Alloc(label, 0);
    if (m_pParameterSet) {
        tagAdjustmentParameters news = *m_pRecord;
        if (IsAutomatic() && m_uiMode == MODE_NEXT_STRIP && GetStripRecord() && GetStripRecord()->m_uiIndex > 0) {
            // Further parts of an automatic picture come with the caller's own settings, but look as it was measured.
            std::fill(std::begin(news.auiPresence), std::end(news.auiPresence), 0u);
        } else if (m_uiMode == MODE_QUICK_DISPLAY) {
            // Its size says nothing about that of the next develop.
            SetFieldPresents(news, Field::usWidth, false);
            SetFieldPresents(news, Field::usHeight, false);
        }
        const uint32_t changed = m_Rules.UpdateParams(news, GetSettings().m_Record);
        GetSettings().m_uiRestartClass = std::min(GetSettings().m_uiRestartClass, changed);
    } else {
        if (!foundFromAny && !m_Rules.AllFieldsSet(*m_pRecord)) return false;
        m_pParameterSet = m_pCache->Alloc(label, sizeof(WindowSettings));
        if (!m_pParameterSet) return false;
        m_pParameterSet->AddRef();
        GetSettings() = {*m_pRecord, RESTART_ALL, {}};
    }
    m_Request.m_pParameterSet = &GetSettings().m_Record;
    m_Request.m_pComposition = &GetSettings().m_Composition;
    m_Request.m_uiFirstStageClass = GetSettings().m_uiRestartClass;
    return true;
}

bool FReqManager::UpdateAdjustParams() { return MergeIntoSet(false); }
bool FReqManager::SetupAdjustParams() { return MergeIntoSet(true); }

FReqManager::StripRecord* FReqManager::GetStripRecord() {
    if (m_pStripRecord) return static_cast<StripRecord*>(m_pStripRecord->GetPtr());
    FUnicodeStr label = WindowLabel(kSaveProgress, m_pRecord->usWindowId);
    m_pStripRecord = m_pCache->Alloc(label, 0);
    if (!m_pStripRecord) {
        m_pStripRecord = m_pCache->Alloc(label, sizeof(StripRecord));
        if (!m_pStripRecord) return nullptr;
        m_pStripRecord->AddRef();
        std::memset(m_pStripRecord->GetPtr(), 0, sizeof(StripRecord));
    }
    return static_cast<StripRecord*>(m_pStripRecord->GetPtr());
}

FReqManager::StripRecord FReqManager::FirstStrip() const {
    uint32_t columns = m_pRecord->usWidth;
    uint32_t rows = m_pRecord->usHeight;
    uint32_t bitDepth = m_Request.m_uiOutputBitDepth;
    uint64_t pixels = uint64_t{columns} * rows;
    bool split = (m_pRecord->uiImageSizeMode == IMAGE_SIZE_HI && pixels > m_Rules.profile.splitLimitFull) ||
                 (m_pRecord->uiImageSizeMode == IMAGE_SIZE_LOW && pixels > m_Rules.profile.splitLimitHalf);
    if (m_Rules.profile.splitByBuffer && m_pOutput && m_ullCapacity != 0) {
        split |= OutputBytes(columns, rows, bitDepth) > m_ullCapacity;
    }
    return {rows, columns, 0, split ? (rows + kStripRows - 1) / kStripRows : 1, bitDepth};
}

void FReqManager::FillCommon(stSurfacePointer* surfaces, ProgressCallback progress) {
    m_Request.m_pProfile = &m_Rules.profile;
    m_Request.m_pRawImage = m_pRawImage;
    for (int i = 0; i < 6; ++i) {
        m_Request.m_apWorkSurfaces[i] = surfaces + i;
        m_Request.m_apExtraSurfaces[i] = surfaces + 6 + i;
    }
    m_Request.m_pOutput = m_pOutput;
    m_Request.m_ullOutputBufferSize = m_ullCapacity;
    m_Request.m_uiOutputBitDepth = Is16BitMode(m_uiMode) ? 16 : 8;
    m_Request.m_pProgress = progress;
    m_Request.m_iProgressBase = m_iProgressBase;
    m_Request.m_bBnW = m_pRecord->usProcessMode == 1;
    m_Request.m_uiKind = m_uiMode;
    m_Request.m_uiStripRows = kStripRows;
    m_Request.m_szOutput = FSize(m_pRecord->usWidth, m_pRecord->usHeight);
    m_Request.m_rcImage = m_rcImage;
    m_Request.m_rcCrop =
        FRect(m_pRecord->usCropLeft, m_pRecord->usCropTop, m_pRecord->usCropRight, m_pRecord->usCropBottom);
}

bool FReqManager::SetupProcessRequest(stSurfacePointer* surfaces, ProgressCallback progress) {
    FillCommon(surfaces, progress);
    if (IsOutputMode(m_uiMode) || m_uiMode == MODE_NEXT_STRIP) {
        StripRecord* stored = GetStripRecord();
        if (!stored) throw std::bad_alloc();
        if (m_uiMode != MODE_NEXT_STRIP) {
            *stored = FirstStrip();
        } else if (stored->m_uiIndex == 0) {
            return false;
        }
        m_Request.m_uiStripIndex = stored->m_uiIndex;
        m_Request.m_uiStripCount = stored->m_uiCount;
        m_Request.m_uiOutputBitDepth = stored->m_uiBitDepth;
    }
    // A caller that has just filled its whole record wants to know what the engine would propose. One that develops
    // automatically wants that for every picture.
    const bool wholeRecord = (m_pRecord->auiPresence[0] | 1u << 13) == 0xFFFFFFFFu;
    const bool adjust = m_Request.m_uiStripIndex == 0 && (wholeRecord || IsAutomatic());
    m_Request.m_uiType = adjust ? FIPManagerRequest::AutoAdjust : FIPManagerRequest::Develop;
    return true;
}

void FReqManager::SetupAutoAdjustRequest(stSurfacePointer* surfaces, int x, int y, bool monochrome,
                                         ProgressCallback progress) {
    FillCommon(surfaces, progress);
    m_Request.m_bBnW |= monochrome;
    m_Request.m_uiType = FIPManagerRequest::AutoAdjust;
    m_Request.m_fPickedX = static_cast<float>(x);
    m_Request.m_fPickedY = static_cast<float>(y);
}

void FReqManager::SetupGrayBalanceRequest(stSurfacePointer* surfaces, int x, int y, ProgressCallback progress) {
    FillCommon(surfaces, progress);
    if (m_Request.m_bBnW) return;  // there is no grey to balance: the request has nothing to do
    m_Request.m_uiType = FIPManagerRequest::GrayBalance;
    m_Request.m_ptGrayBalance.Set(x, y);
}

void FReqManager::SetupDefringeRequest(stSurfacePointer* surfaces, int x, int y, ProgressCallback progress) {
    FillCommon(surfaces, progress);
    if (m_Request.m_bBnW) return;
    m_Request.m_uiType = FIPManagerRequest::Defringe;
    m_Request.m_ptDefringe.Set(x, y);
}

void FReqManager::SetupComposeRequest(stSurfacePointer* surfaces, uint16_t total, uint16_t number, double value,
                                      ProgressCallback progress) {
    FillCommon(surfaces, progress);
    m_Request.m_uiType = FIPManagerRequest::Compose;
    m_Request.m_usComposeTotal = total;
    m_Request.m_usComposeNumber = number;
    m_Request.m_dComposeValue = value;
}

void FReqManager::Run() {
    m_pPool->Request(&m_Request);
    while (m_Request.m_Status.IsBusy()) m_pPool->Idle();
    KeepForNextCall();
}

void FReqManager::KeepForNextCall() {
    const FAsync& status = m_Request.m_Status;
    bool failed = !status.IsComplete() && !status.IsDivided() && !status.IsCancelled();
    // Whatever goes through the stages drops what the changes made stale before it can be cancelled. Further parts
    // don't look at the restart class: it waits for the next picture.
    const bool develops = m_Request.m_uiType >= FIPManagerRequest::Develop &&
                          m_Request.m_uiType <= FIPManagerRequest::Defringe && m_uiMode != MODE_QUICK_DISPLAY &&
                          m_uiMode != MODE_PRELIMINARY_FILES && m_uiMode != MODE_NEXT_STRIP &&
                          !m_Request.m_bComposeNeeded;
    if (develops && !failed) GetSettings().m_uiRestartClass = RESTART_NOTHING;

    // A strip that was not delivered stays the next one.
    if (!m_pStripRecord) return;
    if (status.IsDivided()) ++GetStripRecord()->m_uiIndex;
    if (status.IsComplete()) *GetStripRecord() = StripRecord();
}

void FReqManager::CompleteAutoAdjustRequest(tagAdjustmentParameters* record, E_SELF_ADJ kind) {
    if (!m_Request.m_bMeasured) return;
    const tagAdjustmentParameters& result = m_Request.m_Result;
    std::fill(std::begin(record->auiPresence), std::end(record->auiPresence), 0u);
    const bool wholePicture = kind == E_SELF_ADJ_AUTO || kind == E_SELF_ADJ_AUTO_MONO;
    if (wholePicture) TakeFields(*record, result, kToneCurve);
    if (m_Request.m_bBnW) {
        TakeFields(*record, result, {Field::srMonoExposure});
        if (kind == E_SELF_ADJ_AUTO_MONO) TakeFields(*record, result, kMonoSliders);
    } else {
        TakeFields(*record, result, {Field::srColorExposure});
        if (wholePicture) {
            TakeFields(*record, result, kColorSliders);
            record->usColorAdjustR = result.usColorAdjustR;
            record->usColorAdjustG = result.usColorAdjustG;
            record->usColorAdjustB = result.usColorAdjustB;
        }
    }
    if (record->uiOption84 == 0 && m_uiMode != MODE_OUTPUT_8_6 && m_uiMode != MODE_OUTPUT_16_7) {
        TakeFields(*record, result, {Field::usWidth, Field::usHeight});
    }
}

void FReqManager::CompleteGrayBalanceRequest(tagAdjustmentParameters* record) {
    if (!m_Request.m_bMeasured) return;
    TakeFields(*record, m_Request.m_Result, {Field::usColorAdjustR, Field::usColorAdjustG, Field::usColorAdjustB});
}

void FReqManager::CompletedefringeRequest(tagAdjustmentParameters* record) {
    if (!m_Request.m_bMeasured) return;
    constexpr uint16_t kFirst = 1, kSecond = 2, kBoth = 3;
    const tagAdjustmentParameters& result = m_Request.m_Result;
    const uint16_t before = record->usDefringeFlags & kBoth;
    if (result.usDefringeHue2 == kNoDefringeHue) {
        TakeFields(*record, result, {Field::usDefringeHue1});
        record->usDefringeFlags = before | kFirst;
    } else {
        TakeFields(*record, result, {Field::usDefringeHue2});
        record->usDefringeFlags = before | kSecond;
    }
    if (record->usDefringeFlags != before) SetFieldPresents(*record, Field::usDefringeFlags);
    if (record->usDefringeFlags == kBoth) {
        SetFieldPresents(*record, Field::usDefringeHue1);
        SetFieldPresents(*record, Field::usDefringeHue2);
    }
}

int InitiateCleanUp(uint16_t windowId, E_FREE_DLL kind) {
    FICache* cache = FICache::Create();
    if (kind == E_FREE_DLL_ALL) {
        cache->RemoveAllWithLabel(kParameterSet);
        cache->RemoveAllWithLabel(kSaveProgress);
        cache->DeleteMemBridge();
    } else if (kind == E_FREE_DLL_WINDOW || kind == E_FREE_DLL_CACHE || kind == E_FREE_DLL_WINDOW_KEEP_BLOCKS) {
        cache->RemoveAllWithLabel(WindowLabel(kParameterSet, windowId));
        cache->RemoveAllWithLabel(WindowLabel(kSaveProgress, windowId));
        FUnicodeStr fragment;
        fragment.Format("WindowId:%d", windowId);
        cache->FlushMemBridge(fragment);
    }
    cache->DumpCache();
    cache->DumpMemBridge();
    return 0;
}
