#pragma once

#include <functional>
#include <string>

// A folder that is there for one process only. Its name has a form that nobody else gives, such as
// "vrf-develop-#-#.unfinished", where each # stands for a number. It is locked while it is needed: so what an ended
// process left behind can be told from what a living one still uses.
class InUseLock {
public:
    InUseLock() = default;
    ~InUseLock() { Release(); }
    InUseLock(const InUseLock&) = delete;
    InUseLock& operator=(const InUseLock&) = delete;

    // Makes a folder in `place`, closed to other users, and locks it. The first number of its name is that of the
    // process. Answers its path; when it cannot be made or opened an empty one and errno, and nothing stays. Some file
    // systems have no locks: there nothing is swept.
    std::string Make(const std::string& place, const char* form);
    void Release();

private:
    int m_iFolder = -1;
};

using UsePath = std::function<void(const std::string& path)>;

// Calls `use` with everything in the folder whose name has the form. False when the folder cannot be read.
bool ForEntries(const std::string& folder, const char* form, const UsePath& use);
// Calls `remove` with those folders among it that nobody uses any more.
bool SweepUnused(const std::string& place, const char* form, const UsePath& remove);
