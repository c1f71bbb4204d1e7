#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <vector>

#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/FIIPEngine2.h"
#include "Library/lib_ImageProc/Src/FIPMCommon.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FIPManager2/Intermediates.h"
#include "Library/lib_ImageProc/Src/FIPManager2/RequestSettings.h"
#include "Library/lib_ImageProc/Src/FIPManager2/WorkGeometry.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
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
    void Fail(uint32_t errorCode, const char* message) { m_pCurrentRequest->m_Status.Fail(errorCode, message); }
    bool ImagesAreInPlace() const;  // every handle leads to where its surface has the image
    void EndRequest();              // after the final status: see the rules above
    void EndStageRequest();         // cancels the stage in flight, waits for the worker, deletes the request
    void priCleanup();
    void priCleanupBuffs();

    // StageFrame.cpp: what all stages have in common.
    // Reports progress; false when the request has been cancelled.
    bool StartStage(uint32_t percent);
    // Tries the locks of a stage's outputs; false leaves the state, and the next pass tries again.
    bool LockOutputs(std::initializer_list<EImage> outputs, bool permanentMemory, const char* waitingText);
    // Lends the stage work memory from a surface; without room it gets none.
    void LendScratch(FIPERequest& request, uint32_t surface, const char* label, uint64_t bytes);
    void LendAllOf(FIPERequest& request, uint32_t surface, const char* label);
    void PostStage(std::unique_ptr<FIPERequest> request, uint32_t startPercent, uint32_t endPercent);
    // Polls the stage in flight. True once it is complete; otherwise it still runs, or the request has got its end.
    bool StageEnded(uint32_t endPercent);
    // Takes a complete stage over: outputs are finished images now, locks and work memory go back.
    void FinishStage(std::initializer_list<EImage> outputs, uint32_t nextState, const char* name);
    uint32_t ScaledPercent(uint32_t percent) const;  // over all parts of the output
    template <class Pixel>
    FPixmapTemplate<Pixel>* MapOf(EImage image) const {
        FICacheObject* object = m_Images[image].m_pObj;
        return object ? CacheImageRecord::Of(object)->MapAs<Pixel>() : nullptr;
    }

    // Setup.cpp, and Restart.cpp for what of earlier requests is still good.
    void priSetup();
    void GetGPUInformation();
    void ProbeIntermediates();
    uint32_t ChooseRestart();  // the state to begin with, 0 when the request has got its end
    void DropWhatRunsAgain(uint32_t state);

    // SurfaceAccess.cpp: the request's surfaces, the cache and the spill files.
    void SetBuffersFromRequest();
    void SetObjectListOnSurface();
    void ClearObjectListsOfRequest();
    void SetWindowIdToAll(uint16_t id);
    void CleanSurfaces();
    void CleanSurfaces_ForQuickcheck();
    void CleanSurfaces_ForQuickDisSetup();
    bool FindObjectOnSurface(stSurfacePointer& surface, const stSurfaceObject& key);
    bool FindObjectOnExtraMemory(const stSurfaceObject& key);
    int FindEmptyExtraSurface(uint32_t size);
    FICacheObject* ConvertSurfaceObject(stSurfacePointer& surface, const FUnicodeStr& label,
                                        const FUnicodeStr& fileLabel, uint32_t columns, uint32_t rows,
                                        FPixmap::Type type, bool release);
    // Takes a finished image off a surface; the handle ends.
    void MoveSurfaceObjToBridge(stSurfacePointer& surface, FICacheObject*& object, const FUnicodeStr& fileLabel);
    bool CallProgress(int percent);  // true: stop
    // Places an empty image on a surface; null when there is no room. Until its stage has finished it, it is dropped at
    // the end of the request.
    FICacheObject* Carve(EImage image, uint32_t surface, FPixmap::Type type, FSize size);
    // Brings an image that set-up found back onto a surface, from where it lies or from its spill file.
    bool Restore(EImage image, uint32_t surface, FPixmap::Type type, FSize size);
    // Takes a finished image off its surface, to an extra surface or a spill file, and lets it go.
    void MoveOff(EImage image, uint32_t surface);
    void Spill(EImage image) { KeepCopy(m_Images[image].m_pObj); }
    void KeepCopy(FICacheObject* object);         // in the memory bridge
    void Remove(EImage image, uint32_t surface);  // gives its memory back and lets it go
    void Release(EImage image);                   // lets it go; its memory stays as it is
    void ReleaseObject(FICacheObject* object);
    stSurfacePointer& Surface(uint32_t number) { return m_aWorkSurfaces[number]; }

    // Stage1Memory.cpp, StageImgMemory.cpp, QuickDisplayImage.cpp
    void AllocateStage1OutMemory();
    void AllocateStage1MemoryAtFullPixel();
    void AllocateStage1MemoryAtReducedSize();  // a reduced picture or a window
    void AllocateStageImgMemory();
    bool MakeStage2BInputs();  // blue plane and saturation map as reduced pictures or windows
    void CreateQuickDisplayImage();

    // Stages/, a file each: a start handler posts one request, its wait handler takes the results over.
    EImage Stage1Input() const;  // what stage 1 works on in this request
    bool PlaceStage2BImages();
    uint32_t StateAfterStage3() const;
    bool PlaceTable(EImage table, const char* blockLabel, bool color, bool wide);
    template <class T>
    T* EntriesOf(EImage table) const {
        return static_cast<T*>(CacheLUTRecord::Of(m_Images[table].m_pObj)->m_pEntries);
    }
    void Package(EImage image);
    void NotServed(const char* what);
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
    std::vector<FMutexHolder> m_aLocks;  // of the stage in flight: output images, then the permanent memory
    struct Unfinished {
        uint32_t m_uiSurface;
        FUnicodeStr m_usLabel;
    };
    std::vector<Unfinished> m_aUnfinished;  // images and work memory of the stage in flight
    bool m_bStagePrepared = false;          // its images are placed; only locks are missing

    // Views that the stage in flight reads; their pixels lie on surfaces or in the caller's raw image.
    std::unique_ptr<FPixmapTemplate<FPixelClass32RGBBBB>> m_pRaw;
    std::unique_ptr<FPixmapTemplate<FPixelClassFlt32RGB>> m_pRawLow;
    std::unique_ptr<FPixmapTemplate<FPixelClassFlt32RGB>> m_pStage2Input;
    std::unique_ptr<FPixmapTemplate<FPixelClassFlt32RGB>> m_pPreProcPixmap;
    std::unique_ptr<FPixmapTemplate<FPixelClassFlt32RGB>> m_pStage1Pixmap;

    stSurfacePointer m_aWorkSurfaces[6];  // copies of the request's; the first is the largest
    stSurfacePointer m_aExtraSurfaces[6];
    bool m_bExtraSurfaces = false;      // the request brought memory with them
    bool m_bMemBridgeDisabled = false;  // this request writes no spill files
    bool m_bComposed = false;           // the window's picture is composed of several frames

    bool m_bGPUProcessing = false;
    std::string m_sGPULogPath;

    float m_fLastProgress = 0;
};
