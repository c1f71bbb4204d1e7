#include <filesystem>
#include <fstream>

#include "fuzz/FuzzTarget.h"

// The entries that libFuzzer calls. Its first argument is the folder with what it found so far; the seeds join it.

extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments) {
    const std::filesystem::path folder = *count > 1 ? (*arguments)[1] : "";
    if (!std::filesystem::is_directory(folder)) return 0;
    int number = 0;
    for (const std::vector<uint8_t>& seed : Seeds()) {
        std::ofstream(folder / ("seed" + std::to_string(++number)), std::ios::binary)
            .write(reinterpret_cast<const char*>(seed.data()), static_cast<std::streamsize>(seed.size()));
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    RunCase({data, size});
    return 0;
}
