/*
 * Turns a pixel type known only at run time into a compile-time pixel class, to size rows in cache
 * memory and build map headers there. Both functions go through one list of pixel classes, so a
 * type missing from it makes either throw. Call GetFPixmapSizes first: its header size and row
 * length tell how much to reserve and what MapFPixmapHeader is given.
 */
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

#include <new>
#include <type_traits>

#include "Library/lib_Util/Src/FException.h"

namespace {

template <class... Pixels>
struct PixelClasses {
    // Calls `use` with a pixel of the class that `type` names; false when there is none.
    template <class Use>
    static bool With(FPixmap::Type type, Use use) {
        // The fold stops at the first class that matches, so `use` runs at most once. Its own
        // result is dropped; the comma makes a match count as true.
        return ((Pixels::Type() == type && (use(Pixels()), true)) || ...);
    }
};

// All that are laid out in cache memory.
using CachedPixels =
    PixelClasses<FPixelClass8Mono, FPixelClass12Mono, FPixelClass16Mono, FPixelClass16SMono, FPixelClass32Mono,
                 FPixelClass24BGR, FPixelClass24RGB, FPixelClass30RGBL, FPixelClass30BGRL, FPixelClass30RGB,
                 FPixelClass32ARGB, FPixelClass32ABGR, FPixelClass32BGRA, FPixelClass32RGBA, FPixelClass48RGB,
                 FPixelClass48SRGB, FPixelClass48BGR, FPixelClassFlt32RGB, FPixelClassFlt32Mono>;

}  // namespace

void GetFPixmapSizes(FPixmap::Type type, uint32_t cols, uint32_t, uint32_t& headerSize, uint32_t& bytesPerLine) {
    uint64_t bytes = 0;
    if (!CachedPixels::With(type, [&](auto pixel) { bytes = uint64_t{cols} * sizeof(pixel); }))
        throw FException("GetFPixmapSizes: unknown pixmap type.");
    // Rounds up to a multiple of 4: 5 pixels of 3 bytes are 15 bytes and take 16.
    bytes = (bytes + 3) & ~uint64_t{3};
    // The map keeps its row length in an int, so a longer row couldn't be described.
    if (bytes > INT32_MAX) throw FException("GetFPixmapSizes: row too long.");
    headerSize = sizeof(FPixmap);
    bytesPerLine = static_cast<uint32_t>(bytes);
}

void MapFPixmapHeader(FPixmap* header, FPixmap::Type type, uint32_t cols, uint32_t rows, uint32_t bytesPerLine,
                      void* pixels) {
    bool known = CachedPixels::With(type, [&]<class Pixel>(Pixel) {
        using Map =
            std::conditional_t<std::is_same_v<Pixel, FPixelClass32ARGB>, FPixmap_Display, FPixmapTemplate<Pixel>>;
        // Only the header is written, not the pixels. The derived maps add no fields to FPixmap,
        // so the size from GetFPixmapSizes is enough for each of them.
        new (static_cast<void*>(header))
            Map(pixels, static_cast<int>(cols), static_cast<int>(rows), static_cast<int>(bytesPerLine));
    });
    if (!known) throw FException("MapFPixmapHeader: unknown pixmap type.");
}
