/*
 * Enlarges a small noisy picture and its retinex map with OriginalPellionUpsampling and
 * CustomOutputProcess. The fixture makes the enlarged picture in parts of a given number of rows
 * and copies each part out before the lent memory is used again, so that results of different part
 * sizes can be compared byte for byte. Other tests follow the grain in the blue channel, the
 * output types, and a shortage of memory.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/Upsampling.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

namespace {

constexpr FSize kSize(131, 97);

struct Enlarged {
    Picture<FPixelClass48RGB> image;
    Picture<FPixelClass16SMono> retinex;
};

class Upsampling : public testing::Test {
protected:
    // The whole picture, made in parts of so many rows.
    Enlarged Enlarge(int rowsAtOnce, const EnlargementOptions& options) {
        Enlarged whole = {{kSize.GetCols(), kSize.GetRows()}, {kSize.GetCols(), kSize.GetRows()}};
        for (int first = 0; first < kSize.GetRows(); first += rowsAtOnce) {
            // The last part takes what is left: 97 rows in parts of 60 are 60 and 37. Rows of a
            // part count from 0, wherever it lies in the whole.
            const int rows = std::min(rowsAtOnce, kSize.GetRows() - first);
            MEM_INFO memory(m_aMemory.data(), m_aMemory.size());
            Scratch scratch(memory);
            const EnlargedRows part = OriginalPellionUpsampling(image, retinex, kSize, first, rows, options, scratch);
            for (int y = 0; y < rows; ++y) {
                std::copy_n(part.image.GetRowPtr(y), kSize.GetCols(), whole.image.GetRowPtr(first + y));
                std::copy_n(part.retinex.GetRowPtr(y), kSize.GetCols(), whole.retinex.GetRowPtr(first + y));
            }
        }
        return whole;
    }

    Picture<FPixelClass48RGB> image = Paint<FPixelClass48RGB>(53, 39, Noise(1000, 20000));
    Picture<FPixelClass16SMono> retinex = Paint<FPixelClass16SMono>(53, 39, Noise(-900, 900));
    // GoogleTest builds the fixture anew for each test, so a test can shrink this memory or
    // repaint the image without harm to the others.
    std::vector<unsigned char> m_aMemory = std::vector<unsigned char>(200000);
};

TEST_F(Upsampling, PartsJoinWithoutASeam) {
    for (bool grain : {false, true}) {
        const EnlargementOptions options = {grain, grain};
        const Enlarged whole = Enlarge(kSize.GetRows(), options);
        for (int rows : {1, 7, 60}) {
            const Enlarged parts = Enlarge(rows, options);
            EXPECT_EQ(std::memcmp(parts.image.begin(), whole.image.begin(), whole.image.GetBytes()), 0) << rows;
            EXPECT_EQ(std::memcmp(parts.retinex.begin(), whole.retinex.begin(), whole.retinex.GetBytes()), 0) << rows;
        }
    }
}

TEST_F(Upsampling, GrainKeepsItsSize) {
    const Enlarged enlarged = Enlarge(50, {true, false});
    // Blue is laid out in tiles of the source size, not stretched: columns 52 and 53 read source
    // columns 52 and 0, and row 96 reads row 96 - 2 * 39 = 18.
    for (int y : {0, 38, 39, 96}) {
        for (int x : {0, 52, 53, 130}) {
            EXPECT_EQ(enlarged.image.PixelAt(x, y)->b, image.PixelAt(x % 53, y % 39)->b) << x << ", " << y;
        }
    }
}

template <class Pixel>
void ExpectEvenOutput(int value, int wanted) {
    const auto image = Paint<FPixelClass48RGB>(20, 10, Flat{static_cast<double>(value)});
    // Holds rows 11 to 13 of an enlarged picture of 20 rows, so the output is a part taken from
    // its middle.
    const Picture<Pixel> output(40, 3);
    std::vector<unsigned char> bytes(20000);
    MEM_INFO memory(bytes.data(), bytes.size());
    Scratch scratch(memory);
    CustomOutputProcess(image, {40, 20}, 11, {}, scratch, output);
    for (const Pixel& pixel : output) {
        ASSERT_EQ(pixel.r, wanted);
        ASSERT_EQ(pixel.b, wanted);
    }
}

TEST_F(Upsampling, SuperResolutionFillsEveryKindOfOutput) {
    ExpectEvenOutput<FPixelClass24RGB>(200, 200);
    ExpectEvenOutput<FPixelClass32ARGB>(200, 200);
    ExpectEvenOutput<FPixelClass48RGB>(20000, 20000);
    // A float output is left unwritten without an exception: 200 goes in, and the picture still
    // holds 0.
    ExpectEvenOutput<FPixelClassFlt32RGB>(200, 0);
}

TEST_F(Upsampling, SuperResolutionDoesNotSeeTheGrain) {
    Picture<FPixelClass48RGB> outputs[2] = {{106, 78}, {106, 78}};
    for (const auto& output : outputs) {
        MEM_INFO memory(m_aMemory.data(), m_aMemory.size());
        Scratch scratch(memory);
        CustomOutputProcess(image, {106, 78}, 0, {true, false}, scratch, output);
        // Clears blue between the two passes, so equal reds show that nothing of it leaked into
        // them.
        for (FPixelClass48RGB& pixel : image) pixel.b = 0;
    }
    for (size_t i = 0; i < outputs[0].Count(); ++i) ASSERT_EQ(outputs[0].begin()[i].r, outputs[1].begin()[i].r) << i;
}

TEST_F(Upsampling, SaysWhenMemoryIsShort) {
    m_aMemory.resize(1000);
    EXPECT_THROW(Enlarge(50, {}), FExceptionLentMemory);
}

}  // namespace
