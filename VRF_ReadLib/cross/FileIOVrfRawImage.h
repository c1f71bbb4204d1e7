#pragma once

#include <span>
#include <string>

#include "VRF_ReadLib/cross/ImageFileInfo.h"
#include "VRF_ReadLib/cross/UnManagedDll.h"
#include "VRF_ReadLib/cross/ZeroedBytes.h"

// What every section with a picture begins with.
struct ImageSectionHeader {
    static constexpr uint32_t Size = 28;
    uint32_t identifier = 0, word1 = 0, word2 = 0;
    uint32_t dataFormat = 0;  // how the picture is coded
    uint32_t columns = 0, rows = 0, dataSize = 0;
};
// Opens the file and leaves it behind the header.
EmReturn getIma2Header(const ImageFileInfo& info, const DirectorySectionEntry& section, FileIORead& file,
                       ImageSectionHeader& header);

// Fills `bytes` from the current position on.
inline EmReturn getRawData(FileIORead& file, std::span<uint8_t> bytes) { return file.readBytes(bytes); }

// Bytes that HuffmanDecode31 writes: a float for each plane and pixel. Planes of double resolution have four, and make
// a pixel of 2 x 2.
uint64_t DecodedSize(const ImageSectionHeader& section, const uint16_t* planeColumns, const uint16_t* planeRows);

// What lies beside the sensor data of a file.
struct RawImageInfo {
    uint32_t headerWord2 = 0;  // of the image section
    int32_t size = 0;          // bytes of the decoded image; 0 for codings that no engine develops
    std::string lensProfile;   // empty when there is none
    ZeroedBytes calibrationData;
};

// Decodes the sensor data of a single-frame file into `image`, by way of `work`, and reads its calibration data and the
// profile of its lens. RawImageMegabytes are room enough for `image`, CodedDataMegabytes for `work`. Huffman31.h tells
// how the image is laid out; it has more columns and rows than the picture. `image` comes zeroed: sensor data that does
// not decode is no failure and leaves it so. Answers 0; EmBeyondEnd when the file claims more data than it or the
// buffers hold; EmWrongFile without sensor data; another EmReturn when the file cannot be read; or what
// DecodeCalibrationData answers.
int readVrfRawImage(const UnManagedDll& huffcodec, ImageFileInfo& info, const std::string& lensFolder,
                    std::span<uint8_t> image, std::span<uint8_t> work, RawImageInfo& raw);

// Only looks up how the sensor data is coded, `info.rawDataFormat`.
EmReturn readVrfRawImageDataformat(ImageFileInfo& info);
