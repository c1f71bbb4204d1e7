/*
 * Builds calibration data as a run of named blocks, each padded to a multiple of four bytes.
 * Matrix, List, Text and Binary lay out their contents in a temporary ByteWriter of the same byte
 * order and pass them to Block, which adds header and name and appends to the last section.
 * Blocks() joins the sections bare, while File() sets headers before them.
 */
#include "tools/camera/CalibrationWriter.h"

#include <functional>
#include <numeric>
#include <stdexcept>
#include <string>

namespace {

constexpr uint32_t BLOCK_HEADER_BYTES = 20;
constexpr uint32_t SECTION_HEADER_BYTES = 20;
constexpr uint32_t FILE_HEADER_BYTES = 28;

// Kinds are numbers: their characters stand reversed in data of the other byte order.
uint32_t Kind(std::string_view text) {
    // The first character takes the lowest byte, so little-endian data shows the text in reading
    // order. Needs at least four characters.
    return static_cast<uint32_t>(text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24);
}

uint32_t DataOffset(std::string_view name) {
    // The name, its NUL and padding to four: "CaptureISO" has 10 characters and takes 12 bytes, so
    // its data starts at 32.
    return BLOCK_HEADER_BYTES + (static_cast<uint32_t>(name.size()) + 1 + 3) / 4 * 4;
}

}  // namespace

CalibrationWriter& CalibrationWriter::Block(std::string_view kind, uint32_t major, std::string_view name,
                                            std::span<const uint8_t> data) {
    uint32_t dataOffset = DataOffset(name);
    // Counted from the block's start, whereas Align below counts from the section's. Both agree
    // because the blocks before are multiples of four long.
    uint32_t size = (dataOffset + static_cast<uint32_t>(data.size()) + 3) / 4 * 4;
    ByteWriter& out = m_aSections.back();
    out.Put(Kind(kind)).Put(major << 16).Put(size).Put(BLOCK_HEADER_BYTES).Put(dataOffset);
    out.Text(name).Zeros(1).Align(4).Bytes(data).Align(4);
    return *this;
}

CalibrationWriter& CalibrationWriter::Matrix(std::string_view name, int32_t type, const std::vector<uint32_t>& sizes,
                                             size_t count, std::span<const uint8_t> elements) {
    // Starting from a size_t keeps the product in that type. An empty list of sizes asks for one
    // element.
    if (std::accumulate(sizes.begin(), sizes.end(), size_t{1}, std::multiplies<>()) != count)
        throw std::invalid_argument(std::string(name) + ": the elements do not fill the sizes");
    uint32_t dimensions = static_cast<uint32_t>(sizes.size());
    ByteWriter data(Order());
    // The elements' offset counts from the block's start, hence DataOffset: past these three
    // numbers and 12 bytes a dimension. "CaptureISO" with one dimension gives 32 + 12 + 12 = 56.
    data.Put(type).Put(dimensions).Put(DataOffset(name) + 12 + 12 * dimensions);
    for (uint32_t size : sizes) data.Put(size).Zeros(8);
    return Block("CMbM", 2, name, data.Bytes(elements).Get());
}

CalibrationWriter& CalibrationWriter::List(std::string_view name,
                                           std::initializer_list<std::pair<std::string_view, std::string_view>> pairs) {
    uint32_t count = static_cast<uint32_t>(pairs.size());
    ByteWriter data(Order()), pool(Order());
    data.Put(count).Put(DataOffset(name) + 8 + 8 * count);
    for (auto [key, value] : pairs) {
        for (std::string_view text : {key, value}) {
            // Taken before the text is added, so it counts from the pool's start: "Auto" stands at
            // 0, the text after it at 5.
            data.Put(static_cast<uint32_t>(pool.Size()));
            pool.Text(text).Zeros(1);
        }
    }
    return Block("CMbP", 1, name, data.Bytes(pool.Get()).Get());
}

CalibrationWriter& CalibrationWriter::Text(std::string_view name, std::string_view text) {
    return Block("CMbT", 1, name, ByteWriter(Order()).Put(static_cast<uint32_t>(text.size())).Text(text).Get());
}

CalibrationWriter& CalibrationWriter::Binary(std::string_view name, std::span<const uint8_t> bytes) {
    return Block("CMbB", 1, name, ByteWriter(Order()).Put(static_cast<uint32_t>(bytes.size())).Bytes(bytes).Get());
}

CalibrationWriter& CalibrationWriter::Section() {
    m_aSections.emplace_back(Order());
    return *this;
}

std::vector<uint8_t> CalibrationWriter::Blocks() const {
    ByteWriter out(Order());
    for (const ByteWriter& section : m_aSections) out.Bytes(section.Get());
    return out.Take();
}

std::vector<uint8_t> CalibrationWriter::File() const {
    ByteWriter out(Order());
    out.Put(Kind("FCMb")).Put(2u << 16).Put(FILE_HEADER_BYTES).Zeros(16);
    for (const ByteWriter& section : m_aSections) {
        uint32_t size = SECTION_HEADER_BYTES + static_cast<uint32_t>(section.Size());
        out.Put(Kind("CMbH")).Put(1u << 16).Put(size).Put(0u).Put(SECTION_HEADER_BYTES).Bytes(section.Get());
    }
    return out.Take();
}
