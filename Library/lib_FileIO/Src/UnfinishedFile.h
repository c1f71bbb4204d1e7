#pragma once

#include <string>
#include <system_error>

// A file that gets its name when it is whole. Until then it has none, so that nothing is left of it however its process
// ends. Only for the moment in which it replaces another, and where a file system has no files without names, as
// network shares and memory cards, it has one that nobody else gives.
class UnfinishedFile {
public:
    explicit UnfinishedFile(const std::string& folder);  // an empty one is the current folder
    ~UnfinishedFile();                                   // unless it got its name, it is gone
    UnfinishedFile(const UnfinishedFile&) = delete;

    int Make();  // once; answers a descriptor for its writer, who closes it, or -1 and errno

    // Both wait until the name is on the disk. For what is in the file, its writer has waited (WaitForDisk.h).
    std::error_code MoveTo(const std::string& path);   // std::errc::file_exists when something has that name
    std::error_code Replace(const std::string& path);  // a file of that name, if there is one, in a single step

private:
    bool IsNameless() const { return m_sName.empty(); }
    bool Link(const std::string& path) const;
    std::error_code TakeName();
    std::error_code Rename(const std::string& path);

    std::string m_sFolder, m_sName;
    int m_iFile = -1;
};
