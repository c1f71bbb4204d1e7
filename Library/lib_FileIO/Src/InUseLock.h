#pragma once

#include <functional>
#include <string>

// Files and folders that are there for one process only. Their names have forms that nobody else gives, such as
// "vrf-#-#.unfinished", where each # stands for a number. Each is locked while it is needed: so what an ended process
// left behind can be told from what a living one still uses.
class InUseLock {
public:
    using MakePath = bool (*)(const std::string& path);  // false, and errno, when it is not made

    InUseLock() = default;
    ~InUseLock() { Release(); }
    InUseLock(const InUseLock&) = delete;
    InUseLock& operator=(const InUseLock&) = delete;

    // Makes something new and locks it. The first number of its name is that of the process. Answers its path; an empty
    // one, and nothing stays, when it cannot be made or opened. Some file systems have no locks: there nothing is
    // swept.
    std::string Make(const std::string& folder, const char* form, MakePath make);
    void Release();

private:
    int m_iFile = -1;
};

bool MakeEmptyFile(const std::string& path);
bool MakeOwnFolder(const std::string& path);  // closed to other users

using UsePath = std::function<void(const std::string& path)>;

// Calls `use` with everything in the folder whose name has the form. False when the folder cannot be read.
bool ForEntries(const std::string& folder, const char* form, const UsePath& use);
// Calls `remove` with those among it that nobody uses any more.
bool SweepUnused(const std::string& folder, const char* form, const UsePath& remove);
