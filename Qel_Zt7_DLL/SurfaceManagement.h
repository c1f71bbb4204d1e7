#pragma once

#include <cstdint>
#include <vector>

#include "Library/lib_ImageProc/Src/stSurfacePointer.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "interface/EngineInterface.h"

// The memory that an engine works in: blocks that the caller lends, with a surface for each. They stay until the caller
// wants them back.
class SurfaceManagement {
public:
    static constexpr uint32_t kSurfaceCount = 12;
    static constexpr uint32_t kWorkSurfaceCount = 6;  // the first ones; without all of them nothing can be developed
    static constexpr uint32_t kWindowCount = 4;

    explicit SurfaceManagement(const SensorProfile& profile) : m_Profile(profile) {}

    // There are surfaces only between these two.
    void Begin() { m_stDLLActiveSurface.resize(kSurfaceCount); }
    void End();
    bool HasBegun() const { return !m_stDLLActiveSurface.empty(); }
    stSurfacePointer* GetAll() { return m_stDLLActiveSurface.data(); }

    // Borrows the blocks that are missing. False when there are too few: then the caller has all of them back.
    bool Borrow(GetBlockCallback getBlock, ReturnBlockCallback returnBlock, uint16_t windowId, const char* entry);
    bool ReturnSurfaces(ReturnBlockCallback returnBlock, uint16_t windowId);  // true: the caller refused one
    // The caller's size class for a block, 1 to 10, among those with a non-zero entry; -1 when there is none.
    int8_t getSurfaceSizeNumber(uint32_t megabytes, const int8_t available[10]) const;
    bool IsFreshStart() const;  // no surface holds a block of the caller
    void RemoveAllObjectsFromSurface();
    void PreNewWidnow();  // no surface belongs to a window any more

private:
    void BorrowMissing(GetBlockCallback getBlock, uint16_t windowId, const char* entry);
    bool HasWorkMemory() const;

    const SensorProfile& m_Profile;
    std::vector<stSurfacePointer> m_stDLLActiveSurface;
    bool m_abBorrowed[kWindowCount] = {};  // the blocks came with a request of that window
};
