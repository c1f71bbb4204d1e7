#pragma once

#include <cstdint>
#include <vector>

#include "Library/lib_ImageProc/Src/stSurfacePointer.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "interface/EngineInterface.h"

// One loaded engine: what lies behind the exported entries. Each library has one object of it, and the caller enters it
// from one thread at a time. Its entries answer status codes; no exception leaves them.
class EngineLibrary {
public:
    static constexpr uint32_t kSurfaceCount = 12;
    static constexpr uint32_t kWorkSurfaceCount = 6;  // the first ones; without all of them nothing can be developed
    static constexpr uint32_t kWindowCount = 4;
    static constexpr uint16_t kMaxWidth = 10848;  // of an output
    static constexpr uint16_t kMaxHeight = 7232;

    explicit EngineLibrary(const SensorProfile& profile);
    ~EngineLibrary();
    EngineLibrary(const EngineLibrary&) = delete;
    EngineLibrary& operator=(const EngineLibrary&) = delete;

    InitializeEntry initialize;
    QueryAllocationSizeEntry queryAllocationSize;
    RequestEstimateEntry requestEstimate;
    RequestProcessEntry requestProcess;
    QuerySelfAdjustmentEntry querySelfAdjustment;
    RequestComposeEntry requestCompose;
    RequestQuickDisplayEntry requestProcess_quickdisplay;
    CallBackProcessEntry callBackProcess;
    FreeDllMemoryEntry freeDllMemory;
    FinalizeEntry finalize;

    void SetDllCapabilityData(tagDllCapabilityData* data) const;
    // The caller's size class for a block, 1 to 10, among those with a non-zero entry; -1 when there is none.
    int8_t getSurfaceSizeNumber(uint32_t megabytes, const int8_t available[10]) const;
    bool IsFreshStart() const;                                                // no surface holds a block of the caller
    bool ReturnSurfaces(ReturnBlockCallback returnBlock, uint16_t windowId);  // true: the caller refused one
    void RemoveAllObjectsFromSurface();
    void PreNewWidnow();  // no surface belongs to a window any more

private:
    // Borrows the blocks that are missing and sets the cache up; 0, or the entry's failure.
    int Prepare(GetBlockCallback getBlock, ReturnBlockCallback returnBlock, uint16_t windowId, const char* entry);
    void Borrow(GetBlockCallback getBlock, uint16_t windowId, const char* entry);
    bool HasWorkMemory() const;

    const SensorProfile& m_Profile;
    std::vector<stSurfacePointer> m_stDLLActiveSurface;  // made by initialize, ended by finalize
    bool m_abBorrowed[kWindowCount] = {};                // the blocks came with a request of that window
    bool m_bCacheSet = false;
};
