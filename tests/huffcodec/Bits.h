#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// Bytes from a text of zeros and ones, in which spaces are free. Zeros fill the last byte.
inline std::vector<uint8_t> Bits(std::string_view text) {
    std::vector<uint8_t> bytes;
    int count = 0;
    for (char bit : text) {
        if (bit == ' ') continue;
        if (count % 8 == 0) bytes.push_back(0);
        if (bit == '1') bytes.back() |= 0x80 >> count % 8;
        ++count;
    }
    return bytes;
}
