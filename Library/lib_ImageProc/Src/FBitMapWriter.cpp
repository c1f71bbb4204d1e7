#include "Library/lib_ImageProc/Src/FBitMapWriter.h"

#include <cstdio>
#include <cstring>
#include <vector>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

#pragma pack(push, 1)
struct FileHeader {
    uint16_t type = 0x4D42;
    uint32_t fileSize;
    uint16_t reserved[2] = {};
    uint32_t pixelOffset = kBitmapHeaderSize;
};
struct InfoHeader {
    uint32_t size = sizeof(InfoHeader);
    int32_t width;
    int32_t height;  // negative: the top row comes first
    uint16_t planes = 1;
    uint16_t bitsPerPixel;
    uint32_t compression = 0;
    uint32_t imageSize = 0;
    int32_t resolution[2] = {};
    uint32_t colors[2] = {};
};
#pragma pack(pop)
static_assert(sizeof(FileHeader) == 14 && sizeof(FileHeader) + sizeof(InfoHeader) == kBitmapHeaderSize);

template <class Pixel>
void WriteRows(unsigned char* output, const FPixmap& map) {
    using Sample = decltype(Pixel::r);
    const int columns = map.GetCols(), bytesPerLine = map.GetBytesPerLine();
    ForRowBands(static_cast<uint32_t>(map.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            const auto* from = static_cast<const Pixel*>(map.GetRowPtr(y));
            unsigned char* row = output + static_cast<ptrdiff_t>(y) * bytesPerLine;
            for (int x = 0; x < columns; ++x) {
                const Sample reversed[3] = {from[x].b, from[x].g, from[x].r};
                memcpy(row + static_cast<size_t>(x) * sizeof reversed, reversed, sizeof reversed);
            }
            const size_t used = static_cast<size_t>(columns) * sizeof(Pixel);
            memset(row + used, 0, static_cast<size_t>(bytesPerLine) - used);
        }
    });
}

}  // namespace

uint64_t OutputBytes(uint32_t columns, uint32_t rows, uint32_t bitDepth) {
    uint64_t line = (uint64_t{columns} * 3 * (bitDepth / 8) + 3) & ~uint64_t{3};
    return kBitmapHeaderSize + line * rows;
}

int ConvertObjectToBitMap(unsigned char* output, const FPixmap& map) {
    const bool wide = map.GetPixelType() == FPixmap::RGB48;
    if (!wide && map.GetPixelType() != FPixmap::RGB24) return -1;
    if (map.GetBytes() > INT32_MAX - kBitmapHeaderSize) return -1;
    AddBitmapFileHeader(output, static_cast<int>(map.GetBytes()));
    AddBitmapFileInfoHeader(output, &map, wide ? 48 : 24);
    wide ? WriteRows<FPixelClass48RGB>(output + kBitmapHeaderSize, map)
         : WriteRows<FPixelClass24RGB>(output + kBitmapHeaderSize, map);
    return 0;
}

int AddBitmapFileHeader(unsigned char* output, int imageBytes) {
    FileHeader header = {.fileSize = kBitmapHeaderSize + static_cast<uint32_t>(imageBytes)};
    memcpy(output, &header, sizeof(header));
    return 0;
}

int AddBitmapFileInfoHeader(unsigned char* output, const FPixmap* map, uint16_t bitsPerPixel) {
    InfoHeader header = {.width = map->GetCols(), .height = -map->GetRows(), .bitsPerPixel = bitsPerPixel};
    memcpy(output + sizeof(FileHeader), &header, sizeof(header));
    return 0;
}

namespace FPixelProc2 {

void DumpToneLUT(const FCLUTTemplate<unsigned short, FColorUInt16>* table, const char* path) {
    if (table->GetSize() > 65'536) {
        FDebugPrintf("DumpToneLUT(): LUT too big cannot dump\n");
        return;
    }
    std::vector<uint16_t> values;
    for (uint32_t i = 0; i < table->GetSize(); ++i) values.push_back((*table)[i].r);
    if (!path) path = "ToneLUT.txt";
    FILE* file = fopen(path, "wbe");
    if (!file) return;
    size_t written = fwrite(values.data(), sizeof(uint16_t), values.size(), file);
    fclose(file);
    if (written) FDebugPrintf("DumpToneLUT(): File: %s use Matlab for debug only!!\n", path);
}

void PrintImageToText(const FPixmap* map, const char*) {
    if (!map) FDebugPrintf("PrintImageToText(): Pointer NULL\n");
}

void ReadImageFromText(FPixmap* map, const char*) {
    if (!map) FDebugPrintf("ReadImageFromText(): Pointer NULL\n");
}

}  // namespace FPixelProc2
