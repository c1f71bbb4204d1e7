#pragma once

#include <array>
#include <string>

#include "tools/camera/ByteWriter.h"

// Writes the container of a raw file around sections that the caller brings, whole or odd ones.

// One numbered value of a TIFF-like directory. Each element of `values` is a number of the type: 1 and 7 bytes, 2 the
// characters of a text with its NUL, 3 and 8 16-bit numbers, 4 and 9 32-bit numbers, 5 and 10 numerators and
// denominators in turn.
struct FileTag {
    uint16_t id;
    uint16_t type;
    std::vector<int64_t> values;
};
FileTag TextTag(uint16_t id, std::string_view text);

// The entries of a directory, a 32-bit word behind them, and the values that need more than the 4 bytes of an entry.
// Offsets count from `base`. Answers where the word stands.
size_t PutTags(ByteWriter& out, const std::vector<FileTag>& tags, size_t base, uint32_t word = 0);

struct ContainerHeader {
    uint32_t version = 0x40000;                             // 4.0; before it 2.1, 2.2, 2.3, 3.0 and 3.1
    std::endian byteOrder = std::endian::little;            // before 4.0 only this one
    std::array<uint16_t, 4> processVersion = {3, 1, 3, 0};  // since 4.0
    std::string uniqueId = "SYNTHETIC-000001";              // up to 16 characters
    uint32_t markBits = 0;                                  // 2: monochrome
    uint32_t width = 0, height = 0;
    uint32_t rotation = 0;
    // What the camera had been set to: since 4.0, and before.
    std::vector<FileTag> captureSettings;
    std::string whiteBalance = "Auto", colorMode = "Standard";  // up to 32 characters; the second since 2.3
    std::vector<std::pair<uint8_t, float>> numberedSettings;    // up to 32, since 3.0 up to 64
};

struct FileSection {
    std::string kind;  // 4 characters: "IMAG", "IMA2", "CAMF", "KPXA", ...
    std::vector<uint8_t> bytes;
};

std::vector<uint8_t> WriteContainer(const ContainerHeader& header, const std::vector<FileSection>& sections);

// Where the first section of a kind starts in a little-endian file, for tests that bend its bytes; 0 without one.
size_t FindSection(std::span<const uint8_t> file, std::string_view kind);
