#pragma once

#include <cstdio>
#include <cstdlib>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "Library/lib_ImageProc/Src/FCacheObject.h"
#include "Library/lib_ImageProc/Src/FMemBridgeFolder.h"

// The half of the cache that may lie in files, the memory bridge: copies of the bytes of objects as they lay in memory.
// They stay in memory as long as there is enough; then those that nobody used for longest go to files. Any thread may
// use it, one at a time.
class FMemBridge : public FICache {
public:
    FMemBridge();
    void SendObjectToMemBridge(FICacheObject* object, const void* data) override;
    bool AccessObjectFromMemBridge(FUnicodeStr label, FICacheObject* target) override;
    void DumpMemBridge() override;
    bool DeleteObjectFromMemBridge(FUnicodeStr label) override;
    bool DeleteMemBridge() override;
    FICacheObject* FindObjectMemBridge(FUnicodeStr label) override;
    void SetMemBridgeLocation(FUnicodeStr location) override;
    void SetMemBridgeMemory(uint64_t bytes) override;
    FUnicodeStr GetMemBridgeLocation() override;
    bool ExistsInMemBridge(FUnicodeStr label) override;
    void FlushMemBridgeFile(FUnicodeStr& fileLabel) override;
    void FlushMemBridge(FUnicodeStr& fragment) override;
    bool AccessPixmapFromMemBridge(FUnicodeStr label, FPixmap* map) override;
    void SendPixmaptoMemBridge(FUnicodeStr label, FPixmap* map) override;
    int AccessPixmapOfObjectFromMemBridge(FUnicodeStr folder, FUnicodeStr name, FICacheObject* object,
                                          FPixmap::Type type) override;
    int SendPixmapOfObjectToMemBridge(FUnicodeStr folder, FUnicodeStr name, FICacheObject* object,
                                      FPixmap::Type type) override;

private:
    struct CloseFile {
        void operator()(FILE* file) const { fclose(file); }
    };
    using File = std::unique_ptr<FILE, CloseFile>;

    struct FreePages {
        void operator()(unsigned char* pages) const { std::free(pages); }
    };
    using Pages = std::unique_ptr<unsigned char, FreePages>;

    struct Entry {
        std::unique_ptr<FCacheObject> m_pObject;  // tells labels and size; the memory at its address is gone
        std::string m_sName;                      // of its file
        Pages m_pBytes;                           // null: they are in the file
    };

    static Pages Allocate(uint64_t size);
    static uint64_t WriteAndClose(File file, const void* bytes, uint64_t size);
    static bool Read(FILE* file, uint64_t offset, void* to, uint64_t size);
    static uint64_t GetLength(FILE* file);

    // All with the lock held.
    std::string GetLocation() const;
    Entry* Find(const FUnicodeStr& label);
    bool Send(std::unique_ptr<FCacheObject> what, const void* bytes);
    bool Keep(Entry& entry, const void* bytes);  // in memory; false when there is no room
    bool Write(const Entry& entry, const void* bytes);
    File Open(const Entry& entry) const;  // null when the file is not there and whole
    // Reads parts of an entry; whoever is read last goes to a file last.
    struct Part {
        uint64_t offset;
        void* to;
        uint64_t size;
    };
    bool Read(Entry& entry, std::initializer_list<Part> parts);
    bool RemoveFile(const Entry& entry) const;
    template <class Matches>
    size_t RemoveEntries(Matches matches);

    FCriticalSection m_FileLock;
    FUnicodeStr m_usLocation;
    FMemBridgeFolder m_Folder;
    std::vector<Entry> m_aEntries;
    uint64_t m_ullMemory;  // bytes that may be kept
    unsigned int m_uiFiles = 100;
};
