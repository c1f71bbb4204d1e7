#pragma once

#include <functional>
#include <string>

// Files and folders that are there for one process only, and whose names have a form of their own. Each is locked while
// it is needed: so what an ended process left behind can be told from what a living one still uses.
class InUseLock {
public:
    InUseLock() = default;
    ~InUseLock() { Release(); }
    InUseLock(const InUseLock&) = delete;
    InUseLock& operator=(const InUseLock&) = delete;

    // False when a sweep has come in between, or is about to. Some file systems have no locks: there nothing is swept.
    bool Take(const std::string& path);
    void Release();

private:
    int m_iFile = -1;
};

using UsePath = std::function<void(const std::string& path)>;

// Calls `use` with everything in the folder whose name fits the pattern. False when the folder cannot be read.
bool ForEntries(const std::string& folder, const char* pattern, const UsePath& use);
// Calls `remove` with those among it that nobody uses any more.
bool SweepUnused(const std::string& folder, const char* pattern, const UsePath& remove);
