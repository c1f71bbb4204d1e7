#pragma once

#include <cstdint>

namespace FPixelProc2 {

// One known defect pixel. `flags` of a chroma record: bits 0-7 usable neighbours, 8-11 class, 12-14 bad channels.
struct FBadPixelZt7 {
    uint16_t row;
    uint16_t col;
    uint16_t flags;

    uint32_t NeighbourMask() const { return flags & 0xFF; }  // bit 0 upper left, then row by row
    uint32_t DefectClass() const { return flags >> 8 & 0xF; }
    uint32_t ChannelCode() const { return flags >> 12 & 7; }  // bit 0 blue, 1 green, 2 red; 0 means all
};

// One known defect pixel of the full-resolution blue plane.
struct FBadPixelLumaZt7 {
    enum Kind : uint32_t { Ordinary = 0, NotDirectional = 1, DarkPair = 2, ListedOnly = 3 };

    uint16_t row;
    uint16_t col;
    uint16_t flags;

    uint32_t NeighbourMask() const { return flags & 0xFF; }
    uint32_t DefectClass() const { return flags >> 8 & 7; }
    Kind PixelKind() const { return static_cast<Kind>(flags >> 13 & 3); }
    uint32_t DarkPairOffset() const { return flags & 0x1FFF; }  // of a dark pair only
};

// One cluster of defects, as it lies in the calibration data: 8 bytes, then `count` pixel entries.
struct FBadPixelClusterZt7 {
    uint16_t shape;  // bits 0-6 width, 7-13 height, 14-15 class
    uint16_t row;    // of the anchor, from 1; bit 15 is ignored
    uint16_t col;    // of the anchor, from 1
    uint8_t count;
    uint8_t margin;

    uint32_t Width() const { return shape & 0x7F; }
    uint32_t Height() const { return shape >> 7 & 0x7F; }
    uint32_t Class() const { return shape >> 14; }
    uint32_t Bytes() const { return 8u + 2u * count; }
    // Row offset in bits 10-15, column offset in 4-9, bad channels in 0-3.
    const uint16_t* Pixels() const { return reinterpret_cast<const uint16_t*>(this + 1); }
};

// The same for the blue plane: anchors count from 0, an entry has the row offset in its high byte, the column offset in
// its low one.
struct FBadPixelClusterLumaZt7 : FBadPixelClusterZt7 {};
static_assert(sizeof(FBadPixelClusterZt7) == 8 && sizeof(FBadPixelClusterLumaZt7) == 8);

// The grid of special pixels on the chroma image.
struct SpecialPixInfo {
    uint32_t startX = 0;
    uint32_t startY = 0;
    int32_t stepX = 0;
    uint32_t stepY = 0;
    uint32_t countX = 0;
    uint32_t countY = 0;

    bool IsEmpty() const { return stepX <= 0 || stepY == 0; }  // a sensor without such pixels
    void Set(uint16_t x, uint16_t y, int16_t pitchX, uint16_t pitchY, uint32_t cols, uint32_t rows) {
        *this = {x, y, pitchX, pitchY, cols, rows};
    }
    void SetHPSize(uint32_t cols, uint32_t rows) {
        countX = cols;
        countY = rows;
    }
};

}  // namespace FPixelProc2
