/*
 * Checks the memory layout of pixmaps: the size of the header, the padded length of a row and the
 * address of a pixel. GetFPixmapSizes computes the sizes a caller has to reserve, and
 * MapFPixmapHeader then builds the matching object in that memory. Types without a layout and rows
 * too long for 32 bits must raise an exception in place of a wrong size.
 */
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

#include <gtest/gtest.h>

#include "Library/lib_Util/Src/FException.h"

TEST(FPixmap, IsLaidOutInCacheMemoryWithPaddedRows) {
    struct Case {
        FPixmap::Type type;
        uint32_t cols, bytesPerLine;
    };
    // Rows are padded to a multiple of four bytes: three RGB48 pixels take 18 bytes and get 20,
    // five BGR24 pixels take 15 and get 16.
    for (Case c : {Case{FPixmap::Mono8, 1, 4},
                   {FPixmap::Mono12, 3, 8},
                   {FPixmap::Mono16, 3, 8},
                   {FPixmap::SMono16, 2, 4},
                   {FPixmap::Mono32, 3, 12},
                   {FPixmap::BGR24, 5, 16},
                   {FPixmap::RGB24, 5, 16},
                   {FPixmap::RGBL30, 3, 12},
                   {FPixmap::BGRL30, 3, 12},
                   {FPixmap::RGB30, 3, 12},
                   {FPixmap::ARGB32, 3, 12},
                   {FPixmap::ABGR32, 3, 12},
                   {FPixmap::BGRA32, 3, 12},
                   {FPixmap::RGBA32, 3, 12},
                   {FPixmap::RGB48, 3, 20},
                   {FPixmap::SRGB48, 3, 20},
                   {FPixmap::BGR48, 3, 20},
                   {FPixmap::Flt32RGB, 100, 1200},
                   {FPixmap::Flt32Mono, 3, 12}}) {
        SCOPED_TRACE(c.type);
        uint32_t headerSize = 0, bytesPerLine = 0;
        GetFPixmapSizes(c.type, c.cols, 7, headerSize, bytesPerLine);
        EXPECT_EQ(headerSize, 32u);
        EXPECT_EQ(bytesPerLine, c.bytesPerLine);

        // The header is constructed in raw memory, which therefore needs the alignment of an
        // FPixmap and the 32 bytes checked above.
        alignas(FPixmap) unsigned char header[32];
        unsigned char pixels[8];
        auto* map = reinterpret_cast<FPixmap*>(header);
        MapFPixmapHeader(map, c.type, c.cols, 7, bytesPerLine, pixels);
        EXPECT_EQ(map->GetPixelType(), c.type);
        EXPECT_EQ(map->GetBuffer(), pixels);
        EXPECT_EQ(map->GetCols(), static_cast<int>(c.cols));
        EXPECT_EQ(map->GetRows(), 7);
        EXPECT_EQ(map->GetBytesPerLine(), static_cast<int>(bytesPerLine));
        // The cast works on the object's real class, so it shows that the mapping chose the class
        // by pixel type.
        EXPECT_EQ(dynamic_cast<FPixmap_Display*>(map) != nullptr, c.type == FPixmap::ARGB32);
    }
}

TEST(FPixmap, RefusesWhatHasNoLayout) {
    uint32_t headerSize, bytesPerLine;
    alignas(FPixmap) unsigned char header[32];
    for (int code : {0, 20, 21, 22}) {
        auto type = static_cast<FPixmap::Type>(code);
        EXPECT_THROW(GetFPixmapSizes(type, 1, 1, headerSize, bytesPerLine), FException);
        EXPECT_THROW(MapFPixmapHeader(reinterpret_cast<FPixmap*>(header), type, 1, 1, 4, header), FException);
    }
    // 0x20000000 columns of 12 bytes make 6442450944 bytes, which no longer fit into 32 bits.
    EXPECT_THROW(GetFPixmapSizes(FPixmap::Flt32RGB, 0x20000000, 1, headerSize, bytesPerLine), FException);
}

TEST(FPixmap, FindsRowsBeyondTwoGigabytes) {
    // Without a given row length, rows are packed: 5 x 3 = 15 bytes, with no padding.
    FPixmapTemplate<FPixelClass24RGB> tight(nullptr, 5, 2);
    EXPECT_EQ(tight.GetBytesPerLine(), 15);
    // One byte is enough, because PixelAt merely computes an address here and nothing is read. Row
    // 30000 starts at 30000 x 120000 = 3.6 billion bytes, beyond a signed 32-bit offset.
    char pixels;
    FPixmapTemplate<FPixelClassFlt32RGB> map(&pixels, 10000, 40000);
    EXPECT_EQ(reinterpret_cast<char*>(map.PixelAt(1, 30000)) - &pixels, 3'600'000'012);
}
