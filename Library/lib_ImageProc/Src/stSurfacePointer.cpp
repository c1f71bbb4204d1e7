/*
 * Places labelled objects one behind the other in a block of borrowed memory, and closes the gaps
 * when some are dropped. A block is set with its address and size, then HaveSpace is asked before
 * AddBlock places an object at the free position. To reuse a surface, RemoveAllReferences clears
 * the counts, IsOnSurface marks what is still wanted, and CompressSurface drops the rest and
 * packs. The object list stays in address order, on which Pack depends. Image records are only
 * pointed to, so they have to be forgotten here before they go away.
 */
#include "Library/lib_ImageProc/Src/stSurfacePointer.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "Library/lib_ImageProc/Src/CopyInPieces.h"
#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_Util/Src/FDebug.h"

static constexpr char kFile[] = "SurfaceManagement";

// Only a key with both dimensions 0 matches any size. If just one of them is 0, both are compared
// exactly.
static bool Matches(const stSurfaceObject& object, const stSurfaceObject& key) {
    bool anySize = key.m_uiColumns == 0 && key.m_uiRows == 0;
    return (anySize || (object.m_uiColumns == key.m_uiColumns && object.m_uiRows == key.m_uiRows)) &&
           object.m_usLabel == key.m_usLabel;
}

// Sets only the positions. The object list is untouched, and the amount of free memory comes from
// SetMemorySize.
void stSurfacePointer::SetBlocK(unsigned char* ptr) {
    F_ASSERT(kFile, ptr != NULL);
    m_pStart = m_pFree = ptr;
}

void stSurfacePointer::SetMemorySize(uint32_t uiSize) {
    F_ASSERT(kFile, uiSize != 0);
    m_uiTotal = m_uiFree = uiSize;
}

void stSurfacePointer::SetHostInfo(uint32_t info, bool hostOwned) {
    m_uiHostInfo = info;
    m_bHostOwned = hostOwned;
}

// Both surfaces then describe the same bytes. The copy drops the image pointers so that packing it
// doesn't move records that belong to the original.
void stSurfacePointer::CopyMemSurface(const stSurfacePointer& other) {
    *this = other;
    ForgetImages();
}

// Takes no block, size or free position along: the copied entries still point into the memory of
// the surface they came from.
void stSurfacePointer::CopyObjectList(stSurfacePointer other) {
    m_aObjects = std::move(other.m_aObjects);
    m_usWindowId = other.m_usWindowId;
    ForgetImages();
}

void stSurfacePointer::DumpObjList() const {
    if (m_aObjects.empty()) FDebugPrintf("DumpObjList(): No object found\n");
    int index = 0;
    for (const stSurfaceObject& object : m_aObjects) {
        // Only the low 32 bits of the address are printed.
        FDebugPrintf("#%d  Ptr: 0x%7X  Size: %d Ref:%d Label: %s \n", index++,
                     static_cast<unsigned int>(reinterpret_cast<uintptr_t>(object.m_pData)),
                     static_cast<int>(object.m_uiSize), object.m_usReferences, object.m_usLabel.GetASCIIString());
    }
}

bool stSurfacePointer::HaveSpace(uint64_t size) const {
    if (m_uiFree > size + kSlack) return true;
    FDebugPrintf("Surface #%d with size %d does not have enogh space.\n", static_cast<int>(m_uiHostInfo),
                 static_cast<int>(m_uiFree));
    return false;
}

void stSurfacePointer::AddBlock(uint64_t uiSize, stSurfaceObject object, FICacheObject* image) {
    uint64_t uiCurrentSize = m_uiFree;
    // For 1001 bytes this takes 22008: 1001 + 21000 is 22001, rounded up to a multiple of 8.
    // m_uiSize holds this full amount, so Pack moves the slack along with the data.
    uiSize = (uiSize + kSlack + 7) & ~uint64_t{7};  // the next one starts aligned
    F_ASSERT(kFile, uiSize <= uiCurrentSize);
    // Starts with one reference, that of the caller, so a CleanSurface right afterwards keeps the
    // object.
    object.m_usReferences = 1;
    object.m_pData = m_pFree;
    object.m_uiSize = static_cast<uint32_t>(uiSize);
    object.m_pImage = image;
    m_pFree += object.m_uiSize;
    m_uiFree -= object.m_uiSize;
    m_aObjects.push_back(object);
}

// Returns a copy and takes no reference. Its m_pData is out of date once Pack has moved the
// object, so look it up again after any removal.
stSurfaceObject stSurfacePointer::FindObject(const stSurfaceObject& key) const {
    auto found = std::find_if(m_aObjects.begin(), m_aObjects.end(), [&](auto& object) { return Matches(object, key); });
    return found == m_aObjects.end() ? stSurfaceObject() : *found;
}

bool stSurfacePointer::IsOnSurface(const stSurfaceObject& key) {
    for (stSurfaceObject& object : m_aObjects) {
        if (!Matches(object, key)) continue;
        ++object.m_usReferences;
        return true;
    }
    return false;
}

void stSurfacePointer::SetImage(const FUnicodeStr& label, FICacheObject* image) {
    for (stSurfaceObject& object : m_aObjects) {
        if (object.m_usLabel == label) {
            object.m_pImage = image;
            return;
        }
    }
}

void stSurfacePointer::SetSize(const stSurfaceObject& key) {
    for (stSurfaceObject& object : m_aObjects) {
        if (object.m_usLabel == key.m_usLabel) object.m_uiColumns = key.m_uiColumns, object.m_uiRows = key.m_uiRows;
    }
}

// Has to happen before the record is destroyed, otherwise a later Pack would call MoveTo through a
// dangling pointer.
void stSurfacePointer::ForgetImage(const FICacheObject* image) {
    for (stSurfaceObject& object : m_aObjects) {
        if (object.m_pImage == image) object.m_pImage = nullptr;
    }
}

void stSurfacePointer::ForgetImages() {
    for (stSurfaceObject& object : m_aObjects) object.m_pImage = nullptr;
}

// Counts stop at 0, as the unsigned field would otherwise wrap to 65535 and keep the object for
// good.
void stSurfacePointer::RemoveReference(const FUnicodeStr& label) {
    for (stSurfaceObject& object : m_aObjects) {
        if (object.m_usReferences > 0 && object.m_usLabel == label) --object.m_usReferences;
    }
}

// The objects still listed now lie in memory that counts as free. An AddBlock before
// CompressSurface would write over them; Pack sets the free position behind the survivors again.
void stSurfacePointer::RemoveAllReferences() {
    for (stSurfaceObject& object : m_aObjects) object.m_usReferences = 0;
    m_pFree = m_pStart;
    m_uiFree = m_uiTotal;
}

// Works from the front, and objects only ever move down, so a move can't overwrite one that is
// still waiting for its turn.
void stSurfacePointer::Pack() {
    unsigned char* end = m_pStart;
    for (stSurfaceObject& object : m_aObjects) {
        if (object.m_pData != end) {
            // An object of 30000 bytes that moves from offset 50000 to 24000 has a distance of
            // only 26000, so source and target overlap and memmove is needed.
            if (object.m_pData - end >= static_cast<ptrdiff_t>(object.m_uiSize))
                CopyInPieces(end, object.m_pData, object.m_uiSize);
            else  // it lies over its new place
                std::memmove(end, object.m_pData, object.m_uiSize);
            FDebugPrintf("Moved %u bytes on a surface\n", object.m_uiSize);
            object.m_pData = end;
            if (object.m_pImage) object.m_pImage->MoveTo(end);
        }
        end += object.m_uiSize;
    }
    m_pFree = end;
    // Counted anew from the whole block, which also replaces the full size that
    // RemoveAllReferences left here.
    m_uiFree = m_uiTotal - static_cast<uint32_t>(end - m_pStart);
}

// Ignores the reference count, unlike RemoveBlock and CleanSurface.
void stSurfacePointer::RemoveRefnBlock(const FUnicodeStr& label) {
    auto found = std::find_if(m_aObjects.begin(), m_aObjects.end(),
                              [&](const stSurfaceObject& object) { return object.m_usLabel == label; });
    if (found == m_aObjects.end()) return;
    m_aObjects.erase(found);
    Pack();
}

void stSurfacePointer::RemoveBlock(const FUnicodeStr& label) {
    if (m_aObjects.empty()) return;
    if (m_aObjects.back().m_usLabel != label) {
        for (const stSurfaceObject& object : m_aObjects) FDebugPrintf("%s\n", object.m_usLabel.GetASCIIString());
        FDebugPrintf("This block is not the last one and cannot be deleted.\n");
    } else if (m_aObjects.back().m_usReferences == 0) {
        m_aObjects.pop_back();
        Pack();
    }
}

// Erases everything first and packs once, so each survivor moves at most one time.
void stSurfacePointer::CleanSurface() {
    std::erase_if(m_aObjects, [](const stSurfaceObject& object) { return object.m_usReferences == 0; });
    Pack();
}

void stSurfacePointer::CompressSurface() { CleanSurface(); }

void stSurfacePointer::CompressSurfaceLUT(bool& tone, bool& toneCurveEditor, bool& rtnx, bool& gamma, bool& ungamma) {
    struct Table {
        const char* label;
        bool& dropped;
    } tables[] = {{"Tone", tone},
                  {"ToneCurveEditorLUT", toneCurveEditor},
                  {"Rtnx", rtnx},
                  {"Gamma", gamma},
                  {"UnGamma", ungamma}};
    // Has to look before CompressSurface erases the entries. Flags are only ever set to true, so
    // the caller must clear them beforehand. Objects with other labels are dropped without being
    // reported.
    for (const stSurfaceObject& object : m_aObjects) {
        if (object.m_usReferences != 0) continue;
        for (Table& table : tables) {
            if (object.m_usLabel == table.label) table.dropped = true;
        }
    }
    CompressSurface();
}
