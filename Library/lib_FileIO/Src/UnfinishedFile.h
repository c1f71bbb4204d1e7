#pragma once

#include <string>
#include <system_error>

#include "Library/lib_FileIO/Src/InUseLock.h"

// A file that gets its name when it is whole. Until then it lies in the same folder under a name that nobody else has.
// What killed processes left of such files goes when the next one is made there.
class UnfinishedFile {
public:
    explicit UnfinishedFile(const std::string& folder);  // an empty one is the current folder
    ~UnfinishedFile();                                   // without a name it is removed

    const std::string& Path() const { return m_sPath; }  // empty when no file can be made

    // Both wait until the name is on the disk. Whoever wrote the file has waited for that (WaitForDisk.h).
    std::error_code MoveTo(const std::string& path);   // std::errc::file_exists when something has that name
    std::error_code Replace(const std::string& path);  // a file of that name, if there is one, in a single step

private:
    std::error_code HasMovedTo(const std::string& path);

    std::string m_sPath;
    InUseLock m_Lock;
};
