#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <system_error>

// A finished picture as an editor holds it.
struct Document {
    uint32_t width = 0;
    uint32_t height = 0;
    std::function<void(uint32_t row, uint16_t* samples)> readRow;  // gives red, green and blue of each pixel
    std::span<const uint8_t> profile;                              // ICC profile of the colours; may be empty
    std::span<const uint8_t> exif;  // EXIF block from its TIFF header on; may be empty, and is not trusted
};

// Writes it as a 16-bit TIFF, whole or not at all, and answers its path. Nothing is replaced: where photo.tif is taken
// it becomes photo-2.tif. Throws std::runtime_error with a sentence when it cannot.
std::string SaveDocument(const Document& document, const std::string& path);

// The system's reason in words for everybody.
std::string WhyNotWritten(const std::error_code& error);
