#pragma once

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

// A folder of this test alone, removed with all it holds at the end of the scope.
class TempFolder {
public:
    TempFolder() : m_Path(std::filesystem::temp_directory_path() / "vrf_test_XXXXXX") {
        if (!mkdtemp(m_Path.data())) throw std::runtime_error("cannot make a temporary folder");
    }
    ~TempFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(m_Path, ignored);
    }
    TempFolder(const TempFolder&) = delete;

    const std::string& Path() const { return m_Path; }
    std::string Path(const std::string& name) const { return m_Path + "/" + name; }

private:
    std::string m_Path;
};
