#pragma once

#include <string>

#include "Library/lib_FileIO/Src/InUseLock.h"

// The folder in which one engine library keeps its spill files. It lies in a place that others may share and carries
// the number of its process.
class FMemBridgeFolder {
public:
    ~FMemBridgeFolder() { Remove(); }

    bool Make(const std::string& location);  // unless it is there
    const std::string& GetPath() const { return m_sPath; }
    void Remove();  // and the spill files in it

    // Removes the folders that nobody uses any more. False when `location` cannot be read.
    static bool Sweep(const std::string& location);

private:
    std::string m_sPath;
    InUseLock m_Lock;
};
