/*
 * Cuts aligned pieces from a lent block through Scratch and checks their addresses, the refusals,
 * and that the block is whole again when the Scratch ends.
 */
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"

#include <gtest/gtest.h>

#include "Library/lib_Util/Src/FException.h"

TEST(Scratch, CarvesOnlyWhatFitsAndGivesAllBack) {
    alignas(64) unsigned char block[257];
    MEM_INFO memory(block + 1, 256);  // 193 bytes stay behind the first aligned one
    {
        Scratch scratch(memory);
        EXPECT_EQ(scratch.Carve<char>(1, "one\n"), reinterpret_cast<char*>(block + 64));
        auto map = scratch.CarveMap<FPixelClass16Mono>(8, 4, "map\n");
        EXPECT_EQ(static_cast<void*>(map.GetBuffer()), block + 128);
        EXPECT_EQ(scratch.GetFree(), 65u);
        // 17 numbers need 68 bytes, and 65 are free. A refusal takes nothing: the next piece still
        // starts at byte 192.
        for (uint64_t count : {uint64_t{17}, uint64_t{1} << 62})  // the second is 0 bytes in 64 bits
            EXPECT_THROW(scratch.Carve<uint32_t>(count, "too much\n"), FExceptionPixelProc2);
        EXPECT_EQ(scratch.Carve<uint32_t>(16, "rest\n"), reinterpret_cast<uint32_t*>(block + 192));
        EXPECT_THROW(scratch.Carve<char>(2, "full\n"), FExceptionPixelProc2);
    }
    EXPECT_EQ(memory.m_pStart, block + 1);
    EXPECT_EQ(memory.m_ullFree, 256u);
}
