#pragma once

#include <cstdint>
#include <vector>

#include "Library/lib_Strings/Src/FUnicodeStr.h"

class FICacheObject;

// Borrowed memory as surfaces: big blocks lent by the caller, on which labelled objects are placed one behind the
// other. The surface owns the bytes. A cached image laid over an object is told when the object moves.

// One labelled object on a surface.
struct stSurfaceObject {
    stSurfaceObject() = default;
    stSurfaceObject(const FUnicodeStr& label, uint32_t columns, uint32_t rows)
        : m_usLabel(label), m_uiRows(rows), m_uiColumns(columns) {}

    uint16_t m_usReferences = 0;  // users in this request; without any it may be dropped
    uint32_t m_uiSize = 0;        // bytes taken, slack included
    unsigned char* m_pData = nullptr;
    FUnicodeStr m_usLabel;
    uint32_t m_uiRows = 0;  // both 0 in a key: any size matches
    uint32_t m_uiColumns = 0;
    FICacheObject* m_pImage = nullptr;  // the live record laid over it in this request, not owned
};

class stSurfacePointer {
public:
    static constexpr uint16_t kNoWindow = 9999;
    static constexpr uint32_t kSlack = 21000;  // taken by every object beside its bytes; the image's header lies there

    // Takes a block over: `info` is the caller's word for it.
    void SetBlocK(unsigned char* block);
    void SetMemorySize(uint32_t size);
    void SetHostInfo(uint32_t info, bool hostOwned);
    void Reset() { *this = stSurfacePointer(); }  // holds no block any more

    unsigned char* GetBlock() const { return m_pFree; }  // the next free position
    uint32_t GetBlockSize() const { return m_uiFree; }   // bytes free behind it
    uint32_t GetHostInfo() const { return m_uiHostInfo; }
    bool IsHostOwned() const { return m_bHostOwned; }
    bool HoldsBlock() const { return m_pStart != nullptr; }
    void SetWindowId(uint16_t id) { m_usWindowId = id; }
    uint16_t GetWindowId() const { return m_usWindowId; }
    const std::vector<stSurfaceObject>& GetObjects() const { return m_aObjects; }

    void CopyMemSurface(const stSurfacePointer& other);
    void CopyObjectList(stSurfacePointer other);  // and the window; no live images come along
    void ClearObjList() { m_aObjects.clear(); }
    void DumpObjList() const;

    // Room for an object of that size, its slack included.
    bool HaveSpace(uint64_t size) const;
    // Places an object at the free position; assert that HaveSpace held. `image` is the record laid over it, or null.
    void AddBlock(uint64_t size, stSurfaceObject object, FICacheObject* image = nullptr);
    // The first object with the key's label and, unless both are 0, its columns and rows; data null when none.
    stSurfaceObject FindObject(const stSurfaceObject& key) const;
    bool IsOnSurface(const stSurfaceObject& key);  // a hit takes a reference
    // Says which record lies over an object now; null when it is let go.
    void SetImage(const FUnicodeStr& label, FICacheObject* image);
    void SetSize(const stSurfaceObject& key);  // of the object with that label; it keeps its memory
    void ForgetImage(const FICacheObject* image);

    void RemoveReference(const FUnicodeStr& label);
    // No object is referenced any more and the free position is back at the start of the block. They stay listed.
    void RemoveAllReferences();
    // Takes an object away wherever it lies; those behind it move down.
    void RemoveRefnBlock(const FUnicodeStr& label);
    void RemoveBlock(const FUnicodeStr& label);  // the last object only, and only without references
    void CleanSurface();                         // RemoveRefnBlock for every object without references
    // After RemoveAllReferences and marking: drops what is not marked and packs the rest from the start of the block.
    void CompressSurface();
    // The same for the surface of the tables; says which tables went.
    void CompressSurfaceLUT(bool& tone, bool& toneCurveEditor, bool& rtnx, bool& gamma, bool& ungamma);

private:
    void ForgetImages();
    void Pack();  // closes all gaps and puts the free position behind the last object

    unsigned char* m_pStart = nullptr;  // of the block; all objects lie between it and the free position
    uint32_t m_uiTotal = 0;
    unsigned char* m_pFree = nullptr;
    uint32_t m_uiFree = 0;
    std::vector<stSurfaceObject> m_aObjects;  // in the order in which they lie
    uint16_t m_usWindowId = kNoWindow;
    uint32_t m_uiHostInfo = 0;
    bool m_bHostOwned = false;
};
