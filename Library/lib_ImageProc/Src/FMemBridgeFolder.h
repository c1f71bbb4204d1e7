#pragma once

#include <string>

// The folder in which one engine library keeps its spill files. It lies in a place that others may share, carries the
// number of its process, and is locked while it is in use: so what an ended process left behind can be told from what
// a living one still needs.
class FMemBridgeFolder {
public:
    FMemBridgeFolder() = default;
    ~FMemBridgeFolder() { Remove(); }
    FMemBridgeFolder(const FMemBridgeFolder&) = delete;
    FMemBridgeFolder& operator=(const FMemBridgeFolder&) = delete;

    bool Make(const std::string& location);  // unless it is there
    const std::string& GetPath() const { return m_sPath; }
    void Remove();  // and the spill files in it

    // Removes the folders that nobody uses any more. False when `location` cannot be read.
    static bool Sweep(const std::string& location);

private:
    std::string m_sPath;
    int m_iLock = -1;  // open folder
};
