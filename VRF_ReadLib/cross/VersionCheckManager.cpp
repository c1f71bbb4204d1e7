/*
 * Loads the engines, starts them, and picks the one that develops a given file. The first manager
 * builds the shared Engines object, which empties the temporary folder, then loads and initialises
 * each library in turn; later managers join it while it lives. A choice walks the engines in load
 * order and asks ServesFile about each. Finalising comes before unloading, at the end of the last
 * manager or at program exit.
 */
#include "VRF_ReadLib/cross/VersionCheckManager.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "VRF_ReadLib/cross/DynamicProgramLoad.h"

namespace fs = std::filesystem;

namespace {

// Such as /tmp.
bool IsForAllPrograms(const fs::path& folder) {
    // If the status can't be read, the permissions come back as "unknown", which has all bits set,
    // the sticky one too. Such a folder counts as shared, and nothing in it is deleted.
    std::error_code ignored;
    const fs::perms permissions = fs::status(folder, ignored).permissions();
    return (permissions & fs::perms::sticky_bit) != fs::perms::none ||
           fs::equivalent(folder, fs::temp_directory_path(ignored), ignored);
}

void checkTmpPath(const std::string& folder) {
    fs::path made;
    for (const fs::path& part : fs::path(folder)) {
        made /= part;
        mkdir(made.c_str(), 0755);  // those that exist stay as they are
    }
    if (IsForAllPrograms(folder)) return;
    std::error_code ignored;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, ignored)) {
        // Links aren't followed, so a link to a file isn't a regular file here and stays.
        if (fs::is_regular_file(entry.symlink_status(ignored))) fs::remove(entry, ignored);
    }
}

// Sorted, as a folder is listed in no fixed order, and the order decides which engine is asked
// first and whose status is reported. A missing folder gives an empty list.
std::vector<std::string> getDllFiles(const std::string& pluginFolder) {
    std::vector<std::string> files;
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(pluginFolder + "Sensor", error)) {
        const fs::file_status status = entry.status(error);
        if (fs::exists(status) && !fs::is_directory(status) && entry.path().native().ends_with(".dylib")) {
            files.push_back(entry.path());
        }
    }
    std::sort(files.begin(), files.end());
    return files;
}

}  // namespace

// One that refused stays loaded, offers nothing, and so serves no file.
struct VersionCheckManager::Engines {
    std::vector<ClassDllCapabilityData> all;
    int status = 3;

    Engines(const std::string& temporaryFolder, const std::string& pluginFolder) {
        if (!temporaryFolder.empty()) checkTmpPath(temporaryFolder);
        const char* spillFolder = temporaryFolder.empty() ? nullptr : temporaryFolder.c_str();
        for (const std::string& file : getDllFiles(pluginFolder)) {
            ClassDllCapabilityData engine{{}, UnManagedDll(file)};
            status = 3;
            if (!engine.library.IsLoaded()) continue;
            status = dllExecuteInitialize(engine.library, ENGINE_HANDSHAKE, &engine.capability, spillFolder);
            // Wipes what the engine may have filled in before it refused. Process version 0 then
            // matches no case of ServesFile.
            if (status != 0) engine.capability = {};
            all.push_back(std::move(engine));
        }
    }
    ~Engines() { End(); }

    void End() {
        // Runs a second time from the destructor if the exit handler came first; the libraries are
        // empty by then. Assigning an empty one closes the old handle at once, so finalising has
        // to precede it.
        for (ClassDllCapabilityData& engine : all) {
            dllExecuteFinalize(engine.library);
            engine.library = {};
        }
    }
};

VersionCheckManager::VersionCheckManager(const std::string& temporaryFolder, const std::string& pluginFolder,
                                         int& status) {
    // Weak, so that the managers alone keep the engines alive.
    static std::weak_ptr<Engines> shared;
    std::shared_ptr<Engines> engines = shared.lock();
    if (!engines) {
        // The folders count only here: a manager that joins living engines gets those, and their
        // status, whatever folders it names.
        shared = engines = std::make_shared<Engines>(temporaryFolder, pluginFolder);
        // A global driver may end after the engines' own objects, without which they abort. This comes before.
        std::atexit([] {
            if (const auto stillUsed = shared.lock()) stillUsed->End();
            shared.reset();  // a driver that starts later still loads them anew
        });
    }
    m_engines = engines;
    status = engines->status;
}

const ClassDllCapabilityData* VersionCheckManager::selectDllCapabilityDataSub(uint32_t fileVersion,
                                                                              uint64_t processVersion) const {
    // The first match wins, not the newest engine.
    for (const ClassDllCapabilityData& engine : m_engines->all) {
        if (ServesFile(engine.capability.ullProcessVersion, fileVersion, processVersion)) return &engine;
    }
    return nullptr;
}

bool ServesFile(uint64_t engine, uint32_t fileVersion, uint64_t processVersion) {
    const uint32_t major = MajorVersion(processVersion);
    const uint32_t engineMajor = MajorVersion(engine);
    switch (fileVersion) {
        case 0:  // not a raw file
            return major >= 0xFFFE && engineMajor == major;
        case 0x20002:
        case 0x20003:
        case 0x30000:
        case 0x30001:
            // A file of process major 2 needs an engine of major 2, any other one of major 1, and
            // in both cases one at least as new as the file.
            return engine >= processVersion && engineMajor == (major == 2 ? 2 : 1);
    }
    if (fileVersion < 0x40000) return false;
    if (major == 3) return engine >= processVersion && engine <= ProcessVersion(3, 1, 3, 0);
    // Later versions of the second sensor develop as its first one did.
    return major >= 4 && major < 0xFFFE && engineMajor == 4 && engine <= ProcessVersion(4, 0, 1, 0);
}
