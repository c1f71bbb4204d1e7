/*
 * Moves images between the places where they can live: the six work surfaces, the six extra
 * surfaces and the memory bridge behind m_pCache. Carve makes a new image on a work surface,
 * Restore brings an earlier one back, and MoveOff sends one away to make room. An image can be
 * known in several places at once, as an entry of m_Images, a reference on a surface and an object
 * of the cache. ReleaseObject therefore clears the references before the object is freed. Progress
 * reports to the caller are handled here as well.
 */
#include <algorithm>
#include <cstring>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_Util/Src/FDebug.h"

// All twelve surface pointers of the request must be set, since each of them is dereferenced.
void IPManager2::SetBuffersFromRequest() {
    for (int i = 0; i < 6; ++i) {
        m_aWorkSurfaces[i].CopyMemSurface(*m_pCurrentRequest->m_apWorkSurfaces[i]);
        m_aExtraSurfaces[i].CopyMemSurface(*m_pCurrentRequest->m_apExtraSurfaces[i]);
    }
}

// Gives the object lists back to the request's surfaces. The window id of work surface 0 decides
// for all twelve, and SetWindowIdToAll keeps their ids the same. Without a window the references
// are still removed, but no list is copied.
void IPManager2::SetObjectListOnSurface() {
    bool owned = m_pCurrentRequest->m_apWorkSurfaces[0]->GetWindowId() != stSurfacePointer::kNoWindow;
    for (int i = 0; i < 6; ++i) {
        // The references go first, so the lists handed back do not point to image objects of this
        // manager.
        m_aWorkSurfaces[i].RemoveAllReferences();
        m_aExtraSurfaces[i].RemoveAllReferences();
        if (!owned) continue;
        m_pCurrentRequest->m_apWorkSurfaces[i]->CopyObjectList(m_aWorkSurfaces[i]);
        m_pCurrentRequest->m_apExtraSurfaces[i]->CopyObjectList(m_aExtraSurfaces[i]);
    }
}

void IPManager2::ClearObjectListsOfRequest() {
    for (int i = 0; i < 6; ++i) {
        m_pCurrentRequest->m_apWorkSurfaces[i]->ClearObjList();
        m_pCurrentRequest->m_apExtraSurfaces[i]->ClearObjList();
    }
}

void IPManager2::SetWindowIdToAll(uint16_t id) {
    for (int i = 0; i < 6; ++i) {
        m_pCurrentRequest->m_apWorkSurfaces[i]->SetWindowId(id);
        m_pCurrentRequest->m_apExtraSurfaces[i]->SetWindowId(id);
    }
}

void IPManager2::CleanSurfaces() {
    CleanSurfaces_ForQuickcheck();
    for (stSurfacePointer& surface : m_aExtraSurfaces) surface.CompressSurface();
}

void IPManager2::CleanSurfaces_ForQuickcheck() {
    for (stSurfacePointer& surface : m_aWorkSurfaces) surface.CompressSurface();
}

void IPManager2::CleanSurfaces_ForQuickDisSetup() {
    struct Table {
        EImage image;
        bool dropped;
    } tables[] = {{EImage::ToneLUT, false},
                  {EImage::ToneCurveEditorLUT, false},
                  {EImage::RtnxLUT, false},
                  {EImage::GammaLUT, false},
                  {EImage::UngammaLUT, false}};
    // The order of the flags must match the order of the table above. A flag that comes back set
    // means that the table's memory is gone, and the loop below then releases the image so that no
    // entry of m_Images still points there.
    m_aWorkSurfaces[4].CompressSurfaceLUT(tables[0].dropped, tables[1].dropped, tables[2].dropped, tables[3].dropped,
                                          tables[4].dropped);
    for (const Table& table : tables) {
        if (table.dropped) Release(table.image);
    }
}

bool IPManager2::FindObjectOnSurface(stSurfacePointer& surface, const stSurfaceObject& key) {
    return surface.IsOnSurface(key) || FindObjectOnExtraMemory(key);
}

bool IPManager2::FindObjectOnExtraMemory(const stSurfaceObject& key) {
    return m_bExtraSurfaces && std::any_of(std::begin(m_aExtraSurfaces), std::end(m_aExtraSurfaces),
                                           [&](stSurfacePointer& extra) { return extra.IsOnSurface(key); });
}

// The first pass looks for a surface that has room as it is. Only if there is none does the second
// pass clean them, one at a time, stopping at the first that then has room, so the surfaces after
// it keep their contents. The result is an index from 0 to 5, or -1 when even cleaning did not
// help.
int IPManager2::FindEmptyExtraSurface(uint32_t size) {
    for (int i = 0; i < 6; ++i) {
        if (m_aExtraSurfaces[i].HaveSpace(size)) return i;
    }
    for (int i = 0; i < 6; ++i) {
        m_aExtraSurfaces[i].CleanSurface();
        if (m_aExtraSurfaces[i].HaveSpace(size)) return i;
    }
    return -1;
}

// Looks for the label on the given work surface first and then on the extra surfaces, from which
// the image is copied over. Null means that it was found nowhere, that the work surface has no
// room, or that no image object could be made. With release set, the extra surface forgets its
// copy after a successful move.
FICacheObject* IPManager2::ConvertSurfaceObject(stSurfacePointer& surface, const FUnicodeStr& label,
                                                const FUnicodeStr& fileLabel, uint32_t columns, uint32_t rows,
                                                FPixmap::Type type, bool release) {
    stSurfaceObject key(label, columns, rows);
    stSurfaceObject found = surface.FindObject(key);
    if (found.m_pData && found.m_uiSize) {
        // The memory already has an image object, and that one is used again, so that two objects
        // never describe the same block.
        if (found.m_pImage) return found.m_pImage;
        FICacheObject* image =
            FIPMCommon::CreateCahceImageFromPtr(found.m_pData, found.m_uiSize, label, fileLabel, type, columns, rows);
        if (!image) return nullptr;
        CacheImageRecord::Of(image)->m_bValid = true;  // only finished images outlive their request
        // Registered with the surface so that the next lookup takes the short way out above.
        surface.SetImage(label, image);
        return image;
    }
    if (m_bExtraSurfaces) {
        for (stSurfacePointer& extra : m_aExtraSurfaces) {
            found = extra.FindObject(key);
            if (!found.m_pData || !found.m_uiSize) continue;
            // The size found includes kSlack bytes beyond the image. HaveSpace and AddBlock are
            // given the size without them.
            uint32_t size = found.m_uiSize - stSurfacePointer::kSlack;
            if (!surface.HaveSpace(size)) {
                FDebugPrintf("Incoming surface does not have enough memory Label: %s\n", label.GetASCIIString());
                return nullptr;
            }
            // The image is laid at the free position before AddBlock takes that position into the
            // list; asking for the block afterwards would no longer give the same place.
            FICacheObject* image = FIPMCommon::CreateCahceImageFromPtr(surface.GetBlock(), found.m_uiSize, label,
                                                                       fileLabel, type, columns, rows);
            if (!image) return nullptr;
            surface.AddBlock(size, key, image);
            // The block begins with a record that contains a pointer to its pixmap, and that
            // pointer is right only for the old place. The record's values are therefore copied
            // one by one by CopyValues, and only the bytes from kPixelOffset on are copied as they
            // are.
            const auto* from = reinterpret_cast<const CacheImageRecord*>(found.m_pData);
            CacheImageRecord::Of(image)->CopyValues(*from);
            std::memcpy(static_cast<unsigned char*>(image->GetPtr()) + CacheImageRecord::kPixelOffset,
                        found.m_pData + CacheImageRecord::kPixelOffset,
                        image->GetSize() - CacheImageRecord::kPixelOffset);
            if (release) extra.RemoveReference(label);
            return image;
        }
    }
    FDebugPrintf("%s object not found on surface\n", label.GetASCIIString());
    return nullptr;
}

// Takes an image off its work surface, to an extra surface if one has room and otherwise to the
// memory bridge, unless that is disabled. An image that already lies on an extra surface is not
// copied again. In each of these cases the object is released, its block is removed and the
// caller's pointer is set to null.
void IPManager2::MoveSurfaceObjToBridge(stSurfacePointer& surface, FICacheObject*& object,
                                        const FUnicodeStr& fileLabel) {
    if (!object || !object->GetPtr() || object->GetSize() == 0) {
        FDebugPrintf("MoveSurfaceObjToBridge(): %s pObj is NULL.\n", fileLabel.GetASCIIString());
        return;
    }
    // A copy of the label is kept because it is still needed after the object has been released.
    const FUnicodeStr label = object->GetLabel();
    bool moved = FindObjectOnExtraMemory(stSurfaceObject(label, 0, 0));
    if (m_bExtraSurfaces && !moved) {
        int room = FindEmptyExtraSurface(object->GetSize());
        if (room < 0) {
            FDebugPrintf("MoveSurfaceObjToBridge(): No space on extra surfaces for %s object\n",
                         label.GetASCIIString());
        } else {
            const FPixmap* map = CacheImageRecord::Of(object)->m_pPixmap;
            stSurfacePointer& extra = m_aExtraSurfaces[room];
            // The whole block is copied, the record at its start included. ConvertSurfaceObject
            // later reads the values back from there.
            std::memcpy(extra.GetBlock(), object->GetPtr(), object->GetSize());
            extra.AddBlock(object->GetSize(), stSurfaceObject(label, static_cast<uint32_t>(map->GetCols()),
                                                              static_cast<uint32_t>(map->GetRows())));
            moved = true;
        }
    }
    if (moved) {
        FDebugPrintf("MoveSurfaceObjToBridge(): %s, object added to extra memory\n", label.GetASCIIString());
    } else {
        if (!m_bMemBridgeDisabled) KeepCopy(object);
        FDebugPrintf("MoveSurfaceObjToBridge(): %s, object sent to memory bridge\n", label.GetASCIIString());
    }
    ReleaseObject(object);
    object = nullptr;
    surface.RemoveRefnBlock(label);
}

// Returns true if the work is to stop. The percentage covers this request's share only and is
// fitted into what lies above the caller's base. Two negative values are signals with fixed codes:
// -1 reports a cancellation and returns true, -2 is passed on and returns false. Without a
// callback nothing is reported and the work goes on.
bool IPManager2::CallProgress(int percent) {
    ProgressCallback progress = m_pCurrentRequest->m_pProgress;
    if (!progress) return false;
    constexpr int kCancelled = -1, kQuickDisplay = -2;
    if (percent == kCancelled) {
        progress(65535);
        return true;
    }
    if (percent == kQuickDisplay) {
        progress(61166);
        return false;
    }
    int base = m_pCurrentRequest->m_iProgressBase;
    // With a base of 20 and 50 percent done, the share is 80 * 0.5 = 40, and 60 is the new value.
    float share = std::clamp(static_cast<float>(100 - base) * (static_cast<float>(percent) / 100), 0.0f, 100.0f);
    float value = static_cast<float>(base) + share;
    int answer = progress(static_cast<int>(std::max(m_fLastProgress, value)));
    m_fLastProgress = value;
    // An answer of 1 is the request to cancel; any other answer lets the work go on.
    if (answer != 1) return false;
    m_pCurrentRequest->m_Status.m_bCancel = true;
    FDebugPrintf("Cancel request from application\n");
    return true;
}

// Lays a new image at the free position of a surface and enters it there. Null means that there
// was no room or that no image object could be made; in both cases the surface's list and the list
// of unfinished images stay as they were.
FICacheObject* IPManager2::Carve(EImage number, uint32_t surfaceNumber, FPixmap::Type type, FSize size) {
    Intermediate& image = m_Images[number];
    stSurfacePointer& surface = Surface(surfaceNumber);
    uint32_t columns = static_cast<uint32_t>(size.GetCols());
    uint32_t rows = static_cast<uint32_t>(size.GetRows());
    uint32_t headerSize, bytesPerLine;
    GetFPixmapSizes(type, columns, rows, headerSize, bytesPerLine);
    // Worked out in 64 bits: 120,000 bytes for each line and 40,000 rows make 4,800,000,000, more
    // than 32 bits can hold.
    uint64_t bytes = uint64_t{bytesPerLine} * rows;
    if (!surface.HaveSpace(bytes)) return nullptr;
    image.m_pObj = FIPMCommon::CreateCahceImageFromPtr(surface.GetBlock(), surface.GetBlockSize(), image.m_usLabel,
                                                       image.m_usFileLabel, type, columns, rows);
    if (!image.m_pObj) return nullptr;
    surface.AddBlock(bytes, stSurfaceObject(image.m_usLabel, columns, rows), image.m_pObj);
    // The image has a place but no finished pixels yet, so it is listed as unfinished. Restore
    // takes the entry off again.
    m_aUnfinished.push_back({surfaceNumber, image.m_usLabel});
    return image.m_pObj;
}

// Tries three sources in turn: the image that is already held, a copy on one of the surfaces, and
// the memory bridge. For the bridge a place must be carved first, since the bridge fills an
// existing object. False means that no source had the image or that there was no room for it.
bool IPManager2::Restore(EImage number, uint32_t surfaceNumber, FPixmap::Type type, FSize size) {
    Intermediate& image = m_Images[number];
    if (image.m_pObj) return true;
    image.m_pObj =
        ConvertSurfaceObject(Surface(surfaceNumber), image.m_usLabel, image.m_usFileLabel,
                             static_cast<uint32_t>(size.GetCols()), static_cast<uint32_t>(size.GetRows()), type, true);
    if (image.m_pObj) return true;
    FICacheObject* object = Carve(number, surfaceNumber, type, size);
    if (!object) return false;
    // Removes the entry that Carve has just added, so nothing may be added to the list between the
    // two calls. A failed read is undone by Remove instead.
    m_aUnfinished.pop_back();
    if (!m_pCache->AccessObjectFromMemBridge(image.m_usLabel, object)) {
        Remove(number, surfaceNumber);
        return false;
    }
    // Set only after the bridge has filled the image; until then its pixels are not usable.
    CacheImageRecord::Of(object)->m_bValid = true;
    return true;
}

void IPManager2::KeepCopy(FICacheObject* object) {
    // What lies there under this label has this content: labels say what an image was made from.
    if (m_pCache->ExistsInMemBridge(object->GetLabel())) return;
    // The file label also covers versions made with other settings. They are flushed before the
    // new one is sent, so that they do not pile up in the bridge.
    FUnicodeStr olderVersions = object->GetFileLabel();
    m_pCache->FlushMemBridgeFile(olderVersions);
    m_pCache->SendObjectToMemBridge(object, nullptr);
}

void IPManager2::MoveOff(EImage number, uint32_t surface) {
    Intermediate& image = m_Images[number];
    // A local copy of the pointer is passed because the call sets it to null. The entry in
    // m_Images is cleared by ReleaseObject on the way.
    FICacheObject* object = image.m_pObj;
    MoveSurfaceObjToBridge(Surface(surface), object, image.m_usFileLabel);
}

void IPManager2::Remove(EImage number, uint32_t surface) {
    // The image object goes before the block it lies in. The label stays in m_Images and still
    // names the block afterwards.
    Release(number);
    Surface(surface).RemoveRefnBlock(m_Images[number].m_usLabel);
}

void IPManager2::Release(EImage number) { ReleaseObject(m_Images[number].m_pObj); }

// Several entries of m_Images can point to the same object, so the loop clears them all and does
// not stop at the first. The surfaces forget the object next, and only then does the cache free
// it; in another order a pointer to a freed object could be left behind. Null is accepted and does
// nothing.
void IPManager2::ReleaseObject(FICacheObject* object) {
    if (!object) return;
    for (Intermediate& image : m_Images) {
        if (image.m_pObj == object) image.m_pObj = nullptr;
    }
    for (stSurfacePointer& surface : m_aWorkSurfaces) surface.ForgetImage(object);
    for (stSurfacePointer& surface : m_aExtraSurfaces) surface.ForgetImage(object);
    m_pCache->FreeCallerMemoryObject(object);
}
