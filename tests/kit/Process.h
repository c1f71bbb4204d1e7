#pragma once

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <iterator>

// What the running program holds, to find out whether it grows.

inline size_t ThreadCount() {
    auto threads = std::filesystem::directory_iterator("/proc/self/task");
    return static_cast<size_t>(std::distance(begin(threads), end(threads)));
}

// 0 under the address sanitizer, which keeps freed memory for a while.
inline size_t ResidentBytes() {
#ifdef __SANITIZE_ADDRESS__
    return 0;
#else
    size_t total, resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return resident * 4096;
#endif
}
