#include "huffcodec/Huffman31.h"

#include <immintrin.h>

#include <algorithm>
#include <cstdio>
#include <span>
#include <system_error>
#include <thread>
#include <vector>

#include "huffcodec/PlaneReader.h"

const int iHUFFMAN_TABLE_ELEMENTS = 15;
const uint8_t ulCODE_MASK[8] = {0x00, 0x80, 0xC0, 0xE0, 0xF0, 0xF8, 0xFC, 0xFE};

namespace {

constexpr uint16_t LargestSample = 0x3FFF;

// Some sensors have special pixels on a regular grid. Their values are appended to the rows of a plane.
constexpr int SpecialPixelColumns = 16;
constexpr int SpecialPixelRows = 4;
constexpr int SensorColumns = 2944;  // a row has at most as many special values as it is longer than this

using Reader = PlaneReader<8>;

struct Plane {
    int columns = 0;
    int rows = 0;
    bool fullResolution = false;
    bool specialPixels = false;
};

void setUpParameters(Plane (&planes)[3], int width, int height, int dataFormat) {
    if (dataFormat == 31 || dataFormat == 32) {
        for (Plane& plane : planes) plane.fullResolution = plane.rows >= 2 * planes[0].rows;
    } else if (dataFormat >= 37 && dataFormat <= 42) {
        for (Plane& plane : planes) plane.fullResolution = plane.columns >= 2 * planes[0].columns;
    } else if (dataFormat == 35 || dataFormat == 36) {
        if (width > 4000) {
            width /= 2;
            height /= 2;
        }
        int columns = width;
        int rows = height;
        for (Plane& plane : planes) {
            plane.fullResolution = plane.columns >= 2 * width;
            if (plane.fullResolution) {
                columns = 2 * width;
                rows = 2 * height;
            }
            plane.specialPixels =
                plane.columns != columns && columns >= SpecialPixelColumns && rows >= SpecialPixelRows;
        }
    }
}

// The first code that the window begins with. Of the 12 bits of a code the top 8 count.
Category judgeCategory(uint32_t window, const uint16_t* codes, const uint16_t* lengths) {
    for (int i = 0; i < iHUFFMAN_TABLE_ELEMENTS; ++i) {
        const int length = lengths[i] & 0xFF;
        if (length <= 7 && (window >> 24 & ulCODE_MASK[length]) == (codes[i] >> 4 & 0xFFu)) return {i, length};
    }
    return {};
}

// Moves the values behind column `width` of a row to the special pixels, each of which is `scale` samples wide.
void RestoreSpecialPixels(uint16_t* row, int columns, int width, int scale) {
    const int end = std::min(columns, width + std::max(0, columns - SensorColumns));
    int next = width;
    for (int x = 0; x < width; x += scale * SpecialPixelColumns) {
        for (int i = 0; i < scale && next < end; ++i) row[x + i] = row[next++];
    }
}

// Reads 14-bit samples as signed numbers and doubles them.
void DoubleSigned(uint16_t* samples, int count) {
    for (int i = 0; i < count; ++i) samples[i] = static_cast<uint16_t>(static_cast<int16_t>(samples[i] << 2) >> 1);
}

// Decodes one plane into the output, row by row.
class PlaneDecoder {
public:
    PlaneDecoder(const Reader& reader, const Plane& plane, bool isSigned, int width, float* output, int stride)
        : m_reader(reader),
          m_plane(plane),
          m_signed(isSigned),
          m_width(width),
          m_output(output),
          m_stride(stride),
          m_rows(size_t{2} * plane.columns) {}

    // The next row of pixels: one row of the plane, or two at full resolution.
    void DecodePixels() {
        uint16_t* top = m_rows.data();
        if (!m_plane.fullResolution) {
            const int samples = std::min(DecodeRow(top, 1), m_width);
            for (int x = 0; x < samples; ++x, m_output += m_stride) *m_output = static_cast<int16_t>(top[x]);
            return;
        }
        uint16_t* bottom = top + m_plane.columns;
        DecodeRow(top, 2);
        const int blocks = std::min(DecodeRow(bottom, 2) / 2, m_width);
        for (int x = 0; x < blocks; ++x) {
            const __m128i block = _mm_unpacklo_epi32(_mm_loadu_si32(top + 2 * x), _mm_loadu_si32(bottom + 2 * x));
            _mm_storeu_ps(m_output + ptrdiff_t{x} * m_stride, _mm_cvtepi32_ps(_mm_cvtepi16_epi32(block)));
        }
        m_output += ptrdiff_t{m_width} * m_stride;
    }

private:
    // Answers how many samples it got: none when the plane is over.
    int DecodeRow(uint16_t* row, int scale) {
        if (m_row == m_plane.rows) return 0;
        const int columns = m_reader.ReadRow(row, m_plane.columns);
        if (m_plane.specialPixels && m_row / scale % SpecialPixelRows == 0) {
            RestoreSpecialPixels(row, columns, scale * m_width, scale);
        }
        if (m_signed) DoubleSigned(row, columns);
        if (columns < m_plane.columns) {
            ReportStop(columns);
            m_plane.rows = m_row;
        } else {
            ++m_row;
        }
        return columns;
    }

    void ReportStop(int column) const {
        if (m_reader.WhyStopped() == Reader::Stop::NoCategory) {
            std::printf("Error in huffcodec: judge category failured at position (%d,%d)\n", column, m_row);
        } else if (m_reader.WhyStopped() == Reader::Stop::InvalidSample) {
            std::printf("Error in huffcodec: invalid pixel value at position (%d,%d)\n", column, m_row);
        }
    }

    Reader m_reader;
    Plane m_plane;
    bool m_signed;
    int m_width;  // in pixels
    float* m_output;
    int m_stride;  // floats from pixel to pixel
    int m_row = 0;
    std::vector<uint16_t> m_rows;
};

}  // namespace

int HuffmanDecode31(const void* coded, void* output, int columns, int rows, const int32_t planeSizes[3],
                    const uint16_t codes[18], const uint16_t lengths[18], const uint16_t* initialValues, int, int,
                    int dataFormat, uint32_t dataSize, const uint16_t planeColumns[3], const uint16_t planeRows[3]) {
    Plane planes[3];
    for (int i = 0; i < 3; ++i) planes[i] = {planeColumns[i], planeRows[i]};
    setUpParameters(planes, columns, rows, dataFormat);
    int stride = 3;
    for (const Plane& plane : planes) stride += plane.fullResolution ? 3 : 0;
    if (stride > 3) {
        columns /= 2;
        rows /= 2;
    }

    const DifferenceCode<8> code([&](uint32_t window) { return judgeCategory(window, codes, lengths); });
    const int64_t dataEnd = dataSize > 0 ? dataSize : INT64_MAX;
    int64_t start = 0;
    std::vector<PlaneDecoder> decoders;
    for (int i = 0; i < 3; ++i) {
        const int64_t size = std::clamp<int64_t>(planeSizes[i], 0, std::max<int64_t>(0, dataEnd - start));
        const BitReader data(static_cast<const uint8_t*>(coded) + start, size);
        decoders.emplace_back(Reader(data, code, initialValues[i], LargestSample), planes[i], dataFormat % 2 == 0,
                              columns, static_cast<float*>(output) + i, stride);
        start += (size + 15) / 16 * 16;
    }
    // Row by row, as the planes share the memory of a pixel.
    auto decode = [&](std::span<PlaneDecoder> some) {
        for (int y = 0; y < rows; ++y) {
            for (PlaneDecoder& decoder : some) decoder.DecodePixels();
        }
    };
    // The last plane takes as long as the others together, or longer. Where their samples don't overlap, it is decoded
    // beside them.
    const std::span all(decoders);
    std::thread beside;
    if (!planes[0].fullResolution && !planes[1].fullResolution) {
        try {
            beside = std::thread(decode, all.first(2));
        } catch (const std::system_error&) {  // no thread to be had
        }
    }
    decode(beside.joinable() ? all.last(1) : all);
    if (beside.joinable()) beside.join();
    return 0;
}
