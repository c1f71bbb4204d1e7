#pragma once

#include <cstdint>

#include "Library/lib_ImageProc/Src/ComposedCapture.h"
#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_Util/Src/FRect.h"
#include "interface/EngineInterface.h"

// What the engine's top level brings with it: all in which engines differ, and what it knows of adjustment records.
struct EngineRules {
    const SensorProfile& profile;
    // Takes what is new in a record into a window's settings, and answers the ERestartClass of that.
    uint32_t (*UpdateParams)(const tagAdjustmentParameters& incoming, tagAdjustmentParameters& set);
    bool (*AllFieldsSet)(const tagAdjustmentParameters& record);  // it says enough to begin a window with
};

// The front end of one engine call: merges the caller's settings into the window's, hands a request to the manager pool
// and steps it to its end. Built on the caller's stack.
class FReqManager {
public:
    FReqManager(const EngineRules& rules, tagAdjustmentParameters* record, const FRect& rectangle, uint32_t mode,
                void* rawImage, uint16_t capacityMiB, void* output);
    ~FReqManager();
    FReqManager(const FReqManager&) = delete;
    FReqManager& operator=(const FReqManager&) = delete;

    void SetInitialProgress(int32_t base) { m_iProgressBase = base; }
    // Merge into the window's parameter set. The first wants a complete record to found a missing set.
    bool UpdateAdjustParams();
    bool SetupAdjustParams();

    // False when there is nothing to produce: a next strip that was never begun or lies behind the last one.
    bool SetupProcessRequest(stSurfacePointer* surfaces, ProgressCallback progress);
    void SetupAutoAdjustRequest(stSurfacePointer* surfaces, int x, int y, bool monochrome, ProgressCallback progress);
    void SetupGrayBalanceRequest(stSurfacePointer* surfaces, int x, int y, ProgressCallback progress);
    void SetupDefringeRequest(stSurfacePointer* surfaces, int x, int y, ProgressCallback progress);
    void SetupComposeRequest(stSurfacePointer* surfaces, uint16_t total, uint16_t number, double value,
                             ProgressCallback progress);

    // Hands the request over and polls until it has ended.
    void Run();
    FIPManagerRequest& GetRequest() { return m_Request; }

    void CompleteAutoAdjustRequest(tagAdjustmentParameters* record, E_SELF_ADJ kind);
    void CompleteGrayBalanceRequest(tagAdjustmentParameters* record);
    void CompletedefringeRequest(tagAdjustmentParameters* record);

private:
    // What the cache keeps of a window between calls: its settings, and where a result in parts stands.
    struct WindowSettings {
        tagAdjustmentParameters m_Record;
        uint32_t m_uiRestartClass;  // of the changes that no develop has answered yet
        ComposedCapture m_Composition;
    };
    struct StripRecord {
        uint32_t m_uiRows, m_uiColumns;
        uint32_t m_uiIndex;  // of the strip that comes next
        uint32_t m_uiCount, m_uiBitDepth;
    };
    bool MergeIntoSet(bool foundFromAny);
    WindowSettings& GetSettings() { return *static_cast<WindowSettings*>(m_pParameterSet->GetPtr()); }
    // The window's pictures are developed as they are measured.
    bool IsAutomatic() { return m_pParameterSet && GetSettings().m_Record.bAutoFirstStrip & 1; }
    StripRecord* GetStripRecord();  // the window's, made when missing; null when there is no room
    StripRecord FirstStrip() const;
    void FillCommon(stSurfacePointer* surfaces, ProgressCallback progress);
    void KeepForNextCall();

    const EngineRules m_Rules;
    tagAdjustmentParameters* m_pRecord;
    FRect m_rcImage;
    uint32_t m_uiMode;
    unsigned char* m_pRawImage;
    uint64_t m_ullCapacity;  // bytes
    unsigned char* m_pOutput;
    FIPManager* m_pPool;
    FIPManagerRequest m_Request;
    FICacheObject* m_pParameterSet = nullptr;
    FICacheObject* m_pStripRecord = nullptr;
    FICache* m_pCache;
    int32_t m_iProgressBase = 0;
};

// Lets go of what is kept of one window, or of all.
int InitiateCleanUp(uint16_t windowId, E_FREE_DLL kind);
