#pragma once

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "Library/lib_ImageProc/Src/FCacheObject.h"
#include "Library/lib_ImageProc/Src/FMemBridgeFolder.h"

// The half of the cache that lies in files, the memory bridge. A file holds the bytes of one object as they lay in
// memory. Any thread may use it; one file is written or read at a time.
class FMemBridge : public FICache {
public:
    void SendObjectToMemBridge(FICacheObject* object, void const* data) override;
    bool AccessObjectFromMemBridge(FUnicodeStr label, FICacheObject* target) override;
    void DumpMemBridge() override;
    bool DeleteObjectFromMemBridge(FUnicodeStr label) override;
    bool DeleteMemBridge() override;
    FICacheObject* FindObjectMemBridge(FUnicodeStr label) override;
    void SetMemBridgeLocation(FUnicodeStr location) override;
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

    struct Entry {
        std::unique_ptr<FCacheObject> m_pObject;  // tells labels and size; the memory at its address is gone
        std::string m_sName;
    };

    static uint64_t WriteAndClose(File file, void const* bytes, uint64_t size);
    // In pieces at once: most files still lie in the system's memory.
    static bool Read(FILE* file, uint64_t offset, void* to, uint64_t size);
    static uint64_t GetLength(FILE* file);

    // All with the lock held.
    std::string GetLocation() const;
    Entry* Find(FUnicodeStr const& label);
    bool Send(std::unique_ptr<FCacheObject> what, void const* bytes);
    File Open(Entry const& entry) const;  // null when the file is not there and whole
    bool RemoveFile(Entry const& entry) const;
    template <class Matches>
    size_t RemoveEntries(Matches matches);

    FCriticalSection m_FileLock;
    FUnicodeStr m_usLocation;
    FMemBridgeFolder m_Folder;
    std::vector<Entry> m_aEntries;
    unsigned int m_uiFiles = 100;
};
