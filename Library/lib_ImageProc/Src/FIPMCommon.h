#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_PixelProc2/Src/Parameters/AutoAdjustParams.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Util/Src/FRect.h"

class FAsync;
class FTiledPixmapFlt32RGB;

// How an intermediate image lies in memory: this record, the header of its pixel map, its rows. A spill file holds the
// same bytes; the pointers in it mean nothing and are put right after reading. What they point to belongs to the cache
// object: its memory may be lent to something else before it ends.
struct CacheImageRecord {
    uint32_t m_uiTag;
    FRect m_rcValid;
    FSize m_szImage;
    uint32_t m_uiPad28;
    double m_adCarried[15];                             // stage 3 hands them on from its input
    FPixmap* m_pPixmap;                                 // the header below
    FPixmapTemplate<FPixelClass48SRGB>* m_pSignedView;  // dual images only, as the next member
    uint64_t m_ullSignedViewOffset;
    FPixmapTemplate<FPixelClass48RGB>* m_pLineBuffer;  // null until a stage asks for one with AddLineBuffer
    FTiledPixmapFlt32RGB* m_pTiles;                    // dual images only
    uint64_t m_ullPad192;
    FAsync* m_pAsync;  // dual images only
    bool m_bValid;     // the image is finished for the parameters that its label names
    uint8_t m_aucPad209[7];
    FPixelProc2::AutoAdjustParams m_AutoAdjust;
    FMutex* m_pMutex;  // whoever writes the image holds it
    uint8_t m_aucBase[40];
    FColorFloat m_cfGrayBalanceGains;  // in effect in the pixels
    double m_dSharpness;
    double m_dSignalMaximum;
    uint64_t m_ullPad1144;

    static constexpr uint32_t kHeaderOffset = 1152;
    static constexpr uint32_t kPixelOffset = 1184;
    static constexpr uint32_t kTilesOffset = 1272;  // the objects of a dual image come first

    static CacheImageRecord* Of(FICacheObject* object) { return static_cast<CacheImageRecord*>(object->GetPtr()); }
    // Whether the object's memory holds such a record.
    static bool IsIn(FICacheObject* object) {
        return object->GetSize() >= kPixelOffset && reinterpret_cast<unsigned char*>(Of(object)->m_pPixmap) ==
                                                        static_cast<unsigned char*>(object->GetPtr()) + kHeaderOffset;
    }
    // Where the pixels of the image, or of its tiles, begin. Those are plain bytes; what lies before them holds
    // addresses.
    uint32_t GetContentOffset() const { return m_pTiles ? kTilesOffset : kPixelOffset; }
    // Takes over what another record says of its image. Addresses never travel.
    void CopyValues(const CacheImageRecord& from);
    // The pixel map as one of this class, or null.
    template <class Pixel>
    FPixmapTemplate<Pixel>* MapAs() const {
        return m_pPixmap && m_pPixmap->GetPixelType() == Pixel::Type() ? static_cast<FPixmapTemplate<Pixel>*>(m_pPixmap)
                                                                       : nullptr;
    }
};
static_assert(offsetof(CacheImageRecord, m_rcValid) == 4 && offsetof(CacheImageRecord, m_szImage) == 20);
static_assert(offsetof(CacheImageRecord, m_pPixmap) == 152 && offsetof(CacheImageRecord, m_pLineBuffer) == 176);
static_assert(offsetof(CacheImageRecord, m_pAsync) == 200 && offsetof(CacheImageRecord, m_bValid) == 208);
static_assert(offsetof(CacheImageRecord, m_AutoAdjust) == 216 && offsetof(CacheImageRecord, m_pMutex) == 1056);
static_assert(offsetof(CacheImageRecord, m_cfGrayBalanceGains) == 1104 && sizeof(CacheImageRecord) == 1152);

// A look-up table in memory: this record, then room for 65,536 entries a channel.
struct CacheLUTRecord {
    void* m_pEntries;
    bool m_bColor;  // three channels
    bool m_bValid;
    uint8_t m_aucPad10[6];
    FMutex* m_pMutex;
    uint8_t m_aucPad24[40];

    static CacheLUTRecord* Of(FICacheObject* object) { return static_cast<CacheLUTRecord*>(object->GetPtr()); }
};
static_assert(offsetof(CacheLUTRecord, m_bValid) == 9 && sizeof(CacheLUTRecord) == 64);

// A reference-counted handle on a cached pipeline image.
class FIPMImage {
public:
    virtual ~FIPMImage() = default;
    virtual FPixmap* GetPixmapPtr() = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t RemoveRef() = 0;  // the handle ends with its last reference
};

// Makes and finds cached images and tables. All answer null when there is no room, and the object that is there when
// the label is known.
class FIPMCommon {
public:
    class Image : public FIPMImage {
    public:
        explicit Image(FICacheObject* object);
        ~Image() override;
        FPixmap* GetPixmapPtr() override;
        uint32_t AddRef() override { return ++m_uiReferences; }
        uint32_t RemoveRef() override;
        FPropList* GetPropList() const { return m_pPropList.get(); }
        void SetPropList(FPropList* list) { m_pPropList.reset(list); }  // takes the list over

    private:
        FICacheObject* m_pObject;
        std::unique_ptr<FPropList> m_pPropList;
        uint32_t m_uiReferences = 1;
    };

    static FICacheObject* GetCacheImage(FUnicodeStr& label, FPixmap::Type type, uint32_t cols, uint32_t rows);
    // Lays the image over memory of the caller, aligned to 8 bytes; its pixels keep what was there.
    static FICacheObject* CreateCahceImageFromPtr(unsigned char* memory, uint32_t blockSize, FUnicodeStr label,
                                                  FUnicodeStr fileLabel, FPixmap::Type type, uint32_t cols,
                                                  uint32_t rows);
    // Gives the image a few rows of its width beside its own.
    static void AddLineBuffer(FICacheObject* image, int rows);
    // A float RGB image in tiles, with plain views of the same pixels. No stage needs it.
    static FICacheObject* GetCacheDualImage(FUnicodeStr& label, FPixmap::Type type, uint32_t cols, uint32_t rows,
                                            uint32_t tilesAcross, uint32_t tilesDown, uint32_t overlapX,
                                            uint32_t overlapY);
    static FICacheObject* GetCacheDualImageWithPtr(FUnicodeStr& label, FPixmap::Type type, unsigned char* memory,
                                                   int blockSize, int* outSize, uint32_t cols, uint32_t rows,
                                                   uint32_t tilesAcross, uint32_t tilesDown, uint32_t overlapX,
                                                   uint32_t overlapY);
    static FICacheObject* GetCacheLUT(FUnicodeStr& label, bool color);
    static FICacheObject* GetCacheLUTFromPtr(unsigned char* memory, uint32_t blockSize, FUnicodeStr& label, bool color);
    static FICacheObject* GetCacheLUTFromPtrD(unsigned char* memory, uint32_t blockSize, FUnicodeStr& label,
                                              bool color);

    // Turns the rectangle and the size of its image by an angle in degrees.
    static void RotateRectSize(FRect& rectangle, FSize& size, int angle);
};
