/*
 * Brings the sensor data of a single-frame file into the caller's memory, with lens profile and
 * calibration data. readVrfRawImage opens the file, reads the section header and picks a way by
 * data format: three Huffman codings, or a plain copy. Coded data goes to `work` and is decoded
 * from there into `image`; sizes are checked against both before the decoder library runs. All
 * steps share one file object, whose position each step leaves for the next.
 */
#include "VRF_ReadLib/cross/FileIOVrfRawImage.h"

#include <algorithm>
#include <array>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/CalibrationData.h"
#include "VRF_ReadLib/cross/DynamicProgramLoad.h"
#include "VRF_ReadLib/cross/FieldReader.h"
#include "VRF_ReadLib/cross/LensData.h"
#include "VRF_ReadLib/cross/TagValue.h"

namespace {

// The first "IMAG" section; the first "IMA2" is the preview, the second one the sensor data.
const DirectorySectionEntry* RawSection(const DirectorySection& directory) {
    int previews = 0;
    for (const DirectorySectionEntry& entry : directory.entries) {
        // The counter moves only on IMA2. In the order IMA2, IMA2 the second is answered; in the
        // order IMA2, IMAG it is the IMAG.
        if (entry.kind == "IMAG" || (entry.kind == "IMA2" && ++previews == 2)) return &entry;
    }
    return nullptr;
}

EmReturn OpenRawSection(const ImageFileInfo& info, FileIORead& file, ImageSectionHeader& header) {
    const DirectorySectionEntry* section = RawSection(info.directory);
    return section ? getIma2Header(info, *section, file, header) : EmWrongFile;
}

// One raw image on its way from the file to the caller's memory.
struct RawReader {
    // These members refer to locals and arguments of readVrfRawImage, so a reader must not outlive
    // that call.
    const UnManagedDll& huffcodec;
    const ImageFileInfo& info;
    FileIORead& file;  // behind the section header
    const ImageSectionHeader& section;
    std::span<uint8_t> image, work;

    uint64_t Pixels() const { return uint64_t{section.columns} * section.rows; }
    EmReturn Read(size_t count, std::vector<uint8_t>& bytes) const { return file.readBytes(count, bytes); }
    EmReturn ReadCoded(uint64_t size) const {
        return size > work.size() ? EmBeyondEnd : getRawData(file, work.first(size));
    }
    EmReturn huffman31(int32_t& size) const;
    EmReturn huffman30(int32_t& size) const;
    EmReturn huffman06() const;
};

// Whether planes that each begin at a multiple of 16 lie within the data.
bool PlanesFit(const std::array<uint32_t, 3>& sizes, uint32_t dataSize) {
    uint64_t end = 0;
    for (uint32_t size : sizes) {
        // The decoders take the sizes as int32_t, where a larger one would turn negative.
        if (size > INT32_MAX) return false;
        // Sizes 20, 5 and 7: the planes begin at 0, 32 and 48, and the last ends at 55, so 55
        // bytes of data are enough and 54 are not.
        end = (end + 15) / 16 * 16 + size;
    }
    return end <= dataSize;
}

template <size_t count>
struct CodeTable {
    uint16_t codes[count], lengths[count];

    explicit CodeTable(const std::array<uint16_t, count>& entries) {
        for (size_t i = 0; i < count; ++i) {
            // The upper 12 bits are the code, the lower 4 its length: 0x1234 gives code 0x123 and
            // length 4.
            codes[i] = entries[i] >> 4;
            lengths[i] = entries[i] & 15;
        }
    }
};

EmReturn RawReader::huffman31(int32_t& size) const {
    std::vector<uint8_t> head;
    // 12 bytes of plane extents, 8 of initial values, 36 of code table and 12 of plane sizes. The
    // fields must be taken in this order.
    if (const EmReturn status = Read(68, head)) return status;
    FieldReader fields(head, info.bigEndian);
    uint16_t planeColumns[3], planeRows[3];
    for (int i = 0; i < 3; ++i) {
        planeColumns[i] = fields.Next<uint16_t>();
        planeRows[i] = fields.Next<uint16_t>();
    }
    const auto initialValues = fields.Next<uint16_t, 4>();
    const CodeTable<18> table(fields.Next<uint16_t, 18>());
    const auto planeSizes = fields.Next<uint32_t, 3>();

    const uint64_t decoded = DecodedSize(section, planeColumns, planeRows);
    // In full resolution only the last plane has a value for every pixel.
    const bool high = TagText(info, EmTagID::MakerNote + Tag::Resolution) == "HI";
    // One float per pixel and two for each block of 2 by 2, against three per pixel otherwise.
    // 3000 by 2000 pixels give 24,000,000 + 12,000,000 bytes instead of 72,000,000.
    const uint64_t bytes = high ? Pixels() * 4 + uint64_t{section.columns / 2} * (section.rows / 2) * 8 : Pixels() * 12;
    if (decoded > image.size() || Pixels() * 6 > image.size() || !PlanesFit(planeSizes, section.dataSize)) {
        return EmBeyondEnd;
    }
    if (const EmReturn status = ReadCoded(section.dataSize)) return status;

    size = static_cast<int32_t>(bytes);
    int32_t sizes[3];
    std::copy(planeSizes.begin(), planeSizes.end(), sizes);
    dllExecuteHuffmanDecode31(huffcodec, work.data(), image.data(), static_cast<int>(section.columns),
                              static_cast<int>(section.rows), sizes, table.codes, table.lengths, initialValues.data(),
                              static_cast<int>(section.word1), static_cast<int>(section.word2),
                              static_cast<int>(section.dataFormat), section.dataSize, planeColumns, planeRows);
    return EmOk;
}

EmReturn RawReader::huffman30(int32_t& size) const {
    std::vector<uint8_t> head;
    if (const EmReturn status = Read(48, head)) return status;
    FieldReader fields(head, info.bigEndian);
    auto initialValues = fields.Next<uint16_t, 4>();
    // Only the low 10 bits count: 1025 becomes 1.
    for (uint16_t& value : initialValues) value &= 1023;
    const CodeTable<14> table(fields.Next<uint16_t, 14>());
    const auto planeSizes = fields.Next<uint32_t, 3>();

    std::string model = TagText(info, EmTagID::Property + Tag::Model);
    if (model.empty()) model = info.property("CAMMODEL");
    const auto* const firstWithFloats = OLD_CAMERA_MODELS + 10;
    // Only the first 10 models of the list are searched. When the search ends without a match, as
    // for an unlisted model, the output is floats, 12 bytes per pixel instead of 6.
    const bool floats = std::find(OLD_CAMERA_MODELS, firstWithFloats, model) == firstWithFloats;
    const uint64_t bytes = Pixels() * (floats ? 12 : 6);
    if (bytes > image.size() || !PlanesFit(planeSizes, section.dataSize)) return EmBeyondEnd;
    if (const EmReturn status = ReadCoded(section.dataSize)) return status;

    size = static_cast<int32_t>(bytes);
    int32_t sizes[3];
    std::copy(planeSizes.begin(), planeSizes.end(), sizes);
    dllExecuteHuffmanDecode30(huffcodec, work.data(), image.data(), static_cast<int>(section.columns),
                              static_cast<int>(section.rows), sizes, table.codes, table.lengths, initialValues.data(),
                              floats);
    return EmOk;
}

// Rows coded one by one; where they begin stands at the end of the section, which is the largest of the file.
EmReturn RawReader::huffman06() const {
    constexpr uint64_t tables = 1024 * (sizeof(int16_t) + sizeof(uint32_t)), head = ImageSectionHeader::Size + tables;
    const uint64_t bytes = Pixels() * 6, offsetBytes = uint64_t{section.rows} * 4;
    // The file stands behind the section header, so this goes back to where the section begins.
    const uint64_t start = file.position() - ImageSectionHeader::Size;
    uint64_t length = 0;
    for (const DirectorySectionEntry& entry : info.directory.entries) length = std::max<uint64_t>(length, entry.length);
    if (bytes > image.size() || length < head + offsetBytes) return EmBeyondEnd;
    // Cannot wrap, because shorter lengths were refused above.
    const uint64_t codedSize = length - head - offsetBytes;

    std::vector<uint8_t> tableBytes, rowBytes;
    if (const EmReturn status = Read(tables, tableBytes)) return status;
    if (const EmReturn status = ReadCoded(codedSize)) return status;
    // The coded rows follow the tables directly, but the row offsets are found from the end.
    if (const EmReturn status = file.seek(start + length - offsetBytes)) return status;
    if (const EmReturn status = Read(offsetBytes, rowBytes)) return status;

    FieldReader fields(tableBytes, info.bigEndian);
    const auto deltas = fields.Next<uint16_t, 1024>();
    const auto codes = fields.Next<uint32_t, 1024>();
    FieldReader rowFields(rowBytes, info.bigEndian);
    // One element more than there are rows, so that the last row has an end too. Offsets 0, 40 and
    // 90 with 120 coded bytes become 0, 40, 90, 120, which makes rows of 40, 50 and 30 bytes.
    std::vector<uint32_t> rows(section.rows + 1, static_cast<uint32_t>(codedSize));
    for (uint32_t i = 0; i < section.rows; ++i) rows[i] = rowFields.Next<uint32_t>();

    // As the last element is the coded size, sorted order also proves that no row begins beyond
    // the data and that the differences below cannot wrap. Otherwise the image is left unwritten,
    // yet the call succeeds.
    if (!std::is_sorted(rows.begin(), rows.end())) return EmOk;  // rows that overlap are no picture
    uint32_t longest = rows[0];
    for (uint32_t i = 0; i < section.rows; ++i) longest = std::max(longest, rows[i + 1] - rows[i]);
    std::vector<uint16_t> symbols(size_t{section.columns} * 3);
    // Room for the longest coded row, 50 bytes in the example above.
    std::vector<uint8_t> row(longest);
    dllExecuteHuffmanDecode06(huffcodec, work.data(), section.columns, section.rows, 10, codes.data(), rows.data(),
                              reinterpret_cast<const int16_t*>(deltas.data()), 1, symbols.data(), row.data(),
                              section.columns * 3, 1024, reinterpret_cast<int16_t*>(image.data()));
    return EmOk;
}

int readCalibrationData(const UnManagedDll& huffcodec, const ImageFileInfo& info, FileIORead& file, ZeroedBytes& data) {
    constexpr uint32_t longest = 32 << 20;  // no coding needs more
    const DirectorySectionEntry* section = info.directory.find("CAMF");
    if (!section) return EmNoStructure;
    std::vector<uint8_t> bytes;
    if (const EmReturn status = file.seek(info.sectionStart(*section))) return status;
    // A longer section is cut, not refused.
    if (const EmReturn status = file.readBytes(std::min(section->length, longest), bytes)) return status;
    return DecodeCalibrationData(huffcodec, bytes, info.bigEndian, data);
}

}  // namespace

uint64_t DecodedSize(const ImageSectionHeader& section, const uint16_t* planeColumns, const uint16_t* planeRows) {
    const uint32_t format = section.dataFormat;
    const uint16_t* extents = format <= 32 ? planeRows : planeColumns;
    uint32_t single = extents[0];
    if (format == 35 || format == 36) single = section.columns > 4000 ? section.columns / 2 : section.columns;
    // A plane counts as doubled when its extent is at least twice the single one. For format 31,
    // 3000 by 2000 pixels and plane rows 1000, 1000, 2000, one is doubled: 1500 * 1000 * 6 floats,
    // or 36,000,000 bytes.
    const auto doubled = std::count_if(extents, extents + 3, [&](uint32_t extent) { return extent >= 2 * single; });
    const uint32_t scale = doubled > 0 ? 2 : 1;
    return uint64_t{section.columns / scale} * (section.rows / scale) * (3 + 3 * doubled) * sizeof(float);
}

EmReturn getIma2Header(const ImageFileInfo& info, const DirectorySectionEntry& section, FileIORead& file,
                       ImageSectionHeader& header) {
    if (const EmReturn status = file.openRead(info.path)) return status;
    // Opening does not set the byte order, so it has to come from what readHeader found.
    file.bigEndian = info.bigEndian;
    if (const EmReturn status = file.seek(info.sectionStart(section))) return status;
    // Leaves the file behind the header, where RawReader begins.
    return file.readValue(header.identifier, header.word1, header.word2, header.dataFormat, header.columns, header.rows,
                          header.dataSize);
}

int readVrfRawImage(const UnManagedDll& huffcodec, ImageFileInfo& info, const std::string& lensFolder,
                    std::span<uint8_t> image, std::span<uint8_t> work, RawImageInfo& raw) {
    constexpr uint32_t widest = 65535;
    FileIORead file;
    ImageSectionHeader section;
    if (const EmReturn status = OpenRawSection(info, file, section)) return status;
    // Subtracting 1 makes 0 wrap to the largest number, so one comparison refuses both 0 and
    // anything above 65535.
    if (section.columns - 1 >= widest || section.rows - 1 >= widest || section.dataSize > work.size()) {
        return EmBeyondEnd;
    }

    // Clears what an earlier image left. Only huffman31 and huffman30 set the size afterwards.
    raw = {};
    raw.headerWord2 = section.word2;
    const RawReader reader{huffcodec, info, file, section, image, work};
    const uint32_t format = section.dataFormat;
    EmReturn status = EmOk;
    if (format == 31 || format == 32 || (format >= 35 && format <= 42)) {
        status = reader.huffman31(raw.size);
    } else if (format == 30) {
        status = reader.huffman30(raw.size);
    } else if (format == 6) {
        status = reader.huffman06();
    } else {
        // Data in other formats is copied as it stands, straight into the image.
        status = section.dataSize > image.size() ? EmBeyondEnd : getRawData(file, image.first(section.dataSize));
    }
    if (status != EmOk) return status;

    // The outcome is not tested: the image is delivered with or without a lens profile.
    getLensData(huffcodec, info, lensFolder, raw.lensProfile);
    info.rawDataFormat = format;
    // This result decides the call, so it can fail although the image is already filled.
    return readCalibrationData(huffcodec, info, file, raw.calibrationData);
}

EmReturn readVrfRawImageDataformat(ImageFileInfo& info) {
    FileIORead file;
    ImageSectionHeader section;
    const EmReturn status = OpenRawSection(info, file, section);
    // On failure the format known so far stays.
    if (status == EmOk) info.rawDataFormat = section.dataFormat;
    return status;
}
