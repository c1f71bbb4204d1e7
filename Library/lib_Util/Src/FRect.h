/*
 * Gives sizes, points and rectangles as small value types, with free functions that turn one into
 * another or compare them. A rectangle stores its four edges and derives its width and height from
 * them. The setters for columns and rows therefore move the right or bottom edge, and OffsetRect
 * moves all four to keep the size.
 */
#pragma once

#include <algorithm>

// Integer geometry: plain values, nothing is checked or normalised.

// A size in pixels.
class FSize {
public:
    constexpr FSize() = default;
    constexpr FSize(int cols, int rows) : m_iCols(cols), m_iRows(rows) {}
    void Set(int cols, int rows) { *this = FSize(cols, rows); }
    void SetCols(int cols) { m_iCols = cols; }
    void SetRows(int rows) { m_iRows = rows; }
    int GetCols() const { return m_iCols; }
    int GetRows() const { return m_iRows; }
    bool operator==(const FSize&) const = default;

private:
    int m_iCols = 0;
    int m_iRows = 0;
};

// A picked position.
class FPoint {
public:
    constexpr FPoint() = default;
    constexpr FPoint(int x, int y) : m_iX(x), m_iY(y) {}
    void Set(int x, int y) { *this = FPoint(x, y); }
    void SetX(int x) { m_iX = x; }
    void SetY(int y) { m_iY = y; }
    int GetX() const { return m_iX; }
    int GetY() const { return m_iY; }
    bool operator==(const FPoint&) const = default;

private:
    int m_iX = 0;
    int m_iY = 0;
};

// A rectangle; right and bottom are exclusive.
class FRect {
public:
    constexpr FRect() = default;
    constexpr FRect(int left, int top, int right, int bottom)
        : m_iLeft(left), m_iTop(top), m_iRight(right), m_iBottom(bottom) {}
    void Empty() { *this = FRect(); }
    void Set(int left, int top, int right, int bottom) { *this = FRect(left, top, right, bottom); }
    void SetRect(int left, int top, int right, int bottom) { Set(left, top, right, bottom); }

    int GetLeft() const { return m_iLeft; }
    int GetTop() const { return m_iTop; }
    int GetRight() const { return m_iRight; }
    int GetBottom() const { return m_iBottom; }
    // Moves this edge alone, so the width changes with it: columns 10 to 50 with the left edge set
    // to 20 are 30 wide instead of 40.
    void SetLeft(int left) { m_iLeft = left; }
    void SetTop(int top) { m_iTop = top; }
    void SetRight(int right) { m_iRight = right; }
    void SetBottom(int bottom) { m_iBottom = bottom; }

    // The first and the last column and row inside.
    int GetX0() const { return m_iLeft; }
    int GetY0() const { return m_iTop; }
    // One less than the exclusive edge: a rectangle from 0 to 8 answers 7. An empty one from 0 to
    // 0 answers -1, which lies left of GetX0.
    int GetX1() const { return m_iRight - 1; }
    int GetY1() const { return m_iBottom - 1; }
    // Takes an inclusive column: 7 is stored as a right edge of 8, and GetX1 answers 7 again.
    void SetX1(int x) { m_iRight = x + 1; }
    void SetY1(int y) { m_iBottom = y + 1; }

    int GetCols() const { return m_iRight - m_iLeft; }
    int GetRows() const { return m_iBottom - m_iTop; }
    int GetDx() const { return GetCols(); }
    int GetDy() const { return GetRows(); }
    // Counts from the left edge, so that one has to be set first.
    void SetCols(int cols) { m_iRight = m_iLeft + cols; }
    void SetRows(int rows) { m_iBottom = m_iTop + rows; }
    void SetDx(int cols) { SetCols(cols); }
    void SetDy(int rows) { SetRows(rows); }

    void OffsetRect(int dx, int dy) { Set(m_iLeft + dx, m_iTop + dy, m_iRight + dx, m_iBottom + dy); }
    // Edges in reverse order count as empty as well, and Common depends on that.
    bool IsEmpty() const { return m_iRight <= m_iLeft || m_iBottom <= m_iTop; }
    bool operator==(const FRect&) const = default;

private:
    int m_iLeft = 0;
    int m_iTop = 0;
    int m_iRight = 0;
    int m_iBottom = 0;
};
static_assert(sizeof(FRect) == 16 && sizeof(FSize) == 8);  // both lie inside cache records

inline FSize SizeOf(const FRect& r) { return {r.GetCols(), r.GetRows()}; }
inline FRect Whole(const FSize& s) { return {0, 0, s.GetCols(), s.GetRows()}; }
// Of two rectangles, the part that both have; empty when there is none.
inline FRect Common(const FRect& a, const FRect& b) {
    // Takes the larger of the near edges and the smaller of the far ones. Columns 0 to 10 and 5 to
    // 20 share 5 to 10. Columns 0 to 10 and 20 to 30 give 20 to 10, which IsEmpty reports, while
    // GetCols answers -10.
    return {std::max(a.GetLeft(), b.GetLeft()), std::max(a.GetTop(), b.GetTop()), std::min(a.GetRight(), b.GetRight()),
            std::min(a.GetBottom(), b.GetBottom())};
}
inline FSize Swapped(const FSize& s) { return {s.GetRows(), s.GetCols()}; }
// With `turned` either way round will do.
inline bool FitsInto(const FSize& part, const FSize& room, bool turned) {
    // The recursion ends after one step because it passes false. A part of 30 x 40 fits into 50 x
    // 35 only when turned, as 40 x 30.
    return (part.GetCols() <= room.GetCols() && part.GetRows() <= room.GetRows()) ||
           (turned && FitsInto(Swapped(part), room, false));
}
