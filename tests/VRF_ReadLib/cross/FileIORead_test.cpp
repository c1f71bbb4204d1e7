/*
 * Checks the reader that the format code is built on: byte order, bounds, its lasting error state
 * and its limit on memory. Each test writes one file into a temporary folder and reads it with the
 * fixture's reader; opening a file again starts afresh.
 */
#include "VRF_ReadLib/cross/FileIORead.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <array>
#include <filesystem>
#include <fstream>

#include "tests/kit/TempFolder.h"

namespace {

struct ReadingFiles : testing::Test {
    TempFolder folder;
    FileIORead file;

    std::string Write(const std::string& content) {
        const std::string path = folder.Path("file");
        std::ofstream(path) << content;
        return path;
    }
};

TEST_F(ReadingFiles, NumbersFollowTheByteOrder) {
    ASSERT_EQ(file.openRead(Write("\x01\x02\x03\x04\x05\x06")), EmOk);
    uint32_t large = 0;
    uint16_t small = 0;
    EXPECT_EQ(file.readValue(large, small), EmOk);
    EXPECT_EQ(large, 0x04030201u);
    EXPECT_EQ(small, 0x0605);
    std::array<uint8_t, 2> bytes;
    file.ushortToBytes(0x0605, bytes);
    EXPECT_EQ(bytes, (std::array<uint8_t, 2>{5, 6}));

    // The order can change while the file is open and applies from the next number on. The same
    // bytes then give 0x01020304 instead of 0x04030201.
    file.bigEndian = true;
    file.seek(0);
    EXPECT_EQ(file.readValue(large, small), EmOk);
    EXPECT_EQ(large, 0x01020304u);
    EXPECT_EQ(small, 0x0506);
    file.ushortToBytes(0x0506, bytes);
    EXPECT_EQ(bytes, (std::array<uint8_t, 2>{5, 6}));
}

TEST_F(ReadingFiles, FirstFailureEndsThem) {
    const std::string path = Write("abcdef");
    ASSERT_EQ(file.openRead(path), EmOk);
    std::string bytes, none;
    EXPECT_EQ(file.seek(2), EmOk);
    EXPECT_EQ(file.readBytes(4, bytes), EmOk);
    EXPECT_EQ(bytes, "cdef");

    uint16_t number = 9;
    EXPECT_EQ(file.readValue(number), EmBeyondEnd);
    // Position 0 is valid, but the failure before it sticks until openRead, so callers may check
    // the status once after several reads.
    EXPECT_EQ(file.seek(0), EmBeyondEnd);
    EXPECT_EQ(file.readValue(number), EmBeyondEnd);
    EXPECT_EQ(number, 9);

    ASSERT_EQ(file.openRead(path), EmOk);
    // The length has to be checked before room is made, as no string can be that long.
    EXPECT_EQ(file.readBytes(~uint64_t{0}, none), EmBeyondEnd);
    EXPECT_EQ(none, "");
    ASSERT_EQ(file.openRead(path), EmOk);
    EXPECT_EQ(file.seek(7), EmBeyondEnd);
}

TEST_F(ReadingFiles, FileThatShrinksIsUnreadable) {
    const std::string path = Write(std::string(3000000, 'x'));
    ASSERT_EQ(file.openRead(path), EmOk);
    // The reader still goes by the size it saw on opening, so the request passes the bounds check
    // and the read itself falls short.
    std::filesystem::resize_file(path, 2000000);
    std::vector<uint8_t> bytes(3000000);
    EXPECT_EQ(file.readBytes(bytes), EmUnreadable);
}

TEST_F(ReadingFiles, OnlyFilesOpen) {
    uint8_t byte;
    EXPECT_EQ(file.openRead(folder.Path("missing")), EmNotOpened);
    EXPECT_EQ(file.openRead(folder.Path()), EmNotOpened);
    // Opening a pipe for reading normally waits for a writer, so a reader that tried it would hang
    // here.
    ASSERT_EQ(mkfifo(folder.Path("pipe").c_str(), 0600), 0);
    EXPECT_EQ(file.openRead(folder.Path("pipe")), EmNotOpened);
    EXPECT_EQ(file.readValue(byte), EmNotOpened);
}

TEST_F(ReadingFiles, MakeRoomForAFewTimesTheirSizeAtMost) {
    const std::string path = Write(std::string(1000000, 'x'));
    ASSERT_EQ(file.openRead(path), EmOk);
    std::vector<uint8_t> bytes;
    // Five reads of the whole file pass and the sixth is refused, though each fits the file. The
    // bound of 100 ends the loop if there is no limit.
    int reads = 0;
    while (reads < 100 && file.seek(0) == EmOk && file.readBytes(1000000, bytes) == EmOk) ++reads;
    EXPECT_EQ(reads, 5);

    std::filesystem::resize_file(path, 1 << 30);  // all but the first megabyte is a hole
    ASSERT_EQ(file.openRead(path), EmOk);
    // 300 MB lie well inside this file of 1 GB, so it is not the end of the file that refuses
    // them.
    EXPECT_EQ(file.readBytes(300 << 20, bytes), EmBeyondEnd);
}

}  // namespace
