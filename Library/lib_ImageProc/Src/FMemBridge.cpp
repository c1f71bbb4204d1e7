/*
 * Keeps copies of cache objects and pixmaps under labels, in memory up to a limit and otherwise in
 * files of one folder. An entry with m_pBytes lives in memory; one without has its bytes in its
 * file. The entries stand in order of use, the longest unused first, and Keep moves those out to
 * files when room is needed. The methods that work on the entries take m_FileLock, and helpers
 * such as Find, Send and Read count on it being held.
 */
#include "Library/lib_ImageProc/Src/FMemBridge.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <filesystem>

#include "Library/lib_ImageProc/Src/CopyInPieces.h"
#include "Library/lib_ImageProc/Src/FIPMCommon.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace fs = std::filesystem;

namespace {

// The system's temporary folder itself: one of a fixed name in it may be another user's.
std::string GetDefaultLocation() {
    // With the error code, a missing temporary folder throws nothing and leads to the fallback.
    std::error_code error;
    const fs::path folder = fs::temp_directory_path(error);
    return error ? "/tmp" : folder.string();
}

bool IsKeptAlone(FPixmap::Type type) {
    return type == FPixmap::Mono8 || type == FPixmap::SMono16 || type == FPixmap::Flt32RGB ||
           type == FPixmap::Flt32Mono;
}

}  // namespace

// A full frame's intermediates fit; a small machine keeps more of its memory.
FMemBridge::FMemBridge() {
    auto memory = static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
    // The limit is a sixteenth of the physical memory, at most 512 MiB: 4 GiB give 256 MiB, and
    // from 8 GiB on it stays at 512.
    m_ullMemory = std::min<uint64_t>(512 << 20, memory / 16);
}

void FMemBridge::SetMemBridgeMemory(uint64_t bytes) {
    std::lock_guard hold(m_FileLock);
    // Nothing is moved out at once. Entries above a lowered limit stay in memory until a later
    // Keep needs the room.
    m_ullMemory = bytes;
}

void FMemBridge::SendObjectToMemBridge(FICacheObject* object, const void* data) {
    if (!object) return;
    std::lock_guard hold(m_FileLock);
    FHiResTimer timer;
    timer.Start();
    auto what = std::make_unique<FCacheObject>(m_FileLock, object->GetLabel(), FCacheObject::Memory::Caller,
                                               object->GetPtr(), object->GetSize());
    what->m_usFileLabel = object->GetFileLabel();
    // The new object has been moved away after this call, so the message reads its label from the
    // last entry, where Send has put it.
    if (!Send(std::move(what), data ? data : object->GetPtr())) return;
    FDebugPrintf("Added file '%s' to MemBridge, size: %d, Time: %f\n",
                 m_aEntries.back().m_pObject->m_usLabel.GetASCIIString(), static_cast<int>(object->GetSize()),
                 timer.Elapsed());
}

bool FMemBridge::AccessObjectFromMemBridge(FUnicodeStr label, FICacheObject* target) {
    std::lock_guard hold(m_FileLock);
    FHiResTimer timer;
    timer.Start();
    Entry* entry = Find(label);
    uint32_t size = target ? target->GetSize() : 0;
    // The sizes must be equal, because the stored bytes are laid over the target at the same
    // offsets.
    if (!entry || size != entry->m_pObject->GetSize() || !CacheImageRecord::IsIn(target)) return false;
    CacheImageRecord* record = CacheImageRecord::Of(target);
    CacheImageRecord stored;
    uint32_t content = record->GetContentOffset();  // the objects before it keep their addresses
    // The stored record goes into a local copy and just the content into the target: with a size
    // of 1000 and content at 256, 744 bytes are written there. If reading fails, the target's
    // record is untouched, but its content may be partly overwritten.
    if (!Read(*entry, {{0, &stored, sizeof(stored)},
                       {content, static_cast<unsigned char*>(target->GetPtr()) + content, size - content}})) {
        return false;
    }
    record->CopyValues(stored);
    FDebugPrintf("Accessing file %s, Size: %d, Time: %f\n", label.GetASCIIString(), static_cast<int>(size),
                 timer.Elapsed());
    return true;
}

void FMemBridge::DumpMemBridge() {
    std::lock_guard hold(m_FileLock);
    if (m_aEntries.empty()) FDebugPrintf("MemBridgeArray is empty\n");
    for (size_t i = 0; i < m_aEntries.size(); ++i) {
        const FCacheObject& object = *m_aEntries[i].m_pObject;
        FDebugPrintf("Entry: %4d ", static_cast<int>(i));
        FDebugPrintf("size: %9d ", static_cast<int>(object.m_uiSize));
        FDebugPrintf("ptr: 0x%08X ", LogAddress(object.m_pData));
        if (!object.m_usLabel.IsEmpty()) FDebugPrintf("label: '%s' ", object.m_usLabel.GetASCIIString());
        FDebugPrintf("filename: '%s'\n", m_aEntries[i].m_sName.c_str());
    }
    FDebugPrintf("=========================\n");
}

bool FMemBridge::DeleteObjectFromMemBridge(FUnicodeStr label) {
    std::lock_guard hold(m_FileLock);
    if (!Find(label)) {
        FDebugPrintf("'%s' could not be found\n", label.GetASCIIString());
        return false;
    }
    // The count of removed entries becomes the result, so it is false when the file could not be
    // deleted and the entry stayed.
    return RemoveEntries([&](FCacheObject& object) { return object.m_usLabel == label; });
}

bool FMemBridge::DeleteMemBridge() {
    std::lock_guard hold(m_FileLock);
    RemoveEntries([](FCacheObject&) { return true; });
    // An entry whose file could not be deleted is still listed, and its file is looked for in this
    // folder, so the folder stays too.
    if (m_aEntries.empty()) m_Folder.Remove();
    std::string location = GetLocation();
    bool swept = FMemBridgeFolder::Sweep(location);
    if (!swept) FDebugPrintf("Could not open directory '%s'\n", location.c_str());
    return swept;
}

FICacheObject* FMemBridge::FindObjectMemBridge(FUnicodeStr label) {
    std::lock_guard hold(m_FileLock);
    Entry* entry = Find(label);
    // The entry keeps ownership. The pointer ends with the entry, for example when the same label
    // is sent again.
    return entry ? entry->m_pObject.get() : nullptr;
}

void FMemBridge::SetMemBridgeLocation(FUnicodeStr location) {
    std::lock_guard hold(m_FileLock);
    // File paths are built from the current folder at each access, so entries from the old place
    // could not be found after the change.
    m_aEntries.clear();
    m_Folder.Remove();
    std::error_code error;
    m_usLocation = fs::exists(location.GetBytes(), error) ? location : FUnicodeStr(GetDefaultLocation().c_str());
}

FUnicodeStr FMemBridge::GetMemBridgeLocation() {
    std::lock_guard hold(m_FileLock);
    return m_usLocation;
}

bool FMemBridge::ExistsInMemBridge(FUnicodeStr label) {
    std::lock_guard hold(m_FileLock);
    Entry* entry = Find(label);
    // Open also compares the length, so an entry whose file has vanished or been cut short does
    // not count as existing.
    return entry && (entry->m_pBytes || Open(*entry));
}

void FMemBridge::FlushMemBridgeFile(FUnicodeStr& fileLabel) {
    std::lock_guard hold(m_FileLock);
    RemoveEntries([&](FCacheObject& object) { return object.m_usFileLabel == fileLabel; });
}

void FMemBridge::FlushMemBridge(FUnicodeStr& fragment) {
    std::lock_guard hold(m_FileLock);
    RemoveEntries([&](FCacheObject& object) { return object.m_usFileLabel.StrStr(fragment) != nullptr; });
}

bool FMemBridge::AccessPixmapFromMemBridge(FUnicodeStr label, FPixmap* map) {
    std::lock_guard hold(m_FileLock);
    Entry* entry = Find(label);
    // The map may be larger than what was stored; the bytes behind it then keep their old values.
    if (!map || !entry || entry->m_pObject->GetSize() > map->GetBytes()) return false;
    return Read(*entry, {{0, map->GetBuffer(), entry->m_pObject->GetSize()}});
}

void FMemBridge::SendPixmaptoMemBridge(FUnicodeStr label, FPixmap* map) {
    // A cache object holds its size in 32 bits, so a larger map is not stored.
    if (!map || map->GetBytes() > UINT32_MAX) return;
    std::lock_guard hold(m_FileLock);
    Send(std::make_unique<FCacheObject>(m_FileLock, label, FCacheObject::Memory::Caller, map->GetBuffer(),
                                        static_cast<uint32_t>(map->GetBytes())),
         map->GetBuffer());
}

int FMemBridge::AccessPixmapOfObjectFromMemBridge(FUnicodeStr folder, FUnicodeStr name, FICacheObject* object,
                                                  FPixmap::Type type) {
    // For other types nothing is read, and the 1 is the same as for success. Otherwise -3 means
    // that the file did not open, and -4 that its length differs from the map's or reading failed.
    if (!IsKeptAlone(type)) return 1;
    FPixmap* map = CacheImageRecord::Of(object)->m_pPixmap;
    File file(fopen((folder.GetBytes() + name.GetBytes()).c_str(), "rbe"));
    if (!file) return -3;
    uint64_t size = map->GetBytes();
    return GetLength(file.get()) == size && Read(file.get(), 0, map->GetBuffer(), size) ? 1 : -4;
}

int FMemBridge::SendPixmapOfObjectToMemBridge(FUnicodeStr folder, FUnicodeStr name, FICacheObject* object,
                                              FPixmap::Type type) {
    if (!IsKeptAlone(type)) return 1;
    FPixmap* map = CacheImageRecord::Of(object)->m_pPixmap;
    // The two parts are joined as they are, so the folder must bring its own separator. These
    // files have no entry in the list.
    std::string path = folder.GetBytes() + name.GetBytes();
    File file(fopen(path.c_str(), "wbe"));
    if (!file) return -1;
    if (WriteAndClose(std::move(file), map->GetBuffer(), map->GetBytes()) == map->GetBytes()) return 1;
    // A partly written file must not stay behind under the name that a later access would open.
    remove(path.c_str());
    return -2;
}

uint64_t FMemBridge::WriteAndClose(File file, const void* bytes, uint64_t size) {
    uint64_t written = fwrite(bytes, 1, size, file.get());
    // Buffered bytes may reach the disk only on closing, so a full disk can show up here first.
    // The result is then 0, which callers see as a wrong size. The release keeps the holder from
    // closing the file a second time.
    return fclose(file.release()) == 0 ? written : 0;
}

bool FMemBridge::Read(FILE* file, uint64_t offset, void* to, uint64_t size) {
    std::atomic<bool> whole = true;
    InPieces(size, [&](uint64_t begin, uint64_t length) {
        auto* bytes = static_cast<unsigned char*>(to) + begin;
        while (length > 0) {
            // Reads at a given offset without using the file's shared position, so pieces do not
            // depend on their order. A call may bring less than asked for; the loop goes on with
            // the rest. Zero means that the file ended too early.
            ssize_t got = pread(fileno(file), bytes, length, static_cast<off_t>(offset + begin));
            if (got <= 0) {
                whole = false;
                return;
            }
            bytes += got;
            begin += static_cast<uint64_t>(got);
            length -= static_cast<uint64_t>(got);
        }
    });
    return whole;
}

FMemBridge::Pages FMemBridge::Allocate(uint64_t size) {
    // The first touch of many small pages would cost more than the copy.
    constexpr uint64_t kHugePage = 2 << 20;
    // From 4 MiB on, the size is rounded up to whole 2 MiB pages: 5 MiB take 6. Below that, plain
    // malloc has to do. A null result makes Keep fail, and Send then turns to a file.
    if (size < 2 * kHugePage) return Pages(static_cast<unsigned char*>(std::malloc(size)));
    uint64_t rounded = (size + kHugePage - 1) / kHugePage * kHugePage;
    Pages pages(static_cast<unsigned char*>(std::aligned_alloc(kHugePage, rounded)));
    // The advice is only a hint to the kernel, so its result is not needed.
    if (pages) madvise(pages.get(), rounded, MADV_HUGEPAGE);
    return pages;
}

uint64_t FMemBridge::GetLength(FILE* file) {
    struct stat status;
    // A failed query gives 0, which callers see as a wrong length for anything that is not empty.
    return fstat(fileno(file), &status) == 0 ? static_cast<uint64_t>(status.st_size) : 0;
}

std::string FMemBridge::GetLocation() const {
    return m_usLocation.IsEmpty() ? GetDefaultLocation() : m_usLocation.GetBytes();
}

FMemBridge::Entry* FMemBridge::Find(const FUnicodeStr& label) {
    auto found = std::find_if(m_aEntries.begin(), m_aEntries.end(),
                              [&](const Entry& entry) { return entry.m_pObject->m_usLabel == label; });
    // Points into the vector, so it is good only until entries are added, removed or reordered.
    return found == m_aEntries.end() ? nullptr : &*found;
}

bool FMemBridge::Send(std::unique_ptr<FCacheObject> what, const void* bytes) {
    // The older copy goes first, so it is lost even if storing the new one fails.
    RemoveEntries([&](FCacheObject& older) { return older.m_usLabel == what->m_usLabel; });
    // The name is given even to an entry kept in memory, since Keep may write it out later. The
    // counter keeps names apart, and the leading slash joins the name to the folder's path.
    Entry entry{std::move(what), "/LMR" + std::to_string(m_uiFiles++) + "_4K9.bin", nullptr};
    if (!Keep(entry, bytes) && !Write(entry, bytes)) return false;
    m_aEntries.push_back(std::move(entry));
    return true;
}

bool FMemBridge::Keep(Entry& entry, const void* bytes) {
    uint64_t kept = entry.m_pObject->m_uiSize;
    // An object that is larger than the whole limit goes to a file without pushing others out.
    if (kept > m_ullMemory) return false;
    for (const Entry& other : m_aEntries) kept += other.m_pBytes ? other.m_pObject->m_uiSize : 0;
    for (Entry& oldest : m_aEntries) {
        if (kept <= m_ullMemory) break;
        // With a limit of 500, two entries of 200 and a new one of 250 make 650; writing out the
        // first leaves 450. An entry whose file cannot be written stays in memory, and the next
        // one is tried.
        if (!oldest.m_pBytes || !Write(oldest, oldest.m_pBytes.get())) continue;
        oldest.m_pBytes.reset();
        kept -= oldest.m_pObject->m_uiSize;
    }
    // Tested again, because failed writes can leave too little room.
    if (kept <= m_ullMemory) entry.m_pBytes = Allocate(entry.m_pObject->m_uiSize);
    if (!entry.m_pBytes) return false;
    CopyInPieces(entry.m_pBytes.get(), bytes, entry.m_pObject->m_uiSize);
    return true;
}

bool FMemBridge::Write(const Entry& entry, const void* bytes) {
    bool ready = m_Folder.Make(GetLocation());
    std::string path = (ready ? m_Folder.GetPath() : GetLocation()) + entry.m_sName;
    // The x makes opening fail if the file already exists, so no other file is overwritten.
    File file(ready ? fopen(path.c_str(), "wbxe") : nullptr);
    if (!file) {
        FDebugPrintf("Unable to open file '%s' to MemBridge\n", path.c_str());
        return false;
    }
    uint32_t size = entry.m_pObject->m_uiSize;
    uint64_t written = WriteAndClose(std::move(file), bytes, size);
    if (written == size) return true;
    FDebugPrintf("Unable to write onto file '%s' wrote %d instead of %d\n", path.c_str(), static_cast<int>(written),
                 static_cast<int>(size));
    remove(path.c_str());
    return false;
}

bool FMemBridge::Read(Entry& entry, std::initializer_list<Part> parts) {
    File file(entry.m_pBytes ? nullptr : Open(entry));
    if (!entry.m_pBytes && !file) return false;
    // The parts must lie within the stored size; the callers compare the sizes beforehand.
    for (const Part& part : parts) {
        if (file) {
            if (Read(file.get(), part.offset, part.to, part.size)) continue;
            FDebugPrintf("Unable to read create Buffer '%s' to MemBridge\n", entry.m_sName.c_str());
            return false;
        }
        CopyInPieces(part.to, entry.m_pBytes.get() + part.offset, part.size);
    }
    // Moves the entry to the end as the last one used: A B C becomes B C A after reading A. The
    // entry must be an element of the vector, and after success a caller's pointer to it shows a
    // different entry.
    auto used = m_aEntries.begin() + (&entry - m_aEntries.data());
    std::rotate(used, used + 1, m_aEntries.end());
    return true;
}

FMemBridge::File FMemBridge::Open(const Entry& entry) const {
    std::string path = m_Folder.GetPath() + entry.m_sName;
    File file(fopen(path.c_str(), "rbe"));
    if (!file) FDebugPrintf("Unable to open file '%s' to MemBridge\n", path.c_str());
    // A file of the wrong length is treated like a missing one.
    if (file && GetLength(file.get()) != entry.m_pObject->GetSize()) file.reset();
    return file;
}

bool FMemBridge::RemoveFile(const Entry& entry) const {
    // An entry in memory has no file, so there is nothing to delete.
    if (entry.m_pBytes) return true;
    const char* name = entry.m_sName.c_str();
    if (remove((m_Folder.GetPath() + name).c_str()) == 0) {
        FDebugPrintf("'%s' has been deleted\n", name);
        FDebugPrintf("=========================\n");
        return true;
    }
    // Saved at once, because the printing that follows may change errno.
    int error = errno;
    FDebugPrintf("Error: '%s' :", name);
    if (error == EACCES) FDebugPrintf("No access to directory trying again\n");
    // A file that is already gone counts as deleted. After other errors the entry has to stay, so
    // that a later call can try again.
    if (error != ENOENT) return false;
    FDebugPrintf(" No such file\n");
    return true;
}

template <class Matches>
size_t FMemBridge::RemoveEntries(Matches matches) {
    // The file is deleted only for entries that match, and an entry leaves the list only when that
    // worked. The result is the number removed.
    return std::erase_if(m_aEntries,
                         [&](const Entry& entry) { return matches(*entry.m_pObject) && RemoveFile(entry); });
}
