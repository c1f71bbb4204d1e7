#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "Library/lib_PixelProc2/Src/Color/FColor.h"

// A look at a picture in memory that somebody else owns: where it starts, its size, and the distance of its rows.
// Copying it copies the description only. Rows and pixels are not checked; callers keep inside.
class FPixmap {
public:
    enum Type : uint32_t {
        None = 0,
        Mono8 = 1,
        Mono12 = 2,
        Mono16 = 3,
        SMono16 = 4,
        Mono32 = 5,
        BGR24 = 6,
        RGB24 = 7,
        RGBL30 = 8,
        BGRL30 = 9,
        RGB30 = 10,
        ARGB32 = 11,
        ABGR32 = 12,
        BGRA32 = 13,
        RGBA32 = 14,
        RGB48 = 15,
        SRGB48 = 16,
        BGR48 = 17,
        Flt32RGB = 18,
        Flt32Mono = 19,
        RGBBBB32 = 21,
    };

    FPixmap(void* buffer, int cols, int rows, int bytesPerLine)
        : m_pBuffer(static_cast<unsigned char*>(buffer)), m_iCols(cols), m_iRows(rows), m_iBytesPerLine(bytesPerLine) {}
    virtual ~FPixmap() = default;
    virtual Type GetPixelType() const = 0;

    void* GetBuffer() const { return m_pBuffer; }
    int GetCols() const { return m_iCols; }
    int GetRows() const { return m_iRows; }
    int GetBytesPerLine() const { return m_iBytesPerLine; }
    void* GetRowPtr(int row) const { return m_pBuffer + static_cast<ptrdiff_t>(row) * m_iBytesPerLine; }
    uint64_t GetBytes() const { return static_cast<uint64_t>(m_iRows) * static_cast<uint64_t>(m_iBytesPerLine); }

protected:
    FPixmap(const FPixmap&) = default;
    FPixmap& operator=(const FPixmap&) = default;

private:
    unsigned char* m_pBuffer;
    int m_iCols;
    int m_iRows;
    int m_iBytesPerLine;
};
static_assert(sizeof(FPixmap) == 32);  // the header of a cached image

// The pixel classes: exactly the bytes of one pixel, in the order of their names.

template <class T, FPixmap::Type type>
struct FMonoPixel {
    using Sample = T;
    static constexpr FPixmap::Type Type() { return type; }
    T v;

    operator T() const { return v; }
    FMonoPixel& operator=(T value) {
        v = value;
        return *this;
    }
    void Set(T value) { v = value; }
};
using FPixelClass8Mono = FMonoPixel<uint8_t, FPixmap::Mono8>;
using FPixelClass12Mono = FMonoPixel<uint16_t, FPixmap::Mono12>;
using FPixelClass16Mono = FMonoPixel<uint16_t, FPixmap::Mono16>;
using FPixelClass16SMono = FMonoPixel<int16_t, FPixmap::SMono16>;
using FPixelClass32Mono = FMonoPixel<uint32_t, FPixmap::Mono32>;
using FPixelClassFlt32Mono = FMonoPixel<float, FPixmap::Flt32Mono>;

template <class T, FPixmap::Type type>
struct FRgbPixel {
    using Sample = T;
    static constexpr FPixmap::Type Type() { return type; }
    T r, g, b;
};

struct FPixelClass24RGB : FRgbPixel<uint8_t, FPixmap::RGB24> {
    FPixelClass24RGB& operator=(const FColorInt& c) {  // keeps the low 8 bits
        r = static_cast<uint8_t>(c.r), g = static_cast<uint8_t>(c.g), b = static_cast<uint8_t>(c.b);
        return *this;
    }
};
struct FPixelClass48RGB : FRgbPixel<uint16_t, FPixmap::RGB48> {
    FPixelClass48RGB& operator=(const FColorInt& c) {
        r = Clamp(c.r), g = Clamp(c.g), b = Clamp(c.b);
        return *this;
    }
    operator FColorInt() const { return {r, g, b}; }

private:
    static uint16_t Clamp(int value) { return static_cast<uint16_t>(std::clamp(value, 0, 65535)); }
};
struct FPixelClass48SRGB : FRgbPixel<int16_t, FPixmap::SRGB48> {
    operator FColorInt() const { return {r, g, b}; }
};
struct FPixelClassFlt32RGB : FRgbPixel<float, FPixmap::Flt32RGB> {
    FPixelClassFlt32RGB& operator=(const FColorFloat32& c) {
        r = c.r, g = c.g, b = c.b;
        return *this;
    }
    FPixelClassFlt32RGB& operator=(float all) {
        r = g = b = all;
        return *this;
    }
    operator FColorFloat32() const { return {r, g, b}; }
};

template <class T, FPixmap::Type type>
struct FBgrPixel {
    using Sample = T;
    static constexpr FPixmap::Type Type() { return type; }
    T b, g, r;
};
using FPixelClass24BGR = FBgrPixel<uint8_t, FPixmap::BGR24>;
using FPixelClass48BGR = FBgrPixel<uint16_t, FPixmap::BGR48>;

// Three 10-bit channels in one word; nothing here looks inside.
template <FPixmap::Type type>
struct FPackedPixel {
    static constexpr FPixmap::Type Type() { return type; }
    uint32_t v;
};
using FPixelClass30RGBL = FPackedPixel<FPixmap::RGBL30>;
using FPixelClass30BGRL = FPackedPixel<FPixmap::BGRL30>;
using FPixelClass30RGB = FPackedPixel<FPixmap::RGB30>;

struct FPixelClass32ARGB {
    static constexpr FPixmap::Type Type() { return FPixmap::ARGB32; }
    uint8_t a, r, g, b;
    FPixelClass32ARGB& operator=(const FColorInt& c) {  // opaque, the low 8 bits of each channel
        a = 255, r = static_cast<uint8_t>(c.r), g = static_cast<uint8_t>(c.g), b = static_cast<uint8_t>(c.b);
        return *this;
    }
};
struct FPixelClass32ABGR {
    static constexpr FPixmap::Type Type() { return FPixmap::ABGR32; }
    uint8_t a, b, g, r;
};
struct FPixelClass32BGRA {
    static constexpr FPixmap::Type Type() { return FPixmap::BGRA32; }
    uint8_t b, g, r, a;
};
struct FPixelClass32RGBA {
    static constexpr FPixmap::Type Type() { return FPixmap::RGBA32; }
    uint8_t r, g, b, a;
};

// Red, green and the four blue samples of one 2 x 2 block, as the raw decoder delivers them.
struct FPixelClass32RGBBBB {
    static constexpr FPixmap::Type Type() { return FPixmap::RGBBBB32; }
    float r, g, b1, b2, b3, b4;

    operator FColorFloat32114() const { return {r, g, b1, b2, b3, b4}; }
};
static_assert(sizeof(FPixelClass24RGB) == 3 && sizeof(FPixelClass48RGB) == 6 && sizeof(FPixelClass48SRGB) == 6);
static_assert(sizeof(FPixelClassFlt32RGB) == 12 && sizeof(FPixelClass32RGBBBB) == 24);

template <class Pixel>
class FPixmapTemplate : public FPixmap {
public:
    // A bytesPerLine of 0 means rows without padding.
    FPixmapTemplate(void* buffer, int cols, int rows, int bytesPerLine = 0)
        : FPixmap(buffer, cols, rows, bytesPerLine ? bytesPerLine : cols * static_cast<int>(sizeof(Pixel))) {}
    FPixmap::Type GetPixelType() const override { return Pixel::Type(); }
    Pixel* GetBuffer() const { return static_cast<Pixel*>(FPixmap::GetBuffer()); }
    Pixel* GetRowPtr(int row) const { return static_cast<Pixel*>(FPixmap::GetRowPtr(row)); }
    Pixel* PixelAt(int x, int y) const { return GetRowPtr(y) + x; }
};

class FPixmap_Display : public FPixmapTemplate<FPixelClass32ARGB> {
public:
    using FPixmapTemplate::FPixmapTemplate;
};

// The layout of a map in cache memory: a header of 32 bytes, then the rows, each padded to 4 bytes. Both throw
// FException for a type that is never laid out so (RGBBBB32 among them).
void GetFPixmapSizes(FPixmap::Type type, uint32_t cols, uint32_t rows, uint32_t& headerSize, uint32_t& bytesPerLine);
// Builds the typed map object in place at `header`.
void MapFPixmapHeader(FPixmap* header, FPixmap::Type type, uint32_t cols, uint32_t rows, uint32_t bytesPerLine,
                      void* pixels);
