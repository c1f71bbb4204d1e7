/*
 * Keeps the engine's working blocks, which are lent and taken back through the caller's two
 * callbacks. Borrow asks for what is missing and ends either with all work surfaces filled or with
 * no block held; ReturnSurfaces hands blocks back when the caller wants them. Begin must have made
 * the surfaces before Borrow, because the work surfaces are reached by index. The blocks are
 * shared by the windows, and m_abBorrowed only notes which window's request asked for them.
 */
#include "Qel_Zt7_DLL/SurfaceManagement.h"

#include <algorithm>
#include <iterator>

#include "Library/lib_Util/Src/FDebug.h"

// No callback runs here, so blocks have to be handed back before this call.
void SurfaceManagement::End() {
    std::fill(std::begin(m_abBorrowed), std::end(m_abBorrowed), false);
    m_stDLLActiveSurface.clear();
}

bool SurfaceManagement::Borrow(GetBlockCallback getBlock, ReturnBlockCallback returnBlock, uint16_t windowId,
                               const char* entry) {
    // Only a gap among the first kWorkSurfaceCount surfaces starts a new round of borrowing; a
    // missing later one alone does not.
    if (!HasWorkMemory()) BorrowMissing(getBlock, windowId, entry);
    if (HasWorkMemory()) return true;
    for (uint32_t i = 0; i < kSurfaceCount; ++i) {
        stSurfacePointer& surface = m_stDLLActiveSurface[i];
        if (!surface.HoldsBlock()) continue;
        if (returnBlock(surface.GetBlock(), surface.GetHostInfo()) == -1) {
            FDebugPrintf("%s(): ******* Failed to release %d memory block. ********\n", entry,
                         static_cast<int>(m_Profile.memSize[i]));
        }
        // Reset even after a refusal, so that a failed Borrow leaves no surface with a block.
        surface.Reset();
    }
    return false;
}

void SurfaceManagement::BorrowMissing(GetBlockCallback getBlock, uint16_t windowId, const char* entry) {
    int8_t available[10];  // blocks left of each size class; -1 while nothing is known
    std::fill(std::begin(available), std::end(available), int8_t{-1});
    uint32_t info = 0;
    // windowId is an index here and must be below kWindowCount. The mark is set before the first
    // loan, so ReturnSurfaces also works after a partial one.
    m_abBorrowed[windowId] = true;
    for (uint32_t i = 0; i < kSurfaceCount; ++i) {
        stSurfacePointer& surface = m_stDLLActiveSurface[i];
        uint32_t megabytes = m_Profile.memSize[i];
        if (surface.HoldsBlock()) continue;  // the caller did not take it back
        auto fail = [&] {
            surface.Reset();
            FDebugPrintf("%s(): ******* Failed to allocate %d memory block.********\n", entry,
                         static_cast<int>(megabytes));
        };

        int8_t sizeClass = getSurfaceSizeNumber(megabytes, available);
        if (sizeClass == 3 || sizeClass == 4) {  // the driver's own
            fail();
            // Only this surface goes without; the failure below ends the whole round instead.
            continue;
        }
        void* block = nullptr;
        if (sizeClass < 0 || getBlock(static_cast<int>(megabytes), &block, &info) != 0 || !block) {
            fail();
            break;
        }
        if (uint32_t lent = info >> 16 & 0xFF; lent >= 1 && lent <= 10) {
            int8_t& left = available[lent - 1];
            // Bits 16 to 23 of info name the class lent, the top byte its count with this block
            // included. With 0x03020000, class 2 starts at 3 and stands at 2 after this loan;
            // later loans only count down. 127 is the most an int8_t holds.
            if (left < 0) left = static_cast<int8_t>(std::min(info >> 24, 127u));
            --left;
        }
        surface.SetBlocK(static_cast<unsigned char*>(block));
        surface.SetMemorySize(megabytes << 20);
        surface.SetHostInfo(info, true);
        // A surface that already belongs to this window keeps its id; one of another window is
        // released from it.
        if (surface.GetWindowId() != windowId) surface.SetWindowId(stSurfacePointer::kNoWindow);
    }
}

bool SurfaceManagement::ReturnSurfaces(ReturnBlockCallback returnBlock, uint16_t windowId) {
    if (windowId >= kWindowCount || !m_abBorrowed[windowId]) return false;
    bool failed = false;
    for (uint32_t i = 0; i < m_stDLLActiveSurface.size(); ++i) {
        stSurfacePointer& surface = m_stDLLActiveSurface[i];
        // Blocks go back whichever window they served, except those that are not host-owned.
        if (!surface.HoldsBlock() || !surface.IsHostOwned()) continue;
        if (returnBlock(surface.GetBlock(), surface.GetHostInfo()) == 0) {
            surface.Reset();
        } else {
            // A refused block stays in its surface, and BorrowMissing will pass over it.
            failed = true;
            FDebugPrintf("querySelfAdjustment(): ******* Failed to release %d memory block.********\n",
                         static_cast<int>(m_Profile.memSize[i]));
        }
    }
    m_abBorrowed[windowId] = false;
    return failed;
}

void SurfaceManagement::RemoveAllObjectsFromSurface() {
    for (stSurfacePointer& surface : m_stDLLActiveSurface) surface.ClearObjList();
}

void SurfaceManagement::PreNewWidnow() {
    for (stSurfacePointer& surface : m_stDLLActiveSurface) surface.SetWindowId(stSurfacePointer::kNoWindow);
}

int8_t SurfaceManagement::getSurfaceSizeNumber(uint32_t megabytes, const int8_t available[10]) const {
    // The smallest class that serves a size is tried first.
    struct Band {
        uint32_t upTo;
        int8_t smallest;
    } const bands[] = {{31, 10}, {74, 6}, {180, 5}, {192, 3}, {m_Profile.memClass2Bound, 2}, {420, 1}};
    for (const Band& band : bands) {
        if (megabytes > band.upTo) continue;
        // Lower numbers are the larger classes. 60 MB starts at class 6 and moves on to 5 if
        // available[5] is 0; an entry of -1 counts as available. Above 420 MB, unless
        // memClass2Bound reaches further, no band fits and the answer is -1.
        for (int8_t number = band.smallest; number >= 1; --number) {
            if (available[number - 1] != 0) return number;
        }
        break;
    }
    return -1;
}

bool SurfaceManagement::IsFreshStart() const {
    return std::none_of(m_stDLLActiveSurface.begin(), m_stDLLActiveSurface.end(),
                        [](const stSurfacePointer& surface) { return surface.HoldsBlock(); });
}

bool SurfaceManagement::HasWorkMemory() const {
    return std::all_of(m_stDLLActiveSurface.begin(), m_stDLLActiveSurface.begin() + kWorkSurfaceCount,
                       [](const stSurfacePointer& surface) { return surface.HoldsBlock(); });
}
