/*
 * Checks the parser for calibration buffers, which may be whole files with sections or bare
 * blocks, in either byte order. CalibrationWriter builds the buffers, FCamdata reads them in its
 * constructor, and the entries are then looked up by name. FCamdata works on the caller's memory
 * and may change it, so the tests watch the buffer as well as the entries. The later tests bend or
 * cut a buffer and expect a refusal or a reading that stays within its bounds.
 */
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"

#include <gtest/gtest.h>

#include <memory>

#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Util/Src/FException.h"
#include "tools/camera/CalibrationWriter.h"

namespace {

// Gives the message of the refusal, or an empty string if the buffer is accepted. The buffer comes
// by value because the constructor may write to it.
std::string Why(std::vector<uint8_t> buffer) {
    try {
        FCamdata data(buffer.data(), static_cast<unsigned int>(buffer.size()));
    } catch (const FException& e) {
        return e.Why();
    }
    return "";
}

// One entry of each kind, in two sections. GAIN in the second differs from Gain only in case, so
// it shows which of two equal names a lookup takes.
CalibrationWriter Entries(std::endian order) {
    CalibrationWriter writer(order);
    writer.Matrix<float>("Gain", {2, 3}, {1, 2, 3, 4, 5, 6.5})
        .Matrix<uint8_t>("Bytes", {3}, {7, 8, 9})
        .List("Modes", {{"Auto", "AutoGain"}, {"Flash", "FlashGain"}})
        .List("Empty", {})
        .Section()
        .Matrix<int16_t>("GAIN", {1}, {-2})
        .Matrix<int16_t>("Small", {2}, {-2, 300})
        .Text("Note", "abc")
        .Binary("Blob", std::vector<uint8_t>{1, 2});
    return writer;
}

// A second look at the same buffer must find the same, though the first one turned the numbers round.
TEST(FCamdata, FindsEntriesOfBothByteOrdersMoreThanOnce) {
    for (std::endian order : {std::endian::little, std::endian::big}) {
        for (std::vector<uint8_t> buffer : {Entries(order).File(), Entries(order).Blocks()}) {
            for (int time = 0; time < 2; ++time) {
                FCamdata data(buffer.data(), static_cast<unsigned int>(buffer.size()));
                unsigned int sizes[] = {2, 3}, otherSizes[] = {3, 2}, last[] = {1, 2};
                // Names are compared without case, and the first of two equal ones wins: this is
                // the float matrix, not the later GAIN.
                const FCamMatrix* gain = data.FindMatrix("gAIN", FCamMatrix::FLOAT32, 0, sizes);
                ASSERT_TRUE(gain);
                // Row 1, column 2 of a 2 x 3 matrix is element 1 x 3 + 2 = 5, the last one.
                EXPECT_EQ(gain->GetDataFLOAT32()[gain->GetOffset(last)], 6.5f);
                EXPECT_EQ(gain->GetDataINT16(), nullptr);
                EXPECT_EQ(data.FindMatrix("Gain", FCamMatrix::FLOAT32, 2, otherSizes), nullptr);
                EXPECT_EQ(data.FindMatrix("Gain", FCamMatrix::FLOAT32, 1, nullptr), nullptr);
                // The later GAIN has this type, but the search does not go on to it.
                EXPECT_EQ(data.FindMatrix("Gain", FCamMatrix::INT16, 0, nullptr), nullptr);
                // 300 is 0x012C. With its bytes the wrong way round it would read 0x2C01, or
                // 11265.
                EXPECT_EQ(data.FindMatrix("Small")->GetDataINT16()[1], 300);
                EXPECT_EQ(data.FindMatrix("Bytes")->GetDataUINT8()[2], 9);
                EXPECT_EQ(data.FindMatrix("Modes"), nullptr);

                unsigned int length = 9;
                // The text is taken by its length and not up to a terminator.
                EXPECT_EQ(std::string(data.FindTextBlock("note", length), 3), "abc");
                EXPECT_EQ(length, 3u);
                EXPECT_EQ(data.FindBinaryBlock("Blob", length)[1], 2);
                EXPECT_EQ(length, 2u);
                EXPECT_EQ(data.FindTextBlock("Blob", length), nullptr);
                // A block of another kind is no text, and the length left from the lookup before
                // must not survive.
                EXPECT_EQ(length, 0u);

                FPropList list(nullptr, "list");
                // An empty list is still found, so reading succeeds without adding a pair. False
                // is kept for names that are no list.
                EXPECT_TRUE(data.ReadPropList("Empty", &list));
                EXPECT_EQ(list.GetPropPairs(), nullptr);
                EXPECT_TRUE(data.ReadPropList("Modes", &list));
                EXPECT_TRUE(list.GetStrPropValue("Flash", "") == "FlashGain");
                EXPECT_FALSE(data.ReadPropList("Gain", &list));
            }
        }
    }
}

TEST(FCamdata, SaysWhyItRefuses) {
    std::vector<uint8_t> file = CalibrationWriter().Text("T", "abc").File();
    // Replaces the 32 bit word at a byte offset in a copy, so the cases do not disturb each other.
    auto with = [&](size_t at, uint32_t word) { return ByteWriter().Bytes(file).Set(at, word).Take(); };
    auto cut = [&](size_t size) { return std::vector<uint8_t>(file.begin(), file.begin() + size); };
    struct {
        std::vector<uint8_t> buffer;
        const char* why;
    } cases[] = {
        {{}, "FCamdata: initialized with NULL pointer or empty buffer."},
        {cut(3), "FCamdata: insufficient data for CAMb data.\n"},
        {{file.begin() + 28, file.end()}, "FCamdata: cam data is not CAMb file or CAMb data blocks."},
        {cut(27), "FCamdata: Insufficient data for header.\n"},
        {with(4, 0x10000), "FCamdata: Incompatible version.\n"},
        {with(8, 0xFFFFFFF0), "FCamdata: Insufficient data for section header.\n"},
        {cut(47), "FCamdata: Insufficient data for section header.\n"},
        {with(28, 0), "FCamdata: Expected a data section.\n"},
        {with(32, 0x20000), "FCamdata: Incompatible data section version.\n"},
        {with(36, 0), "FCamdata: Insufficient data for data section.\n"},
        {with(36, 1000), "FCamdata: Insufficient data for data section.\n"},
        {with(8, static_cast<uint32_t>(file.size())), ""},
    };
    // The cases follow the parser's way in: the buffer itself, the file header of 28 bytes, then
    // the section behind it. A section size of 0 is refused like one beyond the end. The last case
    // places the first section exactly at the end of the file, which makes a file without entries
    // and is accepted.
    for (const auto& c : cases) EXPECT_EQ(Why(c.buffer), c.why);
}

// Blocks beside one that does not parse are not to be trusted, other sections are. Without sections what comes before
// it stays: there is nothing else.
TEST(FCamdata, DropsTheSectionOfABrokenMatrix) {
    std::vector<uint8_t> none(24);
    CalibrationWriter writer;
    writer.Matrix<int16_t>("Before", {1}, {1}).Block("CMbM", 1, "Broken", none);
    // Other comes behind the broken block. Only a section of its own lets the parser reach it.
    writer.Section().Matrix<int16_t>("Other", {1}, {2});
    for (bool sections : {true, false}) {
        std::vector<uint8_t> buffer = sections ? writer.File() : writer.Blocks();
        FCamdata data(buffer.data(), static_cast<unsigned int>(buffer.size()));
        // With sections, Before goes down with its section and Other survives. Without them it is
        // the reverse, as reading ends at the broken block.
        EXPECT_EQ(data.FindMatrix("Before") != nullptr, !sections);
        EXPECT_EQ(data.FindMatrix("Other") != nullptr, sections);
    }
}

// Else a second try would take the converted part for sound data.
TEST(FCamdata, LeavesARefusedBufferAsItWas) {
    // The element type that is refused comes last, behind entries whose numbers have to be turned
    // on a little-endian host.
    const std::vector<uint8_t> file = Entries(std::endian::big).Matrix<uint64_t>("Long", {1}, {1}).File();
    std::vector<uint8_t> buffer = file;
    EXPECT_THROW(FCamdata(buffer.data(), static_cast<unsigned int>(buffer.size())), FException);
    EXPECT_EQ(buffer, file);
}

TEST(FCamdata, AlignsElementsThatLieOddly) {
    std::vector<uint8_t> buffer = CalibrationWriter().Matrix<float>("Gain", {2}, {1.5, 2.5}).Blocks();
    buffer.insert(buffer.begin() + 52, 0);  // the elements and the end of the block come one byte later
    // These are the low bytes of the block's end and of the offset of its elements. Both have to
    // grow with the inserted byte, or the block would no longer fit its contents.
    buffer[8]++, buffer[36]++;
    FCamdata data(buffer.data(), static_cast<unsigned int>(buffer.size()));
    ASSERT_TRUE(data.FindMatrix("Gain"));
    const float* gain = data.FindMatrix("Gain")->GetDataFLOAT32();
    // The elements now start at byte 53, which no float may do, so the pointer has to lead to an
    // aligned place.
    EXPECT_EQ(reinterpret_cast<uintptr_t>(gain) % alignof(float), 0u);
    EXPECT_EQ(gain[0] + gain[1], 4);
}

// The buffer has its exact size, so that the address sanitizer sees every step beyond it.
void ReadAll(const std::vector<uint8_t>& bytes, size_t size) {
    auto buffer = std::make_unique<uint8_t[]>(size);
    // Only the first size bytes are copied; size must not exceed the vector's.
    std::copy_n(bytes.begin(), size, buffer.get());
    try {
        FCamdata data(buffer.get(), static_cast<unsigned int>(size));
        uint64_t sum = 0;
        for (const char* name : {"Gain", "Bytes", "Small", "Modes", "Empty", "Note", "Blob"}) {
            unsigned int length;
            if (const FCamMatrix* matrix = data.FindMatrix(name)) {
                // The data pointer is null for another element type, which skips the loop. The sum
                // makes use of what was read.
                for (uint64_t i = 0; matrix->GetDataFLOAT32() && i < matrix->GetElementCount(); ++i)
                    sum += matrix->GetDataFLOAT32()[i] > 0;
                for (uint64_t i = 0; matrix->GetDataUINT8() && i < matrix->GetElementCount(); ++i)
                    sum += matrix->GetDataUINT8()[i];
            }
            if (const char* text = data.FindTextBlock(name, length)) sum += std::string(text, length).size();
            if (const unsigned char* blob = data.FindBinaryBlock(name, length)) {
                for (unsigned int i = 0; i < length; ++i) sum += blob[i];
            }
            FPropList list(nullptr, "list");
            data.ReadPropList(name, &list);
        }
        EXPECT_LT(sum, 1u << 20);
    } catch (const FException&) {
    }
}

TEST(FCamdata, StaysInsideABufferThatIsCutOrBent) {
    for (std::endian order : {std::endian::little, std::endian::big}) {
        std::vector<uint8_t> file = Entries(order).File();
        // Every length from nothing to the whole file, so that each field is cut off once.
        for (size_t size = 0; size <= file.size(); ++size) ReadAll(file, size);
        for (size_t at = 0; at + 4 <= file.size(); at += 4) {
            // Small values make sizes and offsets too short. The large ones lie around the sign
            // bit or so close to 2^32 that adding to them in 32 bits wraps: 0xFFFFFFF0 + 16 is 0.
            for (uint32_t value : {0u, 1u, 3u, 27u, 0x100u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFF0u, 0xFFFFFFFFu}) {
                ReadAll(ByteWriter(order).Bytes(file).Set(at, value).Get(), file.size());
            }
        }
    }
}

// Each of these pairs leads to the same long text.
TEST(FCamdata, DoesNotUnfoldAListThatRepeatsOneText) {
    constexpr uint32_t pairs = 100000, header = 28;
    ByteWriter record;
    // The texts start at 28 + 8 + 800000 = 800036, counted from the start of the block. The pairs
    // are all zero, so each name and value is the text at that place. Copying 1 MiB for 100000
    // pairs would take about 100 GB out of a buffer below 2 MB.
    record.Put(pairs).Put(header + 8 + 8 * pairs).Zeros(8 * pairs).Text(std::string(1 << 20, 'x')).Zeros(1);
    std::vector<uint8_t> buffer = CalibrationWriter().Block("CMbP", 1, "Bomb", record.Get()).Blocks();
    FCamdata data(buffer.data(), static_cast<unsigned int>(buffer.size()));
    FPropList list(nullptr, "list");
    EXPECT_FALSE(data.ReadPropList("Bomb", &list));
    // The refusal must not leave some of the pairs in the list.
    EXPECT_EQ(list.GetPropPairs(), nullptr);
}

}  // namespace
