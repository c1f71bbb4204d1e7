#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "huffcodec/BitReader.h"

// A prefix code for symbols of n bits; what a symbol has beyond them is dropped. The code is built from counts of the
// symbols or comes from a file. Bits are written and read from the most significant one on.
//
// Input and output may come in pieces: what does not fill a byte, or a symbol, waits for the next call.
class PrefixCoder {
public:
    void ClearTable();  // forgets the counts and the code
    template <class Symbol>
    void AddTableData(const Symbol* symbols, uint32_t count) {
        for (uint32_t i = 0; i < count; ++i) ++m_counts[symbols[i] & m_mask];
    }

    // Goes on until a symbol has no code or no room; `done` symbols became `written` bytes. A call without symbols
    // writes the last, partial byte and ends the encoding.
    template <class Symbol>
    void Encode(const Symbol* symbols, uint32_t count, uint32_t& done, uint8_t* output, uint32_t outputSize,
                uint32_t& written) {
        auto one = [&](uint32_t i) { return std::array{static_cast<uint32_t>(symbols[i])}; };
        EncodeGroups(one, count, done, output, outputSize, written);
    }
    void EncodeFlush(uint8_t* output, uint32_t outputSize, uint32_t& written);

    // Goes on until there are `wanted` symbols or the next one is not complete; its bytes are consumed, too. A call
    // without input takes what still waits.
    template <class Symbol>
    void Decode(const uint8_t* input, uint32_t inputSize, uint32_t& consumed, Symbol* symbols, uint32_t wanted,
                uint32_t& produced) {
        consumed = produced = 0;
        if (m_decodeOrder.empty()) return;
        BitReader data(input, inputSize, m_waitingBits, m_waitingCount);
        uint32_t symbol;
        for (; produced < wanted && Take(data, symbol); ++produced) symbols[produced] = static_cast<Symbol>(symbol);
        consumed = Keep(data, inputSize, produced < wanted);
    }
    void DecodeStart() { DecodeFlush(); }
    void DecodeFlush() { m_waitingBits = m_waitingCount = 0; }  // drops what waits

protected:
    explicit PrefixCoder(uint32_t symbolBits);

    // Both answer whether there is a code now. A symbol that does not occur, or is the only one, has none.
    bool BuildCodes();
    bool ImportCodes(const uint32_t* entries, uint32_t count);  // the length in the top 5 bits, the code in the others

    void StartEncoding();
    // `group(i)` is an array of symbols that are written together or not at all.
    template <class Group>
    void EncodeGroups(const Group& group, uint32_t count, uint32_t& done, uint8_t* output, uint32_t outputSize,
                      uint32_t& written) {
        done = written = 0;
        if (!m_encoding) return;
        if (count == 0) {
            EncodeFlush(output, outputSize, written);
            m_encoding = false;
        }
        while (done < count && Put(group(done), output, outputSize, written)) ++done;
    }

    const uint32_t m_symbolBits;
    const uint32_t m_mask;
    std::vector<uint32_t> m_counts;
    std::vector<uint8_t> m_lengths;  // by symbol; 0: it has no code
    std::vector<uint32_t> m_codes;   // by symbol
    bool m_ready = false;
    double m_compressionRatio = 1;

    struct Start {
        uint32_t code;  // left-aligned
        uint32_t symbol;
    };
    std::vector<Start> m_decodeOrder;  // by code

private:
    bool Put(std::span<const uint32_t> symbols, uint8_t* output, uint32_t outputSize, uint32_t& written);
    void SetUpDecoding();
    // The next symbol; false when it has no code or is not complete.
    bool Take(BitReader& data, uint32_t& symbol) const {
        const auto window = static_cast<uint32_t>(data.Window() >> 32);
        const uint32_t slot = m_slots[window >> (32 - SlotBits)];
        uint32_t length = slot >> 27;
        symbol = slot & ((1 << 27) - 1);
        if (length == 0) {
            if (!Search(window, symbol)) return false;
            length = m_lengths[symbol];
        }
        if (length > data.BitsLeft()) return false;
        data.Skip(length);
        return true;
    }
    bool Search(uint32_t window, uint32_t& symbol) const;
    uint32_t Keep(BitReader& data, uint32_t inputSize, bool all);

    // What the first bits of a window tell: a symbol, with the length of its code in the top 5 bits. 0 where a longer
    // code begins, or none.
    static constexpr int SlotBits = 12;
    std::vector<uint32_t> m_slots;

    bool m_encoding = false;
    uint64_t m_codedBits = 0;  // the lowest ones wait for a full byte
    int m_codedCount = 0;
    uint64_t m_waitingBits = 0;  // left-aligned
    int64_t m_waitingCount = 0;
};
