/*
 * Decodes three separately coded planes into interleaved pixels. One lookup table is built from
 * the caller's codes and shared by the planes; each then gets its own reader and start value, and
 * fills every third number of the output, row by row.
 */
#include "huffcodec/Huffman30.h"

#include <algorithm>
#include <vector>

#include "huffcodec/PlaneReader.h"

namespace {

constexpr int CodeCount = 13;
// The lookup takes one bit more than this, since the first bit of a difference tells its sign.
constexpr int LongestCode = 12;
constexpr uint16_t LargestSample = 0xFFF;
using Reader = PlaneReader<LongestCode + 1>;

// The first code that the window begins with. A code of impossible length ends the search.
Category SearchHuffTable(uint32_t window, const uint16_t* codes, const uint16_t* lengths) {
    for (int i = 0; i < CodeCount && lengths[i] >= 1 && lengths[i] <= LongestCode; ++i) {
        // Codes are left-aligned in 12 bits, and the shift by 20 brings them to the top of the
        // window: 0xE00 with length 3 matches whatever begins with 111.
        if ((window ^ uint32_t{codes[i]} << 20) >> (32 - lengths[i]) == 0) return {i, lengths[i]};
    }
    return {};
}

template <class Sample>
void ReadChannel(Reader reader, int columns, int rows, Sample* output) {
    std::vector<uint16_t> row(columns);
    int samples = columns;
    // A short row is still stored as far as it goes, then ends the plane; the output behind it
    // stays untouched.
    for (int y = 0; y < rows && samples == columns; ++y) {
        samples = reader.ReadRow(row.data(), columns);
        for (int x = 0; x < samples; ++x, output += 3) *output = row[x];
    }
}

}  // namespace

int HuffmanDecode30(const void* coded, void* output, int columns, int rows, const int32_t planeSizes[3],
                    const uint16_t* codes, const uint16_t* lengths, const uint16_t* initialValues, bool floatOutput) {
    const DifferenceCode<LongestCode + 1> code(
        [&](uint32_t window) { return SearchHuffTable(window, codes, lengths); });
    const uint8_t* plane = static_cast<const uint8_t*>(coded);
    for (int i = 0; i < 3; ++i) {
        const size_t size = std::max(0, planeSizes[i]);
        const Reader reader(BitReader(plane, size), code, initialValues[i], LargestSample);
        if (floatOutput) {
            ReadChannel(reader, columns, rows, static_cast<float*>(output) + i);
        } else {
            ReadChannel(reader, columns, rows, static_cast<uint16_t*>(output) + i);
        }
        // Planes begin at multiples of 16 bytes: after one of 20 bytes the next is 32 further on.
        plane += (size + 15) / 16 * 16;
    }
    return 0;
}
