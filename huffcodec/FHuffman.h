#pragma once

#include "huffcodec/PrefixCoder.h"

// The prefix code for any symbols, with listings of its tables on standard output.
class FHuffman : public PrefixCoder {
public:
    explicit FHuffman(uint32_t symbolBits) : PrefixCoder(symbolBits) {}

    // Values are symbols, not counts.
    void AddSymbolStatistics(const uint32_t* values, uint32_t count) { AddTableData(values, count); }
    double BuildTable() {  // answers the compression ratio
        BuildCodes();
        return m_compressionRatio;
    }
    // The length of a symbol's code in the top 5 bits, the code in the others.
    bool BuildTable(const uint32_t* entries, uint32_t count) { return ImportCodes(entries, count); }
    double GetCompressionRatio() const { return m_compressionRatio; }
    void EncodeStart() { StartEncoding(); }

    void PrintCodes() const;       // the longest first
    void PrintDecodeTree() const;  // by code
};
