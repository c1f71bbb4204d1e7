#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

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
    std::span<const uint32_t> masks = {};  // by record: values from 1 that replace a larger neighbour mask

    FPoint Place(const FBadPixelZt7& defect) const {
        return {defect.col - readout.colShift, defect.row - readout.rowShift};
    }
    FPoint Place(const FBadPixelLumaZt7& defect) const {
        return {defect.col - 2 * readout.colShift, defect.row - 2 * readout.rowShift};
    }
    uint32_t Mask(size_t index, uint32_t listed) const {
        return index < masks.size() && masks[index] != 0 && masks[index] < listed ? masks[index] : listed;
    }
};

// Calls `mark(defect, x, y)` for all that have neighbours in the blue plane.
template <class Mark>
void MarkDefects(const FPixmap& plane, std::span<const FBadPixelLumaZt7> defects, const DefectSelection& selection,
                 const Mark& mark) {
    for (const FBadPixelLumaZt7& defect : defects) {
        FPoint at = selection.Place(defect);
        if (at.GetX() >= 2 && at.GetX() < plane.GetCols() - 1 && at.GetY() >= 2 && at.GetY() < plane.GetRows() - 2)
            mark(defect, at.GetX(), at.GetY());
    }
}

// A bit for each pixel of a plane.
class DefectMap {
public:
    explicit DefectMap(const FPixmap& plane)
        : m_iCols(plane.GetCols()), m_aListed(static_cast<size_t>(m_iCols) * static_cast<size_t>(plane.GetRows())) {}
    void Set(int x, int y) { m_aListed[Index(x, y)] = true; }
    bool At(int x, int y) const { return m_aListed[Index(x, y)]; }

private:
    size_t Index(int x, int y) const {
        return static_cast<size_t>(y) * static_cast<size_t>(m_iCols) + static_cast<size_t>(x);
    }

    int m_iCols;
    std::vector<bool> m_aListed;
};

}  // namespace FPixelProc2
