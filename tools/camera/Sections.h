#pragma once

#include <array>

#include "tools/camera/Container.h"

// One colour of the sensor, row by row; samples have 14 bits.
struct SensorPlane {
    int columns = 0, rows = 0;
    std::vector<uint16_t> samples;
};
// Red, green, blue.
using RawFrame = std::array<SensorPlane, 3>;

// The sections of a raw file. Numbers are in the byte order of the container, or of the preview's EXIF block for the
// preview and the saved adjustments.

// `columns` and `rows` are those of the picture as the section states them. Samples without a neighbour to be predicted
// from are predicted from `initial`.
FileSection RawImageSection(const RawFrame& frame, uint32_t dataFormat, uint32_t columns, uint32_t rows,
                            uint16_t initial, std::endian order);

// How calibration data is hidden: 5 codes the differences of its bytes, 4 those of 12-bit values, anything else
// scrambles it.
FileSection CalibrationSection(std::span<const uint8_t> data, uint32_t coding, std::endian order);

// The maker's name, the facts of the capture (EXIF), and the maker's own facts.
FileSection PreviewSection(std::vector<FileTag> captureFacts, const std::vector<FileTag>& makerNote, std::endian order);

// Three directories of adjustments; the first is the one in use.
FileSection AdjustmentsSection(const std::array<std::vector<FileTag>, 3>& directories, std::endian order);

// Named texts, by which containers before version 4.0 describe the capture.
FileSection PropertySection(const std::vector<std::pair<std::string, std::string>>& properties, std::endian order);
