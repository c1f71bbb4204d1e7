#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <vector>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/GainTables.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace FPixelProc2 {

// The row of a table that belongs to a row of the picture; the last ones of both fall together.
template <class T>
T TableRow(uint32_t tableRows, int row, int rows) {
    T height = static_cast<T>(row) / static_cast<T>(rows - 1);
    return Limit(height, T{0}, T{1}) * static_cast<T>(tableRows - 1);
}

// The gains of a table, numbers or colours, between two of its rows; beyond the table those of its edge.
template <class Gain>
void InterpolateGainRow(const F2DTable<const Gain>& table, double row, std::vector<Gain>& line) {
    row = Limit(row, 0.0, table.GetRows() - 1.0);
    const double above = std::floor(row);
    const auto rest = static_cast<float>(row - above);
    const Gain* a = table.GetRowPtr(static_cast<uint32_t>(above));
    const Gain* b = table.GetRowPtr(static_cast<uint32_t>(std::ceil(row)));
    line.resize(table.GetCols());
    for (size_t i = 0; i < line.size(); ++i) line[i] = a[i] + (b[i] - a[i]) * rest;
}

// Goes along such a line from left to right. Its points lie `spacing` apart; at each the gain starts anew. In between
// it rises by the slope to the next point from one asked position to the next, however far apart they are. Positions
// count in T and gains in Gain, which may be whole numbers.
template <class T, class Gain = T>
class GainWalk {
public:
    GainWalk(const std::vector<float>& line, T spacing, int point = 0) : m_Spacing(spacing) {
        m_pPoint = line.data() + point;
        m_pLast = line.data() + line.size() - 1;
        m_Next = static_cast<T>(point + 1) * spacing;
        StartAtPoint();
    }
    // Starts at a position inside the line, which spans so many pixels.
    static GainWalk From(const std::vector<float>& line, int span, int position) {
        auto points = static_cast<int>(line.size());
        T spacing = static_cast<T>(span) / static_cast<T>(std::max(points - 1, 1));
        double before = std::ceil(points * (static_cast<double>(position) / span)) - 1;
        int point = static_cast<int>(Limit(before, 0.0, std::max(points - 2.0, 0.0)));
        GainWalk walk(line, spacing, point);
        walk.m_Gain += walk.m_Slope * static_cast<Gain>(position - static_cast<int>(static_cast<T>(point) * spacing));
        return walk;
    }

    Gain operator()(int position) {
        if (static_cast<T>(position) >= m_Next) {
            ++m_pPoint;
            m_Next += m_Spacing;
            StartAtPoint();
        }
        Gain gain = m_Gain;
        m_Gain += m_Slope;
        return gain;
    }

private:
    void StartAtPoint() {
        m_Gain = static_cast<Gain>(*m_pPoint);
        m_Slope = m_pPoint < m_pLast ? static_cast<Gain>((m_pPoint[1] - m_pPoint[0]) / m_Spacing) : 0;
        if (m_pPoint + 1 >= m_pLast) m_Next = std::numeric_limits<T>::infinity();  // what follows goes on like that
    }

    const float* m_pPoint;
    const float* m_pLast;
    T m_Spacing;
    T m_Next;
    Gain m_Gain;
    Gain m_Slope;
};

}  // namespace FPixelProc2
