#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <vector>

// The raw data formats 37 to 42 decoded the plain way: for every sample a window of four bytes and a search through the
// codes. Four zero bytes must follow each plane.
struct PlainDecode31 {
    const uint8_t* coded;
    float* output;
    int columns, rows;
    const int32_t* planeSizes;
    const uint16_t *codes, *lengths, *initialValues, *planeColumns, *planeRows;
    bool isSigned;

    void Decode() const {
        int stride = 3;
        for (int i = 0; i < 3; ++i) stride += IsFull(i) ? 3 : 0;
        int64_t start = 0;
        for (int i = 0; i < 3; ++i) {
            DecodePlane(i, start, stride);
            start += (planeSizes[i] + 15) / 16 * 16;
        }
    }

private:
    struct Code {
        uint32_t length, bits;
    };
    bool IsFull(int plane) const { return planeColumns[plane] >= 2 * planeColumns[0]; }

    void DecodePlane(int plane, int64_t position, int stride) const {
        static constexpr uint8_t masks[8] = {0x00, 0x80, 0xC0, 0xE0, 0xF0, 0xF8, 0xFC, 0xFE};
        Code table[15];
        for (int i = 0; i < 15; ++i) table[i] = {lengths[i], codes[i] >> 4 & 0xFFu};
        const int64_t end = position + planeSizes[plane];
        std::vector<uint16_t> row(planeColumns[plane]), rowAbove, above[2];
        float* pixel = output + plane;
        uint32_t offset = 0;
        bool good = true;
        for (int y = 0; good && y < planeRows[plane]; ++y) {
            int x = 0;
            while (good && x < planeColumns[plane] && position < end) {
                const uint8_t* next = coded + position;
                const uint32_t window = uint32_t{next[0]} << 24 | next[1] << 16 | next[2] << 8 | next[3];
                const uint32_t bits = window << offset >> 24;
                uint32_t category = 0;
                while (category < 15 && (masks[table[category].length] & bits) != table[category].bits) ++category;
                if (category == 15) {
                    std::printf("Error in huffcodec: judge category failured at position (%d,%d)\n", x, y);
                    good = false;
                    break;
                }

                const uint32_t length = table[category].length;
                int difference = 0;
                if (category > 0) {
                    const uint32_t value = window << (offset + length);
                    difference = static_cast<int>(value >> (32 - category));
                    if (value >> 31 == 0) difference -= (1 << category) - 1;
                }
                offset += category + length;
                position += offset / 8;
                offset %= 8;

                const int predicted = x >= 2 ? row[x - 2] : y >= 2 ? above[y % 2][x] : initialValues[plane];
                row[x] = static_cast<uint16_t>(predicted + difference);
                good = row[x] < 0x4000;
                if (!good) std::printf("Error in huffcodec: invalid pixel value at position (%d,%d)\n", x, y);
                x += good;
            }
            above[y % 2].assign(row.begin(), row.begin() + std::min(x, 2));
            if (y >= rows) continue;
            const int stored = std::min(x, columns);
            if (!IsFull(plane)) {
                for (int i = 0; i < stored; ++i, pixel += stride) *pixel = Stored(row[i]);
            } else if (y % 2 == 0) {
                rowAbove = row;
            } else {
                for (int i = 0; i < stored / 2; ++i, pixel += stride) {
                    pixel[0] = Stored(rowAbove[2 * i]);
                    pixel[1] = Stored(rowAbove[2 * i + 1]);
                    pixel[2] = Stored(row[2 * i]);
                    pixel[3] = Stored(row[2 * i + 1]);
                }
            }
        }
    }

    float Stored(uint16_t sample) const {
        return static_cast<float>(!isSigned ? sample : 2 * (sample < 0x2000 ? sample : sample - 0x4000));
    }
};
