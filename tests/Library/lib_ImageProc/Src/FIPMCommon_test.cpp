/*
 * Checks the cache objects that FIPMCommon lays over a block of memory: a record at the start,
 * then pixels, tiles or table entries. The block belongs either to the caller or to the cache. The
 * tests pin down the exact sizes and offsets, what is refused, and what a record must put right
 * when its block has been moved and MoveTo is called. Objects of the cache are found by label, so
 * tests that make some remove them again.
 */
#include "Library/lib_ImageProc/Src/FIPMCommon.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "Library/lib_ImageProc/Src/FAsync.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Earlier/FTiledPixmapFlt32RGB.h"

namespace {

class CachedImages : public testing::Test {
protected:
    // This runs while the members still exist, but a test may have given up its memory before.
    // Freeing the objects must not depend on their blocks.
    ~CachedImages() override { FICache::Create()->FreeCallerMemoryObjects(); }

    FICacheObject* Create(uint32_t blockSize, FPixmap::Type type, uint32_t cols, uint32_t rows) {
        return FIPMCommon::CreateCahceImageFromPtr(m_Memory.data(), blockSize, "label", "file label", type, cols, rows);
    }

    // The pattern shows which bytes the creation of an object writes and which it leaves alone.
    std::vector<unsigned char> m_Memory = std::vector<unsigned char>(20'000, 0xA5);
    FUnicodeStr m_usLabel = "label";
};

TEST_F(CachedImages, AreLaidOverCallerMemory) {
    // The pixels start at 1184 and take 10 rows of 100 pixels with 12 bytes each: 1184 + 12,000 =
    // 13,184. One byte less is refused.
    EXPECT_EQ(Create(13'183, FPixmap::Flt32RGB, 100, 10), nullptr);
    // 43,691 * 6 * 32,768 is 65,536 more than twice 2^32. Cut to 32 bits it would seem to fit into
    // 70,000 bytes, header included.
    EXPECT_EQ(Create(70'000, FPixmap::RGB48, 43'691, 32'768), nullptr);  // 65,536 bytes, if counted in 32 bits
    FICacheObject* image = Create(13'184, FPixmap::Flt32RGB, 100, 10);
    ASSERT_NE(image, nullptr);
    EXPECT_EQ(image->GetSize(), 13'184u);
    EXPECT_EQ(FUnicodeStr(image->GetFileLabel()), "file label");

    CacheImageRecord* record = CacheImageRecord::Of(image);
    EXPECT_FALSE(record->m_bValid);
    EXPECT_EQ(record->m_rcValid, FRect());
    EXPECT_EQ(record->m_pLineBuffer, nullptr);
    EXPECT_EQ(record->MapAs<FPixelClass48RGB>(), nullptr);
    auto* map = record->MapAs<FPixelClassFlt32RGB>();
    ASSERT_NE(map, nullptr);
    EXPECT_EQ(static_cast<void*>(map->GetBuffer()), m_Memory.data() + 1184);
    EXPECT_EQ(map->GetRows(), 10);
    EXPECT_TRUE(record->m_pMutex->Lock(0));
    record->m_pMutex->Unlock();
    EXPECT_EQ(m_Memory[1064], 0);
    // Pixels and carried values of an earlier request stay.
    for (size_t at : {28, 151, 216, 1055, 1104, 1151, 1184, 13'183}) EXPECT_EQ(m_Memory[at], 0xA5) << at;
}

TEST_F(CachedImages, FollowTheirMemory) {
    FICacheObject* image = Create(2000, FPixmap::Mono16, 10, 10);
    FMutex* mutex = CacheImageRecord::Of(image)->m_pMutex;
    // The bytes are moved first, then the object is told. The old place is wiped up to the start
    // of the new one, so a pointer that still led there would show. The object has 1384 bytes, so
    // the two places overlap and memcpy would not do.
    memmove(m_Memory.data() + 1000, m_Memory.data(), image->GetSize());
    memset(m_Memory.data(), 0, 1000);
    image->MoveTo(m_Memory.data() + 1000);
    CacheImageRecord* record = CacheImageRecord::Of(image);
    EXPECT_TRUE(CacheImageRecord::IsIn(image));
    // 1000 for the new place, 1184 up to the pixels, and one row of 10 * 2 bytes.
    EXPECT_EQ(static_cast<void*>(record->MapAs<FPixelClass16Mono>()->GetRowPtr(1)), m_Memory.data() + 2204);
    // The mutex keeps its address, so whoever got the pointer before the move can still use it.
    EXPECT_EQ(record->m_pMutex, mutex);
}

TEST_F(CachedImages, EndWithoutTheirMemory) {
    FICacheObject* image = Create(2000, FPixmap::Mono16, 10, 10);
    FIPMCommon::AddLineBuffer(image, 5);
    auto* lines = CacheImageRecord::Of(image)->m_pLineBuffer;
    EXPECT_EQ(lines->GetRows(), 5);
    // The last pixel of the last row: a buffer that is too small would be overrun here.
    lines->PixelAt(9, 4)->b = 1;
    m_Memory = {};  // the address sanitizer sees what goes wrong
}

TEST_F(CachedImages, ComeFromTheCacheByLabel) {
    FICacheObject* image = FIPMCommon::GetCacheImage(m_usLabel, FPixmap::RGB24, 5, 4);
    // A row of 5 pixels has 15 bytes and is padded to 16.
    EXPECT_EQ(image->GetSize(), 1184u + 4 * 16);
    // The label alone decides. The type and size asked for here differ, and the object found is
    // still the RGB24 picture.
    EXPECT_EQ(FIPMCommon::GetCacheImage(m_usLabel, FPixmap::Mono8, 100, 100), image);
    FUnicodeStr large = "large";
    EXPECT_EQ(FIPMCommon::GetCacheImage(large, FPixmap::RGB48, 43'691, 32'768), nullptr);

    auto* handle = new FIPMCommon::Image(image);
    EXPECT_EQ(handle->GetPixmapPtr()->GetPixelType(), FPixmap::RGB24);
    handle->SetPropList(new FPropList(nullptr, "notes"));
    EXPECT_EQ(handle->AddRef(), 2u);
    EXPECT_EQ(handle->RemoveRef(), 1u);
    EXPECT_EQ(handle->RemoveRef(), 0u);
    // As lookups go by label alone, a picture left behind would be handed to the next test that
    // uses this label.
    FICache::Create()->RemoveAllWithLabel(m_usLabel);
}

TEST_F(CachedImages, CanHoldTilesWithPlainViewsAtTheirEnd) {
    // The tiles begin at 1272 and take 61,423,104 bytes. The plain view of 1000 * 800 pixels with
    // 6 bytes each follows: 61,424,376 + 4,800,000 = 66,224,376.
    constexpr int kSize = 66'224'376, kRows = 1272 + 61'423'104;
    std::vector<unsigned char> memory(kSize + 8);
    int size = 1;
    auto create = [&](unsigned char* block, int blockSize) {
        return FIPMCommon::GetCacheDualImageWithPtr(m_usLabel, FPixmap::RGB48, block, blockSize, &size, 1000, 800, 1, 1,
                                                    0, 0);
    };
    EXPECT_EQ(create(nullptr, kSize), nullptr);
    // Without a block the size is not touched. With a block that is too small it becomes 0, and on
    // success it is the number of bytes used.
    EXPECT_EQ(size, 1);
    EXPECT_EQ(create(memory.data(), kSize - 1), nullptr);
    EXPECT_EQ(size, 0);
    FICacheObject* image = create(memory.data(), kSize);
    ASSERT_NE(image, nullptr);
    EXPECT_EQ(size, kSize);
    CacheImageRecord::Of(image)->m_pAsync->m_dProgress = 0.5;

    memmove(memory.data() + 8, memory.data(), kSize);
    image->MoveTo(memory.data() + 8);
    CacheImageRecord* record = CacheImageRecord::Of(image);
    EXPECT_EQ(static_cast<void*>(record->MapAs<FPixelClass48RGB>()->GetBuffer()), memory.data() + 8 + kRows);
    EXPECT_EQ(static_cast<void*>(record->m_pSignedView->GetBuffer()), memory.data() + 8 + kRows);
    EXPECT_EQ(record->m_pSignedView->GetPixelType(), FPixmap::SRGB48);
    record->m_pSignedView->PixelAt(0, 0)->r = 7;
    // The tiles hold floats: the 7 written through the signed view must arrive as 7.0 at the start
    // of the moved tiles. This also shows that tiles and view both follow the block.
    record->m_pTiles->InitializeFromPixMap(record->m_pSignedView);
    float first;
    memcpy(&first, memory.data() + 8 + 1272, sizeof(first));
    EXPECT_EQ(first, 7);

    FICacheObject* found = FIPMCommon::GetCacheDualImage(m_usLabel, FPixmap::RGB48, 1000, 800, 1, 1, 0, 0);
    ASSERT_NE(found, nullptr);
    EXPECT_EQ(found->GetSize(), static_cast<uint32_t>(kSize));
    EXPECT_EQ(FIPMCommon::GetCacheDualImage(m_usLabel, FPixmap::Mono8, 1, 1, 1, 1, 0, 0), found);
    FICache::Create()->RemoveAllWithLabel(m_usLabel);
}

TEST_F(CachedImages, StandBesideTables) {
    struct Case {
        decltype(&FIPMCommon::GetCacheLUTFromPtr) make;
        bool color;
        uint32_t size;
    };
    // The entries follow a header of 64 bytes. 65,536 entries of 2 bytes make 131,136 with it, the
    // D variants take 4 bytes an entry, and colour triples the entries: 3 * 262,144 + 64 =
    // 786,496.
    std::vector<unsigned char> memory(786'496);
    for (Case c : {Case{FIPMCommon::GetCacheLUTFromPtr, false, 131'136},
                   {FIPMCommon::GetCacheLUTFromPtr, true, 393'280},
                   {FIPMCommon::GetCacheLUTFromPtrD, false, 262'208},
                   {FIPMCommon::GetCacheLUTFromPtrD, true, 786'496}}) {
        EXPECT_EQ(c.make(memory.data(), c.size - 1, m_usLabel, c.color), nullptr);
        EXPECT_EQ(c.make(nullptr, c.size, m_usLabel, c.color), nullptr);
        FICacheObject* table = c.make(memory.data(), c.size, m_usLabel, c.color);
        ASSERT_NE(table, nullptr);
        EXPECT_EQ(table->GetSize(), c.size);
        EXPECT_EQ(CacheLUTRecord::Of(table)->m_pEntries, memory.data() + 64);
        EXPECT_EQ(CacheLUTRecord::Of(table)->m_bColor, c.color);
        EXPECT_FALSE(CacheLUTRecord::Of(table)->m_bValid);
        // Only the header is moved, as just the address of the entries is compared. In the largest
        // case they would end 8 bytes beyond the memory, so they must not be used here.
        memmove(memory.data() + 8, memory.data(), 64);
        table->MoveTo(memory.data() + 8);
        EXPECT_EQ(CacheLUTRecord::Of(table)->m_pEntries, memory.data() + 72);
    }
    FICacheObject* table = FIPMCommon::GetCacheLUT(m_usLabel, true);
    EXPECT_EQ(table->GetSize(), 393'280u);
    EXPECT_EQ(FIPMCommon::GetCacheLUT(m_usLabel, false), table);
    FICache::Create()->RemoveAllWithLabel(m_usLabel);
}

TEST(RotateRectSize, TurnsAboutThePicture) {
    struct Case {
        int angle;
        FRect turned;
        FSize size;
    };
    // Coordinates are mirrored at size - 1. At 90 degrees the left edge comes from the bottom, 200
    // - 1 - 50 = 149, and the right one from the top, 199 - 20 = 179.
    for (Case c : {Case{0, {10, 20, 100, 50}, {300, 200}},
                   {90, {149, 10, 179, 100}, {200, 300}},
                   {180, {199, 149, 289, 179}, {300, 200}},
                   {270, {20, 199, 50, 289}, {200, 300}}}) {
        SCOPED_TRACE(c.angle);
        FRect rectangle(10, 20, 100, 50);
        FSize size(300, 200);
        FIPMCommon::RotateRectSize(rectangle, size, c.angle);
        EXPECT_EQ(rectangle, c.turned);
        EXPECT_EQ(size, c.size);
    }
    FRect whole(0, 0, 300, 200);
    FSize size(300, 200);
    FIPMCommon::RotateRectSize(whole, size, 90);
    // A bottom of 200 lies one beyond the last row, so mirroring gives 199 - 200 = -1.
    EXPECT_EQ(whole, FRect(-1, 0, 199, 300));
}

}  // namespace
