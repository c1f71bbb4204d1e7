#pragma once

#include <string>

// The folder in which one engine library keeps its spill files. It lies in a place that others may share, carries the
// number of its process, and is locked while it is in use: so what an ended process left behind can be told from what
// a living one still needs.
class FMemBridgeFolder {
public:
    FMemBridgeFolder() = default;
    ~FMemBridgeFolder() { Remove(); }
    FMemBridgeFolder(FMemBridgeFolder const&) = delete;
    FMemBridgeFolder& operator=(FMemBridgeFolder const&) = delete;

    bool Make(std::string const& location);  // unless it is there
    std::string const& GetPath() const { return m_sPath; }
    void Remove();  // and the spill files in it

    // Removes the folders that nobody uses any more. False when `location` cannot be read.
    static bool Sweep(std::string const& location);

private:
    std::string m_sPath;
    int m_iLock = -1;  // open folder
};
