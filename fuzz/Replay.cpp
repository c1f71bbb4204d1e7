#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "fuzz/FuzzTarget.h"

// Runs the seeds and all files of a folder, which may be missing. What fails does so loudly, below its name.

namespace fs = std::filesystem;

int main(int, char** arguments) {
    for (const std::vector<uint8_t>& seed : Seeds()) RunCase(seed);
    if (!fs::exists(arguments[1])) return 0;
    for (const fs::directory_entry& entry : fs::directory_iterator(arguments[1])) {
        std::fprintf(stderr, "%s\n", entry.path().c_str());
        std::ifstream file(entry.path(), std::ios::binary);
        RunCase(std::vector<uint8_t>(std::istreambuf_iterator<char>(file), {}));
    }
}
