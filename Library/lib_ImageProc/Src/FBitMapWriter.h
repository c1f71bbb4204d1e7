#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

inline constexpr uint32_t kBitmapHeaderSize = 54;
// What packaging writes for an output of that size: header and rows padded to 4 bytes.
uint64_t OutputBytes(uint32_t columns, uint32_t rows, uint32_t bitDepth);

// Writes a map of 24 or 48 bits a pixel as bitmap data: a header, then its rows from top to bottom, each pixel as blue,
// green, red, each row filled up with zeros. The output holds kBitmapHeaderSize bytes and those of the map. -1 when the
// map is of another type or too large for the header, else 0.
int ConvertObjectToBitMap(unsigned char* output, const FPixmap& map);

// The two parts of the header: the file's, then the picture's.
int AddBitmapFileHeader(unsigned char* output, int imageBytes);
int AddBitmapFileInfoHeader(unsigned char* output, const FPixmap* map, uint16_t bitsPerPixel);

// For the debugger's hand.
namespace FPixelProc2 {

// Writes the first channel as raw 16-bit words, to "ToneLUT.txt" when there is no path.
void DumpToneLUT(const FCLUTTemplate<unsigned short, FColorUInt16>* table, const char* path);
// These only tell the log when there is no image. They write and read no file.
void PrintImageToText(const FPixmap* map, const char* path);
void ReadImageFromText(FPixmap* map, const char* path);

}  // namespace FPixelProc2
