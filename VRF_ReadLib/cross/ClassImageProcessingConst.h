#pragma once

#include <cstdint>

// What the reader of the container and the develop driver both know.
struct ClassImageProcessingConst {
    static constexpr uint64_t NoProcessVersion = ~uint64_t{0};
    static constexpr uint32_t BitmapHeaderSize = 54;
};

// The first of the four parts of a process version.
constexpr uint32_t MajorVersion(uint64_t processVersion) { return processVersion >> 48; }
