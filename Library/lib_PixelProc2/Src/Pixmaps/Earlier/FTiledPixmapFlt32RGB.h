#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

// A float RGB picture as a grid of equal tiles. Each tile lies in one piece and has a border that repeats the pixels
// around it, so that a filter can work on it alone. The storage is the caller's: `tilesAcross` x `tilesDown` tiles,
// each of (cols / tilesAcross + 2 overlapX) x (rows / tilesDown + 2 overlapY) pixels. Columns and rows that the
// divisions leave over belong to no tile. The borders are at most as wide as a tile, which has at least 2 x 2 pixels.
class FTiledPixmapFlt32RGB {
public:
    FTiledPixmapFlt32RGB(void* tileBuffer, int cols, int rows, unsigned int tilesAcross, unsigned int tilesDown,
                         unsigned int overlapX, unsigned int overlapY);
    virtual ~FTiledPixmapFlt32RGB() = default;
    void SetTileBuffer(void* tileBuffer) { m_tileBuffer = static_cast<unsigned char*>(tileBuffer); }  // it has moved

    // Fill all tiles and their borders. The first takes either kind of map and throws FException for any other.
    void InitializeTilesFromPixMap(FPixmap* source);
    void InitializeFromPixMap(FPixmapTemplate<FPixelClassFlt32RGB>* source);
    void InitializeFromPixMap(FPixmapTemplate<FPixelClass48SRGB>* source);
    // Fills the borders from the neighbouring tiles, at the edge of the picture from the tile itself.
    void ExpandTiles();

    void ConvertToPixMap(FPixmapTemplate<FPixelClassFlt32RGB>* target) const;
    // The same with a linear cross-fade over `blend` pixels on either side of each seam; at most overlapY and below
    // overlapX.
    void ConvertToPixMapWithBlend(FPixmapTemplate<FPixelClassFlt32RGB>* target, unsigned int blend) const;

    // Copies inside the storage; positions count from the corner of a tile's border.
    void CopyPixels(unsigned int targetTile, unsigned int sourceTile, const FPoint& target, const FRect& source);
    void DuplicateRow(unsigned int tile, const FPoint& target, unsigned int count, const FPoint& source,
                      unsigned int width);
    void DuplicateColumn(unsigned int tile, const FPoint& target, unsigned int count, const FPoint& source,
                         unsigned int rows);

private:
    template <class Pixel>
    void Fill(const FPixmapTemplate<Pixel>& source);
    void FillBorder(int tileX, int tileY, int sideX, int sideY);
    void WriteBack(const FPixmapTemplate<FPixelClassFlt32RGB>& target, int tileX, int tileY, int blend) const;
    FPixmapTemplate<FPixelClassFlt32RGB> Tile(int tile) const;

    unsigned char* m_tileBuffer;
    int m_tilesAcross;
    int m_tilesDown;
    int m_overlapX;
    int m_overlapY;
    int m_innerCols;  // of a tile, without its border
    int m_innerRows;
    int m_tileWidth;
    int m_tileHeight;
};
