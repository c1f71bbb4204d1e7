#pragma once

#include "huffcodec/PrefixCoder.h"

// The prefix code of the raw files. Their tables have 32 bits for each symbol: the length of its code in the top 5, the
// code in the others; 0 for a symbol without a code.
class VRFHuffman : public PrefixCoder {
public:
    explicit VRFHuffman(uint32_t symbolBits) : PrefixCoder(symbolBits) {}

    // Words hold three symbols of 10 bits, the first one highest.
    void AddTableData10(const uint32_t* words, uint32_t count);
    void AddSymbolStatistics(const uint32_t* counts, uint32_t count);  // counts[i] more of symbol i
    const uint32_t* GetDistTable() const { return m_counts.data(); }
    // Counts bytes and copies the counts of the first 256 symbols.
    void Copy_Test_Data(uint32_t* destination, const uint8_t* bytes, uint32_t count);

    bool BuildTable() { return BuildCodes(); }
    bool ImportTable(const uint32_t* entries, uint32_t count) { return ImportCodes(entries, count); }
    uint32_t ExportTable(uint32_t* entries, uint32_t count) const;  // answers how many it wrote
    double GetCompressionRatio() const { return m_ready ? m_compressionRatio : 0; }

    void EncodeStart() {
        if (m_ready) StartEncoding();
    }
    void Encode10(const uint32_t* words, uint32_t count, uint32_t& done, uint8_t* output, uint32_t outputSize,
                  uint32_t& written);
};
