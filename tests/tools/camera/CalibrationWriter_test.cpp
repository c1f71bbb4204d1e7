/*
 * Compares the bytes of CalibrationWriter with blocks put together word by word through
 * ByteWriter, in both byte orders, and checks that a matrix of the wrong length is refused.
 */
#include "tools/camera/CalibrationWriter.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

// Kinds are given as the numbers that readers compare with, so a wrong byte order of theirs would show.
TEST(CalibrationWriter, LaysBlocksOutInBothByteOrders) {
    for (std::endian order : {std::endian::little, std::endian::big}) {
        ByteWriter matrix(order), file(order);
        auto words = [](ByteWriter& out, std::initializer_list<uint32_t> values) {
            for (uint32_t value : values) out.Put(value);
        };
        // The sizes add up: five words make 20 bytes, where the name starts; with its zeros it
        // ends at 28, and nine more words end at 64. The elements start at 28 + 24 = 52.
        words(matrix, {0x4D624D43, 0x20000, 64, 20, 28});
        matrix.Text("Gain").Zeros(4);
        words(matrix, {3, 1, 52, 3, 0, 0, 0x3F800000, 0x40000000, 0xBF000000});
        EXPECT_EQ(CalibrationWriter(order).Matrix<float>("Gain", {3}, {1, 2, -0.5}).Blocks(), matrix.Get());

        words(file, {0x624D4346, 0x20000, 28, 0, 0, 0, 0});
        words(file, {0x48624D43, 0x10000, 52, 0, 20, 0x54624D43, 0x10000, 32, 20, 24});
        file.Text("T").Zeros(3).Put(3u).Text("abc").Zeros(1);
        // Section() begins a new section, and as nothing follows, it is written as a bare header
        // of 20 bytes.
        words(file, {0x48624D43, 0x10000, 20, 0, 20});
        EXPECT_EQ(CalibrationWriter(order).Text("T", "abc").Section().File(), file.Get());
    }
}

TEST(CalibrationWriter, RefusesElementsThatDoNotFillTheSizes) {
    EXPECT_THROW(CalibrationWriter().Matrix<uint16_t>("Gain", {2, 3}, {1, 2, 3, 4, 5}), std::invalid_argument);
}

}  // namespace
