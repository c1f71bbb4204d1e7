#pragma once

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

// The plane as it is searched for its pattern: in lines of four rows. To search lines of four columns all of it is
// turned.
struct PatternView {
    static constexpr int kWidth = 4;
    using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;
    using Mask = FPixmapTemplate<FPixelClass8Mono>;

    Plane levels;    // the mean of the four rows, in levels at ISO 100
    Plane half;      // the plane at half size, which lacks its finest detail
    Mask structure;  // 1 where a line has detail of its own
    Mask flags;      // 1 where it belongs to the pattern
    Mask work;

    PatternView(Scratch& scratch, int cols, int rows)
        : levels(Carve<FPixelClassFlt32Mono>(scratch, cols, rows / kWidth)),
          half(Carve<FPixelClassFlt32Mono>(scratch, cols / 2, rows / 2)),
          structure(Carve<FPixelClass8Mono>(scratch, cols, rows / kWidth)),
          flags(Carve<FPixelClass8Mono>(scratch, cols, rows / kWidth)),
          work(Carve<FPixelClass8Mono>(scratch, cols, rows / kWidth)) {}

    template <class Pixel>
    static FPixmapTemplate<Pixel> Carve(Scratch& scratch, int cols, int rows) {
        return scratch.CarveMap<Pixel>(cols, rows, "BPatternCorrection(): No memory\n");
    }
};

// Marks the structure, from the levels and the plane at half size.
void FindStructure(const PatternView& view);

// Flags upright lines of the pattern: places between brighter and darker ones, in several lines alike. Needs the
// structure of both views. What columns show is compared with the lines around, what rows show is judged by itself.
enum class Search { Columns, Rows };
void FindPattern(const PatternView& view, const PatternView& turned, Search search);

inline bool HasMarks(const PatternView::Mask& map, int y) {
    return std::memchr(map.GetRowPtr(y), 1, static_cast<size_t>(map.GetCols()));
}

// The lines between whose middles a row lies. What is marked in both of them is marked in the row.
struct Neighbours {
    int before, after;

    Neighbours(int row, int lines)
        : before(std::clamp((row + 2) / PatternView::kWidth - 1, 0, lines - 1)),
          after(std::min((row + 2) / PatternView::kWidth, lines - 1)) {}
};

// Makes rows of the plane without its finest detail.
class SmoothRow {
public:
    SmoothRow(const PatternView::Plane& half, int cols)
        : m_Half(half), m_afSum(static_cast<size_t>(half.GetCols() + 2)), m_afRow(static_cast<size_t>(cols)) {}

    // Rows of the half-size plane from `first` on, added up by their weights and drawn out to full length.
    const std::vector<float>& Make(int first, std::initializer_list<float> weights);

private:
    const PatternView::Plane& m_Half;
    std::vector<float> m_afSum, m_afRow;
};
