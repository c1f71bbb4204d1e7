/*
 * Cuts a picture into bordered tiles in the caller's buffer and puts it together again. Filling
 * copies the inner part of each tile first and then the borders, because these are taken from the
 * inner parts of neighbours. Writing back runs from the last tile to the first, so that a tile can
 * fade into pixels which its right and lower neighbours have already put into the target. Access
 * to the storage goes through Tile(), which works out a tile's place from its number, counted row
 * by row.
 */
#include "Library/lib_PixelProc2/Src/Pixmaps/Earlier/FTiledPixmapFlt32RGB.h"

#include <algorithm>

#include "Library/lib_Util/Src/FException.h"

// The sizes are computed from members, so the order of declaration in the class matters: counts
// and overlaps, then inner sizes, then tile sizes. Neither count may be 0. For example, 103
// columns in 4 tiles with an overlap of 4 give 25 inner columns and a tile width of 33, with 3
// columns left over.
FTiledPixmapFlt32RGB::FTiledPixmapFlt32RGB(void* tileBuffer, int cols, int rows, unsigned int tilesAcross,
                                           unsigned int tilesDown, unsigned int overlapX, unsigned int overlapY)
    : m_tileBuffer(static_cast<unsigned char*>(tileBuffer)),
      m_tilesAcross(tilesAcross),
      m_tilesDown(tilesDown),
      m_overlapX(overlapX),
      m_overlapY(overlapY),
      m_innerCols(cols / m_tilesAcross),
      m_innerRows(rows / m_tilesDown),
      m_tileWidth(m_innerCols + 2 * m_overlapX),
      m_tileHeight(m_innerRows + 2 * m_overlapY) {}

FPixmapTemplate<FPixelClassFlt32RGB> FTiledPixmapFlt32RGB::Tile(int tile) const {
    // Multiplied as size_t, so that the byte offsets of large tiles do not overflow an int.
    size_t bytes = sizeof(FPixelClassFlt32RGB) * static_cast<size_t>(m_tileWidth) * static_cast<size_t>(m_tileHeight);
    return {m_tileBuffer + static_cast<size_t>(tile) * bytes, m_tileWidth, m_tileHeight};
}

void FTiledPixmapFlt32RGB::InitializeTilesFromPixMap(FPixmap* source) {
    // The casts rely on the pixel type naming the actual class of the map.
    switch (source->GetPixelType()) {
        case FPixmap::Flt32RGB:
            return InitializeFromPixMap(static_cast<FPixmapTemplate<FPixelClassFlt32RGB>*>(source));
        case FPixmap::SRGB48:
            return InitializeFromPixMap(static_cast<FPixmapTemplate<FPixelClass48SRGB>*>(source));
        default:
            throw FException("Unsupported source pixel type in InitializeTilesFromPixMap");
    }
}

void FTiledPixmapFlt32RGB::InitializeFromPixMap(FPixmapTemplate<FPixelClassFlt32RGB>* source) { Fill(*source); }
void FTiledPixmapFlt32RGB::InitializeFromPixMap(FPixmapTemplate<FPixelClass48SRGB>* source) { Fill(*source); }

// Channel values are taken over as they are, without scaling. The borders wait until the loops are
// done, since they read tiles further right and below.
template <class Pixel>
void FTiledPixmapFlt32RGB::Fill(const FPixmapTemplate<Pixel>& source) {
    for (int tileY = 0; tileY < m_tilesDown; ++tileY)
        for (int tileX = 0; tileX < m_tilesAcross; ++tileX) {
            auto tile = Tile(tileY * m_tilesAcross + tileX);
            for (int y = 0; y < m_innerRows; ++y) {
                const Pixel* from = source.PixelAt(tileX * m_innerCols, tileY * m_innerRows + y);
                std::transform(from, from + m_innerCols, tile.PixelAt(m_overlapX, m_overlapY + y),
                               [](const Pixel& p) { return FColorFloat32(p.r, p.g, p.b); });
            }
        }
    ExpandTiles();
}

// The order of the tiles does not matter here: what is read from a neighbour is its inner part,
// which this pass leaves alone.
void FTiledPixmapFlt32RGB::ExpandTiles() {
    for (int tileY = 0; tileY < m_tilesDown; ++tileY)
        for (int tileX = 0; tileX < m_tilesAcross; ++tileX)
            for (int sideY : {0, -1, 1})  // left and right first: corners at the edge of the picture repeat them
                for (int sideX : {-1, 0, 1})
                    if (sideX || sideY) FillBorder(tileX, tileY, sideX, sideY);
}

// Fills the part of a tile's border that lies towards (sideX, sideY).
void FTiledPixmapFlt32RGB::FillBorder(int tileX, int tileY, int sideX, int sideY) {
    struct Span {
        int target, neighbour, own, length;  // where it lies, what the neighbour has for it, what repeats without one
    };
    // With 25 inner pixels and an overlap of 4, the left border is 0 to 3 and comes from the
    // neighbour's 25 to 28, its last inner pixels. The right border is 29 to 32 and comes from the
    // neighbour's 4 to 7. Side 0 covers the inner part itself, 4 to 28.
    auto span = [](int side, int inner, int overlap) -> Span {
        if (side < 0) return {0, inner, overlap + 1, overlap};
        if (side > 0) return {overlap + inner, overlap, overlap + inner - 1, overlap};
        return {overlap, overlap, overlap, inner};
    };
    Span x = span(sideX, m_innerCols, m_overlapX);
    Span y = span(sideY, m_innerRows, m_overlapY);
    int tile = tileY * m_tilesAcross + tileX;
    int nextX = tileX + sideX, nextY = tileY + sideY;
    FPoint target(x.target, y.target);
    // A corner needs the diagonal neighbour. Without it the corner is filled by rows, from a side
    // border of the same tile that has to be complete by then; columns are repeated just for the
    // left and right sides.
    if (nextX >= 0 && nextX < m_tilesAcross && nextY >= 0 && nextY < m_tilesDown)
        CopyPixels(tile, nextY * m_tilesAcross + nextX, target,
                   FRect(x.neighbour, y.neighbour, x.neighbour + x.length, y.neighbour + y.length));
    else if (sideY)
        DuplicateRow(tile, target, y.length, FPoint(x.target, y.own), x.length);
    else
        DuplicateColumn(tile, target, x.length, FPoint(x.own, y.target), y.length);
}

// The two areas must not overlap, as std::copy_n runs forwards; FillBorder passes two different
// tiles.
void FTiledPixmapFlt32RGB::CopyPixels(unsigned int targetTile, unsigned int sourceTile, const FPoint& target,
                                      const FRect& source) {
    auto to = Tile(targetTile), from = Tile(sourceTile);
    for (int y = 0; y < source.GetRows(); ++y)
        std::copy_n(from.PixelAt(source.GetLeft(), source.GetTop() + y), source.GetCols(),
                    to.PixelAt(target.GetX(), target.GetY() + y));
}

// The source row has to lie outside the rows being filled.
void FTiledPixmapFlt32RGB::DuplicateRow(unsigned int tile, const FPoint& target, unsigned int count,
                                        const FPoint& source, unsigned int width) {
    auto map = Tile(tile);
    for (unsigned int y = 0; y < count; ++y)
        std::copy_n(map.PixelAt(source.GetX(), source.GetY()), width, map.PixelAt(target.GetX(), target.GetY() + y));
}

// Spreads one pixel of each row sideways over `count` pixels.
void FTiledPixmapFlt32RGB::DuplicateColumn(unsigned int tile, const FPoint& target, unsigned int count,
                                           const FPoint& source, unsigned int rows) {
    auto map = Tile(tile);
    for (unsigned int y = 0; y < rows; ++y)
        std::fill_n(map.PixelAt(target.GetX(), target.GetY() + y), count,
                    *map.PixelAt(source.GetX(), source.GetY() + y));
}

void FTiledPixmapFlt32RGB::ConvertToPixMap(FPixmapTemplate<FPixelClassFlt32RGB>* target) const {
    ConvertToPixMapWithBlend(target, 0);
}

void FTiledPixmapFlt32RGB::ConvertToPixMapWithBlend(FPixmapTemplate<FPixelClassFlt32RGB>* target,
                                                    unsigned int blend) const {
    // From the last tile to the first: what a tile fades into, right of it and below, is already there.
    for (int tileY = m_tilesDown; tileY-- > 0;)
        for (int tileX = m_tilesAcross; tileX-- > 0;) WriteBack(*target, tileX, tileY, blend);
}

void FTiledPixmapFlt32RGB::WriteBack(const FPixmapTemplate<FPixelClassFlt32RGB>& target, int tileX, int tileY,
                                     int blend) const {
    auto tile = Tile(tileY * m_tilesAcross + tileX);
    // Takes a position in the tile, border included, to the picture. With 25 inner columns and an
    // overlap of 4, x = 4 in the second tile is column 25, and x = 2 is column 23, inside the
    // first tile's area.
    auto targetAt = [&](int x, int y) {
        return target.PixelAt(tileX * m_innerCols + x - m_overlapX, tileY * m_innerRows + y - m_overlapY);
    };
    // The weight is the share of the tile's own pixel; 0 keeps what the target has.
    auto fade = [](FPixelClassFlt32RGB& to, const FPixelClassFlt32RGB& from, double weight) {
        auto mix = [weight](float old, float fresh) {
            return static_cast<float>(old * (1 - weight)) + static_cast<float>(fresh * weight);
        };
        to = FColorFloat32(mix(to.r, from.r), mix(to.g, from.g), mix(to.b, from.b));
    };
    // With a blend of 0 both fades are off and the step goes unused.
    const double step = 1.0 / (2 * blend);
    const bool fadeRight = blend > 0 && tileX < m_tilesAcross - 1;
    const bool fadeDown = blend > 0 && tileY < m_tilesDown - 1;
    // Towards a tile on the left or above, the copy starts `blend` pixels early. That puts this
    // tile's pixels on the far side of the seam, where the other tile, written later, fades into
    // them.
    const int left = m_overlapX - (tileX > 0 ? blend : 0);
    const int top = m_overlapY - (tileY > 0 ? blend : 0);
    const int right = m_overlapX + m_innerCols - (fadeRight ? blend : 0);  // exclusive, as is `bottom`
    const int bottom = m_overlapY + m_innerRows - (fadeDown ? blend : 0);

    if (fadeDown) {
        // Runs upwards from the lower neighbour's pixels to this tile's. With 25 inner rows, an
        // overlap of 4 and a blend of 2, bottom is 27 and rows 30 to 26 get the weights 0, 0.25,
        // 0.5, 0.75 and 1.
        double weight = 0;
        for (int y = bottom - 1 + 2 * blend; y >= bottom - 1; --y, weight += step)
            for (int x = left; x < right - 1; ++x) fade(*targetAt(x, y), *tile.PixelAt(x, y), weight);
    }
    for (int y = top; y < bottom; ++y) {
        std::copy(tile.PixelAt(left, y), tile.PixelAt(right, y), targetAt(left, y));
        if (!fadeRight) continue;
        // The mirror case: right is 27 for the same numbers, and columns 27 to 31 get the weights
        // 1 down to 0. The last column read is `blend` past the inner part, which is why the blend
        // has to stay below overlapX.
        double weight = 1;
        for (int x = right; x <= right + 2 * blend; ++x, weight -= step)
            fade(*targetAt(x, y), *tile.PixelAt(x, y), weight);
    }
}
