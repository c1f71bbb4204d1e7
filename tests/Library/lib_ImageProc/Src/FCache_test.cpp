/*
 * Exercises the cache of labelled memory objects and the pool that it cuts them from. Alloc finds
 * or makes an object and gives the caller a reference; after RemoveRef the object stays in the
 * cache until a flush, a lack of room or a removal by label discards it. Discard handlers write
 * the labels into a shared list, so the tests see both what went and in which order. The pool is
 * also tested alone, and at the end four threads use one cache together.
 */
#include "Library/lib_ImageProc/Src/FCache.h"

#include <gmock/gmock.h>

#include <array>
#include <cstring>
#include <string>
#include <thread>
#include <vector>

#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/MemoryShortage.h"
#include "tests/kit/TempFolder.h"

namespace {

// Global because the handlers are plain functions without a context; the fixture empties it before
// each of its tests.
std::vector<std::string> g_Discarded;
std::string g_Printed;

void NoteDiscarded(FICacheObject* object) { g_Discarded.push_back(FUnicodeStr(object->GetLabel()).GetASCIIString()); }

class Cache : public testing::Test {
protected:
    Cache() { g_Discarded.clear(); }

    FICacheObject* Alloc(const char* label, uint32_t size) { return m_Cache.Alloc(FUnicodeStr(label), size); }
    // An object that nobody refers to.
    void Add(const char* label, uint32_t size, uint32_t priority) {
        FICacheObject* object = Alloc(label, size);
        object->SetPriority(priority);
        object->SetDiscardHandler(NoteDiscarded);
        object->RemoveRef();
    }
    std::vector<std::string> Labels() {
        std::vector<std::string> labels;
        for (FUnicodeStr& label : m_Cache.GetCacheLabelList()) labels.push_back(label.GetASCIIString());
        return labels;
    }

    FCache m_Cache;
};
using Texts = std::vector<std::string>;

TEST_F(Cache, FindsObjectsByWholeLabelAndSize) {
    FICacheObject* small = Alloc("tone", 100);
    FICacheObject* large = Alloc("tone", 200);
    EXPECT_NE(small, large);
    // Size 0 only looks for the label. It makes nothing when there is no match, as the null
    // answers for the other three spellings and the unchanged label list show.
    EXPECT_EQ(Alloc("tone", 0), small);
    EXPECT_EQ(Alloc("tone", 200), large);
    EXPECT_TRUE(m_Cache.Exists(FUnicodeStr("tone"), 200));
    EXPECT_FALSE(m_Cache.Exists(FUnicodeStr("tone"), 300));
    for (const char* label : {"ton", "tone1", "Tone"}) EXPECT_EQ(Alloc(label, 0), nullptr) << label;
    EXPECT_EQ(Labels(), (Texts{"tone", "tone"}));
}

TEST_F(Cache, GivesUpUnreferencedObjectsByPriorityAndAge) {
    Add("three", 10, 3);
    Add("one", 10, 1);
    Add("one again", 30, 1);
    Add("small", 1, 0);
    // The highest priority exempts an object from flushing, though its 10 bytes still count as
    // discardable below: 10 + 30 + 1 + 10 = 51, without the referenced "three".
    Add("kept", 10, 0xFFFFFFFF);
    Alloc("three", 0)->AddRef();  // two references
    EXPECT_EQ(m_Cache.SizeDiscardable(), 51u);
    m_Cache.FlushCache();
    // The object of 1 byte stays in spite of its lowest priority, while those of 10 and 30 bytes
    // go, the older first. It takes a flush with 0 to discard it too.
    m_Cache.FlushCache(10);
    EXPECT_EQ(g_Discarded, (Texts{"one", "one again"}));
    FICacheObject* three = Alloc("three", 0);
    // Three references are held by now, two from before and one from this Alloc. The two calls too
    // many must leave the count at zero; if it wrapped, the object would look referenced and
    // survive the flush.
    for (int i = 0; i < 5; ++i) three->RemoveRef();
    m_Cache.FlushCache(0);
    EXPECT_EQ(g_Discarded, (Texts{"one", "one again", "small", "three"}));
    EXPECT_EQ(Labels(), Texts{"kept"});
}

TEST_F(Cache, LimitsOneRequestAndServesFromThePoolOrTheHeap) {
    auto* pool = new unsigned char[9920];
    m_Cache.SetCacheMaxSize(9920);
    m_Cache.SetCacheMemoryPool(pool, 9920);
    // The pool is filled from its high end in units of 2048 bytes: 9920 - 2048 = 7872, and the
    // next object starts at 5824, however small both are.
    EXPECT_EQ(Alloc("first", 100)->GetPtr(), pool + 7872);
    Add("second", 100, 0);
    FICacheObject* second = Alloc("second", 0);
    EXPECT_EQ(second->GetPtr(), pool + 5824);
    second->RemoveRef();
    // The limit counts more than the bytes asked for: with a maximum of 9920, 9743 is the largest
    // request that passes. The largest 32-bit size must not slip through by overflowing when
    // something is added to it.
    EXPECT_NE(Alloc("on the heap", 9743), nullptr);
    EXPECT_EQ(Alloc("too large", 9744), nullptr);
    EXPECT_EQ(Alloc("wraps", 0xFFFFFFFF), nullptr);
    EXPECT_EQ(g_Discarded, Texts{});
    EXPECT_EQ(Labels(), (Texts{"first", "second", "on the heap"}));

    EXPECT_THROW(m_Cache.SetCacheMemoryPool(pool, 9920), FException);
    // Releasing the pool ends every object inside it, even "first", which is still referenced but
    // has no handler to note it. Heap objects stay, and another pool can be installed afterwards.
    m_Cache.ReleaseCacheMemoryPool();
    EXPECT_EQ(g_Discarded, Texts{"second"});
    EXPECT_EQ(Labels(), Texts{"on the heap"});
    m_Cache.SetCacheMemoryPool(new unsigned char[4096], 4096);
}

TEST_F(Cache, MakesRoomInThePool) {
    m_Cache.SetCacheMemoryPool(new unsigned char[9192], 9192);
    Add("a", 2000, 2);
    Add("b", 2000, 1);
    Add("c", 2000, 3);
    Add("d", 2000, 0);
    // More than the whole pool holds, so discarding could not help: nothing is given up and the
    // object comes from elsewhere.
    EXPECT_NE(Alloc("never fits", 20'000), nullptr);
    EXPECT_EQ(g_Discarded, Texts{});
    // 4000 bytes need two adjoining units, 4096 bytes. From the high end down lie a, b, c, d and
    // 1000 free bytes. Giving up d makes a gap of 3048, b one of 2048 elsewhere, and only a, next
    // to b, makes 4096. So c is spared.
    EXPECT_NE(Alloc("needs two neighbours", 4000), nullptr);
    EXPECT_EQ(g_Discarded, (Texts{"d", "b", "a"}));
}

TEST_F(Cache, RefusesAnObjectAsLargeAsThePool) {
    m_Cache.SetCacheMemoryPool(new unsigned char[8192], 8192);
    // A request for the entire pool gets null and is not passed on to the heap, whereas 6144,
    // three of the four units, is served.
    EXPECT_EQ(Alloc("all", 8192), nullptr);
    EXPECT_NE(Alloc("some", 6144), nullptr);
}

TEST_F(Cache, LooksAfterObjectsOverCallerMemory) {
    unsigned char memory[2][64];
    EXPECT_EQ(m_Cache.AllocWithPtr(FUnicodeStr("none"), nullptr, 64), nullptr);
    EXPECT_EQ(m_Cache.AllocWithPtr(FUnicodeStr("none"), memory, 0), nullptr);
    FICacheObject* objects[3];
    for (int i = 0; i < 3; ++i) {
        // Several objects may lie over the same bytes. They are kept apart from the others:
        // neither the label list nor Alloc finds them.
        objects[i] = m_Cache.AllocWithPtr(FUnicodeStr(std::to_string(i).c_str()), memory[0], 64);
        objects[i]->SetDiscardHandler(NoteDiscarded);
    }
    EXPECT_EQ(Labels(), Texts{});
    EXPECT_EQ(Alloc("1", 0), nullptr);

    // The handler runs within MoveTo; the new label proves that later, when the discard handler
    // reports "moved" instead of "0".
    objects[0]->SetMemoryMovedHandler([](FICacheObject* object) { object->SetLabel(FUnicodeStr("moved")); });
    objects[0]->MoveTo(memory[1]);
    EXPECT_EQ(objects[0]->GetPtr(), memory[1]);

    // Takes the pointer by reference and clears it, so the caller is not left with the address of
    // a discarded object.
    m_Cache.FreeCallerMemoryObject(objects[1]);
    EXPECT_EQ(objects[1], nullptr);
    EXPECT_EQ(g_Discarded, Texts{"1"});
    m_Cache.FreeCallerMemoryObjects();
    EXPECT_EQ(g_Discarded, (Texts{"1", "moved", "2"}));
}

TEST_F(Cache, ForgetsByLabel) {
    for (const char* label : {"-Set-,WindowId:1", "-Set-,WindowId:2", "-Strip-,WindowId:1"}) {
        Alloc(label, 10)->SetDiscardHandler(NoteDiscarded);
    }
    FICacheObject* held = Alloc("-Set-,WindowId:2", 0);
    // RemoveFromCache compares whole labels, so this call matches nothing. The next one takes its
    // object off the list, but whoever holds it can go on using it.
    m_Cache.RemoveFromCache(FUnicodeStr("-Set-"));
    m_Cache.RemoveFromCache(FUnicodeStr("-Set-,WindowId:2"));
    EXPECT_EQ(held->GetSize(), 10u);  // still there
    // Here a part of the label is enough, and objects go although their references from Alloc were
    // never returned.
    m_Cache.RemoveAllWithLabel("WindowId:1");
    EXPECT_EQ(g_Discarded, (Texts{"-Set-,WindowId:1", "-Strip-,WindowId:1"}));
    EXPECT_EQ(Labels(), Texts{});
}

TEST(CacheNeedMemoryHandler, GivesUpWhatNobodyUses) {
    FICache* cache = FICache::Create();
    // The handler takes no cache as an argument and works on the one that Create answers. It is
    // emptied first, as anything left over would turn the first answer into true.
    cache->FlushCache(0);
    FICacheObject* object = cache->Alloc(FUnicodeStr("spare"), 10);
    EXPECT_FALSE(FCacheNeedMemoryHandler());
    object->RemoveRef();
    EXPECT_TRUE(FCacheNeedMemoryHandler());
    EXPECT_FALSE(cache->Exists(FUnicodeStr("spare"), 0));
}

TEST(CachePool, ReportsPointersBehindIt) {
    FCachePool pool;
    auto* base = new unsigned char[4096];
    pool.Install(base, 4096);
    SetDebugListener([](const char* text) { g_Printed += text; });
    // The last byte of the pool still belongs to it; the address right behind is the first to be
    // reported.
    pool.CheckPtr(base + 4095);
    EXPECT_EQ(g_Printed, "");
    pool.CheckPtr(base + 4096);
    SetDebugListener(nullptr);
    EXPECT_THAT(g_Printed, testing::StartsWith("CheckPtr- BAD POINTER [ptr = 0x"));
}

TEST_F(Cache, GivesMemoryBackWhenThereIsNone) {
    m_Cache.SetCacheMemoryPool(new unsigned char[9920], 9920);
    for (const char* label : {"-Set-,WindowId:1", "-Strip-,WindowId:1", "-Set-,WindowId:2"})
        Alloc(label, 10)->RemoveRef();
    unsigned char memory[2][64];
    for (auto& bytes : memory) m_Cache.AllocWithPtr(FUnicodeStr("-Image-,WindowId:1"), bytes, sizeof bytes);
    // Made before the shortage begins, so that building the string needs no memory while there is
    // none. Both removals inside the block have to manage without allocating.
    const FUnicodeStr window("WindowId:1");
    {
        const MemoryShortage shortage(1);
        m_Cache.FreeCallerMemoryObjects();
        m_Cache.RemoveAllWithLabel(window);
    }
    EXPECT_EQ(Labels(), Texts{"-Set-,WindowId:2"});
    m_Cache.FlushCache(0);
    EXPECT_EQ(Labels(), Texts{});
}

TEST(CachePool, MergesWhatComesBack) {
    // The orders let a returned block join free space below it, above it, or on both sides at
    // once, as the middle one does when it comes last.
    for (auto order : {std::array{0, 1, 2}, {2, 1, 0}, {1, 0, 2}, {0, 2, 1}}) {
        FCachePool pool;
        auto* base = new unsigned char[9920];
        pool.Install(base, 9920);
        unsigned char* taken[3];
        for (auto& data : taken) data = pool.Take(100);
        EXPECT_EQ(taken[2], base + 9920 - 3 * 2048);
        // 9920 - 3 * 2048 leaves 3776 bytes. Taking 8192 after the returns succeeds only if all
        // the pieces have become one block again.
        EXPECT_EQ(pool.Take(5000), nullptr);
        for (int i : order) pool.Give(taken[i], 100);
        EXPECT_EQ(pool.Take(8192), base + 9920 - 8192);
    }
}

TEST(CachePool, TakesVeryLargeObjectsFromTheLowEnd) {
    FCachePool pool;
    // 250,000,001 rounded up to units of 2048 is 250,001,408. The remaining 4096 bytes are two
    // units, and the small object takes the upper one.
    uint32_t size = 250'001'408 + 4096;
    auto* base = new unsigned char[size];
    pool.Install(base, size);
    EXPECT_EQ(pool.Take(250'000'001), base);
    EXPECT_EQ(pool.Take(1), base + size - 2048);
    EXPECT_THROW(pool.Take(2048), FException);  // the last free block, whole
    // HasRoom looks at the free size alone and says yes to the very request that Take has just
    // refused.
    EXPECT_TRUE(pool.HasRoom(2048));
}

TEST(CacheThreads, ShareOneCache) {
    // Declared before the cache, so the folder outlives it and whatever the cache keeps there.
    TempFolder folder;
    FCache cache;
    cache.SetMemBridgeLocation(folder.Path().c_str());
    cache.SetCacheMemoryPool(new unsigned char[20'000], 20'000);
    std::vector<std::jthread> threads;
    for (int t = 0; t < 4; ++t) {
        threads.emplace_back([&cache, t] {
            unsigned char memory[64];
            for (int i = 0; i < 200; ++i) {
                FUnicodeStr label(std::to_string((i + t) % 7).c_str());
                FICacheObject* object = cache.Alloc(label, 1000 + 1000 * static_cast<uint32_t>(i % 3));
                {
                    // Threads that ask for the same label and size can get the same object, so its
                    // bytes are written and sent under its mutex. The inner block releases the
                    // mutex before the reference goes, after which another thread may flush the
                    // object.
                    FMutexHolder hold(object->GetMutex(), -1);
                    memset(object->GetPtr(), i, object->GetSize());
                    if (i % 10 == 0) cache.SendObjectToMemBridge(object, nullptr);
                }
                object->SetPriority(static_cast<uint32_t>(i % 5));
                object->RemoveRef();
                if (i % 16 == 0) cache.FlushCache(0);
                if (i % 32 == 0) cache.FlushMemBridge(label);
                cache.GetCacheLabelList();
                FICacheObject* over = cache.AllocWithPtr(label, memory, sizeof(memory));
                // The memory is on this thread's stack, so its object has to be gone before the
                // thread ends.
                cache.FreeCallerMemoryObject(over);
            }
        });
    }
    // Destroying the threads joins them. After that no reference is left, and the flush must empty
    // the cache completely.
    threads.clear();
    cache.FlushCache(0);
    EXPECT_EQ(cache.GetCacheLabelList().GetSize(), 0u);
}

}  // namespace
