#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/FIIPEngine2.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FIPManager2/Intermediates.h"
#include "Library/lib_ImageProc/Src/FIPManager2/RequestSettings.h"
#include "Library/lib_ImageProc/Src/FIPManager2/WorkGeometry.h"
#include "Library/lib_PixelProc2/Src/FCamdata.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Threading/Src/FSyncObject.h"

// Guards the large work memory that stages 2 and 2B share. Taken with time-out 0, after the output's own lock.
extern FMutex gPermanentMemoryMutex;

// The development pipeline: a state machine whose states start a stage on the executor or wait for it. One request at a
// time, on the caller's thread. Intermediates lie as labelled images on the request's surfaces; the next request finds
// them there.
//
// Memory: the surfaces own the bytes, the cache owns the records of the images over them, the manager holds handles for
// the length of a request. Whatever way a request ends, the stage in flight has ended before it, all locks are given
// back, all handles are let go, and the object lists are written back - or emptied, when it did not end well.
class IPManager2 : public FIPManager {
public:
    IPManager2();
    ~IPManager2() override;
    bool IsBusy() override { return m_pCurrentRequest != nullptr; }
    void Idle() override;
    void Request(FIPManagerRequest* request) override;

private:
    friend class StageFrame;

    // The states, as the machine numbers them: a stage's wait state follows its start state.
    enum EState : uint32_t {
        STATE_IDLE = 0,
        STATE_SETUP = 1,
        STATE_COMPOSE_SETUP = 9,
        STATE_COMPOSE = 11,
        STATE_PREPROCESS = 13,
        STATE_STAGE1 = 15,
        STATE_STAGE2 = 17,
        STATE_STAGE2B = 19,
        STATE_STAGE3 = 21,
        STATE_TONE_LUT = 23,
        STATE_RETINEX_LUT = 25,
        STATE_GAMMA_LUT = 26,
        STATE_STAGE4 = 27,
        STATE_PACKAGE = 29,
        STATE_PACKAGE_QUICK_DISPLAY = 30,
        STATE_AUTO_ADJUST = 31,
        STATE_GRAY_BALANCE = 32,
        STATE_DEFRINGE = 33,
        STATE_QUICK_DISPLAY_SETUP = 38,
        STATE_QUICK_DISPLAY = 39,
        STATE_AUTO_PARAMETERS = 41,
        STATE_GPU_COMBINE = 43,
    };

    // StateMachine.cpp: one pass runs handlers as long as each moves the state on.
    void priHandleRequest(FIPManagerRequest* request);
    void priHandleProcessRequest(FIPManagerRequest* request);
    void priProcessIdle();
    void RunState();
    void EndRequest();       // after the final status: see the rules above
    void EndStageRequest();  // cancels the stage in flight, waits for the worker, deletes the request
    void priCleanup();
    void priCleanupBuffs();

    // Setup.cpp, and Restart.cpp for what of earlier requests is still good.
    void priSetup();
    void ProbeIntermediates();
    void ChooseRestart();

    // GPUInformation.cpp
    void GetGPUInformation();

    // SurfaceAccess.cpp: the request's surfaces, the cache and the spill files.
    void SetBuffersFromRequest();
    void SetObjectListOnSurface();
    void ClearObjectListsOfRequest();
    void SetWindowIdToAll(uint16_t id);
    void CleanSurfaces();
    void CleanSurfaces_ForQuickcheck();
    void CleanSurfaces_ForQuickDisSetup();
    bool FindObjectOnSurface(stSurfacePointer& surface, stSurfaceObject const& key);
    bool FindObjectOnExtraMemory(FICacheObject* object);
    int FindEmptyExtraSurface(uint32_t size);
    FICacheObject* ConvertSurfaceObject(stSurfacePointer& surface, FUnicodeStr const& label,
                                        FUnicodeStr const& fileLabel, uint32_t columns, uint32_t rows,
                                        FPixmap::Type type, bool release);
    void MoveSurfaceObjToBridge(stSurfacePointer& surface, FICacheObject*& object, FUnicodeStr const& fileLabel);
    bool CallProgress(int percent);  // true: stop
    // Places an empty image on a surface; null when there is no room.
    FICacheObject* Carve(uint32_t surface, FUnicodeStr const& label, FUnicodeStr const& fileLabel, FPixmap::Type type,
                         FSize size);
    bool Carve(EImage image, uint32_t surface, FPixmap::Type type, FSize size);
    // Brings an image that set-up found back onto a surface, from where it lies or from its spill file.
    bool Restore(EImage image, uint32_t surface, FPixmap::Type type, FSize size);
    // Takes a finished image off its surface, to an extra surface or a spill file, and lets it go.
    void MoveOff(EImage image, uint32_t surface);
    void Release(FICacheObject*& object);  // lets a handle go and frees its record

    // Stage1Memory.cpp, StageImgMemory.cpp, QuickDisplayImage.cpp
    void AllocateStage1OutMemory();
    void AllocateStage1MemoryAtFullPixel();
    void AllocateStage1MemoryAtZoom();
    void AllocateStage1MemoryAtReducedImage();
    void CalculateActiveRect(FSize& expected, FSize& output, FRect& rectangle);
    void AllocateStageImgMemory(FSize& expected, FSize& output, FRect& rectangle);
    void CreateQuickDisplayImage();

    // The stages, a file each: a start handler posts one request, its wait handler takes the results over.
    void priStageComposeSetup();
    void priWaitStageComposeSetup();
    void priStageCompose();
    void priReturnToCompose();
    void priWaitStageCompose();
    void priStagePreprocessZt7();
    void priWaitStagePreprocessZt7();
    void priStage1Process();
    void priWaitStage1Process();
    void priStage2ProcessZt6();
    void priWaitStage2Process();
    void priStage2BProcessZt6();
    void priWaitStage2BProcess();
    void priStage3ProcessZt7();
    void priWaitStage3Process();
    void priMakeToneLUT();
    void priWaitMakeToneLUT();
    void priMakeRetinexLUT();
    void priMakeGammaLUT();
    void priStage4ProcessZt6();
    void priWaitStage4Process();
    void priPackageFinal();
    void priPackageFinal2();
    void priCompleteAutoAdjust();
    void priCompleteGrayBalance();
    void priCompleteDefringeHue();
    void priStageQuickDis_setup();
    void priStageQuickDisPreprocessZt7();
    void priWaitStageQuickDisPreprocessZt7();
    void priStageAutoProcessZt7();
    void priWaitStageAutoProcessZt7();
    void priStageGPUCombineProcess();
    void priWaitStageGPUCombineProcess();

    FHiResTimer m_RequestTimer;
    FIPManagerRequest* m_pCurrentRequest = nullptr;
    FICache* m_pCache;
    FIIPEngine2* m_pIPEngine;
    std::unique_ptr<FIPERequest> m_pIPEngineReq;  // in flight
    uint32_t m_uiState = STATE_IDLE;

    RequestSettings m_Settings;
    StageValues m_Values;
    WorkGeometry m_Geometry;
    Intermediates m_Images;
    std::unique_ptr<FCamdata> m_pCambData;
    FICacheObject* m_pRawZt7ImageObj = nullptr;
    FICacheObject* m_pTempObj = nullptr;  // the scratch block of the stage in flight
    std::vector<FMutexHolder> m_aLocks;   // of the stage in flight: output images, then the permanent memory

    stSurfacePointer m_aWorkSurfaces[6];  // copies of the request's; the first is the largest
    stSurfacePointer m_aExtraSurfaces[6];
    bool m_bExtraSurfaces = false;      // the request brought memory with them
    bool m_bMemBridgeDisabled = false;  // this request writes no spill files
    bool m_bComposed = false;           // the window's picture is composed of several frames
    bool m_bListsWritten = false;       // the handler has written the object lists back

    bool m_bGPUProcessing = false;
    int8_t m_cGPUDeviceId = 0;
    int8_t m_cGPUPlatformId = 0;
    std::string m_sGPULogPath;

    int32_t m_iLastProgressResult = 0;
    float m_fLastProgress = 0;
};
