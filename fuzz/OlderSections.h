/*
 * Builds tiny image sections of the formats 6 and 30 in memory, as seeds for the fuzz targets.
 * Each function writes the common header, then the tables its decoder needs, and collects the
 * coded data in a writer of its own, to be appended once the sizes or row starts are known.
 */
#pragma once

#include "huffcodec/VRFHuffman.h"
#include "tools/camera/DifferenceCoder.h"
#include "tools/camera/Sections.h"

// Image sections in the codings of older cameras, which the synthetic camera does not write.

inline ByteWriter SectionHeader(uint32_t word1, uint32_t dataFormat, uint32_t columns, uint32_t rows) {
    // The header has 28 bytes. The last word, at byte 24, is the size of the data and stays 0
    // unless the caller sets it.
    ByteWriter out;
    out.Text("IMAG").Put(word1).Put(3u).Put(dataFormat).Put(columns).Put(rows).Put(0u);
    return out;
}

inline FileSection Section30(uint32_t word1 = 0) {
    constexpr uint16_t columns = 6, rows = 4, initial = 500;
    std::vector<uint16_t> samples(columns * rows);
    // Scattered 12-bit values: 0, 1237, 2474, 3711, then 4948 - 4096 = 852.
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<uint16_t>(i * 1237 % 4096);
    const std::vector<uint8_t> plane = CodePlane(samples, columns, initial);

    ByteWriter out = SectionHeader(word1, 30, columns, rows), data;
    for (int i = 0; i < 4; ++i) out.Put(initial);
    for (int i = 0; i < 14; ++i) out.Put(i < 13 ? CodeTableEntry(i) : uint16_t{0});
    for (int i = 0; i < 3; ++i) {
        // The size goes in without padding, but the data is padded, because the decoder looks for
        // the next plane at a multiple of 16 bytes.
        out.Put(static_cast<uint32_t>(plane.size()));
        data.Bytes(plane).Align(16);
    }
    out.Set(24, static_cast<uint32_t>(data.Size()));
    return {"IMAG", out.Bytes(data.Get()).Take()};
}

// Behind the tables come the coded rows and, at the very end, where each begins.
inline FileSection Section06() {
    constexpr uint32_t columns = 5, rows = 3, symbolsPerRow = 3 * columns;
    std::vector<uint16_t> symbols(symbolsPerRow * rows);
    // Symbols from 500 to 522, which fit in the coder's 10 bits.
    for (size_t i = 0; i < symbols.size(); ++i) symbols[i] = static_cast<uint16_t>(500 + i * i % 23);
    VRFHuffman coder(10);
    coder.AddTableData(symbols.data(), static_cast<uint32_t>(symbols.size()));
    coder.BuildTable();
    uint32_t codes[1024];
    coder.ExportTable(codes, 1024);

    ByteWriter out = SectionHeader(0, 6, columns, rows), data, starts;
    // Symbol s stands for the difference s - 512, so 500 means -12 and 522 means 10.
    for (int i = 0; i < 1024; ++i) out.Put(static_cast<int16_t>(i - 512));
    for (uint32_t code : codes) out.Put(code);
    for (uint32_t y = 0; y < rows; ++y) {
        uint8_t row[64];
        uint32_t done, written, last;
        // Each row is coded from a fresh start and flushed to whole bytes, since the decoder
        // starts anew at every row.
        coder.EncodeStart();
        coder.Encode(&symbols[symbolsPerRow * y], symbolsPerRow, done, row, sizeof row, written);
        coder.EncodeFlush(row + written, 1, last);
        starts.Put(static_cast<uint32_t>(data.Size()));
        data.Bytes({row, written + last});
    }
    return {"IMAG", out.Bytes(data.Get()).Bytes(starts.Get()).Take()};
}
