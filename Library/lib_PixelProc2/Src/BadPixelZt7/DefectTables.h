#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"

// A defect table lists pixels row by row: a row, then pairs of column and flags up to a column 0. A row 0 ends it, or
// the end of its words. Row 0 and column 0 cannot be listed.

// Appends the listed pixels in the order of the table and answers how many they are.
uint32_t ConvertTabletoZt6Format(std::span<const uint16_t> table, std::vector<FPixelProc2::FBadPixelZt7>& records);
uint32_t ConvertTabletoZt6Format(std::span<const uint16_t> table, std::vector<FPixelProc2::FBadPixelLumaZt7>& records);

inline std::vector<FPixelProc2::FBadPixelZt7> CreateChromaBadpixelTable(std::span<const uint16_t> table) {
    std::vector<FPixelProc2::FBadPixelZt7> records;
    ConvertTabletoZt6Format(table, records);
    return records;
}

namespace FPixelProc2 {

// Which of the listed defects a pass repairs, and where they lie in the picture.
struct DefectSelection {
    uint32_t badness = 0;                  // the lowest class that counts
    Readout readout = {};                  // tables count in the full frame
    std::span<const uint32_t> masks = {};  // by record: values of 1 to 254 that replace a larger neighbour mask
};

}  // namespace FPixelProc2
