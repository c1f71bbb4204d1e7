#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

struct PictureFile {
    int columns = 0;
    int rows = 0;
    std::vector<std::array<uint16_t, 3>> pixels;  // red, green and blue, 65535 is white
};

// Reads a PNG, JPEG, TIFF or binary portable pixmap (P6). Throws std::runtime_error with a sentence when it cannot.
PictureFile ReadPicture(const std::string& path);
