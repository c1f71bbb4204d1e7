#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

// One field of a TIFF directory, its numbers in the order of this machine.
struct ExifField {
    uint16_t tag;
    uint16_t type;  // as TIFF counts them
    uint32_t count;
    std::string data;
};

// Hands out the fields of the main directory or of the EXIF directory. What leads out of the block is left out.
enum class ExifDirectory { Main, Exif };
void ForEachField(std::span<const uint8_t> block, ExifDirectory directory,
                  const std::function<void(const ExifField&)>& take);
