/*
 * Parses arbitrary bytes as camera data and asks for each known name through every kind of access,
 * whatever the entry really holds. RunCase builds the FCamdata, ReadEntry calls the access
 * functions, and the Read helpers touch each byte of what these return, so that a wrong pointer or
 * size shows up as a bad memory access. Seeds supplies well-formed input with the same names to
 * start from.
 */
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"

#include <cstdlib>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Util/Src/FException.h"
#include "fuzz/FuzzTarget.h"
#include "tools/camera/CalibrationWriter.h"

namespace {

// One matrix of each shape that some function asks for, and every other kind of block.
constexpr const char* Names[] = {"a", "b", "c", "d", "e", "f", "g", "h", "i", "j", "k", "l", "m", "n", "CamsysVersion"};

// The element counts match the shapes, as 3 * 2 * 2 = 12 for "c". Names here and in the list above
// must agree, or RunCase never asks for the entry.
CalibrationWriter Entries(std::endian order) {
    auto floats = [](size_t count) { return std::vector<float>(count, 1.5f); };
    return CalibrationWriter(order)
        .Matrix<float>("a", {1}, {-2.5f})
        .Matrix<float>("b", {3, 3}, floats(9))
        .Matrix<float>("c", {3, 2, 2}, floats(12))
        .Matrix<float>("d", {2, 2, 3}, floats(12))
        .Matrix<int32_t>("e", {4}, {0, 0, 99, 99})
        .Matrix<uint16_t>("f", {2, 2}, {1, 2, 3, 4})
        .Matrix<int16_t>("g", {3, 2}, {1, 2, 3, 4, 5, 6})
        .Section()
        .Matrix<int16_t>("h", {1, 2, 3}, {1, 2, 3, 4, 5, 6})
        .Matrix<uint8_t>("i", {1, 1, 3}, {1, 2, 3})
        .Matrix<uint16_t>("j", {3, 1}, {1, 2, 3})
        .Matrix<uint32_t>("k", {1}, {7})
        .List("l", {{"Auto", "AutoGain"}, {"Flash", "FlashGain"}})
        .Text("m", "abc")
        .Binary("n", std::vector<uint8_t>{1, 2})
        .Matrix<uint16_t>("CamsysVersion", {3}, {3, 1, 0});
}

// The volatile sum keeps the compiler from dropping the reads. It wraps at 256, which doesn't
// matter as nobody uses its value. With a count of 0 the pointer is not touched and may be null.
void Read(const void* bytes, size_t count) {
    static volatile uint8_t sum;
    for (size_t i = 0; i < count; i++) sum = static_cast<uint8_t>(sum + static_cast<const uint8_t*>(bytes)[i]);
}

// A span counts elements but Read counts bytes: nine floats are 36 bytes. An empty span reads
// nothing.
template <class T>
void ReadElements(const char* name, const FCamdata& data) {
    std::span<const T> elements = GetMatrixFromCamfile<T>(name, data);
    Read(elements.data(), elements.size_bytes());
}

template <class Table>
void ReadChannels(const Table& table) {
    // A null table ends the loop before its first pass. The sizeof only looks at the type and
    // calls nothing.
    for (int i = 0; table && i < 3; i++) Read(table->GetChannel(i), table->GetSize() * sizeof *table->GetChannel(i));
}

template <class Picture>
void ReadPicture(const Picture& picture) {
    if (picture) Read(picture->GetBuffer(), picture->GetBytes());
}

// Most of these calls ask for a type or shape that the entry doesn't have. They must then refuse
// with an empty result or an FException; such an exception also skips the remaining calls and
// names of this case.
void ReadEntry(const char* name, const FCamdata& data) {
    ReadElements<int16_t>(name, data);
    ReadElements<int32_t>(name, data);
    ReadElements<uint32_t>(name, data);
    ReadElements<float>(name, data);
    ReadElements<uint8_t>(name, data);
    ReadElements<uint16_t>(name, data);
    GetScalarFromCamfile(name, data, 0);
    GetRectFromCamfile(name, data);
    GetColorMatrixFromCamfile(name, data);
    ReadChannels(CreateCLUTFromCamfile(name, data));
    ReadChannels(CreateCLUTFromCamfileUINT16(name, data));
    if (auto table = CreateInterpLUTFromCamfile(name, data)) {
        for (const float* row : table->m_apFirst) Read(row, table->m_uiSize * sizeof *row);
        for (const float* row : table->m_apSecond) Read(row, table->m_uiSize * sizeof *row);
    }
    if (auto gains = CreateSpatialGainFromCamfile(name, data)) {
        for (uint32_t row = 0; row < gains->GetRows(); row++)
            Read(gains->GetRowPtr(row), gains->GetCols() * sizeof *gains->GetRowPtr(row));
    }
    ReadPicture(CreatePixmap16SMonoFromCamfileImage(name, data));
    ReadPicture(CreatePixmap48SRGBFromCamfileImage(name, data));
    ReadPicture(CreatePixmap24RGBFromCamfileImage(name, data));

    // Read uses the length right after each search, so one that finds nothing must still set it to
    // 0.
    unsigned int length;
    const char* text = data.FindTextBlock(name, length);
    Read(text, length);
    const unsigned char* blob = data.FindBinaryBlock(name, length);
    Read(blob, length);
    // A new list for each name, so that no properties of an earlier entry are left in it.
    FPropList list(nullptr, "list");
    data.ReadPropList(name, &list);
}

}  // namespace

std::vector<std::vector<uint8_t>> Seeds() {
    std::vector<std::vector<uint8_t>> seeds;
    for (std::endian order : {std::endian::little, std::endian::big}) {
        // Two byte orders in two forms each make four seeds.
        seeds.push_back(Entries(order).File());
        seeds.push_back(Entries(order).Blocks());
    }
    return seeds;
}

void RunCase(std::span<const uint8_t> input) {
    // FCamdata gets a writable copy, which must outlive it. The input itself stays unchanged for
    // the comparison below.
    std::vector<uint8_t> buffer(input.begin(), input.end());
    try {
        const FCamdata data(buffer.data(), static_cast<unsigned int>(buffer.size()));
        for (const char* name : Names) ReadEntry(name, data);
        GetCamsysVersionFromCamfile(data);
    } catch (const FException&) {
        if (!std::equal(input.begin(), input.end(), buffer.begin())) std::abort();  // a refused buffer stays as it was
    }
}
