#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

namespace FPixelProc2 {

// Looks at tables and grids that others own, most often inside the calibration data.

template <class T, class Color>
class FLUTTemplate {
public:
    FLUTTemplate(T* data, uint32_t size) : m_pData(data), m_uiMask(size - 1), m_uiSize(size) {}
    // The index wraps at the size, so that signed values may be looked up as they are. Where that is no power of two,
    // it wraps at the next one, and indexes beyond the end read the last entry.
    const T& operator[](uint32_t index) const {
        return m_pData[std::min(index & (std::bit_ceil(m_uiSize) - 1), m_uiMask)];
    }
    T* GetData() const { return m_pData; }
    uint32_t GetSize() const { return m_uiSize; }
    uint32_t GetMask() const { return m_uiMask; }  // the largest index

private:
    T* m_pData;
    uint32_t m_uiMask;
    uint32_t m_uiSize;
};

// Three channels of one size. Indexes beyond the end read the last entry.
template <class T, class Color>
class FCLUTTemplate {
public:
    FCLUTTemplate(T* red, T* green, T* blue, uint32_t size)
        : m_apData{red, green, blue}, m_uiSize(std::max(size, 1u)), m_uiMask(m_uiSize - 1) {}
    Color operator[](uint32_t index) const {
        uint32_t i = std::min(index, m_uiMask);
        return Color{m_apData[0][i], m_apData[1][i], m_apData[2][i]};
    }
    T* GetChannel(int channel) const { return m_apData[channel]; }
    uint32_t GetSize() const { return m_uiSize; }
    uint32_t GetMask() const { return m_uiMask; }  // the largest index

private:
    T* m_apData[3];
    uint32_t m_uiSize;
    uint32_t m_uiMask;
};

template <class T>
class F2DTable {
public:
    F2DTable(T* data, uint32_t cols, uint32_t rows) : m_pData(data), m_uiCols(cols), m_uiRows(rows) {}
    uint32_t GetCols() const { return m_uiCols; }
    uint32_t GetRows() const { return m_uiRows; }
    T* GetRowPtr(uint32_t row) const { return m_pData + static_cast<uint64_t>(row) * m_uiCols; }

private:
    T* m_pData;
    uint32_t m_uiCols;
    uint32_t m_uiRows;
};

// A grid of gains that somebody made: owns its numbers, row by row, and is read through the view.
class FGainGrid {
public:
    FGainGrid(uint32_t cols, uint32_t rows) : m_aValues(uint64_t{cols} * rows), m_uiCols(cols), m_uiRows(rows) {}
    uint32_t GetCols() const { return m_uiCols; }
    uint32_t GetRows() const { return m_uiRows; }
    float* GetRowPtr(uint32_t row) { return m_aValues.data() + uint64_t{row} * m_uiCols; }
    operator F2DTable<const float>() const { return {m_aValues.data(), m_uiCols, m_uiRows}; }

private:
    std::vector<float> m_aValues;
    uint32_t m_uiCols;
    uint32_t m_uiRows;
};

}  // namespace FPixelProc2
