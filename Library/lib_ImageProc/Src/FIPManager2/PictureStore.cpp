/*
 * Keeps the pictures and tables of a request on six work surfaces, with copies on six extra
 * surfaces or in the cache's MemBridge. A request brings its surfaces in, FindAll marks what
 * earlier ones left, and a clean-up then drops what nobody referred to. Stages carve outputs,
 * restore inputs and borrow work memory; FinishStage makes the outputs valid and gives the rest
 * back. Release drops whatever is unfinished, so that a later Restore can take any picture on a
 * surface as complete, and SetObjectListOnSurface hands the lists back to the request.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/PictureStore.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

#include "Library/lib_ImageProc/Src/CopyInPieces.h"
#include "Library/lib_ImageProc/Src/FBitMapWriter.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_Util/Src/FDebug.h"

// PlaceTable does not enter these among the outputs, so Release has to ask each one whether it is
// filled.
static constexpr EImage kTables[] = {EImage::ToneLUT, EImage::ToneCurveEditorLUT, EImage::RtnxLUT, EImage::GammaLUT,
                                     EImage::UngammaLUT};

// `from` holds an image of the same type and size.
static void CopyImage(FICacheObject* image, const void* from) {
    // The record in front of the pixels holds a pointer to its pixmap, so it goes through
    // CopyValues and only the bytes behind it are copied as they are.
    constexpr uint32_t kPixels = CacheImageRecord::kPixelOffset;
    CacheImageRecord::Of(image)->CopyValues(*static_cast<const CacheImageRecord*>(from));
    CopyInPieces(static_cast<unsigned char*>(image->GetPtr()) + kPixels,
                 static_cast<const unsigned char*>(from) + kPixels, image->GetSize() - kPixels);
}

PictureStore::PictureStore() : m_pCache(FICache::Create()) {}

// On surfaces a picture is looked up with its size as well as its label; the bridge is asked by
// label alone.
stSurfaceObject PictureStore::KeyOf(const Intermediate& image) const {
    return {image.m_usLabel, static_cast<uint32_t>(image.m_szImage.GetCols()),
            static_cast<uint32_t>(image.m_szImage.GetRows())};
}

void PictureStore::SetBuffersFromRequest(const FIPManagerRequest& request) {
    for (int i = 0; i < 6; ++i) {
        m_aWorkSurfaces[i].CopyMemSurface(*request.m_apWorkSurfaces[i]);
        m_aExtraSurfaces[i].CopyMemSurface(*request.m_apExtraSurfaces[i]);
    }
    auto hasMemory = [](const stSurfacePointer& surface) { return surface.GetBlock() && surface.GetBlockSize() > 0; };
    // Both of the first two must have memory. Otherwise KeepCopy neither looks for copies on the
    // extra surfaces nor puts any there.
    m_bExtraSurfaces = hasMemory(m_aExtraSurfaces[0]) && hasMemory(m_aExtraSurfaces[1]);
    if (m_bExtraSurfaces) FDebugPrintf(" <<<<<  Found extra surfaces and will try to use them  >>>>>\n");
    m_bClean = false;
}

// Both switches concern pictures made by this request: KeepCopy tries to keep those that were
// found in either case.
void PictureStore::SetKeeping(bool onSurfaces, bool inBridge) {
    m_bKeepsOnSurfaces = onSurfaces;
    m_bKeepsInBridge = inBridge;
    if (!inBridge) FDebugPrintf("MemBridge Disabled\n");
}

// Gives the lists of what lies on the surfaces back to the request, for the next one to find.
// References are dropped first, so that the next request counts only its own hits. Without a
// window id nothing is handed over, but a list that is not to be kept is cleared all the same.
void PictureStore::SetObjectListOnSurface(FIPManagerRequest& request, bool keep) {
    const bool owned = request.m_apWorkSurfaces[0]->GetWindowId() != stSurfacePointer::kNoWindow;
    for (int i = 0; i < 6; ++i) {
        m_aWorkSurfaces[i].RemoveAllReferences();
        m_aExtraSurfaces[i].RemoveAllReferences();
        if (!keep) {
            request.m_apWorkSurfaces[i]->ClearObjList();
            request.m_apExtraSurfaces[i]->ClearObjList();
        } else if (owned) {
            request.m_apWorkSurfaces[i]->CopyObjectList(std::move(m_aWorkSurfaces[i]));
            request.m_apExtraSurfaces[i]->CopyObjectList(std::move(m_aExtraSurfaces[i]));
        }
    }
    m_bClean = false;
}

// Numbers 0 to 5 are work surfaces and 6 to 11 extra ones, so 8 means extra surface 2; others are
// ignored.
void PictureStore::ResetBuffer(const FIPManagerRequest& request, int number) {
    if (number < 0 || number >= 12) return;
    const auto index = static_cast<uint32_t>(number);
    if (index < 6) {
        // Objects and list entries of this surface have to go before its memory is zeroed, or
        // FinishStage and Release would still work on pictures that are no longer there.
        auto isThere = [&](EImage image) { return m_Images[image].m_uiSurface == index; };
        for (Intermediate& image : m_Images) {
            if (image.m_pObj && image.m_uiSurface == index) ReleaseObject(image.m_pObj);
        }
        std::erase_if(m_aOutputs, isThere);
        std::erase_if(m_aUsedUp, isThere);
        std::erase_if(m_aLent, [&](const Block& lent) { return lent.m_uiSurface == index; });
    }
    stSurfacePointer& surface = index < 6 ? m_aWorkSurfaces[index] : m_aExtraSurfaces[index - 6];
    surface.CopyMemSurface(index < 6 ? *request.m_apWorkSurfaces[index] : *request.m_apExtraSurfaces[index - 6]);
    surface.ClearObjList();
    unsigned char* block = surface.GetBlock();
    if (block) InPieces(surface.GetBlockSize(), [=](uint64_t begin, uint64_t size) { memset(block + begin, 0, size); });
    // What was found here may still have a copy elsewhere, and then it stays found.
    for (Intermediate& image : m_Images) image.m_bFound = image.m_bFound && IsKept(image);
}

// A hit on a surface takes a reference: CleanSurfaces leaves it there, and the copy elsewhere too.
bool PictureStore::IsKept(const Intermediate& image) {
    const stSurfaceObject key = KeyOf(image);
    // Both lookups run before the ||, which would skip the second after a hit and leave the extra
    // copy without its reference.
    const bool here = m_aWorkSurfaces[image.m_uiSurface].IsOnSurface(key);
    const bool there = FindObjectOnExtraMemory(key);
    return here || there || m_pCache->ExistsInMemBridge(image.m_usLabel);
}

// Has to run before CleanSurfaces, which relies on the references taken here.
void PictureStore::FindAll() {
    for (Intermediate& image : m_Images) image.m_bFound = IsKept(image);
}

// Takes the current label from the surface, the extra surfaces and the bridge. An object still
// held is not released; Remove does that.
void PictureStore::Forget(EImage number) {
    Intermediate& image = m_Images[number];
    image.m_bFound = false;
    SurfaceOf(number).RemoveRefnBlock(image.m_usLabel);
    for (stSurfacePointer& extra : m_aExtraSurfaces) extra.RemoveRefnBlock(image.m_usLabel);
    m_pCache->DeleteObjectFromMemBridge(image.m_usLabel);
}

// Drops all surface entries, whatever their label, but in the bridge asks only for those of the
// window: window 7 gives the text "WindowId:7".
void PictureStore::ForgetWindow(uint16_t windowId) {
    for (Intermediate& image : m_Images) image.m_bFound = false;
    for (stSurfacePointer& surface : m_aWorkSurfaces) surface.ClearObjList();
    for (stSurfacePointer& surface : m_aExtraSurfaces) surface.ClearObjList();
    FUnicodeStr window;
    window.Format("WindowId:%d", windowId);
    m_pCache->FlushMemBridge(window);
}

// The file label is common to all versions, so the bridge also loses those made with other
// settings; the surfaces lose only the current one.
void PictureStore::ForgetAllVersions(EImage number) {
    Forget(number);
    FUnicodeStr versions = m_Images[number].m_usFileLabel;
    m_pCache->FlushMemBridgeFile(versions);
}

void PictureStore::CleanSurfaces() {
    m_bClean = true;
    for (stSurfacePointer& surface : m_aWorkSurfaces) surface.CompressSurface();
    for (stSurfacePointer& surface : m_aExtraSurfaces) surface.CompressSurface();
}

// Cleans only the surfaces of the tables and of the quick display. Everything on the others gets a
// reference first, so that the CleanSurfaces at the end leaves it there.
void PictureStore::CleanTables() {
    auto hold = [](stSurfacePointer& surface) {
        for (const stSurfaceObject& object : surface.GetObjects()) surface.IsOnSurface(object);
    };
    for (stSurfacePointer& surface : m_aWorkSurfaces) {
        if (&surface != &SurfaceOf(EImage::ToneLUT) && &surface != &SurfaceOf(EImage::QuickDisIn)) hold(surface);
    }
    for (stSurfacePointer& surface : m_aExtraSurfaces) hold(surface);
    CleanSurfaces();
}

// The order matters: IsFilled needs the table objects, so tables are checked before any object is
// released. After that blocks are removed by label alone. Outputs still listed were never finished
// and used-up inputs may be partly overwritten, so neither may be found by a later request.
void PictureStore::Release() {
    for (EImage table : kTables) {
        if (m_Images[table].m_pObj && !IsFilled(table)) SurfaceOf(table).RemoveRefnBlock(m_Images[table].m_usLabel);
    }
    for (Intermediate& image : m_Images) {
        if (image.m_pObj) ReleaseObject(image.m_pObj);
    }
    for (auto lent = m_aLent.rbegin(); lent != m_aLent.rend(); ++lent) {
        m_aWorkSurfaces[lent->m_uiSurface].RemoveRefnBlock(lent->m_usLabel);
    }
    for (const std::vector<EImage>* unusable : {&m_aOutputs, &m_aUsedUp}) {
        for (EImage image : *unusable) SurfaceOf(image).RemoveRefnBlock(m_Images[image].m_usLabel);
    }
    m_aLent.clear();
    m_aOutputs.clear();
    m_aUsedUp.clear();
}

// Makes one output valid before its stage ends, or outside any stage; from then on Release leaves
// it on the surface.
void PictureStore::Finish(EImage image) {
    RecordOf(image).m_bValid = true;
    std::erase(m_aOutputs, image);
}

// To be called only when the stage has completed, since it declares all listed outputs valid. Work
// memory goes back in reverse order, the last block first.
void PictureStore::FinishStage() {
    for (auto lent = m_aLent.rbegin(); lent != m_aLent.rend(); ++lent) {
        m_aWorkSurfaces[lent->m_uiSurface].RemoveRefnBlock(lent->m_usLabel);
    }
    m_aLent.clear();
    for (EImage image : m_aOutputs) RecordOf(image).m_bValid = true;
    m_aOutputs.clear();
    // The last picture of a surface goes first: then none has to move.
    for (; !m_aUsedUp.empty(); m_aUsedUp.pop_back()) Remove(m_aUsedUp.back());
}

// Books room at the free end of the surface and makes the image there. The block is at least
// `least` bytes: with 9,600,000 bytes of pixels and a `least` of 12,000,000, the larger number is
// booked. Without room, or if the image cannot be made, it returns false and nothing is booked.
bool PictureStore::Lay(EImage number, uint64_t least) {
    Intermediate& image = m_Images[number];
    stSurfacePointer& surface = SurfaceOf(number);
    const stSurfaceObject key = KeyOf(image);
    uint32_t headerSize, bytesPerLine;
    GetFPixmapSizes(image.m_eType, key.m_uiColumns, key.m_uiRows, headerSize, bytesPerLine);
    const uint64_t bytes = std::max(uint64_t{bytesPerLine} * key.m_uiRows, least);
    if (!surface.HaveSpace(bytes)) return false;
    image.m_pObj =
        FIPMCommon::CreateCahceImageFromPtr(surface.GetBlock(), surface.GetBlockSize(), image.m_usLabel,
                                            image.m_usFileLabel, image.m_eType, key.m_uiColumns, key.m_uiRows);
    if (!image.m_pObj) return false;
    surface.AddBlock(bytes, key, image.m_pObj);
    return true;
}

// The new picture has no valid content yet. It stays among the outputs until Finish or
// FinishStage, and Release removes it if neither comes.
bool PictureStore::Carve(EImage number, uint64_t least) {
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", m_Images[number].m_pObj == NULL);
    Forget(number);  // an older one of that name must not come back
    if (!Lay(number, least)) return false;
    m_aOutputs.push_back(number);
    return true;
}

// Lays an output over two inputs that the stage still reads. Both must be held and be the last two
// on the output's surface. Copies are kept first, because the stage destroys them; on false they
// have left the surface already.
bool PictureStore::CarveOver(EImage number, EImage first, EImage second) {
    KeepCopy(first);
    KeepCopy(second);
    stSurfacePointer& surface = SurfaceOf(number);
    // Taken before the removal, which gives up the records.
    const unsigned char* end = nullptr;  // of their pixels
    for (EImage input : {first, second}) {
        const FPixmap& map = *RecordOf(input).m_pPixmap;
        end = std::max(end, static_cast<const unsigned char*>(map.GetBuffer()) + map.GetBytes());
    }
    auto isLast = [&](EImage input) { return surface.GetObjects().back().m_pImage == m_Images[input].m_pObj; };
    // They may come in either order; removing the last one first means that no block has to move
    // and the pixels stay where the stage reads them.
    if (!isLast(second)) std::swap(first, second);
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", isLast(second));
    Remove(second);
    F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", isLast(first));
    Remove(first);
    // The block must reach to the end of the old pixels, or memory lent later could lie on them.
    // If the inputs filled 100 to 450, an output of 200 still books 350.
    return Carve(number, static_cast<uint64_t>(end - surface.GetBlock()));
}

// A table that lies on the surface already counts as finished. A new one has still to be filled,
// and Release drops it otherwise. Tables have no size in their key.
bool PictureStore::PlaceTable(EImage number, bool color, bool wide) {
    Intermediate& table = m_Images[number];
    if (table.m_pObj) return true;
    stSurfacePointer& surface = SurfaceOf(number);
    const stSurfaceObject key(table.m_usLabel, 0, 0), found = surface.FindObject(key);
    auto make = wide ? FIPMCommon::GetCacheLUTFromPtrD : FIPMCommon::GetCacheLUTFromPtr;
    if (found.m_pData) {
        table.m_pObj = make(found.m_pData, found.m_uiSize, table.m_usLabel, color);
        if (!table.m_pObj) return false;
        surface.SetImage(table.m_usLabel, table.m_pObj);
        FinishTable(number);
        return true;
    }
    // The size is known only from the object, so it is made first and given up again when there is
    // no room for it.
    table.m_pObj = make(surface.GetBlock(), surface.GetBlockSize(), table.m_usLabel, color);
    if (!table.m_pObj) return false;
    if (!surface.HaveSpace(table.m_pObj->GetSize())) {
        ReleaseObject(table.m_pObj);
        return false;
    }
    surface.AddBlock(table.m_pObj->GetSize(), key, table.m_pObj);
    return true;
}

bool PictureStore::IsOnItsSurface(EImage number) const {
    const Intermediate& image = m_Images[number];
    return m_aWorkSurfaces[image.m_uiSurface].FindObject(KeyOf(image)).m_pData != nullptr;
}

// Tries the cheapest way first: an object already held, then the pixels on its own surface, which
// are only wrapped, and last a copy from elsewhere.
bool PictureStore::Restore(EImage number) {
    Intermediate& image = m_Images[number];
    if (image.m_pObj) return true;
    const stSurfaceObject key = KeyOf(image);
    if (stSurfaceObject found = SurfaceOf(number).FindObject(key); found.m_pData) {
        image.m_pObj =
            FIPMCommon::CreateCahceImageFromPtr(found.m_pData, found.m_uiSize, image.m_usLabel, image.m_usFileLabel,
                                                image.m_eType, key.m_uiColumns, key.m_uiRows);
        if (!image.m_pObj) return false;
        SurfaceOf(number).SetImage(image.m_usLabel, image.m_pObj);
        RecordOf(number).m_bValid = true;  // only finished images outlive their request
        return true;
    }
    return Fetch(number, number);
}

// Fills the place of one picture with the content of another of the same type and size. Moving the
// source off first gives Fetch a copy to find, as it does not look on the work surfaces, and frees
// room.
bool PictureStore::RestoreAs(EImage image, EImage source) {
    MoveOff(source);
    return Fetch(image, source);
}

// Looks on the extra surfaces, then in the bridge, and books room only after a hit.
bool PictureStore::Fetch(EImage number, EImage source) {
    Intermediate& image = m_Images[number];
    const FUnicodeStr& label = m_Images[source].m_usLabel;
    for (stSurfacePointer& extra : m_aExtraSurfaces) {
        const stSurfaceObject found = extra.FindObject(KeyOf(m_Images[source]));
        if (!found.m_pData) continue;
        // No use trying the bridge after this: its copy would need the same room.
        if (!Lay(number)) return false;
        CopyImage(image.m_pObj, found.m_pData);
        return true;
    }
    if (!m_pCache->ExistsInMemBridge(label) || !Lay(number)) {
        FDebugPrintf("%s object not found on surface\n", label.GetASCIIString());
        return false;
    }
    if (!m_pCache->AccessObjectFromMemBridge(label, image.m_pObj)) {
        // The content did not arrive, so the block must not stay under this label.
        Remove(number);
        return false;
    }
    RecordOf(number).m_bValid = true;
    return true;
}

// Makes sure of a copy before a picture leaves its surface, on an extra surface if possible, else
// in the bridge. With both switches off, a picture made by this request gets none, while a found
// one is still copied.
void PictureStore::KeepCopy(EImage number) {
    const Intermediate& image = m_Images[number];
    // What is there under this label has this content.
    if (FindObjectOnExtraMemory(KeyOf(image)) || m_pCache->ExistsInMemBridge(image.m_usLabel)) return;
    if ((m_bKeepsOnSurfaces || image.m_bFound) && CopyToExtraMemory(image.m_pObj, KeyOf(image))) return;
    if (m_bKeepsInBridge || image.m_bFound) Save(number);
}

// The copies on extra surfaces go, as Fetch would take them before the one in the bridge. The
// flush has to precede the sending, because the new picture has the same file label.
void PictureStore::Save(EImage number) {
    for (stSurfacePointer& extra : m_aExtraSurfaces) extra.RemoveRefnBlock(m_Images[number].m_usLabel);
    FUnicodeStr olderVersions = m_Images[number].m_usFileLabel;
    m_pCache->FlushMemBridgeFile(olderVersions);
    m_pCache->SendObjectToMemBridge(m_Images[number].m_pObj, nullptr);
}

void PictureStore::MoveOff(EImage image) {
    if (m_Images[image].m_eType == FPixmap::None) return;  // tables stay: they are small
    // Asked before Restore, which would otherwise bring a copy back onto the surface just to
    // remove it again.
    if (!IsOnItsSurface(image) || !Restore(image)) return;
    KeepCopy(image);
    Remove(image);
}

void PictureStore::Remove(EImage number) {
    Intermediate& image = m_Images[number];
    if (image.m_pObj) ReleaseObject(image.m_pObj);
    SurfaceOf(number).RemoveRefnBlock(image.m_usLabel);
}

// For an input that the stage overwrites: the copy is made now, while the content is whole, but
// the block stays until FinishStage.
void PictureStore::Consume(EImage image) {
    KeepCopy(image);
    UseUp(image);
}

// Call it in the order in which the pictures lie, since FinishStage removes them from the back.
void PictureStore::UseUp(EImage image) { m_aUsedUp.push_back(image); }

// For a finished picture that a stage changes in place. Until that stage ends it counts as an
// unfinished output, and Release drops it.
void PictureStore::Rework(EImage image) {
    RecordOf(image).m_bValid = false;
    m_aOutputs.push_back(image);
}

// For a stage that left a picture of another size, say 2000 x 1500 where 4000 x 3000 was laid. The
// size is read before the object goes; the surface entry must have the new size before Restore,
// which searches with it.
void PictureStore::TakeNewSize(EImage number) {
    Intermediate& image = m_Images[number];
    const FPixmap& map = *RecordOf(number).m_pPixmap;
    const FSize size(map.GetCols(), map.GetRows());
    ReleaseObject(image.m_pObj);
    image.m_szImage = size;
    SurfaceOf(number).SetSize(KeyOf(image));
    Restore(number);
}

// Work memory without an image, until FinishStage or Release; empty when there is no room. The
// address is read before AddBlock books it.
MEM_INFO PictureStore::Lend(uint32_t number, const char* label, uint64_t bytes) {
    stSurfacePointer& surface = m_aWorkSurfaces[number];
    if (!surface.HaveSpace(bytes)) return {};
    MEM_INFO memory(surface.GetBlock(), bytes);
    surface.AddBlock(bytes, stSurfaceObject(label, 0, 0));
    m_aLent.push_back({number, label});
    return memory;
}

MEM_INFO PictureStore::LendAllOf(uint32_t number, const char* label) {
    const uint32_t free = m_aWorkSurfaces[number].GetBlockSize();
    constexpr uint32_t kRest = stSurfacePointer::kSlack + 8;
    // Compared first, because the unsigned difference would wrap when less than kRest is left.
    return free > kRest ? Lend(number, label, free - kRest) : MEM_INFO();
}

// Clears every slot and surface entry that points to the object before the cache frees it. The
// pointer comes by value, so clearing the slot it was read from does not lose it. The block stays
// booked.
void PictureStore::ReleaseObject(FICacheObject* object) {
    for (Intermediate& image : m_Images) {
        if (image.m_pObj == object) image.m_pObj = nullptr;
    }
    for (stSurfacePointer& surface : m_aWorkSurfaces) surface.ForgetImage(object);
    m_pCache->FreeCallerMemoryObject(object);
}

bool PictureStore::FindObjectOnExtraMemory(const stSurfaceObject& key) {
    return m_bExtraSurfaces && std::any_of(std::begin(m_aExtraSurfaces), std::end(m_aExtraSurfaces),
                                           [&](stSurfacePointer& extra) { return extra.IsOnSurface(key); });
}

// Takes the first surface with enough room, even if other copies lie there; -1 when none has it.
int PictureStore::FindEmptyExtraSurface(uint32_t size) {
    for (int i = 0; i < 6; ++i) {
        if (m_aExtraSurfaces[i].HaveSpace(size)) return i;
    }
    return -1;
}

// Copies the object with its record, which CopyImage reads when the picture is fetched back. The
// entry has no image, only data.
bool PictureStore::CopyToExtraMemory(FICacheObject* object, const stSurfaceObject& key) {
    const int room = m_bExtraSurfaces ? FindEmptyExtraSurface(object->GetSize()) : -1;
    if (room < 0) return false;
    CopyInPieces(m_aExtraSurfaces[room].GetBlock(), object->GetPtr(), object->GetSize());
    m_aExtraSurfaces[room].AddBlock(object->GetSize(), key);
    return true;
}

// Loads into the free part of the surface first, without booking it, and copies over only what
// arrived complete. After a failed load the object still has its old content.
bool PictureStore::LoadObject(const stSurfacePointer& surface, FICacheObject* object, FPixmap::Type type, uint32_t rows,
                              uint32_t columns) {
    if (surface.GetBlockSize() < object->GetSize()) {
        FDebugPrintf("LoadObject(): Not enough memory space\n");
        return false;
    }
    FICacheObject* loaded = FIPMCommon::CreateCahceImageFromPtr(
        surface.GetBlock(), surface.GetBlockSize(), object->GetLabel(), object->GetFileLabel(), type, columns, rows);
    if (!loaded) return false;
    const bool fits = CacheImageRecord::IsIn(object) && loaded->GetSize() == object->GetSize();
    const bool whole = fits && m_pCache->AccessObjectFromMemBridge(object->GetLabel(), loaded);
    if (whole) CopyImage(object, loaded->GetPtr());
    m_pCache->FreeCallerMemoryObject(loaded);
    return whole;
}

// Objects without an image record, or of a type not listed, end in the default branch.
void PictureStore::PrintObject(FICacheObject* object, const char* path) {
    if (!object) return;
    const FPixmap* map = CacheImageRecord::IsIn(object) ? CacheImageRecord::Of(object)->m_pPixmap : nullptr;
    switch (map ? map->GetPixelType() : FPixmap::None) {
        case FPixmap::Mono8:
        case FPixmap::SMono16:
        case FPixmap::RGB24:
        case FPixmap::RGB48:
        case FPixmap::Flt32RGB:
        case FPixmap::Flt32Mono:
            return FPixelProc2::PrintImageToText(map, path);
        default:
            FDebugPrintf("   ===================  >>>  PrintObject() no identified type  <<< =================== \n");
            F_ASSERT("Library/lib_ImageProc/Src/FIPManager2", 0);
    }
}

// True when each object held has an entry on a work surface that points to it and to its present
// address. Pictures not held do not count.
bool PictureStore::IsInPlace() const {
    auto isInPlace = [&](const FICacheObject* image) {
        return std::any_of(std::begin(m_aWorkSurfaces), std::end(m_aWorkSurfaces), [&](const stSurfacePointer& s) {
            return std::any_of(s.GetObjects().begin(), s.GetObjects().end(), [&](const stSurfaceObject& object) {
                return object.m_pImage == image && object.m_pData == image->GetPtr();
            });
        });
    };
    return std::all_of(m_Images.begin(), m_Images.end(),
                       [&](const Intermediate& image) { return !image.m_pObj || isInPlace(image.m_pObj); });
}
