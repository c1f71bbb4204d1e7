#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "VRF_ReadLib/cross/UnManagedDll.h"
#include "interface/EngineInterface.h"

// One loaded engine and what it offers.
struct ClassDllCapabilityData {
    tagDllCapabilityData capability;
    UnManagedDll library;
};

// Finds the engines beside the plug-in and chooses one for a file. All managers of the process share the engines; the
// last one finalises and unloads them, or the program when it exits.
class VersionCheckManager {
public:
    // Loads every library of the folder "Sensor" below the plug-in's folder, which ends in "/", by file name. Engines
    // keep their disk files in the temporary folder, which is made if need be; files left in it are deleted, but not
    // where all programs keep theirs, and folders stay. `status`: 0, 3 when there is no library or the last one does
    // not load, or the last one's refusal.
    VersionCheckManager(const std::string& temporaryFolder, const std::string& pluginFolder, int& status);

    // Null when no engine serves such a file. The engine lives as long as this manager.
    const ClassDllCapabilityData* selectDllCapabilityDataSub(uint32_t fileVersion, uint64_t processVersion) const;

private:
    struct Engines;
    std::shared_ptr<const Engines> m_engines;
};

// Whether an engine of process version `engine` serves files of a container version and a process version.
bool ServesFile(uint64_t engine, uint32_t fileVersion, uint64_t processVersion);
