#pragma once

#include <cstdint>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPMCommon.h"
#include "Library/lib_ImageProc/Src/FIPManager2/Intermediates.h"
#include "Library/lib_ImageProc/Src/stSurfacePointer.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

class FIPManagerRequest;

// Where the pictures of the requests lie. A stage works with them on the six work surfaces, each on its own; what later
// stages or requests want again is kept elsewhere: on extra surfaces, when the caller lent some, or in the cache's
// memory bridge. The label of a picture says what it was made from, so the same label means the same content.
//
// The surfaces own the bytes, the cache owns the records of the images over them, and the store holds handles for the
// length of a request. What a stage has not finished never outlives it.
class PictureStore {
public:
    PictureStore();

    Intermediate& operator[](EImage image) { return m_Images[image]; }
    const Intermediate& operator[](EImage image) const { return m_Images[image]; }
    Intermediates& GetAll() { return m_Images; }

    // A request begins: its surfaces with what earlier ones left there. Nothing on them moves before CleanSurfaces.
    void SetBuffersFromRequest(const FIPManagerRequest& request);
    // What is made from now on may be kept on extra surfaces, and in the memory bridge. What was found always is.
    void SetKeeping(bool onSurfaces, bool inBridge);
    // Empties one surface and fills it with zeros: 0 to 5 are the work surfaces, 6 to 11 the extra ones, others
    // nothing.
    void ResetBuffer(const FIPManagerRequest& request, int number);
    void FindAll();  // sets m_bFound
    void Forget(EImage image);
    void ForgetWindow(uint16_t windowId);      // the surfaces are empty then, too
    void ForgetAllVersions(EImage image);      // those of other requests too
    void CleanSurfaces();                      // drops what was not found
    void CleanTables();                        // the same, but only beside the tables and the small pictures
    bool IsClean() const { return m_bClean; }  // so this request has changed the surfaces
    // It ends: lets go of all pictures and drops what the stage in flight has not finished.
    void Release();
    // The next request finds what lies on the surfaces, or nothing. Like the one before it works without memory.
    void SetObjectListOnSurface(FIPManagerRequest& request, bool keep);

    // An empty picture for a stage to fill, with at least so much memory. Like the next ones, false when there is no
    // room.
    bool Carve(EImage image, uint64_t least = 0);
    // The same in the memory of two colour pictures that the stage uses up. They are the last ones on their surface;
    // their pixels stay where they are until the stage writes over them.
    bool CarveOver(EImage image, EImage first, EImage second);
    // A table of 16 or 32 bits, empty or as an earlier request filled it.
    bool PlaceTable(EImage table, bool color, bool wide);
    bool IsFilled(EImage table) const { return CacheLUTRecord::Of(m_Images[table].m_pObj)->m_bValid; }
    // It is what its label says: later requests may use it. Others end with the request.
    void FinishTable(EImage table) { CacheLUTRecord::Of(m_Images[table].m_pObj)->m_bValid = true; }
    // A picture that was made before, wherever it is now. False also when it is gone.
    bool Restore(EImage image);
    bool RestoreAs(EImage image, EImage source);  // with the content of another one, which stays elsewhere
    bool IsOnItsSurface(EImage image) const;

    // Keeps a copy of a picture elsewhere, as far as this request keeps anything.
    void KeepCopy(EImage image);
    void MoveOff(EImage image);  // the same, and takes it off its surface, if it is there
    // Whatever this request keeps, a copy of the picture as it is now goes where no other window's requests drop it.
    // For what can't be made again when it is wanted.
    void Save(EImage image);
    void Remove(EImage image);  // without a copy
    // The stage in preparation uses the picture up: it is kept elsewhere first and ends with the stage.
    void Consume(EImage image);
    void UseUp(EImage image);  // the same without a copy
    // The stage in preparation changes a finished picture: it is what it is called once the stage has finished.
    void Rework(EImage image);
    void TakeNewSize(EImage image);  // of one that a finished stage has made smaller where it lies

    // Work memory for the stage in preparation, not cleared; empty when there is no room.
    MEM_INFO Lend(uint32_t surface, const char* label, uint64_t bytes);
    MEM_INFO LendAllOf(uint32_t surface, const char* label);
    void Finish(EImage image);  // the manager itself has filled it
    void FinishStage();         // its outputs are finished pictures; work memory and what it used up are gone

    CacheImageRecord& RecordOf(EImage image) const { return *CacheImageRecord::Of(m_Images[image].m_pObj); }
    // Null when the picture is not on its surface, or of another kind.
    template <class Pixel>
    FPixmapTemplate<Pixel>* MapOf(EImage image) const {
        return m_Images[image].m_pObj ? RecordOf(image).MapAs<Pixel>() : nullptr;
    }
    template <class Entry>
    Entry* EntriesOf(EImage table) const {
        return static_cast<Entry*>(CacheLUTRecord::Of(m_Images[table].m_pObj)->m_pEntries);
    }
    // Fills a cached image of this type and size again with what the memory bridge keeps under its label. The free part
    // of the surface takes it first, so that the image stays as it is when that fails.
    bool LoadObject(const stSurfacePointer& surface, FICacheObject* object, FPixmap::Type type, uint32_t rows,
                    uint32_t columns);
    // Writes no file: see PrintImageToText. Throws for pixels that it doesn't know.
    static void PrintObject(FICacheObject* object, const char* path);
    bool IsInPlace() const;  // every handle leads to where its surface has the picture

private:
    bool Lay(EImage image, uint64_t least = 0);  // a record over the free part of its surface
    bool Fetch(EImage image, EImage source);
    bool IsKept(const Intermediate& image);
    void ReleaseObject(FICacheObject* object);
    stSurfaceObject KeyOf(const Intermediate& image) const;
    stSurfacePointer& SurfaceOf(EImage image) { return m_aWorkSurfaces[m_Images[image].m_uiSurface]; }
    bool FindObjectOnExtraMemory(const stSurfaceObject& key);
    int FindEmptyExtraSurface(uint32_t size);
    bool CopyToExtraMemory(FICacheObject* object, const stSurfaceObject& key);

    FICache* m_pCache;
    Intermediates m_Images;
    stSurfacePointer m_aWorkSurfaces[6];  // copies of the request's; the first is the largest
    stSurfacePointer m_aExtraSurfaces[6];
    bool m_bExtraSurfaces = false;  // the request brought memory with them
    bool m_bKeepsOnSurfaces = true;
    bool m_bKeepsInBridge = true;
    bool m_bClean = false;

    // Of the stage in preparation or in flight.
    struct Block {
        uint32_t m_uiSurface;
        FUnicodeStr m_usLabel;
    };
    std::vector<EImage> m_aOutputs, m_aUsedUp;
    std::vector<Block> m_aLent;
};
