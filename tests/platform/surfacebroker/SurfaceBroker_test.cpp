/*
 * Calls the broker library directly through the dllExecute functions: handshake, lending, taking
 * back and the end. The fixture sets up one table of classes before each test and ends the broker
 * after it, while the SurfaceTest record lets a test refuse a key or a grant and read the counts.
 * Blocks remain lent until they are returned, so the order of requests within a test decides what
 * is still to be had.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/DynamicProgramLoad.h"
#include "platform/surfacebroker/SurfaceTest.h"

namespace {

// Each pair is a number of blocks and their size in megabytes. Classes are counted from 1 in the
// answers, and the last two have no block at all.
constexpr int32_t Classes[10][2] = {{1, 420}, {1, 270}, {1, 192}, {1, 180}, {1, 180},
                                    {1, 74},  {1, 31},  {1, 31},  {0, 31},  {0, 31}};

class SurfaceBroker : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(dllExecuteInitSurface(broker, Classes), 0); }
    ~SurfaceBroker() override { dllExecuteEndSurface(broker); }

    char* Borrow(int megabytes, uint32_t& info) {
        void* block = nullptr;
        return dllExecuteGetSurface(broker, megabytes, &block, &info) == 0 ? static_cast<char*>(block) : nullptr;
    }

    // Must stay before the record, whose initializer already looks up an entry in this library.
    UnManagedDll broker{PRODUCT_DIR "/surfacebroker.dylib"};
    SurfaceTestRecord& test = *reinterpret_cast<SurfaceTestEntry*>(broker.Find("SurfaceTest"))();
};

TEST_F(SurfaceBroker, AdmitsOnlyTheHandshake) {
    char info[16];
    EXPECT_EQ(dllExecuteGetHwInfo(broker, ENGINE_HANDSHAKE, info), 0);
    std::string key = ENGINE_HANDSHAKE;
    ++key[10];
    EXPECT_NE(dllExecuteGetHwInfo(broker, key.c_str(), info), 0);
    EXPECT_NE(dllExecuteGetHwInfo(broker, "", info), 0);
    test.refuseKey = true;
    EXPECT_NE(dllExecuteGetHwInfo(broker, ENGINE_HANDSHAKE, info), 0);
    test.refuseKey = false;
}

TEST_F(SurfaceBroker, LendsTheSmallestBlockThatFits) {
    // Nothing is returned in between, so each request finds fewer blocks. Of equal sizes the
    // higher class goes first: 180 gets class 5, later class 4. The third 31 finds both blocks of
    // 31, the 74 and the two of 180 gone and gets the 192 of class 3. Then even 1 is refused.
    struct {
        int megabytes, sizeClass;  // class 0: refused
    } requests[] = {{420, 1}, {250, 2}, {180, 5}, {74, 6}, {31, 8}, {31, 7}, {180, 4}, {31, 3}, {1, 0}, {421, 0}};
    uint32_t info = 0x20000;  // what the word held before does not matter
    for (auto [megabytes, sizeClass] : requests) {
        char* block = Borrow(megabytes, info);
        EXPECT_EQ(block != nullptr, sizeClass != 0) << megabytes;
        if (!block) continue;
        // The upper half of the word holds 1 in its high byte and the class in its low byte, so
        // class 5 reads 0x0105.
        EXPECT_EQ(info >> 16, 1u << 8 | static_cast<uint32_t>(sizeClass)) << megabytes;
        block[(static_cast<size_t>(megabytes) << 20) - 1] = 1;
    }
    EXPECT_NE(dllExecuteGetSurface(broker, 0, nullptr, nullptr), 0);
}

TEST_F(SurfaceBroker, TakesBackWhatItLentAndNothingElse) {
    uint32_t first, second;
    char* block = Borrow(420, first);
    // There is one block of 420, so the refusal below shows that the second start added none, and
    // the memset that the first is still usable.
    ASSERT_EQ(dllExecuteInitSurface(broker, Classes), 0);  // a second user must not free or double what is lent
    EXPECT_EQ(Borrow(420, second), nullptr);
    std::memset(block, 1, 1000);
    EXPECT_NE(dllExecuteReturnSurface(broker, block + 1, first), 0);
    EXPECT_EQ(dllExecuteReturnSurface(broker, block, first), 0);
    EXPECT_NE(dllExecuteReturnSurface(broker, block, first), 0);
    EXPECT_NE(dllExecuteReturnSurface(broker, nullptr, 0), 0);

    block = Borrow(420, second);
    ASSERT_NE(block, nullptr);
    EXPECT_EQ(block[0], 0);  // no picture of an earlier borrower
    EXPECT_EQ(test.lent, 1);
    EXPECT_EQ(dllExecuteEndSurface(broker), 0);
    EXPECT_EQ(test.unreturned, 1);
    // After the end there is nothing to lend until the next start. The destructor ends the broker
    // once more and ignores the answer.
    EXPECT_EQ(Borrow(1, second), nullptr);
}

TEST_F(SurfaceBroker, RefusesTheGrantThatATestNames) {
    test.refuseGrant = 2;
    uint32_t info;
    EXPECT_NE(Borrow(31, info), nullptr);
    EXPECT_EQ(Borrow(31, info), nullptr);
    EXPECT_NE(Borrow(31, info), nullptr);
}

using SurfaceBrokerDeathTest = SurfaceBroker;
// GoogleTest runs suites whose names end in DeathTest before the others, which is what the alias
// is for.
TEST_F(SurfaceBrokerDeathTest, StopsAWriteBehindABlock) {
    uint32_t info;
    char* block = Borrow(250, info);  // out of a class of 270
    // The first byte after the 250 megabytes asked for must already stop the process, though the
    // class has 20 more.
    EXPECT_DEATH(block[250 << 20] = 1, "");
}

}  // namespace
