#pragma once

#include <algorithm>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"

// For filters that look at a few rows around a pixel and make what they need of them on their way down.

// A row of numbers in planes. So many columns as the margin has may be read and written beyond either end.
class PlanarRow {
public:
    PlanarRow(int planes, int cols, int margin)
        : m_iMargin(margin), m_llLine(cols + 2 * margin + 8), m_afSamples(static_cast<size_t>(planes * m_llLine)) {}

    float* Plane(int plane) { return &m_afSamples[static_cast<size_t>(plane * m_llLine + m_iMargin)]; }  // column 0
    const float* Plane(int plane) const { return const_cast<PlanarRow*>(this)->Plane(plane); }

    // Eight pixels whose colours begin at a plane.
    Color8 At(int plane, int x) const {
        const float* from = Plane(plane) + x;
        return {LoadFloat8(from), LoadFloat8(from + m_llLine), LoadFloat8(from + 2 * m_llLine)};
    }
    void Set(int plane, int x, const Color8& c) {
        float* to = Plane(plane) + x;
        StoreFloat8(to, c.r);
        StoreFloat8(to + m_llLine, c.g);
        StoreFloat8(to + 2 * m_llLine, c.b);
    }

private:
    int m_iMargin;
    int64_t m_llLine;
    std::vector<float> m_afSamples;
};

// Keeps the last rows that were made, as many as a window of this radius needs, so that each is made once.
class RowRing {
public:
    RowRing(int planes, int cols, int radius = 1)
        : m_aRows(static_cast<size_t>(2 * radius + 1), {-1, PlanarRow(planes, cols, std::max(radius, 8))}) {}

    // Row `y`, from 0; `make(row, y)` fills it if it isn't there.
    template <class Make>
    const PlanarRow& Get(int y, const Make& make) {
        auto& [inRing, row] = m_aRows[static_cast<size_t>(y) % m_aRows.size()];
        if (inRing != y) make(row, y);
        inRing = y;
        return row;
    }

private:
    std::vector<std::pair<int, PlanarRow>> m_aRows;
};
