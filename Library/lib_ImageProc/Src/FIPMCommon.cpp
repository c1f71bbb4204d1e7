/*
 * Lays out images, tiled dual images and lookup tables inside the memory of cache objects. Each
 * object carries a record with pointers into its own block, and a handler sets these right when
 * the cache moves the memory. The getters first look for the label and return what is found;
 * otherwise they compute the size, allocate and format. Other forms do the same in memory from the
 * caller, without that search. Apart from this, RotateRectSize turns a rectangle and a size by an
 * angle.
 */
#include "Library/lib_ImageProc/Src/FIPMCommon.h"

#include <cmath>
#include <cstring>
#include <vector>

#include "Library/lib_ImageProc/Src/FAsync.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Earlier/FTiledPixmapFlt32RGB.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

constexpr char kUnit[] = "Library/lib_ImageProc/Src/FIPMCommon";
constexpr uint32_t kImageTag = 0x434D4150;
constexpr uint32_t kDualImageTag = 0x4455414C;

unsigned char* Bytes(FICacheObject* object) { return static_cast<unsigned char*>(object->GetPtr()); }

// What an image of that size takes, beside the length of its rows.
uint64_t GetImageSize(FPixmap::Type type, uint32_t cols, uint32_t rows, uint32_t& bytesPerLine) {
    uint32_t headerSize;
    GetFPixmapSizes(type, cols, rows, headerSize, bytesPerLine);
    // Computed in 64 bits so that a large image does not wrap: 360,000 bytes a line times 50,000
    // rows is 18,000,000,000. Callers compare the result with UINT32_MAX or with their block.
    return CacheImageRecord::kPixelOffset + uint64_t{bytesPerLine} * rows;
}

// Unsigned distances wrap, so a move to a lower address works as well: the sum wraps back to the
// right place.
template <class Address>
Address* Shift(Address* address, uintptr_t distance) {
    return reinterpret_cast<Address*>(reinterpret_cast<uintptr_t>(address) + distance);
}

// Runs when the bytes already stand at their new place, while the pointers in them still hold old
// addresses. The line buffer and the FAsync live on the heap and do not move with the block.
void ImageMemoryMoved(FICacheObject* object) {
    CacheImageRecord* record = CacheImageRecord::Of(object);
    auto* header = reinterpret_cast<FPixmap*>(Bytes(object) + CacheImageRecord::kHeaderOffset);
    // Must be taken before m_pPixmap is overwritten, the only thing here that still tells where
    // the header was.
    uintptr_t distance = reinterpret_cast<uintptr_t>(header) - reinterpret_cast<uintptr_t>(record->m_pPixmap);
    record->m_pPixmap = header;
    MapFPixmapHeader(header, header->GetPixelType(), static_cast<uint32_t>(header->GetCols()),
                     static_cast<uint32_t>(header->GetRows()), static_cast<uint32_t>(header->GetBytesPerLine()),
                     Shift(header->GetBuffer(), distance));
    // Plain images have no tiles and no signed view.
    if (!record->m_pTiles) return;
    record->m_pTiles = Shift(record->m_pTiles, distance);
    // The tiles have a pointer to their buffer, which has to follow the move too.
    record->m_pTiles->SetTileBuffer(Bytes(object) + CacheImageRecord::kTilesOffset);
    auto* view = record->m_pSignedView = Shift(record->m_pSignedView, distance);
    *view = {Shift(view->GetBuffer(), distance), view->GetCols(), view->GetRows()};
}

// Only what is named here changes: the rest of the record is its users', and an image found again keeps it.
CacheImageRecord* FormatImage(FICacheObject* object, FPixmap::Type type, uint32_t cols, uint32_t rows,
                              uint32_t bytesPerLine, unsigned char* pixels) {
    CacheImageRecord* record = CacheImageRecord::Of(object);
    record->m_uiTag = kImageTag;
    record->m_rcValid = FRect();
    record->m_szImage = FSize();
    record->m_pSignedView = nullptr;
    record->m_ullSignedViewOffset = 0;
    record->m_pLineBuffer = nullptr;
    record->m_pTiles = nullptr;
    record->m_pAsync = nullptr;
    record->m_bValid = false;
    memset(record->m_aucBase, 0, sizeof(record->m_aucBase));
    record->m_pMutex = &object->GetMutex();
    record->m_pPixmap = reinterpret_cast<FPixmap*>(Bytes(object) + CacheImageRecord::kHeaderOffset);
    MapFPixmapHeader(record->m_pPixmap, type, cols, rows, bytesPerLine, pixels);
    // Without this the pointers set above would still aim at the old place after a move.
    object->SetMemoryMovedHandler(ImageMemoryMoved);
    return record;
}

// The number of tiles each way, and the pixels by which a tile reaches over its edge on each side.
struct Tiling {
    uint32_t across, down, overlapX, overlapY;
};

// A buffer for the tiles of a float picture. Two plain views share its end: the image and its signed 48-bit form.
struct DualLayout {
    uint32_t bytesPerLine;
    uint64_t pixelOffset;  // from the start of the buffer, as the next one
    uint64_t signedViewOffset;
    uint64_t size;  // of the whole object
};

// Sizes the tile buffer and places the two plain views at its end. For 6000 by 4000 pixels in 3 by
// 2 tiles with overlaps of 16, a tile is 6000 / 3 + 32 = 2032 columns by 4000 / 2 + 32 = 2032
// rows.
DualLayout GetDualLayout(FPixmap::Type type, uint32_t cols, uint32_t rows, const Tiling& tiling) {
    // Both are divisors below.
    F_ASSERT(kUnit, tiling.across > 0 && tiling.down > 0);
    uint32_t headerSize, bytesPerLine, signedBytesPerLine;
    GetFPixmapSizes(type, cols, rows, headerSize, bytesPerLine);
    GetFPixmapSizes(FPixmap::SRGB48, cols, rows, headerSize, signedBytesPerLine);
    uint64_t imageBytes = uint64_t{bytesPerLine} * rows, signedBytes = uint64_t{signedBytesPerLine} * rows;
    uint64_t tileRows = rows / tiling.down + 2 * uint64_t{tiling.overlapY};
    uint64_t tileCols = cols / tiling.across + 2 * uint64_t{tiling.overlapX};
    uint64_t tileBytes = tileRows * tileCols * tiling.across * tiling.down * sizeof(FPixelClassFlt32RGB);
    // Twice the image's share of one tile column, rounded up to a multiple of 8 (10 becomes 16),
    // but at least 0x3600000 bytes, which is 54 MiB. It lengthens the buffer and so moves the
    // start of the views further behind the first tiles.
    uint64_t spareBytes = std::max((2 * (imageBytes / tiling.across) + 7) & ~uint64_t{7}, uint64_t{0x3600000});
    uint64_t bufferBytes = tileBytes + spareBytes;
    // The offsets below are unsigned differences and would wrap if a view were larger than the
    // buffer.
    F_ASSERT(kUnit, imageBytes <= bufferBytes && signedBytes <= bufferBytes);
    // Both views end where the buffer ends. With a buffer of 1000 bytes, an image of 600 and a
    // signed view of 300, they begin at 400 and 700. They share memory, so writing one overwrites
    // the other.
    return {bytesPerLine, bufferBytes - imageBytes, bufferBytes - signedBytes,
            CacheImageRecord::kTilesOffset + bufferBytes};
}

FICacheObject* FormatDualImage(FICacheObject* object, const DualLayout& layout, FPixmap::Type type, uint32_t cols,
                               uint32_t rows, const Tiling& tiling) {
    // Passes a failed allocation on, so callers need no check of their own.
    if (!object) return nullptr;
    // Has to come before FormatImage, or it would wipe the record that is written there.
    memset(object->GetPtr(), 0, object->GetSize());
    unsigned char* buffer = Bytes(object) + CacheImageRecord::kTilesOffset;
    auto columns = static_cast<int>(cols), lines = static_cast<int>(rows);
    // The pixels of the plain view lie inside the tile buffer, not right behind the header as in a
    // plain image.
    CacheImageRecord* record = FormatImage(object, type, cols, rows, layout.bytesPerLine, buffer + layout.pixelOffset);
    record->m_uiTag = kDualImageTag;
    // The tile object takes the place where a plain image has its pixels, and the header of the
    // signed view sits right before the tile buffer. Both are built in the block, so they move
    // with it.
    record->m_pTiles = new (Bytes(object) + CacheImageRecord::kPixelOffset)
        FTiledPixmapFlt32RGB(buffer, columns, lines, tiling.across, tiling.down, tiling.overlapX, tiling.overlapY);
    record->m_pSignedView = new (buffer - sizeof(FPixmap))
        FPixmapTemplate<FPixelClass48SRGB>(buffer + layout.signedViewOffset, columns, lines);
    record->m_ullSignedViewOffset = layout.signedViewOffset;
    record->m_pAsync = new FAsync;
    // The object owns the FAsync; the record only points to it.
    object->Keep(std::shared_ptr<FAsync>(record->m_pAsync));
    FDebugPrintf("Normal Pixmap offset into Tiled Pixmap buffer is %d\n", static_cast<int>(layout.pixelOffset));
    FDebugPrintf("   Total cache object size is %d\n", static_cast<int>(layout.size));
    return object;
}
// Keeps the tile object and the signed view's header from running into each other in the gap
// before the tile buffer.
static_assert(CacheImageRecord::kPixelOffset + sizeof(FTiledPixmapFlt32RGB) + sizeof(FPixmap) <=
              CacheImageRecord::kTilesOffset);

constexpr uint64_t GetTableSize(bool color, uint32_t entryBytes) {
    // There are 65,536 entries to a channel. A colour table with entries of 2 bytes takes 393,216
    // bytes behind the record.
    return sizeof(CacheLUTRecord) + uint64_t{65'536} * entryBytes * (color ? 3 : 1);
}

// The entries follow the record directly, so their address can be computed anew without knowing
// the old one.
void TableMemoryMoved(FICacheObject* object) {
    CacheLUTRecord::Of(object)->m_pEntries = Bytes(object) + sizeof(CacheLUTRecord);
}

FICacheObject* FormatTable(FICacheObject* object, bool color) {
    if (!object) return nullptr;
    CacheLUTRecord* record = CacheLUTRecord::Of(object);
    *record = {};
    record->m_bColor = color;
    record->m_pMutex = &object->GetMutex();
    // Also serves to set the pointer for the first time. It must come after the record is cleared,
    // which would lose it. The entries themselves are not filled here.
    TableMemoryMoved(object);
    object->SetMemoryMovedHandler(TableMemoryMoved);
    return object;
}

// Shared by both forms with memory from the caller. The width of an entry only decides the size
// and is not stored in the record, so users have to know it.
FICacheObject* MakeTable(unsigned char* memory, uint32_t blockSize, FUnicodeStr& label, bool color,
                         uint32_t entryBytes) {
    uint64_t size = GetTableSize(color, entryBytes);
    if (blockSize < size) {
        FDebugPrintf("FIPMCommon::GetCacheLUTFromPtr(): Not enough memory in supplied memory block\n");
        return nullptr;
    }
    // Only the needed size is registered, though the block may be larger.
    return FormatTable(FICache::Create()->AllocWithPtr(label, memory, static_cast<uint32_t>(size)), color);
}

// A turn about the origin and a shift, in 16.16 fixed point.
class RotationMatrix {
public:
    // The shift moves a picture of that size back to where no coordinate is negative.
    RotationMatrix(int angle, const FSize& size) {
        double radians = angle / 180.0 * 3.14159265399;
        // Cutting to whole numbers removes the tiny rest that the rounded pi leaves: at 90 degrees
        // the cosine becomes exactly 0 and the sine 65536.
        m_iCos = static_cast<int>(std::cos(radians) * 65536);
        m_iSin = static_cast<int>(std::sin(radians) * 65536);
        // The shift uses the last pixel, not the size. For 600 by 400 at 90 degrees only the sine
        // counts and the x shift is 399: point (0, 0) goes to (399, 0) and (599, 399) to (0, 599).
        int right = size.GetCols() - 1, bottom = size.GetRows() - 1;
        if (m_iCos < 0) m_iShiftX += Times(-m_iCos, right), m_iShiftY += Times(-m_iCos, bottom);
        if (m_iSin > 0) m_iShiftX += Times(m_iSin, bottom);
        if (m_iSin < 0) m_iShiftY += Times(-m_iSin, right);
    }
    FPoint TransformPoint(int x, int y) const {
        return {Times(x, m_iCos) + Times(y, -m_iSin) + m_iShiftX, Times(x, m_iSin) + Times(y, m_iCos) + m_iShiftY};
    }
    FRect TransformRect(const FRect& r) const {
        // Turns two opposite corners and sorts the results, since a turn can swap left with right
        // and top with bottom. Two corners bound the turned rectangle only at multiples of 90
        // degrees.
        FPoint a = TransformPoint(r.GetLeft(), r.GetTop()), b = TransformPoint(r.GetRight(), r.GetBottom());
        return {std::min(a.GetX(), b.GetX()), std::min(a.GetY(), b.GetY()), std::max(a.GetX(), b.GetX()),
                std::max(a.GetY(), b.GetY())};
    }

private:
    // The product needs 64 bits: 40,000 times 65,536 is already beyond a 32-bit int.
    static int Times(int value, int factor) { return static_cast<int>(int64_t{value} * factor >> 16); }

    int m_iCos, m_iSin;
    int m_iShiftX = 0, m_iShiftY = 0;
};

}  // namespace

// Takes over everything and then puts back what belongs to this object: its tag and the pointers
// to its own memory, mutex and helpers. A new field is copied unless it is listed here, so a new
// pointer into the block has to join the list, or two records would share it.
void CacheImageRecord::CopyValues(const CacheImageRecord& from) {
    CacheImageRecord own = *this;
    *this = from;
    m_uiTag = own.m_uiTag;
    m_pPixmap = own.m_pPixmap;
    m_pSignedView = own.m_pSignedView;
    m_ullSignedViewOffset = own.m_ullSignedViewOffset;
    m_pLineBuffer = own.m_pLineBuffer;
    m_pTiles = own.m_pTiles;
    m_pAsync = own.m_pAsync;
    m_pMutex = own.m_pMutex;
}

// Holds one reference to the cache object for its whole life and gives it back in the destructor.
// The count of the Image itself is separate.
FIPMCommon::Image::Image(FICacheObject* object) : m_pObject(object) { m_pObject->AddRef(); }

FIPMCommon::Image::~Image() { m_pObject->RemoveRef(); }

FPixmap* FIPMCommon::Image::GetPixmapPtr() { return CacheImageRecord::Of(m_pObject)->m_pPixmap; }

// Deletes the Image with its last reference, so it has to be created with new. The count is
// returned from a local, as the member is gone by then.
uint32_t FIPMCommon::Image::RemoveRef() {
    uint32_t left = --m_uiReferences;
    if (!left) delete this;
    return left;
}

FICacheObject* FIPMCommon::GetCacheImage(FUnicodeStr& label, FPixmap::Type type, uint32_t cols, uint32_t rows) {
    FICache* cache = FICache::Create();
    // Size 0 only looks the label up. What is found is returned without a comparison of type or
    // size, so a label must stand for one format.
    if (FICacheObject* found = cache->Alloc(label, 0)) return found;
    uint32_t bytesPerLine;
    uint64_t size = GetImageSize(type, cols, rows, bytesPerLine);
    // The cache takes 32-bit sizes; an image beyond that gives null, as a failed allocation does.
    FICacheObject* object = size > UINT32_MAX ? nullptr : cache->Alloc(label, static_cast<uint32_t>(size));
    if (object) FormatImage(object, type, cols, rows, bytesPerLine, Bytes(object) + CacheImageRecord::kPixelOffset);
    return object;
}

// Formats an image in memory that the caller provides. Null or a block that is too small gives
// null; a larger block is accepted, but only the needed size is registered. A reference is added
// here, which GetCacheImage does not do.
FICacheObject* FIPMCommon::CreateCahceImageFromPtr(unsigned char* memory, uint32_t blockSize, FUnicodeStr label,
                                                   FUnicodeStr fileLabel, FPixmap::Type type, uint32_t cols,
                                                   uint32_t rows) {
    uint32_t bytesPerLine;
    uint64_t size = GetImageSize(type, cols, rows, bytesPerLine);
    if (!memory || blockSize < size) {
        FDebugPrintf("CreateCahceImageFromPtr(): Not enough memory in provided block\n");
        return nullptr;
    }
    FICacheObject* object = FICache::Create()->AllocWithPtr(label, memory, static_cast<uint32_t>(size));
    object->SetFileLabel(fileLabel);
    object->AddRef();
    FormatImage(object, type, cols, rows, bytesPerLine, Bytes(object) + CacheImageRecord::kPixelOffset);
    return object;
}

// Adds a 48-bit buffer with the image's columns and the given number of rows, whatever the pixel
// type of the image.
void FIPMCommon::AddLineBuffer(FICacheObject* image, int rows) {
    struct LineBuffer {
        // The map points into the vector, so `pixels` has to stay declared before `map`.
        LineBuffer(int cols, int count) : pixels(static_cast<size_t>(cols) * count), map(pixels.data(), cols, count) {}
        std::vector<FPixelClass48RGB> pixels;
        FPixmapTemplate<FPixelClass48RGB> map;
    };
    CacheImageRecord* record = CacheImageRecord::Of(image);
    std::shared_ptr<LineBuffer> lines(new LineBuffer(record->m_pPixmap->GetCols(), rows));
    record->m_pLineBuffer = &lines->map;
    // The image keeps the buffer alive; the record's pointer alone would not.
    image->Keep(lines);
}

FICacheObject* FIPMCommon::GetCacheDualImage(FUnicodeStr& label, FPixmap::Type type, uint32_t cols, uint32_t rows,
                                             uint32_t tilesAcross, uint32_t tilesDown, uint32_t overlapX,
                                             uint32_t overlapY) {
    FICache* cache = FICache::Create();
    // As with plain images, the tiling of a found object is not compared with the one asked for.
    if (FICacheObject* found = cache->Alloc(label, 0)) return found;
    Tiling tiling = {tilesAcross, tilesDown, overlapX, overlapY};
    DualLayout layout = GetDualLayout(type, cols, rows, tiling);
    if (layout.size > UINT32_MAX) return nullptr;
    return FormatDualImage(cache->Alloc(label, static_cast<uint32_t>(layout.size)), layout, type, cols, rows, tiling);
}

FICacheObject* FIPMCommon::GetCacheDualImageWithPtr(FUnicodeStr& label, FPixmap::Type type, unsigned char* memory,
                                                    int blockSize, int* outSize, uint32_t cols, uint32_t rows,
                                                    uint32_t tilesAcross, uint32_t tilesDown, uint32_t overlapX,
                                                    uint32_t overlapY) {
    // Here *outSize is left as it was. With a block that is too small it becomes 0, and otherwise
    // the size of the whole object.
    if (!memory) return nullptr;
    Tiling tiling = {tilesAcross, tilesDown, overlapX, overlapY};
    DualLayout layout = GetDualLayout(type, cols, rows, tiling);
    *outSize = 0;
    // A negative size is caught before the cast, which would make it a huge number.
    if (blockSize < 0 || static_cast<uint64_t>(blockSize) < layout.size) {
        FDebugPrintf("Insufficient memory block for GetCacheDualImageWithPtr()");
        return nullptr;
    }
    *outSize = static_cast<int>(layout.size);
    FICacheObject* object = FICache::Create()->AllocWithPtr(label, memory, static_cast<uint32_t>(layout.size));
    return FormatDualImage(object, layout, type, cols, rows, tiling);
}

FICacheObject* FIPMCommon::GetCacheLUT(FUnicodeStr& label, bool color) {
    FICache* cache = FICache::Create();
    if (FICacheObject* found = cache->Alloc(label, 0)) return found;
    // Entries of 2 bytes, as in GetCacheLUTFromPtr; GetCacheLUTFromPtrD makes room for 4.
    return FormatTable(cache->Alloc(label, static_cast<uint32_t>(GetTableSize(color, 2))), color);
}

FICacheObject* FIPMCommon::GetCacheLUTFromPtr(unsigned char* memory, uint32_t blockSize, FUnicodeStr& label,
                                              bool color) {
    return MakeTable(memory, blockSize, label, color, 2);
}

FICacheObject* FIPMCommon::GetCacheLUTFromPtrD(unsigned char* memory, uint32_t blockSize, FUnicodeStr& label,
                                               bool color) {
    return MakeTable(memory, blockSize, label, color, 4);
}

// Turns the rectangle within a picture of that size, and then the size itself: 600 by 400 at 90
// degrees becomes 400 by 600. Both use one matrix made from the old size, so the size may only be
// set at the end.
void FIPMCommon::RotateRectSize(FRect& rectangle, FSize& size, int angle) {
    RotationMatrix matrix(angle, size);
    rectangle = matrix.TransformRect(rectangle);
    FRect turned = matrix.TransformRect(Whole(size));
    size.Set(turned.GetCols(), turned.GetRows());
}
