#include "huffcodec/Huffman31.h"

#include <immintrin.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <memory>
#include <new>
#include <optional>
#include <span>
#include <thread>
#include <vector>

#include "huffcodec/PlaneReader.h"
#include "huffcodec/SpecialPixInfo.h"

const int iHUFFMAN_TABLE_ELEMENTS = 15;
const uint8_t ulCODE_MASK[8] = {0x00, 0x80, 0xC0, 0xE0, 0xF0, 0xF8, 0xFC, 0xFE};

namespace {

constexpr uint16_t LargestSample = 0x3FFF;
constexpr int64_t PieceBytes = 256 << 10;

// Some sensors have special pixels on a regular grid. Their values are appended to the rows of a plane.
constexpr int SpecialPixelColumns = 16;
constexpr int SpecialPixelRows = 4;
constexpr int SensorColumns = 2944;  // a row has at most as many special values as it is longer than this

using Reader = PlaneReader<8>;

struct Plane {
    int columns = 0;
    int rows = 0;
    bool fullResolution = false;
    SpecialPixInfo special;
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
            plane.special.flag = 1;
            if (plane.columns != columns && columns >= SpecialPixelColumns && rows >= SpecialPixelRows) {
                plane.special.SetSpecialPixInfo(0, 0, SpecialPixelColumns, SpecialPixelRows,
                                                columns - SpecialPixelColumns, rows - SpecialPixelRows);
            }
        }
    }
}

// The first code that the window begins with. Of the 12 bits of a code the top 8 count.
Category judgeCategory(uint32_t window, const uint16_t* codes, const uint16_t* lengths) {
    for (int i = 0; i < iHUFFMAN_TABLE_ELEMENTS; ++i) {
        const int length = lengths[i] & 0xFF;
        if (length <= 7 && (window >> 24 & getCodeMask(length)) == (codes[i] >> 4 & 0xFFu)) return {i, length};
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

// What a thread has to decode pieces of planes with.
struct Workplace {
    std::optional<ReadAhead<8>> ahead;  // missing when memory is short
    std::unique_ptr<uint16_t[]> samples;
    int64_t room;  // for samples
};

// Decodes one plane into the output, piece by piece. Threads that have a piece each read its differences ahead, make
// samples of them in turn, and store these side by side again.
class PlaneDecoder {
public:
    PlaneDecoder(const BitReader& data, const DifferenceCode<8>& code, uint16_t initialValue, const Plane& plane,
                 bool isSigned, int width, int height, int pieces, float* output, int stride)
        : m_data(data),
          m_reader(data, code, initialValue, LargestSample),
          m_plane(plane),
          m_scale(plane.fullResolution ? 2 : 1),
          m_signed(isSigned),
          m_width(width),
          m_height(height),
          m_pieces(pieces),
          m_output(output),
          m_stride(stride) {}

    // With what rows that begin in it have behind it.
    int64_t BitsOfPiece() const {
        const int64_t bits = m_data.BitsLeft();
        return bits / m_pieces + std::min(bits / m_pieces, bits / std::max(1, m_plane.rows) * m_scale * 5 / 4);
    }
    int64_t SamplesOfPixels() const { return int64_t{m_scale} * m_plane.columns; }  // of a row of pixels

    // Each piece once. Those before it must be done or on their way.
    void Decode(int piece, Workplace& work) {
        const int64_t from = Start(piece);
        if (work.ahead) work.ahead->Read(m_data.End(), from, std::min<int64_t>(0, from + BitsOfPiece()));

        for (int turn = m_turn; turn != piece; turn = m_turn) m_turn.wait(turn);
        const int64_t end = piece + 1 < m_pieces ? Start(piece + 1) : INT64_MAX;
        int first = m_y, last = m_y;
        int samples = m_plane.columns;  // in the last row
        auto store = [&] {
            uint16_t* pixels = work.samples.get();
            for (; first < last; pixels += SamplesOfPixels()) {
                const int y = first++;
                Store(y, pixels, first < last ? m_plane.columns : samples);
            }
        };
        for (; m_y < m_height && -m_reader.BitsLeft() < end; last = ++m_y) {
            if ((last - first + 1) * SamplesOfPixels() > work.room) store();
            uint16_t* row = &work.samples[(last - first) * SamplesOfPixels()];
            for (int i = 0; i < m_scale; ++i, row += m_plane.columns) samples = ReadRow(work.ahead, row);
            if (samples < m_plane.columns) m_height = m_y;
        }
        m_turn = piece + 1;
        m_turn.notify_all();
        store();
    }

private:
    int64_t Start(int piece) const { return m_data.BitsLeft() * piece / m_pieces - m_data.BitsLeft(); }

    // Answers how many samples it got: none when the plane is over.
    int ReadRow(const std::optional<ReadAhead<8>>& ahead, uint16_t* row) {
        if (m_row == m_plane.rows || m_broken) return 0;
        int columns = m_plane.columns;
        if (!ahead || !m_reader.ReadRow(*ahead, row, columns)) columns = m_reader.ReadRow(row, columns);
        m_broken = columns < m_plane.columns;
        if (m_broken) ReportStop(columns);
        ++m_row;
        return columns;
    }

    void ReportStop(int column) const {
        if (m_reader.WhyStopped() == Reader::Stop::NoCategory) {
            std::printf("Error in huffcodec: judge category failured at position (%d,%d)\n", column, m_row);
        } else if (m_reader.WhyStopped() == Reader::Stop::InvalidSample) {
            std::printf("Error in huffcodec: invalid pixel value at position (%d,%d)\n", column, m_row);
        }
    }

    // A row of pixels: one row of the plane, or two at full resolution, of which the last one has so many samples.
    void Store(int y, uint16_t* top, int samples) const {
        if (samples == 0) return;
        const int columns = m_plane.columns;
        for (int i = 0; i < m_scale; ++i) {
            uint16_t* row = top + i * columns;
            const int count = i + 1 < m_scale ? columns : samples;
            if (m_plane.special.stepY && y % m_plane.special.stepY == 0) {
                RestoreSpecialPixels(row, count, m_scale * m_width, m_scale);
            }
            if (m_signed) DoubleSigned(row, count);
        }
        if (!m_plane.fullResolution) {
            float* output = m_output + ptrdiff_t{1} * y * std::min(columns, m_width) * m_stride;
            samples = std::min(samples, m_width);
            for (int x = 0; x < samples; ++x, output += m_stride) *output = static_cast<int16_t>(top[x]);
            return;
        }
        float* output = m_output + ptrdiff_t{1} * y * m_width * m_stride;
        const uint16_t* bottom = top + columns;
        const int blocks = std::min(samples / 2, m_width);
        for (int x = 0; x < blocks; ++x) {
            const __m128i block = _mm_unpacklo_epi32(_mm_loadu_si32(top + 2 * x), _mm_loadu_si32(bottom + 2 * x));
            _mm_storeu_ps(output + ptrdiff_t{x} * m_stride, _mm_cvtepi32_ps(_mm_cvtepi16_epi32(block)));
        }
    }

    const BitReader m_data;
    Reader m_reader;
    const Plane m_plane;
    const int m_scale;  // rows of the plane to a row of pixels
    const bool m_signed;
    const int m_width;  // in pixels
    int m_height;       // ends with what can be decoded
    const int m_pieces;
    float* const m_output;
    const int m_stride;           // floats from pixel to pixel
    std::atomic<int> m_turn = 0;  // the piece whose samples come next
    int m_row = 0;
    int m_y = 0;  // in pixels
    bool m_broken = false;
};

// Decodes planes side by side, on all processors. Short of memory, it does with what a row takes.
void DecodeTogether(std::span<PlaneDecoder> planes, int pieces, const DifferenceCode<8>& code) {
    int64_t bits = 0, row = 0;
    for (const PlaneDecoder& plane : planes) {
        bits = std::max(bits, plane.BitsOfPiece());
        row = std::max(row, plane.SamplesOfPixels());
    }
    auto equip = [&](Workplace& work) {
        try {
            const int64_t room = row + bits;  // a sample has a bit or more
            auto samples = std::make_unique_for_overwrite<uint16_t[]>(room);
            work.ahead.emplace(code, bits);
            work.samples = std::move(samples);
            work.room = room;
        } catch (const std::bad_alloc&) {
        }
        return work.ahead.has_value();
    };
    std::atomic<int> next = 0;
    auto decode = [&](Workplace& work) {
        for (int piece = next++; piece < pieces; piece = next++) {
            for (PlaneDecoder& plane : planes) plane.Decode(piece, work);
        }
    };

    Workplace own{{}, std::make_unique_for_overwrite<uint16_t[]>(row), row};
    std::vector<std::jthread> threads;
    try {
        for (int i = 1; i < std::min<int>(pieces, std::thread::hardware_concurrency()); ++i) {
            threads.emplace_back([&] {
                Workplace work{};
                if (equip(work)) decode(work);
            });
        }
    } catch (const std::exception&) {  // no more threads to be had
    }
    equip(own);
    decode(own);
}

}  // namespace

int HuffmanDecode31(const void* coded, void* output, int columns, int rows, const int32_t planeSizes[3],
                    const uint16_t codes[18], const uint16_t lengths[18], const uint16_t* initialValues, int, int,
                    int dataFormat, uint32_t dataSize, const uint16_t planeColumns[3], const uint16_t planeRows[3]) {
    Plane planes[3];
    for (int i = 0; i < 3; ++i) planes[i] = {planeColumns[i], planeRows[i], false, {}};
    setUpParameters(planes, columns, rows, dataFormat);
    int stride = 3;
    for (const Plane& plane : planes) stride += plane.fullResolution ? 3 : 0;
    if (stride > 3) {
        columns /= 2;
        rows /= 2;
    }

    const DifferenceCode<8> code([&](uint32_t window) { return judgeCategory(window, codes, lengths); });
    const int64_t dataEnd = dataSize > 0 ? dataSize : INT64_MAX;
    int64_t starts[3], sizes[3], start = 0;
    for (int i = 0; i < 3; ++i) {
        starts[i] = start;
        sizes[i] = std::clamp<int64_t>(planeSizes[i], 0, std::max<int64_t>(0, dataEnd - start));
        start += (sizes[i] + 15) / 16 * 16;
    }
    const int pieces = static_cast<int>(*std::max_element(sizes, sizes + 3) / PieceBytes) + 1;
    auto decoder = [&](int i) {
        const BitReader data(static_cast<const uint8_t*>(coded) + starts[i], sizes[i]);
        return PlaneDecoder(data, code, initialValues[i], planes[i], dataFormat % 2 == 0, columns, rows, pieces,
                            static_cast<float*>(output) + i, stride);
    };
    PlaneDecoder decoders[3] = {decoder(0), decoder(1), decoder(2)};
    if (!planes[0].fullResolution && !planes[1].fullResolution) {
        DecodeTogether(decoders, pieces, code);
    } else {  // they share the memory of a pixel, and the last one counts
        for (PlaneDecoder& plane : decoders) DecodeTogether({&plane, 1}, pieces, code);
    }
    return 0;
}
